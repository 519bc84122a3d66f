// Private to raw/. How the denoise library is given a picture: as luminance and two colour differences.
#pragma once

#include "denoise/denoise.h"
#include "raw/stages/lens.h"

namespace raw {

class YccImage {
public:
    static size_t SamplesFor(Size size);

    // In someone else's memory, 16-byte aligned.
    YccImage(uint16_t* samples, Size size);

    // From blue, green, red of the same size.
    void ConvertFrom(Pixels source) const;
    // The part at x0, y0, back to blue, green, red.
    void ConvertTo(Pixels destination, int32_t x0, int32_t y0) const;

    DenoiseImage Record() const;

private:
    Pixels pixels_;
};

// Throws what a result of the denoise library stands for.
void RequireDenoiser(int32_t result);

// Gives the destination the filtered part at x0, y0 of the source, which is halved `shift` times and begins
// at a corner of the view's tiles of kDenoiseTileSide. It works in the last two, which have its size; the
// destination may lie in the memory of the first of them.
void DenoiseStage(Pixels source, Pixels destination, int32_t x0, int32_t y0, NoiseLevels levels,
                  int32_t shift, DenoiseHandle* handle, YccImage converted, YccImage denoised);

} // namespace raw
