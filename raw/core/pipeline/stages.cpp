#include "raw/core/pipeline/stages.h"

#include "raw/core/context/effective_values.h"
#include "raw/core/delight/delight_stage.h"
#include "raw/core/detail/detail_stage.h"
#include "raw/core/local/local_stage.h"
#include "raw/core/pipeline/histograms.h"
#include "raw/core/rendering/color_scale.h"
#include "raw/core/rendering/hue_saturation.h"
#include "raw/core/rendering/style_colors.h"
#include "raw/core/rendering/work_space.h"
#include "raw/core/retouch/spots.h"
#include "raw/core/tone/exposure.h"
#include "raw/core/tone/foveon_tone.h"
#include "raw/core/tone/levels.h"
#include "raw/core/tone/tone_curve.h"
#include "raw/gpu/drivers.h"
#include "raw/gpu/planes.h"
#include "raw/stages/color_adjust.h"
#include "raw/stages/fill_light.h"
#include "raw/stages/lens.h"
#include "raw/stages/unsharp_mask.h"

namespace raw {
namespace {

constexpr int32_t kGrayRed = 299, kGrayGreen = 587, kGrayBlue = 114;

const int16_t* GainPlaneInWork(const ParamRecord& record) {
    return record.previewMode ? record.fillLightImage : record.hostFillPlane;
}

void FillLightStages(const RawContext& context, ParamRecord& record) {
    if (!switches.isFilllight)
        return;
    const Pixels image = ImageInWork(record).View();
    const int16_t* table = GainTable(record, kFillLightTable);
    const bool onDevice = RunsOnDevice(context, record);
    if (context.isX3F)
        ApplyFillLightAndToneCurve(context, record, image, GainPlaneInWork(record), table);
    else if (std::abs(GetEffectiveFillLight(record)) > kNegligible)
        onDevice ? GpuApplyGainTable(record) : ApplyGainTable(image, GainPlaneInWork(record), table);
    if (record.highLight > 0 || record.shadow > 0)
        onDevice ? GpuShadowRecovery(record) : ShadowRecoveryStage(record);
}

// It also brings the detail plane into the finishing one.
int32_t HueSaturationStage(RawContext& context, ParamRecord& record) {
    const bool onDevice = RunsOnDevice(context, record);
    if (record.previewMode || CombinedHue(record) != 0 || GetEffectiveSaturation(record) != 0 ||
        record.dppSaturation != 0)
        return onDevice ? GpuHueSaturation(context, record) : HueSaturationCpu(record);
    onDevice ? GpuCopyDeviceImage(record)
             : CopyPixels(record.imageAux[0], {record.imageAux[1], record.planeSizes[0]});
    return kIspOk;
}

// Only the processor reduces noise. It then sharpens too, which saves a transfer.
int32_t DetailOnDevice(RawContext& context, ParamRecord& record) {
    if (!NeedsDenoise(context, record))
        return GpuUnsharpMask(context, record);
    if (const int32_t status = GpuDownloadRecordImage(context, record, Role::kCorrected))
        return status;
    if (const int32_t status = SharpenAndDenoiseStage(context, record))
        return status;
    return GpuUploadAfterSharpen(context, record);
}

// Behind hue and saturation. The host gets the result, unless the device gathers the tiles.
int32_t FinishOnDevice(RawContext& context, ParamRecord& record, PixelBlock onHost, uint32_t* lumaHistogram) {
    if (const ColorAdjustment values = GetEffectiveColorAdjustment(record); IsColorAdjustActive(values))
        if (const int32_t status = GpuColorAdjust(context, record, values))
            return status;
    if (const int32_t status = GpuToneCurve(context, record))
        return status;
    if (lumaHistogram)
        if (const int32_t status = GpuDownloadRecordImage(context, record, Role::kFinished))
            return status;
    BuildLumaHistogram(lumaHistogram, onHost);
    GpuCurves(record);
    if (record.monoMix == kIspMonoGray)
        GpuMonoMix(record, kGrayRed, kGrayGreen, kGrayBlue);
    else if (record.monoMix == kIspMonoSepia)
        if (const int32_t status = GpuSepia(context, record))
            return status;
    return record.deviceOutput ? kIspOk : GpuDownloadRecordImage(context, record, Role::kFinished);
}

} // namespace

void BuildDevelopTables(const RawContext& context, ParamRecord& record) {
    BuildColorScale(context, record);
    BuildExposureTables(context, record);
    if (switches.isFilllight) {
        BuildFillLightTable(record, GetEffectiveFillLight(record));
        BuildHighlightShadowTables(record, record.highLight, record.shadow);
    }
    BuildToneTable(context, record);
    CommitCurveTable(record);
}

int32_t BuildFinishTables(const RawContext& context, ParamRecord& record) {
    if (record.IsDirty(kContrastDirty))
        record.Raise(kLevelsDirty);
    BuildContrastTable(context, record);
    BuildLevelTables(record);
    return BuildHighlightsShadowsTable(record);
}

int32_t ColorAndFillLightStages(RawImageInfo& info, ParamRecord& record) {
    // Foveon samples get their light before the matrix.
    const bool lightFirst = switches.isFilllight && info.context->isX3F;
    if (lightFirst) {
        if (!record.previewMode)
            CopyPixels(record.sourceImage, ImageInWork(record));
        FillLightStages(*info.context, record);
    }
    if (RunsOnDevice(*info.context, record))
        GpuScaleColors(record);
    else if (const int32_t status = ScaleColorsStage(*info.context, record))
        return status;
    if (!lightFirst)
        FillLightStages(*info.context, record);
    return kIspOk;
}

int32_t InputHistogramStage(RawImageInfo& info, ParamRecord& record, uint32_t* histogram) {
    if (histogram)
        if (const int32_t status = GpuDownloadRecordImage(*info.context, record, Role::kImage))
            return status;
    BuildLogHistogram(record, histogram, ImageInWork(record));
    return kIspOk;
}

void ClipRampStage(const RawContext& context, const ParamRecord& record) {
    RunsOnDevice(context, record) ? GpuApplyContextTable(context, record)
                                  : ApplyClipRamp(context, ImageInWork(record));
}

int32_t ExposureTablesStage(RawImageInfo& info, ParamRecord& record) {
    if (const int32_t status = GpuDownloadWorkImages(*info.context, record))
        return status;
    if (RunsOnDevice(*info.context, record)) {
        GpuExposureTone(*info.context, record);
        return kIspOk;
    }
    ApplyExposureTables(*info.context, record, ImageInWork(record),
                        record.previewMode ? record.previewSource : record.sourceImage);
    return LocalExposureStage(info, record);
}

int32_t ExposureStage(RawImageInfo& info, ParamRecord& record) {
    if (const int32_t status = ExposureTablesStage(info, record))
        return status;
    RunsOnDevice(*info.context, record) ? GpuApplyRecordCurve(record)
                                        : ApplyWorkingCurve(record, ImageInWork(record));
    return kIspOk;
}

int32_t StyleAndExposureStages(RawImageInfo& info, ParamRecord& record) {
    const RawContext& context = *info.context;
    if (const int32_t status = GpuDownloadWorkImages(*info.context, record))
        return status;
    if (context.pictureStyleActive > 0 || !record.edits->pictureStyles.empty())
        PictureStyleStage(context, record, ImageInWork(record));
    return ExposureStage(info, record);
}

int32_t RetouchAndLensStages(RawImageInfo& info, ParamRecord& record) {
    const PixelBlock image = ImageInWork(record);
    if (RunsOnDevice(*info.context, record))
        GpuColorSpace(*info.context, record);
    else if (const int32_t status = ColorSpaceStage(*info.context, record, image))
        return status;
    if (const int32_t status = DelightStage(info, record, image))
        return status;
    if (const int32_t status = SpotHealingStage(info, record, image))
        return status;
    if (const int32_t status = LocalAdjustStage(info, record))
        return status;
    if (const int32_t status = GpuUploadWorkImage(*info.context, record))
        return status;
    if (RunsOnDevice(*info.context, record))
        return GpuLensGeometry(*info.context, record);
    return ApplyLensGeometry(*info.context, record, image.View());
}

int32_t DetailStages(RawImageInfo& info, ParamRecord& record) {
    const RawContext& context = *info.context;
    if (!NeedsDenoise(context, record) && !NeedsSharpen(context, record)) {
        record.imageAux[0] = record.image;
        return kIspOk;
    }
    record.imageAux[0] = record.hostPlanes[2];
    return RunsOnDevice(context, record) ? DetailOnDevice(*info.context, record)
                                         : SharpenAndDenoiseStage(context, record);
}

int32_t FinishStages(RawImageInfo& info, ParamRecord& record, uint32_t* lumaHistogram) {
    if (const int32_t status = HueSaturationStage(*info.context, record))
        return status;
    const PixelBlock image =
        record.previewMode ? ImageInWork(record) : PixelBlock{record.imageAux[1], record.planeSizes[0]};
    if (RunsOnDevice(*info.context, record))
        return FinishOnDevice(*info.context, record, image, lumaHistogram);
    if (const ColorAdjustment values = GetEffectiveColorAdjustment(record); IsColorAdjustActive(values))
        ApplyColorAdjustment(image.View(), values);
    ToneCurveStage(image, record.monoMixRGB);
    BuildLumaHistogram(lumaHistogram, image);
    ApplyCurvesAndLevels(record, image);
    if (record.monoMix == kIspMonoGray)
        MonoMixImage(image.View(), kGrayRed, kGrayGreen, kGrayBlue);
    else if (record.monoMix == kIspMonoSepia)
        ApplySepia(image);
    return kIspOk;
}

} // namespace raw
