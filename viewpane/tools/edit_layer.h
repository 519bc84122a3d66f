// Private: making a picture ready for an operation. The layer that the operation works on is the current one,
// or the selected part of it as a floating layer. Everything that changes for this can be taken back, or
// becomes part of the operation's undo step.
#pragma once

#include "viewpane/picture_edits.h"

#include <optional>

namespace viewpane {

// Puts a copy of the layer at the index in its place, as plain pixels, with the selected ones lifted into a
// floating layer: `floating` when there is one, else cut or copied from it. False when nothing changed.
bool LiftSelection(ZelPicture* picture, int32_t index, bool keepsSource, LayerReplacements& replacements,
                   LooseLayer floating = nullptr);

class EditLayer {
public:
    // What an operation says of itself.
    struct Needs {
        bool appliesItself;
        bool worksOnSelection;
    };

    // Null when the element has no picture or memory runs out; the picture is then as it was.
    static std::unique_ptr<EditLayer> Prepare(ZelObject picture, Needs needs);

    // Null in a picture without layers.
    ZelLayer* Layer() const { return layer_; }

    // False when it is another picture, or when another layer has become the current one.
    bool IsStillFor(ZelObject picture) const;

    // One of these ends the preparation, and the live preview with it.
    void TakeBack();
    void Leave();
    // Puts the result in the edit layer's place and records the step. False when that place is gone.
    bool Finish(LooseLayer result, uint32_t operationClass);

private:
    bool Choose(Needs needs);
    void UseWholeLayer();
    bool IsInPlace() const;
    void EndEffect();
    void RestoreText();

    ElementLink element_;
    ZelPicture* picture_ = nullptr;
    int32_t wasModified_ = 0;
    int32_t index_ = 0;
    ZelLayer* base_ = nullptr;  // the layer at the index
    ZelLayer* layer_ = nullptr; // that one, or its floating layer
    LayerReplacements replacements_;

    // Of the base layer, which is one of plain pixels meanwhile.
    struct SavedText {
        TextLayerRecord record;
        std::unique_ptr<void, void (*)(HANDLE)> block;
    };
    std::optional<SavedText> text_;
};

} // namespace viewpane
