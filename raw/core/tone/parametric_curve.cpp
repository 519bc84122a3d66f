/*
 * Computes the highlights and shadows curve in percent. Amounts and points are limited first.
 * ShapePoints blends tabulated shapes for lights and darks, EndPoints shifts the diagonal for
 * shadows and highlights, and splines through both are composed, the end moves acting first. If a
 * dividing point has moved, MoveDividingPoints then warps the result. ispGetParamToneCurve samples
 * the same curve for callers.
 */
#include "raw/core/tone/parametric_curve.h"

#include "raw/core/color/spline.h"
#include "raw/core/parameters/tone.h"
#include "raw/raw.h"

#include <cmath>

namespace raw {
namespace {

constexpr int kFull = 100;
using Points = std::array<double, 11>; // at every tenth

// By darks, then lights: -100, 0, 100.
constexpr Points kShapes[3][3] = {{{0, 0, 0, 4, 12, 21, 32, 44, 58, 76, 100},
                                   {0, 1, 7, 18, 29, 41, 53, 66, 78, 90, 100},
                                   {0, 1, 10, 22, 35, 50, 65, 80, 91, 98, 100}},
                                  {{0, 9, 18, 23, 27, 32, 38, 48, 60, 77, 100},
                                   {0, 10, 20, 30, 40, 50, 60, 70, 80, 90, 100},
                                   {0, 10, 21, 33, 45, 59, 73, 85, 93, 98, 100}},
                                  {{0, 19, 34, 44, 49, 50, 51, 54, 63, 78, 100},
                                   {0, 20, 35, 50, 62, 70, 75, 79, 84, 91, 100},
                                   {0, 20, 36, 53, 69, 83, 92, 97.5, 99, 100, 100}}};
// How far a full amount moves each point: downwards, upwards.
constexpr Points kShadowMoves[2] = {{0, 7, 6, 3, 2}, {0, 9, 12, 8, 2}};
// The first index is 0 for amounts up to 0 and 1 above. Moves are positive, as the amount brings
// the sign.
constexpr Points kHighlightMoves[2] = {{0, 0, 0, 0, 0, 0, 3, 10, 14, 12}, {0, 0, 0, 0, 0, 0, 1, 5, 7, 6}};
constexpr double kRangeKnee = 0.1;

PercentCurve Through(const Points& points) {
    std::vector<NaturalSpline::Point> knots;
    for (size_t i = 0; i < points.size(); ++i)
        knots.push_back({10.0 * i, points[i]});
    const NaturalSpline spline(std::move(knots));
    PercentCurve curve;
    // A spline can overshoot between its knots, so the values are held to 0..100.
    for (int k = 0; k <= kFull; ++k)
        curve[k] = std::clamp<double>(spline.At(k), 0, kFull);
    return curve;
}

Points ShapePoints(const HighlightsShadowsParam& values) {
    // Picks the cell of the 3 by 3 grid and the place inside it. Lights of -40 give column 0 and a
    // = 0.6, lights of 40 give column 1 and a = 0.4. Amounts beyond 100 would leave the grid.
    const int row = values.darks >= 0, column = values.lights >= 0;
    const double a = values.lights / 100.0 + 1 - column, b = values.darks / 100.0 + 1 - row;
    Points points;
    for (size_t i = 0; i < points.size(); ++i)
        points[i] = std::lerp(std::lerp(kShapes[row][column][i], kShapes[row][column + 1][i], a),
                              std::lerp(kShapes[row + 1][column][i], kShapes[row + 1][column + 1][i], a), b);
    return points;
}

Points EndPoints(const HighlightsShadowsParam& values) {
    Points points = kShapes[1][1];
    // Shadows of 50 lift the point at 20 percent by 12 * 50 / 100, to 26.
    for (size_t i = 0; i < points.size(); ++i)
        points[i] += (kShadowMoves[values.shadows > 0][i] * values.shadows +
                      kHighlightMoves[values.highlights > 0][i] * values.highlights) /
                     kFull;
    return points;
}

// A power curve that is mirrored about the falling diagonal.
double SymmetricGamma(double x, double gamma) {
    const double power = std::pow(x, 1 / gamma);
    return power + x >= 1 ? power : 1 - std::pow(1 - x, gamma);
}

// Maps 0..1 onto itself: a gamma between two knees, lines outside them.
struct Warp {
    double gamma, lowX, lowY, highX, highY;

    // Swapping the knees and inverting the gamma is exact, since SymmetricGamma with 1 / gamma
    // undoes SymmetricGamma with gamma.
    Warp Inverse() const { return {1 / gamma, lowY, lowX, highY, highX}; }
    double At(double x) const {
        if (x < lowX)
            return x / lowX * lowY;
        return x > highX ? highY + (x - highX) / (1 - highX) * (1 - highY) : SymmetricGamma(x, gamma);
    }
    // Acting between two percentages only.
    PercentCurve Over(int from, int to) const {
        // Needs from < to, as their distance is a divisor.
        PercentCurve curve;
        for (int k = 0; k <= kFull; ++k)
            curve[k] =
                k < from || k > to ? k : from + (to - from) * At(static_cast<double>(k - from) / (to - from));
        return curve;
    }
};

PercentCurve Composed(const PercentCurve& outer, PercentCurve inner) {
    for (double& value : inner)
        value = CurveAt(outer, value);
    return inner;
}

// Warps the input, applies the curve, then undoes the warp on the output. A neutral curve
// therefore stays neutral wherever the dividing points lie.
PercentCurve Warped(const PercentCurve& curve, const Warp& warp, int from, int to) {
    return Composed(warp.Inverse().Over(from, to), Composed(curve, warp.Over(from, to)));
}

Warp RangeWarp(double point, double middle, int32_t amount) {
    // An amount of 0 gives gamma 1 and no warp. So do neutral points: with low 0.25 and mid 0.5,
    // point and middle are both 0.25.
    const double gamma = 1 + (std::log(point) / std::log(middle) - 1) * std::abs(amount) / kFull;
    const double high = 1 - kRangeKnee;
    return {gamma, kRangeKnee, 1 - std::pow(high, gamma), high, std::pow(high, 1 / gamma)};
}

PercentCurve MoveDividingPoints(PercentCurve curve, const HighlightsShadowsParam& values) {
    const double low = values.shadowPoint / 100.0, mid = values.midPoint / 100.0,
                 high = values.highlightPoint / 100.0;
    // This gamma carries the mid point to 0.5, the centre of the tabulated shapes. A mid of 0.4
    // gives 1.36, and 1 - 0.6^1.36 is 0.5.
    double gamma = mid >= 0.5 ? std::log(mid) / std::log(0.5) : std::log(0.5) / std::log(1 - mid);
    // Weakens the warp as the curve's own middle leaves 50. At 70 the factor is exp(-0.4), about
    // 0.67.
    gamma = 1 + (gamma - 1) * std::exp(-std::abs(curve[kFull / 2] / (kFull / 2) - 1));
    curve =
        Warped(curve, {gamma, low, SymmetricGamma(low, gamma), high, SymmetricGamma(high, gamma)}, 0, kFull);
    // The two range warps act on either side of the mid point, each by the strength of its own
    // amount.
    curve = Warped(curve, RangeWarp(low / 2 + mid / 4, mid / 2, values.shadows), 0, values.midPoint);
    return Warped(curve, RangeWarp(high / 2 + (1 + mid) / 4, (1 + mid) / 2, values.highlights),
                  values.midPoint, kFull);
}

} // namespace

double CurveAt(const PercentCurve& curve, double percent) {
    percent = std::clamp<double>(percent, 0, kFull);
    const int index = static_cast<int>(percent);
    // At 100 percent the next index would leave the array, so it is held at the last entry.
    return std::lerp(curve[index], curve[std::min(index + 1, kFull)], percent - index);
}

PercentCurve BuildHighlightsShadowsCurve(const HighlightsShadowsParam& given) {
    const HighlightsShadowsParam values = Limited(given), neutral = Limited({});
    const PercentCurve curve = Composed(Through(ShapePoints(values)), Through(EndPoints(values)));
    const bool moved = values.shadowPoint != neutral.shadowPoint || values.midPoint != neutral.midPoint ||
                       values.highlightPoint != neutral.highlightPoint;
    return moved ? MoveDividingPoints(curve, values) : curve;
}

} // namespace raw

using namespace raw;

int32_t ispGetParamToneCurve(int32_t* levels, int32_t count, const HighlightsShadowsParam* values) {
    // A count of 1 would make the step divide by zero. With 0 nothing is written, so null levels
    // are accepted.
    if (!values || count == 1 || (count > 0 && !levels))
        return kIspBadArgument;
    return Guarded([&] {
        const PercentCurve curve = BuildHighlightsShadowsCurve(*values);
        const double step = kFull / (count - 1.0);
        // The step turns percent into indices 0..count - 1: for 256 entries, 50 percent becomes
        // 127.5 and rounds to 128.
        for (int32_t i = 0; i < count; ++i)
            levels[i] = static_cast<int32_t>(CurveAt(curve, i * step) / step + 0.5);
    });
}
