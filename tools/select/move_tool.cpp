// Dragging the selection to another place. The pixels stay where they are.
#include "tools/base/tool_class.h"
#include "tools/select/dragging.h"

namespace tools {
namespace {

// With the floating layer of the layer at the index, when there is one.
void MoveSelectionBy(ZelPicture* picture, int32_t index, POINT distance) {
    for (ZelLayer* layer :
         {zelGetSelection(picture, nullptr), zelLayerGetFloat(zelGetLayer(picture, index, nullptr), nullptr)})
        if (layer)
            SetPropertyOf(layer, kLayerRect, Moved(RectOf(layer), distance.x, distance.y));
}

// From the press on. One that ends without Record leaves the picture as it was.
class SelectionDrag {
public:
    SelectionDrag(const Site& site, POINT press)
        : edit_(site), picture_(site.picture), index_(site.CurrentIndex()), press_(press), last_(press) {
        // Read before the step below is added, so it tells whether the merge alone has changed
        // something.
        hasMerged_ = edit_.MergeFloat() && !edit_.IsEmpty();
        // The step moves by back_ and then turns it round, so the same one serves for undoing and
        // redoing. A drag from (10, 10) to (25, 14) leaves (-15, -4); the first run moves by that
        // and makes it (15, 4) for the next.
        edit_.Add([index = index_, back = back_](ZelPicture* picture) {
            MoveSelectionBy(picture, index, *back);
            *back = {-back->x, -back->y};
        });
    }

    bool IsIn(const Site& site) const { return site.picture == picture_; }

    // False when it is there already.
    bool MoveTo(POINT point) {
        if (point.x == last_.x && point.y == last_.y)
            return false;
        // The layers move by the distance since the last call, while back_ is reckoned from the
        // press and so holds the whole way, however many moves there were.
        MoveSelectionBy(picture_, index_, {point.x - last_.x, point.y - last_.y});
        last_ = point;
        *back_ = {press_.x - point.x, press_.y - point.y};
        return true;
    }

    void Record() {
        // A drag that ends where it began is recorded only if a floating layer was merged.
        if (!hasMerged_ && back_->x == 0 && back_->y == 0)
            return;
        const bool floats = zelLayerGetFloat(zelGetLayer(picture_, index_, nullptr), nullptr);
        edit_.Record(kClassElementMoveTool, {.kind = floats ? ChangeKind::kLayer : ChangeKind::kSelection,
                                             .layerIndex = index_,
                                             .keepsModified = true});
    }

private:
    PictureEdit edit_;
    ZelPicture* const picture_;
    const int32_t index_;
    const POINT press_; // in the picture, as is last_
    POINT last_;
    const std::shared_ptr<POINT> back_ = std::make_shared<POINT>(); // the step goes on using it
    bool hasMerged_ = false;
};

class ElementMoveTool : public ToolClass<ElementMoveTool, kClassElementMoveTool> {
public:
    Word Answer(const Call& call) {
        switch (call.message) {
        case kToolPointerDown:
            return Press(Site::OfTool(self), PointerOf(call));
        case kToolPointerMove:
            // Answers 1 when no drag is running.
            return !drag_ || Move(Site::OfTool(self), PointerOf(call));
        case kToolPointerUp:
            // A release without a point ends nothing, and the drag goes on.
            if (call.B(kToolPointerUp))
                End(ControlOf(self));
            return call.B(kToolPointerUp) != nullptr;
        case kToolAttach:
        case kToolCancel:
            Cancel(Site::OfTool(self));
            break;
        }
        return call.Base();
    }

private:
    bool Press(const Site& site, POINT press) {
        // A drag that is still running is recorded first, since drag_ has room for one.
        End(site.control);
        if (!site || !site.Selection())
            return static_cast<bool>(site);
        const POINT point = site.ToPicture(press);
        drag_ = std::make_unique<SelectionDrag>(site, point);
        if (Contains(RectOf(site.Selection()), point))
            TakeCapture(site.control);
        else
            End(site.control); // such a press only puts the floating layer down
        return true;
    }

    bool Move(const Site& site, POINT pointer) {
        // The drag keeps the picture it began in, so it must not go on once the tool is at
        // another.
        if (!drag_->IsIn(site) || !site.Selection())
            return false;
        const POINT point = PicturePointAt(site, pointer);
        const bool hasMoved = drag_->MoveTo(point);
        // The scroll is tried even when the selection has not moved; the redraw is left out when
        // it succeeds.
        if (!AutoScrollToPoint(site, pointer) && hasMoved)
            site.Redraw();
        return true;
    }

    void End(ZelObject control) {
        // Taken out of drag_ before Record, so a call that comes in meanwhile finds no drag.
        if (const std::unique_ptr<SelectionDrag> drag = std::move(drag_))
            drag->Record();
        GiveCaptureBack(control);
    }

    void Cancel(const Site& site) {
        if (!drag_)
            return;
        // Dropped without Record, so the selection goes back to where it was at the press.
        drag_ = nullptr;
        GiveCaptureBack(site.control);
        site.Redraw();
    }

    // Null while no drag is running.
    NotCopied<std::unique_ptr<SelectionDrag>> drag_;
};

const ModuleClasses<ElementMoveTool> classes;

} // namespace
} // namespace tools
