/*
 * FullTurnOf() first asks whether the picture has the shape of a full turn, then whether its ends
 * match, by reading single columns and comparing their bytes. Only both together close the circle;
 * otherwise the answer exceeds the width, which CylinderProjection takes as open ends.
 */
#include "app/result/full_screen/full_turn.h"

#include "app/shell/pictures/picture_layers.h"
#include "platform/rects.h"
#include "viewpane/viewpane.h"

#include <numeric>

namespace {

using Column = std::vector<uint8_t>;

Column ColumnOf(ZelObject picture, int32_t x) {
    constexpr int32_t kBytesPerPixel = 3;
    const int32_t height = PictureSize(picture).cy;
    Column column(size_t(height) * kBytesPerPixel);
    const LayerBitsRecord pixels = {
        .data = column.data(), .rect = RectAt({x, 0}, {1, height}), .stride = kBytesPerPixel};
    Send(picture, kPictureReadBits, 0, &pixels);
    return column;
}

// The mean difference per colour byte, from 0 to 255.
double Difference(const Column& a, const Column& b) {
    const auto distance = [](uint8_t x, uint8_t y) { return std::abs(x - y); };
    return std::transform_reduce(a.begin(), a.end(), b.begin(), 0.0, std::plus(), distance) / a.size();
}

// The last column and the first are as much alike as neighbours are, and no frame.
bool EndsMeet(ZelObject picture) {
    constexpr double kMostTimes = 1.5, kNoise = 6; // that of a JPEG file
    const int32_t width = PictureSize(picture).cx;
    const Column first = ColumnOf(picture, 0), last = ColumnOf(picture, width - 1);
    const double usual = (Difference(first, ColumnOf(picture, std::min(1, width - 1))) +
                          Difference(last, ColumnOf(picture, std::max(width - 2, 0)))) /
                         2;
    // Compares the column with itself one pixel further on: equal throughout means a single
    // colour, as in a frame.
    const bool isPlain = std::equal(first.begin() + 3, first.end(), first.begin());
    // If neighbours differ by 4, the ends may differ by 1.5 * 4 + 6 = 12.
    return !isPlain && Difference(first, last) <= kMostTimes * usual + kNoise;
}

} // namespace

int32_t FullTurnOf(ZelObject picture, int32_t known) {
    constexpr int32_t kFlat = 10'000'000; // so many that no bend shows
    const SIZE size = PictureSize(picture);
    // A known full turn must match the width exactly; one column less and the circle stays open.
    const bool canClose = known > 0 ? size.cx == known : size.cx >= 2 * size.cy;
    if (canClose && EndsMeet(picture))
        return size.cx;
    return known > 0 ? std::max(known, size.cx + 1) : kFlat;
}
