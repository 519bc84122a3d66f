// Lightens or darkens each channel by a gentle curve, applied as often as the strength says.
#include "tools/kernels/recoloring.h"

#include <array>
#include <cstdlib>

namespace tools {
namespace {

using Curve = std::array<uint8_t, 256>;

constexpr int32_t kMostStrength = 60;
constexpr int kStrengthBits = 6;

// The levels up to `last` that an earlier run has not taken move by `offset`.
struct Run {
    int32_t last, offset;
};

constexpr Curve CurveOf(std::initializer_list<Run> runs) {
    Curve curve = {};
    int32_t level = 0;
    for (const Run& run : runs)
        for (; level <= run.last; level++)
            curve[level] = static_cast<uint8_t>(level + run.offset);
    return curve;
}

constexpr Curve Chained(Curve first, const Curve& then) {
    for (uint8_t& level : first)
        level = then[level];
    return first;
}

// A curve for each bit of a strength.
using CurveFamily = std::array<Curve, kStrengthBits>;

// The stored curves after these two are all like the second.
using StoredCurves = std::array<Curve, 2>;

constexpr StoredCurves kBrightenCurves = {
    CurveOf({{253, 0}, {255, -1}}), CurveOf({{10, 0}, {32, 1}, {169, 2}, {217, 1}, {254, 0}, {255, -1}})};
constexpr StoredCurves kDarkenCurves = {
    CurveOf({{0, 0}, {18, -1}, {200, -2}, {255, -1}}),
    CurveOf({{0, 0}, {6, -1}, {19, -2}, {39, -3}, {165, -4}, {201, -3}, {229, -2}, {255, -1}})};

// Begins with the stored curve of that level and the next one.
CurveFamily BuildChannelCurves(const StoredCurves& stored, int32_t level) {
    CurveFamily family = {level > 0 ? stored.back() : stored.front(), stored.back()};
    for (int bit = 2; bit < kStrengthBits; bit++)
        family[bit] = Chained(family[bit - 1], family[bit - 1]);
    return family;
}

Curve ComposeCurve(int32_t strength, int32_t level) {
    const CurveFamily family = BuildChannelCurves(strength > 0 ? kBrightenCurves : kDarkenCurves, level);
    const int32_t steps = std::min(std::abs(strength), kMostStrength);
    Curve curve = CurveOf({{255, 0}});
    for (int bit = kStrengthBits - 1; bit >= 0; bit--)
        if (steps >> bit & 1)
            curve = Chained(curve, family[bit]);
    return curve;
}

} // namespace

void ChannelMapKernel(const KernelImage& source, const KernelImage& destination,
                      const ChannelMapParams& params, int32_t level) {
    const auto [lessRed, lessGreen, lessBlue, darker] = params;
    const Curve blue = ComposeCurve(lessRed + lessGreen - 2 * (lessBlue + darker), level);
    const Curve green = ComposeCurve(lessRed + lessBlue - 2 * (lessGreen + darker), level);
    const Curve red = ComposeCurve(lessGreen + lessBlue - 2 * (lessRed + darker), level);
    RecolorPixels(source, destination, [&](KernelPixel pixel) {
        return KernelPixel{blue[pixel.blue], green[pixel.green], red[pixel.red]};
    });
}

} // namespace tools
