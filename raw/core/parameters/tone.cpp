// The parameters of tone: exposure, levels, curves and Delight.
#include "raw/core/parameters/tone.h"

#include "raw/core/context/switches.h"
#include "raw/core/parameters/setting.h"
#include "raw/raw.h"

namespace raw {
namespace {

// In EV, to either side of 0, so the gain stays between 1/16 and 16.
constexpr double kLargestExposure = 4;
constexpr float kSmallestGamma = 0.1f, kLargestGamma = 9.99f;
constexpr Range kDelightSecond = {10, 90}, kDelightThird = {16, 48};
constexpr int32_t kShadowPoint = 25, kMidPoint = 50, kHighlightPoint = 75;

// The host's integer v is stored as (v - zero) * step + offset.
struct Scale {
    Range range;
    double zero, step, offset;

    float Stored(int32_t value) const { return static_cast<float>((value - zero) * step + offset); }

    // Solves the formula for v: contrast stored as 1.25 gives (1.25 - 1) / 0.005 = 50. The limits
    // come before the rounding, so that lround gets a number that fits.
    int32_t Exported(float stored) const {
        return static_cast<int32_t>(
            std::lround(std::clamp<double>((stored - offset) / step + zero, range.low, range.high)));
    }

    // Tells whether anything changed.
    bool Store(int32_t value, float& field, bool& automatic) const {
        // Compared before the limits apply and before the field is overwritten. A brightness of
        // 150 is stored as 1 but compared as 1.5, so giving it again is a change again.
        const bool changes = automatic || field != Stored(value);
        field = Stored(range.Limit(value));
        automatic = false;
        return changes;
    }
};
// Shadows of 5 are stored as 0, 0 as -0.005 and 100 as 0.095.
constexpr Scale kShadowsScale = {kPercent, 5, 0.001, 0};
constexpr Scale kBrightnessScale = {kSignedPercent, 0, 0.01, 0};
constexpr Scale kContrastScale = {kSignedPercent, 0, 0.005, 1};

} // namespace

int32_t SetManualExposure(RecordValues& record, float ev) {
    if (std::isnan(ev))
        return kIspBadArgument;
    // Each EV doubles the gain: 1 gives 2, -2 gives 0.25, and 6 is cut to 4, which gives 16.
    const float gain =
        static_cast<float>(std::exp2(std::clamp<double>(ev, -kLargestExposure, kLargestExposure)));
    // A value beyond the limits is not held to be a repeat, and neither is the current gain while
    // it is automatic, for that mode has to end.
    if (!record.autoExposure && std::abs(ev) <= kLargestExposure && NearlyEqual(gain, record.exposureGain))
        return kIspOk;
    record.exposureGain = gain;
    record.autoExposure = false;
    record.Raise(kExposureChanged);
    return kIspOk;
}

void SetManualShadows(RecordValues& record, int32_t value) {
    if (kShadowsScale.Store(value, record.shadows, record.autoShadows))
        record.Raise(kToneChanged);
}

void SetManualBrightness(RecordValues& record, int32_t value) {
    if (kBrightnessScale.Store(value, record.brightness, record.autoBrightness))
        record.Raise(kToneChanged);
}

void SetManualContrast(RecordValues& record, int32_t value) {
    if (kContrastScale.Store(value, record.contrast, record.autoContrast))
        record.Raise(kContrastChanged);
}

float ExportedExposure(float gain) {
    // A gain of 1.5 is 0.58496 EV and reads as 0.58. A gain of 0 has the logarithm minus infinity,
    // which the limits turn into -4.
    const double ev = std::round(std::log2(gain) * 100.0) * 0.01;
    return static_cast<float>(std::clamp(ev, -kLargestExposure, kLargestExposure));
}

int32_t ExportedShadows(float stored) {
    return kShadowsScale.Exported(stored);
}

int32_t ExportedBrightness(float stored) {
    return kBrightnessScale.Exported(stored);
}

int32_t ExportedContrast(float stored) {
    return kContrastScale.Exported(stored);
}

bool StoreHighLightAndShadow(const RawContext& context, RecordValues& record, int32_t highLight,
                             int32_t shadow) {
    if (!switches.isFilllight || (highLight == record.highLight && shadow == record.shadow))
        return false;
    // Looks at the old values, so it must come before they are replaced. Going from 0 and 0 to 30
    // and 0 raises these flags too; going on to 40 and 0 does so only if fillLightSource is
    // missing.
    if ((record.highLight == 0 && record.shadow == 0) || !context.fillLightSource)
        record.Raise(kRawEditDirty | kSourceDirty);
    record.highLight = kPercent.Limit(highLight);
    record.shadow = kPercent.Limit(shadow);
    record.Raise(kHighlightShadowDirty | kGroupsDirty);
    return true;
}

HighlightsShadowsParam Limited(HighlightsShadowsParam values) {
    for (int32_t* amount : {&values.highlights, &values.lights, &values.darks, &values.shadows})
        *amount = kSignedPercent.Limit(*amount);
    // The three points count only together: they must rise strictly within 1..99. 25, 80 and 75 do
    // not, so they become 25, 50 and 75.
    if (!(0 < values.shadowPoint && values.shadowPoint < values.midPoint &&
          values.midPoint < values.highlightPoint && values.highlightPoint < 100)) {
        values.shadowPoint = kShadowPoint;
        values.midPoint = kMidPoint;
        values.highlightPoint = kHighlightPoint;
    }
    return values;
}

} // namespace raw

using namespace raw;

int32_t ispSetParamLevel(RawImageInfo* info, uint16_t black, uint16_t white, float gamma, int32_t channel) {
    // A NaN gamma would never equal the stored one and would pass the clamp as it is.
    if (channel < 0 || channel >= kIspChannelCount || std::isnan(gamma))
        return kIspBadArgument;
    return WithRecord(info, [&](ParamRecord& record) {
        if (black == record.levelBlack[channel] && white == record.levelWhite[channel] &&
            NearlyEqual(gamma, record.levelGamma[channel]))
            return;
        record.levelBlack[channel] = std::min<uint16_t>(black, kMaxLevel);
        record.levelWhite[channel] = std::min<uint16_t>(white, kMaxLevel);
        record.levelGamma[channel] = std::clamp(gamma, kSmallestGamma, kLargestGamma);
        record.Raise(kLevelsDirty | kFinishDirty);
    });
}

int32_t ispSetParamCurve(RawImageInfo* info) {
    // No values come in here. The call only raises the flags that changed levels raise.
    return WithRecord(info, [](ParamRecord& record) { record.Raise(kLevelsDirty | kFinishDirty); });
}

int32_t ispSetParamLinearAdjust(RawImageInfo* info, int32_t low, int32_t high) {
    const Range range = {std::max(low, 0), std::min(high, kMaxLevel)};
    // Checked after the limits: -10 and 0 become 0 and 0, which leaves no range, and the record
    // stays as it was.
    if (range.low >= range.high)
        return kIspBadArgument;
    return WithRecord(info, [&](ParamRecord& record) {
        if (low == record.linearLow && high == record.linearHigh)
            return;
        record.linearLow = range.low;
        record.linearHigh = range.high;
        record.Raise(kToneChanged);
    });
}

int32_t ispSetParamHighlightsShadows(RawImageInfo* info, const HighlightsShadowsParam* values) {
    if (!values)
        return kIspBadArgument;
    return WithRecord(info, [&](ParamRecord& record) {
        // Both sides are limited first, so here 120 after 100 is no change, unlike in SetInteger.
        if (Limited(*values) != Limited(record.highlightsShadows))
            record.Raise(kHighlightsShadowsDirty | kCurveDirty | kGroupsDirty);
        record.highlightsShadows = Limited(*values);
    });
}

int32_t ispSetParamDelight(RawImageInfo* info, int32_t strength, int32_t second, int32_t third,
                           int32_t flags) {
    return WithRecord(info, [&](ParamRecord& record) {
        // The first call makes the state, and its initial values then count as the present ones in
        // the comparison.
        DelightParams& state = record.delightState ? *record.delightState : record.delightState.emplace();
        if (strength == state.strength && second == state.second && third == state.third &&
            flags == record.delightFlags)
            return;
        state.strength = kPercent.Limit(strength);
        state.second = kDelightSecond.Limit(second);
        state.third = kDelightThird.Limit(third);
        record.delightFlags = flags;
        record.Raise(kGroupsDirty);
    });
}
