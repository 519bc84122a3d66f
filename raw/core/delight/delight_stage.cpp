/*
 * Chooses which analysis a picture is lifted by, and applies it to the part at hand. At full size
 * one analysis is made and kept in the context for later runs. Previews and reduced views develop
 * a neutral copy of the record, analyse that and drop the result after the run.
 */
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
void DelightAnalyseImage(RawImageInfo& info, const ParamRecord& record) {
    // The stored analysis is not renewed here when the record changes.
    if (info.context->delightAnalysis)
        return;
    AnalyseNeutralPicture(info, record, [&](Pixels picture) {
        info.context->delightAnalysis = std::make_shared<DelightAnalysis>(DelightBuildAnalysis(picture));
    });
}

// Gives the copy the whole picture at the record's scale, so that a region is lifted as the whole view is.
void ShareSource(RawImageInfo& info, const ParamRecord& record, ParamRecord& copy) {
    // The planes of a region hold too little of the picture, so the copy gets new ones for the
    // whole view.
    if (record.regionPartial && !record.previewMode) {
        copy.regionPartial = false;
        return SetupViewPlanes(info, copy);
    }
    const PixelBlock source = PlanesInWork(record).source;
    // The source is shared, but the image gets its own memory; otherwise the neutral development
    // would overwrite the picture that is to be lifted.
    if (!copy.hostBuffer.Allocate(source.Count() * kSamplesPerPixel))
        throw std::bad_alloc();
    HostPlanes& planes = record.previewMode ? copy.previewPlanes : copy.viewPlanes;
    planes.source = source;
    planes.image = {copy.hostBuffer.data(), source.size};
}

// A reduced picture is analysed for each run, developed anew without the record's exposure and tone.
void DelightAnalyseView(RawImageInfo& info, const ParamRecord& record, DelightAnalysis& analysis) {
    const RawContext& context = *info.context;
    ParamRecord neutral = MakeWorkCopy(record);
    // These values have to be neutral before the tables are built, or the user's exposure and tone
    // would count as part of the picture's own brightness.
    neutral.exposureGain = 1;
    neutral.shadows = neutral.brightness = 0;
    AllocateToneTables(neutral);
    ShareSource(info, record, neutral);
    BuildDevelopTables(context, neutral);
    // Taken only now, because ShareSource sets the planes of the copy.
    const PixelBlock image = PlanesInWork(neutral).image;
    ScaleColors(PlanesInWork(neutral).source, image, neutral.scaleMatrix, neutral.clipLevels);
    ExposureStage(info, neutral);
    ColorSpaceStage(context, neutral, image);
    analysis = DelightBuildAnalysis(image.View());
}

} // namespace

void DelightStage(RawImageInfo& info, const ParamRecord& record, PixelBlock image) {
    if (record.delightFlags == 0)
        return;
    const bool atFullSize = record.viewShift == 0 && !record.previewMode;
    DelightAnalysis ofView;
    atFullSize ? DelightAnalyseImage(info, record) : DelightAnalyseView(info, record, ofView);
    // The analysis covers the whole picture, so a region needs its offset to find its own map
    // values.
    const Rect place = PlacementOf(record, image).rect;
    DelightApply(image.View(), place.left, place.top, atFullSize ? *info.context->delightAnalysis : ofView,
                 record.delightState.value_or(DelightParams()).strength);
}

} // namespace raw
