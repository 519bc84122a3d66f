// Private: draws the layers of one rectangle over each other. Layers come in pairs, colour then alpha.
#pragma once

#include "skin/engine/image_records.h"

// Copies colours, repeating those that repeat.
void CopyPattern(const LayerSpan& target, const LayerSpan& source, SIZE size);
void ClearSpan(uint8_t* pixels, ptrdiff_t stride, SIZE size, int bytesPerPixel);

// Draws one pair over the colours of the target.
void BlendLayer(const LayerSpan& target, const LayerSpan* pair, SIZE size);
// Adds what a layer hides to the alpha of the target.
void AccumulateAlpha(const LayerSpan& target, const LayerSpan& alpha, SIZE size);

// Layer callbacks. `user` is the address of the number of spans below the target.
void StackPaint(const LayerSpan* spans, const POINT* origin, const SIZE* size, void* user);
// The same onto a target with an alpha of its own.
void StackFlatten(const LayerSpan* spans, const POINT* origin, const SIZE* size, void* user);
