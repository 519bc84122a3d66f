// Private to raw/. The lens stage, and the rectangles that a region needs on its way through the stages.
//
// A record's planeRects run backwards: 0 is the region, 1 adds what sharpening reads, 2 what noise reduction
// reads, 3 lies before the rotation, 4 before the perspective correction and 5 before the distortion's.
// A widened rectangle starts on a whole pixel of the view, so that it is reduced as the whole picture is.
#pragma once

#include "raw/core/context/context.h"
#include "raw/stages/machine.h"

namespace raw {

// The denoiser's result depends a little on where its tiles lie. So they lie fixed on the view, whatever part
// of it is developed and however many cores there are. In pixels of the view.
constexpr int32_t kDenoiseTileSide = 64;

struct NoiseLevels {
    int32_t luminance, chroma;
};

// The record's, with the colour mode's offsets while switches.isDefaultDenoiseSharp.
NoiseLevels DenoiseLevels(const RawContext& context, const RecordValues& record);
// The third level counts here, though the denoiser is not told it.
bool NeedsDenoise(const RawContext& context, const RecordValues& record);

// Rectangles 1 and 2 from 0.
void ExpandRegionForFilters(const RawContext& context, RecordValues& record);
// Rectangle 3, in the picture, from 2, on the canvas.
void MapRegionBeforeRotation(const RawContext& context, RecordValues& record);
// Rectangle 4 from 3.
void MapRegionBeforePerspective(const RawContext& context, RecordValues& record);
// Rectangle 5 from 4, with what the aberration and blooming corrections read, and before them the local
// adjustments and the spots.
void MapRegionBeforeDistortion(const RawContext& context, RecordValues& record, const RecordEdits& edits);

// In place. A preview or a whole view gets vignetting, distortion and perspective; it is turned later, in 8
// bits. A partial region also gets the rotation and, at full size, the aberration and blooming corrections:
// it comes in as rectangle 5 and always leaves as rectangle 2, of planeSizes[2], for which it must have room.
void ApplyLensGeometry(const RawContext& context, RecordValues& record, Pixels image,
                       Machine machine = kProcessor);

} // namespace raw
