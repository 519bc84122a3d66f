/*
 * Takes samples from the camera's levels to linear work colours in two steps. The first multiplies
 * fullImage once by the camera's white balance and a stretch to 14 bits, with wbRowCounter marking
 * how far it got. The second belongs to each development: BuildColorScale divides the camera's
 * multipliers out again and brings in the record's white balance, profile and saturation, and
 * ScaleColors applies that matrix. Factors are fixed point, with kFixedOne as 1.
 */
#include "raw/core/rendering/color_scale.h"

#include "platform/vector_code.h"
#include "raw/core/context/switches.h"
#include "raw/core/rendering/vector_matrix.h"

#include <cmath>

namespace raw {
namespace {

constexpr int32_t kWorkBits = 14;
constexpr double kSaturationUnit = 96;
constexpr int32_t kHostTemperature = 5000, kHostTint = 10; // the white of a host's picture
constexpr int32_t kLargestFixed = 1 << 28;                 // three of them still add up

int32_t Fixed(double value) {
    return Truncated(value * kFixedOne, -kLargestFixed, kLargestFixed);
}

bool NeedsGains(const RawContext& context) {
    return !context.isX3F && context.wbGains != std::array<uint32_t, 3>{kFixedOne, kFixedOne, kFixedOne};
}

// Gains of 16 bits, which are all but those of pictures with very few levels, go through vector code.
VECTOR_CODE void ScaleRow(uint16_t* row, size_t count, std::array<uint32_t, 3> gains) {
    constexpr size_t kStretch = 16 * kSamplesPerPixel; // the gains repeat after it, and so do the vectors
    size_t done = 0;
    // Within this limit the product of sample and gain fits 32 unsigned bits. With a larger gain
    // `done` stays 0 and the last loop takes the whole row; otherwise it takes the remainder, such
    // as 4 pixels of 100.
    if (std::ranges::max(gains) <= UINT16_MAX) {
        uint16_t repeated[kStretch];
        for (size_t i = 0; i < kStretch; ++i)
            repeated[i] = static_cast<uint16_t>(gains[i % kSamplesPerPixel]);
        for (; done + kStretch <= count; done += kStretch)
            for (size_t i = 0; i < kStretch; ++i)
                row[done + i] = static_cast<uint16_t>(
                    std::min<uint32_t>(uint32_t{row[done + i]} * repeated[i] / kFixedOne, kMaxSample));
    }
    for (; done < count; done += kSamplesPerPixel)
        ScaleChannelsBy(row + done, gains, kMaxSample);
}

// Each row adds up to 1, so grey stays grey. An amount of 0 gives the identity, 48 gives 2 and
// -0.5, and -32 makes every entry a third, which leaves no colour.
Matrix3 SaturationMatrix(int32_t amount) {
    const double other = -amount / kSaturationUnit, own = 1 - 2 * other;
    return {own, other, other, other, own, other, other, other, own};
}

} // namespace

void ComputeWbGains(RawContext& context) {
    // With 12 bits and a whiteLevel of 3000, range is 1.365 and the shift gives 4, so a multiplier
    // of 1 becomes a gain of 5.46 and 3000 lands on 16380.
    const double range =
        context.whiteLevel > 0 ? (std::exp2(context.sampleBits) - 1) / context.whiteLevel : 1;
    for (int c = 0; c < kSamplesPerPixel; ++c)
        context.wbGains[c] = Fixed(
            std::ldexp(UsableMultiplier(context.cameraWbMultipliers[2 - c]), kWorkBits - context.sampleBits) *
            range);
}

void ApplyWbGains(const RawContext& context, PixelBlock image) {
    if (NeedsGains(context))
        ForEachPixel(
            image, [gains = context.wbGains](uint16_t* pixel) { ScaleChannelsBy(pixel, gains, UINT16_MAX); });
}

void ApplyWhiteBalanceGains(RawContext& context, AbortCallback abort) {
    ComputeWbGains(context);
    if (!NeedsGains(context))
        return;
    const std::array<uint32_t, 3> gains = context.wbGains;
    const size_t rowSamples = size_t(context.fullWidth) * kSamplesPerPixel;
    context.wbScaleDone = false;
    const auto scaleRow = [&](int32_t y) {
        ScaleRow(context.fullImage.data() + rowSamples * y, rowSamples, gains);
    };
    // Rows are scaled in place, so each may be done only once; both paths start at wbRowCounter.
    if (!abort.function) { // nobody to ask between the rows
        const int32_t first = context.wbRowCounter;
        ForEachRow(context.fullHeight - first, [&](int32_t y) { scaleRow(first + y); });
        context.wbRowCounter = context.fullHeight;
    }
    while (context.wbRowCounter < context.fullHeight) {
        // The counter moves on before the callback is asked, so an abort leaves this row counted
        // as done.
        scaleRow(context.wbRowCounter++);
        if (abort.WantsStop())
            throw CodedError(kIspAborted);
    }
    context.wbScaleDone = true;
}

void BuildColorScale(const RawContext& context, RecordValues& record) {
    if (!record.IsDirty(kScaleDirty))
        return;
    Vec3 divisors;
    // The samples already carry these multipliers, except for X3F, which NeedsGains leaves out.
    // Dividing the matrix columns by them undoes that.
    for (int c = 0; c < kSamplesPerPixel; ++c)
        divisors[c] = context.isX3F ? 1 : UsableMultiplier(context.cameraWbMultipliers[2 - c]);
    const Matrix3 total = Matrix3Mul(SaturationMatrix(context.modeSaturation),
                                     Matrix3Mul(record.profileMatrix, record.wbMatrixB));
    const bool keepsGray =
        context.hostImageMode && record.temperature == kHostTemperature && record.tint == kHostTint;
    for (int r = 0; r < kSamplesPerPixel; ++r) {
        int32_t* row = &record.scaleMatrix[3 * r];
        for (int c = 0; c < kSamplesPerPixel; ++c)
            row[c] = Fixed(total[3 * r + c] / divisors[c]);
        // Puts what the row lacks to exactly kFixedOne on its diagonal, so that equal samples stay
        // equal despite truncation.
        if (keepsGray)
            row[r] += kFixedOne - (row[0] + row[1] + row[2]);
        // The neutral in scaled samples: 0.5 with a divisor of 2 gives kMaxSample.
        record.clipLevels[r] =
            static_cast<uint16_t>(Truncated(record.wbNeutral[r] * divisors[r] * kMaxSample, 0, UINT16_MAX));
    }
    record.Clear(kScaleDirty);
}

// Only the size of `to` is used, so `from` must have the same layout.
void ScaleColors(PixelBlock from, PixelBlock to, const FixedMatrix& matrix, const ClipLevels& clip) {
    if (SuitsVectorBody(matrix))
        return MultiplyByMatrix(from.samples, to, matrix, clip);
    ForEachPixel(
        to, [=](uint16_t* pixel) { ScaleColor(from.samples + (pixel - to.samples), pixel, matrix, clip); });
}

} // namespace raw
