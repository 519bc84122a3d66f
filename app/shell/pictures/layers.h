// New layer elements, and their way into a picture. What can't be made is empty, and all calls bear that.
#pragma once

#include "outside/zelbase/zelbase.h"

// Nothing is written yet.
ObjectRef MakeLayer(const RECT& rect, int32_t bitsPerPixel);
// `value` is a COLORREF, or a grey; the rectangle counts from the layer's corner.
ObjectRef MakeFilledLayer(SIZE size, int32_t bitsPerPixel, int32_t value);
void FillLayer(ZelObject layer, const RECT& rect, int32_t value);
ObjectRef WithMask(ObjectRef layer, ObjectRef mask);
void MoveLayerBy(ZelObject layer, int32_t dx, int32_t dy);

// At a position from 1, or on top.
bool InsertLayer(ZelObject picture, ObjectRef layer, intptr_t position = -1);
