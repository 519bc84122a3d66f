// Masks whose shape is a rectangle carried through a matrix.
#pragma once

#include "imaging/layer.h"

// Sets the matrix and makes the runs invalid.
void SetOutline(CLayer& layer, const TransformMatrix& matrix);

// The layer moved: so does its shape.
void MoveOutline(CLayer& layer, int32_t dx, int32_t dy);

// One byte a pixel; the rectangle is relative to the corner of the outline's bounds.
void ReadCoverageRows(CLayer& layer, uint8_t* buffer, const RECT& part, ptrdiff_t step);
