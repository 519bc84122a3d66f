// Private to raw/. The masks of single strokes and of graduated filters, at the picture's full size.
#pragma once

#include "raw/core/context/record_edits.h"

#include <span>

namespace raw {

// How far from its points a stroke reaches, with its soft edge.
int64_t OuterRadius(const LocalStroke& stroke);

// Moves the stroke's points into the picture. Without points, or with a negative radius, the mask is empty.
StrokeMask BuildStrokeMask(Size picture, StoredStroke& stroke);

// A graduated filter's mask covers the picture, and is worked out where it is read: here for pixels from x, y
// on, of the picture that is halved `shift` times.
void BuildGraduatedMaskRow(const GraduatedLine& line, int32_t x, int32_t y, int32_t shift,
                           std::span<uint8_t> shares);

} // namespace raw
