#include "stitch/align/block_match.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <cstring>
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

// A block without its mean colour.
struct Block {
    Eight rows[kBlockSide][kRowVectors];
    double variance;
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

double VarianceAt(const CImage& in, const POINT& centre) {
    int squares = 0, sums[3] = {}, means = 0;
    for (int y = 0; y < kBlockSide; ++y) {
        const uint8_t* row = in.Row(centre.y - 4 + y) + (centre.x - 4) * 3;
        for (int i = 0; i < kRowValues; ++i) {
            squares += row[i] * row[i];
            sums[i % 3] += row[i];
        }
    }
    for (const int sum : sums)
        means += ((sum + 32) >> 6) * ((sum + 32) >> 6);
    return (squares / 64.0 - means) / 3;
}

// The block against every place of the area, row by row. Sums run over eight rows for every column value,
// then over eight columns for every place.
std::vector<uint32_t> CompareEverywhere(const Block& block, const CImage& in, const RECT& area) {
    const int width = WidthOf(area), height = HeightOf(area);
    const int across = width - kBlockSide + 1, down = height - kBlockSide + 1;
    const size_t step = size_t(width) * 3;
    std::vector<int16_t> window(step * height);
    for (int y = 0; y < height; ++y) {
        const uint8_t* row = in.Row(area.top + y) + area.left * 3;
        std::copy(row, row + step, &window[y * step]);
    }
    std::vector<int> columnSums(step);
    const auto addRow = [&](int y, int sign) {
        const int16_t* row = &window[y * step];
        for (size_t i = 0; i < step; ++i)
            columnSums[i] += sign * row[i];
    };
    for (int y = 0; y < kBlockSide - 1; ++y)
        addRow(y, 1);

    std::vector<uint32_t> differences(size_t(across) * down);
    for (int y = 0; y < down; ++y) {
        addRow(y + kBlockSide - 1, 1);
        int total[3] = {};
        const auto addColumn = [&](int x, int sign) {
            for (int c = 0; c < 3; ++c)
                total[c] += sign * columnSums[3 * x + c];
        };
        for (int x = 0; x < kBlockSide - 1; ++x)
            addColumn(x, 1);
        for (int x = 0; x < across; ++x) {
            addColumn(x + kBlockSide - 1, 1);
            int16_t means[kRowValues];
            for (int c = 0; c < 3; ++c)
                for (int i = c; i < kRowValues; i += 3)
                    means[i] = int16_t((total[c] + 32) >> 6);
            Eight mean[kRowVectors];
            std::memcpy(mean, means, sizeof mean);
            differences[size_t(y) * across + x] =
                Difference(&window[y * step + 3 * x], step, block.rows, mean);
            addColumn(x, -1);
        }
        addRow(y, -1);
    }
    return differences;
}

} // namespace

bool MatchBlock(const CImage& from, const POINT& centre, const CImage& in, const RECT& around, bool strict,
                POINT& found) {
    const RECT area = Intersect({0, 0, in.Width() - 1, in.Height() - 1}, Moved(around, found.x, found.y));
    const Block block = ReadBlock(from, centre);
    if (WidthOf(area) < kBlockSide || HeightOf(area) < kBlockSide || block.variance <= kFlatVariance)
        return false;
    const std::vector<uint32_t> differences = CompareEverywhere(block, in, area);
    const uint32_t least = *std::ranges::min_element(differences);
    const auto limit = std::max(uint32_t(kAsGoodAsBest * least), least + 1);

    // Of the places that beat their neighbours and are as good as the best, the one nearest to the
    // prediction.
    const POINT predicted = found;
    const int across = WidthOf(area) - kBlockSide + 1, down = HeightOf(area) - kBlockSide + 1;
    int64_t nearest = int64_t{across} * down;
    uint32_t taken = kNoDifferenceYet;
    for (int y = 0; y < down; ++y)
        for (int x = 0; x < across; ++x) {
            const uint32_t* here = &differences[size_t(y) * across + x];
            if (*here >= limit || (x > 0 && *here >= here[-1]) || (x < across - 1 && *here >= here[1]) ||
                (y > 0 && *here >= here[-across]) || (y < down - 1 && *here >= here[across]))
                continue;
            const POINT place{area.left + x + 4, area.top + y + 4};
            const int64_t distance =
                std::llabs(int64_t{place.x} - predicted.x) + std::llabs(int64_t{place.y} - predicted.y);
            if (distance < nearest && VarianceAt(in, place) > kFlatVariance) {
                nearest = distance;
                taken = *here;
                found = place;
            }
        }
    return taken < (strict ? kLargestStrictDifference + 1 : kNoDifferenceYet);
}
