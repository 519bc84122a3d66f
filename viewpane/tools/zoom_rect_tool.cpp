/*
 * Turns a press, its moves and its release into a single change of zoom. Handle lets moves and
 * releases through only while a drag that Begin started is on; Move scrolls and keeps the outline
 * up to date, and End chooses between a step and a rectangle. The start and the outline are in
 * view coordinates, so a scroll must shift the one and take away the other. ZoomAbout does the
 * zooming in both cases.
 */
#include "viewpane/tools/zoom_rect_tool.h"

#include "platform/drawing/drawing_owners.h"
#include "platform/drawing/shapes.h"
#include "platform/numbers.h"
#include "platform/rects.h"
#include "viewpane/tools/tool_base.h"
#include "viewpane/tools/zooming.h"

namespace viewpane {
namespace {

constexpr int32_t kLeastSide = 10; // pixels; anything smaller is a click
constexpr int32_t kZoomDenominator = 2000;

RECT WithinPicture(ZelObject control, const RECT& box) {
    SIZE size = {};
    Send(PictureIn(control), kPictureGetSize, 0, &size);
    return Intersect(box, Converted(control, kImageControlPictureToView, RectAt({}, size)));
}

// Drawing it a second time takes it away.
void InvertOutline(HDC context, const RECT& outline) {
    if (!context || IsEmpty(outline))
        return;
    // Under XOR the black dots change nothing; what shows are the gaps, filled with the background
    // colour in opaque mode. Both drawings therefore need the same colour and mode.
    const DrawingObject pen(CreatePen(PS_DOT, 1, RGB(0, 0, 0)));
    const int saved = SaveDC(context);
    SelectObject(context, pen.get());
    SelectObject(context, GetStockObject(NULL_BRUSH));
    SetROP2(context, R2_XORPEN);
    Rectangle(context, outline.left, outline.top, outline.right, outline.bottom);
    // Takes the pen out of the context before its owner ends, as GDI doesn't delete a selected
    // pen.
    RestoreDC(context, saved);
}

void ZoomToBox(ZelObject control, const RECT& box) {
    const RECT wanted = Converted(control, kImageControlViewToPicture, box), view = ViewRectOf(control);
    // The side that needs the smaller zoom decides, so the whole box fits: 50 by 100 in a view of
    // 400 by 300 takes 300 / 100, not 400 / 50. Products in 64 bits avoid both division and
    // overflow.
    const bool isTaller =
        int64_t{WidthOf(wanted)} * HeightOf(view) < int64_t{HeightOf(wanted)} * WidthOf(view);
    const int axis = isTaller ? kBarVertical : kBarHorizontal;
    // At a high zoom a narrow box can cover no whole pixel of the picture, hence the least divisor
    // of 1.
    const double ratio = std::clamp<double>(1.0 * Along(axis, view) / std::max(Along(axis, wanted), 1),
                                            1.0 / kZoomLimit, kZoomLimit);
    ZoomAbout(control, {ToInt(ratio * kZoomDenominator + 0.5), kZoomDenominator},
              {(box.left + box.right) / 2, (box.top + box.bottom) / 2});
}

} // namespace

Word ZoomRectTool::Handle(const Call& call) {
    switch (call.message) {
    case kToolPointerDown:
        if (const POINT* point = call.B(kToolPointerDown); point && ControlOf(self))
            Begin(ControlOf(self), *point);
        return 0;
    case kToolPointerMove:
        if (const POINT* point = call.B(kToolPointerMove); point && isDragging_ && ControlOf(self))
            Move(ControlOf(self), *point);
        return 0;
    case kToolPointerUp:
    case kToolEndDrag:
        if (const POINT* point = call.B(kToolPointerUp); point && isDragging_ && ControlOf(self))
            End(ControlOf(self), *point);
        return 0;
    case kToolCancel:
        // Ends the gesture without a zoom. Unlike the cases above, this one goes on to the parent
        // class.
        isDragging_ = false;
        ReplaceOutline(ControlOf(self), {});
        break;
    }
    return call.Base();
}

void ZoomRectTool::Begin(ZelObject control, POINT point) {
    TakeCapture(control);
    isDragging_ = true;
    start_ = point;
    outline_ = {};
}

void ZoomRectTool::Move(ZelObject control, POINT point) {
    if (const POINT distance = DistanceToScroll(control, point); distance.x || distance.y) {
        // Has to come before the scroll: inverting again over moved pixels would leave traces.
        ReplaceOutline(control, {});
        // Counts what was really scrolled, which may be less than asked. With 200 scrolled, a
        // start at x = 0 becomes -200.
        const POINT scrolled = ScrollBy(control, distance);
        start_ = {start_.x - scrolled.x, start_.y - scrolled.y}; // it stays on its spot of the picture
    }
    const RECT box = BoxOf(start_, point);
    // A box that shrinks below the least side keeps its last outline, unless a scroll has just
    // removed it.
    if (WidthOf(box) >= kLeastSide && HeightOf(box) >= kLeastSide)
        ReplaceOutline(control, WithinPicture(control, box));
}

void ZoomRectTool::End(ZelObject control, POINT point) {
    // Cleared first, so that an end of drag arriving while the capture is given back doesn't zoom
    // twice.
    isDragging_ = false;
    GiveCaptureBack(control);
    // Must be read before the next line empties it. A strip of 50 by 5 that never had an outline
    // is neither click nor rectangle and zooms nothing.
    const bool wasDrawn = !IsEmpty(outline_);
    ReplaceOutline(control, {});
    const RECT box = BoxOf(start_, point);
    if (WidthOf(box) < kLeastSide && HeightOf(box) < kLeastSide)
        ZoomAbout(control, OneStepIn(ZoomOf(control)), point);
    else if (const RECT wanted = WithinPicture(control, box); wasDrawn && !IsEmpty(wanted))
        ZoomToBox(control, wanted);
    Send(control, kImageControlRedraw);
}

// Only a control with a child window shows it.
void ZoomRectTool::ReplaceOutline(ZelObject control, const RECT& outline) {
    const HDC context = Send(control, kImageControlGetContext);
    // The field is set even without a context to draw in, since End takes it as the sign of a
    // usable rectangle.
    InvertOutline(context, std::exchange(outline_, outline));
    InvertOutline(context, outline);
}

} // namespace viewpane
