// Bubble, pinch, bulge and whirl: within the ellipse, a pixel comes from its own place scaled and turned
// about the centre, by a table over its squared distance from there.
#include "ops/distort/distort.h"
#include "ops/distort/remapping.h"

#include <cmath>
#include <complex>
#include <numbers>

using namespace ops;

namespace {

// Scale and turn as one complex factor, for a squared radius between 0 and 1.
using Factor = std::complex<double>;
using Profile = Factor (*)(const RadialParams& params, double squared);

// Fills a table of complex factors from a formula chosen by the caller's profile, then hands it to
// RemapRadially, which multiplies a pixel's offset from the centre by its entry. Scaling yields
// real factors, which move the source place along the radius; Whirling yields factors that also
// turn it. Radial checks the parameters before either formula runs.
Factor Scaling(const RadialParams& params, double squared) {
    const double radius = std::sqrt(squared);
    switch (params.profile) {
    case kRadialPinched:
        // Never below kRadialOne, so places lie farther out. Amount 100 at squared 0.25 gives
        // 0.25^-0.3, about 1.52.
        return kRadialOne / std::pow(squared, 0.003 * params.amount);
    case kRadialSphere:
        return kRadialOne * 2 * std::asin(radius) / (std::numbers::pi * radius);
    }
    // Never above kRadialOne, so places lie nearer the centre. Amount 100 at squared 0.25 gives
    // 0.25^0.75, about 0.354: radius 0.5 reads from 0.177.
    return kRadialOne * std::pow(squared, 0.0075 * params.amount);
}

Factor Whirling(const RadialParams& params, double squared) {
    const double radius = std::sqrt(squared);
    const auto turn = [](double angle) {
        return Factor(kRadialOne * std::cos(angle), kRadialOne * std::sin(angle));
    };
    switch (params.profile) {
    case kWhirlAtRim:
        // At amount 100 this is two full turns at the rim and half a turn at radius 0.5.
        return turn(0.12566370614359174 * params.amount * squared);
    case kWhirlAtCentre:
        return turn(-0.06283185307179587 * params.amount * (radius - 1) * (radius - 1));
    case kWhirlQuarterTurn:
        // The length stays kRadialOne, so this only turns: radius 0.5 gives 0.6 and 0.8, and the
        // rim a quarter turn. The amount plays no part.
        return {kRadialOne * (1 - squared) / (1 + squared), 2 * kRadialOne * radius / (1 + squared)};
    }
    // The squared length is 1 - squared, so places near the rim come from near the centre.
    return {kRadialOne * (1 - radius), kRadialOne * std::sqrt(2 * radius * (1 - radius))};
}

ZelLayer* Radial(ZelLayer* layer, const RadialParams* params, Profile profile, FilterProgress* progress,
                 int32_t* error) {
    return Operation(error, [&] {
        Require(params && params->amount >= 1 && params->amount <= 100);
        CheckLayer(layer, kDistortFormats);

        RadialTable table{};
        // Entry 0 stays zero, because the sphere formula would divide zero by zero there.
        // RemapRadially uses entry 1 in its place.
        for (int32_t i = 1; i < kRadialSteps; ++i) {
            const Factor factor = profile(*params, double(i) / kRadialSteps);
            table[i] = {static_cast<LONG>(factor.real()), static_cast<LONG>(factor.imag())};
        }
        return RemapRadially(layer, table, Upwards::kYes, progress);
    });
}

} // namespace

ZelLayer* zopBubble(ZelLayer* layer, const RadialParams* params, FilterProgress* progress, int32_t* error) {
    return Radial(layer, params, Scaling, progress, error);
}

ZelLayer* zopPinch(ZelLayer* layer, const RadialParams* params, FilterProgress* progress, int32_t* error) {
    return Radial(layer, params, Scaling, progress, error);
}

ZelLayer* zopBulge(ZelLayer* layer, const RadialParams* params, FilterProgress* progress, int32_t* error) {
    // Any other profile is turned into null, which the check in Radial refuses.
    return Radial(layer, params && params->profile == kRadialBulged ? params : nullptr, Scaling, progress,
                  error);
}

ZelLayer* zopWhirl(ZelLayer* layer, const RadialParams* params, FilterProgress* progress, int32_t* error) {
    return Radial(layer, params, Whirling, progress, error);
}
