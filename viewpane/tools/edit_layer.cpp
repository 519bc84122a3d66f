/*
 * Readies one layer of a picture for an operation and settles what becomes of it. Prepare chooses
 * between the whole current layer and the floating layer of the selection, and gathers the
 * replacements it needs for that. Then comes one of three ends: Leave drops the effect and keeps
 * the picture as it stands, TakeBack undoes the replacements, and Finish adds the result to them
 * and moves them all into one undo step.
 */
#include "viewpane/tools/edit_layer.h"

namespace viewpane {
namespace {

class OperationStep : public UndoStep {
public:
    OperationStep(ZelPicture* picture, int32_t index, LayerReplacements replacements)
        : picture_(picture), index_(index), replacements_(std::move(replacements)) {}

    // Undo and redo both end with the layer current that the operation worked on.
    void Run(int32_t operation, ActionRecord&) override {
        operation == kActionUndo ? replacements_.Undo(picture_) : replacements_.Redo(picture_);
        SetPropertyOf(picture_, kPictureCurrentLayer, index_);
    }

private:
    ZelPicture* const picture_;
    const int32_t index_;
    LayerReplacements replacements_;
};

} // namespace

// The copy is what changes, so that undo brings back the very layer that was there.
bool LiftSelection(ZelPicture* picture, int32_t index, bool keepsSource, LayerReplacements& replacements,
                   LooseLayer floating) {
    ZelLayer *layer = zelGetLayer(picture, index, nullptr), *selection = zelGetSelection(picture, nullptr);
    return replacements.Replace(picture, index,
                                WithSelectionLifted(layer, selection, keepsSource, std::move(floating)));
}

// ---- Preparing

std::unique_ptr<EditLayer> EditLayer::Prepare(ZelObject picture, Needs needs) {
    auto edit = std::make_unique<EditLayer>();
    edit->element_ = picture;
    edit->picture_ = Send(picture, kPictureGetHandle);
    if (!edit->picture_)
        return nullptr;
    edit->wasModified_ = PropertyOf(edit->picture_, kPictureModified);
    edit->index_ = PropertyOf(edit->picture_, kPictureCurrentLayer);
    if (edit->Choose(needs))
        return edit;
    // Choose may have merged a floating layer before lifting the selection failed.
    edit->replacements_.Undo(edit->picture_);
    return nullptr;
}

bool EditLayer::Choose(Needs needs) {
    const int32_t floatIndex = zelFindLayerWithFloat(picture_);
    // Index 0 stands for no floating layer, as layers count from 1. An operation that applies
    // itself gets the whole layer when there is a floating one anywhere, so nothing is merged for
    // it.
    if (!zelGetSelection(picture_, nullptr) || (floatIndex && needs.appliesItself)) {
        UseWholeLayer();
        return true;
    }
    // Say the floating layer is that of layer 2. If layer 2 is current and the operation works on
    // the selection, it is used as it is. If layer 1 is current, it is first merged into layer 2,
    // and the selection is then lifted from layer 1.
    const bool usesPresentFloat = needs.worksOnSelection && floatIndex == index_;
    if (floatIndex && !usesPresentFloat && !replacements_.MergeFloatAt(picture_, floatIndex))
        return false;
    if (!needs.worksOnSelection) {
        UseWholeLayer();
        return true;
    }
    if (!usesPresentFloat && !LiftSelection(picture_, index_, false, replacements_))
        return false;
    // Read only now, because lifting puts another layer at the index.
    base_ = zelGetLayer(picture_, index_, nullptr);
    layer_ = zelLayerGetFloat(base_, nullptr);
    return true;
}

void EditLayer::UseWholeLayer() {
    layer_ = base_ = zelGetLayer(picture_, index_, nullptr);
    if (!IsTextLayer(base_))
        return;
    // Must be read before the layer turns into pixels. The text block belongs to text_ from here
    // on.
    const auto record = PropertyOf(base_, kLayerTextRecord);
    text_ = SavedText{record, {record.text, [](HANDLE block) { zelHeapFree(nullptr, block); }}};
    TurnTextIntoPixels(base_);
}

// ---- Ending

bool EditLayer::IsInPlace() const {
    // The order matters: base_ is asked for its floating layer only once it is known to be the
    // layer at the index, for it may have ended otherwise.
    return Send(element_, kPictureGetHandle) == picture_ && zelGetLayer(picture_, index_, nullptr) == base_ &&
           (layer_ == base_ || layer_ == zelLayerGetFloat(base_, nullptr));
}

bool EditLayer::IsStillFor(ZelObject picture) const {
    return picture == element_ && IsInPlace() && PropertyOf(picture_, kPictureCurrentLayer) == index_;
}

// The effect is a record of the operation. Also a layer that has gone into the history must forget it.
void EditLayer::EndEffect() {
    if (Send(element_, kPictureGetHandle) == picture_ && PropertyOf(layer_, kLayerEffect))
        SetPropertyOf(layer_, kLayerEffect, nullptr);
}

void EditLayer::RestoreText() {
    if (!text_)
        return;
    SetPropertyOf(base_, kLayerContentKind, kContentText);
    SetPropertyOf(base_, kLayerTextRecord, text_->record);
}

void EditLayer::Leave() {
    EndEffect();
}

void EditLayer::TakeBack() {
    EndEffect();
    if (!IsInPlace())
        return;
    // The text goes back first, while base_ is still the layer in the picture.
    RestoreText();
    replacements_.Undo(picture_);
    // A preview that was given up must not count as a change, so the mark becomes what Prepare
    // found.
    if (PropertyOf(picture_, kPictureModified) != wasModified_)
        SetPropertyOf(picture_, kPictureModified, wasModified_);
}

bool EditLayer::Finish(LooseLayer result, uint32_t operationClass) {
    EndEffect();
    if (!IsInPlace())
        return false;
    // If this fails, replacements_ still holds the earlier changes and the text is still saved, so
    // the caller can go on to TakeBack.
    const bool isReplaced = layer_ == base_ ? replacements_.Replace(picture_, index_, std::move(result))
                                            : replacements_.ReplaceFloat(picture_, index_, std::move(result));
    if (!isReplaced)
        return false;
    RestoreText(); // for when undo brings the layer back
    RecordStep(element_, operationClass,
               std::make_unique<OperationStep>(picture_, index_, std::move(replacements_)));
    return true;
}

} // namespace viewpane
