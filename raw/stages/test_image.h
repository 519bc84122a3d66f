// For tests: a drawn image in the stages' own form.
#pragma once

#include "raw/stages/pixels.h"

#include <array>
#include <vector>

namespace raw {

using TestColor = std::array<int32_t, 3>; // blue, green, red

struct TestImage {
    // Draw is called row by row from y = 0. Its levels are stored modulo 65536, so -1 becomes
    // 65535.
    template <typename Draw>
    TestImage(int32_t width, int32_t height, Draw draw) : width(width), height(height) {
        for (int32_t y = 0; y < height; ++y)
            for (int32_t x = 0; x < width; ++x)
                for (int32_t sample : TestColor(draw(x, y)))
                    samples.push_back(static_cast<uint16_t>(sample));
    }

    // The samples are widened to signed 32 bits, so tests can subtract levels without wrapping.
    TestColor At(int32_t x, int32_t y) const {
        const uint16_t* pixel = &samples[(y * width + x) * kSamplesPerPixel];
        return {pixel[0], pixel[1], pixel[2]};
    }
    uint16_t* data() { return samples.data(); }
    // The view borrows the samples and must not outlive the image.
    Pixels View() { return {data(), width, height}; }

    int32_t width, height;
    std::vector<uint16_t> samples;
};

inline TestColor Gray(int32_t level) {
    return {level, level, level};
}

} // namespace raw
