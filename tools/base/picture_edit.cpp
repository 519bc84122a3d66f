/*
 * Changes a picture in small reversible moves and bundles them into one undo step. Each layer
 * change is a closure that exchanges what it holds with what the picture has, so running it again
 * reverts it. The moves gather in changes_; TakeBack runs them backwards, while Record hands them
 * to a Step, which runs them in either direction. Whichever side is out of the picture at the
 * moment is owned by the closure.
 */
#include "tools/base/picture_edit.h"

namespace tools {
namespace {

// Puts the layer in, or takes one out when it holds none.
void InsertOrRemove(ZelPicture* picture, int32_t index, LooseLayer& layer) {
    // Which way it goes depends only on `layer`, and each call flips that, so calls must alternate
    // strictly between doing and undoing.
    if (layer)
        zelInsertLayer(picture, layer.release(), index);
    else
        layer.reset(zelRemoveLayer(picture, index, nullptr));
}

} // namespace

class PictureEdit::Step : public UndoStep {
public:
    Step(ZelPicture* picture, Changes changes, ZelObject redrawn)
        : picture_(picture), changes_(std::move(changes)) {
        redrawn_ = redrawn;
    }

    void Run(int32_t operation, ActionRecord&) override {
        // Undo runs from the last change to the first, because each index is valid only in the
        // state its change was made in. Three changes are undone as 2, 1, 0 and redone as 0, 1, 2.
        const size_t count = changes_.size();
        for (size_t i = 0; i < count; i++)
            changes_[operation == kActionUndo ? count - 1 - i : i]->Run(picture_);
        Send(redrawn_, kImageControlRedraw);
    }

private:
    // Not owned: the picture has to outlive the step.
    ZelPicture* const picture_;
    const Changes changes_;
    ElementLink redrawn_;
};

PictureEdit::PictureEdit(const Site& site) : element_(ObjectRef::Keep(site.element)), picture_(site.picture) {
    control_ = site.control;
}

// ---- Layers

bool PictureEdit::ReplaceLayer(int32_t index, LooseLayer layer) {
    // Refusing null here lets MergeFloat and LiftSelection pass on their results unchecked.
    // Nothing has been changed at this point.
    if (!layer || !zelGetLayer(picture_, index, nullptr))
        return false;
    Make(
        [index, held = std::move(layer)](ZelPicture* picture) mutable { SwapLayerAt(picture, index, held); });
    return true;
}

bool PictureEdit::ReplaceFloat(int32_t index, LooseLayer floating) {
    if (!floating || !zelLayerGetFloat(zelGetLayer(picture_, index, nullptr), nullptr))
        return false;
    Make([index, held = std::move(floating)](ZelPicture* picture) mutable {
        SwapFloatAt(picture, index, held);
    });
    return true;
}

bool PictureEdit::MergeFloat() {
    const int32_t index = zelFindLayerWithFloat(picture_);
    // Index 0 means that no layer has a float, which counts as success and adds no change.
    return index == 0 || ReplaceLayer(index, MergedWithFloat(zelGetLayer(picture_, index, nullptr)));
}

bool PictureEdit::LiftSelection(int32_t index, bool keepsSource) {
    return ReplaceLayer(index, WithSelectionLifted(zelGetLayer(picture_, index, nullptr),
                                                   zelGetSelection(picture_, nullptr), keepsSource));
}

bool PictureEdit::InsertLayer(int32_t index, LooseLayer layer) {
    // Indices start at 1, and one past the last appends: with 3 layers, 1 to 4 are allowed.
    if (!layer || index < 1 || index > PropertyOf(picture_, kPictureLayerCount) + 1)
        return false;
    Make([index, held = std::move(layer)](ZelPicture* picture) mutable {
        InsertOrRemove(picture, index, held);
        // `held` is tested after the exchange: empty means the layer has just gone in. Inserting
        // at 3 makes 3 current, and undoing it makes 2 current.
        SetPropertyOf(picture, kPictureCurrentLayer, held ? index - 1 : index);
    });
    // Possible only now, since the element is found through the layer's place in the picture.
    Send(Send(element_, kPictureGetLayer, index), kLayerSetOwner, element_);
    return true;
}

bool PictureEdit::RemoveLayer(int32_t index) {
    if (!zelGetLayer(picture_, index, nullptr))
        return false;
    // Starts out empty, so the first run removes the layer and the next puts it back.
    Make([index, held = LooseLayer()](ZelPicture* picture) mutable { InsertOrRemove(picture, index, held); });
    return true;
}

void PictureEdit::SetSelection(LooseLayer selection) {
    Make([held = std::move(selection)](ZelPicture* picture) mutable {
        // With no other to take its place, a selection keeps its element.
        if (ZelLayer* leaving = zelGetSelection(picture, nullptr); leaving && held)
            ExchangeElements(leaving, held);
        // The picture takes over the new selection and gives up the old one, which waits here for
        // the next run. A null `held` clears the selection.
        held.reset(zelSetSelection(picture, held.release(), nullptr));
    });
}

// ---- Properties

void PictureEdit::SetSize(SIZE size) {
    SetProperty(kPictureWidth, size.cx);
    SetProperty(kPictureHeight, size.cy);
}

// ---- The end

void PictureEdit::TakeBack() {
    // Backwards for the same reason as in undo. The list ends up empty, so a second call does
    // nothing.
    for (; !changes_.empty(); changes_.pop_back())
        changes_.back()->Run(picture_);
}

bool PictureEdit::Record(uint32_t creatorClass, const StepOptions& options) {
    const ActionRecord head = {
        .flag = options.flag, .kind = static_cast<int32_t>(options.kind), .layerIndex = options.layerIndex};
    const int32_t kind = options.keepsModified ? kActionKeepsModified : 0;
    const ZelObject redrawn = options.redraws ? static_cast<ZelObject>(control_) : nullptr;
    // From here on the step has the changes, and TakeBack no longer finds them.
    auto step = std::make_unique<Step>(picture_, std::move(changes_), redrawn);
    if (!options.isAlwaysRecorded)
        return RecordStep(element_, creatorClass, std::move(step), head, kind);
    if (InsertStep(element_, creatorClass, std::move(step), head, kind))
        return true;
    // The picture stays changed even though no step was stored, so it still has to count as
    // modified.
    if (!options.keepsModified)
        Send(element_, kPictureSetModified, 1);
    return false;
}

} // namespace tools
