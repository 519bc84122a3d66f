/*
 * Turns sRGB samples into linear light and back, by formula for single values and by tables for
 * whole pictures. Each pair of tables samples the two formulas once, at the first call that asks
 * for it, and is shared from then on.
 */
#include "ops/adjust/linear_light.h"

#include <cmath>

namespace ops {
namespace {

constexpr double kToeSlope = 12.92, kExponent = 2.4, kOffset = 0.055, kScale = 1.055;
constexpr double kLastToeSample = 0.03928, kLastToeLight = 0.00304;

SampleTable Sampled(double (*curve)(double), int32_t lastIndex, int32_t lastValue) {
    // One entry more than the last index, so that both ends are in the table. From 255 to 4095,
    // sample 128 becomes light 884.
    SampleTable table(lastIndex + 1);
    for (int32_t i = 0; i <= lastIndex; ++i)
        table[i] = static_cast<uint16_t>(curve(double(i) / lastIndex) * lastValue + 0.5);
    return table;
}

Transfer TransferOf(int32_t maxSample, int32_t maxLight) {
    return {Sampled(SrgbToLinear, maxSample, maxLight), Sampled(LinearToSrgb, maxLight, maxSample)};
}

} // namespace

double SrgbToLinear(double sample) {
    return sample <= kLastToeSample ? sample / kToeSlope : std::pow((sample + kOffset) / kScale, kExponent);
}

double LinearToSrgb(double light) {
    return light <= kLastToeLight ? kToeSlope * light : kScale * std::pow(light, 1 / kExponent) - kOffset;
}

const Transfer& Transfer8() {
    static const Transfer transfer = TransferOf(255, 4095);
    return transfer;
}

const Transfer& Transfer16() {
    static const Transfer transfer = TransferOf(65535, 65535);
    return transfer;
}

} // namespace ops
