/*
 * Works out which source samples each target column and row needs and with what weights, then
 * makes the target row by row. The column samples are computed once per call and used again for
 * every row, while source rows are fetched through a callback. The linear and nearest kernels
 * share fixed-point positions; the area kernel weighs rows into a 16-bit buffer first and the
 * columns of that buffer afterwards. SourceSpanOf gives a range of source columns or rows wide
 * enough for the kernels.
 */
#include "imaging/pixels/resampling_kernels.h"
#include "platform/vector_code.h"

#include <algorithm>
#include <cmath>
#include <vector>

namespace {

constexpr int32_t kOne = 32768; // of a linear position

// ---- Linear positions, summed up from a step that was cut to 1/32768 of a pixel

struct LinearSample {
    int32_t index, next;
    uint32_t fraction; // of the next sample
};

// Cut down, not rounded: 100 samples to 50 give 99 * 32768 / 49 = 66204. The product needs 64 bits
// from 65536 source steps on.
int64_t StepOf(const ResizedAxis& axis) {
    return int64_t{axis.SourceSteps()} * kOne / axis.Steps();
}

// From 3 samples to 5 the step is 16384, so position 3 lies at 49152: index 1, next 2, fraction
// 16384. At the last sample index and next are the same, so nothing is read past the end. Negative
// positions count as 0.
LinearSample LinearAt(const ResizedAxis& axis, int32_t position) {
    const int64_t at = std::max<int64_t>(position, 0) * StepOf(axis);
    const int32_t last = axis.source - 1, index = static_cast<int32_t>(std::min<int64_t>(at / kOne, last));
    return {index, std::min(index + 1, last), static_cast<uint32_t>(at % kOne)};
}

std::vector<LinearSample> LinearSamples(const ResizedAxis& axis, int32_t first, int32_t end,
                                        int32_t firstColumn, int32_t pixelSize) {
    std::vector<LinearSample> samples;
    samples.reserve(end - first);
    for (int32_t i = first; i < end; ++i) {
        LinearSample sample = LinearAt(axis, i);
        // From here on index and next are byte offsets into a row that begins at firstColumn.
        sample.index = (sample.index - firstColumn) * pixelSize;
        sample.next = (sample.next - firstColumn) * pixelSize;
        samples.push_back(sample);
    }
    return samples;
}

// The weights add up to 32767, not 32768; the rounding term makes up for it, so two equal bytes
// give the same byte again: 255 * 32767 + 16384, shifted, is 255.
inline uint32_t Between(uint32_t a, uint32_t b, uint32_t fraction) {
    return (a * (kOne - 1 - fraction) + b * fraction + kOne / 2) >> 15;
}

template <int32_t kPixelSize>
VECTOR_CODE void LinearRow(const uint8_t* above, const uint8_t* below, uint32_t fraction,
                           const std::vector<LinearSample>& columns, uint8_t* to) {
    for (const LinearSample& column : columns)
        for (int32_t channel = 0; channel < kPixelSize; ++channel) {
            const int32_t left = column.index + channel, right = column.next + channel;
            // Mixes along the row first, above and below, and then between the two results.
            const uint32_t top = Between(above[left], above[right], column.fraction);
            const uint32_t bottom = Between(below[left], below[right], column.fraction);
            *to++ = static_cast<uint8_t>(Between(top, bottom, fraction));
        }
}

// Calls work.operator()<bytes of a pixel>().
template <class Work>
void WithPixelSize(int32_t pixelSize, Work work) {
    // The size becomes a template argument, so the channel loops have a fixed length. Any other
    // size calls nothing and leaves the row unwritten.
    switch (pixelSize) {
    case 1:
        return work.template operator()<1>();
    case 2:
        return work.template operator()<2>();
    case 3:
        return work.template operator()<3>();
    case 4:
        return work.template operator()<4>();
    case 6:
        return work.template operator()<6>();
    }
}

// ---- Means of areas. Rows and columns are weighted one after the other; between them values have 8 more
// bits.

struct AreaSample {
    // `first` may lie past the last sample; those who use it have to clamp it.
    int32_t first, count;
    uint32_t weight; // of the first sample when there are two to weigh, else 65536 / count
};

struct AreaSamples {
    bool isMean;
    std::vector<AreaSample> samples;
};

// `origin` is subtracted from each first sample, so that it counts from the start of the caller's
// buffer.
AreaSamples AreaSamplesOf(const ResizedAxis& axis, int32_t first, int32_t end, int32_t origin) {
    const double ratio = axis.Ratio();
    AreaSamples result{ratio > 2, {}};
    result.samples.reserve(end - first);
    for (int32_t i = first; i < end; ++i) {
        if (result.isMean) {
            // Each area ends where the next begins. With a ratio of 2.5, pixel 1 takes samples 2
            // to 4: count 3, weight 21845. The ratio is above 2 here, so the count is at least 2
            // and the division never meets a zero.
            const auto from = static_cast<int32_t>(std::floor(i * ratio));
            const auto to = static_cast<int32_t>(std::floor((i + 1.0) * ratio));
            result.samples.push_back({from - origin, to - from, 65536u / (to - from)});
            continue;
        }
        // Pixel centres are laid over each other. With a ratio of 1.5, pixel 1 lies at 1.75: first
        // sample 1 with weight 64, and 192 left for sample 2.
        const double position = ratio * (i + 0.5) - 0.5;
        const double index = std::floor(position);
        // Left of the first centre there is nothing to mix with, so sample 0 gets the whole
        // weight.
        if (position < 0)
            result.samples.push_back({-origin, 2, 256});
        else
            result.samples.push_back({static_cast<int32_t>(index) - origin, 2,
                                      static_cast<uint32_t>(std::lround((index + 1 - position) * 256))});
    }
    return result;
}

VECTOR_CODE void AddRow(uint32_t* sums, const uint8_t* row, size_t size) {
    for (size_t i = 0; i < size; ++i)
        sums[i] += row[i];
}

// The sum is at most 255 * count and the weight at most 65536 / count, so the product fits into 32
// bits.
VECTOR_CODE void FinishMean(const uint32_t* sums, uint32_t weight, uint16_t* to, size_t size) {
    for (size_t i = 0; i < size; ++i)
        to[i] = static_cast<uint16_t>(sums[i] * weight >> 8);
}

// `weight` belongs to row a, in 1/256. For a = 100, b = 20 and weight 64 the result is 5120 + 80 *
// 64 = 10240, which is 40 with 8 more bits.
VECTOR_CODE void WeighRows(const uint8_t* a, const uint8_t* b, int32_t weight, uint16_t* to, size_t size) {
    for (size_t i = 0; i < size; ++i)
        to[i] = static_cast<uint16_t>(b[i] * 256 + (a[i] - b[i]) * weight);
}

template <int32_t kPixelSize>
VECTOR_CODE void AreaRow(const uint16_t* from, int32_t lastColumn, const AreaSamples& columns, uint8_t* to) {
    for (const AreaSample& column : columns.samples) {
        const int32_t first = std::min(column.first, lastColumn) * kPixelSize;
        if (!columns.isMean) {
            const int32_t next = std::min(column.first + 1, lastColumn) * kPixelSize;
            for (int32_t channel = 0; channel < kPixelSize; ++channel) {
                // Signed, because a - b may be negative. The shift by 16 takes off the 8 bits of
                // the rows and the 8 of the columns.
                const int32_t a = from[first + channel], b = from[next + channel];
                *to++ = static_cast<uint8_t>(((a - b) * static_cast<int32_t>(column.weight) + b * 256) >> 16);
            }
            continue;
        }
        uint32_t sums[kPixelSize] = {};
        // How many columns of the area the row really has; 0 when the area begins past its end.
        const int32_t inside = std::clamp(lastColumn + 1 - column.first, 0, column.count);
        const uint16_t* sample = from + ptrdiff_t{column.first} * kPixelSize;
        for (int32_t i = 0; i < inside; ++i, sample += kPixelSize)
            for (int32_t channel = 0; channel < kPixelSize; ++channel)
                sums[channel] += sample[channel];
        for (int32_t channel = 0; channel < kPixelSize; ++channel) {
            // Missing columns count as copies of the last one, so that the weight still fits the
            // count: with last column 9, an area of 3 from column 9 adds it once above and twice
            // here.
            sums[channel] += from[lastColumn * kPixelSize + channel] * uint32_t(column.count - inside);
            *to++ = static_cast<uint8_t>(sums[channel] * column.weight >> 24);
        }
    }
}

} // namespace

// Leaves a margin on both sides. From 100 samples to 50, pixels 10 to 19 give the span 17 to 45,
// its end not included.
SourceSpan SourceSpanOf(const ResizedAxis& axis, int32_t first, int32_t end) {
    const double ratio = axis.Ratio();
    const double from = std::floor((first - 1.0) * ratio) - 1, to = std::ceil((end + 1.0) * ratio) + 2;
    // Linear positions fall behind in long rows.
    const auto begin =
        static_cast<int32_t>(std::clamp<double>(from, 0, std::max(LinearAt(axis, first).index, 0)));
    // The span holds at least one sample, even when the wanted range lies past the end.
    return {begin, static_cast<int32_t>(std::clamp<double>(to, begin + 1, axis.source))};
}

void ResampleLinear(const ResizedSource& source, const ResizedAxis& x, const ResizedAxis& y,
                    const ResizedTarget& target) {
    const std::vector<LinearSample> columns =
        LinearSamples(x, target.part.left, target.part.right, source.firstColumn, target.pixelSize);
    uint8_t* to = target.firstRow;
    for (int32_t row = target.part.top; row < target.part.bottom; ++row, to += target.step) {
        const LinearSample sample = LinearAt(y, row);
        // The upper row must be asked for first: it stays valid during one more call, just long
        // enough for the lower one.
        const uint8_t* above = source.row(sample.index);
        const uint8_t* below = sample.next == sample.index ? above : source.row(sample.next);
        WithPixelSize(target.pixelSize, [&]<int32_t kPixelSize>() {
            LinearRow<kPixelSize>(above, below, sample.fraction, columns, to);
        });
    }
}

void ResampleNearest(const ResizedSource& source, const ResizedAxis& x, const ResizedAxis& y,
                     const ResizedTarget& target) {
    const std::vector<LinearSample> columns =
        LinearSamples(x, target.part.left, target.part.right, source.firstColumn, target.pixelSize);
    uint8_t* to = target.firstRow;
    for (int32_t row = target.part.top; row < target.part.bottom; ++row, to += target.step) {
        // The fraction is dropped, so a position of 1.75 takes sample 1.
        const uint8_t* from = source.row(LinearAt(y, row).index);
        uint8_t* pixel = to;
        for (const LinearSample& column : columns)
            pixel = std::copy_n(from + column.index, target.pixelSize, pixel);
    }
}

void ResampleByArea(const ResizedSource& source, const ResizedAxis& x, const ResizedAxis& y,
                    const ResizedTarget& target) {
    const RECT& part = target.part;
    const SourceSpan span = SourceSpanOf(x, part.left, part.right);
    const AreaSamples columns = AreaSamplesOf(x, part.left, part.right, span.first);
    // Rows are asked for by their number in the whole source, hence the origin 0.
    const AreaSamples rows = AreaSamplesOf(y, part.top, part.bottom, 0);
    const size_t size = size_t(span.end - span.first) * target.pixelSize;
    // Source rows begin at firstColumn, the buffers at span.first; this is the distance in bytes.
    const ptrdiff_t skip = ptrdiff_t{span.first - source.firstColumn} * target.pixelSize;
    const int32_t lastRow = y.source - 1;
    std::vector<uint32_t> sums(rows.isMean ? size : 0);
    std::vector<uint16_t> weighed(size);
    uint8_t* to = target.firstRow;
    for (const AreaSample& sample : rows.samples) {
        if (rows.isMean) {
            std::fill(sums.begin(), sums.end(), 0);
            // Areas that reach below the picture repeat its last row.
            for (int32_t i = 0; i < sample.count; ++i)
                AddRow(sums.data(), source.row(std::min(sample.first + i, lastRow)) + skip, size);
            FinishMean(sums.data(), sample.weight, weighed.data(), size);
        } else {
            const int32_t index = std::min(sample.first, lastRow), next = std::min(index + 1, lastRow);
            const uint8_t* above = source.row(index) + skip;
            const uint8_t* below = next == index ? above : source.row(next) + skip;
            WeighRows(above, below, static_cast<int32_t>(sample.weight), weighed.data(), size);
        }
        WithPixelSize(target.pixelSize, [&]<int32_t kPixelSize>() {
            AreaRow<kPixelSize>(weighed.data(), span.end - span.first - 1, columns, to);
        });
        to += target.step;
    }
}
