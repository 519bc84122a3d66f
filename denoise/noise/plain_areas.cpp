#include "denoise/noise/plain_areas.h"

#include <cstring>

namespace denoise {

PlainAreas::PlainAreas(const ImageView& image)
    : columns_(image.width / kBlock), rows_(image.height / kBlock) {
    // A few pixels do no harm, and what fills the picture is all that there is to measure.
    constexpr size_t kLeastPart = 256, kLeastRest = 16;
    size_t plain = 0;
    for (int row = 0; row < rows_; ++row) {
        for (int column = 0; column < columns_; ++column) {
            const bool isPlain = HasColorOf(image, column, row, 0, 0) ||
                                 HasColorOf(image, column, row, columns_ - 1, 0) ||
                                 HasColorOf(image, column, row, 0, rows_ - 1) ||
                                 HasColorOf(image, column, row, columns_ - 1, rows_ - 1);
            distances_.push_back(isPlain ? 0 : 255);
            plain += isPlain;
        }
    }
    const size_t all = distances_.size();
    if (plain <= all / kLeastPart || all - plain < all / kLeastRest)
        distances_.clear();
    else
        MeasureDistances();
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
