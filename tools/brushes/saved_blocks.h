// Private: the tiles of a layer as they were before a stroke first touched them. They undo the stroke, and
// while it runs they are what its opacity is measured against. They lie in layers of the engine, which can
// page them out.
#pragma once

#include "tools/brushes/patch.h"

#include <set>

namespace tools::brushes {

class SavedBlockList {
public:
    // For a layer that keeps its rectangle and depth.
    explicit SavedBlockList(ZelLayer* layer);

    // Saves the tiles under a rectangle that are not saved yet, with those of the layer's mask.
    void Save(ZelLayer* layer, const RECT& rect);
    // Puts what is saved over a patch of the layer.
    void Overlay(LayerPatch& patch) const;

    void Restore(ZelLayer* layer) const;
    // Undo and redo, wherever the layer lies by then.
    void Swap(ZelLayer* layer);

private:
    // Calls back with the saved and the live layer, then with their masks.
    template <class Visit>
    void ForPlanes(ZelLayer* layer, Visit visit) const {
        visit(pixels_, layer);
        if (ZelLayer* mask = MaskOf(layer); mask && alpha_)
            visit(alpha_, mask);
    }

    LooseLayer pixels_, alpha_;
    std::set<RECT, ByCorner> tiles_;
};

} // namespace tools::brushes
