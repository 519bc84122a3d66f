// Private: moving rectangles of pixels into device contexts.
#pragma once

#include "platform/drawing/painting.h"
#include "platform/drawing/pixel_rows.h"

// A rectangle whose width and height may be negative: then it runs the other way.
struct DirectedRect {
    int64_t x, y, width, height;
};

// Puts the source rectangle of `source` onto the target rectangle, which is in logical units, with a ternary
// raster operation such as SRCCOPY. Source pixels that do not exist change nothing. Hold the lock of the
// source's surface, and answer the result to TellDrawn without it.
QRect BlitPixels(PlatformDeviceContext& context, const DirectedRect& target, const PixelRows* source,
                 const DirectedRect& from, DWORD operation);

// Paints a picture with its transparency into a rectangle in logical units, turned as the mapping says.
void PaintPicture(PlatformDeviceContext& context, const QRectF& target, const QImage& picture,
                  QPainter::CompositionMode mode, double opacity);
