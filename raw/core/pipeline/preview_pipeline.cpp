// The small development from which the automatic values are measured.
#include "raw/core/context/effective_values.h"
#include "raw/core/context/restoring.h"
#include "raw/core/pipeline/demosaic_step.h"
#include "raw/core/pipeline/pipelines.h"
#include "raw/core/pipeline/stages.h"
#include "raw/core/pipeline/work_image.h"
#include "raw/core/rendering/color_scale.h"
#include "raw/core/tone/exposure.h"
#include "raw/stages/auto_tone.h"

namespace raw {
namespace {

// Through scaleMatrix, with no clip levels and room above white.
void ScalePreviewColors(PixelBlock preview, const FixedMatrix& matrix) {
    const auto limited = [](int64_t value) {
        return static_cast<uint16_t>(std::clamp<int64_t>(value, 0, UINT16_MAX));
    };
    // Works in place, so the three samples are copied out before the first is overwritten. Each
    // row takes green and its own channel unlimited and holds the remaining ones with ClampSample;
    // that is how values above white survive.
    ForEachPixel(preview, [=](uint16_t* pixel) {
        const uint16_t blue = pixel[0], green = pixel[1], red = pixel[2];
        pixel[0] = limited(WeightedSum(&matrix[0], blue, green, ClampSample(red)));
        pixel[1] = limited(WeightedSum(&matrix[3], ClampSample(blue), green, ClampSample(red)));
        pixel[2] = limited(WeightedSum(&matrix[6], ClampSample(blue), green, red));
    });
}

// Removes the room above white that ScalePreviewColors leaves, so it must not run before the
// exposure has been measured.
void ClampSamples(PixelBlock preview) {
    std::transform(preview.samples, preview.samples + preview.Count() * kSamplesPerPixel, preview.samples,
                   ClampSample);
}

// The order matters: exposure is measured on the scaled colours, its tables are built from the new
// value, and tone is measured on the preview after those tables. The working curve is not applied,
// since ExposureTablesStage stops short of it.
void MeasurePreview(RawImageInfo& info, ParamRecord& record) {
    const RawContext& context = *info.context;
    const Restoring previewMode(record.previewMode, true);
    BuildColorScale(context, record);
    const PixelBlock preview = record.previewPlanes.image;
    ScalePreviewColors(preview, record.scaleMatrix);
    ComputeAutoExposure(preview, record);
    BuildExposureTables(context, record);
    ClampSamples(preview);
    ExposureTablesStage(info, record);
    ComputeAutoTone(preview, record);
}

bool UsesFillLight(const RecordValues& record) {
    // Fill light counts in both directions, highlights and shadows only above zero, the same tests
    // that FillLightStages makes.
    return std::abs(GetEffectiveFillLight(record)) > kNegligible || record.highLight > 0 || record.shadow > 0;
}

} // namespace

void RunPreviewPipeline(RawImageInfo& info, ParamRecord& record) {
    EnsureImageReady(info, record);
    CopyScaledToRecord(*info.context, record);
    // The automatic values follow all that comes before them, in whatever order that was set.
    if (record.IsDirty(kScaleDirty))
        record.Raise(kAutoExposureDirty);
    // Must follow the test above: a dirty scale has just raised the automatic exposure, and this
    // passes it on to the tone. MeasurePreview depends on that last flag alone.
    if (record.IsDirty(kAutoExposureDirty | kExposureDirty))
        record.Raise(kAutoToneDirty);
    if (record.IsDirty(kAutoToneDirty))
        MeasurePreview(info, record);
}

void PrepareDevelopment(RawImageInfo& info, ParamRecord& record) {
    if (UsesFillLight(record))
        ApplyFillLight(info, record.recordAbort);
    RunPreviewPipeline(info, record);
}

} // namespace raw
