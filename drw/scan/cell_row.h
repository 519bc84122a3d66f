// Private: what scan conversion hands to the emitters, one row of units at a time.
//
// A unit is 1, 2 or 4 pixels wide and high at quality level 1, 2 or 3, and always has 4 x 4 samples. All
// columns and rows count from the top left corner of the bitmap.
#pragma once

#include <algorithm>
#include <cstdint>
#include <memory>

// The sums of the edge crossings at the 16 samples of one unit: counter[4 * sub-row + sub-column]. Adding
// them up from the left along a sub-row gives the fill count of each sample.
struct alignas(32) CellGroup {
    int16_t counter[16];
};

// The counters of a row of units. Emitters visit touched units only and leave the whole row at zero and
// untouched.
class CellRow {
public:
    // Units 0 to `units` can be written; the one right of the last column takes crossings at the right
    // border.
    explicit CellRow(int32_t units)
        : units_(units), groups_(new CellGroup[units + 1]()), touched_(new uint64_t[units / 64 + 1]()) {}

    // Adds a crossing. x counts quarter units.
    void Add(int32_t x, int32_t subRow, int32_t delta) {
        Count(x, subRow, delta);
        Touch(x >> 2);
    }

    // The same for a unit that is touched by other means.
    void Count(int32_t x, int32_t subRow, int32_t delta) {
        int16_t& counter = groups_[x >> 2].counter[4 * subRow + (x & 3)];
        counter = static_cast<int16_t>(counter + delta);
    }

    void Touch(int32_t unit) {
        touched_[unit >> 6] |= uint64_t{1} << (unit & 63);
        first_ = std::min(first_, unit);
        last_ = std::max(last_, unit);
    }

    // Outlines touch everything from the first to the last unit that one of their edges meets in this row.
    void TouchRange(int32_t first, int32_t last) {
        for (int32_t unit = first; unit <= last; unit++)
            Touch(unit);
    }

    int32_t Units() const { return units_; }
    // Touched units lie in FirstTouched()..LastTouched(); the first is the greater when there is none.
    int32_t FirstTouched() const { return first_; }
    int32_t LastTouched() const { return last_; }
    bool IsTouched(int32_t unit) const { return touched_[unit >> 6] >> (unit & 63) & 1; }
    CellGroup& Group(int32_t unit) { return groups_[unit]; }

    // The first touched unit from `unit` on, or `end`.
    int32_t NextTouched(int32_t unit, int32_t end) const {
        while (unit < end && unit <= last_) {
            const uint64_t rest = touched_[unit >> 6] >> (unit & 63);
            if (rest)
                return std::min(unit + __builtin_ctzll(rest), end);
            unit = (unit | 63) + 1;
        }
        return end;
    }

    void Clear() {
        for (int32_t unit = NextTouched(first_, last_ + 1); unit <= last_;
             unit = NextTouched(unit + 1, last_ + 1))
            groups_[unit] = {};
        for (int32_t word = first_ >> 6; word <= last_ >> 6; word++)
            touched_[word] = 0;
        first_ = INT32_MAX;
        last_ = -1;
    }

private:
    int32_t units_;
    int32_t first_ = INT32_MAX;
    int32_t last_ = -1;
    std::unique_ptr<CellGroup[]> groups_;
    std::unique_ptr<uint64_t[]> touched_;
};

// One row of units of a shape or of the outlines of one pen.
struct ShapeRow {
    CellRow& cells;
    int32_t counts[4]; // fill count of each sub-row at the left edge of the clip box
    int32_t firstRow;  // pixel rows of this unit row that lie in the clip box
    int32_t endRow;
    int32_t firstColumn; // pixel columns of the clip box
    int32_t endColumn;
};
