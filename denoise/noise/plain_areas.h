// Private: where a picture has exactly the colour of one of its corners, as captions, frames and burnt-out
// skies have; and amid strong noise, all that is nearly plain. Places in such an area and on its rim would
// pass for quiet ones of the picture.
#pragma once

#include "denoise/image/image_formats.h"

#include <algorithm>
#include <vector>

namespace denoise {

class PlainAreas {
public:
    explicit PlainAreas(const ImageView& image);

    // Most pictures have none.
    bool IsEmpty() const { return distances_.empty(); }
    // Whether one lies within so many pixels. Only when there are any.
    bool IsNear(int x, int y, int reach) const {
        const int column = std::min(x / kBlock, columns_ - 1), row = std::min(y / kBlock, rows_ - 1);
        return distances_[size_t(row) * columns_ + column] * kBlock <= reach + kBlock;
    }

private:
    static constexpr int kBlock = 8;

    static bool HasColorOf(const ImageView& image, int column, int row, int cornerColumn, int cornerRow);
    template <class IsPlain>
    void Mark(IsPlain isPlain);
    static int SpreadOf(const ImageView& image, int column, int row);
    bool IsRestNoise(const ImageView& image, const std::vector<int>& spreads) const;
    void MeasureDistances();

    int columns_, rows_;
    std::vector<uint8_t> distances_; // of each block of pixels to the nearest plain one, in blocks
};

} // namespace denoise
