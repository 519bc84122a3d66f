/*
 * Changes the zoom of a control, then brings its bars and its origin into line. The zoom-out tool
 * and other callers go through ZoomAbout, which moves a point to the middle, while the operation
 * leaves its anchor in place. Both end in UpdateScrollBars, which has the last word on the origin.
 * Neither redraws; the tool does so itself.
 */
#include "viewpane/tools/zooming.h"

#include "ops/geometry/geometry.h"
#include "platform/numbers.h"
#include "platform/rects.h"
#include "skin/engine/element_calls.h"
#include "viewpane/tools/tool_base.h"

namespace viewpane {
namespace {

POINT MiddleOfView(ZelObject control) {
    const RECT view = ViewRectOf(control);
    return {WidthOf(view) / 2, HeightOf(view) / 2};
}

// Each bar takes room from the other direction, so the first one is asked again.
void ShowNeededBars(ZelObject control, SIZE displayed) {
    // Starts from the full width, as the view's may still lack room for an old bar. With bars of
    // 12, a control of 412 by 312 and a picture of 405 by 400: no horizontal bar at first, then a
    // vertical one, which leaves 400, so the horizontal one is needed after all.
    Send(control, kImageControlShowScrollBar, kBarHorizontal, SizeOf(control).cx < displayed.cx);
    for (int axis : {kBarVertical, kBarHorizontal})
        Send(control, kImageControlShowScrollBar, axis,
             Along(axis, ViewRectOf(control)) < Along(axis, displayed));
}

// A picture that is larger than the view fills it; a smaller one stands in the middle.
void UpdateScrollBars(ZelObject control) {
    const SIZE displayed = DisplayedSizeOf(control);
    // Read before the bars are touched, because setting a bar scrolls the view.
    POINT origin = OriginOf(control);
    ShowNeededBars(control, displayed);
    for (int axis : kAxes) {
        const int32_t whole = Along(axis, displayed), inView = Along(axis, ViewRectOf(control));
        ScrollBarRecord bar;
        if (inView < whole) {
            bar = {.maximum = whole, .page = inView};
            bar.position = Along(axis, origin) = ClampedToBar(Along(axis, origin), bar);
            Send(control, kImageControlShowScrollBar, axis, 1);
        } else {
            // Negative or 0 here: 100 in a view of 288 gives -94, so the picture begins 94 pixels
            // into the view. The bar is then sent with an empty range.
            Along(axis, origin) = (whole - inView) / 2;
        }
        Send(control, kImageControlSetScrollBar, axis, &bar);
    }
    // Comes last, since a bar can't hold a negative origin.
    Send(control, kImageControlSetOrigin, 0, &origin);
}

} // namespace

ZoomFactor OneStepIn(ZoomFactor zoom) {
    // 5:2 is cut to 2 and goes to 3:1. Below 1:1, 9:10 would give 1:0, which the lower bound turns
    // into 1:1. Both parts must be above 0.
    if (zoom.numerator >= zoom.denominator)
        return {std::min(zoom.numerator / zoom.denominator, kZoomLimit - 1) + 1, 1};
    return {1, std::max(zoom.denominator / zoom.numerator - 1, 1)};
}

ZoomFactor OneStepOut(ZoomFactor zoom) {
    // 1:1 must take the lower branch, or it would become 0:1. Rounding up takes 5:2 to 2:1 instead
    // of past it.
    if (zoom.numerator > zoom.denominator)
        return {static_cast<int32_t>(DivideUp(zoom.numerator, zoom.denominator)) - 1, 1};
    return {1, std::min(zoom.denominator / zoom.numerator, kZoomLimit - 1) + 1};
}

void ZoomAbout(ZelObject control, ZoomFactor zoom, POINT point) {
    // Converted under the old zoom; afterwards the same point of the view shows another spot.
    const POINT inPicture = Converted(control, kImageControlViewToPicture, point);
    Send(control, kImageControlSetZoom, zoom.numerator, zoom.denominator);
    const POINT now = Converted(control, kImageControlPictureToView, inPicture);
    const POINT middle = MiddleOfView(control), before = OriginOf(control);
    // Origin plus view point is the place in the zoomed picture: 385 at 2:1 is 770, less 200 gives
    // 570.
    const POINT origin = {before.x + now.x - middle.x, before.y + now.y - middle.y};
    Send(control, kImageControlSetOrigin, 0, &origin);
    UpdateScrollBars(control);
}

Word ZoomOper::Handle(const Call& call) {
    if (call.message != kOperApply)
        return call.Base();
    const ZelObject control = call.A(kOperApply);
    if (const auto* params = ParamsOf<ZoomParams>(call); params && control) {
        const POINT anchor = params->centre ? *params->centre : MiddleOfView(control);
        zopZoomView(Send(control, kImageControlGetView), &params->zoom, &anchor);
        UpdateScrollBars(control);
    }
    // No layer comes of it. The parent answers kOperAppliesItself with 1, so the tool list expects
    // none.
    return 0;
}

Word ZoomOutTool::Handle(const Call& call) {
    if (call.message != kToolPointerDown)
        return call.Base();
    const ZelObject control = ControlOf(self);
    if (const POINT* point = call.B(kToolPointerDown); point && control) {
        ZoomAbout(control, OneStepOut(ZoomOf(control)), *point);
        Send(control, kImageControlRedraw);
    }
    return 0;
}

} // namespace viewpane
