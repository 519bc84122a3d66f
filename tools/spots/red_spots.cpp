/*
 * Looks for a small red blemish around a point and works out the pixels it has once its red is
 * toned down. A seed pixel is picked near the point, a flood fill from it measures the spot, and a
 * shape test decides whether it counts; failing one of these steps ends the search without a
 * result. The repair then weakens red most in the middle and less towards the rim. Colours are
 * compared in whole degrees and percents, and the result is a patch that the caller still has to
 * put into the layer.
 */
#include "tools/spots/red_spots.h"

#include "platform/numbers.h"

#include <cmath>

namespace tools {
namespace {

using brushes::Patch;

constexpr int32_t kSeedReach = 5;
constexpr int32_t kMostSpotExtent = 99;
constexpr int32_t kSpotMargin = 2;

// ---- Colours

struct SpotColor {
    int32_t hue;               // degrees
    int32_t saturation, value; // percent

    bool HasHue(int32_t least, int32_t most) const { return hue >= least && hue <= most; }
    bool IsAtLeast(int32_t leastSaturation, int32_t leastValue) const {
        return saturation >= leastSaturation && value >= leastValue;
    }
};

// The bytes come as blue, green, red. A hue just below red can round up to 360 instead of 0: red
// 255, green 0, blue 1 gives 359.8 and so 360. Ranges that mean red therefore have to cover both
// ends.
SpotColor SpotHsv(const uint8_t* pixel) {
    const double blue = pixel[0] / 255.0, green = pixel[1] / 255.0, red = pixel[2] / 255.0;
    const double most = std::max({red, green, blue}), range = most - std::min({red, green, blue});
    const auto rounded = [](double measure) { return ToInt(measure + 0.5); };
    // Greys have no range to divide by, and for black the saturation would divide by zero too.
    if (range == 0)
        return {0, 0, rounded(100 * most)};
    const double hue = 60 * (red == most     ? (green - blue) / range
                             : green == most ? (blue - red) / range + 2
                                             : (red - green) / range + 4);
    return {rounded(hue < 0 ? hue + 360 : hue), rounded(100 * (range / most)), rounded(100 * most)};
}

bool IsNotSpotColor(SpotColor color) {
    return color.HasHue(20, 320) || color.value <= 30 || (color.saturation <= 30 && color.value <= 40);
}

bool IsSpotSeedColor(SpotColor color) {
    return (color.HasHue(330, 360) && color.IsAtLeast(30, 20)) ||
           (color.HasHue(0, 10) && color.IsAtLeast(50, 60));
}

// Together the tests leave hues 341 to 360 from 41 percent saturation and 31 percent value, and
// hues 0 to 9 from 50 and 60 percent. A good seed also passes IsSpotPixel against itself, so a
// region holds at least its seed.
bool IsGoodSeed(SpotColor color) {
    return !IsNotSpotColor(color) && IsSpotSeedColor(color) && !color.HasHue(10, 340) &&
           color.IsAtLeast(41, 31);
}

bool IsStronglyRed(SpotColor color) {
    struct Band {
        int32_t firstHue, lastHue, least;
    };
    // Hue 350 lies in two bands, and the laxer limit of 55 decides.
    constexpr Band kBands[] = {{0, 5, 60}, {6, 10, 70}, {11, 12, 80}, {340, 350, 60}, {350, 360, 55}};
    return std::ranges::any_of(kBands, [&](const Band& band) {
        return color.HasHue(band.firstHue, band.lastHue) && color.IsAtLeast(band.least, band.least);
    });
}

bool IsCloseTo(SpotColor color, SpotColor seed) {
    constexpr int32_t kHueReach = 20, kSaturationReach = 20, kValueReach = 25;
    // Unfolded, the hues 350 and 0 would be 350 apart; folded to 350 and 360 they differ by 10.
    const auto folded = [](int32_t hue) { return hue < 30 ? 360 - hue : hue; }; // both sides of red
    return std::abs(folded(color.hue) - folded(seed.hue)) < kHueReach &&
           std::abs(color.saturation - seed.saturation) < kSaturationReach &&
           std::abs(color.value - seed.value) < kValueReach;
}

bool IsSpotPixel(SpotColor color, SpotColor seed) {
    return !IsNotSpotColor(color) &&
           (IsStronglyRed(color) || (IsSpotSeedColor(color) && IsCloseTo(color, seed)));
}

// ---- The search

Patch PatchOf(ZelLayer* layer, const RECT& rect) {
    return brushes::ReadPatch(layer, Intersect(rect, RectOf(layer)));
}

RECT SquareAround(POINT point, int32_t reach) {
    return Inflated(RectAt(point, {}), reach, reach);
}

// The highest sum of saturation and value wins, and on a tie the first pixel in row order stays.
// Searching a square lets a click just beside the blemish succeed.
std::optional<POINT> FindSpotSeed(ZelLayer* layer, POINT point) {
    const Patch window = PatchOf(layer, SquareAround(point, kSeedReach));
    std::optional<POINT> seed;
    int32_t best = 0;
    for (int32_t y = window.rect.top; y < window.rect.bottom; y++)
        for (int32_t x = window.rect.left; x < window.rect.right; x++)
            if (const SpotColor color = SpotHsv(window.At(x, y));
                IsGoodSeed(color) && color.saturation + color.value > best) {
                best = color.saturation + color.value;
                seed = {x, y};
            }
    return seed;
}

// The right and the lower edge of the answer are those of the last pixels.
std::optional<RECT> GrowSpotRegion(ZelLayer* layer, POINT seed) {
    // It holds the pixel that makes a spot too large.
    const Patch patch = PatchOf(layer, SquareAround(seed, kMostSpotExtent + 2));
    const SpotColor seedColor = SpotHsv(patch.At(seed.x, seed.y));
    // Pixels are marked when they are pushed, so that none waits twice; only the seed starts
    // unmarked and can be looked at a second time.
    Patch visited(patch.rect, 1);
    RECT bounds = RectAt(seed, {});
    for (std::vector<POINT> waiting = {seed}; !waiting.empty();) {
        const POINT at = waiting.back();
        waiting.pop_back();
        if (!IsSpotPixel(SpotHsv(patch.At(at.x, at.y)), seedColor))
            continue;
        bounds = {std::min(bounds.left, at.x), std::min(bounds.top, at.y), std::max(bounds.right, at.x),
                  std::max(bounds.bottom, at.y)};
        // The edges are inclusive, so the width is one less than the number of columns: 100
        // columns give 99 and pass, 101 give 100 and end the search.
        if (std::max(WidthOf(bounds), HeightOf(bounds)) > kMostSpotExtent)
            return std::nullopt;
        for (int32_t y = at.y - 1; y <= at.y + 1; y++)
            for (int32_t x = at.x - 1; x <= at.x + 1; x++)
                if (Contains(patch.rect, {x, y}) && !std::exchange(*visited.At(x, y), 1))
                    waiting.push_back({x, y});
    }
    return bounds;
}

// Up to 9 columns pass at any height, but it takes at least 3. Wider spots need a fitting ratio:
// 21 columns by 6 rows give 20 / 5 = 4 and fail.
bool IsRoundEnough(const RECT& bounds) {
    constexpr int32_t kWidestOfAnyShape = 8;
    constexpr double kLeastRatio = 0.3, kMostRatio = 3;
    if (WidthOf(bounds) <= kWidestOfAnyShape)
        return WidthOf(bounds) > 1;
    const double ratio = static_cast<double>(WidthOf(bounds)) / std::max(HeightOf(bounds), 1);
    return ratio > kLeastRatio && ratio < kMostRatio;
}

// ---- The repair

// Squared; 1 on an ellipse that is a little wider than the rectangle and hangs below it.
double SpotEllipseDistance(const RECT& rect, POINT at) {
    const double x = at.x - (rect.left + WidthOf(rect) * 0.5), y = at.y - (rect.top + HeightOf(rect) * 0.5);
    const double across = x / (WidthOf(rect) * 2.0 / 3), down = y / (HeightOf(rect) * (y > 0 ? 0.625 : 0.5));
    return down * down + across * across;
}

// 0 to 255.
int32_t RepairWeight(const RECT& rect, POINT at) {
    constexpr int32_t kWidestRepairedToCorners = 9;
    constexpr double kCornerDistance = 0.8, kMostDistance = 0.95;
    const double distance = SpotEllipseDistance(rect, at);
    if (distance > 1 && WidthOf(rect) > kWidestRepairedToCorners)
        return 0;
    // The weight is 255 in the middle and 13 at the rim, where the distance is capped at 0.95.
    // Outside the ellipse a narrow rectangle still gets 51.
    return ToInt((1 - (distance > 1 ? kCornerDistance : std::min(distance, kMostDistance))) * 255 + 0.5);
}

// Only red changes. With blue and green 40, red 208 and weight 255, the passes give 82, 50 and 42.
// Red that is not above the mean of the other two is left alone.
void RepairPixel(uint8_t* pixel, int32_t weight) {
    constexpr int kPasses = 3;
    const int32_t blue = pixel[0], green = pixel[1];
    uint8_t& red = pixel[2];
    for (int pass = 0; pass < kPasses && (green + blue) / 2 < red; pass++)
        red = static_cast<uint8_t>((weight * ((blue + 2 * green + red) / 4) + (255 - weight) * red + 127) /
                                   255);
}

} // namespace

std::optional<Patch> RepairedSpotAt(ZelLayer* layer, POINT point) {
    const std::optional<POINT> seed = FindSpotSeed(layer, point);
    const std::optional<RECT> bounds = seed ? GrowSpotRegion(layer, *seed) : std::nullopt;
    if (!bounds || !IsRoundEnough(*bounds))
        return std::nullopt;
    // As the right edge is that of the last pixel, the margin is 2 pixels at the left and 1 at the
    // right: columns 50 to 69 become 48 to 70. At the layer's edge it is cut off.
    Patch patch = PatchOf(layer, Inflated(*bounds, kSpotMargin, kSpotMargin));
    const RECT rect = patch.rect;
    for (int32_t y = rect.top; y < rect.bottom; y++)
        for (int32_t x = rect.left; x < rect.right; x++)
            RepairPixel(patch.At(x, y), RepairWeight(rect, {x, y}));
    return patch;
}

} // namespace tools
