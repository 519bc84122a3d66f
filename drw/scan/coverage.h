// Private: adds up the crossings of one row of units into the coverage of its pixels.
#pragma once

#include "drw/pixels/coverage_run.h"
#include "drw/scan/cell_row.h"

#include <span>

// Decides from the counts of samples which of them lie inside. Counts come as vectors of eight samples, two
// sub-rows of a unit; Inside gives 1 for each sample inside.
using Samples = int16_t __attribute__((vector_size(16)));

struct EvenOddRule {
    static bool Inside(int32_t count) { return count & 1; }
    static Samples Inside(Samples counts) { return counts & 1; }
    static constexpr bool kEqualCountsOnly = true;
};

struct NonZeroRule {
    static bool Inside(int32_t count) { return count != 0; }
    static Samples Inside(Samples counts) { return -(counts != 0); }
    static constexpr bool kEqualCountsOnly = true;
};

// Outlines lie over each other at every join, which leaves no edge to be seen.
struct OutlineRule : NonZeroRule {
    static constexpr bool kEqualCountsOnly = false;
};

// Collects the runs of one pixel row and hands them on in batches.
template <class Paint>
class RunBuffer {
public:
    RunBuffer(int32_t row, Paint& paint) : row_(row), paint_(paint) {}
    ~RunBuffer() { Flush(); }

    void Add(int32_t first, int32_t end, int32_t coverage) {
        if (count_ == kSize)
            Flush();
        runs_[count_++] = {first, end, coverage};
    }

private:
    static constexpr int32_t kSize = 256;

    void Flush() {
        if (count_)
            paint_(row_, std::span<const CoverageRun>(runs_, count_));
        count_ = 0;
    }

    int32_t row_;
    Paint& paint_;
    int32_t count_ = 0;
    CoverageRun runs_[kSize];
};

// A unit of one pixel: its 16 samples are added up together.
template <class Rule>
class FineRow {
public:
    explicit FineRow(const int32_t counts[4])
        : upper_(Repeat(counts[0], counts[1])), lower_(Repeat(counts[2], counts[3])) {}

    // The coverage of the pixels up to the next touched unit.
    int32_t Coverage() const {
        const int32_t sixteenths = Count(upper_, lower_);
        if (sixteenths < 16)
            return sixteenths;
        const bool equal = upper_[0] == upper_[4] && upper_[0] == lower_[0] && upper_[0] == lower_[4];
        return equal || !Rule::kEqualCountsOnly ? kInterior : 16;
    }

    // Steps over a touched unit and gives its coverage.
    int32_t Step(const CellGroup& group) {
        Samples upper, lower;
        __builtin_memcpy(&upper, group.counter, 16);
        __builtin_memcpy(&lower, group.counter + 8, 16);
        upper = RunningSum(upper) + upper_;
        lower = RunningSum(lower) + lower_;
        upper_ = RepeatLast(upper);
        lower_ = RepeatLast(lower);
        return Count(upper, lower);
    }

private:
    using Lanes = uint64_t __attribute__((vector_size(16))); // one sub-row each

    static Samples Repeat(int32_t first, int32_t second) {
        const auto a = static_cast<int16_t>(first);
        const auto b = static_cast<int16_t>(second);
        return Samples{a, a, a, a, b, b, b, b};
    }

    static Samples RepeatLast(Samples s) { return __builtin_shufflevector(s, s, 3, 3, 3, 3, 7, 7, 7, 7); }

    static Samples RunningSum(Samples s) {
        s += reinterpret_cast<Samples>(reinterpret_cast<Lanes>(s) << 16);
        return s + reinterpret_cast<Samples>(reinterpret_cast<Lanes>(s) << 32);
    }

    static int32_t Count(Samples upper, Samples lower) {
        const Lanes inside = reinterpret_cast<Lanes>(Rule::Inside(upper) + Rule::Inside(lower));
        return static_cast<int32_t>(((inside[0] + inside[1]) * 0x0001000100010001) >> 48);
    }

    // The counts at the end of what was stepped over, each repeated along its sub-row.
    Samples upper_;
    Samples lower_;
};

template <class Rule, class Paint>
void CoverFine(const ShapeRow& row, Paint& paint) {
    FineRow<Rule> samples(row.counts);
    RunBuffer runs(row.firstRow, paint);
    int32_t column = row.firstColumn;
    while (column < row.endColumn) {
        const int32_t touched = row.cells.NextTouched(column, row.endColumn);
        if (touched > column) {
            if (const int32_t coverage = samples.Coverage())
                runs.Add(column, touched, coverage);
            column = touched;
            if (column == row.endColumn)
                break;
        }
        if (const int32_t coverage = samples.Step(row.cells.Group(column)))
            runs.Add(column, column + 1, coverage);
        column++;
    }
}

// Units of size x size pixels, size 2 or 4, whose pixels have side x side samples. The counts of one pixel
// row are handed to `visit`, which sees every pixel or run of pixels once.
template <int size>
struct CoarseRow {
    static constexpr int kSide = 4 / size;

    // visit.Run(first, end, counts) for pixels that no edge touches, visit.Pixel(column, samples) for all
    // others.
    template <class Visit>
    static void Walk(const ShapeRow& row, int32_t pixelRow, Visit& visit) {
        const int32_t subRow = (pixelRow & (size - 1)) * kSide;
        int32_t counts[kSide];
        for (int i = 0; i < kSide; i++)
            counts[i] = row.counts[subRow + i];

        const int32_t endUnit = (row.endColumn + size - 1) / size;
        int32_t column = row.firstColumn;
        while (column < row.endColumn) {
            const int32_t unit = column / size;
            const bool inside = size == 2 && column % size != 0; // half a unit counts as touched
            if (const int32_t touched = row.cells.NextTouched(unit, endUnit); touched > unit && !inside) {
                const int32_t end = std::min(touched * size, row.endColumn);
                visit.Run(column, end, counts);
                column = end;
                continue;
            }
            const int16_t* const counter = row.cells.Group(unit).counter;
            for (int32_t pixel = 0; pixel < size; pixel++) {
                int32_t samples[kSide * kSide];
                for (int i = 0; i < kSide; i++)
                    for (int j = 0; j < kSide; j++)
                        samples[i * kSide + j] = counts[i] += counter[4 * (subRow + i) + pixel * kSide + j];
                const int32_t at = unit * size + pixel;
                if (at >= row.firstColumn && at < row.endColumn)
                    visit.Pixel(at, samples);
            }
            column = (unit + 1) * size;
        }
    }
};

template <class Rule, int size, class Paint>
void CoverCoarse(const ShapeRow& row, Paint& paint) {
    constexpr int kSide = CoarseRow<size>::kSide;
    struct Visit {
        RunBuffer<Paint> runs;

        static int32_t Count(const int32_t* counts, int number) {
            int32_t inside = 0;
            for (int i = 0; i < number; i++)
                inside += Rule::Inside(counts[i]);
            return inside * 16 / number;
        }
        void Run(int32_t first, int32_t end, const int32_t* counts) {
            int32_t coverage = Count(counts, kSide);
            if (coverage == 16 && (counts[0] == counts[kSide - 1] || !Rule::kEqualCountsOnly))
                coverage = kInterior;
            if (coverage)
                runs.Add(first, end, coverage);
        }
        void Pixel(int32_t column, const int32_t* samples) {
            if (const int32_t coverage = Count(samples, kSide * kSide))
                runs.Add(column, column + 1, coverage);
        }
    };
    for (int32_t pixelRow = row.firstRow; pixelRow < row.endRow; pixelRow++) {
        Visit visit{{pixelRow, paint}};
        CoarseRow<size>::Walk(row, pixelRow, visit);
    }
}

// Calls paint(pixel row, runs) for what the rule finds inside. unitSize is 1, 2 or 4. The cells stay as they
// are.
template <class Rule, class Paint>
void Cover(const ShapeRow& row, int32_t unitSize, Paint paint) {
    switch (unitSize) {
    case 1:
        return CoverFine<Rule>(row, paint);
    case 2:
        return CoverCoarse<Rule, 2>(row, paint);
    default:
        return CoverCoarse<Rule, 4>(row, paint);
    }
}
