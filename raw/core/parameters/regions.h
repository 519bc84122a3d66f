// Private to raw/. Which part of the picture the next development makes, and how often it is halved.
#pragma once

#include "raw/core/context/context.h"

namespace raw {

// How often a size can be halved and still reach the target.
int32_t ShrinkLevelFor(int64_t size, int32_t target);

struct RotationCanvas {
    Size size;
    int32_t marginX = 0, marginY = 0;
};

// With switches.rotationExt a square that holds the picture at any angle, else the picture itself.
RotationCanvas GetRotationCanvasSize(Size picture);

// What regions lie in: the context's canvas with switches.rotationExt, else the picture.
Size ViewFrame(const RawImageInfo& info);

// Makes a region the view. The wanted size goes in and the region's size in the view comes out; without it
// the region has full size. Nothing is added for red eyes, and an empty region changes nothing.
void ApplyRegion(const RawImageInfo& info, RecordValues& record, Rect region, Size* viewSize);

// The region of a conversion or of one of its tiles. The same region again is developed only if kSourceDirty.
void SetConvertRegion(const RawImageInfo& info, RecordValues& record, Rect region);

} // namespace raw
