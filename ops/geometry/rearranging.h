// Private. What mirroring and turning by right angles share: whole pixels change places, and all layers of a
// picture may be exchanged for new ones.
#pragma once

#include "ops/frame/operation.h"

namespace ops {

// Where a pixel of the result comes from: x and y change places first, then the source's axes are reversed.
struct Rearrangement {
    bool swapsAxes, reversesX, reversesY;

    // The place of a rectangle of a picture in the rearranged picture.
    RECT Apply(const RECT& rect, SIZE picture) const;
};

// A layer in its new place, with its mask. Mirroring tells of the mask in a pass of its own, turning does
// not.
OwnedLayer Rearranged(ZelLayer* layer, Rearrangement how, SIZE picture, const Progress& pixelProgress,
                      const Progress& maskProgress);

// Callers are told of every strip of so many rows.
constexpr int32_t kStripHeight = 8;

// Replaces each layer by make(layer, its share of the progress), and none when one of them throws.
using LayerMaker = std::function<OwnedLayer(ZelLayer* layer, const Progress& share)>;
bool ReplaceLayers(ZelPicture* picture, const Progress& progress, int32_t* status, const LayerMaker& make);

} // namespace ops
