// Levels: a range of samples is stretched to another with a gamma between, for each channel and for all.
#include "ops/adjust/adjust.h"
#include "ops/frame/operation.h"
#include "ops/frame/tables.h"

#include <cmath>

using namespace ops;

namespace {

// The ends are clamped to 0 to 255, and a gamma of zero or less counts as 1, so the exponent is
// never the result of a division by zero.
ByteTable LevelsTable(const LevelsParams& params) {
    const int32_t low = std::clamp(params.inLow, 0, 255), high = std::clamp(params.inHigh, 0, 255);
    const double exponent = params.gamma > 0 ? 1 / params.gamma : 1;
    return TableOf([&](int32_t value) -> double {
        // Values at or beyond an end are settled here, which leaves high greater than low for the
        // division below. With both at 128, 127 gives outLow and 128 outHigh.
        if (value >= high || value <= low)
            return static_cast<uint8_t>(value >= high ? params.outHigh : params.outLow);
        const double share = std::pow(double(value - low) / (high - low), exponent);
        // The 0.5 is for rounding. From 10 to 240 with gamma 1.2 onto 0 to 255, 125 lies half way
        // and comes to 143.6.
        return share * (double(params.outHigh) - params.outLow) + params.outLow + 0.5;
    });
}

} // namespace

void zopLevels8Bit(uint8_t* table, const LevelsParams* params) {
    if (table && params)
        std::ranges::copy(LevelsTable(*params), table);
}

ZelLayer* zopLevels(ZelLayer* layer, const LevelsParams* params, FilterProgress* progress, int32_t* error) {
    return Operation(error, [&] {
        Require(params);
        const int32_t bits = CheckLayer(layer, kGrey8 | kColor24);

        const Walk walk{Progress(progress).FromZero()};
        // The first entry is for all channels. Colour reads three more behind it, grey reads no
        // further.
        const ByteTable master = LevelsTable(params[0]);
        if (bits == kPixel8)
            return MapThrough(layer, master, walk);
        ChannelTables tables;
        for (int32_t channel = 0; channel < kChannels; ++channel) {
            const ByteTable own = LevelsTable(params[1 + channel]);
            // The channel's own levels come first and the common ones after, joined so that each
            // sample is looked up once.
            tables[channel] = TableOf([&](int32_t value) { return master[own[value]]; });
        }
        return MapThrough(layer, tables, walk);
    });
}
