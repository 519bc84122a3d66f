// Private: how all drawing reaches the pixels of a device context.
#pragma once

#include "platform/drawing/device_context_private.h"

#include <QPainter>

#include <functional>

// The pixel of a point in device coordinates, kept within what pictures and regions can hold.
QPoint PixelAt(const QPointF& point);
// What a rectangle in logical units covers, its right and bottom left out, in device pixels.
QRegion RectanglePixels(const PlatformDeviceContext& context, double left, double top, double right,
                        double bottom);
// The same for a region in logical units.
QRegion RegionPixels(const PlatformDeviceContext& context, const QRegion& region);
int CombineClip(PlatformDeviceContext& context, const QRegion& pixels, int mode);

QColor ToColour(COLORREF colour);

// Gives `draw` a painter in device coordinates, clipped to what can be drawn on, when that meets `bounds`.
void Paint(PlatformDeviceContext& context, const QRect& bounds, const std::function<void(QPainter&)>& draw);

// Fills device pixels, each of them once, with a mix mode such as R2_COPYPEN.
void FillPixels(PlatformDeviceContext& context, const QRegion& pixels, const BrushObject& brush, int mixMode);
void FillPixels(PlatformDeviceContext& context, const QRegion& pixels, COLORREF colour, int mixMode);

// Tells the surface what was drawn, in its own coordinates.
void TellDrawn(const PlatformDeviceContext& context, const QRect& changed);

// The repeating picture of a brush that is not one colour, starting at the brush origin. What shows through
// has no alpha.
QImage BrushTile(const PlatformDeviceContext& context, const BrushObject& brush);
