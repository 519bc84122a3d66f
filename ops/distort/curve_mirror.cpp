// A curve of the user's says where each column or row comes from, or how each distance from the centre is
// magnified or turned.
#include "ops/distort/distort.h"
#include "ops/distort/remapping.h"

#include <cmath>

using namespace ops;

namespace {

constexpr int32_t kLastInput = 255;

// Interpolates between neighbouring values: with 20 at 10 and 40 at 11, input 10.25 gives 0.75 *
// 20 + 0.25 * 40 = 25. Input must not be negative. At the last entry the second term is dropped,
// so nothing is read past the curve, even if summed steps land slightly above 255.
double CurveAt(const uint8_t* curve, double input) {
    const int32_t below = std::min(static_cast<int32_t>(input), kLastInput);
    return (below + 1 - input) * curve[below] + (below < kLastInput ? (input - below) * curve[below + 1] : 0);
}

// Spreads the length over the curve's inputs and scales its values back to positions. With 41
// columns and a falling curve, column 3 has input 19.125 and value 235.875, so it reads column 37.
std::vector<int32_t> SourcesAlong(const uint8_t* curve, int32_t length) {
    // A length of 1 would make the step below divide by zero. With last raised to 1, the cap at
    // length - 1 keeps the source at 0.
    const int32_t last = std::max(length, 2) - 1;
    std::vector<int32_t> sources(length);
    double input = 0;
    for (int32_t& source : sources) {
        source = std::min(static_cast<int32_t>(CurveAt(curve, input) * last * (1.0 / kLastInput) + 0.5),
                          length - 1);
        input += double{kLastInput} / last;
    }
    return sources;
}

// What counts is how far the input leads the curve's value. A lead of 100 doubles the scale or
// makes half a turn, -100 halves the scale or turns the other way, and 0 changes nothing. Entry 0
// stays zero.
RadialTable TableOfCurve(const uint8_t* curve, bool turns) {
    RadialTable table{};
    for (int32_t i = 1; i < kRadialSteps; ++i) {
        const double input = i * (double{kLastInput} / kRadialSteps), lead = input - CurveAt(curve, input);
        const double angle = lead * 0.031415926535897934,
                     scale = lead >= 0 ? 1 + lead * 0.01 : 1 / (1 - lead * 0.01);
        table[i] = {static_cast<LONG>((turns ? std::cos(angle) : scale) * kRadialOne),
                    turns ? static_cast<LONG>(std::sin(angle) * kRadialOne) : 0};
    }
    return table;
}

} // namespace

ZelLayer* zopZelicMirror(ZelLayer* layer, const ZelicMirrorParams* params, FilterProgress* progress,
                         int32_t* error) {
    return Operation(error, [&] {
        Require(params && params->curve && params->mode >= kMirrorColumns && params->mode <= kMirrorTurn);
        Require(params->unused >= 0 && params->unused <= 8);
        CheckLayer(layer, kDistortFormats);

        // Relies on the order of CurveMirrorMode: the modes within the ellipse come last.
        if (params->mode >= kMirrorMagnify)
            return RemapRadially(layer, TableOfCurve(params->curve, params->mode == kMirrorTurn),
                                 Upwards::kNo, progress);
        const bool isColumns = params->mode == kMirrorColumns;
        const RECT bounds = BoundsOf(layer);
        // Worked out once per column or row, so each pixel costs just a lookup.
        const std::vector<int32_t> sources =
            SourcesAlong(params->curve, isColumns ? bounds.right : bounds.bottom);
        return RemapLayer(layer, {progress}, Masking::kCopy, [&](int32_t x, int32_t y) {
            return isColumns ? POINT{sources[x], y} : POINT{x, sources[y]};
        });
    });
}
