/*
 * Runs the development steps on the device. Each function finds the planes and tables of a record,
 * works out the step's parameters on the host and hands both to a Launch function. The early steps
 * work on the kImage plane; sharpening goes from kCorrected to kDetail, and GpuHueSaturation or
 * GpuCopyDeviceImage then fills kFinished. The colour and tone steps after that change kFinished
 * in place, so they need it filled, and GpuOutput24 writes it to the output. Steps wrapped in
 * WithDevice give the picture back to the processor when device memory runs out.
 */
#include "raw/gpu/drivers.h"

#include "raw/core/context/effective_values.h"
#include "raw/core/rendering/hue_saturation.h"
#include "raw/core/rendering/work_space.h"
#include "raw/core/scaling/resample.h"
#include "raw/core/tone/exposure.h"
#include "raw/core/tone/levels.h"
#include "raw/core/tone/tone_curve.h"
#include "raw/gpu/choice.h"
#include "raw/gpu/modules/fill_light.h"
#include "raw/gpu/modules/process.h"
#include "raw/gpu/planes.h"
#include "raw/gpu/tables.h"
#include "raw/stages/color_adjust.h"
#include "raw/stages/fill_light.h"
#include "raw/stages/lens.h"
#include "raw/stages/unsharp_mask.h"

namespace raw {
namespace {

Pixels ImageOf(const ParamRecord& record) {
    return DevicePlane(record, Role::kImage);
}

Pixels FinishedOf(const ParamRecord& record) {
    return DevicePlane(record, Role::kFinished);
}

// `table` is a pointer to a member, so host code can choose a table without knowing its device
// address.
const uint16_t* SharedTable(SdkTable table) {
    return (DeviceSdk()->*table).data();
}

// Null while the record's image has no gains.
const int16_t* DeviceGainTable(const ParamRecord& record, GainTableKind kind) {
    // A preview has its gains in another plane than a full development, so the mode decides which
    // one must exist. All kinds of table lie in one buffer, at their own offsets.
    const bool hasGains = record.previewMode ? record.fillLightImage : record.hostFillPlane;
    return hasGains && record.deviceGainTables ? record.deviceGainTables.data() + GainTableOffset(kind)
                                               : nullptr;
}

} // namespace

// A preview is scaled in place. Otherwise the result goes to kImage and kSource keeps its pixels,
// which GpuExposureTone reads again.
void GpuScaleColors(const ParamRecord& record) {
    const Pixels image = ImageOf(record);
    LaunchScaleColors(record.previewMode ? image : DevicePlane(record, Role::kSource), image,
                      record.clipLevels, record.scaleMatrix);
}

void GpuApplyGainTable(const ParamRecord& record) {
    if (const int16_t* table = DeviceGainTable(record, kFillLightTable))
        LaunchGainTable(ImageOf(record), table);
}

void GpuShadowRecovery(const ParamRecord& record) {
    // One check is enough: both tables depend on the same conditions and the same buffer, so they
    // are there or missing together.
    if (const int16_t* highlights = DeviceGainTable(record, kHighlightTable))
        LaunchShadowRecovery(ImageOf(record), highlights, DeviceGainTable(record, kShadowTable));
}

void GpuApplyContextTable(const RawContext& context, const ParamRecord& record) {
    LaunchTableMap(ImageOf(record), context.deviceContextCurve.data());
}

void GpuExposureTone(const RawContext& context, const ParamRecord& record) {
    LaunchExposure(ImageOf(record), DevicePlane(record, Role::kSource), record.deviceExposureMap.data(),
                   record.deviceExposureCurve.data(), ExposureIndexWeights(context),
                   Darkens(GetExposureGain(context, record)));
}

void GpuApplyRecordCurve(const ParamRecord& record) {
    LaunchTableMap(ImageOf(record), record.deviceWorkingCurve.data());
}

void GpuColorSpace(const RawContext& context, const ParamRecord& record) {
    const WorkSpaceConversion conversion = GetWorkSpaceMatrix(context, record);
    LaunchColorSpace(ImageOf(record), SharedTable(conversion.encode), Matrix3ToFixed(conversion.matrix),
                     conversion.mode);
}

int32_t GpuLensGeometry(RawContext& context, ParamRecord& record) {
    // The geometry code reports a lack of memory as a status, hence the fallback is called here
    // and not through WithDevice.
    const int32_t status = ApplyLensGeometry(context, record, ImageOf(record), kDevice);
    if (status == kIspOutOfMemory)
        GpuFallBackToCpu(context);
    return status;
}

int32_t GpuUnsharpMask(RawContext& context, const ParamRecord& record) {
    const Rect &source = record.planeRects[2], &region = record.planeRects[0];
    // Both edges are shifted before they are subtracted, since each plane starts at its own
    // rounded position: at shift 1, edges of 20 and 15 lie 10 - 7 = 3 apart, where (20 - 15) >> 1
    // would give 2.
    const int32_t shift = record.viewShift;
    return WithDevice(context, [&] {
        LaunchUnsharpMask(DevicePlane(record, Role::kCorrected), DevicePlane(record, Role::kDetail),
                          (region.left >> shift) - (source.left >> shift),
                          (region.top >> shift) - (source.top >> shift), SharpeningOf(context, record));
    });
}

void GpuCopyDeviceImage(const ParamRecord& record) {
    const Pixels from = DevicePlane(record, Role::kDetail), to = FinishedOf(record);
    // The two roles may name the same memory, and then there is nothing to move.
    if (from.data != to.data)
        kDevice.Copy(to.data, from.data, from.Count() * from.step);
}

int32_t GpuHueSaturation(RawContext& context, ParamRecord& record) {
    if (!HasValidHueAndSaturation(record))
        return kIspBadArgument;
    return WithDevice(context, [&] {
        const Pixels image = FinishedOf(record);
        // Even with nothing to change, kFinished must receive the pixels of kDetail, because the
        // later steps read only kFinished. The DPP saturation then works on it in place, whichever
        // branch filled it.
        if (const int32_t hue = CombinedHue(record); hue != 0 || GetEffectiveSaturation(record) != 0) {
            UpdateHueSaturationTables(record);
            LaunchHueSaturation(DevicePlane(record, Role::kDetail), image, hue, record.hueTables);
        } else {
            GpuCopyDeviceImage(record);
        }
        if (record.dppSaturation != 0)
            LaunchScaleColors(image, image, kNoClipping, DppSaturationMatrix(record.dppSaturation));
    });
}

int32_t GpuColorAdjust(RawContext& context, const ParamRecord& record, const ColorAdjustment& values) {
    return WithDevice(context, [&] { LaunchColorAdjust(FinishedOf(record), AmountsOf(values)); });
}

int32_t GpuToneCurve(RawContext& context, const ParamRecord& record) {
    // With all amounts at zero the step is left out, and no tables are built or sent.
    if (record.monoMixRGB == ToneCurveAmounts{})
        return kIspOk;
    return WithDevice(context,
                      [&] { LaunchToneCurve(FinishedOf(record), BuildToneCurveTables(record.monoMixRGB)); });
}

void GpuCurves(const ParamRecord& record) {
    const auto& tables = record.deviceChannelTables;
    // A null table tells the launch that highlights and shadows do not bend the curve.
    LaunchCurves(FinishedOf(record),
                 BendsCurve(record.highlightsShadows) ? record.deviceHighlightsShadowsTable.data() : nullptr,
                 {tables[0].data(), tables[1].data(), tables[2].data()});
}

void GpuMonoMix(const ParamRecord& record, int32_t red, int32_t green, int32_t blue) {
    // Without weights the picture stays as it is.
    if (const auto weights = GrayWeightsOf(red, green, blue))
        LaunchMonoMix(FinishedOf(record), *weights);
}

int32_t GpuSepia(RawContext& context, const ParamRecord& record) {
    return WithDevice(context, [&] { LaunchSepia(FinishedOf(record), kSepiaTables); });
}

void GpuOutput24(ParamRecord& record, bool converts) {
    // A tile is placed by its distance from the output's origin: a region starting at 120 with
    // outputX at 100 begins in column 20.
    const Output24 output = {{record.deviceOutput.data(), record.output.width, record.output.height,
                              kSamplesPerPixel, PaddedRowBytes(record.output.width)},
                             record.region.left - record.outputX,
                             record.region.top - record.outputY};
    const ColorSpaceState& state = record.colorSpaceState;
    if (converts)
        LaunchOutput24Convert(FinishedOf(record), output, SharedTable(state.decode),
                              SharedTable(state.encode), state.matrix);
    else
        LaunchOutput24Copy(FinishedOf(record), output);
}

} // namespace raw
