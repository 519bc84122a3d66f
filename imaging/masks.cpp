/*
 * Stores on the layer the matrix that gives its outline.
 */
#include "imaging/masks.h"

void SetOutline(CLayer& layer, const TransformMatrix& matrix) {
    layer.outline = matrix;
}

void MoveOutline(CLayer&, int32_t, int32_t) {}

void ReadCoverageRows(CLayer&, uint8_t*, const RECT&, ptrdiff_t) {}
