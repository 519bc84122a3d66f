// Private to raw/. Exposure, brightness, black point and input range: their tables and their passes, all on
// the processor and on linear samples. A builder does nothing while its dirty flag is clear, and clears it.
#pragma once

#include "raw/core/context/context.h"
#include "raw/core/context/pixel_walk.h"
#include "raw/stages/kernels/tone.h"

#include <span>

namespace raw {

// Makes those tables of tone/ and rendering/ that the record lacks, and raises their flags. It comes before
// every builder.
int32_t AllocateToneTables(ParamRecord& record);

// Which of its two meanings exposureCurve has: a factor for each level, else a roll-off of the highlights.
inline bool Darkens(float gain) {
    return gain < 1;
}

void BuildExposureTables(const RawContext& context, ParamRecord& record); // kExposureDirty
void BuildToneTable(const RawContext& context, ParamRecord& record);      // kToneDirty
void CommitCurveTable(ParamRecord& record);                               // kCurveDirty

// Samples a line through points (0..255, x rising, at least one) into a channel's curve. Raises no flag.
void StoreDiscreteCurve(RecordValues& record, std::span<const float> xs, std::span<const float> ys,
                        IspChannel channel);

void ApplyClipRamp(const RawContext& context, PixelBlock image);
IndexWeights ExposureIndexWeights(const RawContext& context);
// Keeps the hue. How much a pixel is darkened follows from the same pixel of `source`.
void ApplyExposureTables(const RawContext& context, const ParamRecord& record, PixelBlock image,
                         const uint16_t* source);
// What ApplyExposureTables does with a gain of 1 or more, for any map.
void ApplyExposureMap(const uint16_t* map, PixelBlock image);
// Follows the exposure tables and the local exposures.
void ApplyWorkingCurve(const ParamRecord& record, PixelBlock image);

} // namespace raw
