// Private: tables from which the sum over any rectangle of a plane follows from four entries.
#pragma once

#include "denoise/image/planes.h"

namespace denoise {

// sums[y * tableStride + x] is the sum of the samples left of x and above y, modulo 2^16; squares (optional)
// the same of their squares, modulo 2^32. The tables have a row and a column more than the region.
void IntegralImages(const uint8_t* samples, int stride, uint16_t* sums, uint32_t* squares, int tableStride,
                    int width, int height);
void IntegralImages(const int8_t* samples, int stride, uint16_t* sums, uint32_t* squares, int tableStride,
                    int width, int height);

} // namespace denoise
