// Bitmaps as new layer elements at (0, 0). What can't be made is empty.
#pragma once

#include "outside/zelbase/zelbase.h"
#include "platform/drawing/bitmaps.h"

// Of 8 or 24 bits a pixel.
ObjectRef LayerFromBitmap(HDC context, HBITMAP bitmap, int32_t bitsPerPixel);
// The rows of 24 bits follow the head.
ObjectRef LayerFromDib(const BITMAPINFOHEADER* dib);

// The same as greys of 8 bits. White becomes 251, so such a mask never covers wholly; CGdiRenderer makes its
// own.
ObjectRef MaskLayerFromBitmap(HDC context, HBITMAP bitmap);
ObjectRef MaskLayerFromDib(const BITMAPINFOHEADER* dib);

// The rows in 24 bits, from the top and without their padding. `header` is told their size.
bool CopyBitmapBits(HDC context, HBITMAP bitmap, uint8_t* destination, BITMAPINFOHEADER* header,
                    ptrdiff_t stride);
