#include "stitch/blend/seam_choice.h"

#include "platform/system/memory.h"
#include "stitch/blend/seam_view.h"
#include "stitch/exposure/light.h"
#include "stitch/session/rows.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdlib>
#include <utility>

namespace {

// Light is compared in bands of so many cells along the seam, things in blocks.
constexpr int kBand = 32, kBlock = 8;

const std::array<float, 256> kLight = [] {
    std::array<float, 256> light;
    for (int i = 0; i < 256; i++)
        light[i] = static_cast<float>(LogarithmOfLight(i));
    return light;
}();

struct LightSteps {
    std::array<float, kChannels> sums{};
    std::array<int, kChannels> pixels{};

    void Add(const uint8_t* pixelA, const uint8_t* pixelB) {
        constexpr float kMost = 1; // more is something else that one of them shows
        for (int c = 0; c < kChannels; c++)
            if (const float step = kLight[pixelA[c]] - kLight[pixelB[c]]; std::abs(step) < kMost) {
                sums[c] += step;
                pixels[c]++;
            }
    }
};

// The second picture's levels in the first one's light. Even surfaces differ by parts of a level.
constexpr int kParts = 16;
using Levels = std::array<std::array<int, 256>, kChannels>;

Levels InOneLight(const std::vector<LightSteps>& bands, int band) {
    constexpr double kGoesOver = 0.8; // what is left of a step is still seen a little
    Levels levels;
    for (int c = 0; c < kChannels; c++) {
        double sum = 0;
        int pixels = 0;
        for (int i = std::max(band - 1, 0); i < std::min<int>(band + 2, bands.size()); i++) {
            sum += bands[i].sums[c];
            pixels += bands[i].pixels[c];
        }
        for (int i = 0; i < 256; i++)
            levels[c][i] = static_cast<int>(
                std::lrint(kParts * 255 * Lit(i / 255.0, kGoesOver * sum / std::max(pixels, 1))));
    }
    return levels;
}

// By how much the pictures differ in it altogether.
struct Block {
    std::array<int, kChannels> differences{};
    int pixels = 0;

    // Gives how much a pixel differs.
    int Add(const uint8_t* pixelA, const uint8_t* pixelB, const Levels& levels) {
        int sum = 0;
        for (int c = 0; c < kChannels; c++) {
            const int difference = kParts * pixelA[c] - levels[c][pixelB[c]];
            differences[c] += difference;
            sum += std::abs(difference);
        }
        pixels++;
        return sum;
    }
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

bool Reaches(const uint8_t* pixel, int level) {
    return pixel[0] + pixel[1] + pixel[2] >= 3 * level;
}

// What it costs to cut things that the other picture doesn't show there, whatever the light. The given map
// then also leads its seam so that clouds show where the other picture's sky is burnt out: the reverse costs
// something. Here that would lead it from a bright window through what stands below.
SeamMap MeasureThings(const SeamPlace& place, int cell, const Layer& a, const Layer& b, SeamMap& map) {
    constexpr int kStep = 4;     // a few pixels tell the light
    constexpr int kBright = 200; // the other picture may well show this burnt out
    const SeamView viewA(place, a), viewB(place, b);
    const int band = kBand * cell, size = kBlock * cell;
    std::vector<LightSteps> bands(DivideUp(map.height, band));
    ForPieces(0, map.height, band, nullptr, [&](int from, int to) {
        for (int row = from; row < to; row += kStep)
            for (int column = 0; column < map.width; column += kStep)
                if (map.Row(row)[column] != SeamMap::kUncovered)
                    bands[from / band].Add(viewA.Pixel(row, column), viewB.Pixel(row, column));
    });

    SeamMap things{map.width, map.height, {}};
    ReserveInLargePages(things.cells, map.cells.size());
    things.cells.resize(map.cells.size());
    Plane<Block> blocks(static_cast<int>(DivideUp(map.width, size)),
                        static_cast<int>(DivideUp(map.height, size)));
    ForPieces(0, map.height, band, nullptr, [&](int from, int to) {
        const float each = 100.0f / static_cast<float>(map.width); // no more than that for a whole row
        const Levels levels = InOneLight(bands, from / band);
        std::vector<int> white(map.width); // to the left of each column, where the first picture would show
        for (int row = from; row < to; row++) {
            uint16_t *cells = map.Row(row), *costs = things.Row(row);
            int sumOfWhite = 0, least = 0;
            for (int column = 0; column < map.width;) {
                Block& sums = blocks.Row(row / size)[column / size];
                Block block = sums;
                for (const int end = std::min((column / size + 1) * size, map.width); column < end;
                     column++) {
                    white[column] = sumOfWhite;
                    if (cells[column] == SeamMap::kUncovered) {
                        costs[column] = SeamMap::kUncovered;
                        continue;
                    }
                    const uint8_t *pixelA = viewA.Pixel(row, column), *pixelB = viewB.Pixel(row, column);
                    const bool isWhiteA = Reaches(pixelA, kBurntOut), isWhiteB = Reaches(pixelB, kBurntOut);
                    sumOfWhite += isWhiteA - isWhiteB;
                    least = std::min(least, sumOfWhite);
                    if ((isWhiteA || isWhiteB) && Reaches(pixelA, kBright) && Reaches(pixelB, kBright))
                        block.pixels++;
                    else
                        costs[column] = static_cast<uint16_t>(block.Add(pixelA, pixelB, levels) / kParts);
                }
                sums = block;
            }
            for (int column = 0; column < map.width; column++)
                if (uint16_t& cell = cells[column]; cell != SeamMap::kUncovered)
                    cell = static_cast<uint16_t>(
                        cell + static_cast<int>(static_cast<float>(white[column] - least) * each));
        }
    });
    // Two dark things that cross are alike in each pixel, but not what lies around. Grass is the other way
    // round.
    constexpr int kThings = 3;
    ForPieces(0, map.height, size, nullptr, [&](int from, int to) {
        for (int x = 0; x < blocks.width; x++) {
            const int around = kThings * MeanAround(blocks, x, from / size) / kParts;
            for (int row = from; row < to; row++)
                for (int column = x * size; column < std::min((x + 1) * size, map.width); column++)
                    if (uint16_t& cost = things.Row(row)[column]; cost != SeamMap::kUncovered)
                        cost = static_cast<uint16_t>(cost + around);
        }
    });
    return things;
}

double CostOf(const SeamLine& seam, const SeamMap& map, const SeamRows& rows) {
    double sum = 0;
    for (int row = std::max<int>(rows.first, 0); row < std::min<int>(rows.last, map.height); row++)
        if (seam.Holds(row) && seam.Column(row) != SeamLine::kNoColumn)
            sum += map.Row(row)[seam.Column(row)];
    return sum;
}

} // namespace

SeamLine ChooseSeam(const SeamPlace& place, int cell, const Layer& a, const Layer& b, SeamMap& map,
                    const SeamRows& rows) {
    constexpr double kClearly = 1.5;
    SeamMap things = MeasureThings(place, cell, a, b, map);
    for (SeamMap* each : {&map, &things})
        GoOnBeyond(rows.first, rows.last, *each);
    const std::array<const SeamMap*, 2> maps{&map, &things};
    std::array<SeamLine, 2> seams;
    ParallelFor(2, [&](int i) { seams[i] = FindSeam(*maps[i]); });
    if (CostOf(seams[0], things, rows) <= kClearly * CostOf(seams[1], things, rows))
        return seams[0];
    map = std::move(things);
    return seams[1];
}
