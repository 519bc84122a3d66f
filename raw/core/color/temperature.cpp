/*
 * Converts between chromaticity and temperature with tint by way of the u, v plane, where a table
 * of isotherms crosses the curve of the black bodies. One direction finds the two isotherms around
 * a white, the other the two around a temperature. Both interpolate in mired with LineBetween,
 * which lets them undo each other.
 */
#include "raw/core/color/temperature.h"

#include "platform/isotherms.h"

#include <algorithm>
#include <cmath>
#include <iterator>

namespace raw {
namespace {

constexpr double kMiredKelvin = 1e6;
constexpr double kSmallestMired = 10;
constexpr double kTintPerDistance = -3000;

constexpr size_t kLast = std::size(kIsotherms) - 1;

// A point of the black bodies and the unit vector along its isotherm.
struct Line {
    double u, v, du, dv;
};

Line LineOf(size_t index) {
    const IsothermRow& isotherm = kIsotherms[index];
    const double length = std::hypot(1.0, isotherm.slope);
    return {isotherm.u, isotherm.v, 1 / length, isotherm.slope / length};
}

// A share of the way from isotherm `next` - 1 to `next`.
Line LineBetween(size_t next, double share) {
    const Line a = LineOf(next - 1), b = LineOf(next);
    const double du = std::lerp(a.du, b.du, share), dv = std::lerp(a.dv, b.dv, share);
    // A blend of two unit vectors is shorter than 1, so it is scaled back; otherwise tint would
    // not measure true distance.
    const double length = std::hypot(du, dv);
    return {std::lerp(a.u, b.u, share), std::lerp(a.v, b.v, share), du / length, dv / length};
}

} // namespace

TemperatureTint XYToTemperature(ChromaXY white) {
    const auto [x, y, z] = XYToXYZ(white);
    const double u = 4 * x / (x + 15 * y + 3 * z);
    const double v = 6 * y / (x + 15 * y + 3 * z);
    // The signed distance from an isotherm, positive while the white lies on its warmer side. The
    // search stops at the first isotherm where the sign has turned.
    const auto warmerBy = [&](size_t index) {
        const Line line = LineOf(index);
        return (v - line.v) * line.du - (u - line.u) * line.dv;
    };

    size_t next = 1;
    while (next < kLast && warmerBy(next) > 0)
        ++next;
    // The limits at 0 hold whites beyond the table at its ends, with a share of 0 or 1. Distances
    // of 0.003 past and 0.001 ahead give a share of 0.75.
    const double past = std::max(warmerBy(next - 1), 0.0), ahead = std::max(-warmerBy(next), 0.0);
    const double share = past > 0 ? past / (past + ahead) : 0;

    const double mired = std::lerp(kIsotherms[next - 1].mired, kIsotherms[next].mired, share);
    const Line line = LineBetween(next, share);
    // At least 10 mired means at most 100,000 kelvin, and no division by zero.
    return {kMiredKelvin / std::max(mired, kSmallestMired),
            kTintPerDistance * ((u - line.u) * line.du + (v - line.v) * line.dv)};
}

ChromaXY TemperatureToXY(TemperatureTint light) {
    // Capping at the last isotherm's mired is what ends the loop below within the table.
    const double mired = std::min(kMiredKelvin / std::max(light.kelvin, 1.0), kIsotherms[kLast].mired);
    size_t next = 1;
    while (kIsotherms[next].mired < mired)
        ++next;
    const double before = kIsotherms[next - 1].mired;
    const Line line = LineBetween(next, (mired - before) / (kIsotherms[next].mired - before));

    const double u = line.u + line.du * light.tint / kTintPerDistance;
    const double v = line.v + line.dv * light.tint / kTintPerDistance;
    // Solves the two formulas for u and v in XYToTemperature for x and y.
    return {1.5 * u / (u - 4 * v + 2), v / (u - 4 * v + 2)};
}

} // namespace raw
