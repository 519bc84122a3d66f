// The modes of white balance: as shot, automatic, the presets and the host's own values.
#include "raw/core/parameters/camera_white.h"
#include "raw/core/parameters/setting.h"
#include "raw/core/parameters/tone.h"
#include "raw/core/sensor/four_colors.h"
#include "raw/raw.h"

using namespace raw;

namespace {

constexpr Range kModes = {kIspWbAsShot, kIspWbCustom};
constexpr Range kTemperatures = {2000, 12000};
constexpr Range kTints = {-150, 150};

struct Light {
    int32_t temperature, tint;
};

// From kIspWbDaylight on.
constexpr Light kPresets[] = {{5500, 10}, {6500, 10}, {7500, 10}, {2850, 0}, {3800, 21}, {5500, 0}};
constexpr Light kUnknownLight = {5000, 0};
constexpr Light kUntrustedLight = {5500, 0}, kUntrustedLightOfG9 = {7500, 0};
constexpr Multipliers kUnity = {1, 1, 1};

Light Preset(int32_t mode) {
    return kPresets[mode - kIspWbDaylight];
}

void SetLight(RecordValues& record, Light light) {
    record.temperature = light.temperature;
    record.tint = light.tint;
}

// Looks up the mode for the camera's code and takes that preset's light: code 1 gives 5500 and 10.
// A code that is not in the table, such as 0 or 5, gives 5000 and 0.
Light LightOfCameraSetting(int32_t setting) {
    constexpr std::pair<int32_t, IspWhiteBalance> kSettings[] = {{1, kIspWbDaylight},
                                                                 {2, kIspWbCloudy},
                                                                 {3, kIspWbTungsten},
                                                                 {4, kIspWbFluorescent},
                                                                 {8, kIspWbShade}};
    for (const auto& [code, mode] : kSettings)
        if (code == setting)
            return Preset(mode);
    return kUnknownLight;
}

// The camera's values are passed over when cameraGpuOff is set, when the first multiplier is about
// 0 or less, or when all three are about 1 although shotFlag is set and isX3F is not.
bool NeedsEstimate(const RawImageInfo& info) {
    const RawContext& context = *info.context;
    const Multipliers& camera = context.cameraWbMultipliers;
    const bool unity = NearlyEqual(camera[0], 1) && NearlyEqual(camera[1], 1) && NearlyEqual(camera[2], 1);
    return context.cameraGpuOff || camera[0] < kNegligible || (unity && info.shotFlag && !context.isX3F);
}

void TakeCameraValues(const RawImageInfo& info, RecordValues& record) {
    RawContext& context = *info.context;
    if (Contains(ModelOf(info), "Canon PowerShot G3")) {
        // Written to the context as well, so that both hold 1, 1, 1; the light comes from fixed
        // values and not from the multipliers.
        record.wbMultipliers = context.cameraWbMultipliers = kUnity;
        SetLight(record, info.shotFlag ? kUnknownLight : LightOfCameraSetting(context.shotWbSetting));
        return;
    }
    record.wbMultipliers = context.cameraWbMultipliers;
    WhiteBalanceToTempTint(context, record);
    // TakeEstimateAsShot may have put its estimate in the place of the camera's values and cut a
    // negative tint. A later choice of as shot can come through here, where the tint is worked out
    // again and has to be cut too.
    if (record.tintZeroed)
        record.tint = 0;
}

void TakeEstimate(RawContext& context, RecordValues& record) {
    EstimateWhiteBalance(context);
    record.wbMultipliers = context.autoWbMultipliers;
    WhiteBalanceToTempTint(context, record);
}

// From here on the estimate stands for what the camera failed to tell.
void TakeEstimateAsShot(const RawImageInfo& info, RecordValues& record) {
    RawContext& context = *info.context;
    TakeEstimate(context, record);
    if (info.shotFlag && !context.cameraGpuOff) {
        SetLight(record, ModelOf(info) == "Canon PowerShot G9" ? kUntrustedLightOfG9 : kUntrustedLight);
        record.wbMultipliers = kUnity;
    }
    // NeedsEstimate tests these values the next time, and if they pass, TakeCameraValues uses them
    // without another estimate.
    context.cameraWbMultipliers = record.wbMultipliers;
    if (record.tint < 0) {
        record.tint = 0;
        record.tintZeroed = true;
    }
}

// Works from record.wbMode, which must be set before. The light in `custom` counts only in custom
// mode.
void ChooseLight(const RawImageInfo& info, RecordValues& record, Light custom) {
    switch (record.wbMode) {
    case kIspWbAsShot:
        return NeedsEstimate(info) ? TakeEstimateAsShot(info, record) : TakeCameraValues(info, record);
    case kIspWbAutomatic:
        TakeEstimate(*info.context, record);
        record.tint = std::max(record.tint, 0);
        return;
    case kIspWbCustom:
        // Kept twice, so that the custom light can still be told after another mode has replaced
        // the light in force.
        record.temperature = record.customTemperature = kTemperatures.Limit(custom.temperature);
        record.tint = record.customTint = kTints.Limit(custom.tint);
        return;
    default:
        return SetLight(record, Preset(record.wbMode));
    }
}

// Until the host gives custom values, they are those in force.
Light CustomLight(RecordValues& record) {
    // One value out of range, such as a temperature of 0, replaces both, so the pair stays one
    // light. Reading custom values can thus write to the record.
    if (!kTemperatures.Holds(record.customTemperature) || !kTints.Holds(record.customTint)) {
        record.customTemperature = record.temperature;
        record.customTint = record.tint;
    }
    return {record.customTemperature, record.customTint};
}

} // namespace

int32_t ispSetParamTemperatureTint(RawImageInfo* info, int32_t mode, int32_t temperature, int32_t tint) {
    if (!kModes.Holds(mode))
        return kIspBadArgument;
    return WithRecord(info, [&](ParamRecord& record) {
        RawContext& context = *info->context;
        // Compared as given: 15000 is stored as 12000, so giving 15000 again is handled as new.
        const bool sameLight = temperature == record.temperature && tint == record.tint;
        if (mode == record.wbMode && (mode != kIspWbCustom || sameLight))
            return;
        // Comes before ChooseLight, which reads the camera's multipliers and cameraGpuOff from the
        // context.
        if (mode == kIspWbAsShot && context.sampleLayout == kFourColorMosaic && context.cameraGpuOff)
            ConvertFourColors(context);
        record.wbMode = mode;
        ChooseLight(*info, record, {temperature, tint});
        TempTintToWhiteBalance(context, record);
        record.Raise(kWhiteBalanceDirty);
    });
}

int32_t ispGetParamTemperatureTint(RawImageInfo* info, int32_t mode, int32_t* temperature, int32_t* tint) {
    if (!kModes.Holds(mode) || !temperature || !tint)
        return kIspBadArgument;
    return WithRecord(info, [&](ParamRecord& record) {
        Light light = {record.temperature, record.tint};
        // Tested before the presets, because kIspWbCustom would pass their test too and has no
        // entry in kPresets. As shot and automatic tell the light in force, whatever the record's
        // mode is.
        if (mode == kIspWbCustom)
            light = CustomLight(record);
        else if (mode >= kIspWbDaylight)
            light = Preset(mode);
        *temperature = light.temperature;
        *tint = light.tint;
    });
}
