/*
 * Drags layers of a picture, or its selection as a floating layer, and can undo and redo that. The
 * constructor settles what moves: layers_ lists the indices of whole layers, and when empty, the
 * floating layer of layer index_ moves. MoveTo shifts these at once; Record then hands the step to
 * the history or adds its distance to the step before. Indices are kept because replacements_
 * exchanges the layers themselves.
 */
#include "viewpane/tools/drag_step.h"

#include "platform/rects.h"
#include "viewpane/tools/edit_layer.h"

namespace viewpane {
namespace {

// The kinds in the head of the step.
constexpr int32_t kRecorded = 2;
constexpr int32_t kUndoneOrRedone = 3;

// Whether a mask is above 0 at a point of the picture. It is `unwritten` where it has no pixels.
bool IsSetAt(ZelLayer* mask, POINT point, uint8_t unwritten) {
    if (!Contains(RectOf(mask), point) || DepthOf(mask) != kPixel8)
        return false;
    zelPPtoLP(mask, &point, 1);
    uint8_t value = unwritten;
    ReadPixels(mask, RectAt(point, {1, 1}), &value, sizeof value);
    return value != 0;
}

// Mask pixels that were never written count as set. Where something floats, the whole rectangle of
// the selection is a hit, whatever its pixels.
bool IsHit(ZelLayer* layer, ZelLayer* selection, POINT point) {
    ZelLayer* mask = MaskOf(layer);
    if (Contains(RectOf(layer), point) && (!mask || IsSetAt(mask, point, UINT8_MAX)))
        return true;
    return zelLayerGetFloat(layer, nullptr) && Contains(RectOf(selection), point);
}

// 0 when there is none.
int32_t TopmostLayerAt(ZelPicture* picture, POINT point) {
    int32_t index = PropertyOf(picture, kPictureLayerCount);
    while (index > 0 &&
           !IsHit(zelGetLayer(picture, index, nullptr), zelGetSelection(picture, nullptr), point))
        index--;
    return index;
}

void ShiftLayer(ZelLayer* layer, int32_t dx, int32_t dy) {
    SetPropertyOf(layer, kLayerRect, Moved(RectOf(layer), dx, dy));
}

} // namespace

DragStep::DragStep(ZelPicture* picture, const Grip& grip)
    : picture_(picture), otherIndex_(PropertyOf(picture, kPictureCurrentLayer)), index_(otherIndex_) {
    if (const int32_t hit = grip.picksLayer ? TopmostLayerAt(picture, grip.point) : 0)
        index_ = hit;
    SetPropertyOf(picture, kPictureCurrentLayer, index_);

    bool hasLinked = false;
    for (int32_t index = 1; ZelLayer* layer = zelGetLayer(picture, index, nullptr); index++) {
        const bool isLinked = PropertyOf(layer, kLayerMergeMark);
        hasLinked |= isLinked;
        if (isLinked || index == index_)
            layers_.push_back(index);
    }
    // Linked layers move whole, even with a selection. When the lift fails, layers_ stays filled
    // and the gripped layer moves instead.
    if (!hasLinked && zelGetSelection(picture, nullptr) && LiftOrKeepFloat(grip))
        layers_.clear();
}

// Whether the gripped layer has the selection as its floating layer then.
bool DragStep::LiftOrKeepFloat(const Grip& grip) {
    const int32_t floatIndex = zelFindLayerWithFloat(picture_);
    if (floatIndex == index_ && !grip.copies)
        return true;
    // A copy of what floated is dragged on, while that itself is put down.
    ZelLayer* floated = zelLayerGetFloat(zelGetLayer(picture_, floatIndex, nullptr), nullptr);
    // Cloned before the merge, which replaces the layer that holds it.
    LooseLayer again = grip.copies ? CloneWholeLayer(floated) : nullptr;
    if (floatIndex && !replacements_.MergeFloatAt(picture_, floatIndex))
        return false;
    return (grip.isOnSelection || IsSetAt(zelGetSelection(picture_, nullptr), grip.point, 0)) &&
           LiftSelection(picture_, index_, grip.copies, replacements_, std::move(again));
}

void DragStep::Shift(int32_t dx, int32_t dy) const {
    if (layers_.empty())
        ShiftLayer(zelLayerGetFloat(zelGetLayer(picture_, index_, nullptr), nullptr), dx, dy);
    for (int32_t index : layers_) {
        ZelLayer* layer = zelGetLayer(picture_, index, nullptr);
        ShiftLayer(zelLayerGetFloat(layer, nullptr), dx, dy);
        ShiftLayer(layer, dx, dy);
    }
    ShiftLayer(zelGetSelection(picture_, nullptr), dx, dy);
}

void DragStep::MoveTo(POINT distance) {
    // The distance counts from the start of the drag: after {10, 0}, a call with {15, 5} shifts by
    // {5, 5}.
    Shift(distance.x - distance_.x, distance.y - distance_.y);
    distance_ = distance;
}

// ---- In the history

bool DragStep::GoesOnWith(const DragStep& next) const {
    // The joined step undoes only its own replacements, so one that brings others stays separate.
    // So does the step after a drag that went from layer 1 to 3: its otherIndex_ is 3, not 1.
    return next.replacements_.IsEmpty() && next.otherIndex_ == otherIndex_ && next.index_ == index_ &&
           next.layers_ == layers_;
}

void DragStep::Record(ZelObject picture, std::unique_ptr<DragStep> step) {
    // Adding to a step neither drops what could be redone nor makes a saved picture a modified one.
    ActionDesc last = {};
    const bool mayAdd = Send(picture, kPictureGetRecordsUndo) && Send(picture, kPictureIsModified) &&
                        zelGetPictureAction(step->picture_, 1, nullptr, nullptr) == 0 &&
                        zelGetPictureAction(step->picture_, 0, &last, nullptr) > 0 &&
                        last.data == kClassSelectionDragTool;
    auto* before =
        mayAdd ? static_cast<DragStep*>(UndoStepBlock::Of(reinterpret_cast<HANDLE>(last.id))->step) : nullptr;
    if (before && before->GoesOnWith(*step)) {
        // The layers have moved already, so only the distance is added, and `step` ends here.
        before->distance_ = {before->distance_.x + step->distance_.x,
                             before->distance_.y + step->distance_.y};
        return;
    }
    const ActionRecord head = {.kind = kRecorded, .layerIndex = step->otherIndex_};
    RecordStep(picture, kClassSelectionDragTool, std::move(step), head);
}

void DragStep::Run(int32_t operation, ActionRecord& head) {
    if (operation == kActionUndo) {
        // Redo runs in the opposite order: the floating layer must be shifted back before Undo
        // takes it out of the picture.
        Shift(-distance_.x, -distance_.y);
        replacements_.Undo(picture_);
    } else {
        replacements_.Redo(picture_);
        Shift(distance_.x, distance_.y);
    }
    const int32_t current = PropertyOf(picture_, kPictureCurrentLayer);
    // The exchange serves both directions: after a drag from layer 1 to 3, undo selects 1 and
    // keeps 3, then redo selects 3 and keeps 1.
    SetPropertyOf(picture_, kPictureCurrentLayer, std::exchange(otherIndex_, current));
    head = {.kind = kUndoneOrRedone, .layerIndex = index_};
}

} // namespace viewpane
