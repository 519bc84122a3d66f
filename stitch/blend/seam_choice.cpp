#include "stitch/blend/seam_choice.h"

#include "stitch/blend/seam_view.h"
#include "stitch/exposure/light.h"
#include "stitch/session/rows.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <utility>

namespace {

// What the pictures show is compared in blocks of so many cells.
constexpr int kBlock = 8;

bool Reaches(const uint8_t* pixel, int level) {
    return pixel[0] + pixel[1] + pixel[2] >= 3 * level;
}

// Clouds shall show where the other picture's sky is burnt out: the reverse costs something.
void AddBurntOut(const SeamPlace& place, const Layer& a, const Layer& b, SeamMap& map) {
    const SeamView viewA(place, a), viewB(place, b);
    const float each = 100.0f / static_cast<float>(map.width); // no more than that for a whole row
    ForRows(0, map.height, [&](int row) {
        const auto forCells = [&](auto work) {
            for (int column = 0; column < map.width; column++)
                if (uint16_t& cost = map.Row(row)[column]; cost != SeamMap::kUncovered)
                    work(cost, Reaches(viewA.Pixel(row, column), kBurntOut),
                         Reaches(viewB.Pixel(row, column), kBurntOut));
        };
        int shown = 0; // to the left of a seam the first picture shows, to its right the second one
        forCells([&](uint16_t&, bool inA, bool inB) { shown += inB && !inA; });
        forCells([&](uint16_t& cost, bool inA, bool inB) {
            cost = static_cast<uint16_t>(cost + static_cast<int>(static_cast<float>(shown) * each));
            shown += inA - inB;
        });
    });
}

// What one picture shows burnt out, the other one may well show bright.
bool MayBeTheSame(const uint8_t* a, const uint8_t* b) {
    constexpr int kBright = 200;
    return (Reaches(a, kBurntOut) || Reaches(b, kBurntOut)) && Reaches(a, kBright) && Reaches(b, kBright);
}

// One pixel of each cell tells enough.
Plane<LightSums> SumUpBlocks(const SeamPlace& place, int cell, const Layer& a, const Layer& b,
                             const SeamMap& map) {
    const SeamView viewA(place, a), viewB(place, b);
    const int size = kBlock * cell;
    Plane<LightSums> blocks(static_cast<int>(DivideUp(map.width, size)),
                            static_cast<int>(DivideUp(map.height, size)));
    ForPieces(0, map.height, size, nullptr, [&](int from, int to) {
        for (int row = from; row < to; row += cell)
            for (int column = 0; column < map.width; column += cell)
                if (map.Row(row)[column] != SeamMap::kUncovered) {
                    const uint8_t *pixelA = viewA.Pixel(row, column), *pixelB = viewB.Pixel(row, column);
                    if (!MayBeTheSame(pixelA, pixelB))
                        blocks.Row(from / size)[column / size].Add(pixelA, pixelB);
                }
    });
    return blocks;
}

// By how much the pictures differ in a block and in those beside it, but for the light that they have there.
int DifferenceAround(const LightSums* blocks, int first, int last, const LightSums& light) {
    float sum = 0;
    int count = 0;
    for (int x = first; x < last; x++)
        if (const LightSums& block = blocks[x]; block.pixels) {
            for (int c = 0; c < kChannels; c++)
                sum += std::abs(light.Ratio(c) - block.Ratio(c)) *
                       static_cast<float>(block.a[c] / block.pixels + LightSums::kBase);
            count++;
        }
    return static_cast<int>(sum) / std::max(count, 1);
}

// What it costs to cut things that the other picture doesn't show there: two dark ones that cross are alike
// in each pixel, but not what lies around. Grass is the other way round.
SeamMap MeasureThings(const SeamPlace& place, int cell, const Layer& a, const Layer& b, const SeamMap& map) {
    constexpr int kThings = 3, kOneLight = 4; // rows of blocks
    const Plane<LightSums> blocks = SumUpBlocks(place, cell, a, b, map);
    const int size = kBlock * cell;
    SeamMap things = map;
    ForPieces(0, blocks.height, kOneLight, nullptr, [&](int first, int last) {
        LightSums light;
        for (const LightSums* block = blocks.Row(first); block != blocks.Row(last); block++)
            light.Add(*block);
        for (int y = first; y < last; y++)
            for (int x = 0; x < blocks.width; x++) {
                const int more = kThings * DifferenceAround(blocks.Row(y), std::max(x - 1, 0),
                                                            std::min(x + 2, blocks.width), light);
                for (int row = y * size; row < std::min((y + 1) * size, map.height); row++)
                    for (int column = x * size; column < std::min((x + 1) * size, map.width); column++)
                        if (uint16_t& cost = things.Row(row)[column]; cost != SeamMap::kUncovered)
                            cost = static_cast<uint16_t>(cost + more);
            }
    });
    return things;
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
    AddBurntOut(place, a, b, map);
    SeamMap things = MeasureThings(place, cell, a, b, map);
    const std::array<const SeamMap*, 2> maps{&map, &things};
    std::array<SeamLine, 2> seams;
    ParallelFor(2, [&](int i) { seams[i] = FindSeam(*maps[i]); });
    if (CostOf(seams[0], things) <= kClearly * CostOf(seams[1], things))
        return seams[0];
    map = std::move(things);
    return seams[1];
}
