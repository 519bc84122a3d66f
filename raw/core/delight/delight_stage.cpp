#include "raw/core/delight/delight_stage.h"

#include "raw/core/delight/analysis.h"
#include "raw/core/detail/neutral_picture.h"
#include "raw/core/pipeline/stages.h"
#include "raw/core/pipeline/view_source.h"
#include "raw/core/rendering/color_scale.h"
#include "raw/core/rendering/work_space.h"
#include "raw/core/tone/exposure.h"

namespace raw {
namespace {

// Once for the context.
int32_t DelightAnalyseImage(RawImageInfo& info, const ParamRecord& record) {
    if (info.context->delightAnalysis)
        return kIspOk;
    return AnalyseNeutralPicture(info, record, [&](Pixels picture) {
        info.context->delightAnalysis = std::make_shared<DelightAnalysis>(DelightBuildAnalysis(picture));
        return kIspOk;
    });
}

// Gives the copy the whole picture at the record's scale, so that a region is lifted as the whole view is.
int32_t ShareSource(RawImageInfo& info, const ParamRecord& record, ParamRecord& copy) {
    if (record.regionPartial && !record.previewMode) {
        copy.regionPartial = false;
        return SetupViewPlanes(info, copy);
    }
    if (!copy.hostBuffer.Allocate(ImageInWork(record).Count() * kSamplesPerPixel))
        return kIspOutOfMemory;
    copy.image = copy.previewImage = copy.hostBuffer.data();
    copy.sourceImage = record.sourceImage;
    copy.previewSource = record.previewSource;
    if (record.previewMode)
        CopyPixels(record.previewSource, ImageInWork(copy));
    return kIspOk;
}

// A reduced picture is analysed for each run, developed anew without the record's exposure and tone.
int32_t DelightAnalyseView(RawImageInfo& info, const ParamRecord& record, DelightAnalysis& analysis) {
    const RawContext& context = *info.context;
    ParamRecord neutral = MakeWorkCopy(record);
    neutral.exposureGain = 1;
    neutral.shadows = neutral.brightness = 0;
    if (const int32_t status = AllocateToneTables(neutral))
        return status;
    if (const int32_t status = ShareSource(info, record, neutral))
        return status;
    BuildDevelopTables(context, neutral);
    if (const int32_t status = ScaleColorsStage(context, neutral))
        return status;
    if (const int32_t status = ExposureStage(info, neutral))
        return status;
    const PixelBlock image = ImageInWork(neutral);
    if (const int32_t status = ColorSpaceStage(context, neutral, image))
        return status;
    analysis = DelightBuildAnalysis({image.samples, image.size.width, image.size.height});
    return kIspOk;
}

} // namespace

int32_t DelightStage(RawImageInfo& info, ParamRecord& record, PixelBlock image) {
    if (record.delightFlags == 0)
        return kIspOk;
    return CatchingOutOfMemory([&]() -> int32_t {
        const bool atFullSize = record.viewShift == 0 && !record.previewMode;
        DelightAnalysis ofView;
        if (const int32_t status =
                atFullSize ? DelightAnalyseImage(info, record) : DelightAnalyseView(info, record, ofView))
            return status;
        const Rect place = PlacementInWork(record).rect;
        return DelightApply({image.samples, image.size.width, image.size.height}, place.left, place.top,
                            atFullSize ? *info.context->delightAnalysis : ofView,
                            record.delightState.value_or(DelightParams()).strength);
    });
}

} // namespace raw
