/*
 * Converts between a light, given as temperature and tint, and the multipliers that turn its
 * colour grey, and estimates such multipliers from the picture itself. XYZToCamera supplies the
 * matrix for a light to both directions: TempTintToWhiteBalance uses it once, while
 * WhiteBalanceToTempTint has to repeat it, since the matrix depends on the answer.
 * EstimateWhiteBalance averages unclipped samples and shares Normalized and MultipliersFor with
 * the first. Colours are red, green, blue while they are worked on, but wbNeutral and wbMatrixB
 * are stored reversed.
 */
#include "raw/core/parameters/camera_white.h"

#include "raw/core/color/temperature.h"

#include <cmath>

namespace raw {
namespace {

// Both are whole numbers that rounding in WhiteBalanceToTempTint can produce, so the shortcut in
// TempTintToWhiteBalance can compare for equality.
constexpr int32_t kD50Kelvin = 5000, kD50Tint = 10;
constexpr int32_t kKelvinStep = 10;
constexpr int32_t kSearchRounds = 30;
// An extreme light lies outside a camera's gamut, where a channel would come out at or below 0.
constexpr double kSmallestNeutral = 0.001;

const Matrix3& XYZToProPhoto() {
    return BuiltInSpace(kIspProPhotoRgb).fromXYZ;
}

// Two sound matrices can blend into one without an inverse.
Matrix3 InverseOrIdentity(const Matrix3& matrix) {
    return Matrix3Invert(matrix).value_or(kIdentity);
}

// The largest becomes 1.
Vec3 Normalized(Vec3 values) {
    const double largest = Vec3MaxComponent(values);
    // Written as a negation so that a NaN is caught too. Black, negative or infinite input becomes
    // plain white instead of spreading through the matrices.
    if (!(largest > 0) || !std::isfinite(values[0] + values[1] + values[2]))
        return {1, 1, 1};
    for (double& value : values)
        value = std::max(value / largest, kSmallestNeutral);
    return values;
}

Vec3 DividedBy(Vec3 color, const Multipliers& multipliers) {
    // A multiplier of about 0 means that none is known; it counts as 1, which also avoids dividing
    // by zero.
    for (int k = 0; k < 3; ++k)
        color[k] /= multipliers[k] > kNegligible ? multipliers[k] : 1;
    return color;
}

struct Samples {
    const uint16_t* first;
    int32_t perPixel;
    int32_t rowPixels;
    Rect visible;
    uint32_t pattern; // with one sample a pixel
    int32_t white;
};

// Red, green, blue. A pixel, or a 2 x 2 cell of a mosaic, counts only if none of its samples is clipped.
Vec3 UnclippedMean(const Samples& samples) {
    const bool mosaic = samples.perPixel == 1;
    const int32_t side = mosaic ? 2 : 1;
    const size_t stride = static_cast<size_t>(samples.rowPixels) * samples.perPixel;
    // Offsets of the four samples in a cell. A pixel of three samples repeats its second one, so
    // that the loops can treat both layouts as four.
    const std::array<size_t, 4> places = {0, 1, mosaic ? stride : 2, mosaic ? stride + 1 : 1};
    std::array<uint64_t, 4> sums{}, counts{};
    for (int32_t y = samples.visible.top; y + side <= samples.visible.bottom; y += side) {
        // Summed by place first: x moves in whole cells, so a place keeps its colour along the row
        // and FilterColor is needed just once per place and row.
        std::array<uint64_t, 4> rowSums{};
        uint64_t cells = 0;
        for (int32_t x = samples.visible.left; x + side <= samples.visible.right; x += side) {
            const uint16_t* cell = samples.first + y * stride + x * samples.perPixel;
            // One clipped sample drops the whole cell, so that the means of the colours come from
            // the same spots.
            if (std::max({cell[places[0]], cell[places[1]], cell[places[2]], cell[places[3]]}) >=
                samples.white)
                continue;
            for (int k = 0; k < 4; ++k)
                rowSums[k] += cell[places[k]];
            ++cells;
        }
        for (int k = 0; k < 4; ++k) {
            // Place k lies k / 2 rows down and k % 2 columns across. For three samples the
            // repeated one goes to slot 3, which the means do not read.
            const int32_t color =
                mosaic ? FilterColor(samples.pattern, y + k / 2, samples.visible.left + k % 2) : k;
            sums[color] += rowSums[k];
            counts[color] += cells;
        }
    }
    // This also covers a picture with no usable cell, so the counts divided by below are not 0.
    if (!sums[0] || !sums[1] || !sums[2])
        return {1, 1, 1};
    const auto mean = [&](int color) { return static_cast<double>(sums[color]) / counts[color]; };
    return {mean(2), mean(1), mean(0)};
}

Vec3 MeanOfRawSamples(const RawContext& context) {
    const Rect visible = {context.leftMargin, context.leftMargin + context.visibleWidth, context.topMargin,
                          context.topMargin + context.visibleHeight};
    const int32_t perPixel = context.sampleLayout == kThreeSamples ? kSamplesPerPixel : 1;
    // Once white balance has been scaled into the samples, they clip at kMaxSample and no longer
    // at whiteLevel.
    return UnclippedMean({context.rawSamples.data(), perPixel, context.rawWidth, visible,
                          context.filterPattern, context.wbScaleDone ? kMaxSample : context.whiteLevel});
}

Vec3 MeanOfFullImage(const RawContext& context) {
    const Rect visible = {
        context.visibleLeft, context.visibleLeft + context.orientedWidth / context.fullAspectX,
        context.visibleTop, context.visibleTop + context.orientedHeight / context.fullAspectY};
    return UnclippedMean({context.fullImage.data(), kSamplesPerPixel, context.fullWidth, visible, 0,
                          context.wbScaleDone ? kMaxSample : context.whiteLevel});
}

} // namespace

Matrix3 XYZToCamera(const Calibration& calibration, double kelvin) {
    if (calibration.mode <= 0)
        return XYZToProPhoto();
    // Temperatures out of order cannot be blended between; refusing them here also keeps the
    // divisor below above 0.
    if (calibration.mode == 1 || calibration.kelvin1 >= calibration.kelvin2)
        return calibration.matrix1;
    // The blend is linear in 1 / kelvin: 1 at kelvin1, 0 at kelvin2. With 2500 and 5000, a light
    // of 4000 gives 0.00005 / 0.0002 = 0.25. Lights beyond either end are clamped to it.
    const double weight =
        (1 / kelvin - 1 / calibration.kelvin2) / (1 / calibration.kelvin1 - 1 / calibration.kelvin2);
    return Matrix3Lerp(std::clamp(weight, 0.0, 1.0), calibration.matrix1, calibration.matrix2);
}

Multipliers MultipliersFor(const Vec3& neutral) {
    // The largest multiplier is 1, so no channel is raised: (0.5, 1, 0.25) gives 0.5, 0.25 and 1.
    // The values must be above 0, which Normalized sees to.
    const double smallest = std::min({neutral[0], neutral[1], neutral[2]});
    Multipliers multipliers;
    for (int k = 0; k < 3; ++k)
        multipliers[k] = static_cast<float>(smallest / neutral[k]);
    return multipliers;
}

// The matrix depends on the light that is sought, so the answer is approached from D50.
void WhiteBalanceToTempTint(const RawContext& context, RecordValues& record) {
    // The colour of grey under the light is the reciprocal of the multipliers.
    const Vec3 neutral = DividedBy({1, 1, 1}, record.wbMultipliers);
    TemperatureTint light = XYToTemperature(kD50White);
    // A fixed number of rounds, with no test for convergence. Where the calibration has a single
    // matrix, the first round already gives the answer.
    for (int32_t round = 0; round < kSearchRounds; ++round) {
        const Matrix3 cameraToXYZ = InverseOrIdentity(XYZToCamera(context.calibration, light.kelvin));
        light = XYToTemperature(XYZToXY(Matrix3MulVec3(cameraToXYZ, neutral)));
    }
    record.temperature = static_cast<int32_t>(std::lround(light.kelvin / kKelvinStep)) * kKelvinStep;
    record.tint = static_cast<int32_t>(std::lround(light.tint));
}

void TempTintToWhiteBalance(const RawContext& context, RecordValues& record) {
    // The host's own pixels are balanced already, and must pass through exactly.
    if (context.calibration.mode <= 0 && record.temperature == kD50Kelvin && record.tint == kD50Tint) {
        record.wbMultipliers = {1, 1, 1};
        record.wbNeutral = {1, 1, 1};
        record.wbMatrixA = XYZToProPhoto();
        record.wbMatrixB = kIdentity;
        return;
    }

    const ChromaXY white =
        TemperatureToXY({static_cast<double>(record.temperature), static_cast<double>(record.tint)});
    // At least 1, because the blend divides by the temperature.
    const Matrix3 toCamera = XYZToCamera(context.calibration, std::max(record.temperature, 1));
    const Vec3 neutral = Normalized(Matrix3MulVec3(toCamera, XYToXYZ(white)));
    record.wbMultipliers = MultipliersFor(neutral);
    record.wbNeutral = {neutral[2], neutral[1], neutral[0]};
    record.wbMatrixA = toCamera;

    // The inner product takes colours from D50 to the light's white and on to the camera. Its
    // inverse therefore leads from the camera back to D50, and from there to ProPhoto.
    const Matrix3 toProPhoto = Matrix3Mul(
        XYZToProPhoto(), InverseOrIdentity(Matrix3Mul(toCamera, MapWhiteMatrix(kD50White, white))));
    // Scaling each row by what the neutral yields makes grey come out as 1, 1, 1.
    Vec3 scales = Matrix3MulVec3(toProPhoto, neutral);
    for (double& scale : scales)
        scale = scale > kNegligible ? 1 / scale : 1;
    record.wbMatrixB = Matrix3CopyReversed(Matrix3Mul(Matrix3Diagonal(scales), toProPhoto));
}

void EstimateWhiteBalance(RawContext& context) {
    // A first multiplier other than 0 marks the estimate as done, so later calls keep it.
    if (context.autoWbMultipliers[0] != 0 || (!context.rawSamples && !context.fullImageReady))
        return;
    Vec3 mean = context.rawSamples ? MeanOfRawSamples(context) : MeanOfFullImage(context);
    // Scaled samples already carry the camera's multipliers; these are divided out to get back to
    // the unbalanced colour.
    if (context.wbScaleDone)
        mean = DividedBy(mean, context.cameraWbMultipliers);
    context.autoWbMultipliers = MultipliersFor(Normalized(mean));
}

} // namespace raw
