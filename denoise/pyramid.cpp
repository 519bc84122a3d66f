// A Laplacian pyramid: a level is halved by a binomial filter; its detail is what bilinear doubling of the
// coarser level can't give back. Taking apart and rebuilding use the same arithmetic at the same positions,
// so that samples come back exactly where their detail was left alone.
#include "denoise/pyramid.h"

#include "platform/vector_code.h"

#include <limits>

namespace denoise {

namespace {

#define ALWAYS_INLINE __attribute__((always_inline)) inline

// Coarse samples are made in runs that keep their sums in the nearest cache.
constexpr int kRun = 256;

template <class Sample>
ALWAYS_INLINE void ReduceRun(const Sample* above, const Sample* row, const Sample* below, int width,
                             int column, Sample* __restrict out, int count) {
    using Sum = std::conditional_t<sizeof(Sample) == 1, uint16_t, uint32_t>;
    // sums[j + 1] belongs to fine column `column + j`; beyond the buffer the samples are mirrored.
    Sum sums[2 * kRun + 2];
    const int first = column == 0 ? 0 : -1;
    const int last = std::min(2 * count, width - column);
    for (int j = first; j < last; ++j)
        sums[j + 1] = static_cast<Sum>(above[column + j] + 2 * Sum(row[column + j]) + below[column + j]);
    if (first == 0)
        sums[0] = last > 1 ? sums[2] : sums[1];
    if (last < 2 * count)
        sums[last + 1] = sums[last - 1];
    for (int i = 0; i < count; ++i)
        out[i] = static_cast<Sample>((sums[2 * i] + 2 * sums[2 * i + 1] + sums[2 * i + 2] + 8) >> 4);
}

VECTOR_CODE void ReduceRow(const uint8_t* above, const uint8_t* row, const uint8_t* below, int width,
                           int column, uint8_t* out, int count) {
    ReduceRun(above, row, below, width, column, out, count);
}
VECTOR_CODE void ReduceRow(const uint16_t* above, const uint16_t* row, const uint16_t* below, int width,
                           int column, uint16_t* out, int count) {
    ReduceRun(above, row, below, width, column, out, count);
}

template <class Sample>
void Reduce(const Plane& coarse, const Plane& fine) {
    // The coarse samples whose centre lies in the fine buffer. Windows and margins are even at fine levels.
    const int originX = fine.FirstX() / 2 - coarse.FirstX(), originY = fine.FirstY() / 2 - coarse.FirstY();
    const Rect valid = coarse.Valid();
    const int left = std::max(valid.left, originX), top = std::max(valid.top, originY);
    const int right = std::min(valid.right, originX + (fine.width + 1) / 2);
    const int bottom = std::min(valid.bottom, originY + (fine.height + 1) / 2);
    for (int y = top; y < bottom; ++y) {
        const int center = 2 * (y - originY);
        const int above = center > 0 ? center - 1 : std::min(center + 1, fine.height - 1);
        const int below = center + 1 < fine.height ? center + 1 : std::max(center - 1, 0);
        for (int x = left; x < right; x += kRun)
            ReduceRow(fine.Row<Sample>(above), fine.Row<Sample>(center), fine.Row<Sample>(below), fine.width,
                      2 * (x - originX), coarse.Row<Sample>(y) + x, std::min(kRun, right - x));
    }
    MirrorExtend(coarse);
}

// ---- Doubling

template <class Sample>
ALWAYS_INLINE Sample Saturated(int value) {
    constexpr int kLow = std::numeric_limits<Sample>::min(), kHigh = std::numeric_limits<Sample>::max();
    return static_cast<Sample>(value < kLow ? kLow : value > kHigh ? kHigh : value);
}

// Takes the doubled coarse samples off the row, or puts them back on.
template <bool kRebuild, class Sample>
ALWAYS_INLINE void Combine(Sample* row, int expanded) {
    using Detail = std::make_signed_t<Sample>;
    if constexpr (kRebuild)
        *row = Saturated<Sample>(static_cast<Detail>(*row) + expanded);
    else
        *row = static_cast<Sample>(Saturated<Detail>(*row - expanded));
}

// Vertical neighbours are averaged first, then horizontal ones. Rows that lie on a coarse row come with
// upper == lower. `column` is even, and so counts[0] samples lie on coarse ones.
template <bool kRebuild, int kRounding, class Sample>
ALWAYS_INLINE void CombineVerticalFirst(Sample* __restrict row, const Sample* __restrict upper,
                                        const Sample* __restrict lower, int count) {
    for (int k = 0; k < count / 2; ++k) {
        const int here = (upper[k] + lower[k] + kRounding) >> 1;
        const int next = (upper[k + 1] + lower[k + 1] + kRounding) >> 1;
        Combine<kRebuild>(row + 2 * k, here);
        Combine<kRebuild>(row + 2 * k + 1, (here + next + kRounding) >> 1);
    }
    if (count & 1)
        Combine<kRebuild>(row + count - 1, (upper[count / 2] + lower[count / 2] + kRounding) >> 1);
}

// Horizontal neighbours are averaged first, always rounding up.
template <bool kRebuild>
ALWAYS_INLINE void CombineHorizontalFirst(uint8_t* __restrict row, const uint8_t* __restrict upper,
                                          const uint8_t* __restrict lower, int count) {
    for (int k = 0; k < count / 2; ++k) {
        Combine<kRebuild>(row + 2 * k, (upper[k] + lower[k] + 1) >> 1);
        const int top = (upper[k] + upper[k + 1] + 1) >> 1, bottom = (lower[k] + lower[k + 1] + 1) >> 1;
        Combine<kRebuild>(row + 2 * k + 1, (top + bottom + 1) >> 1);
    }
    if (count & 1)
        Combine<kRebuild>(row + count - 1, (upper[count / 2] + lower[count / 2] + 1) >> 1);
}

VECTOR_CODE void CombineWide(bool rebuild, uint16_t* row, const uint16_t* upper, const uint16_t* lower,
                             int count) {
    if (rebuild)
        CombineVerticalFirst<true, 1>(row, upper, lower, count);
    else
        CombineVerticalFirst<false, 1>(row, upper, lower, count);
}

// The first `vectorCount` samples and the others are rounded in different ways.
VECTOR_CODE void CombineBytes(bool rebuild, uint8_t* row, const uint8_t* upper, const uint8_t* lower,
                              int vectorCount, int count) {
    const int half = vectorCount / 2;
    if (rebuild) {
        CombineHorizontalFirst<true>(row, upper, lower, vectorCount);
        CombineVerticalFirst<true, 0>(row + vectorCount, upper + half, lower + half, count - vectorCount);
    } else {
        CombineHorizontalFirst<false>(row, upper, lower, vectorCount);
        CombineVerticalFirst<false, 0>(row + vectorCount, upper + half, lower + half, count - vectorCount);
    }
}

template <class Sample>
void CombineLevel(const Plane& detail, const Plane& coarse, bool rebuild) {
    // The region in fine samples counted from the coarse buffer's first one.
    const int offsetX = detail.FirstX() - 2 * coarse.FirstX(),
              offsetY = detail.FirstY() - 2 * coarse.FirstY();
    const Rect valid = detail.Valid();
    const int x0 = std::max(0, valid.left + offsetX), y0 = std::max(0, valid.top + offsetY);
    const int x1 = std::min(2 * coarse.width, valid.right + offsetX);
    const int y1 = std::min(2 * coarse.height, valid.bottom + offsetY);
    // The last column and row would need a coarse neighbour that isn't there: the column keeps its samples,
    // the row repeats the one above.
    const int count = (x1 == 2 * coarse.width ? x1 - 1 : x1) - x0;
    const int lastRow = y1 == 2 * coarse.height ? y1 - 1 : y1;
    if (count < 1)
        return;
    const int vectorTop = (y0 + 1) & ~1;
    const int vectorBottom = (y1 & ~1) - ((y1 & ~1) == 2 * coarse.height ? 2 : 0);
    const int vectorCount = std::min((x1 - x0) & ~15, count);
    for (int y = y0; y < lastRow; ++y) {
        Sample* row = detail.Row<Sample>(y - offsetY) + x0 - offsetX;
        const Sample* upper = coarse.Row<Sample>(y / 2) + x0 / 2;
        const Sample* lower = coarse.Row<Sample>(y / 2 + (y & 1)) + x0 / 2;
        if constexpr (sizeof(Sample) == 2)
            CombineWide(rebuild, row, upper, lower, count);
        else
            CombineBytes(rebuild, row, upper, lower, y >= vectorTop && y < vectorBottom ? vectorCount : 0,
                         count);
    }
    if (lastRow < y1 && lastRow > y0) {
        const Sample* above = detail.Row<Sample>(lastRow - 1 - offsetY);
        std::copy(above + x0 - offsetX, above + x1 - offsetX,
                  detail.Row<Sample>(lastRow - offsetY) + x0 - offsetX);
    }
}

void CombineLevel(ChannelPyramid& channel, int level, bool rebuild) {
    const Plane& detail = channel.detail[level];
    const Plane& coarse = channel.lowPass[level + 1];
    if (coarse.type == SampleType::kU8)
        CombineLevel<uint8_t>(detail, coarse, rebuild);
    else
        CombineLevel<uint16_t>(detail, coarse, rebuild);
    MirrorExtend(detail);
}

} // namespace

void Decompose(ChannelPyramid& channel) {
    for (int i = 0; i + 1 < channel.levels; ++i) {
        if (channel.lowPass[i].type == SampleType::kU8)
            Reduce<uint8_t>(channel.lowPass[i + 1], channel.lowPass[i]);
        else
            Reduce<uint16_t>(channel.lowPass[i + 1], channel.lowPass[i]);
        CombineLevel(channel, i, false);
    }
}

void ReconstructLevel(ChannelPyramid& channel, int level) {
    CombineLevel(channel, level, true);
}

} // namespace denoise
