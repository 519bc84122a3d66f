/*
 * Copies tiles of a layer into spare engine layers of the same rectangle and puts them back on
 * request. Save has to run before a tile is painted; the set of tiles makes each one be copied
 * once, so a later call cannot replace the original with painted pixels.
 */
#include "tools/brushes/saved_blocks.h"

namespace tools::brushes {
namespace {

LooseLayer NewTiledLayer(const RECT& rect, int32_t depth) {
    LooseLayer layer = NewLayer(rect, depth);
    if (!SetPropertyOf(layer, kLayerBlockWidth, kTileSize.cx) ||
        !SetPropertyOf(layer, kLayerBlockHeight, kTileSize.cy))
        throw std::bad_alloc();
    return layer;
}

} // namespace

SavedBlockList::SavedBlockList(ZelLayer* layer) : pixels_(NewTiledLayer(RectOf(layer), DepthOf(layer))) {}

void SavedBlockList::Save(ZelLayer* layer, const RECT& rect) {
    const RECT whole = RectOf(layer);
    if (!alpha_ && MaskOf(layer))
        alpha_ = NewTiledLayer(whole, kPixel8);
    ForCells(whole, kTileSize, rect, [&](const RECT& tile) {
        if (tiles_.contains(tile))
            return;
        ForPlanes(layer, [&](ZelLayer* saved, ZelLayer* live) { ReadPatch(live, tile).WriteTo(saved); });
        // Noted only after both planes are copied, so a tile whose copy raised does not count as
        // saved.
        tiles_.insert(tile);
    });
}

// Places that were never saved keep what the patch already holds.
void SavedBlockList::Overlay(LayerPatch& patch) const {
    patch.pixels.ReadFrom(pixels_);
    patch.alpha.ReadFrom(alpha_);
}

void SavedBlockList::Restore(ZelLayer* layer) const {
    for (const RECT& tile : tiles_)
        ForPlanes(layer, [&](ZelLayer* saved, ZelLayer* live) { ReadPatch(saved, tile).WriteTo(live); });
}

// What the live layer held goes into the saved one, so calling this again reverses it.
void SavedBlockList::Swap(ZelLayer* layer) {
    for (const RECT& tile : tiles_)
        ForPlanes(layer, [&](ZelLayer* saved, ZelLayer* live) {
            Patch patch = ReadPatch(saved, tile);
            patch.SwapWithMoved(live, RectOf(saved));
            patch.WriteTo(saved);
        });
}

} // namespace tools::brushes
