// Private to raw/. How the denoise library is given a picture: as luminance and two colour differences.
#pragma once

#include "denoise/denoise.h"
#include "raw/core/context/buffer.h"
#include "raw/stages/lens.h"

namespace raw {

class YccImage {
public:
    explicit YccImage(Buffer<uint16_t>& samples) : samples_(samples) {}

    // From blue, green, red. False without memory.
    [[nodiscard]] bool ConvertFrom(Pixels source);
    [[nodiscard]] bool Allocate(Size size); // with no picture in it yet
    // The part at x0, y0, back to blue, green, red.
    void ConvertTo(Pixels destination, int32_t x0, int32_t y0) const;

    DenoiseImage Record() const;

private:
    Buffer<uint16_t>& samples_;
    Pixels pixels_;
};

int32_t StatusOfDenoiser(int32_t result);

// Gives the destination the filtered part at x0, y0 of the source, which is halved `shift` times and begins
// at a corner of the view's tiles of kDenoiseTileSide. It works in the last two.
int32_t DenoiseStage(Pixels source, Pixels destination, int32_t x0, int32_t y0, NoiseLevels levels,
                     int32_t shift, DenoiseHandle* handle, YccImage converted, YccImage denoised);

} // namespace raw
