/*
 * Turns pointer moves into a drag of the selected pixels or of layers. Begin notes where it
 * starts, Move creates the step at the first real distance and gives it the whole distance from
 * the start each time, and End hands the step to the history. A cancel or a release at the start
 * goes to Abandon, which undoes the step instead. A call to apply takes the same path without a
 * pointer.
 */
#include "viewpane/tools/selection_drag_tool.h"

#include "viewpane/tools/drag_step.h"
#include "viewpane/tools/tool_base.h"

namespace viewpane {
namespace {

// At 8 bits only a picture without a palette will do.
bool IsColorOrGrey(ZelPicture* picture) {
    const int32_t depth = PropertyOf(picture, kPictureBitsPerPixel);
    return depth == kPixel24 || (depth == kPixel8 && !PropertyOf(picture, kPicturePalette));
}

bool AreSame(POINT a, POINT b) {
    return a.x == b.x && a.y == b.y;
}

} // namespace

SelectionDragTool::SelectionDragTool() = default;
SelectionDragTool::~SelectionDragTool() = default;

// Only the settings are copied; a drag under way stays with the other tool.
SelectionDragTool::SelectionDragTool(const SelectionDragTool& other)
    : ZelClass(other), picksLayer_(other.picksLayer_), copies_(other.copies_) {}

Word SelectionDragTool::Handle(const Call& call) {
    switch (call.message) {
    case kToolSetParams:
        if (const auto* params = ParamsOf<SelectionDragParams>(call)) {
            picksLayer_ = params->picksLayer;
            copies_ = !params->moves;
        }
        return 1;
    case kToolApply:
        // Ignored during a drag with the pointer, which Begin would abandon.
        if (const POINT* distance = call.B(kSelectionDragApply); distance && !isDragging_)
            MoveByCode(call.A(kSelectionDragApply), *distance);
        return 1;
    case kToolPointerDown:
        if (const POINT* point = call.B(kToolPointerDown))
            return Begin(*point);
        return 0;
    case kToolPointerMove:
        if (const POINT* point = call.B(kToolPointerMove))
            return Move(*point);
        return 0;
    case kToolPointerUp:
        if (const POINT* point = call.B(kToolPointerUp))
            return End(*point);
        return 0;
    case kToolCancel:
        Abandon();
        break;
    }
    return call.Base();
}

// The distance serves as the point: Begin starts at {0, 0}, so a Move to {30, 0} is a distance of
// {30, 0}. A distance of {0, 0} makes no step, and End abandons it.
void SelectionDragTool::MoveByCode(bool cuts, POINT distance) {
    isByCode_ = true;
    picksLayer_ = false;
    copies_ = !cuts;
    Begin({});
    Move(distance);
    End(distance);
    isByCode_ = false;
}

POINT SelectionDragTool::InPicture(POINT point) const {
    return isByCode_ ? point : Converted(ControlOf(self), kImageControlViewToPicture, point);
}

// The element may have got another picture since Begin, while the step still points to the old
// one.
bool SelectionDragTool::IsPictureThere() const {
    return element_ && Send(element_, kPictureGetHandle) == picture_;
}

bool SelectionDragTool::Begin(POINT point) {
    Abandon();
    element_ = PictureIn(ControlOf(self));
    picture_ = Send(element_, kPictureGetHandle);
    if (!IsColorOrGrey(picture_))
        return false;
    isDragging_ = true;
    pressed_ = point;
    start_ = InPicture(point);
    if (!isByCode_)
        TakeCapture(ControlOf(self));
    return true;
}

bool SelectionDragTool::Move(POINT point) {
    if (!isDragging_ || !ControlOf(self) || !IsPictureThere())
        return false;
    const POINT now = InPicture(point), distance = {now.x - start_.x, now.y - start_.y};
    // Before there is a step the distance counts as {0, 0}, so a pointer that stays on its point
    // lifts nothing.
    if (AreSame(distance, step_ ? step_->Distance() : POINT{}))
        return false;
    if (!step_)
        step_ = std::make_unique<DragStep>(picture_, DragStep::Grip{start_, picksLayer_, copies_, isByCode_});
    step_->MoveTo(distance);
    Send(ControlOf(self), kImageControlRedraw);
    return true;
}

bool SelectionDragTool::End(POINT point) {
    if (!isByCode_)
        GiveCaptureBack(ControlOf(self));
    // Compared as the points came, before conversion. A drag from 15,15 to 50,50 and back ends
    // here with a step, which Abandon undoes.
    if (!isDragging_ || AreSame(point, pressed_) || !IsPictureThere()) {
        Abandon();
        return false;
    }
    isDragging_ = false;
    if (step_)
        DragStep::Record(element_, std::move(step_));
    return true;
}

// The picture is as it was before the drag.
void SelectionDragTool::Abandon() {
    isDragging_ = false;
    // Taken out first, so that the step goes in any case. If its picture is no longer there, it
    // ends without being run.
    const std::unique_ptr<DragStep> step = std::move(step_);
    if (!step || !IsPictureThere())
        return;
    ActionRecord head;
    step->Run(kActionUndo, head);
    Send(ControlOf(self), kImageControlRedraw);
}

} // namespace viewpane
