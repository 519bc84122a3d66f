// Private to raw/. The masks of single strokes and of graduated filters, at the picture's full size. Both
// builders may throw std::bad_alloc.
#pragma once

#include "raw/core/context/record_edits.h"

namespace raw {

// How far from its points a stroke reaches, with its soft edge.
int64_t OuterRadius(const LocalStroke& stroke);

// Moves the stroke's points into the picture. Without points, or with a negative radius, the mask is empty.
StrokeMask BuildStrokeMask(Size picture, StoredStroke& stroke);

// The filter's two points differ.
StrokeMask BuildGraduatedMask(Size picture, const GraduatedAdjustParam& filter);

} // namespace raw
