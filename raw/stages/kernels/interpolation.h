// Private to raw/. The passes of the homogeneity-directed interpolation for one place in a tile, as the
// device runs them; homogeneity.cpp has their twins for whole rows. A tile holds a block and its rim.
#pragma once

#include "raw/stages/mosaic.h"

#include <cstdlib>

namespace raw::homogeneity {

// Where neither direction fits, single pixels get a false colour. Medians of the differences from green take
// that out; a third round would gain little.
constexpr int32_t kMedianRounds = 2;
// Green reads two samples out; red and blue, the likeness, the vote and every median each one more.
constexpr int32_t kRim = 5 + kMedianRounds;
constexpr int32_t kSide = kDemosaicBlockSide + 2 * kRim;
constexpr int32_t kDirections = 2;
constexpr int32_t kStepOf[kDirections] = {1, kSide};

template <typename T>
using Plane = std::array<T, kSide * kSide>;

struct Candidate {
    std::array<Plane<int16_t>, kSamplesPerPixel> color;
    Plane<int16_t> lightness, a, b;
    Plane<uint8_t> alike; // how many of the four neighbours
};

// Blue and red less green.
template <typename Values>
struct Differences {
    Values blue, red;
};

struct Tile {
    Plane<int16_t> samples;
    std::array<Candidate, kDirections> candidates;
    std::array<Differences<Plane<int16_t>>, kMedianRounds + 1> differences; // as chosen, and after each round
};

inline void InterpolateGreen(Tile& tile, int32_t at, int32_t own) {
    const int16_t* sample = &tile.samples[at];
    for (int32_t direction = 0; direction < kDirections; ++direction) {
        int32_t green = *sample;
        if (own != kGreenChannel) {
            const int32_t step = kStepOf[direction];
            const int32_t before = sample[-step], after = sample[step];
            const int32_t estimate =
                ((before + *sample + after) * 2 - sample[-2 * step] - sample[2 * step]) >> 2;
            green = std::clamp(estimate, std::min(before, after), std::max(before, after));
        }
        tile.candidates[direction].color[kGreenChannel][at] = static_cast<int16_t>(green);
    }
}

// Differences from green vary slowly, so those are averaged. `beside` is the colour left and right.
inline void InterpolateRedAndBlue(const Tile& tile, Candidate& candidate, int32_t at, int32_t own,
                                  int32_t beside) {
    const Plane<int16_t>& green = candidate.color[kGreenChannel];
    const auto pair = [&](int32_t step) {
        return tile.samples[at - step] - green[at - step] + tile.samples[at + step] - green[at + step];
    };
    if (own == kGreenChannel) {
        candidate.color[beside][at] = ClampSample(green[at] + (pair(1) >> 1));
        candidate.color[kRedChannel - beside][at] = ClampSample(green[at] + (pair(kSide) >> 1));
    } else {
        candidate.color[own][at] = tile.samples[at];
        candidate.color[kRedChannel - own][at] =
            ClampSample(green[at] + ((pair(kSide - 1) + pair(kSide + 1) + 2) >> 2));
    }
}

struct Tristimulus {
    int32_t x, y, z;
};

// Only distances count, so sRGB's primaries stand in for the camera's.
inline Tristimulus TristimulusOf(int32_t blue, int32_t green, int32_t red) {
    return {(444 * red + 385 * green + 195 * blue) >> 10, (218 * red + 732 * green + 74 * blue) >> 10,
            (18 * red + 112 * green + 894 * blue) >> 10};
}

// From the cube roots. L, a and b come in 64ths.
inline void StoreLab(Tristimulus roots, int16_t& lightness, int16_t& a, int16_t& b) {
    lightness = static_cast<int16_t>((116 * roots.y) >> 8);
    a = static_cast<int16_t>((500 * (roots.x - roots.y)) >> 8);
    b = static_cast<int16_t>((200 * (roots.y - roots.z)) >> 8);
}

inline void ConvertToLab(Candidate& candidate, int32_t at, const uint32_t* cubeRoot) {
    const Tristimulus linear =
        TristimulusOf(candidate.color[kBlueChannel][at], candidate.color[kGreenChannel][at],
                      candidate.color[kRedChannel][at]);
    const auto root = [cubeRoot](int32_t value) { return static_cast<int32_t>(cubeRoot[value]); };
    StoreLab({root(linear.x), root(linear.y), root(linear.z)}, candidate.lightness[at], candidate.a[at],
             candidate.b[at]);
}

// A neighbour is alike if it differs no more than those along the smoother of the two directions do.
inline void CountAlike(Tile& tile, int32_t at) {
    constexpr int32_t kNeighbors[] = {-1, 1, -kSide, kSide};
    int32_t light[kDirections][4], chroma[kDirections][4];
    for (int32_t direction = 0; direction < kDirections; ++direction) {
        const Candidate& candidate = tile.candidates[direction];
#pragma GCC unroll 4
        for (int32_t i = 0; i < 4; ++i) {
            const int32_t other = at + kNeighbors[i];
            const int32_t a = candidate.a[at] - candidate.a[other], b = candidate.b[at] - candidate.b[other];
            light[direction][i] = std::abs(candidate.lightness[at] - candidate.lightness[other]);
            chroma[direction][i] = a * a + b * b;
        }
    }
    const auto limit = [](const auto& by) {
        return std::min(std::max(by[0][0], by[0][1]), std::max(by[1][2], by[1][3]));
    };
    const int32_t lightLimit = limit(light), chromaLimit = limit(chroma);
    for (int32_t direction = 0; direction < kDirections; ++direction) {
        int32_t count = 0;
#pragma GCC unroll 4
        for (int32_t i = 0; i < 4; ++i)
            count += (light[direction][i] <= lightLimit) & (chroma[direction][i] <= chromaLimit);
        tile.candidates[direction].alike[at] = static_cast<uint8_t>(count);
    }
}

inline int32_t Votes(const Candidate& candidate, int32_t at) {
    int32_t votes = 0;
    for (int32_t row = at - kSide; row <= at + kSide; row += kSide)
        votes += candidate.alike[row - 1] + candidate.alike[row] + candidate.alike[row + 1];
    return votes;
}

inline void Choose(Tile& tile, int32_t at) {
    const int32_t lead = Votes(tile.candidates[0], at) - Votes(tile.candidates[1], at);
    // A draw takes the mean of both.
    const Candidate &first = tile.candidates[lead < 0], &second = tile.candidates[lead <= 0];
    const auto chosen = [&](int32_t channel) {
        return (first.color[channel][at] + second.color[channel][at]) >> 1;
    };
    tile.differences[0].blue[at] = static_cast<int16_t>(chosen(kBlueChannel) - chosen(kGreenChannel));
    tile.differences[0].red[at] = static_cast<int16_t>(chosen(kRedChannel) - chosen(kGreenChannel));
}

struct Sorted {
    int16_t low, middle, high;
};

[[gnu::always_inline]] inline Sorted Sort(int16_t a, int16_t b, int16_t c) {
    const int16_t low = a < b ? a : b, high = a < b ? b : a, lesser = high < c ? high : c;
    return {low < c ? low : c, low < lesser ? lesser : low, high < c ? c : high};
}

// Of the 3 x 3 values around `here`.
[[gnu::always_inline]] inline int16_t Median(const int16_t* up, const int16_t* here, const int16_t* down) {
    const Sorted left = Sort(up[-1], here[-1], down[-1]), middle = Sort(*up, *here, *down),
                 right = Sort(up[1], here[1], down[1]);
    return Sort(Sort(left.low, middle.low, right.low).high,
                Sort(left.middle, middle.middle, right.middle).middle,
                Sort(left.high, middle.high, right.high).low)
        .middle;
}

inline void TakeMedians(Tile& tile, int32_t at, int32_t round) {
    const auto around = [](const int16_t* here) { return Median(here - kSide, here, here + kSide); };
    tile.differences[round + 1].blue[at] = around(&tile.differences[round].blue[at]);
    tile.differences[round + 1].red[at] = around(&tile.differences[round].red[at]);
}

// Green under a red or blue sample, which lies among four green ones; `here` is that sample. In grey, green
// follows the sample's detail. In a strong colour it need not, and would dot a red detail with white. So
// what goes beyond the green neighbours is cut back, by as much as the colour differs from green. A green
// sample differs by 0, and stays.
[[gnu::always_inline]] inline int16_t GreenUnder(int16_t up, const int16_t* here, int16_t down,
                                                 int16_t overGreen) {
    const Sorted three = Sort(up, here[-1], here[1]);
    const int16_t low = down < three.low ? down : three.low, high = down < three.high ? three.high : down;
    const auto following = static_cast<int16_t>(*here - overGreen);
    const auto beyond = static_cast<int16_t>(following - Sort(low, high, following).middle);
    return static_cast<int16_t>(following - Sort(overGreen, static_cast<int16_t>(-overGreen), beyond).middle);
}

inline void StoreMissingColors(const Tile& tile, int32_t at, int32_t own, uint16_t* pixel) {
    const int16_t overGreen[] = {tile.differences.back().blue[at], 0, tile.differences.back().red[at]};
    const int16_t* here = &tile.samples[at];
    const int32_t green = GreenUnder(here[-kSide], here, here[kSide], overGreen[own]);
    for (int32_t channel = 0; channel < kSamplesPerPixel; ++channel)
        if (channel != own) // which other blocks may be reading
            pixel[channel] = ClampSample(green + overGreen[channel]);
}

} // namespace raw::homogeneity
