/*
 * Measures how strong, how directed and how curved the edges around a pixel are. MeasureAt and
 * CurvatureAt both start from GradientsAt, which reads tiles of the composed picture on demand and
 * gives Sobel gradients for a block of 3 by 3 pixels. Tiles stay in the map once read, so later
 * changes to the picture do not show in them.
 */
#include "tools/select/edge_map.h"

#include "platform/numbers.h"

#include <cmath>

namespace tools {
namespace {

constexpr int32_t kTileSide = 64;
constexpr int32_t kTileMargin = 2; // a pixel's measures need so many on each side
constexpr int32_t kBorder = 3;

constexpr int32_t kWeakestEdge = 128;
constexpr int32_t kWhole = 1000;
constexpr int32_t kFullGradient = 1024;
constexpr int kQuarter = 2; // as a shift: the weights of a Sobel sum add up to 4
constexpr double kLeastDivisor = 0.00001;

// `at(dx, dy)` is a value around the middle.
template <class At>
int32_t SobelX(At at) {
    return at(1, -1) + 2 * at(1, 0) + at(1, 1) - at(-1, -1) - 2 * at(-1, 0) - at(-1, 1);
}

template <class At>
int32_t SobelY(At at) {
    // Swapping the arguments transposes the neighbourhood, so one set of weights serves both
    // directions.
    return SobelX([&](int dx, int dy) { return at(dy, dx); });
}

int32_t SizeOf(const auto& gradient) {
    return std::abs(gradient.x) + std::abs(gradient.y);
}

} // namespace

EdgeMap::Gradients EdgeMap::GradientsAt(POINT point, int shift) {
    Gradients gradients = {};
    // The block reaches one pixel out and its Sobel sums one more, so these limits keep all reads
    // inside the picture. Other depths also give zeros, which callers see as no edge.
    if (point.x < kBorder || point.x > bounds_.right - kBorder || point.y < kBorder ||
        point.y > bounds_.bottom - kBorder || (depth_ != kPixel8 && depth_ != kPixel24))
        return gradients;

    const POINT cell = {point.x / kTileSide, point.y / kTileSide};
    const RECT core = RectAt({cell.x * kTileSide, cell.y * kTileSide}, {kTileSide, kTileSide});
    // With the margin, a pixel on the rim of a tile finds its neighbours in the same buffer. At
    // the picture's border the tile is cut, so offsets count from rect and not from core.
    const RECT rect = Intersect(Inflated(core, kTileMargin, kTileMargin), bounds_);
    const int32_t pixelSize = depth_ / 8, stride = RowStride(WidthOf(rect), depth_);
    std::vector<uint8_t>& tile = tiles_[{cell.x, cell.y}];
    if (tile.empty()) {
        tile.resize(static_cast<size_t>(stride) * HeightOf(rect));
        const LayerBitsRecord bits = {kBlockTopDown, tile.data(), rect, depth_, stride};
        Send(picture_, kPictureReadBits, 0, &bits);
    }

    for (int row = 0; row < 3; row++)
        for (int column = 0; column < 3; column++) {
            const uint8_t* pixel = &tile[(point.y + row - 1 - rect.top) * stride +
                                         (point.x + column - 1 - rect.left) * pixelSize];
            for (int channel = pixelSize - 1; channel >= 0; channel--) { // red wins a tie
                const auto at = [&](int dx, int dy) { return pixel[dy * stride + dx * pixelSize + channel]; };
                const Gradient gradient = {SobelX(at) >> shift, SobelY(at) >> shift};
                // Each of the nine pixels picks its own channel, so neighbours may hold gradients
                // of different ones.
                if (SizeOf(gradient) > SizeOf(gradients[row][column]))
                    gradients[row][column] = gradient;
            }
        }
    return gradients;
}

EdgeMeasure EdgeMap::MeasureAt(POINT point) {
    const Gradients around = GradientsAt(point, 0);
    const Gradient middle = around[1][1];
    const int32_t size = SizeOf(middle);
    if (size <= kWeakestEdge)
        return {};
    // A gradient of (300, -100) has size 400 and gives dx 750, dy -250 and strength 390.
    EdgeMeasure edge = {middle.x * kWhole / size, middle.y * kWhole / size, size * kWhole / kFullGradient};
    const auto exceedsBoth = [&](int dx, int dy, auto measure) {
        // An equal neighbour on either side is enough to deny the crest.
        return measure(middle) > std::max(measure(around[1 + dy][1 + dx]), measure(around[1 - dy][1 - dx]));
    };
    // Picks the neighbours that lie along the gradient: left and right when x is more than twice
    // y, above and below in the reverse case, else a diagonal. The sign of dx * dy tells which
    // diagonal.
    if (std::abs(middle.x) > 2 * std::abs(middle.y))
        edge.isCrest = exceedsBoth(1, 0, [](Gradient gradient) { return std::abs(gradient.x); });
    else if (std::abs(middle.y) > 2 * std::abs(middle.x))
        edge.isCrest = exceedsBoth(0, 1, [](Gradient gradient) { return std::abs(gradient.y); });
    else
        edge.isCrest = exceedsBoth(1, edge.dx * edge.dy > 0 ? 1 : -1, SizeOf<Gradient>);
    return edge;
}

EdgeCurvature EdgeMap::CurvatureAt(POINT point) {
    const Gradients around = GradientsAt(point, kQuarter);
    const auto xAt = [&](int dx, int dy) { return around[1 + dy][1 + dx].x; };
    const auto yAt = [&](int dx, int dy) { return around[1 + dy][1 + dx].y; };
    const auto [x, y] = around[1][1];
    const int32_t xx = SobelX(xAt) >> kQuarter, yy = SobelY(yAt) >> kQuarter, xy = SobelY(xAt) >> kQuarter;
    const int32_t bend = x * x * yy - 2 * x * y * xy + y * y * xx;
    const double magnitude = std::sqrt(x * x + y * y), divisor = (x * x + y * y) * magnitude;
    // The gradient parts are whole numbers, so a nonzero divisor is at least 1 and the limit
    // catches just the flat case. For (3, 4) the magnitude is 5 and the divisor 125.
    return {magnitude, divisor < kLeastDivisor ? 0 : std::abs(bend / divisor)};
}

} // namespace tools
