// Private to raw/. A finished picture in another size. The order of its three channels does not matter.
// An empty size or a null picture is kIspBadArgument.
#pragma once

#include "raw/core/context/basics.h"

#include <cstddef>

namespace raw {

// The bytes of a row of every 24-bit picture here.
constexpr size_t PaddedRowBytes(int32_t width) {
    return (size_t(width) * 3 + 3) / 4 * 4;
}

enum class ResampleMode { kBilinear, kBSpline };

// For thumbnails.
void ResampleBgr24(const uint8_t* source, uint8_t* destination, Size from, Size to, ResampleMode mode);

// The part of `crop`, in rows of memory, that lies inside the source; it may be nothing.
void CropCopyBgr24(const uint8_t* source, uint8_t* destination, Size from, Rect crop);

// For the output. The bottom row is first.
void ScaleBgr24Mitchell(const uint8_t* source, uint8_t* destination, Size from, Size to);
void ScaleRgb48Mitchell(const uint16_t* source, uint16_t* destination, Size from, size_t fromRowBytes,
                        Size to, size_t toRowBytes);

} // namespace raw
