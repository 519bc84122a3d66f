/*
 * Carries out the steps of a development, each on the processor or on the device as RunsOnDevice
 * answers at that moment. Tables are built from the record first. Colour and fill light then fill
 * the image plane from the source plane, and clip ramp, styles, exposure and retouching work on
 * the image in place. Detail goes from the developed to the detailed plane, and the last group
 * writes the finished one. Host planes have twins on the device, and steps that exist only on the
 * processor need a transfer before and after them.
 */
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
#include "raw/core/tone/channel_maps.h"
#include "raw/core/tone/exposure.h"
#include "raw/core/tone/foveon_tone.h"
#include "raw/core/tone/levels.h"
#include "raw/core/tone/tone_curve.h"
#include "raw/gpu/choice.h"
#include "raw/gpu/modules/fill_light.h"
#include "raw/gpu/modules/process.h"
#include "raw/gpu/planes.h"
#include "raw/gpu/tables.h"
#include "raw/gpu/transfers.h"
#include "raw/stages/color_adjust.h"
#include "raw/stages/fill_light.h"
#include "raw/stages/lens.h"
#include "raw/stages/unsharp_mask.h"

namespace raw {
namespace {

// Used by the processor and the device alike, so both mix the same gray. The weights add up to
// 1000.
constexpr int32_t kGrayRed = 299, kGrayGreen = 587, kGrayBlue = 114;

void FillLightStages(const RawContext& context, const ParamRecord& record) {
    if (!switches.isFilllight)
        return;
    const bool onDevice = RunsOnDevice(context, record);
    const Pixels image = onDevice ? DevicePlanesInWork(record).image : PlanesInWork(record).image.View();
    // Without a gain plane the pointer is null. The tables must come from the same side as the
    // image, the device's or the host's.
    const int16_t *gains = PlanesInWork(record).gains,
                  *tables = (onDevice ? record.deviceGainTables : record.fillLightTables).data();
    const int16_t* fillLight = GainTable(tables, kFillLightTable);
    const bool fills = std::abs(GetEffectiveFillLight(record)) > kNegligible;
    // Stands before the test for gains because X3F images need their tone curve even when no light
    // is filled in; a null table then means the curve alone.
    if (context.isX3F)
        ApplyFillLightAndToneCurve(
            image, gains, fills ? fillLight : nullptr,
            (context.styleToneMode > 0 ? context.styleToneTable : context.contextToneCurve).data());
    if (!gains)
        return;
    // X3F images had their fill light together with the curve above, and a second pass would apply
    // it twice.
    if (!context.isX3F && fills)
        onDevice ? LaunchGainTable(image, fillLight) : ApplyGainTable(image, gains, fillLight);
    if (record.highLight <= 0 && record.shadow <= 0)
        return;
    // Runs on the image as the fill light left it, so the two steps cannot change places.
    const int16_t *highlights = GainTable(tables, kHighlightTable),
                  *shadows = GainTable(tables, kShadowTable);
    onDevice ? LaunchShadowRecovery(image, highlights, shadows)
             : RecoverShadows(image, gains, highlights, shadows);
}

void SharpenOnDevice(RawContext& context, const ParamRecord& record) {
    const DevicePlanes& planes = DevicePlanesInWork(record);
    const Rect &source = record.planeRects[2], &region = record.planeRects[0];
    const int32_t shift = record.viewShift;
    return WithDevice(context, [&] {
        // Each edge is reduced before the subtraction, because the planes start at reduced
        // positions. With a shift of 1 and edges 4 and 3 the offset is 2 - 1 = 1, while reducing
        // the difference would give 0.
        LaunchUnsharpMask(planes.developed, planes.detailed, (region.left >> shift) - (source.left >> shift),
                          (region.top >> shift) - (source.top >> shift), SharpeningOf(context, record));
    });
}

// The host gets the result, unless the device gathers the tiles.
void FinishOnDevice(RawContext& context, const ParamRecord& record, const HueSaturation& change,
                    uint32_t* lumaHistogram) {
    const DevicePlanes& planes = DevicePlanesInWork(record);
    const Pixels source = DetailedOf(record, planes), image = planes.finished;
    const PixelBlock onHost = PlanesInWork(record).finished;
    return WithDevice(context, [&] {
        // All later steps work in place on the finished plane, so the detailed samples must get
        // there first, by the hue tables or by a plain copy. Nothing is needed if both are the
        // same plane.
        if (change.tables)
            LaunchHueSaturation(source, image, change.hue, *change.tables);
        else if (source.data != image.data)
            kDevice.Copy(image.data, source.data, source.Count() * source.step);
        if (change.dppSaturation != 0)
            LaunchScaleColors(image, image, DppSaturationMatrix(change.dppSaturation), kNoClipping);
        if (const ColorAdjustment values = GetEffectiveColorAdjustment(record); IsColorAdjustActive(values))
            LaunchColorAdjust(image, AmountsOf(values));
        if (record.monoMixRGB != ToneCurveAmounts{})
            LaunchToneCurve(image, BuildToneCurveTables(record.monoMixRGB));
        // The histogram is counted on the host and shows the image before curves and levels, so it
        // needs a download of its own here. A later one replaces these samples with the final
        // ones.
        if (lumaHistogram)
            DownloadImage(image, onHost.samples);
        BuildLumaHistogram(lumaHistogram, onHost);
        LaunchCurves(image, LevelTablesOf(record, kDevice));
        // Gray and sepia come last, after the curves have worked on the colours. Other values of
        // monoMix leave the image in colour.
        if (record.monoMix == kIspMonoGray)
            LaunchMonoMix(image, *GrayWeightsOf(kGrayRed, kGrayGreen, kGrayBlue));
        else if (record.monoMix == kIspMonoSepia)
            LaunchSepia(image, kSepiaTables);
        if (!record.deviceOutput)
            DownloadImage(image, onHost.samples);
    });
}

} // namespace

void BuildDevelopTables(const RawContext& context, ParamRecord& record) {
    BuildColorScale(context, record);
    BuildExposureTables(context, record);
    // With the switch off the tables stay as they were, and FillLightStages leaves under the same
    // switch before it reads them.
    if (switches.isFilllight) {
        BuildFillLightTable(record, GetEffectiveFillLight(record));
        BuildHighlightShadowTables(record, record.highLight, record.shadow);
    }
    BuildToneTable(context, record);
    CommitCurveTable(record);
}

void BuildFinishTables(const RawContext& context, ParamRecord& record) {
    // The levels have to follow a change of contrast. The flag is looked at before the builders
    // run, so that it is seen as the change left it.
    if (record.IsDirty(kContrastDirty))
        record.Raise(kLevelsDirty);
    BuildContrastTable(context, record);
    BuildLevelTables(record);
    BuildHighlightsShadowsTable(record);
}

void ColorAndFillLightStages(const RawContext& context, const ParamRecord& record) {
    const HostPlanes& planes = PlanesInWork(record);
    // Foveon samples get their light before the matrix.
    const bool lightFirst = switches.isFilllight && context.isX3F;
    if (lightFirst) {
        // The light is applied in place, so it works on a copy. The source must stay as it is,
        // since the exposure step reads it again next to the image.
        CopyPixels(planes.source, planes.image);
        FillLightStages(context, record);
    }
    // On the processor the matrix reads the image plane itself if the light came first, otherwise
    // the source; reading the source in both cases would lose the light.
    if (RunsOnDevice(context, record))
        LaunchScaleColors(DevicePlanesInWork(record).source, DevicePlanesInWork(record).image,
                          record.scaleMatrix, record.clipLevels);
    else
        ScaleColors(lightFirst ? planes.image : planes.source, planes.image, record.scaleMatrix,
                    record.clipLevels);
    if (!lightFirst)
        FillLightStages(context, record);
}

void InputHistogramStage(RawContext& context, const ParamRecord& record, uint32_t* histogram) {
    const PixelBlock image = PlanesInWork(record).image;
    // The image is fetched only for a caller that wants a histogram, which saves the transfer
    // otherwise.
    if (histogram)
        GpuDownload(context, record, DevicePlanesInWork(record).image, image);
    BuildLogHistogram(record, histogram, image);
}

void ClipRampStage(const RawContext& context, const ParamRecord& record) {
    if (RunsOnDevice(context, record))
        LaunchTableMap(DevicePlanesInWork(record).image, context.deviceContextCurve.data());
    else
        ApplyTable(context.clipRampTable.data(), PlanesInWork(record).image);
}

// Also serves the preview, which is why the working curve is left to ExposureStage. Image and
// source are both needed: the first is changed, the second is read beside it.
void ExposureTablesStage(RawImageInfo& info, ParamRecord& record) {
    RawContext& context = *info.context;
    GpuDownloadWorkImages(context, record);
    // Asked only after the download above, so the choice follows where the image is now.
    if (RunsOnDevice(context, record)) {
        const DevicePlanes& planes = DevicePlanesInWork(record);
        LaunchExposure(planes.image, planes.source, ExposureTablesOf(context, record, kDevice));
        return;
    }
    const HostPlanes& planes = PlanesInWork(record);
    Expose(planes.image, planes.source, ExposureTablesOf(context, record));
    // Local exposure comes after the tables of the whole image and exists on the processor's path
    // alone.
    LocalExposureStage(info, record, *record.edits, planes.image);
}

void ExposureStage(RawImageInfo& info, ParamRecord& record) {
    // The working curve below expects samples that already have their exposure, so this call stays
    // first.
    ExposureTablesStage(info, record);
    if (RunsOnDevice(*info.context, record))
        LaunchTableMap(DevicePlanesInWork(record).image, record.deviceWorkingCurve.data());
    else
        ApplyTable(record.workingCurve.data(), PlanesInWork(record).image);
}

void StyleAndExposureStages(RawImageInfo& info, ParamRecord& record) {
    RawContext& context = *info.context;
    // Picture styles work on the host's plane, so the image is brought over before them. They come
    // from the file's context or from the record's edits, and either is enough.
    GpuDownloadWorkImages(context, record);
    if (context.pictureStyleActive > 0 || !record.edits->pictureStyles.empty())
        PictureStyleStage(context, record.edits->pictureStyles, PlanesInWork(record).image);
    ExposureStage(info, record);
}

void RetouchAndLensStages(RawImageInfo& info, ParamRecord& record) {
    RawContext& context = *info.context;
    const PixelBlock image = PlanesInWork(record).image;
    if (RunsOnDevice(context, record)) {
        const WorkSpaceConversion conversion = GetWorkSpaceMatrix(context, record);
        LaunchColorSpace(DevicePlanesInWork(record).image, DeviceTable(conversion.encode),
                         Matrix3ToFixed(conversion.matrix), conversion.mode);
    } else {
        // Both branches convert to the work space, and they must agree. The retouching below gets
        // its samples in that space.
        ColorSpaceStage(context, record, image);
    }
    // These three steps take the host's plane, and each sees the result of the one before: spots
    // are healed before local adjustments are laid over them.
    DelightStage(info, record, image);
    SpotHealingStage(info, record, *record.edits, record.solvedPatches, image);
    LocalAdjustStage(info, record, *record.edits, image);
    // Takes the retouched image back to the device where the lens step is to run there.
    // RunsOnDevice is asked afresh afterwards; an answer kept from the start of the method could
    // be out of date.
    GpuUploadWorkImage(context, record);
    if (RunsOnDevice(context, record))
        WithDevice(context,
                   [&] { ApplyLensGeometry(context, record, DevicePlanesInWork(record).image, kDevice); });
    else
        ApplyLensGeometry(context, record, image.View());
}

void DetailStages(RawContext& context, ParamRecord& record) {
    const bool denoises = NeedsDenoise(context, record);
    // Written on each run, also as false, so that a record which no longer needs detail does not
    // keep the mark of an earlier run.
    record.hasDetail = denoises || NeedsSharpen(context, record);
    if (!record.hasDetail)
        return;
    if (!denoises && RunsOnDevice(context, record))
        return SharpenOnDevice(context, record);
    // Only the processor reduces noise. It then sharpens too, which saves a transfer.
    const HostPlanes& planes = PlanesInWork(record);
    const DevicePlanes& twins = DevicePlanesInWork(record);
    // The device may hold the newest developed samples, so they are fetched first. The result goes
    // back at the end, where FinishOnDevice looks for it.
    GpuDownload(context, record, twins.developed, planes.developed);
    SharpenAndDenoiseStage(context, record, record.denoiseHandle.get(), planes.developed, planes.detailed,
                           planes.finished);
    GpuUpload(context, record, planes.detailed, twins.detailed);
}

void FinishStages(RawContext& context, ParamRecord& record, uint32_t* lumaHistogram) {
    // Checked before either path starts, so values that give no hue and saturation leave the
    // finished plane untouched.
    const std::optional<HueSaturation> change = HueSaturationOf(record);
    if (!change)
        throw CodedError(kIspBadArgument);
    if (RunsOnDevice(context, record))
        return FinishOnDevice(context, record, *change, lumaHistogram);
    const HostPlanes& planes = PlanesInWork(record);
    const PixelBlock image = planes.finished;
    // From here the steps follow the order of FinishOnDevice; a change to one path needs the same
    // change in the other, or the two give different pictures.
    ApplyHueSaturation(DetailedOf(record, planes), image, *change);
    if (const ColorAdjustment values = GetEffectiveColorAdjustment(record); IsColorAdjustActive(values))
        ApplyColorAdjustment(image.View(), values);
    ToneCurveStage(image, record.monoMixRGB);
    // Counted before curves and levels, so moving a curve does not change the histogram.
    BuildLumaHistogram(lumaHistogram, image);
    ApplyCurvesAndLevels(image, LevelTablesOf(record));
    if (record.monoMix == kIspMonoGray)
        MonoMixImage(image.View(), kGrayRed, kGrayGreen, kGrayBlue);
    else if (record.monoMix == kIspMonoSepia)
        ApplySepia(image);
}

} // namespace raw
