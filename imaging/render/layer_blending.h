// Private: draws the pixels of one layer over another: through its masks, with its opacity, converted to the
// other's format. The other's mask collects the coverage of everything that is drawn into it.
//
// Scaling here picks one pixel for each and never averages. Rectangles are in picture coordinates of the
// target, which are the source's times the scale.
#pragma once

#include "imaging/document/layer.h"

// What hides parts of a layer; either may be null.
struct LayerMasks {
    CLayer* mask;
    CLayer* extra;
};

// A layer as it is to be drawn.
struct LayerSource {
    CLayer& layer;
    LayerMasks masks;
    uint8_t opacity;
    PaletteCopy palette;
};

// With the masks and the opacity that the layer has.
LayerSource SourceOf(CLayer& layer);

// Just the pixels.
inline LayerSource PixelsOf(CLayer& layer) {
    return {layer, {}, 255, nullptr};
}

// Whether kLayerOverlay is set.
bool IsOverlay(CLayer& layer);

// True when something was drawn. Where the target has no blocks, nothing is.
bool DrawSourceInto(CLayer& target, const LayerSource& source, const RECT& rect, ZoomFactor scale);

// The same, and a layer in overlay mode is drawn so.
bool DrawLayerInto(CLayer& target, CLayer& layer, const RECT& rect, ZoomFactor scale);

// The coverage that masks leave of a rectangle in the layer's picture coordinates, a byte a pixel.
void ReadCoverage(const LayerMasks& masks, const RECT& part, uint8_t* coverage, ptrdiff_t step);

// Covers a rectangle of the layer, null for all of it, with copies of a small block.
void TileBlockOverLayer(CLayer& layer, const RECT* rect, const BlockRecord& tile);

// ---- From one scale to another

// The source's rectangle that a target's needs, and the target's pixels that a source's rectangle makes.
RECT ToSource(const RECT& rect, ZoomFactor scale);
RECT ToTarget(const RECT& rect, ZoomFactor scale);
