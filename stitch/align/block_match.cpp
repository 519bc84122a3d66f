#include "stitch/align/block_match.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <cstring>
#include <optional>
#include <vector>

namespace {

constexpr int kRowValues = kBlockSide * 3;
constexpr double kFlatVariance = 64;
constexpr uint32_t kLargestStrictDifference = 4608;
constexpr uint32_t kNoDifferenceYet = 0x0FFFFFFF;

// Places this near to the best one are as good as it. With more, rocks and leaves offer a wrong place near
// every prediction, and an error of the level before stays for good.
constexpr double kAsGoodAsBest = 1.1;

// Eight values side by side: a row of a block is three of these.
typedef int16_t Eight __attribute__((vector_size(16)));
constexpr int kRowVectors = kRowValues / 8;

Eight Load(const int16_t* from) {
    Eight value;
    std::memcpy(&value, from, sizeof value);
    return value;
}

// The sum of all |window - block - mean|. A lane sums 24 values of at most 510.
uint32_t Difference(const int16_t* window, size_t step, const Eight (&block)[kBlockSide][kRowVectors],
                    const Eight (&mean)[kRowVectors]) {
    Eight sums{};
    for (int y = 0; y < kBlockSide; ++y, window += step)
        for (int i = 0; i < kRowVectors; ++i) {
            const Eight d = Load(window + 8 * i) - block[y][i] - mean[i];
            sums += d > -d ? d : -d;
        }
    uint32_t sum = 0;
    for (int lane = 0; lane < 8; ++lane)
        sum += uint16_t(sums[lane]);
    return sum;
}

struct Place {
    uint32_t difference;
    double variance;
};

// A block without its mean colour.
struct Block {
    Eight rows[kBlockSide][kRowVectors];
    double variance;
};

struct Match {
    POINT center;
    uint32_t difference;
};

Block ReadBlock(const CImage& from, const POINT& centre) {
    int16_t values[kBlockSide][kRowValues];
    int sums[3] = {};
    for (int y = 0; y < kBlockSide; ++y) {
        const uint8_t* row = from.Row(centre.y - 4 + y) + (centre.x - 4) * 3;
        for (int i = 0; i < kRowValues; ++i) {
            values[y][i] = row[i];
            sums[i % 3] += row[i];
        }
    }
    int squares = 0;
    for (auto& row : values)
        for (int i = 0; i < kRowValues; ++i) {
            row[i] = int16_t(row[i] - ((sums[i % 3] + 32) >> 6));
            squares += row[i] * row[i];
        }
    Block block;
    std::memcpy(block.rows, values, sizeof block.rows);
    block.variance = squares / double(kBlockSide * kRowValues);
    return block;
}

// The block against every place of the area, row by row. Sums run over eight rows for every column value,
// then over eight columns for every place.
std::vector<Place> CompareEverywhere(const Block& block, const CImage& in, const RECT& area) {
    const int width = WidthOf(area), height = HeightOf(area);
    const int across = width - kBlockSide + 1, down = height - kBlockSide + 1;
    const size_t step = size_t(width) * 3;
    std::vector<int16_t> window(step * height);
    for (int y = 0; y < height; ++y) {
        const uint8_t* row = in.Row(area.top + y) + area.left * 3;
        std::copy(row, row + step, &window[y * step]);
    }
    std::vector<int> columnSums(step), columnSquares(step);
    const auto addRow = [&](int y, int sign) {
        const int16_t* row = &window[y * step];
        for (size_t i = 0; i < step; ++i) {
            columnSums[i] += sign * row[i];
            columnSquares[i] += sign * row[i] * row[i];
        }
    };
    for (int y = 0; y < kBlockSide - 1; ++y)
        addRow(y, 1);

    std::vector<Place> places(size_t(across) * down);
    for (int y = 0; y < down; ++y) {
        addRow(y + kBlockSide - 1, 1);
        int total[3] = {}, totalSquares = 0;
        const auto addColumn = [&](int x, int sign) {
            for (int c = 0; c < 3; ++c) {
                total[c] += sign * columnSums[3 * x + c];
                totalSquares += sign * columnSquares[3 * x + c];
            }
        };
        for (int x = 0; x < kBlockSide - 1; ++x)
            addColumn(x, 1);
        for (int x = 0; x < across; ++x) {
            addColumn(x + kBlockSide - 1, 1);
            int16_t means[kRowValues];
            int meanSquares = 0;
            for (int c = 0; c < 3; ++c) {
                const int mean = (total[c] + 32) >> 6;
                meanSquares += mean * mean;
                for (int i = c; i < kRowValues; i += 3)
                    means[i] = int16_t(mean);
            }
            Eight mean[kRowVectors];
            std::memcpy(mean, means, sizeof mean);
            Place& place = places[size_t(y) * across + x];
            place.difference = Difference(&window[y * step + 3 * x], step, block.rows, mean);
            place.variance = (totalSquares / 64.0 - meanSquares) / 3;
            addColumn(x, -1);
        }
        addRow(y, -1);
    }
    return places;
}

// Of the places that beat their neighbours and are as good as the best, the one nearest to the prediction.
std::optional<Match> ChoosePlace(const std::vector<Place>& places, const RECT& area, POINT predicted) {
    const int across = WidthOf(area) - kBlockSide + 1, down = HeightOf(area) - kBlockSide + 1;
    uint32_t least = kNoDifferenceYet;
    for (const Place& place : places)
        if (place.difference != 0)
            least = std::min(least, place.difference);
    const auto limit = std::max(uint32_t(kAsGoodAsBest * least), least + 1);
    int64_t nearest = int64_t{across} * down;
    std::optional<Match> taken;
    for (int y = 0; y < down; ++y)
        for (int x = 0; x < across; ++x) {
            const Place* place = &places[size_t(y) * across + x];
            const uint32_t d = place->difference;
            if (d >= limit || place->variance <= kFlatVariance || (x > 0 && d >= place[-1].difference) ||
                (x < across - 1 && d >= place[1].difference) || (y > 0 && d >= place[-across].difference) ||
                (y < down - 1 && d >= place[across].difference))
                continue;
            const POINT here{area.left + x + 4, area.top + y + 4};
            const int64_t distance =
                std::llabs(int64_t{here.x} - predicted.x) + std::llabs(int64_t{here.y} - predicted.y);
            if (distance < nearest) {
                nearest = distance;
                taken = Match{here, d};
            }
        }
    return taken;
}

} // namespace

double MatchBlock(const CImage& from, const POINT& centre, const CImage& in, const RECT& area, bool strict,
                  POINT& found) {
    if (WidthOf(area) < kBlockSide || HeightOf(area) < kBlockSide)
        return 0;
    const Block block = ReadBlock(from, centre);
    if (block.variance < kFlatVariance)
        return -1;
    const std::optional<Match> match = ChoosePlace(CompareEverywhere(block, in, area), area, found);
    if (!match || (strict && match->difference > kLargestStrictDifference))
        return -1;
    found = match->center;
    return std::sqrt(block.variance);
}
