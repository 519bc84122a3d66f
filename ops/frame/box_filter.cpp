// The layer is worked in upright strips, each from the top down. The row means that the windows of a row of
// blocks reach lie in a ring, and the sums of the columns run on from one row of blocks to the next, so
// nothing is computed twice for a margin.
#include "ops/frame/box_filter.h"

#include "platform/numbers.h"
#include "platform/vector_code.h"

namespace ops {
namespace {

constexpr int32_t kStripBytes = 24 << 10; // of a row; the ring of the largest box then takes 30 MB
constexpr int32_t kRowsOfJob = 8;

bool HasWideSamples(int32_t pixelSize) {
    return pixelSize % 2 == 0;
}

template <class Sample>
constexpr int32_t kKeptBits = sizeof(Sample) == 1 ? ~0 : ~63;

// The rounded mean, by a product that vector code can make. The half keeps it clear of whole numbers, by more
// than the error of the floating type.
template <class Sample>
struct Divider {
    using Real = std::conditional_t<sizeof(Sample) == 1, float, double>;

    explicit Divider(int32_t count) : rounding(count / 2 + Real(0.5)), factor(Real(1) / count) {}
    Sample operator()(int32_t sum) const {
        return static_cast<Sample>(static_cast<int32_t>(((sum & kKeptBits<Sample>)+rounding) * factor));
    }

    Real rounding, factor;
};

// ---- Along rows

template <class Sample, int32_t kSamples>
void SumRow(const Sample* from, int32_t size, int32_t* sums, int32_t width) {
    int32_t running[kSamples] = {};
    const Sample* entering = from;
    for (int32_t x = 1; x < size; ++x, entering += kSamples)
#pragma GCC unroll 3
        for (int32_t i = 0; i < kSamples; ++i)
            running[i] += entering[i];
    for (int32_t x = 0; x < width; ++x, from += kSamples, entering += kSamples, sums += kSamples)
#pragma GCC unroll 3
        for (int32_t i = 0; i < kSamples; ++i) {
            sums[i] = running[i] + entering[i];
            running[i] = sums[i] - from[i];
        }
}

template <class Sample>
VECTOR_CODE void DivideRow(const int32_t* __restrict sums, Divider<Sample> divide, Sample* __restrict to,
                           size_t count) {
    for (size_t i = 0; i < count; ++i)
        to[i] = divide(sums[i]);
}

template <class Sample>
void MeanRows(const Pixels& source, int32_t size, const Pixels& target) {
    const auto sumRow = target.pixelSize == sizeof(Sample) ? SumRow<Sample, 1> : SumRow<Sample, kChannels>;
    std::vector<int32_t> sums(target.RowSize() / sizeof(Sample));
    for (int32_t y = target.rect.top; y < target.rect.bottom; ++y) {
        sumRow(source.At<Sample>(target.rect.left - size / 2, y), size, sums.data(), target.Width());
        DivideRow(sums.data(), Divider<Sample>(size), target.Row<Sample>(y), sums.size());
    }
}

// ---- Along columns

template <class Sample>
VECTOR_CODE void AddRow(int32_t* __restrict sums, const Sample* row, size_t count) {
    for (size_t i = 0; i < count; ++i)
        sums[i] += row[i];
}

// Before and after, the sums lack the last row of a window.
template <class Sample>
VECTOR_CODE void StepDown(int32_t* __restrict sums, const Sample* first, const Sample* centre,
                          const Sample* last, Box box, Sample* __restrict to, size_t count) {
    const Divider<Sample> divide(box.size + box.centreWeight);
    for (size_t i = 0; i < count; ++i) {
        const int32_t sum = sums[i] + last[i];
        to[i] = divide(sum + (centre[i] & kKeptBits<Sample>)*box.centreWeight);
        sums[i] = sum - first[i];
    }
}

class Strip {
public:
    Strip(const LayerReader& source, Box box, const RECT& rect, int32_t blockHeight)
        : source_(source), box_(box), before_(box.size / 2), after_(box.size - 1 - before_), rect_(rect),
          ring_({rect.left, 0, rect.right, std::min(blockHeight + box.size, rect.bottom)},
                source.PixelSize()),
          sums_(ring_.RowSize()) {}

    // Makes the row means that the rows above `bottom` need.
    void Prepare(int32_t bottom) {
        const int32_t first = preparedRows_;
        preparedRows_ = std::min(bottom + after_, rect_.bottom);
        Spread(DivideUp(preparedRows_ - first, kRowsOfJob), [&](int job) {
            const int32_t top = first + job * kRowsOfJob, end = std::min(top + kRowsOfJob, preparedRows_);
            const PixelBuffer rows =
                source_.FetchPadded({rect_.left - before_, top, rect_.right + after_, end});
            for (int32_t y = top; y < end; ++y)
                BoxMeanRows(rows, box_.size, RowMeans(y));
        });
    }

    // Blocks come from the top down; those of one row may come side by side.
    template <class Sample>
    void Fill(const Pixels& block) {
        const size_t count = block.RowSize() / sizeof(Sample);
        int32_t* sums = &sums_[(block.rect.left - rect_.left) * (block.pixelSize / sizeof(Sample))];
        const auto row = [&](int32_t y) { return RowMeans(y).template At<Sample>(block.rect.left, y); };
        if (block.rect.top == 0)
            for (int32_t y = -before_; y < after_; ++y)
                AddRow(sums, row(y), count);
        for (int32_t y = block.rect.top; y < block.rect.bottom; ++y)
            StepDown(sums, row(y - before_), row(y), row(y + after_), box_, block.Row<Sample>(y), count);
    }

private:
    Pixels RowMeans(int32_t y) const {
        const int32_t slot = std::clamp(y, 0, rect_.bottom - 1) % ring_.Height();
        return ring_.Part({rect_.left, slot, rect_.right, slot + 1}).MovedBy(0, y - slot);
    }

    const LayerReader& source_;
    const Box box_;
    const int32_t before_, after_;
    const RECT rect_;
    const PixelBuffer ring_;
    std::vector<int32_t> sums_;
    int32_t preparedRows_ = 0;
};

void FilterInto(ZelLayer* target, const LayerReader& source, Box box, const Progress& progress,
                const DrawWork& finish) {
    const RECT bounds = BoundsOf(target);
    const SIZE blockSize = BlockSizeOf(target);
    const int32_t stripWidth = std::max(kStripBytes / source.PixelSize() / blockSize.cx, 1) * blockSize.cx;
    const auto fill = HasWideSamples(source.PixelSize()) ? &Strip::Fill<uint16_t> : &Strip::Fill<uint8_t>;

    for (const RECT& stripRect : CellsOf(bounds, {stripWidth, bounds.bottom})) {
        const Progress share = progress.Share(stripRect.left, stripRect.right, bounds.right);
        Strip strip(source, box, stripRect, blockSize.cy);
        for (const RECT& band : CellsOf(stripRect, {stripWidth, blockSize.cy})) {
            share.CheckCancel();
            strip.Prepare(band.bottom);
            FillCells(target, CellsOf(band, blockSize), [&](Cell& cell) {
                const Pixels block = cell.Block().View();
                (strip.*fill)(block);
                if (finish)
                    finish(block, source);
            });
            share.Report(band.bottom, bounds.bottom);
        }
    }
}

} // namespace

void BoxMeanRows(const Pixels& source, int32_t size, const Pixels& target) {
    (HasWideSamples(target.pixelSize) ? MeanRows<uint16_t> : MeanRows<uint8_t>)(source, size, target);
}

OwnedLayer BoxFilter(ZelLayer* layer, Box box, const Progress& progress, Masking masking,
                     const DrawWork& finish) {
    const LayerReader source(layer);
    const auto mask = masking == Masking::kFilter ? MaskReader(layer) : nullptr;
    OwnedLayer result = EmptyResult(layer, masking);
    FilterInto(result, source, box, mask ? progress.Share(0, 1, 2) : progress, finish);
    if (mask)
        FilterInto(MaskOf(result), *mask, box, progress.Share(1, 2, 2), finish);
    return result;
}

} // namespace ops
