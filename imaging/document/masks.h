// Private: the masks of layers. An 8-bit mask layer covers its layer byte by byte; the mask of a turned layer
// is an outline instead: a rectangle carried through a matrix (run_mask.h).
#pragma once

#include "imaging/document/layer.h"

class CRunMask;

// The layer's shape: a rectangle carried through a matrix.
void SetOutline(CLayer& layer, const TransformMatrix& matrix, const RECT& outlined);

// The rectangle that the matrix carries: the layer's own, unless somebody moved that since.
RECT OutlinedRect(const CLayer& layer);

// The layer moved: so does its shape.
void MoveOutline(CLayer& layer, int32_t dx, int32_t dy);

// The runs of a layer with an outline, in picture coordinates; null for others and for shapes without end.
const CRunMask* RunsOf(CLayer& outlined);

// One byte a pixel; the rectangle is relative to the corner of the outline's bounds.
void ReadCoverageRows(CLayer& outlined, uint8_t* buffer, const RECT& part, ptrdiff_t step);

// Whether a layer ends with another one: it is that one, or one of its masks, floating layers and reduced
// copies. The other cannot become a mask or floating layer of such a one.
bool IsPartOf(const CLayer& whole, const CLayer& layer);

// The layer gets another mask, or none. The previous one is the caller's.
void AttachMask(CLayer& layer, CLayer* mask);
ZelLayer* SetExtraMask(CLayer& layer, ZelLayer* mask, ObjectTag tag);
