// Where an image control lies, how its picture fits in, and how it gets to the screen: through the look of
// the preview element, or in a child window.
#include "viewpane/control/image_control.h"

#include "platform/numbers.h"
#include "platform/rects.h"
#include "skin/engine/element_calls.h"
#include "viewpane/control/view_image.h"
#include "viewpane/documents/layer_element.h"

#include <optional>

namespace viewpane {
namespace {

// Answers the messages about zoom, origin, fit and drawing, and keeps the view in step with the
// preview element. LayOut is the centre: it takes the preview's size, fits the picture, lets the
// host step in and then redraws. Pixels go one of two ways: drawn by the skin, the view's cache is
// bound to the preview as an image; otherwise a child window lies over the preview and is moved,
// clipped and shown along with it. The view holds zoom and scroll for both ways. Messages not
// known here go on to HandleScrolling.
constexpr int32_t kCacheLevel = 1;

// Gives no zoom for an empty picture or view, or for a mode that does not fit; the caller then
// leaves the zoom as it is.
std::optional<ZoomFactor> FittingZoom(FitMode mode, SIZE picture, SIZE view) {
    if (picture.cx <= 0 || picture.cy <= 0 || view.cx <= 0 || view.cy <= 0)
        return std::nullopt;
    const ZoomFactor byWidth = {view.cx, picture.cx}, byHeight = {view.cy, picture.cy};
    // Compares the two ratios by cross products, in 64 bits so that they cannot overflow. For a
    // picture of 1500 by 1200 in a view of 400 by 300, 450000 is less than 480000, so the height
    // decides: fit takes 300/1200 and shows 375 by 300, fill takes 400/1500 and shows 400 by 320.
    const bool isWider = int64_t{picture.cx} * view.cy >= int64_t{picture.cy} * view.cx;
    switch (mode) {
    case FitMode::kFitWithoutEnlarging:
        // Only a picture smaller both ways stays at 1:1; one that is larger in either direction is
        // fitted below.
        if (picture.cx < view.cx && picture.cy < view.cy)
            return ZoomFactor{1, 1};
        [[fallthrough]];
    case FitMode::kFit:
        return isWider ? byWidth : byHeight;
    case FitMode::kFill:
        return isWider ? byHeight : byWidth;
    default:
        return std::nullopt;
    }
}

// Rounds up, so that a partly covered last pixel counts: 100 at 1:3 gives 34. A result too large
// for 32 bits stops at the greatest value.
int32_t Zoomed(int32_t length, ZoomFactor zoom) {
    return static_cast<int32_t>(
        std::min<int64_t>(DivideUp(int64_t{length} * zoom.numerator, zoom.denominator), INT32_MAX));
}

} // namespace

Word ImageControl::HandleDisplay(const Call& call) {
    switch (call.message) {
    case kImageControlSetZoom:
        SetPropertyOf(view_, kViewZoom,
                      ZoomFactor{static_cast<int32_t>(call.A(kImageControlSetZoom)),
                                 static_cast<int32_t>(call.B(kImageControlSetZoom))});
        Invalidate();
        return 1;
    case kImageControlSetOrigin:
        // A null origin leaves the scroll alone and is answered with false.
        if (const POINT* origin = call.B(kImageControlSetOrigin))
            SetPropertyOf(view_, kViewScroll, *origin);
        Invalidate();
        return call.B(kImageControlSetOrigin) != nullptr;
    case kImageControlSetFitMode:
        // The mode is kept, because LayOut applies it again whenever the control has moved or
        // changed its size.
        fitMode_ = call.A(kImageControlSetFitMode);
        ApplyFitMode();
        return 1;
    case kImageControlSetDrawnBySkin:
        SetDrawnBySkin(call.A(kImageControlSetDrawnBySkin));
        return 1;
    case kImageControlSetPicture:
        SetPicture(call.A(kImageControlSetPicture));
        return 1;
    case kImageControlGetDisplayedSize:
        return GetDisplayedSize(call.B(kImageControlGetDisplayedSize));
    case kImageControlViewToPicture:
    case kImageControlPictureToView:
        if (picture_)
            (call.message == kImageControlViewToPicture ? zelVPtoPP : zelPPtoVP)(
                view_, call.B(kImageControlViewToPicture), call.A(kImageControlViewToPicture));
        return picture_ != nullptr;
    case kImageControlRedraw:
    case kImageControlInvalidate:
        Redraw(call.B(kImageControlRedraw), call.message == kImageControlRedraw);
        return 1;
    case kImageControlSetColorManaged:
        // The window is marked here and then painted at once by the case below, which alone paints
        // only what was already marked.
        SetPropertyOf(view_, kViewColorManaged, call.A(kImageControlSetColorManaged));
        if (window_)
            window_->Invalidate(nullptr);
        [[fallthrough]];
    case kImageControlUpdate:
        if (window_ && Send(self, kElementIsVisible))
            window_->Update();
        return 1;
    case kImageControlGetContext:
        EnsureWindow();
        return call.Answer(kImageControlGetContext, window_ ? window_->GetDeviceContext() : nullptr);
    case kImageControlReleaseContext:
        return 1;
    case kImageControlShowSelection:
        return ShowSelection(nullptr, call.B(kImageControlShowSelection), call.A(kImageControlShowSelection));
    case kImageControlShowSelectionOn: {
        const SelectionOutlineRecord* record = call.B(kImageControlShowSelectionOn);
        // A right edge of 0 stands for no area, and ShowSelection then takes the bounds of the
        // picture's selection.
        return record &&
               ShowSelection(record->context, record->rect.right ? &record->rect : nullptr, record->mode);
    }
    case kImageControlGetCache:
        return LayerElement::NewBorrowing(zelGetViewCache(view_, kCacheLevel));
    }
    return HandleScrolling(call);
}

void ImageControl::SetPicture(ZelObject picture) {
    picture_ = picture;
    SetPropertyOf(view_, kViewPicture, Send(picture, kPictureGetHandle));
    EnsureWindow();
    Send(self, kElementLayoutChanged);
}

// Only one of the two ways is in use at a time. Turning to the skin drops the window, and the next
// ShowCache binds the images; turning away unbinds them, and the window comes with the next
// EnsureWindow.
void ImageControl::SetDrawnBySkin(int32_t isDrawnBySkin) {
    isDrawnBySkin_ = isDrawnBySkin;
    SetPropertyOf(view_, kViewTransparent, isDrawnBySkin);
    if (isDrawnBySkin)
        window_.reset();
    else
        BindViewImages(preview_, nullptr, self);
}

// ---- Layout

void ImageControl::FindChildren() {
    bars_[kBarHorizontal].container = FindBelow(self, "Imgc_cataHori");
    bars_[kBarHorizontal].bar = FindBelow(self, "Imgc_Internal_HoriScroll");
    bars_[kBarVertical].container = FindBelow(self, "Imgc_cataVert");
    bars_[kBarVertical].bar = FindBelow(self, "Imgc_Internal_VertScroll");
    corner_ = FindBelow(self, "Imgc_Internal_cataCorner");
    preview_ = FindBelow(self, "Imgc_Preview");
    for (const Bar& each : bars_)
        Send(each.bar, kElementSetHandler, BarHandler, self);
    Send(preview_, kElementSetHandler, PreviewHandler, self);
    GiveViewImages(preview_);
    // Without any look, a control that fills a window would get the white one of windows.
    if (!Send(self, kElementPartCount))
        Send(self, kElementSetPart, 0, ObjectRef::New(kClassImageSet));
}

// Comes with every repaint of the skin.
void ImageControl::LayOut(const RECT* clip) {
    if (!isLayoutEnabled_ || !view_)
        return;
    // The flag is set before the work, so a layout set off by ShowBar does not search for the
    // children again.
    if (!std::exchange(knowsChildren_, true)) {
        FindChildren();
        for (int axis : {kBarHorizontal, kBarVertical})
            ShowBar(axis, barMode_ == ScrollBarMode::kAlways, true);
    }
    RECT bounds = {};
    Send(self, kElementGetBounds, 0, &bounds);
    // Has to come before ClipWindow, which works from the place and size taken here. The preview
    // can also change while the bounds stay the same, as when a scroll bar appears.
    const bool isResized = TakeSizeOfPreview();
    ClipWindow(bounds, clip);

    // The exchange stands first so that the new placement is stored even when isResized alone
    // decides. A repaint with nothing moved ends here, and composes the cache only if it was lost.
    if (AreEqual(std::exchange(placement_, bounds), bounds) && !isResized) {
        if (hasLostCache_)
            ShowCache();
        return;
    }
    ApplyFitMode();
    // The host is told after the fit, so it finds the new zoom in place. A negative answer means
    // that it takes care of zoom and redraw itself.
    if (Tell(kNotifyViewPlaced) < 0) {
        hasLostCache_ = false; // the host redraws when it sees fit
        return;
    }
    // The same zoom again keeps the origin within the picture and sets the scroll bars.
    const ZoomParams again = {nullptr, PropertyOf(view_, kViewZoom)};
    Apply(kClassZoomOper, &again);
    Redraw(nullptr, true);
}

bool ImageControl::TakeSizeOfPreview() {
    // The rect starts at 0, so its right and bottom are the size, and a mere move does not count
    // as a change.
    const RECT now = RectAt({}, SizeOf(preview_));
    const bool isResized = !AreEqual(std::exchange(viewRect_, now), now);
    if (isResized) {
        BindViewImages(preview_, nullptr, self); // a new size ends the cache's layer
        hasLostCache_ = true;
        SetPropertyOf(view_, kViewRect, viewRect_);
    }
    // Done on every call, since the preview may have moved without changing its size.
    if (window_)
        window_->SetPosition(PlaceOfWindow());
    return isResized;
}

void ImageControl::ApplyFitMode() {
    SIZE picture = {}, displayed = {};
    Send(picture_, kPictureGetSize, 0, &picture);
    const std::optional<ZoomFactor> zoom =
        FittingZoom(fitMode_, picture, {viewRect_.right, viewRect_.bottom});
    if (!zoom)
        return;
    // Has to be set before GetDisplayedSize, which reads the zoom from the view.
    SetPropertyOf(view_, kViewZoom, *zoom);
    GetDisplayedSize(&displayed);
    // Centres the picture. One shown at 400 by 320 in a view of 400 by 300 scrolls to (0, 10); one
    // shown 375 wide in 400 gets -12, which leaves a margin on the left.
    SetPropertyOf(view_, kViewScroll,
                  POINT{(displayed.cx - viewRect_.right) / 2, (displayed.cy - viewRect_.bottom) / 2});
}

bool ImageControl::GetDisplayedSize(SIZE* size) const {
    if (!size || !picture_)
        return false;
    SIZE picture = {};
    Send(picture_, kPictureGetSize, 0, &picture);
    const auto zoom = PropertyOf(view_, kViewZoom);
    *size = {Zoomed(picture.cx, zoom), Zoomed(picture.cy, zoom)};
    return true;
}

// ---- Drawing

// Composes what has changed in the view. Until the next call the skin shows these pixels, whatever becomes of
// the picture.
void ImageControl::ShowCache() {
    // Cleared even when a window does the drawing, as there is no bound image to renew then.
    hasLostCache_ = false;
    if (!isDrawnBySkin_)
        return;
    BindViewImages(preview_, zelGetViewCache(view_, kCacheLevel), self);
    Invalidate();
}

// Other pixels need no new layout of the window, so the surface is told directly.
void ImageControl::Invalidate() {
    RECT shown = {};
    if (Send(preview_, kElementGetVisibleBounds, 0, &shown) && !IsEmpty(shown))
        Send(SurfaceOf(self), kSurfaceInvalidate, 0, &shown);
}

// The cache is renewed first, so that the skin has the new pixels before the host is notified. The
// area limits only the window's repaint. A control that is not visible gets its window hidden
// instead of painted, and the notification goes out in every case.
void ImageControl::Redraw(const RECT* area, bool atOnce) {
    ShowCache();
    if (window_ && !Send(self, kElementIsVisible)) {
        window_->Show(false);
    } else if (window_) {
        window_->Invalidate(area);
        if (atOnce)
            window_->Update();
    }
    Tell(kNotifyViewRedrawn);
}

bool ImageControl::ShowSelection(HDC context, const RECT* area, int32_t mode) {
    // The outline is drawn by the child window, so a control drawn by the skin answers false.
    if (!window_ || !picture_)
        return false;
    if (area)
        return window_->ShowSelection(context, *area, mode);
    // Without an area the bounds of the selection are used. They are in picture coordinates and
    // have to be converted to those of the view.
    const auto selected = PropertyOf(zelGetSelection(Send(picture_, kPictureGetHandle), nullptr), kLayerRect);
    POINT corners[] = {{selected.left, selected.top}, {selected.right, selected.bottom}};
    zelPPtoVP(view_, corners, std::size(corners));
    return window_->ShowSelection(context, {corners[0].x, corners[0].y, corners[1].x + 1, corners[1].y + 1},
                                  mode);
}

// ---- The child window

RECT ImageControl::PlaceOfWindow() const {
    // Before the first layout the preview is not known yet, and the control's own position stands
    // in for it.
    return RectAt(SurfacePositionOf(preview_ ? preview_ : self), {viewRect_.right, viewRect_.bottom});
}

// There is none while the control is on no surface.
void ImageControl::EnsureWindow() {
    // A ViewWindow can outlive its system window; it is then dropped and made anew.
    if (isDrawnBySkin_ || (window_ && window_->GetWindow()))
        return;
    window_.reset();
    window_ = ViewWindow::Create(Send(self, kElementGetWindow), self, view_, PlaceOfWindow());
    if (window_)
        window_->Show(Send(self, kElementIsVisible));
}

void ImageControl::FollowSurface() {
    if (picture_ && view_)
        EnsureWindow();
    if (!window_)
        return;
    // Without a parent the window is kept but hidden, so it can be shown again on the next
    // surface.
    const HWND parent = Send(self, kElementGetWindow);
    if (parent)
        window_->SetParentWindow(parent);
    window_->Show(parent && Send(self, kElementIsVisible));
}

void ImageControl::ClipWindow(const RECT& bounds, const RECT* clip) {
    if (!window_)
        return;
    const RECT shown = clip ? Intersect(bounds, *clip) : bounds;
    const RECT place = PlaceOfWindow();
    // The clip comes in the coordinates of the surface, but the window wants its own. With the
    // window at (10, 10), a visible part from (10, 10) to (410, 200) becomes (0, 0) to (400, 190).
    const RECT part = Moved(shown, -place.left, -place.top);
    // Null lifts an earlier clip when nothing of the control is cut off.
    window_->SetClip(AreEqual(shown, bounds) ? nullptr : &part);
}

} // namespace viewpane
