// Private to raw/. What a DNG tells beside its samples.
#pragma once

#include "raw/core/context/context.h"
#include "raw/decode/directories.h"

namespace raw::dng {

// The camera's matrices, the white as shot and the baseline exposure.
void ReadColor(const Directory& first, ContextValues& context);
// Rotation, camera, exposure values and dates.
void ReadShot(const Directory& first, RawImageInfo& info);
// Copies the largest uncompressed RGB preview, if there is one; 16-bit samples get the machine's byte order.
void ReadRgbPreview(const std::vector<Directory>& directories, RawContext& context);

// The stream of the largest preview that is one JPEG picture, as the sensor lies; empty without one. It
// raises no CodedError.
std::span<const uint8_t> LargestJpegPreview(std::span<const uint8_t> file);

} // namespace raw::dng
