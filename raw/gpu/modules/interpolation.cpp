/*
 * Gives each pixel of a mosaic the colours it lacks. The gains and the repair of stuck samples run
 * over the whole image first; then the blocks go one after another through a single shared Tile.
 * From the green pass to the last median round, each pass covers a rim one pixel narrower than the
 * pass before, so its pixels have neighbours that are already filled. The order and the rims of
 * the launches therefore belong together.
 */
#include "raw/gpu/modules/interpolation.h"

#include "raw/gpu/tables.h"
#include "raw/stages/kernels/color.h"
#include "raw/stages/kernels/interpolation.h"

namespace raw {
namespace {

using namespace homogeneity;
using device::kHandleOf;

void ApplyGains(int32_t x, int32_t y, const Pixels& image,
                const std::array<uint32_t, kSamplesPerPixel>& gains) {
    ScaleChannelsBy(image.At(x, y), gains, kMaxSample);
}

// The repaired samples wait in the gain plane until all are found.
void FindStuckSample(int32_t x, int32_t y, const Mosaic& mosaic) {
    mosaic.pixels.At(x, y)[kGainSample] = static_cast<uint16_t>(SampleUnlessStuck(mosaic, x, y));
}

// Needs a launch of its own. Threads have no order among themselves, so replacing samples while
// others are still being tested would let some tests see repaired neighbours and others not.
void ReplaceStuckSample(int32_t x, int32_t y, const Mosaic& mosaic) {
    mosaic.pixels.At(x, y)[mosaic.ColorAt(x, y)] = mosaic.pixels.At(x, y)[kGainSample];
}

// A pass over a block and `rim` pixels around it. Its threads count from the corner of that.
struct Pass {
    Mosaic mosaic;
    Tile* tile;
    const uint32_t* cubeRoot;
    // The image position of thread (0, 0), which is the block's corner less the rim, and the rim's
    // width.
    int32_t left, top, rim;

    // The block's corner is at (kRim, kRim) in the tile for every rim: thread (2, 2) with rim 2
    // and thread (0, 0) with rim 0 give the same index.
    int32_t At(int32_t x, int32_t y) const { return (y + kRim - rim) * kSide + x + kRim - rim; }
    int32_t ColorAt(int32_t x, int32_t y) const { return mosaic.ColorAt(left + x, top + y); }
};

void GetRect(int32_t x, int32_t y, const Pass& pass) {
    // In the first block, left and top are -kRim, so SampleAt is also asked for positions outside
    // the picture.
    pass.tile->samples[pass.At(x, y)] = ClampSample(pass.mosaic.SampleAt(pass.left + x, pass.top + y));
}

void GreenPass(int32_t x, int32_t y, const Pass& pass) {
    InterpolateGreen(*pass.tile, pass.At(x, y), pass.ColorAt(x, y));
}

void RedBluePass(int32_t x, int32_t y, const Pass& pass) {
    for (Candidate& candidate : pass.tile->candidates) {
        // In a Bayer row the neighbours of a green pixel are all red or all blue, and the colour
        // at x + 1 tells which.
        InterpolateRedAndBlue(*pass.tile, candidate, pass.At(x, y), pass.ColorAt(x, y),
                              pass.ColorAt(x + 1, y));
        ConvertToLab(candidate, pass.At(x, y), pass.cubeRoot);
    }
}

void HomogeneityPass(int32_t x, int32_t y, const Pass& pass) {
    CountAlike(*pass.tile, pass.At(x, y));
}

void ChoosePass(int32_t x, int32_t y, const Pass& pass) {
    Choose(*pass.tile, pass.At(x, y));
}

void MedianPass(int32_t x, int32_t y, const Pass& pass) {
    // Turns the shrinking rim into a rising round number: with three rounds, rims 2, 1 and 0 give
    // 0, 1 and 2.
    TakeMedians(*pass.tile, pass.At(x, y), kMedianRounds - 1 - pass.rim);
}

void SetRect(int32_t x, int32_t y, const Pass& pass) {
    StoreMissingColors(*pass.tile, pass.At(x, y), pass.ColorAt(x, y),
                       pass.mosaic.pixels.At(pass.left + x, pass.top + y));
}

const device::KernelModule cudaInterpolation = {
    {"cuda_IspAppWB", kHandleOf<ApplyGains>},
    {"cuda_RemoveBadPixelOp", kHandleOf<FindStuckSample>},
    {"cuda_ReplaceBadPixelOp", kHandleOf<ReplaceStuckSample>},
    {"cuda_IspGetRect", kHandleOf<GetRect>},
    {"cuda_IspInterAdaptiveHomBlockG", kHandleOf<GreenPass>},
    {"cuda_IspInterAdaptiveHomBlockRB", kHandleOf<RedBluePass>},
    {"cuda_IspInterAdaptiveHomBlockHomMem", kHandleOf<HomogeneityPass>},
    {"cuda_IspInterAdaptiveHomBlock", kHandleOf<ChoosePass>},
    {"cuda_IspInterAdaptiveHomBlockMedian", kHandleOf<MedianPass>},
    {"cuda_IspSetRect", kHandleOf<SetRect>},
};

template <auto kKernel>
void LaunchPass(const Mosaic& mosaic, Tile* tile, Rect block, int32_t rim) {
    // A block 100 pixels wide with rim 2 gets 104 threads across, the first of them two pixels
    // left of the block.
    device::Kernel<kKernel>::Launch(
        {block.Width() + 2 * rim, block.Height() + 2 * rim},
        Pass{mosaic, tile, DeviceSdk()->labCubeRootTable.data(), block.left - rim, block.top - rim, rim});
}

} // namespace

void LaunchInterpolation(Pixels image, uint32_t pattern,
                         const std::array<uint32_t, kSamplesPerPixel>& gains) {
    // Allocated before the first launch, so that a failure leaves the image as it was.
    Buffer<Tile> tile = kDevice.Allocate<Tile>(1);
    const Mosaic mosaic{image, pattern};
    Launch<ApplyGains>(image, image, gains);
    Launch<FindStuckSample>(image, mosaic);
    Launch<ReplaceStuckSample>(image, mosaic);
    // Each block overwrites the tile of the one before, so its passes must all be launched before
    // the next block's begin.
    for (int32_t top = 0; top < image.height; top += kDemosaicBlockSide)
        for (int32_t left = 0; left < image.width; left += kDemosaicBlockSide) {
            const Rect block{left, std::min(left + kDemosaicBlockSide, image.width), top,
                             std::min(top + kDemosaicBlockSide, image.height)};
            LaunchPass<GetRect>(mosaic, tile.data(), block, kRim);
            LaunchPass<GreenPass>(mosaic, tile.data(), block, kMedianRounds + 3);
            LaunchPass<RedBluePass>(mosaic, tile.data(), block, kMedianRounds + 2);
            LaunchPass<HomogeneityPass>(mosaic, tile.data(), block, kMedianRounds + 1);
            LaunchPass<ChoosePass>(mosaic, tile.data(), block, kMedianRounds);
            for (int32_t rim = kMedianRounds - 1; rim >= 0; --rim)
                LaunchPass<MedianPass>(mosaic, tile.data(), block, rim);
            LaunchPass<SetRect>(mosaic, tile.data(), block, 0);
        }
}

} // namespace raw
