#include "raw/stages/homogeneity.h"

#include "raw/core/color/sdk_tables.h"
#include "raw/stages/kernels/interpolation.h"

namespace raw {
namespace {

using namespace homogeneity;

// Runs pass(place in the tile, x, y) over the block and `rim` pixels around it.
template <typename Pass>
void RunPass(Rect block, int32_t rim, Pass pass) {
    for (int32_t y = block.top - rim; y < block.bottom + rim; ++y) {
        int32_t at = (y - block.top + kRim) * kSide + kRim - rim;
        for (int32_t x = block.left - rim; x < block.right + rim; ++x)
            pass(at++, x, y);
    }
}

} // namespace

void InterpolateByHomogeneity(const Mosaic& mosaic, Rect block) {
    const auto memory = std::make_unique_for_overwrite<Tile>();
    Tile& tile = *memory;
    const uint32_t* cubeRoot = Sdk().labCubeRootTable.data();

    RunPass(block, kRim,
            [&](int32_t at, int32_t x, int32_t y) { tile.samples[at] = LimitSample(mosaic.SampleAt(x, y)); });
    RunPass(block, 3,
            [&](int32_t at, int32_t x, int32_t y) { InterpolateGreen(tile, at, mosaic.ColorAt(x, y)); });
    for (Candidate& candidate : tile.candidates)
        RunPass(block, 2, [&](int32_t at, int32_t x, int32_t y) {
            InterpolateRedAndBlue(tile, candidate, at, mosaic.ColorAt(x, y), mosaic.ColorAt(x + 1, y));
            ConvertToLab(candidate, at, cubeRoot);
        });
    RunPass(block, 1, [&](int32_t at, int32_t, int32_t) { CountAlike(tile, at); });
    RunPass(block, 0, [&](int32_t at, int32_t x, int32_t y) {
        Choose(tile, at, mosaic.ColorAt(x, y), mosaic.pixels.At(x, y));
    });
}

} // namespace raw
