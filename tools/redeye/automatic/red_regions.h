// Private: the first half of the automatic search. In a view of half the size it finds runs of red pixels,
// joins them to regions, and keeps those whose size, shape and surroundings a pupil could have.
#pragma once

#include "tools/redeye/base/measures.h"
#include "tools/redeye/base/work_memory.h"

namespace redeye {

struct RedRun {
    int16_t link; // an earlier run of the same region, or its own index
    uint16_t first;
    uint8_t length, meanLevel;

    int Last() const { return first + length - 1; }
};

// The runs of all rows.
struct RunStore {
    struct Row {
        uint16_t first, count;
    };
    static constexpr int kCapacity = 20000;

    HeapTable<RedRun> runs;
    HeapTable<Row> rows;
    int count = 0;

    RunStore(void* heap, int height) : runs(heap, kCapacity), rows(heap, height) {}
    std::span<RedRun> Of(int y) const { return runs.subspan(rows[y].first, rows[y].count); }
};

struct RedRegion {
    int16_t left, top, right, bottom;
    int32_t pixels;
    int16_t number; // of its first run; kRejected
    int16_t meanLevel, surroundLevel;

    static constexpr int16_t kRejected = -1;
    Box Bounds() const { return {left, top, right, bottom}; }
    void SetBounds(const Box& box) {
        left = static_cast<int16_t>(box.left);
        top = static_cast<int16_t>(box.top);
        right = static_cast<int16_t>(box.right);
        bottom = static_cast<int16_t>(box.bottom);
    }
    bool IsLive() const { return number != kRejected; }
};

// How long a pupil can be in a view with this side.
constexpr int ExtentLimit(int side, int share = 20) {
    return std::min(side / share, 64);
}

constexpr bool HasGrowthColor(Ycc c) {
    return c.cr >= 6 && c.y >= 25 && c.y <= 199 && LeansToRed(c, 18, 16);
}

// Whether a pixel may join the neighbour that it touches. It may be redder than that and than the mean by any
// amount, unless `isBothWays`.
inline bool Continues(Ycc pixel, Ycc neighbour, int meanLevel, bool isBothWays = false) {
    const int step = RednessLevel(pixel) - RednessLevel(neighbour),
              fromMean = RednessLevel(pixel) - meanLevel;
    return HasGrowthColor(pixel) && std::abs(pixel.y - neighbour.y) < 12 &&
           std::abs(pixel.cr - neighbour.cr) < 6 && std::abs(pixel.cb - neighbour.cb) < 6 && step > -12 &&
           fromMean > -16 && (!isBothWays || (step < 12 && fromMean < 16));
}

// Appends those of one row; they are linked to nothing yet.
void FindRunsInRow(const YccPicture& view, int y, int extent, RunStore& store);

// Grows a region upwards and downwards from its runs. False when it then has no pupil's shape.
bool GrowRegionRows(const YccPicture& view, const RunStore& store, int extent, int largestArea,
                    RedRegion& region);

struct RedRegions {
    HeapTable<RedRegion> table;
    int count;
};
RedRegions FindRedRegions(void* heap, const YccPicture& view);

} // namespace redeye
