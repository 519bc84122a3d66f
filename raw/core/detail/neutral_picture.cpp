/*
 * Develops a temporary record, filled with defaults, through the TIFF pipeline and hands the
 * pixels to a callback. That record takes over the caller's denoise handle, base values and abort
 * callback, and a share of its progress. The image lives until the callback has returned.
 */
#include "raw/core/detail/neutral_picture.h"

#include "raw/core/context/restoring.h"
#include "raw/core/output/tiff_image.h"
#include "raw/core/pipeline/pipelines.h"
#include "raw/raw.h"

namespace raw {
namespace {

// The development takes two thirds of the record's progress, and the analysis the rest.
constexpr int32_t kProgressSteps = 9, kStepsOfDevelopment = 6, kStepsBeforeAnalysis = 7;

void GiveDefaults(RawImageInfo& info, ParamRecord& neutral) {
    // Only the context's own records can be given their defaults.
    ParamRecord& current = info.context->Current();
    // The defaults go to whatever lies in the current record's place, so the neutral record is
    // moved there for the call. The guard swaps back even if Require throws; otherwise the host's
    // own values would be lost.
    std::swap(current, neutral);
    const OnLeaving swapBack([&] { std::swap(current, neutral); });
    Require(ispSetParamDefaultForIndex(&info, info.context->currentRecord));
}

void Develop(RawImageInfo& info, ParamRecord& neutral) {
    RawContext& context = *info.context;
    neutral.convertActive = neutral.isTemporary = true;
    neutral.crop = neutral.region = SizeOf(info).Whole().Moved(context.canvasMarginX, context.canvasMarginY);
    const Restoring luminance(context.modeNoiseLuminance, 0), chroma(context.modeNoiseChroma, 0),
        third(context.modeNoiseThird, 0), sharpness(context.modeSharpness, 0),
        contrast(context.modeContrast, 0), flip(context.flipMode, 0), rotation(context.outputRotation, 0);
    RunTiffPipeline(info, neutral);
}

} // namespace

void AnalyseNeutralPicture(RawImageInfo& info, const ParamRecord& record,
                           const std::function<void(Pixels)>& analyse) {
    ParamRecord neutral;
    neutral.denoiseHandle = record.denoiseHandle;
    GiveDefaults(info, neutral);
    const ProgressCallback progress = record.recordProgress;
    neutral.base = record.base;
    neutral.recordAbort = record.recordAbort;
    neutral.recordProgress = progress;
    // A range from 0 to 90 ends at 90 * 6 / 9 = 60 here. The product is formed in 64 bits because
    // a wide range times 6 can exceed 32.
    neutral.recordProgress.end = static_cast<int32_t>(
        progress.start + (int64_t{progress.end} - progress.start) * kStepsOfDevelopment / kProgressSteps);

    // Set up before Develop, so that what a failing pipeline leaves behind is freed too.
    const OnLeaving release([&] { FreeTiffImage(info, neutral); });
    Develop(info, neutral);
    progress.Report(kStepsBeforeAnalysis, kProgressSteps);
    const OnLeaving reportEnd([&] {
        if (const ProgressCallback& ofPicture = info.context->progress; ofPicture.function)
            Guarded([&] { ofPicture.function(progress.end, ofPicture.user); });
    });
    // The record's stride is in bytes, while Pixels counts samples.
    analyse({neutral.tiffImage, neutral.tiffSize.width, neutral.tiffSize.height, kSamplesPerPixel,
             neutral.tiffRowStride / sizeof(uint16_t)});
}

} // namespace raw
