// Private to raw/. Gives every pixel of a Bayer mosaic the two colours that the sensor did not see there.
#pragma once

#include "raw/core/context/context.h"

namespace raw {

constexpr int32_t kBilinearDemosaic = 0;
constexpr int32_t kLastDemosaicMethod = 13; // 1 to this are all the adaptive homogeneity-directed method

constexpr bool IsBayer(uint32_t pattern) {
    return pattern == 0x16161616 || pattern == 0x49494949 || pattern == 0x61616161 || pattern == 0x94949494;
}

// Each pixel holds its sample in the channel FilterColor(pattern, row, column). Only those are read, and only
// the others written, so blocks may be done in any order and at different times. Pattern 0 needs nothing.
//
// Without an info the whole image is done. With one:
//   - nothing happens once demosaicDone is set (setting it is the caller's business);
//   - single stuck samples are cut back first, once for each context, so white balance must come before;
//   - only the blocks of blockStates that are wanted and not done are worked on, and then marked as done.
// The bilinear method is the quick fill for previews: it always does the whole image and marks nothing.
//
// The abort callback is asked between blocks; after kIspAborted another call does the rest.
// An unknown method or a pattern that is not 2 x 2 Bayer is kIspBadArgument.
void Demosaic(uint16_t* image, int32_t width, int32_t height, size_t rowBytes, int32_t method,
              uint32_t pattern, const RawImageInfo* info = nullptr, AbortCallback abort = {});

} // namespace raw
