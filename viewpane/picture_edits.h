// Changing the layers of a picture so that their elements stay right and the change can be undone: what the
// picture view shares with the tools and operations that work in it. Pictures and layers are the engine's
// handles here, unless they are called elements.
#pragma once

#include "imaging/layers.h"
#include "viewpane/viewpane.h"

#include <ranges>
#include <vector>

// ---- Layers and their elements

// Null when the layer has none yet.
inline ZelObject ExistingElementOf(ZelLayer* layer) {
    return PropertyOf(layer, kLayerElement);
}

// Made when it is missing. Its one reference goes with the layer: it is the caller's when the layer is.
inline ZelObject ElementOfLayer(ZelLayer* layer) {
    ZelObject element = ExistingElementOf(layer);
    if (layer && !element)
        element = Zel0CreateObj(kClassLayer);
    Send(element, kLayerBind, layer);
    return element;
}

// Ends a layer that is in no picture, with its mask, its floating layer and the elements of all three.
inline void DisposeLayer(ZelLayer* layer) {
    if (ZelObject element = ExistingElementOf(layer))
        return Zel0Release(element);
    // Only a part with an element needs to be taken off first.
    if (ZelLayer* mask = MaskOf(layer); ExistingElementOf(mask)) {
        zelLayerAttachMask(layer, nullptr);
        DisposeLayer(mask);
    }
    if (ZelLayer* floating = zelLayerGetFloat(layer, nullptr)) {
        zelLayerAttachFloat(layer, nullptr);
        DisposeLayer(floating);
    }
    zelDestroyLayer(layer);
}

struct LayerDisposer {
    LayerDisposer() = default;
    LayerDisposer(EngineDestroyer) {} // takes over what an OwnedLayer has
    void operator()(ZelLayer* layer) const { DisposeLayer(layer); }
};
// A layer that is in no picture, but may have been or come into one.
using LooseLayer = OwnerOf<ZelLayer, LayerDisposer>;

// With its mask and its floating layer; null when memory runs out. The pixels are shared until one changes.
inline LooseLayer CloneWholeLayer(ZelLayer* layer) {
    LooseLayer copy(zelCloneLayer(layer, 1, nullptr));
    for (auto [get, attach] : {std::pair{&zelLayerGetMask, &zelLayerAttachMask},
                               std::pair{&zelLayerGetFloat, &zelLayerAttachFloat}}) {
        ZelLayer* part = copy ? get(layer, nullptr) : nullptr;
        LooseLayer partCopy = part ? CloneWholeLayer(part) : nullptr;
        if (part && !partCopy)
            return nullptr;
        if (part)
            attach(copy, partCopy.release());
    }
    return copy;
}

// A layer of a picture with its floating layer put down on it; null without one. The layer keeps its element.
inline LooseLayer MergedWithFloat(ZelLayer* layer) {
    ZelObject element = ExistingElementOf(layer);
    LooseLayer merged(zelDiscardFloatLayer(layer, nullptr));
    SetPropertyOf(merged, kLayerElement, ZelObject{});
    Send(element, kLayerBind, layer);
    return merged;
}

inline bool IsTextLayer(ZelLayer* layer) {
    return PropertyOf(layer, kLayerContentKind) == kContentText;
}

inline void TurnTextIntoPixels(ZelLayer* layer) {
    if (!IsTextLayer(layer))
        return;
    SetPropertyOf(layer, kLayerContentKind, kContentRaster);
    zelSetLayerProperty(layer, kLayerTextRecord, nullptr, 0, 0);
}

// A copy of a layer as plain pixels, with the selected ones lifted into a floating layer: `floating` when
// there is one, else cut or copied from it. Null when that fails.
inline LooseLayer WithSelectionLifted(ZelLayer* layer, ZelLayer* selection, bool keepsSource,
                                      LooseLayer floating = nullptr) {
    LooseLayer copy = CloneWholeLayer(layer);
    TurnTextIntoPixels(copy);
    if (!floating)
        floating.reset(zelCreateFloatLayer(copy, selection, keepsSource, nullptr));
    if (!copy || !floating)
        return nullptr;
    zelLayerAttachFloat(copy, floating.release());
    return copy;
}

// The element of a place stays there when another layer takes the place.
inline void ExchangeElements(ZelLayer* leaving, ZelLayer* coming) {
    ZelObject stays = ExistingElementOf(leaving), goes = ExistingElementOf(coming);
    if (goes && Send(goes, kLayerGetHandle) == leaving) // by zelDiscardFloatLayer
        stays = std::exchange(goes, nullptr);
    Send(goes, kLayerBind, nullptr);
    Send(stays, kLayerBind, coming);
    Send(goes, kLayerBind, leaving);
}

// Exchanges `layer` with the one at an index; the current index stays. False when one of both is missing.
inline bool SwapLayerAt(ZelPicture* picture, int32_t index, LooseLayer& layer) {
    ZelLayer* leaving = zelGetLayer(picture, index, nullptr);
    if (!leaving || !layer)
        return false;
    const int32_t current = PropertyOf(picture, kPictureCurrentLayer);
    ExchangeElements(leaving, layer);
    zelRemoveLayer(picture, index, nullptr);
    zelInsertLayer(picture, layer.release(), index);
    SetPropertyOf(picture, kPictureCurrentLayer, current);
    layer.reset(leaving);
    return true;
}

// The same with the floating layer of the layer at the index.
inline bool SwapFloatAt(ZelPicture* picture, int32_t index, LooseLayer& floating) {
    ZelLayer* layer = zelGetLayer(picture, index, nullptr);
    ZelLayer* leaving = zelLayerGetFloat(layer, nullptr);
    if (!leaving || !floating)
        return false;
    ExchangeElements(leaving, floating);
    zelLayerAttachFloat(layer, floating.release());
    floating.reset(leaving);
    return true;
}

// ---- Undo

// Layers of a picture that were replaced, one after the other. It owns those that are not in the picture.
class LayerReplacements {
public:
    // Each answers false and changes nothing when a layer is missing.
    bool Replace(ZelPicture* picture, int32_t index, LooseLayer layer) {
        return Add(picture, {SwapLayerAt, index, std::move(layer)});
    }
    bool ReplaceFloat(ZelPicture* picture, int32_t index, LooseLayer floating) {
        return Add(picture, {SwapFloatAt, index, std::move(floating)});
    }
    bool MergeFloatAt(ZelPicture* picture, int32_t index) {
        return Replace(picture, index, MergedWithFloat(zelGetLayer(picture, index, nullptr)));
    }

    bool IsEmpty() const { return swaps_.empty(); }
    void Undo(ZelPicture* picture) {
        for (auto swap = swaps_.rbegin(); swap != swaps_.rend(); ++swap)
            swap->run(picture, swap->index, swap->layer);
    }
    void Redo(ZelPicture* picture) {
        for (Swap& swap : swaps_)
            swap.run(picture, swap.index, swap.layer);
    }

private:
    struct Swap {
        bool (*run)(ZelPicture* picture, int32_t index, LooseLayer& layer);
        int32_t index;
        LooseLayer layer;
    };

    bool Add(ZelPicture* picture, Swap swap) {
        swaps_.reserve(swaps_.size() + 1);
        if (!swap.run(picture, swap.index, swap.layer))
            return false;
        swaps_.push_back(std::move(swap));
        return true;
    }

    std::vector<Swap> swaps_;
};

// A change that was made. It lives as long as the picture's history holds it, which the picture outlasts.
class UndoStep {
public:
    virtual ~UndoStep() = default;
    // `operation` is kActionUndo or kActionRedo.
    virtual void Run(int32_t operation, ActionRecord& head) = 0;
};

// The data of such a step's action, in a block of the default heap.
struct UndoStepBlock {
    ActionRecord head;
    UndoStep* step;

    static UndoStepBlock* Of(HANDLE data) {
        return static_cast<UndoStepBlock*>(zelHeapLock(nullptr, data, 0));
    }

    static int32_t Callback(ZelObject action, HANDLE data, int32_t operation, intptr_t) {
        UndoStepBlock* block = Of(data);
        if (!action || !block)
            return 1;
        if (operation == kActionUndo || operation == kActionRedo) {
            block->step->Run(operation, block->head);
        } else if (operation == kActionDropped) {
            delete block->step;
            zelHeapFree(nullptr, data);
            Zel0Release(action);
        }
        return 0;
    }
};

// Hands a step to the history of a picture element, whether that records steps or not. When the history takes
// none, the step ends at once and the answer is false. `kind` is that of an ActionDescriptor.
inline bool InsertStep(ZelObject picture, uint32_t creatorClass, std::unique_ptr<UndoStep> step,
                       const ActionRecord& head = {}, int32_t kind = 0) {
    HeapBlock block(sizeof(UndoStepBlock));
    ObjectRef action = ObjectRef::New(kClassAction);
    const ActionDescriptor descriptor = {block.Handle(), kind, UndoStepBlock::Callback, creatorClass};
    if (!block || !Send(action, kActionCreate, 0, &descriptor))
        return false;
    new (UndoStepBlock::Of(block.Release())) UndoStepBlock{head, step.release()};
    return Send(action.Release(), kActionInsertInPicture, picture);
}

// The same only when the picture records steps. A change without a step marks the picture as modified.
inline bool RecordStep(ZelObject picture, uint32_t creatorClass, std::unique_ptr<UndoStep> step,
                       const ActionRecord& head = {}, int32_t kind = 0) {
    if (Send(picture, kPictureGetRecordsUndo) &&
        InsertStep(picture, creatorClass, std::move(step), head, kind))
        return true;
    if (kind != kActionKeepsModified)
        Send(picture, kPictureSetModified, 1);
    return false;
}
