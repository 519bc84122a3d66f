// Private. The driver for filters whose result depends on their tiles: on the borders, on what is measured in
// a tile, or on the order of random numbers. Tiles are 1600 pixels a side, smaller when memory is short. They
// come one by one on the caller's thread, so the work reports, asks for cancel and uses the cores by itself.
//
// A filter that would give the same pixels with any tiles is faster with DrawBlocks.
#pragma once

#include "ops/frame/block_walk.h"

namespace ops {

struct Margins {
    int32_t before = 0; // left and above
    int32_t after = 0;  // right and below

    // What is fetched for a tile.
    RECT Around(const RECT& tile, const RECT& bounds) const;
};

struct Tile {
    RECT rect;          // what is kept
    Pixels source;      // with the margins, as far as the layer reaches; rows are not padded
    Pixels destination; // as large, with anything in it
    Progress progress;
};

// Answers the source or the destination, whichever holds the result. With Masking::kFilter each tile of the
// layer is followed by that of the mask.
using TileWork = std::function<Pixels(const Tile& tile)>;
OwnedLayer FilterTiles(ZelLayer* layer, const Progress& progress, Margins margins, Masking masking,
                       const TileWork& filter);

} // namespace ops
