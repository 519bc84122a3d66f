// The values that a picture and its records start with.
#include "raw/core/parameters/defaults.h"

#include "raw/core/context/switches.h"
#include "raw/core/parameters/camera_rules.h"
#include "raw/core/parameters/camera_white.h"
#include "raw/core/parameters/regions.h"
#include "raw/core/parameters/setting.h"
#include "raw/core/parameters/tone.h"
#include "raw/gpu/choice.h"
#include "raw/raw.h"

namespace raw {
namespace {

// Puts a picture and its records back to their starting values. ispSetParamDefault first renews
// what the records share, such as calibration, frame size, camera rules and the white balance
// estimate, and then resets one record after the other. For each, ispSetParamDefaultForIndex makes
// the record current for a while, because the reset calls public setters that work on the current
// record. Values that no setter is called for are written directly, so the stages are raised by
// hand at the end.
constexpr int32_t kNoWbMode = -1;
constexpr float kVignettingMidpoint = 0.5f;
constexpr int32_t kNoiseMethod = 1;
constexpr int32_t kSamplesPerLevel = 64;

void ResetFrame(const RawImageInfo& info) {
    RawContext& context = *info.context;
    context.orientedWidth = info.width;
    context.orientedHeight = info.height;
    // The canvas for rotated pictures follows from the picture size, so it has to be found again
    // whenever the frame is reset.
    const RotationCanvas canvas = GetRotationCanvasSize(SizeOf(info));
    context.canvasWidth = canvas.size.width;
    context.canvasHeight = canvas.size.height;
    context.canvasMarginX = canvas.marginX;
    context.canvasMarginY = canvas.marginY;
}

// The file's own colours are in force again.
void EndPictureStyle(RawContext& context) {
    // The decoder's calibration is the original. The context's copy may have been replaced by a
    // style.
    context.calibration = context.decoder.calibration;
    // Must look at the two fields before they are cleared below. Without a style in force the
    // analysis still fits and is kept.
    if (context.styleToneMode > 0 || context.pictureStyleActive > 0)
        context.delightAnalysis.reset();
    context.styleToneMode = context.pictureStyleActive = 0;
}

void ResetTone(const RawContext& context, RecordValues& record) {
    // Gain and contrast are factors, so 1 is neutral for them, while shadows and brightness are
    // neutral at 0.
    record.exposureGain = record.contrast = 1;
    record.shadows = record.brightness = 0;
    record.highlightsShadows = {};
    StoreHighLightAndShadow(context, record, 0, 0);
    record.linearLow = 0;
    record.linearHigh = kMaxLevel;
    record.levelBlack.fill(0);
    record.levelWhite.fill(kMaxLevel);
    record.levelGamma.fill(1);
    // A straight line with 64 steps per level: level 1 gives 64 and level 255 gives 16320. Points
    // past 255 repeat the last value, which keeps a lookup at 256 in range.
    for (auto& curve : record.channelCurves)
        for (int32_t k = 0; k < kCurvePointCount; ++k)
            curve[k] = static_cast<uint16_t>(std::min(k, kMaxLevel) * kSamplesPerLevel);
}

// The record has to be the current one of info, since the setters called here find it through info
// while the rest is written to it directly.
void ResetColor(RawImageInfo& info, RecordValues& record) {
    record.wbMode = kNoWbMode;
    Require(ispSetParamTemperatureTint(&info, kIspWbAsShot, 0, 0));
    // The custom values start from the temperature and tint that the as-shot call has just stored,
    // so that call must come first.
    record.customTemperature = record.temperature;
    record.customTint = record.tint;

    ispSetParamColorAdjustment(&info, ColorAdjustment{}.data());
    record.hue = record.saturation = 0;
    record.cameraProfile = {};
    record.profileMatrix = record.colorModeMatrix = kIdentity;
    record.colorModeCode = 0;
    record.monoMix = kIspMonoOff;
    record.monoMixRGB = {};
    record.workColorSpace = record.outputColorSpace = kIspSrgb;
    record.colorSpaceState = SetupOutputConversion(kIspSrgb, kIspSrgb);
    record.clipLevels.fill(kMaxSample);
    // The diagonal of a 3 x 3 matrix in fixed point.
    record.scaleMatrix[0] = record.scaleMatrix[4] = record.scaleMatrix[8] = kFixedOne;
}

void ResetGeometry(const RawImageInfo& info, RecordValues& record) {
    record.chromRed = record.chromBlue = 0;
    record.vignettingAmount = 0;
    record.vignettingMidpoint = kVignettingMidpoint;
    record.distortionRate = record.distortionCenter = 0;
    record.crop = SizeOf(info).Whole();
    record.resize = SizeOf(info);
    record.regionWidened = false;
    // The region is set through ApplyRegion and not by assignment, after the crop has been widened
    // to the whole picture.
    ApplyRegion(info, record, SizeOf(info).Whole(), nullptr);
}

// What is not named stays: rotation and perspective, fill light, Delight, spots and graduated adjustments.
void ResetCurrentRecord(RawImageInfo& info) {
    // Goes first because it makes the denoise handle if the record has none. If that fails, the
    // values below are still untouched.
    Require(ispSetNoiseEstimateMethods(&info, 0));
    ParamRecord& record = info.context->Current();
    ResetTone(*info.context, record);
    ResetColor(info, record);
    ResetGeometry(info, record);
    record.sharpness = record.noiseLuminance = record.noiseChroma = 0;
    record.noiseMethod = kNoiseMethod;

    record.edits->healingPoints.clear();
    record.edits->redEyePoints.clear();
    record.edits->pictureStyles.clear();
    record.edits->localAdjusts.clear();
    RaiseAllStages(record);
}

} // namespace

void RaiseAllStages(RecordValues& record) {
    constexpr uint32_t kOfFillLight = kFillLightDirty | kHighlightShadowDirty;
    // View, source and thumbnail are left out. The two fill light stages are added back only where
    // the switch is on.
    record.Raise(kAllDirty & ~(kViewDirty | kSourceDirty | kThumbDirty | kOfFillLight));
    if (switches.isFilllight)
        record.Raise(kOfFillLight);
}

} // namespace raw

using namespace raw;

int32_t ispSetParamDefault(RawImageInfo* info) {
    RawContext* context = ContextOf(info);
    if (!context)
        return kIspBadArgument;
    context->modeGain = 1;
    // Once set, the flag stays set. It is settled here because UpdateGpuEnable and the estimate
    // below come after it.
    context->cameraGpuOff |= context->sampleLayout == kFourColorMosaic;
    EndPictureStyle(*context);
    UpdateGpuEnable(*info);
    ResetFrame(*info);
    ApplyCameraRules(*info);
    // Has to be done before the loop, where each record asks for the as-shot white balance.
    if (!context->isX3F && !context->hostImageMode && !context->cameraGpuOff)
        EstimateWhiteBalance(*context);

    // Stops at the first record that fails. Those before it already have their defaults.
    for (int32_t index = 0; index < kIspRecordCount; ++index)
        if (const int32_t status = ispSetParamDefaultForIndex(info, index))
            return status;
    return kIspOk;
}

int32_t ispSetParamDefaultForIndex(RawImageInfo* info, int32_t index) {
    if (!ContextOf(info))
        return kIspBadArgument;
    const int32_t current = std::exchange(info->context->currentRecord, index);
    // Guarded turns an exception into a status, so the line after it restores the caller's current
    // record after a failure too.
    const int32_t status = Guarded([&] { ResetCurrentRecord(*info); });
    info->context->currentRecord = current;
    return status;
}

int32_t ispSetCameraCorrectParam(RawImageInfo* info, const CameraCorrectParam* bases) {
    // NaN compares false with everything, so a later clamp would let it through. It is refused at
    // the door.
    if (!bases || std::isnan(bases->exposure) || std::isnan(bases->fillLight))
        return kIspBadArgument;
    return WithRecord(info, [&](ParamRecord& record) { record.base = *bases; });
}
