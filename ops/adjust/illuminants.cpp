/*
 * Converts channel gains to a temperature and tint, and a temperature and tint to a matrix that
 * corrects linear camera colours. The first way goes from the camera's neutral colour through XYZ
 * and xy to the nearest lines of the isotherm table. The second goes from the table to xy, adapts
 * D50 to that white, and inverts the path to the camera. Both ways share the table, the tint scale
 * and the camera matrix, so a change to one of these moves both. No state is kept between calls.
 */
#include "ops/adjust/illuminants.h"

#include "platform/isotherms.h"
#include "platform/numbers.h"

#include <algorithm>
#include <cmath>

namespace ops {
namespace {

// ---- Chromaticities

struct Chromaticity {
    double x, y;
};

constexpr Chromaticity kD50{0.3457, 0.3585};
constexpr Matrix3 kBradford{0.8951, 0.2664, -0.1614, -0.7502, 1.7135, 0.0367, 0.0389, -0.0685, 1.0296};

// Linear sRGB to XYZ under D50. The pixels depend on where which of the two is used.
constexpr Matrix3 kCameraToXyz{0.4361, 0.3851, 0.1431, 0.2225, 0.7169, 0.0606, 0.0139, 0.0971, 0.7141};
constexpr Matrix3 kOutputToXyz{0.43607, 0.38515, 0.14307, 0.22249, 0.71687,
                               0.06061, 0.01392, 0.09708, 0.71410};

Chromaticity XyzToXy(const Vector3& xyz) {
    const double sum = xyz[0] + xyz[1] + xyz[2];
    return sum > 0 ? Chromaticity{xyz[0] / sum, xyz[1] / sum} : kD50;
}

Vector3 XyToXyz(Chromaticity color) {
    constexpr double kLeast = 0.01, kMost = 0.99;
    // The limits keep y above zero for the division and leave some Z. Luminance is set to 1: D50
    // gives about 0.9643, 1 and 0.8251.
    double x = std::max(color.x, kLeast), y = std::max(color.y, kLeast);
    if (x + y > kMost) {
        const double scale = kMost / (x + y);
        x *= scale;
        y *= scale;
    }
    return {x / y, 1, (1 - x - y) / y};
}

Matrix3 Diagonal(const Vector3& entries) {
    return {entries[0], 0, 0, 0, entries[1], 0, 0, 0, entries[2]};
}

Matrix3 BradfordMapWhite(Chromaticity from, Chromaticity to) {
    constexpr double kLeastRatio = 0.1;
    const Vector3 before = Times(kBradford, XyToXyz(from));
    Vector3 ratios = Times(kBradford, XyToXyz(to));
    // Scales each cone response from one white to the other. The floor keeps every ratio positive,
    // so that CorrectionFor can invert the matrix.
    for (size_t cone = 0; cone < ratios.size(); ++cone)
        ratios[cone] = std::max(kLeastRatio, ratios[cone] / before[cone]);
    return Times(Inverse(kBradford), Times(Diagonal(ratios), kBradford));
}

// ---- Temperature and tint, by Robertson's method in the CIE 1960 plane

constexpr double kMiredKelvins = 1e6, kTintScale = -3000;

// Searches run from 1 to this index, as each line is mixed with the one before it.
constexpr int32_t kLastIsotherm = std::size(kIsotherms) - 1;

// A line of one temperature: where it crosses the curve of black bodies, and its unit direction.
struct Isotherm {
    double mired, u, v, du, dv;
};

Isotherm IsothermAt(int32_t index) {
    const IsothermRow& row = kIsotherms[index];
    // The direction (1, slope) is divided by its length, so that offsets along the line are true
    // distances in the plane.
    const double length = std::sqrt(1 + row.slope * row.slope);
    return {row.mired, row.u, row.v, 1 / length, row.slope / length};
}

// Between a line and the one before it, which has the weight.
Isotherm IsothermBefore(int32_t index, double weight) {
    const Isotherm a = IsothermAt(index - 1), b = IsothermAt(index);
    const auto mixed = [&](double Isotherm::*field) { return weight * a.*field + (1 - weight) * b.*field; };
    // A mix of two unit directions is shorter than 1, so it is scaled back to unit length.
    const double du = mixed(&Isotherm::du), dv = mixed(&Isotherm::dv), length = std::sqrt(du * du + dv * dv);
    return {mixed(&Isotherm::mired), mixed(&Isotherm::u), mixed(&Isotherm::v), du / length, dv / length};
}

Chromaticity TempTintToXy(Illuminant light) {
    const double mired = kMiredKelvins / light.temperature, offset = light.tint / kTintScale;
    int32_t index = 1;
    while (index < kLastIsotherm && kIsotherms[index].mired <= mired)
        ++index;
    const double upper = kIsotherms[index].mired;
    // Relies on mireds that rise along the table. Between lines at 200 and 225, for example, 205
    // gives the earlier one a weight of 20 / 25 = 0.8. Past the last line the weight turns
    // negative and extends the table.
    const Isotherm line = IsothermBefore(index, (upper - mired) / (upper - kIsotherms[index - 1].mired));
    const double u = line.u + line.du * offset, v = line.v + line.dv * offset;
    return {1.5 * u / (u - 4 * v + 2), v / (u - 4 * v + 2)};
}

Illuminant XyToTempTint(Chromaticity color) {
    const double divisor = 1.5 - color.x + 6 * color.y, u = 2 * color.x / divisor, v = 3 * color.y / divisor;
    const auto distance = [&](int32_t index) {
        const Isotherm line = IsothermAt(index);
        // The signed distance from the line, positive while the colour lies further along the
        // table; the search stops at the first line that it does not pass.
        return (v - line.v) * line.du - (u - line.u) * line.dv;
    };
    int32_t index = 1;
    while (index < kLastIsotherm && distance(index) > 0)
        ++index;
    const double beyond = std::min(distance(index), 0.0);
    const Isotherm line = IsothermBefore(index, index == 1 ? 0 : -beyond / (distance(index - 1) - beyond));
    const double tint = ((u - line.u) * line.du + (v - line.v) * line.dv) * kTintScale;
    // Rounds to steps of 50 kelvins: 5530 gives 111.1, then 111, then 5550.
    return {ToInt(kMiredKelvins / line.mired * 0.02 + 0.5) * 50, ToInt(std::round(tint))};
}

// Below the neutral temperature the primaries of the camera are weighted otherwise, less so for a low tint.
Matrix3 CameraFor(Illuminant light) {
    if (light.temperature > kNeutralLight.temperature)
        return kCameraToXyz;
    constexpr double kWarmRange = 3000, kPlainPerTint = 0.00625;
    Vector3 weights{0.55, 0.35, 2.6}; // at the warmest
    const double warmth = (kNeutralLight.temperature - light.temperature) / kWarmRange;
    const double plain = std::max(kNeutralLight.tint - light.tint, 0) * kPlainPerTint;
    // Every weight is 1 at the neutral temperature, so there is no jump to the plain matrix.
    // Halfway to the warmest, without a lower tint, they are 0.775, 0.675 and 1.8; a tint 80 below
    // neutral halves their departure from 1.
    for (double& weight : weights)
        weight = plain + (1 - plain) * (1 - warmth + weight * warmth);
    return Times(kCameraToXyz, Diagonal(weights));
}

} // namespace

Illuminant Illuminant::Limited() const {
    return {std::clamp(temperature, 2000, 12000), std::clamp(tint, -150, 150)};
}

Illuminant IlluminantOfGains(const Vector3& gains) {
    // Gains turn the camera's grey into equal channels, so grey itself is their reciprocal: 2, 1,
    // 1.6 means 0.5, 1, 0.625. No gain may be zero.
    const Vector3 neutral{1 / gains[0], 1 / gains[1], 1 / gains[2]};
    return XyToTempTint(XyzToXy(Times(kCameraToXyz, neutral))).Limited();
}

WhiteCorrection CorrectionFor(Illuminant light) {
    // Returned exactly, since the camera and output matrices differ slightly and the general path
    // would not give a pure identity.
    if (light == kNeutralLight)
        return {Diagonal({1, 1, 1}), {1, 1, 1}};
    const Vector3 white = XyToXyz(kD50);
    // Read from right to left: XYZ under D50, adapted to the light, then to camera channels.
    Matrix3 toCamera = Times(Inverse(CameraFor(light)), BradfordMapWhite(kD50, TempTintToXy(light)));
    // Makes the largest camera channel of white 1. This must precede the inversion below, so that
    // the matrix and the returned white agree.
    const double scale = 1 / std::ranges::max(Times(toCamera, white));
    for (double& entry : toCamera)
        entry *= scale;
    return {Times(Inverse(kOutputToXyz), Inverse(toCamera)), Times(toCamera, white)};
}

} // namespace ops
