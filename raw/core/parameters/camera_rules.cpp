/*
 * Turns a camera's make, model and ISO speed into offsets and switches in the context.
 * ApplyCameraRules starts with the general ISO rules and then lets narrower cases overwrite them,
 * so the order of its steps matters. ResetColorModeOffsets repeats just the ISO and saturation
 * steps. A value that no rule matches keeps what it held before, and info.context must be set.
 */
#include "raw/core/parameters/camera_rules.h"

#include <iterator>

namespace raw {
namespace {

constexpr int32_t kNoisyIso = 400;
constexpr int32_t kUsualSharpness = 25;

struct DetailOffsets {
    int32_t sharpness, luminance, chroma, third;
};
// Below kNoisyIso.
constexpr DetailOffsets kPanasonicDetail = {kUsualSharpness, 5, 25, 40};
constexpr DetailOffsets kLogitechDetail = {0, 0, 0, 0};
constexpr DetailOffsets kSharpDetail = {0, 15, 10, 0};

void SetDetail(RawContext& context, DetailOffsets offsets) {
    context.modeSharpness = offsets.sharpness;
    context.modeNoiseLuminance = offsets.luminance;
    context.modeNoiseChroma = offsets.chroma;
    context.modeNoiseThird = offsets.third;
}

bool HasIsoRules(const RawContext& context) {
    return !context.isX3F && !context.hostImageMode;
}

void ApplyIsoRules(const RawImageInfo& info) {
    RawContext& context = *info.context;
    if (!HasIsoRules(context))
        return;
    const bool panasonic = MakeOf(info) == "Panasonic";
    // From kNoisyIso up only luminance and chroma are written. A Canon at 1600 gets 1600 / 200 + 5
    // = 13 and 1600 / 50 + 60 = 92.
    if (info.iso >= kNoisyIso) {
        context.modeNoiseLuminance = info.iso / 200 + (panasonic ? 10 : 5);
        context.modeNoiseChroma = info.iso / 50 + 60;
    } else if (panasonic) {
        SetDetail(context, kPanasonicDetail);
    } else {
        context.modeSharpness = MakeOf(info) == "FUJIFILM" ? 0 : kUsualSharpness;
    }
}

void ApplySaturationRules(const RawImageInfo& info) {
    if (MakeOf(info) == "Canon")
        info.context->modeSaturation = 1;
    if (MakeOf(info) == "Panasonic")
        info.context->modeSaturation = 2;
}

int32_t PentaxLevelCode(int32_t setting) {
    constexpr int32_t kCodes[] = {0, 2, 3, 4, 1, 5, 0, 6};
    // Settings outside the table give 0, as do 0 and 6 inside it.
    return setting >= 0 && setting < std::ssize(kCodes) ? kCodes[setting] : 0;
}

} // namespace

void ApplyCameraRules(const RawImageInfo& info) {
    RawContext& context = *info.context;
    const std::string_view make = MakeOf(info), model = ModelOf(info);
    ApplyIsoRules(info);
    // This must follow ApplyIsoRules, which has just given these makes kUsualSharpness.
    if (HasIsoRules(context) && info.iso < kNoisyIso && (make == "Logitech" || make == "Sharp"))
        SetDetail(context, make == "Sharp" ? kSharpDetail : kLogitechDetail);
    ApplySaturationRules(info);

    context.isPanasonic |= make == "Panasonic";
    context.isLogitech |= make == "Logitech";
    context.nikonRedBoost |=
        Contains(make, "NIKON") && (model == "NIKON D50" || model == "NIKON D70" || model == "NIKON D70s");
    // A setting of 0 or less leaves the ISO rules' sharpness alone. Setting 7 has code 6, which
    // gives 12.
    if (Contains(make, "PENTAX") && info.pentaxSharpness > 0)
        context.modeSharpness = 2 * PentaxLevelCode(info.pentaxSharpness);
    if (Contains(make, "PENTAX") && info.pentaxSaturation > 0)
        context.modeSaturation = 2 * PentaxLevelCode(info.pentaxSaturation);
}

void ResetColorModeOffsets(const RawImageInfo& info) {
    // Cleared first, since the ISO rules do not write sharpness at kNoisyIso or above.
    info.context->modeSharpness = 0;
    ApplyIsoRules(info);
    ApplySaturationRules(info);
}

} // namespace raw
