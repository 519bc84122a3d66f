#include "stitch/blend/seam_choice.h"

#include "stitch/blend/seam_light.h"
#include "stitch/blend/seam_view.h"
#include "stitch/session/rows.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdlib>

namespace {

constexpr int kChannels = 3;

// Light is compared in bands of so many cells along the seam, things in blocks.
constexpr int kBand = 32, kBlock = 8;

// Light as level / (1 - level), as a logarithm: a step suits all levels, and black stays black and white
// white.
const std::array<float, 256> kLight = [] {
    std::array<float, 256> light;
    for (int i = 0; i < 256; i++)
        light[i] = std::log((float(i) + 1) / float(256 - i));
    return light;
}();

struct LightSteps {
    std::array<float, kChannels> sums{};
    std::array<int, kChannels> pixels{};

    void Add(const uint8_t* pixelA, const uint8_t* pixelB) {
        constexpr int kBurntOut = 250;
        constexpr float kMost = 1; // more is something else that one of them shows
        for (int c = 0; c < kChannels; c++)
            if (const float step = kLight[pixelA[c]] - kLight[pixelB[c]];
                std::abs(step) < kMost && std::max(pixelA[c], pixelB[c]) < kBurntOut) {
                sums[c] += step;
                pixels[c]++;
            }
    }
};

// The second picture's levels in the first one's light. Even surfaces differ by parts of a level.
constexpr int kParts = 16;
using Levels = std::array<std::array<int, 256>, kChannels>;

Levels InOneLight(const std::vector<LightSteps>& bands, int band) {
    constexpr float kGoesOver = 0.8f; // what is left of a step is still seen a little
    Levels levels;
    for (int c = 0; c < kChannels; c++) {
        float sum = 0;
        int pixels = 0;
        for (int i = std::max(band - 1, 0); i < std::min<int>(band + 2, bands.size()); i++) {
            sum += bands[i].sums[c];
            pixels += bands[i].pixels[c];
        }
        const float gain = std::exp(kGoesOver * sum / static_cast<float>(std::max(pixels, 1)));
        for (int i = 0; i < 256; i++)
            levels[c][i] =
                static_cast<int>(std::lrint(kParts * float(i) * gain / (1 + float(i) / 255 * (gain - 1))));
    }
    return levels;
}

// By how much the pictures differ in it altogether.
struct Block {
    std::array<int, kChannels> differences{};
    int pixels = 0;

    int Mean() const {
        int sum = 0;
        for (const int difference : differences)
            sum += std::abs(difference);
        return sum / std::max(pixels, 1);
    }
};

// Of the blocks around one.
int MeanAround(const Plane<Block>& blocks, int x, int y) {
    int sum = 0, count = 0;
    for (int v = std::max(y - 1, 0); v < std::min(y + 2, blocks.height); v++)
        for (int u = std::max(x - 1, 0); u < std::min(x + 2, blocks.width); u++)
            if (const Block& block = blocks.Row(v)[u]; block.pixels) {
                sum += block.Mean();
                count++;
            }
    return sum / std::max(count, 1);
}

// What it costs to cut things that the other picture doesn't show there, whatever the light.
SeamMap MeasureThings(const SeamPlace& place, int cell, const Layer& a, const Layer& b, SeamMap map) {
    constexpr int kStep = 4; // a few pixels tell the light
    const SeamView viewA(place, a), viewB(place, b);
    const int band = kBand * cell, size = kBlock * cell;
    std::vector<LightSteps> bands(DivideUp(map.height, band));
    ForPieces(0, map.height, band, nullptr, [&](int from, int to) {
        for (int row = from; row < to; row += kStep)
            for (int column = 0; column < map.width; column += kStep)
                if (map.Row(row)[column] != SeamMap::kUncovered)
                    bands[from / band].Add(viewA.Pixel(row, column), viewB.Pixel(row, column));
    });

    // Two dark things that cross are alike in each pixel, but not what lies around. Grass is the other way
    // round.
    constexpr int kThings = 3;
    Plane<Block> blocks(static_cast<int>(DivideUp(map.width, size)),
                        static_cast<int>(DivideUp(map.height, size)));
    ForPieces(0, map.height, band, nullptr, [&](int from, int to) {
        const Levels levels = InOneLight(bands, from / band);
        for (int row = from; row < to; row++)
            for (int column = 0; column < map.width; column++)
                if (uint16_t& cost = map.Row(row)[column]; cost != SeamMap::kUncovered) {
                    const uint8_t *pixelA = viewA.Pixel(row, column), *pixelB = viewB.Pixel(row, column);
                    Block& block = blocks.Row(row / size)[column / size];
                    int sum = 0;
                    for (int c = 0; c < kChannels; c++) {
                        const int difference = kParts * pixelA[c] - levels[c][pixelB[c]];
                        block.differences[c] += difference;
                        sum += std::abs(difference);
                    }
                    block.pixels++;
                    cost = static_cast<uint16_t>(sum / kParts);
                }
    });
    ForPieces(0, map.height, size, nullptr, [&](int from, int to) {
        for (int x = 0; x < blocks.width; x++) {
            const int around = kThings * MeanAround(blocks, x, from / size) / kParts;
            for (int row = from; row < to; row++)
                for (int column = x * size; column < std::min((x + 1) * size, map.width); column++)
                    if (uint16_t& cost = map.Row(row)[column]; cost != SeamMap::kUncovered)
                        cost = static_cast<uint16_t>(cost + around);
        }
    });
    return map;
}

double CostOf(const SeamLine& seam, const SeamMap& map) {
    double sum = 0;
    for (int row = 0; row < map.height; row++)
        if (seam.Holds(row) && seam.Column(row) != SeamLine::kNoColumn)
            sum += map.Row(row)[seam.Column(row)];
    return sum;
}

} // namespace

SeamLine ChooseSeam(const SeamPlace& place, int cell, const Layer& a, const Layer& b, SeamMap& map) {
    constexpr double kClearly = 1.5;
    SeamMap things = MeasureThings(place, cell, a, b, map);
    PreferDetail({place, {}}, a, b, map);
    PreferDetail({place, {}}, a, b, things);
    SeamLine seam = FindSeam(map), around = FindSeam(things);
    if (CostOf(seam, things) <= kClearly * CostOf(around, things))
        return seam;
    map = std::move(things);
    return around;
}
