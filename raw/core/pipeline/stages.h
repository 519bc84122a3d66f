// Private to raw/. The runs of stages that the full pipeline and the thumbnails have in common. They give
// each stage its images out of PlanesInWork, or have its twin work on those of the device where RunsOnDevice
// says so.
#pragma once

#include "raw/core/context/context.h"
#include "raw/core/context/pixel_walk.h"

namespace raw {

// Each table that is out of date: those that the development group reads, and those of the finishing group.
void BuildDevelopTables(const RawContext& context, ParamRecord& record);
void BuildFinishTables(const RawContext& context, ParamRecord& record);

// The colour matrix, then fill light and the recovery of highlights and shadows.
void ColorAndFillLightStages(const RawContext& context, const ParamRecord& record);
// The logarithmic histogram of the image, if one is given.
void InputHistogramStage(RawContext& context, const ParamRecord& record, uint32_t* histogram);
void ClipRampStage(const RawContext& context, const ParamRecord& record);
// The exposure tables, then the local exposures.
void ExposureTablesStage(RawImageInfo& info, ParamRecord& record);
// Those and the working curve.
void ExposureStage(RawImageInfo& info, ParamRecord& record);
// The picture style, then ExposureStage.
void StyleAndExposureStages(RawImageInfo& info, ParamRecord& record);
// The working space; then Delight, spots, local adjustments and the lens, on its encoded samples.
void RetouchAndLensStages(RawImageInfo& info, ParamRecord& record);

// From `developed` into `detailed`, if there is anything to do.
void DetailStages(RawContext& context, ParamRecord& record);

// Hue and saturation, colour adjustment, curves and monochrome: from DetailedOf into `finished`. The
// histogram, if any, is taken before the curves.
void FinishStages(RawContext& context, ParamRecord& record, uint32_t* lumaHistogram);

} // namespace raw
