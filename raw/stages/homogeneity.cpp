// The passes of kernels/interpolation.h, a row at a time and to the same bit. Each pass follows the one
// before it by as many rows as it looks ahead, so the few rows in use stay in the processor's nearest caches.
#include "raw/stages/homogeneity.h"

#include "platform/vector_code.h"
#include "raw/core/color/sdk_tables.h"
#include "raw/stages/kernels/interpolation.h"
#include "raw/stages/mosaic_rows.h"

#include <bit>

namespace raw {
namespace {

using homogeneity::kDirections;
using homogeneity::kMedianRounds;
using homogeneity::kRim;

// A strip row holds the block and a rim on both sides.
static_assert(kDemosaicBlockSide + 2 * kRim <= kStripWidth);

using Samples = StripRow<uint16_t>;
using Signed = StripRow<int16_t>;

struct GreenRow {
    Samples green;
    Signed overGreen; // the sample less that
};

// own is the red or blue that the row's filters alternate with green, other is the one found in
// the rows above and below. Which is which therefore changes from row to row.
struct ColorRow {
    Samples own, other;
    Signed lightness, a, b;
};

// Later passes take samples as int16_t, so larger values have to be cut before any of them runs.
VECTOR_CODE void LimitRow(uint16_t* samples, int32_t count) {
    for (int32_t i = 0; i < count; ++i)
        samples[i] = std::min<uint16_t>(samples[i], kMaxSample);
}

// The samples two and one before, and one and two after, along one direction.
using Line = std::array<const uint16_t*, 4>;

VECTOR_CODE void InterpolateGreen(const uint16_t* samples, Line line, const uint16_t* isGreen, int32_t count,
                                  GreenRow& row) {
#pragma GCC ivdep
    for (int32_t i = 0; i < count; ++i) {
        const int16_t sample = samples[i], before = line[1][i], after = line[2][i];
        // The mean of the two near greens plus a quarter of how far the sample stands out from its
        // own colour two steps away. Greens 100 and 120 around a sample of 100, with 60 on both
        // far sides, give 110 + 20 = 130.
        const auto estimate =
            static_cast<int16_t>(((before + sample + after) * 2 - line[0][i] - line[3][i]) >> 2);
        const int16_t low = before < after ? before : after, high = before < after ? after : before;
        // Held between the two near greens, so the correction can't overshoot at an edge: the 130
        // above becomes 120.
        const int16_t raised = estimate < low ? low : estimate, between = raised > high ? high : raised;
        // Where the filter is green the sample itself is kept and overGreen becomes 0. The
        // estimate is worked out there too and dropped, which spares the loop a branch.
        const int16_t green = isGreen[i] ? sample : between;
        row.green.data()[i] = green;
        row.overGreen.data()[i] = static_cast<int16_t>(sample - green);
    }
}

[[gnu::always_inline]] inline uint16_t Limited(int16_t value) {
    const int16_t positive = value < 0 ? 0 : value;
    return positive > kMaxSample ? kMaxSample : positive;
}

VECTOR_CODE void InterpolateRedAndBlue(const GreenRow& upper, const GreenRow& middle, const GreenRow& lower,
                                       const uint16_t* isGreen, int32_t count, ColorRow& row) {
    const int16_t *up = upper.overGreen.data(), *here = middle.overGreen.data(),
                  *down = lower.overGreen.data();
#pragma GCC ivdep
    for (int32_t i = 0; i < count; ++i) {
        const int16_t green = middle.green.data()[i], itself = here[i];
        // Differences from green are averaged instead of the colours, as they change less across
        // an edge. At a green place the row's own colour lies left and right, the other one above
        // and below.
        const int16_t across = static_cast<int16_t>(here[i - 1] + here[i + 1]) >> 1;
        const int16_t along = static_cast<int16_t>(up[i] + down[i]) >> 1;
        // At a red or blue place the other colour lies at the four corners. Its own sample comes
        // back unchanged, since green plus itself is the sample.
        const auto corners =
            static_cast<int16_t>((up[i - 1] + up[i + 1] + down[i - 1] + down[i + 1] + 2) >> 2);
        row.own.data()[i] = Limited(static_cast<int16_t>(green + (isGreen[i] ? across : itself)));
        row.other.data()[i] = Limited(static_cast<int16_t>(green + (isGreen[i] ? along : corners)));
    }
}

VECTOR_CODE void ConvertToLab(const uint16_t* blue, const uint16_t* green, const uint16_t* red,
                              const uint32_t* cubeRoot, int32_t count, ColorRow& row) {
    // Three loops with buffers between them keep the table lookups apart from the arithmetic. The
    // buffers hold kStripWidth entries, so count must not exceed that.
    alignas(32) uint16_t x[kStripWidth], y[kStripWidth], z[kStripWidth];
    alignas(32) int32_t rootX[kStripWidth], rootY[kStripWidth], rootZ[kStripWidth];
    for (int32_t i = 0; i < count; ++i) {
        const homogeneity::Tristimulus linear = homogeneity::TristimulusOf(blue[i], green[i], red[i]);
        x[i] = static_cast<uint16_t>(linear.x);
        y[i] = static_cast<uint16_t>(linear.y);
        z[i] = static_cast<uint16_t>(linear.z);
    }
    for (int32_t i = 0; i < count; ++i) {
        rootX[i] = cubeRoot[x[i]];
        rootY[i] = cubeRoot[y[i]];
        rootZ[i] = cubeRoot[z[i]];
    }
#pragma GCC ivdep
    for (int32_t i = 0; i < count; ++i)
        homogeneity::StoreLab({rootX[i], rootY[i], rootZ[i]}, row.lightness.data()[i], row.a.data()[i],
                              row.b.data()[i]);
}

// light is a plain distance but chroma a squared one, so each may only be compared with its own
// kind. Differences of 3 and 4 give a chroma of 25.
struct Distance {
    int32_t light, chroma;
};

[[gnu::always_inline]] inline Distance Between(const ColorRow& row, int32_t i, const ColorRow& other,
                                               int32_t k) {
    const int32_t a = row.a.data()[i] - other.a.data()[k], b = row.b.data()[i] - other.b.data()[k];
    return {std::abs(row.lightness.data()[i] - other.lightness.data()[k]), a * a + b * b};
}

using ColorRows = std::array<const ColorRow*, 3>; // above, here, below

// By how many neighbours the version along the rows is more alike than the one along the columns.
VECTOR_CODE void CompareAlike(ColorRows rows, ColorRows columns, int32_t count, int16_t* lead) {
#pragma GCC ivdep
    for (int32_t i = 0; i < count; ++i) {
        // Each version is first measured along its own direction, where it was interpolated.
        const Distance left = Between(*rows[1], i, *rows[1], i - 1),
                       right = Between(*rows[1], i, *rows[1], i + 1);
        const Distance up = Between(*columns[1], i, *columns[0], i),
                       down = Between(*columns[1], i, *columns[2], i);
        // The limit is the smaller of the two versions' greatest distances. With 5 and 8 along the
        // row and 3 and 20 along the column it is 8, so the version that is smoother along its
        // direction sets the measure for both.
        const int32_t light = std::min(std::max(left.light, right.light), std::max(up.light, down.light));
        const int32_t chroma =
            std::min(std::max(left.chroma, right.chroma), std::max(up.chroma, down.chroma));
        // A neighbour counts when it is within both limits. The single & evaluates both
        // comparisons and so needs no branch.
        const auto alike = [&](Distance by) { return (by.light <= light) & (by.chroma <= chroma); };
        // Four neighbours are counted for each version, so the lead runs from -4 to 4, and a
        // positive one speaks for the rows.
        lead[i] = static_cast<int16_t>(alike(left) + alike(right) + alike(Between(*rows[1], i, *rows[0], i)) +
                                       alike(Between(*rows[1], i, *rows[2], i)) - alike(up) - alike(down) -
                                       alike(Between(*columns[1], i, *columns[1], i - 1)) -
                                       alike(Between(*columns[1], i, *columns[1], i + 1)));
    }
}

struct Version {
    const uint16_t *green, *own, *other;
};

// A draw takes the mean of both.
[[gnu::always_inline]] inline uint16_t Chosen(int16_t lead, uint16_t first, uint16_t second) {
    // Shifting the sign bit down gives all ones for a negative number. A lead of -2 sets
    // takeSecond alone, 3 sets takeFirst alone, and 0 sets neither.
    const uint16_t takeSecond = lead >> 15,
                   takeFirst = static_cast<int16_t>(-lead) >> 15; // all bits, or none
    const uint16_t differing = first ^ second;
    // Both terms are the winner, or one of each in a draw, so halving their sum gives the winner
    // or the mean: 101 and 104 in a draw give 102. The sum has to fit a uint16_t, which relies on
    // the limit put on the samples.
    return static_cast<uint16_t>((first ^ (differing & takeSecond)) + (second ^ (differing & takeFirst))) >>
           1;
}

// Gives the row's own colour and the other one, less green.
VECTOR_CODE void Choose(std::array<const int16_t*, 3> leads, Version rows, Version columns, int32_t count,
                        int16_t* __restrict own, int16_t* __restrict other) {
    const int16_t *up = leads[0], *here = leads[1], *down = leads[2];
    for (ptrdiff_t i = 0; i < count; ++i) {
        // The leads of the pixel and its eight neighbours vote together, so a single odd lead
        // doesn't change the direction.
        const auto lead = static_cast<int16_t>(up[i - 1] + up[i] + up[i + 1] + here[i - 1] + here[i] +
                                               here[i + 1] + down[i - 1] + down[i] + down[i + 1]);
        const uint16_t green = Chosen(lead, rows.green[i], columns.green[i]);
        // All three colours are taken by the same lead, so the difference belongs to the green it
        // is measured from.
        own[i] = static_cast<int16_t>(Chosen(lead, rows.own[i], columns.own[i]) - green);
        other[i] = static_cast<int16_t>(Chosen(lead, rows.other[i], columns.other[i]) - green);
    }
}

// The result must not overlap the rows read, as the neighbours of the next pixel are still needed
// unsmoothed.
VECTOR_CODE void TakeMedians(const int16_t* up, const int16_t* here, const int16_t* down, int32_t count,
                             int16_t* __restrict medians) {
    for (ptrdiff_t i = 0; i < count; ++i)
        medians[i] = homogeneity::Median(up + i, here + i, down + i);
}

VECTOR_CODE void AddSamples(std::array<const int16_t*, 3> samples, const int16_t* ownOverGreen,
                            const int16_t* otherOverGreen, const uint16_t* isGreen, int32_t count,
                            uint16_t* __restrict near, uint16_t* __restrict other) {
    const int16_t *up = samples[0], *here = samples[1], *down = samples[2];
    for (ptrdiff_t i = 0; i < count; ++i) {
        // isGreen serves as a factor here and must be exactly 1 or 0. At a green place own is the
        // whole difference and GreenUnder gets 0; elsewhere own is 0 and GreenUnder gets the
        // difference.
        const auto own = static_cast<int16_t>(ownOverGreen[i] * isGreen[i]);
        const int32_t green =
            homogeneity::GreenUnder(up[i], here + i, down[i], static_cast<int16_t>(ownOverGreen[i] - own));
        // near is the missing colour that the filters beside this one in the row see: the row's
        // own colour at a green place, green at the others. Green 500 with a difference of -40
        // gives 460, and sums below 0 become 0.
        near[i] = static_cast<uint16_t>(std::min(std::max(green + own, 0), kMaxSample));
        other[i] = static_cast<uint16_t>(std::min(std::max(green + otherOverGreen[i], 0), kMaxSample));
    }
}

// Holds the rows in use of one block, with one method for each pass. A method handles a single row
// and relies on the pass before it having done that row and the ones next to it;
// InterpolateByHomogeneity keeps that order.
class BlockInterpolation {
public:
    BlockInterpolation(const Mosaic& mosaic, Rect block)
        : strip_(mosaic, block.left - kRim, block.Width() + 2 * kRim), count_(strip_.PaddedWidth()) {}

    // Rows run from kRim above the block to nearly kRim below it, so y may be negative or beyond
    // the last row of the picture.
    void Read(int32_t y) {
        strip_.Read(y, samples_[y].data());
        LimitRow(samples_[y].data(), count_);
    }

    void MakeGreen(int32_t y) {
        const uint16_t* row = samples_[y].data();
        // Direction 0 runs along the row and 1 along the column. Compare and Vote rely on these
        // numbers. The second line needs the samples two rows above and below.
        const Line lines[kDirections] = {
            {row - 2, row - 1, row + 1, row + 2},
            {samples_[y - 2].data(), samples_[y - 1].data(), samples_[y + 1].data(), samples_[y + 2].data()}};
        for (int32_t direction = 0; direction < kDirections; ++direction)
            InterpolateGreen(row, lines[direction], strip_.IsGreen(y), count_, greens_[direction][y]);
    }

    void MakeColors(int32_t y) {
        const bool ownIsRed = strip_.OwnColor(y) == kRedChannel;
        for (int32_t direction = 0; direction < kDirections; ++direction) {
            auto& greens = greens_[direction];
            ColorRow& row = colors_[direction][y];
            InterpolateRedAndBlue(greens[y - 1], greens[y], greens[y + 1], strip_.IsGreen(y), count_, row);
            // ConvertToLab wants blue, green and red in that order, so own and other change places
            // with the row's colour.
            ConvertToLab((ownIsRed ? row.other : row.own).data(), greens[y].green.data(),
                         (ownIsRed ? row.own : row.other).data(), Sdk().labCubeRootTable.data(), count_, row);
        }
    }

    void Compare(int32_t y) {
        const auto around = [y](auto& rows) { return ColorRows{&rows[y - 1], &rows[y], &rows[y + 1]}; };
        CompareAlike(around(colors_[0]), around(colors_[1]), count_, leads_[y].data());
    }

    void Vote(int32_t y) {
        const auto version = [&](int32_t direction) {
            const ColorRow& row = colors_[direction][y];
            return Version{greens_[direction][y].green.data(), row.own.data(), row.other.data()};
        };
        // The differences are stored by colour, not as own and other, because the medians join
        // three rows and the row's own colour changes from one to the next.
        const auto [own, other] = OwnAndOther(differences_[0][y], y);
        Choose({leads_[y - 1].data(), leads_[y].data(), leads_[y + 1].data()}, version(0), version(1), count_,
               own, other);
    }

    // Each round reads one ring and writes the next, so the rows it takes from its neighbours are
    // still those of the round before.
    void Smooth(int32_t y, int32_t round) {
        auto& from = differences_[round];
        for (const auto color : {&DifferenceRow::blue, &DifferenceRow::red})
            TakeMedians((from[y - 1].*color).data(), (from[y].*color).data(), (from[y + 1].*color).data(),
                        count_, (differences_[round + 1][y].*color).data());
    }

    void Write(int32_t y) {
        // Takes the differences of the last median round and the samples as they were read,
        // limited but otherwise unchanged.
        const auto [own, other] = OwnAndOther(differences_[kMedianRounds][y], y);
        const auto row = [&](int32_t at) { return reinterpret_cast<const int16_t*>(samples_[at].data()); };
        AddSamples({row(y - 1), row(y), row(y + 1)}, own, other, strip_.IsGreen(y), count_, near_.data(),
                   other_.data());
        // kRim is where the block itself starts within the strip.
        strip_.Write(y, kRim, near_.data(), other_.data());
    }

private:
    using DifferenceRow = homogeneity::Differences<Signed>;

    // Vote writes through these pointers and Write reads through them, so both must get the same
    // assignment for a row.
    std::pair<int16_t*, int16_t*> OwnAndOther(DifferenceRow& row, int32_t y) const {
        if (strip_.OwnColor(y) == kRedChannel)
            return {row.red.data(), row.blue.data()};
        return {row.blue.data(), row.red.data()};
    }

    MosaicStrip strip_;
    int32_t count_;
    // Write still needs the row above its own when Read has gone kRim rows ahead: kRim + 2 rows,
    // rounded up to a power of two.
    RowRing<Samples, std::bit_ceil(kRim + 2u)> samples_;
    // All four are in use: Vote takes the green of a row while MakeGreen is three rows ahead. The
    // other rings of 4 need three rows at a time. A pass that looks further ahead needs larger
    // rings.
    RowRing<GreenRow, 4> greens_[kDirections];
    RowRing<ColorRow, 4> colors_[kDirections];
    RowRing<Signed, 4> leads_;
    RowRing<DifferenceRow, 4> differences_[kMedianRounds + 1];
    Samples near_, other_;
};

} // namespace

// The rings belong to this call, so calls for different blocks share no working memory.
void InterpolateByHomogeneity(const Mosaic& mosaic, Rect block) {
    BlockInterpolation passes(mosaic, block);
    // Starts early enough to fill the rings with the rows above the block before its first row is
    // written.
    for (int32_t y = block.top - 2 * kRim; y < block.bottom; ++y) {
        // MakeGreen works kMedianRounds + 3 rows ahead and looks two rows further, so kRim must be
        // at least kMedianRounds + 5. Within one turn the passes have to stay in this order, as
        // each takes the row that the one before has just made.
        passes.Read(y + kRim);
        // A pass that runs some rows ahead also begins that many rows above the block, because the
        // passes after it look up as well as down. With the block's top at 100, a pass 3 ahead
        // first runs at y = 94, for row 97.
        const auto isDue = [&](int32_t ahead) { return y + ahead >= block.top - ahead; };
        if (isDue(kMedianRounds + 3))
            passes.MakeGreen(y + kMedianRounds + 3);
        if (isDue(kMedianRounds + 2))
            passes.MakeColors(y + kMedianRounds + 2);
        if (isDue(kMedianRounds + 1))
            passes.Compare(y + kMedianRounds + 1);
        if (isDue(kMedianRounds))
            passes.Vote(y + kMedianRounds);
        // Earlier rounds run further ahead: the last one works on row y itself and the one before
        // it on y + 1, which is the row below that the last one needs.
        for (int32_t round = 0; round < kMedianRounds; ++round)
            if (const int32_t ahead = kMedianRounds - 1 - round; isDue(ahead))
                passes.Smooth(y + ahead, round);
        if (isDue(0))
            passes.Write(y);
    }
}

} // namespace raw
