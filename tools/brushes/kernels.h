// Private: what the brushes do to the pixels under a stroke mask. `live` is the layer as it is now, `saved`
// as it was before the stroke; both have the mask's rectangle unless noted. Opacities run from 0 to 255, and
// limit what the whole stroke does to a pixel, however often it passes.
#pragma once

#include "tools/base/blend_tables.h"
#include "tools/brushes/patch.h"

namespace tools::brushes {

// ---- The mask

// Unites the part of the tip that falls on the mask with what is there.
void StampTip(Patch& mask, const Patch& tip, const RECT& place);
void ScaleMask(Patch& mask, int32_t opacity);

// ---- Paint

// A value for each channel.
using Ink = std::array<uint8_t, kColorChannels>;
Ink InkOf(COLORREF color, int32_t channels);

// Lays the ink over the layer, which becomes more opaque by it.
void PaintOverKernel(const Patch& mask, LayerPatch& live, const LayerPatch& saved, Ink ink, int32_t opacity);
// Moves one plane towards the ink: the pixels of a layer whose coverage is locked, or an alpha to erase it.
void PaintOpaqueKernel(const Patch& mask, Patch& live, const Patch& saved, Ink ink, int32_t opacity);

// As PaintOverKernel, with the pixels of a source, which may have any rectangle: beyond it nothing is
// painted, or with `tiles` it repeats. The mask is cleared where nothing was painted.
void CloneKernel(Patch& mask, LayerPatch& live, const LayerPatch& saved, const LayerPatch& source,
                 int32_t opacity, bool isCoverageLocked, bool tiles = false);

// ---- Retouching

// Adds `levels` to the saved pixels.
void ColorKernel(const Patch& mask, Patch& live, const Patch& saved, int32_t levels);

// Towards the mean of 3 x 3 saved pixels, by a percentage; away from it below 0. `saved` reaches one pixel
// further than the mask.
void BlurKernel(const Patch& mask, Patch& live, const Patch& saved, int32_t strength);

// Mixes the stamp into the layer by a percentage, and the stamp takes on the mixture. Mask and stamp have the
// same rectangle, and `live` is a part of it.
void StampKernel(const Patch& mask, Patch& live, Patch& stamp, int32_t strength, bool onlyDarkens);

// ---- For writing kernels

constexpr int32_t kPercent = 100;

// `share` of 255 parts of the way.
constexpr uint8_t Mixed(int32_t from, int32_t to, int32_t share) {
    return static_cast<uint8_t>((from * (kFullLevel - share) + to * share + kFullLevel / 2) / kFullLevel);
}

// Calls back with the place and value of each pixel of the mask that is not 0.
template <class Visit>
void ForMasked(const Patch& mask, const RECT& part, Visit visit) {
    for (int32_t y = part.top; y < part.bottom; y++) {
        const uint8_t* value = mask.At(part.left, y);
        for (int32_t x = part.left; x < part.right; x++, value++)
            if (*value)
                visit(x, y, int32_t{*value});
    }
}

} // namespace tools::brushes
