/*
 * Converts points between the view and the picture, scrolls after the pointer, and runs a drag
 * that stretches a dotted outline. BoxDrag keeps the start and the last outline in view pixels;
 * Follow corrects both after scrolling, Show swaps outlines, and End turns the final box into
 * picture pixels. Outlines are inverted, so drawing one a second time removes it, and shown_ must
 * match what is on the screen.
 */
#include "tools/select/dragging.h"

#include "platform/numbers.h"
#include "platform/system/clock.h"
#include "platform/windows/input.h"
#include "tools/base/xor_drawing.h"

namespace tools {
namespace {

constexpr int32_t kDoubleClickReach = 3; // pixels of the view

} // namespace

POINT ClampedToPicture(const Site& site, POINT inPicture) {
    const SIZE size = site.PictureSize();
    return {std::max(std::min(inPicture.x, size.cx), 0), std::max(std::min(inPicture.y, size.cy), 0)};
}

POINT PictureToViewCeil(const Site& site, POINT inPicture) {
    const ZoomFactor zoom = viewpane::ZoomOf(site.control);
    const POINT origin = viewpane::OriginOf(site.control);
    const auto inView = [&](double place, int32_t corner) {
        // The origin is taken off after zooming and before rounding up: at a zoom of 3:2 with
        // origin 10, place 21 gives 31.5 - 10 = 21.5, so 22.
        return CeilToInt(place * zoom.numerator / zoom.denominator - corner);
    };
    return {inView(inPicture.x, origin.x), inView(inPicture.y, origin.y)};
}

std::optional<POINT> AutoScrollToPoint(const Site& site, POINT pointer) {
    const POINT distance = viewpane::DistanceToScroll(site.control, pointer);
    if (distance.x == 0 && distance.y == 0)
        return std::nullopt;
    return viewpane::ScrollBy(site.control, distance);
}

bool IsShiftHeld() {
    return GetKeyState(VK_SHIFT) < 0;
}

void DragCorners::DrawLine(HDC context) const {
    MoveToEx(context, start.x, start.y, nullptr);
    LineTo(context, end.x, end.y);
}

// ---- Boxes

void BoxFigure::Draw(HDC context, const RECT& box) const {
    if (isEllipse)
        Ellipse(context, box.left, box.top, box.right, box.bottom);
    else
        RoundRect(context, box.left, box.top, box.right, box.bottom, corner.cx, corner.cy);
}

void BoxDrag::Begin(const Site& site, POINT start, const BoxFigure& figure) {
    // Must come before figure_ changes, since a leftover outline disappears only when inverted in
    // its own shape.
    Show(site, {});
    TakeCapture(site.control);
    isRunning_ = true;
    start_ = start;
    figure_ = figure;
}

void BoxDrag::Follow(const Site& site, POINT pointer) {
    if (const std::optional<POINT> scrolled = AutoScrollToPoint(site, pointer)) {
        // The picture moved under the pointer, so the start moves the other way: 50 becomes 42
        // after scrolling by 8.
        start_ = {start_.x - scrolled->x, start_.y - scrolled->y};
        // The redraw wiped the outline; if it were kept here, the next Show would draw it again
        // instead of removing it.
        shown_ = {};
    }
}

DragCorners BoxDrag::CornersInPicture(const Site& site, POINT pointer, bool isCentred) const {
    DragCorners corners = {PicturePointAt(site, start_), PicturePointAt(site, pointer)};
    if (isCentred) {
        const SIZE size = site.PictureSize(), extent = corners.Extent();
        // The nearer border limits a centred box: with the start at 30 in a width of 100, it
        // reaches at most 30 to either side.
        corners.SetExtent(std::min({extent.cx, corners.start.x, size.cx - corners.start.x}),
                          std::min({extent.cy, corners.start.y, size.cy - corners.start.y}));
    }
    return corners;
}

void BoxDrag::Show(const Site& site, const RECT& box) {
    // The old outline goes first, then the new one. An unchanged box is inverted twice and so
    // stays visible.
    for (const RECT& outline : {std::exchange(shown_, box), box})
        if (!IsEmpty(outline))
            figure_.Draw(XorDrawing(site.control, PS_DOT, RGB(0, 0, 0)), outline);
}

RECT BoxDrag::End(const Site& site, const RECT& box) {
    Show(site, {});
    isRunning_ = false;
    GiveCaptureBack(site.control);
    return BoxOf(PicturePointAt(site, {box.left, box.top}), PicturePointAt(site, {box.right, box.bottom}));
}

// The window may have been painted since the outline was drawn, so inverting it again would not do.
void BoxDrag::Cancel(const Site& site) {
    if (!std::exchange(isRunning_, false))
        return;
    shown_ = {};
    GiveCaptureBack(site.control);
    site.Redraw();
}

// ---- Double clicks

bool DoubleClickWatch::IsDoubleClick(POINT press) {
    const DWORD now = timeGetTime();
    // The unsigned difference stays right when the millisecond clock wraps to zero.
    const bool isSecond = last_ && now - time <= GetDoubleClickTime() &&
                          std::abs(press.x - last_->x) <= kDoubleClickReach &&
                          std::abs(press.y - last_->y) <= kDoubleClickReach;
    time = isSecond ? 0 : now;
    last_ = isSecond ? std::nullopt : std::optional(press);
    return isSecond;
}

} // namespace tools
