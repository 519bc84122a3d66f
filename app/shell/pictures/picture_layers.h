// Pictures and layers made of other pictures and layers. What is made is null when it fails.
#pragma once

#include "outside/zelbase/zelbase.h"

struct PixelTurn;

// 0 x 0 for null.
SIZE PictureSize(ZelObject picture);

// Whether it is one layer of 24 bits without a mask, which covers all of it.
bool IsPlainPicture(ZelObject picture);

constexpr bool IsTooLargeForLayer(SIZE size) {
    constexpr int32_t kSideLimit = 60000;
    return size.cx >= kSideLimit || size.cy >= kSideLimit;
}

// A picture of the layer's size. The layer is moved to its corner and belongs to it from then on.
ObjectRef WrapImageInPicture(ObjectRef layer);

// With its mask.
ObjectRef CopyLayer(ZelObject layer);
ObjectRef ResizeImage(ZelObject layer, int32_t width, int32_t height, bool smooth);

// A picture of one layer.
ObjectRef MakeReducedFlatCopy(ZelObject picture, int32_t width, int32_t height, bool smooth);

// A new picture with clipped copies of the layers that meet the rectangle.
ObjectRef CropPicture(ZelObject picture, const RECT& rect);

// The same without a copy: the layers leave the picture, whole. MoveLayersInto brings them back.
ObjectRef CropPictureMovingLayers(ZelObject picture, const RECT& rect);
void MoveLayersInto(ObjectRef source, ZelObject target, int32_t dx, int32_t dy);

// Turns every layer anticlockwise by 90, 180 or 270 degrees. False for any other angle.
bool RotatePicture(ZelObject picture, int32_t angle);
bool TurnPicture(ZelObject picture, const PixelTurn& turn);
