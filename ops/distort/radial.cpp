// Bubble, pinch, bulge and whirl: within the ellipse, a pixel comes from its own place scaled and turned
// about the centre, by a table over its squared distance from there.
#include "ops/distort/remapping.h"

#include <bit>
#include <cmath>
#include <complex>
#include <numbers>

using namespace ops;

namespace {

constexpr int32_t kStepBits = 9, kSteps = 1 << kStepBits, kOne = 16384;

// Scale and turn as one complex factor, for a squared radius between 0 and 1.
using Factor = std::complex<double>;
using Profile = Factor (*)(const RadialParams& params, double squared);

Factor Scaling(const RadialParams& params, double squared) {
    const double radius = std::sqrt(squared);
    switch (params.profile) {
    case kRadialPinched:
        return kOne / std::pow(squared, 0.003 * params.amount);
    case kRadialSphere:
        return kOne * 2 * std::asin(radius) / (std::numbers::pi * radius);
    }
    return kOne * std::pow(squared, 0.0075 * params.amount);
}

Factor Whirling(const RadialParams& params, double squared) {
    const double radius = std::sqrt(squared);
    const auto turn = [](double angle) { return Factor(kOne * std::cos(angle), kOne * std::sin(angle)); };
    switch (params.profile) {
    case kWhirlAtRim:
        return turn(0.12566370614359174 * params.amount * squared);
    case kWhirlAtCentre:
        return turn(-0.06283185307179587 * params.amount * (radius - 1) * (radius - 1));
    case kWhirlQuarterTurn:
        return {kOne * (1 - squared) / (1 + squared), 2 * kOne * radius / (1 + squared)};
    }
    return {kOne * (1 - radius), kOne * std::sqrt(2 * radius * (1 - radius))};
}

// For each column or row, its share of the table's index. Large layers get a coarser one.
std::vector<int32_t> SquaredSteps(int64_t side, int64_t otherSide) {
    const int64_t squared = (side - 1) * (side - 1);
    const int32_t bits =
        std::min<int32_t>(std::bit_width(uint64_t(squared + (otherSide - 1) * (otherSide - 1))), 31);
    const int32_t shift = std::min(31 - bits, kStepBits);
    const int64_t divisor = std::max<int64_t>(squared >> (kStepBits - shift), 1);
    std::vector<int32_t> steps(side);
    for (int64_t i = 0; i < side; ++i)
        steps[i] = static_cast<int32_t>(((2 * i + 1 - side) * (2 * i + 1 - side) << shift) / divisor);
    return steps;
}

HANDLE Radial(HANDLE layer, const RadialParams* params, Profile profile, FilterProgress* progress,
              int32_t* error) {
    return Operation(error, [&] {
        Require(params && params->amount >= 1 && params->amount <= 100);
        CheckLayer(layer, kDistortFormats);

        POINT table[kSteps] = {};
        for (int32_t i = 1; i < kSteps; ++i) {
            const Factor factor = profile(*params, double(i) / kSteps);
            table[i] = {static_cast<LONG>(factor.real()), static_cast<LONG>(factor.imag())};
        }
        const RECT bounds = BoundsOf(layer);
        const int64_t width = bounds.right, height = bounds.bottom;
        const std::vector<int32_t> across = SquaredSteps(width, height), down = SquaredSteps(height, width);
        return RemapLayer(layer, {progress}, Masking::kCopy, [&](int32_t x, int32_t y) -> POINT {
            const int32_t step = across[x] + down[y];
            if (step >= kSteps)
                return {x, y};
            // In half pixels from the centre, upwards.
            const int64_t u = 2 * x + 1 - width, v = height - 1 - 2 * y;
            const auto [cosine, sine] = table[std::max(step, 1)];
            return Limited((cosine * u - sine * v + width * kOne - kOne / 2) >> 15,
                           height - 1 - ((sine * u + cosine * v + height * kOne - kOne / 2) >> 15), bounds);
        });
    });
}

} // namespace

HANDLE zopBubble(HANDLE layer, const RadialParams* params, FilterProgress* progress, int32_t* error) {
    return Radial(layer, params, Scaling, progress, error);
}

HANDLE zopPinch(HANDLE layer, const RadialParams* params, FilterProgress* progress, int32_t* error) {
    return Radial(layer, params, Scaling, progress, error);
}

HANDLE zopBulge(HANDLE layer, const RadialParams* params, FilterProgress* progress, int32_t* error) {
    return Radial(layer, params && params->profile == kRadialBulged ? params : nullptr, Scaling, progress,
                  error);
}

HANDLE zopWhirl(HANDLE layer, const RadialParams* params, FilterProgress* progress, int32_t* error) {
    return Radial(layer, params, Whirling, progress, error);
}
