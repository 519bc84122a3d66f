// The parameters of light that need a look at the picture: the four that can be automatic, and fill light.
#include "raw/core/parameters/setting.h"
#include "raw/core/parameters/tone.h"
#include "raw/core/pipeline/demosaic_step.h"
#include "raw/core/pipeline/pipelines.h"
#include "raw/core/pipeline/work_image.h"
#include "raw/raw.h"

using namespace raw;

namespace {

constexpr float kLargestFillLight = 2;

// Names the fields and the change flag of one value through member pointers, so that SetTone and
// GetTone can serve all four. The measured value is kept apart from the one in force, which lets a
// host ask for it without putting it to use.
struct ToneValue {
    float RecordValues::*inForce;
    float RecordValues::*measured;
    bool RecordValues::*isAutomatic;
    uint32_t changed;
};
constexpr ToneValue kExposure = {&RecordValues::exposureGain, &RecordValues::autoExposureGain,
                                 &RecordValues::autoExposure, kExposureChanged};
constexpr ToneValue kShadows = {&RecordValues::shadows, &RecordValues::autoShadowsValue,
                                &RecordValues::autoShadows, kToneChanged};
constexpr ToneValue kBrightness = {&RecordValues::brightness, &RecordValues::autoBrightnessValue,
                                   &RecordValues::autoBrightness, kToneChanged};
constexpr ToneValue kContrast = {&RecordValues::contrast, &RecordValues::autoContrastValue,
                                 &RecordValues::autoContrast, kContrastChanged};

// A manual value goes straight to setManual and needs no look at the picture. With automatic set,
// value is ignored and the measured one is put in force.
template <typename Value, typename SetManual>
int32_t SetTone(RawImageInfo* info, const ToneValue& tone, Value value, uint8_t automatic,
                SetManual setManual) {
    if (!automatic)
        return WithRecord(info, [&](ParamRecord& record) { return setManual(record, value); });
    return RunExport(info, GetCurrentRecord(info), [&](RawImageInfo& picture, ParamRecord& record) {
        // Has to come first, because the lines below copy the measured value that the preview run
        // leaves in the record.
        RunPreviewPipeline(picture, record);
        record.*tone.isAutomatic = true;
        // std::exchange returns the value that was in force before, so the flag goes up only for a
        // real change. With 0 in force and 2 measured it is raised; a second call finds 2 and 2
        // and spares the later stages.
        if (std::exchange(record.*tone.inForce, record.*tone.measured) != record.*tone.measured)
            record.Raise(tone.changed);
    });
}

// With automatic set, the host gets the measured value and the one in force stays. Otherwise it
// gets the one in force, converted by exported from the record's float to the host's unit.
template <typename Value>
int32_t GetTone(RawImageInfo* info, const ToneValue& tone, Value* value, uint8_t automatic,
                Value (*exported)(float)) {
    if (!value)
        return kIspBadArgument;
    // The preview also runs when the value in force is itself automatic, since it then depends on
    // the picture. A manual value is read without that work.
    return RunExport(info, GetCurrentRecord(info), [&](RawImageInfo& picture, ParamRecord& record) {
        if (automatic || record.*tone.isAutomatic)
            RunPreviewPipeline(picture, record);
        *value = exported(record.*(automatic ? tone.measured : tone.inForce));
    });
}

} // namespace

int32_t ispSetParamExposure(RawImageInfo* info, float ev, uint8_t automatic) {
    return SetTone(info, kExposure, ev, automatic, SetManualExposure);
}

int32_t ispGetParamExposure(RawImageInfo* info, float* ev, uint8_t automatic) {
    return GetTone(info, kExposure, ev, automatic, ExportedExposure);
}

int32_t ispSetParamShadows(RawImageInfo* info, int32_t value, uint8_t automatic) {
    return SetTone(info, kShadows, value, automatic, SetManualShadows);
}

int32_t ispGetParamShadows(RawImageInfo* info, int32_t* value, uint8_t automatic) {
    return GetTone(info, kShadows, value, automatic, ExportedShadows);
}

int32_t ispSetParamBrightness(RawImageInfo* info, int32_t value, uint8_t automatic) {
    return SetTone(info, kBrightness, value, automatic, SetManualBrightness);
}

int32_t ispGetParamBrightness(RawImageInfo* info, int32_t* value, uint8_t automatic) {
    return GetTone(info, kBrightness, value, automatic, ExportedBrightness);
}

int32_t ispSetParamContrast(RawImageInfo* info, int32_t value, uint8_t automatic) {
    return SetTone(info, kContrast, value, automatic, SetManualContrast);
}

int32_t ispGetParamContrast(RawImageInfo* info, int32_t* value, uint8_t automatic) {
    return GetTone(info, kContrast, value, automatic, ExportedContrast);
}

int32_t ispSetParamFillLight(RawImageInfo* info, float amount) {
    // NaN is refused up front, as std::clamp would let it through: both of its comparisons are
    // false for NaN.
    if (std::isnan(amount))
        return kIspBadArgument;
    return RunExport(info, GetCurrentRecord(info), [&](RawImageInfo& picture, ParamRecord& record) {
        // With the switch off, or for an amount that is already set, the record stays as it is and
        // no stage is marked for another run.
        if (!switches.isFilllight || NearlyEqual(amount, record.fillLight))
            return;
        record.fillLight = std::clamp(amount, -kLargestFillLight, kLargestFillLight);
        // The amount is stored and the flags are raised before the work starts, so an abort during
        // ApplyFillLight finds the record already updated.
        record.Raise(kFillLightDirty | kGroupsDirty);
        ApplyFillLight(picture, record.recordAbort);
    });
}

int32_t ispGetParamAutoFillLight(RawImageInfo* info, float* amount) {
    if (!amount)
        return kIspBadArgument;
    const int32_t status =
        RunExport(info, GetCurrentRecord(info), [](RawImageInfo& picture, ParamRecord& record) {
            // The result is handed on, so that a failure reaches the status and the host's amount
            // is left untouched.
            return ApplyFillLight(picture, record.recordAbort);
        });
    // The automatic amount lives in the context, not in the record, and is read only after
    // success.
    if (status == kIspOk)
        *amount = info->context->autoFillLight;
    return status;
}

int32_t ispSetParamHighLightAndShadow(RawImageInfo* info, int32_t highlight, int32_t shadow) {
    return RunExport(info, GetCurrentRecord(info), [&](RawImageInfo& picture, ParamRecord& record) {
        // Both values are in the record before fill light is worked out again, and that happens
        // only if StoreHighLightAndShadow returns true.
        if (StoreHighLightAndShadow(*picture.context, record, highlight, shadow))
            ApplyFillLight(picture, record.recordAbort);
    });
}
