// A Laplacian pyramid: a level is halved by a binomial filter; its detail is what bilinear doubling of the
// coarser level can't give back. Taking apart and rebuilding use the same arithmetic at the same positions,
// so that samples come back exactly where their detail was left alone.
#include "denoise/image/pyramid.h"

#include "platform/vector_code.h"

#include <limits>

#if defined(__SSE2__)
#include <emmintrin.h>
#endif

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
ALWAYS_INLINE Sample Average(Sample a, Sample b) {
    return static_cast<Sample>((a + b + 1) >> 1);
}

// The functions below write `count` samples between the coarse rows `upper` and `lower`, which are the same
// where the fine row lies on a coarse one. The first sample lies on a coarse column. Wide samples average
// vertical neighbours first, always rounding up.
template <class Sample>
ALWAYS_INLINE void ExpandWide(const Sample* __restrict upper, const Sample* __restrict lower,
                              Sample* __restrict out, int count) {
    Sample column[kRun + 1];
    for (int k = 0; k <= count / 2; ++k)
        column[k] = Average(upper[k], lower[k]);
    for (int k = 0; k < count / 2; ++k) {
        out[2 * k] = column[k];
        out[2 * k + 1] = Average(column[k], column[k + 1]);
    }
    if (count & 1)
        out[count - 1] = column[count / 2];
}

// Bytes average horizontal neighbours first.
ALWAYS_INLINE void ExpandBytes(const uint8_t* __restrict upper, const uint8_t* __restrict lower,
                               uint8_t* __restrict out, int count) {
    for (int k = 0; k < count / 2; ++k) {
        out[2 * k] = Average(upper[k], lower[k]);
        out[2 * k + 1] = Average(Average(upper[k], upper[k + 1]), Average(lower[k], lower[k + 1]));
    }
    if (count & 1)
        out[count - 1] = Average(upper[count / 2], lower[count / 2]);
}

// Bytes at the ends of rows and in the first and last row are rounded down.
ALWAYS_INLINE void ExpandLastBytes(const uint8_t* upper, const uint8_t* lower, uint8_t* out, int count) {
    for (int x = 0; x < count; ++x) {
        const int here = (upper[x / 2] + lower[x / 2]) >> 1;
        const int next = x & 1 ? (upper[x / 2 + 1] + lower[x / 2 + 1]) >> 1 : here;
        out[x] = static_cast<uint8_t>((here + next) >> 1);
    }
}

// Takes the doubled coarse samples off the row, or puts them back on. Detail is signed and saturates.
template <class Sample>
ALWAYS_INLINE void Combine(bool rebuild, Sample* __restrict row, const Sample* __restrict expanded,
                           int count) {
    using Detail = std::make_signed_t<Sample>;
    constexpr int kLow = std::numeric_limits<Detail>::min(), kHigh = std::numeric_limits<Detail>::max();
    int x = 0;
#if defined(__SSE2__)
    // Moved down by half the range, samples saturate as detail does.
    const __m128i middle = sizeof(Sample) == 1 ? _mm_set1_epi8(kLow) : _mm_set1_epi16(kLow);
    for (constexpr int kStep = 16 / sizeof(Sample); x + kStep <= count; x += kStep) {
        auto* place = reinterpret_cast<__m128i*>(row + x);
        const __m128i samples = _mm_loadu_si128(place);
        const __m128i coarse =
            _mm_xor_si128(_mm_loadu_si128(reinterpret_cast<const __m128i*>(expanded + x)), middle);
        __m128i result;
        if (rebuild)
            result = _mm_xor_si128(sizeof(Sample) == 1 ? _mm_adds_epi8(samples, coarse)
                                                       : _mm_adds_epi16(samples, coarse),
                                   middle);
        else
            result = sizeof(Sample) == 1 ? _mm_subs_epi8(_mm_xor_si128(samples, middle), coarse)
                                         : _mm_subs_epi16(_mm_xor_si128(samples, middle), coarse);
        _mm_storeu_si128(place, result);
    }
#endif
    for (; x < count; ++x) {
        const int value = rebuild ? static_cast<Detail>(row[x]) + expanded[x] + kLow : row[x] - expanded[x];
        row[x] = static_cast<Sample>(std::clamp(value, kLow, kHigh) - (rebuild ? kLow : 0));
    }
}

VECTOR_CODE void CombineRow(bool rebuild, uint16_t* row, const uint16_t* upper, const uint16_t* lower, int,
                            int count) {
    uint16_t expanded[2 * kRun];
    for (int x = 0; x < count; x += 2 * kRun) {
        const int run = std::min(2 * kRun, count - x);
        ExpandWide(upper + x / 2, lower + x / 2, expanded, run);
        Combine(rebuild, row + x, expanded, run);
    }
}

VECTOR_CODE void CombineRow(bool rebuild, uint8_t* row, const uint8_t* upper, const uint8_t* lower,
                            int roundedUp, int count) {
    uint8_t expanded[2 * kRun];
    for (int x = 0; x < count; x += 2 * kRun) {
        const int run = std::min(2 * kRun, count - x);
        const int up = std::clamp(roundedUp - x, 0, run);
        ExpandBytes(upper + x / 2, lower + x / 2, expanded, up);
        ExpandLastBytes(upper + (x + up) / 2, lower + (x + up) / 2, expanded + up, run - up);
        Combine(rebuild, row + x, expanded, run);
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
    const int roundedTop = (y0 + 1) & ~1;
    const int roundedBottom = (y1 & ~1) - ((y1 & ~1) == 2 * coarse.height ? 2 : 0);
    const int roundedUp = std::min((x1 - x0) & ~15, count);
    for (int y = y0; y < lastRow; ++y) {
        Sample* row = detail.Row<Sample>(y - offsetY) + x0 - offsetX;
        const Sample* upper = coarse.Row<Sample>(y / 2) + x0 / 2;
        const Sample* lower = coarse.Row<Sample>(y / 2 + (y & 1)) + x0 / 2;
        CombineRow(rebuild, row, upper, lower, y >= roundedTop && y < roundedBottom ? roundedUp : 0, count);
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
