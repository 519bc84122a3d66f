// Private to raw/. The ways through the stages. Each takes any record, also a work copy, and may run inside
// another. A failure leaves dirty what was not finished, so the next run repeats it.
#pragma once

#include "raw/core/context/context.h"

namespace raw {

// Makes the image ready, gives the record a fresh preview and brings its automatic values up to date.
void RunPreviewPipeline(RawImageInfo& info, ParamRecord& record);
// The same, and the fill light's gain plane if the record needs it: all that comes before a development.
void PrepareDevelopment(RawImageInfo& info, ParamRecord& record);

// Develops the record's view or region into its result, running only the groups that are dirty.
void RunFullPipeline(RawImageInfo& info, ParamRecord& record);

// The record's 8-bit result (see ResultOf): its view in one run, or its crop in tiles.
void RunConvertPipeline(RawImageInfo& info, ParamRecord& record);
// The record's crop as its tiffImage, at full size whatever its view. FreeTiffImage releases that, also after
// a failure.
void RunTiffPipeline(RawImageInfo& info, ParamRecord& record);

// A work copy that develops as the record itself would, into the info's thumbnail.
ParamRecord MakeRectangleCopy(const ParamRecord& record);

} // namespace raw
