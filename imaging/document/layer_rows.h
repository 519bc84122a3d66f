// Private: reads rows of a layer from the top down, a few at a time.
#pragma once

#include "imaging/document/layer.h"

class LayerRows {
public:
    // Only these columns; with `rowsAtOnce` 2 rows that nobody asks for are not read.
    LayerRows(CLayer& layer, int32_t firstColumn, int32_t endColumn, int32_t rowsAtOnce)
        : layer_(layer), firstColumn_(firstColumn), endColumn_(endColumn), rowsAtOnce_(rowsAtOnce),
          step_(ptrdiff_t{endColumn - firstColumn} * BytesPerPixel(layer.bitsPerPixel)) {}

    // The row of the call before stays valid.
    const uint8_t* Row(int32_t y) {
        if (y < first_ || y >= end_)
            Read(y);
        return rows_.data() + step_ * (y - first_);
    }

private:
    void Read(int32_t y) {
        std::swap(rows_, earlier_);
        first_ = y;
        end_ = std::min(y + rowsAtOnce_, HeightOf(layer_.rect));
        rows_.assign(static_cast<size_t>(step_) * std::max(end_ - first_, 1), 0);
        layer_.ReadPixels(rows_.data(), {firstColumn_, first_, endColumn_, end_}, step_);
    }

    CLayer& layer_;
    const int32_t firstColumn_, endColumn_, rowsAtOnce_;
    const ptrdiff_t step_;
    int32_t first_ = 0, end_ = 0;
    std::vector<uint8_t> rows_, earlier_;
};
