#include "denoise/noise/plain_areas.h"

#include <cmath>
#include <cstring>

namespace denoise {

namespace {

// How far the luminance of a block spreads, in 256 levels.
constexpr int kEven = 8, kNoisy = 33;

// The luminance of a row from a place on.
class Luminance {
public:
    Luminance(const ImageView& image, int left, int y)
        : layout_(image.format->Channel(0)), isWide_(image.format->type == SampleType::kU16), left_(left),
          row_(image.At(layout_.plane, 0, y)) {}

    int operator[](int x) const {
        const intptr_t index = layout_.Index(left_ + x);
        return isWide_ ? reinterpret_cast<const uint16_t*>(row_)[index] >> 6 : row_[index];
    }

private:
    ChannelLayout layout_;
    bool isWide_;
    int left_;
    const uint8_t* row_;
};

} // namespace

PlainAreas::PlainAreas(const ImageView& image)
    : columns_(image.width / kBlock), rows_(image.height / kBlock) {
    std::vector<int> spreads;
    for (int row = 0; row < rows_; ++row)
        for (int column = 0; column < columns_; ++column)
            spreads.push_back(SpreadOf(image, column, row));
    Mark([&](int column, int row) { return spreads[size_t(row) * columns_ + column] <= kEven; });
    if (!IsEmpty() && IsRestNoise(image, spreads))
        return;
    Mark([&](int column, int row) {
        return HasColorOf(image, column, row, 0, 0) || HasColorOf(image, column, row, columns_ - 1, 0) ||
               HasColorOf(image, column, row, 0, rows_ - 1) ||
               HasColorOf(image, column, row, columns_ - 1, rows_ - 1);
    });
}

template <class IsPlain>
void PlainAreas::Mark(IsPlain isPlain) {
    // A few pixels do no harm, and what fills the picture is all that there is to measure.
    constexpr size_t kLeastPart = 256, kLeastRest = 16;
    distances_.clear();
    size_t plain = 0;
    for (int row = 0; row < rows_; ++row) {
        for (int column = 0; column < columns_; ++column) {
            distances_.push_back(isPlain(column, row) ? 0 : 255);
            plain += distances_.back() == 0;
        }
    }
    const size_t all = distances_.size();
    if (plain <= all / kLeastPart || plain == all || all - plain < all / kLeastRest)
        distances_.clear();
    else
        MeasureDistances();
}

// Up to kNoisy. Where clipping may hide noise, a block is even or noisy.
int PlainAreas::SpreadOf(const ImageView& image, int column, int row) {
    constexpr int kDarkest = 32, kBrightest = 223;
    int low = 255, high = 0;
    for (int y = 0; y < kBlock && high - low < kNoisy; ++y) {
        const Luminance luminance(image, column * kBlock, row * kBlock + y);
        for (int x = 0; x < kBlock; ++x) {
            low = std::min(low, luminance[x]);
            high = std::max(high, luminance[x]);
        }
    }
    const int middle = (low + high) / 2, spread = std::min(high - low, kNoisy);
    return spread > kEven && (middle < kDarkest || middle > kBrightest) ? kNoisy : spread;
}

// Whether strong noise covers all that isn't even. Then next to no place is smoother, and neighbours differ
// about as much as what lies two apart. In a photograph of rocks below a plain sky they differ by less.
bool PlainAreas::IsRestNoise(const ImageView& image, const std::vector<int>& spreads) const {
    constexpr size_t kFewSmooth = 512;
    constexpr double kLeastRatio = 0.7;
    size_t rest = 0, smooth = 0;
    int64_t next = 0, twoApart = 0;
    for (int row = 0; row < rows_; ++row) {
        for (int column = 0; column < columns_; ++column) {
            const size_t block = size_t(row) * columns_ + column;
            if (distances_[block] <= 1)
                continue;
            ++rest;
            smooth += spreads[block] < kNoisy;
            const Luminance luminance(image, column * kBlock, row * kBlock);
            for (int x = 2; x < kBlock; ++x) {
                next += std::pow(luminance[x] - luminance[x - 1], 2);
                twoApart += std::pow(luminance[x] - luminance[x - 2], 2);
            }
        }
    }
    return smooth <= rest / kFewSmooth && next > kLeastRatio * twoApart;
}

// Whether all of a block is like the first samples of a corner.
bool PlainAreas::HasColorOf(const ImageView& image, int column, int row, int cornerColumn, int cornerRow) {
    const Format& format = *image.format;
    const int step = format.layout == Layout::kGroups ? kBlock : format.ColumnsPerChroma();
    for (int i = 0; i < format.PlaneCount(); ++i) {
        const size_t bytes = size_t(format.SamplesPerRow(i, step)) * BytesPerSample(format.type);
        const uint8_t* corner = image.At(i, cornerColumn * kBlock, cornerRow * kBlock);
        for (int y = 0; y < kBlock; y += i == 0 ? 1 : format.RowsPerChroma())
            for (int x = 0; x < kBlock; x += step)
                if (memcmp(image.At(i, column * kBlock + x, row * kBlock + y), corner, bytes) != 0)
                    return false;
    }
    return true;
}

// Once from the first block to the last and once back, each from the neighbours that were seen before.
void PlainAreas::MeasureDistances() {
    const auto follow = [&](int column, int row, int direction) {
        uint8_t& distance = distances_[size_t(row) * columns_ + column];
        const auto take = [&](int u, int v) {
            if (u >= 0 && u < columns_ && v >= 0 && v < rows_)
                distance = std::min<int>(distance, distances_[size_t(v) * columns_ + u] + 1);
        };
        take(column - direction, row);
        for (int across = -1; across <= 1; ++across)
            take(column + across, row - direction);
    };
    for (int row = 0; row < rows_; ++row)
        for (int column = 0; column < columns_; ++column)
            follow(column, row, 1);
    for (int row = rows_; row-- > 0;)
        for (int column = columns_; column-- > 0;)
            follow(column, row, -1);
}

} // namespace denoise
