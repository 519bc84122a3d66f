/*
 * Keeps a picture of layered items in a control of its own and converts points between that view
 * and the image underneath. Attach() prepares the control, FitPicture() gives it a picture of its
 * size, and Redraw() shows changed layers. FollowTag() copies scroll origin and zoom from the
 * control below, and the conversions use these stored values, so it has to run again after that
 * control scrolls or zooms.
 */
#include "app/view/overlays/image_overlay.h"

#include "app/shell/pictures/picture_layers.h"
#include "platform/rects.h"
#include "skin/engine/element_calls.h"
#include "viewpane/viewpane.h"

#include <algorithm>

namespace {

// Adds a half and truncates toward zero.
int32_t Scaled(int64_t value, int64_t numerator, int64_t denominator) {
    // Also reached through ViewToImage() when the zoom's numerator is 0.
    if (denominator == 0)
        return 0;
    // The doubled product can exceed 64 bits. At 1 to 10, 17 gives 44 / 20 = 2, but -17 gives -24
    // / 20 = -1.
    const __int128_t scaled = (__int128_t{2} * value * numerator + denominator) / (2 * denominator);
    // Half the range leaves room for the callers to subtract an offset of up to 2^30.
    return static_cast<int32_t>(std::clamp<__int128_t>(scaled, INT32_MIN / 2, INT32_MAX / 2));
}

} // namespace

CImageOverlay::~CImageOverlay() {
    Detach();
}

int32_t CImageOverlay::HitTestItem(POINT point) const {
    // The highest number lies on top, so the first hit from the end wins. The whole rectangle of a
    // layer counts, not only its visible pixels.
    for (int32_t i = ItemCount(); i > 0; --i) {
        RECT rect{};
        Send(Send(picture_, kPictureGetLayer, i), kLayerGetRect, 0, &rect);
        if (Contains(rect, point))
            return i;
    }
    return 0;
}

int32_t CImageOverlay::ItemCount() const {
    return Send(picture_, kPictureGetLayerCount);
}

void CImageOverlay::Attach(const ImageControl& control) {
    // Must come before the assignment, so that the old control gives up the picture and not the
    // new one.
    Detach();
    control_ = control;
    Send(control, kImageControlSetDrawnBySkin, 1);
    // Unfitted, at 1:1 and without scrolling, a view point is also a point of the picture, which
    // lets HitTestItem() compare the two directly.
    Send(control, kImageControlSetFitMode, FitMode::kNone);
    Send(control, kImageControlSetZoom, 1, 1);
    Send(control, kImageControlUseScrollBars, 0);
    Send(control, kElementSetEnabled, 0);
}

void CImageOverlay::Detach() {
    if (picture_)
        SetPicture({});
}

void CImageOverlay::SetPicture(ObjectRef picture) {
    // The control changes over while `picture_` still holds the old picture; only then is that
    // reference dropped.
    Send(control_, kImageControlSetPicture, picture);
    picture_ = std::move(picture);
}

bool CImageOverlay::FitPicture() {
    const SIZE size = SizeOf(control_), before = PictureSize(picture_);
    if (size.cx < 1 || size.cy < 1 || (size.cx == before.cx && size.cy == before.cy))
        return false;
    if (picture_)
        return Send(picture_, kPictureSetSize, 0, &size);
    ObjectRef picture = ObjectRef::New(kClassPicture);
    Send(picture, kPictureCreate, 0, &size);
    SetPicture(std::move(picture));
    return true;
}

// The control puts a picture into its middle for as long as the two differ in size.
void CImageOverlay::Redraw() {
    constexpr POINT kCorner = {};
    Send(control_, kImageControlSetOrigin, 0, &kCorner);
    Send(control_, kImageControlRedraw);
}

bool CImageOverlay::FollowTag() {
    POINT origin = {};
    int32_t numerator = 1, denominator = 1;
    Send(tag_, kImageControlGetOrigin, 0, &origin);
    Send(tag_, kImageControlGetZoom, &numerator, &denominator);
    const bool hasScrolled = SetOffset(origin.x, origin.y);
    // SetScale() stands first because || would skip it after a scroll, and the new zoom would be
    // lost.
    return SetScale(numerator, denominator) || hasScrolled;
}

bool CImageOverlay::SetOffset(int32_t x, int32_t y) {
    const bool changes = x != offset_.x || y != offset_.y;
    offset_ = {x, y};
    return changes;
}

bool CImageOverlay::SetScale(int32_t numerator, int32_t denominator) {
    const bool changes = numerator != numerator_ || denominator != denominator_;
    numerator_ = numerator;
    denominator_ = denominator;
    return changes;
}

POINT CImageOverlay::ImageToView(POINT point) const {
    // The offset is in view pixels, so it is subtracted after scaling: at 2 to 1 with offset 10, 7
    // becomes 14 - 10 = 4.
    return {Scaled(point.x, numerator_, denominator_) - offset_.x,
            Scaled(point.y, numerator_, denominator_) - offset_.y};
}

POINT CImageOverlay::ViewToImage(POINT point) const {
    // Widened before adding, as the sum may not fit 32 bits. Reduced views do not give the exact
    // point back: at 1 to 10, 17 becomes 2 and then 20.
    return {Scaled(int64_t{point.x} + offset_.x, denominator_, numerator_),
            Scaled(int64_t{point.y} + offset_.y, denominator_, numerator_)};
}

void CImageOverlay::ImageToView(std::span<POINT> points) const {
    for (POINT& point : points)
        point = ImageToView(point);
}

void CImageOverlay::ViewToImage(std::span<POINT> points) const {
    for (POINT& point : points)
        point = ViewToImage(point);
}
