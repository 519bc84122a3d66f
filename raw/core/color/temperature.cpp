#include "raw/core/color/temperature.h"

#include <algorithm>
#include <cmath>
#include <iterator>

namespace raw {
namespace {

constexpr double kMiredKelvin = 1e6;
constexpr double kSmallestMired = 10;
constexpr double kTintPerDistance = -3000;

// Where a line of equal temperature crosses the black bodies in the CIE 1960 diagram, and its slope.
struct Isotherm {
    double mired, u, v, slope;
};

constexpr Isotherm kIsotherms[] = {
    {0, 0.18006, 0.26352, -0.24341},   {10, 0.18066, 0.26589, -0.25479},  {20, 0.18133, 0.26846, -0.26876},
    {30, 0.18208, 0.27119, -0.28539},  {40, 0.18293, 0.27407, -0.30470},  {50, 0.18388, 0.27709, -0.32675},
    {60, 0.18494, 0.28021, -0.35156},  {70, 0.18611, 0.28342, -0.37915},  {80, 0.18740, 0.28668, -0.40955},
    {90, 0.18880, 0.28997, -0.44278},  {100, 0.19032, 0.29326, -0.47888}, {125, 0.19462, 0.30141, -0.58204},
    {150, 0.19962, 0.30921, -0.70471}, {175, 0.20525, 0.31647, -0.84901}, {200, 0.21142, 0.32312, -1.0182},
    {225, 0.21807, 0.32909, -1.2168},  {250, 0.22511, 0.33439, -1.4512},  {275, 0.23247, 0.33904, -1.7298},
    {300, 0.24010, 0.34308, -2.0637},  {325, 0.24792, 0.34655, -2.4681},  {350, 0.25591, 0.34951, -2.9641},
    {375, 0.26400, 0.35200, -3.5814},  {400, 0.27218, 0.35407, -4.3633},  {425, 0.28039, 0.35577, -5.3762},
    {450, 0.28863, 0.35714, -6.7262},  {475, 0.29685, 0.35823, -8.5955},  {500, 0.30505, 0.35907, -11.324},
    {525, 0.31320, 0.35968, -15.628},  {550, 0.32129, 0.36011, -23.325},  {575, 0.32931, 0.36038, -40.770},
    {600, 0.33724, 0.36051, -116.45},
};
constexpr size_t kLast = std::size(kIsotherms) - 1;

// A point of the black bodies and the unit vector along its isotherm.
struct Line {
    double u, v, du, dv;
};

Line LineOf(size_t index) {
    const Isotherm& isotherm = kIsotherms[index];
    const double length = std::hypot(1.0, isotherm.slope);
    return {isotherm.u, isotherm.v, 1 / length, isotherm.slope / length};
}

// A share of the way from isotherm `next` - 1 to `next`.
Line LineBetween(size_t next, double share) {
    const Line a = LineOf(next - 1), b = LineOf(next);
    const double du = std::lerp(a.du, b.du, share), dv = std::lerp(a.dv, b.dv, share);
    const double length = std::hypot(du, dv);
    return {std::lerp(a.u, b.u, share), std::lerp(a.v, b.v, share), du / length, dv / length};
}

} // namespace

TemperatureTint XYToTemperature(ChromaXY white) {
    const auto [x, y, z] = XYToXYZ(white);
    const double u = 4 * x / (x + 15 * y + 3 * z);
    const double v = 6 * y / (x + 15 * y + 3 * z);
    const auto warmerBy = [&](size_t index) {
        const Line line = LineOf(index);
        return (v - line.v) * line.du - (u - line.u) * line.dv;
    };

    size_t next = 1;
    while (next < kLast && warmerBy(next) > 0)
        ++next;
    const double past = std::max(warmerBy(next - 1), 0.0), ahead = std::max(-warmerBy(next), 0.0);
    const double share = past > 0 ? past / (past + ahead) : 0;

    const double mired = std::lerp(kIsotherms[next - 1].mired, kIsotherms[next].mired, share);
    const Line line = LineBetween(next, share);
    return {kMiredKelvin / std::max(mired, kSmallestMired),
            kTintPerDistance * ((u - line.u) * line.du + (v - line.v) * line.dv)};
}

ChromaXY TemperatureToXY(TemperatureTint light) {
    const double mired = std::min(kMiredKelvin / std::max(light.kelvin, 1.0), kIsotherms[kLast].mired);
    size_t next = 1;
    while (kIsotherms[next].mired < mired)
        ++next;
    const double before = kIsotherms[next - 1].mired;
    const Line line = LineBetween(next, (mired - before) / (kIsotherms[next].mired - before));

    const double u = line.u + line.du * light.tint / kTintPerDistance;
    const double v = line.v + line.dv * light.tint / kTintPerDistance;
    return {1.5 * u / (u - 4 * v + 2), v / (u - 4 * v + 2)};
}

} // namespace raw
