// Curves for one channel or for all: highlights, midtones and shadows, and a few levels.
#include "ops/adjust/adjust.h"
#include "ops/frame/operation.h"
#include "ops/frame/tables.h"

#include <cmath>

using namespace ops;

namespace {

// Midtones of 100 give a gamma of 0.55 and -100 one of 4.5, so the gamma stays positive over the
// whole clamped range.
constexpr double kGammaPerLighter = 0.0045, kGammaPerDarker = 0.035;

OwnedLayer MapChannel(ZelLayer* layer, const ByteTable& table, int32_t choice, const Progress& progress) {
    // Grey has a single channel, so the choice does not matter there.
    if (choice == kChannelAll || DepthOf(layer) == kPixel8)
        return MapThrough(layer, table, {progress});
    // The channels not chosen pass through an identity table; a choice that matches none of the
    // three leaves all of them as they are.
    const auto tableFor = [&](int32_t channel) { return channel == choice ? table : IdentityTable(); };
    return MapThrough(layer, {tableFor(kChannelBlue), tableFor(kChannelGreen), tableFor(kChannelRed)},
                      {progress});
}

ByteTable ToneTable(const ToneAdjustParams& params) {
    const int32_t highlights = std::clamp(params.highlights, -100, 100);
    const int32_t midtones = std::clamp(params.midtones, -100, 100);
    const int32_t shadows = std::clamp(params.shadows, -100, 100);
    const double gamma = 1 - (midtones >= 0 ? kGammaPerLighter : kGammaPerDarker) * midtones;
    // Positive highlights and negative shadows narrow the input range, which adds contrast; the
    // opposite signs narrow the output range. The input limits stay within 0 to 100 and 155 to
    // 255, so their difference is at least 55 and can be divided by.
    const int32_t inLow = std::max(-shadows, 0), inHigh = 255 - std::max(highlights, 0);
    const int32_t outLow = std::max(shadows, 0), outHigh = 255 - std::max(-highlights, 0);
    return TableOf([&](int32_t value) {
        // Keeps the base of the power between 0 and 1. With shadows -50, highlights 55 and
        // midtones 0 the limits are 50 and 200, and 125 gives 0.5 * 255 + 0.5, cut to 128.
        if (value <= inLow || value >= inHigh)
            return value <= inLow ? 0 : 255;
        const double share = std::pow(double(value - inLow) / (inHigh - inLow), gamma);
        return outLow + static_cast<int32_t>(share * (outHigh - outLow) + 0.5);
    });
}

ByteTable ReductionTable(int32_t levels) {
    // A single level leaves no gap to divide by, and is made all white below.
    const int32_t gaps = std::clamp(levels, 1, 128) - 1;
    if (gaps == 0)
        return TableOf([](int32_t) { return 255; });
    // 255 / gaps, rounded. Four levels give a step of 85, and 100 becomes 85 * (142 / 85) = 85.
    // The top level can miss 255: eight levels give a step of 36 and end at 252.
    const int32_t step = (gaps / 2 + 255) / gaps;
    return TableOf([&](int32_t value) { return step * ((value + step / 2) / step); });
}

} // namespace

ZelLayer* zopToneAdjustment(ZelLayer* layer, const ToneAdjustParams* params, FilterProgress* progress,
                            int32_t* error) {
    return Operation(error, [&] {
        Require(params);
        CheckLayer(layer, kGrey8 | kColor24);
        return MapChannel(layer, ToneTable(*params), params->channel, progress);
    });
}

ZelLayer* zopColorReduction(ZelLayer* layer, const ColorReductionParams* params, FilterProgress* progress,
                            int32_t* error) {
    return Operation(error, [&] {
        Require(params);
        CheckLayer(layer, kColor24);
        return MapChannel(layer, ReductionTable(params->levels), params->channel, progress);
    });
}
