/*
 * Checks Cover against a slow count of the same row. Each round fills a CellRow with random
 * crossings, picks a unit size and a clip range, and has Compare run Cover and Counted under all
 * three rules. The rules can share the cells because neither function changes them.
 */
#include "drw/scan/coverage.h"

#include <gtest/gtest.h>

#include <random>
#include <vector>

namespace {

// The coverage of every pixel of a unit row, sample by sample. Pixels that no edge touches and that lie
// inside with equal counts are interior.
template <class Rule>
std::vector<std::vector<int>> Counted(const ShapeRow& row, int size) {
    const int side = 4 / size;
    std::vector<std::vector<int>> rows;
    for (int pixelRow = row.firstRow; pixelRow < row.endRow; pixelRow++) {
        std::vector<int> coverage;
        for (int column = row.firstColumn; column < row.endColumn; column++) {
            int inside = 0;
            bool equal = true;
            int first = 0;
            for (int i = 0; i < side; i++) {
                const int subRow = pixelRow % size * side + i;
                int count = row.counts[subRow];
                // Sums from the left border anew for each pixel. In units of 2, column 5 has x
                // running from 0 to 11, of which 10 and 11 are its own samples.
                for (int x = 0; x < column * side + side; x++) {
                    count += row.cells.Group(x / 4).counter[4 * subRow + x % 4];
                    if (x >= column * side)
                        inside += Rule::Inside(count);
                }
                if (i == 0)
                    first = count;
                equal = equal && count == first;
            }
            // The touched bit decides, not the counters, which may have cancelled out to zero. In
            // units of 2, a clip box that starts at an odd column splits a unit, and Cover takes
            // that half pixel by pixel, so it is never interior.
            const bool clean = !row.cells.IsTouched(column / size) &&
                               (size != 2 || column % 2 == 0 || column > row.firstColumn);
            const bool whole = inside == side * side && clean && (equal || !Rule::kEqualCountsOnly);
            coverage.push_back(whole ? kInterior : inside * 16 / (side * side));
        }
        rows.push_back(coverage);
    }
    return rows;
}

template <class Rule>
void Compare(const ShapeRow& row, int size) {
    std::vector<std::vector<int>> covered(row.endRow - row.firstRow,
                                          std::vector<int>(row.endColumn - row.firstColumn, 0));
    Cover<Rule>(row, size, [&](int32_t pixelRow, std::span<const CoverageRun> runs) {
        // Coverage is added, not assigned, so a pixel that two runs cover shows up as a
        // difference.
        for (const CoverageRun& run : runs)
            for (int32_t column = run.first; column < run.end; column++)
                covered[pixelRow - row.firstRow][column - row.firstColumn] += run.coverage;
    });
    EXPECT_EQ(covered, Counted<Rule>(row, size)) << "units of " << size;
}

TEST(Coverage, CountsEverySampleByEveryRule) {
    std::mt19937 random(1);
    const auto below = [&](int limit) { return static_cast<int>(random() % limit); };
    for (int round = 0; round < 300; round++) {
        const int size = 1 << below(3);
        const int units = 150; // more than two words of touched bits
        CellRow cells(units);
        for (int edges = below(20); edges > 0; edges--) {
            // Crossings start at unit 2, while the first column lies in unit 0 or 1. Cover starts
            // adding at the first column and would miss a crossing in a unit left of it, which
            // Counted would include.
            const int x = below(4 * units - 8) + 8;
            for (int subRow = below(3); subRow < 4; subRow++)
                cells.Add(x, subRow, below(2) ? 1 : -1);
        }
        const int firstRow = below(size);
        const ShapeRow row = {cells,           {below(3) - 1, below(3) - 1, below(2), below(2)},
                              firstRow,        firstRow + 1 + below(size - firstRow),
                              below(2 * size), (units - 1) * size + below(size)};
        Compare<EvenOddRule>(row, size);
        Compare<NonZeroRule>(row, size);
        Compare<OutlineRule>(row, size);
        cells.Clear();
        EXPECT_EQ(cells.NextTouched(0, units), units);
    }
}

} // namespace
