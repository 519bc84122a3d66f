// Bitmaps drawn into device contexts at another size, with a bicubic filter.
#pragma once

#include "platform/drawing/bitmaps.h"
#include "platform/drawing/smooth_text.h"

using GpBitmap = struct PlatformSmoothBitmap;
using GpImage = GpBitmap;

constexpr int InterpolationModeHighQualityBicubic = 7; // the only mode there is

// The bits stay the caller's, and have to outlive the bitmap.
EXPORTED_C GpStatus GdipCreateBitmapFromGdiDib(const BITMAPINFO* info, const void* bits, GpBitmap** bitmap);
EXPORTED_C GpStatus GdipDisposeImage(GpImage* image);
EXPORTED_C GpStatus GdipSetInterpolationMode(GpGraphics* graphics, int mode);
// Covers the rectangle, rounded to whole device pixels, to its very edge: pictures that touch leave no line
// between them. The world transform does not apply.
EXPORTED_C GpStatus GdipDrawImageRect(GpGraphics* graphics, GpImage* image, float x, float y, float width,
                                      float height);
