// Private to raw/. The red eyes of a record. They are repaired last, in the finished 8-bit picture.
#pragma once

#include "raw/core/context/context.h"

namespace raw {

// A part of the developed picture: blue, green, red, bottom row first, rows padded to 4 bytes.
struct FinishedPicture {
    uint8_t* pixels = nullptr;
    Size size;
    int32_t left = 0, top = 0; // of its top left pixel in the frame, at full size
    int32_t shift = 0;         // how often it is halved
    bool turned = false;       // it has had the record's rotation, and lies on the canvas if there is one
};

// In place. Without red eyes it does nothing.
void RedEyeRepairPass(const RawContext& context, const RecordValues& record, RecordEdits& edits,
                      const FinishedPicture& picture);

// Replaces the point by the eye near it in the record's output. Without an eye there the point stays.
void FillRedEyePoint(const RawContext& context, ParamRecord& record, RedEyePoint& point);

// A region of the frame at full size, with all that repairing the eyes in it reads.
Rect WidenedForRedEyes(const RawImageInfo& info, const ParamRecord& record, Rect region);

// ApplyRegion for any record, as ispSetRectRegion does it: a region that is wanted at full size is widened
// for red eyes, which sets regionWidened and redEyeSavedRegion.
void SetRectRegion(const RawImageInfo& info, ParamRecord& record, Rect region, Size* viewSize);

} // namespace raw
