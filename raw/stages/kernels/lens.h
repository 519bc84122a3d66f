// Private to raw/. The kernels of the lens stage, on the processor and on the device alike.
#pragma once

#include "raw/stages/remap.h"

namespace raw {

// ---- Vignetting

struct Vignetting {
    // In the coordinates of the whole image, like the start and corner measured from it; a pixel's
    // place in its window gets the window's left and top added first.
    int64_t middleX, middleY;
    int64_t start, corner; // squared distances from the middle
    int32_t shift;         // from a squared distance beyond the start to its gain
    // Needs an entry for each index up to (corner - start) >> shift.
    const uint16_t* gains; // with kFixedOne
};

// Distances are capped at the corner, which bounds the table index. With start 1000, corner 5000
// and shift 4, a squared distance of 9000 counts as 5000 and takes entry 4000 >> 4 = 250. Up to
// and including the start the pixel stays as it is.
inline void BrightenCorners(int32_t x, int32_t y, const Window& window, const Vignetting& vignetting) {
    const int64_t dx = x + window.left - vignetting.middleX, dy = y + window.top - vignetting.middleY;
    const int64_t beyond = std::min(dx * dx + dy * dy, vignetting.corner) - vignetting.start;
    uint16_t* pixel = window.pixels.At(x, y);
    for (int32_t channel = 0; beyond > 0 && channel < kSamplesPerPixel; ++channel)
        pixel[channel] =
            ClampSample(pixel[channel] * vignetting.gains[beyond >> vignetting.shift] / kFixedOne);
}

// ---- Chromatic aberration

constexpr float kAberrationOne = 65536;

struct Aberration {
    int32_t middleX, middleY;
    // In units of 1 / kAberrationOne. Positive growth reads from further out: at 65.536, a pixel
    // 1000 to the right of the middle takes its value from 1001.
    std::array<float, kSamplesPerPixel> growth; // of each channel's distance from the middle
};

inline void ScaleChannels(int32_t x, int32_t y, const Window& source, const Pixels& destination,
                          const Aberration& aberration) {
    for (int32_t channel = 0; channel < kSamplesPerPixel; ++channel) {
        // The channel is not written, so the destination must already hold it.
        if (aberration.growth[channel] == 0)
            continue;
        const double scale = 1 + double{aberration.growth[channel]} / kAberrationOne;
        const Place from{aberration.middleX + (x + source.left - aberration.middleX) * scale,
                         aberration.middleY + (y + source.top - aberration.middleY) * scale};
        destination.At(x, y)[channel] =
            BlendChannel(Tap(from, source.left, source.top), source.pixels, channel);
    }
}

// ---- Deblooming

constexpr int32_t kBloomReach = 12;
constexpr int32_t kBloomBlurReach = 3; // further out the weights round to 0
using Mask = PixelView<uint8_t>;

// Stores 1 or 0, which SpreadMask can simply combine with or.
inline void MarkBlown(int32_t x, int32_t y, const Pixels& image, const Mask& mask) {
    constexpr int32_t kBlownLuminance = kMaxSample * 95 / 100;
    *mask.At(x, y) = PixelLuminance(image.At(x, y)) >= kBlownLuminance;
}

// Along one axis: dx, dy is 1, 0 or 0, 1.
inline void SpreadMask(int32_t x, int32_t y, const Mask& from, const Mask& to, int32_t dx, int32_t dy) {
    // The other coordinate is multiplied by 0, so both count along the chosen axis alone.
    const int32_t place = dx * x + dy * y, last = dx * from.width + dy * from.height - 1;
    const ptrdiff_t step = dx * from.step + dy * from.rowSamples;
    const uint8_t* own = from.At(x, y);
    uint8_t any = 0;
    // In a row of 100, columns 12 to 87 pass. One pass along each axis, the second reading the
    // first's result, widens a mark to a square of 25 x 25.
    if (place >= kBloomReach && place + kBloomReach <= last) { // no edge to mind
#pragma GCC unroll 32
        for (int32_t i = -kBloomReach; i <= kBloomReach; ++i)
            any |= own[i * step];
    } else {
        for (int32_t i = -kBloomReach; i <= kBloomReach; ++i)
            any |= *from.Nearest(x + i * dx, y + i * dy);
    }
    *to.At(x, y) = any;
}

// Keeps the pixel's own luminance and averages only the differences from luminance over 7 x 7
// neighbours, so brightness detail survives while the tint is smoothed. The 49 weights come row by
// row and must not sum to 0. Source and destination must be distinct, since neighbours are read
// unsoftened, and unmarked pixels must already be in the destination.
inline void SoftenColor(int32_t x, int32_t y, const Pixels& source, const Pixels& destination,
                        const Mask& mask, const int32_t* weight) {
    if (!*mask.At(x, y))
        return;
    int64_t tints[kSamplesPerPixel] = {}, total = 0;
    for (int32_t j = -kBloomBlurReach; j <= kBloomBlurReach; ++j)
        for (int32_t i = -kBloomBlurReach; i <= kBloomBlurReach; ++i, ++weight) {
            const uint16_t* other = source.Nearest(x + i, y + j);
            for (int32_t channel = 0; channel < kSamplesPerPixel; ++channel)
                tints[channel] += *weight * (other[channel] - PixelLuminance(other));
            total += *weight;
        }
    for (int32_t channel = 0; channel < kSamplesPerPixel; ++channel)
        destination.At(x, y)[channel] = ClampSample(PixelLuminance(source.At(x, y)) + tints[channel] / total);
}

// ---- Distortion, perspective and rotation

// Where in the source a place of the destination comes from, in the units of Tap.
struct GridNode {
    int32_t x, y;
};

// RemapPixel also reads the node to the right and the row below, even where their weight is 0, so
// the grid must reach one node past the last pixel's cell both ways.
struct NodeGrid {
    static constexpr int32_t kBits = 4, kSpacing = 1 << kBits;

    const GridNode* nodes;
    int32_t nodesPerRow;
    // Must not be negative. With firstX 5, pixel 30 is column 35: node 2, 3 pixels on.
    int32_t firstX, firstY; // of the destination's first pixel, counted from the first node
};

inline void FetchPixel(const Tap& tap, const Pixels& source, const Background& background, uint16_t* pixel) {
    const int64_t column = tap.x >> Tap::kBits, row = tap.y >> Tap::kBits;
    // Blending also reads the next column and row, hence the - 1. The shift rounds down, so a
    // place just left of the source gives column -1 and fails here.
    if (column >= 0 && row >= 0 && column < source.width - 1 && row < source.height - 1) { // no edge to mind
        const uint16_t* corner = source.At(static_cast<int32_t>(column), static_cast<int32_t>(row));
        const Tap within(tap.x & (Tap::kOne - 1), tap.y & (Tap::kOne - 1));
#pragma GCC unroll 3
        for (int32_t channel = 0; channel < kSamplesPerPixel; ++channel)
            pixel[channel] = static_cast<uint16_t>(within.Blend([&](int32_t x, int32_t y) {
                return corner[y * source.rowSamples + x * source.step + channel];
            }));
        return;
    }
    // An empty source gives the background.
    const bool covered = source.Count() > 0 && tap.LiesIn(source.Extent());
    for (int32_t channel = 0; channel < kSamplesPerPixel; ++channel)
        pixel[channel] = covered ? BlendChannel(tap, source, channel) : background[channel];
}

inline void RemapPixel(int32_t x, int32_t y, const Pixels& source, const Pixels& destination,
                       const NodeGrid& grid, const Background& background) {
    constexpr int32_t kSpacing = NodeGrid::kSpacing, kBits = NodeGrid::kBits;
    const int32_t column = x + grid.firstX, row = y + grid.firstY;
    const GridNode* upper = grid.nodes + size_t(row >> kBits) * grid.nodesPerRow + (column >> kBits);
    const int64_t right = column % kSpacing, down = row % kSpacing;
    // Weights across and down each sum to 16, so the total is divided by 256, after adding half of
    // that to round. Between nodes 1000 and 1160, 4 pixels along, the result is (1000 * 12 + 1160
    // * 4) / 16 = 1040.
    const auto between = [&](int32_t GridNode::*axis) {
        const auto along = [&](const GridNode* node) {
            return node[0].*axis * (kSpacing - right) + node[1].*axis * right;
        };
        return (along(upper) * (kSpacing - down) + along(upper + grid.nodesPerRow) * down +
                kSpacing * kSpacing / 2) >>
               (2 * kBits);
    };
    FetchPixel(Tap(between(&GridNode::x), between(&GridNode::y)), source, background, destination.At(x, y));
}

// The map works in whole-image coordinates, so each window's offset is applied on its own side.
inline void RotatePixel(int32_t x, int32_t y, const Window& source, const Window& destination,
                        const RotationMap& map, const Background& background) {
    FetchPixel(Tap(map(x + destination.left, y + destination.top), source.left, source.top), source.pixels,
               background, destination.pixels.At(x, y));
}

// The source's first pixel goes to left, top.
inline void PlacePixel(int32_t x, int32_t y, const Pixels& source, int32_t left, int32_t top,
                       const Pixels& destination, const Background& background) {
    const bool covered = x >= left && y >= top && x - left < source.width && y - top < source.height;
    std::copy_n(covered ? source.At(x - left, y - top) : background.data(), kSamplesPerPixel,
                destination.At(x, y));
}

} // namespace raw
