// Private to raw/jpeg/. The EXIF block of a saved picture.
#pragma once

#include "raw/jpeg/jpeg.h"

#include <optional>
#include <span>
#include <string>

namespace raw::jpeg {

// The body of the APP1 segment; nothing if the info's size or text lengths are out of range. `thumbnail` is
// a JPEG stream or empty, and is left out if the segment has no room for it. May throw bad_alloc.
std::optional<std::string> MakeExifBlock(const JpegExifInfo& info, std::span<const uint8_t> thumbnail);

} // namespace raw::jpeg
