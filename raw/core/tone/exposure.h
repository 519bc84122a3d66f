// Private to raw/. Exposure, brightness, black point and input range: their tables and their passes, all on
// the processor and on linear samples. A builder does nothing while its dirty flag is clear, and clears it.
#pragma once

#include "raw/core/context/context.h"
#include "raw/core/context/pixel_walk.h"
#include "raw/stages/kernels/tone.h"
#include "raw/stages/machine.h"

#include <span>

namespace raw {

// Makes those tables of tone/ and rendering/ that the record lacks, and raises their flags. It comes before
// every builder.
void AllocateToneTables(ParamRecord& record);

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

// Those of the record, for the machine.
ExposureTables ExposureTablesOf(const RawContext& context, const ParamRecord& record,
                                Machine machine = kProcessor);
// Keeps the hue. How much a pixel is darkened follows from the same pixel of `source`.
void Expose(PixelBlock image, PixelBlock source, const ExposureTables& tables);
// What Expose does where nothing is darkened.
void ApplyExposureMap(const uint16_t* map, PixelBlock image);

} // namespace raw
