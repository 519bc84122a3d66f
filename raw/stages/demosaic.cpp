/*
 * Checks the request, then fills a mosaic either by the bilinear method in one go or block by
 * block with the homogeneity method. For the latter a context carries state between calls:
 * preFilterDone keeps the stuck-sample repair from running twice, and blockStates tells which
 * blocks are due. The repair has to come before the first block, because the blocks interpolate
 * from the repaired samples. Errors leave as CodedError.
 */
#include "raw/stages/demosaic.h"

#include "raw/core/color/sdk_tables.h"
#include "raw/core/context/pixel_walk.h"
#include "raw/stages/bilinear.h"
#include "raw/stages/homogeneity.h"

#include <vector>

namespace raw {
namespace {

// All are found before any is changed, so that no result depends on which row came first.
void CutBackStuckSamples(const Mosaic& mosaic) {
    struct Repair {
        uint16_t* sample;
        uint16_t value;
    };
    // Each row appends to its own list, so rows worked on at the same time share nothing that
    // changes.
    std::vector<std::vector<Repair>> repairsByRow(mosaic.pixels.height);
    ForEachRow(mosaic.pixels.height, [&](int32_t y) {
        for (int32_t first = 0; first < 2; ++first) {
            uint16_t* sample = mosaic.pixels.At(first, y) + mosaic.ColorAt(first, y);
            // One step beyond the allowed distance from even a sample of 0, so the first sample of
            // a colour never passes the quick test by accident.
            int32_t before = -kStuckDistance - 1;
            for (int32_t x = first, width = mosaic.pixels.width; x < width;
                 x += 2, sample += 2 * kSamplesPerPixel) {
                // One near neighbour settles it, and the last of this colour nearly always is one.
                if (std::abs(*sample - std::exchange(before, *sample)) <= kStuckDistance)
                    continue;
                if (const auto value = static_cast<uint16_t>(SampleUnlessStuck(mosaic, x, y));
                    value != *sample)
                    repairsByRow[y].push_back({sample, value});
            }
        }
    });
    for (const auto& repairs : repairsByRow)
        for (const Repair& repair : repairs)
            *repair.sample = repair.value;
}

// Rounds up, so a remainder gets a block of its own: one pixel more than kDemosaicBlockSide gives
// 2.
int32_t BlocksAlong(int32_t length) {
    return (length + kDemosaicBlockSide - 1) / kDemosaicBlockSide;
}

// Without states, all blocks.
void InterpolateBlocks(const Mosaic& mosaic, uint8_t* states, AbortCallback abort) {
    const Size size = mosaic.pixels.Extent();
    const int32_t columns = BlocksAlong(size.width);
    std::vector<int32_t> due;
    // Blocks are numbered along the rows from the top left. This must match the layout of
    // blockStates and the way interpolate takes the number apart.
    for (int32_t block = 0; block < columns * BlocksAlong(size.height); ++block)
        if (!states || (states[block] & (kBlockWanted | kBlockDone)) == kBlockWanted)
            due.push_back(block);

    const auto interpolate = [&](int item) {
        const int32_t block = due[item];
        const int32_t left = block % columns * kDemosaicBlockSide, top = block / columns * kDemosaicBlockSide;
        InterpolateByHomogeneity(mosaic, {left, std::min(left + kDemosaicBlockSide, size.width), top,
                                          std::min(top + kDemosaicBlockSide, size.height)});
        // Marked after the work, so an aborted call leaves finished blocks marked and the next one
        // takes up the rest.
        if (states)
            states[block] |= kBlockDone;
    };
    // Asked once before any work starts. With nothing due the call succeeds even if a stop is
    // wanted.
    if (!due.empty() && abort.WantsStop())
        throw CodedError(kIspAborted);
    const bool finished =
        ParallelFor(static_cast<int>(due.size()), interpolate, [&](int) { return !abort.WantsStop(); });
    if (!finished)
        throw CodedError(kIspAborted);
}

} // namespace

void Demosaic(uint16_t* image, int32_t width, int32_t height, size_t rowBytes, int32_t method,
              uint32_t pattern, const RawImageInfo* info, AbortCallback abort) {
    if (method < kBilinearDemosaic || method > kLastDemosaicMethod)
        throw CodedError(kIspBadArgument);
    RawContext* context = ContextOf(info);
    // Comes before the checks of image and size, so a call with nothing to do succeeds whatever
    // they are. The method has been checked by then.
    if (pattern == 0 || (context && context->demosaicDone))
        return;
    const size_t rowSamples = rowBytes / sizeof *image;
    if (!image || width < 2 || height < 2 || rowSamples < size_t(width) * kSamplesPerPixel ||
        !IsBayer(pattern))
        throw CodedError(kIspBadArgument);
    const Mosaic mosaic{{image, width, height, kSamplesPerPixel, rowSamples}, pattern};

    if (method == kBilinearDemosaic) {
        InterpolateBilinearly(mosaic);
        return;
    }
    // Only this method uses the states, so the check stands after the bilinear return.
    if (context && context->blockStates.size() < size_t(BlocksAlong(width)) * BlocksAlong(height))
        throw CodedError(kIspBadArgument);
    EnsureSdkStarted();
    if (context && !context->preFilterDone) {
        CutBackStuckSamples(mosaic);
        // Set before the blocks run, so a call that follows an abort doesn't repeat the repair.
        context->preFilterDone = true;
    }
    InterpolateBlocks(mosaic, context ? context->blockStates.data() : nullptr, abort);
}

} // namespace raw
