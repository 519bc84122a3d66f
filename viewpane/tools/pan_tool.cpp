/*
 * Scrolls the picture along with the pointer while the button is down. Begin takes the capture and
 * notes the range and position of both axes; each Move then scrolls by the distance from the last
 * point, within those ranges, and brings the bars and the window after it.
 */
#include "viewpane/tools/pan_tool.h"

#include "viewpane/control/image_control.h"
#include "viewpane/tools/tool_base.h"

namespace viewpane {

Word PanTool::Handle(const Call& call) {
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
        isDragging_ = false;
        GiveCaptureBack(ControlOf(self));
        return 0;
    case kToolCancel:
        isDragging_ = false;
        break;
    }
    return call.Base();
}

void PanTool::Begin(ZelObject control, POINT point) {
    TakeCapture(control);
    isDragging_ = true;
    last_ = point;
    POINT origin = OriginOf(control);
    for (int axis : kAxes) {
        bars_[axis] = {};
        if (Send(control, kImageControlGetScrollBar, axis, &bars_[axis]))
            continue;
        // Without a bar from the control the range is worked out: 500 displayed in a view of 300
        // gives 0 to 200. A picture smaller than the view gives 0 to 0, which Move skips.
        bars_[axis].maximum =
            std::max(Along(axis, DisplayedSizeOf(control)) - Along(axis, ViewRectOf(control)), 0);
        bars_[axis].position = Along(axis, origin);
    }
}

void PanTool::Move(ZelObject control, POINT point) {
    POINT before = std::exchange(last_, point), origin = OriginOf(control);
    bool moves[2] = {};
    for (int axis : kAxes) {
        ScrollBarRecord& bar = bars_[axis];
        // The view goes against the pointer: from 50 to 40 scrolls 10 further. In 64 bits the
        // difference of two coordinates cannot overflow.
        const int64_t distance = int64_t{Along(axis, before)} - Along(axis, point);
        if (bar.minimum == bar.maximum || distance == 0)
            continue;
        Along(axis, origin) = ClampedToBar(bar.position + distance, bar);
        // At the end of its range an axis keeps its position and does not count as moved.
        moves[axis] = std::exchange(bar.position, Along(axis, origin)) != Along(axis, origin);
    }
    if (!moves[kBarHorizontal] && !moves[kBarVertical])
        return;
    ImageControl::Of(control)->ScrollWindowTo(origin);
    for (int axis : kAxes)
        if (moves[axis])
            MoveBar(control, axis, bars_[axis].position);
    Send(control, kImageControlRedraw);
}

} // namespace viewpane
