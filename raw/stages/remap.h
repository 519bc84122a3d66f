// Private to raw/. Reads an image between its pixels, at the places that the maps of geometry.h give.
#pragma once

#include "raw/core/context/switches.h"
#include "raw/stages/geometry.h"
#include "raw/stages/pixels.h"

namespace raw {

// A part of a picture, and where in that picture its first pixel lies.
struct Window {
    Pixels pixels;
    int32_t left = 0, top = 0;
};

// A place in 256ths of a pixel. It is rounded before the window's corner is taken off, so that every window
// gives what the whole picture gives.
struct Tap {
    static constexpr int32_t kBits = 8, kOne = 1 << kBits;

    Tap(Place place, int32_t left, int32_t top) : x(Fixed(place.x, left)), y(Fixed(place.y, top)) {}
    Tap(int64_t x, int64_t y) : x(x), y(y) {}

    bool LiesIn(Size size) const {
        return x >= -kOne / 2 && y >= -kOne / 2 && x + kOne / 2 < int64_t{size.width} * kOne &&
               y + kOne / 2 < int64_t{size.height} * kOne;
    }

    // Bilinear, over sampleAt(column, row).
    template <typename SampleAt>
    uint32_t Blend(SampleAt sampleAt) const {
        const auto column = static_cast<int32_t>(x >> kBits), row = static_cast<int32_t>(y >> kBits);
        const uint32_t right = x & (kOne - 1), lower = y & (kOne - 1);
        const auto along = [&](int32_t at) {
            return sampleAt(column, at) * (kOne - right) + sampleAt(column + 1, at) * right;
        };
        return (along(row) * (kOne - lower) + along(row + 1) * lower + kOne * kOne / 2) >> (2 * kBits);
    }

    int64_t x, y;

private:
    static int64_t Fixed(double place, int32_t origin) {
        constexpr double kFarOutside = 1 << 30;
        const double near = std::abs(place) < kFarOutside ? place : kFarOutside;
        return static_cast<int64_t>(std::floor(near * kOne + 0.5)) - int64_t{origin} * kOne;
    }
};

inline uint16_t BlendChannel(const Tap& tap, const Pixels& source, int32_t channel) {
    return static_cast<uint16_t>(
        tap.Blend([&](int32_t column, int32_t row) { return source.Nearest(column, row)[channel]; }));
}

// What a destination gets where its source has nothing.
using Background = std::array<uint16_t, kSamplesPerPixel>;

inline Background BackgroundColor14() {
    constexpr int32_t kSamplesPerLevel = kSampleCount / 256;
    Background color;
    for (int32_t channel = 0; channel < kSamplesPerPixel; ++channel)
        color[channel] = static_cast<uint16_t>(switches.background[channel] * kSamplesPerLevel);
    return color;
}

} // namespace raw
