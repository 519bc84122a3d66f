// The run-length codes of bitmaps (BI_RLE8, BI_RLE4): runs of equal pixels and stretches of single ones.
#pragma once

#include "platform/export.h"
#include "platform/types.h"

#include <span>
#include <vector>

// Rows of one byte a pixel, padded to four, from the bottom up. What the code skips is 0, and what lies
// outside is dropped. `halves`: a pixel of the code has four bits. A code that ends inside a step or a
// stretch raises a CodedError.
EXPORTED std::vector<uint8_t> UnpackRunLengths(std::span<const uint8_t> code, SIZE size, bool halves);
