// Private to raw/. From developed samples to 8-bit pixels in the output colour space.
#pragma once

#include "raw/core/output/picture8.h"

namespace raw {

// Whether the samples change their colour space on the way: by the tables, or by the host's hook.
bool ConvertsTo8(const RecordValues& record);
// One row, converted if ConvertsTo8 says so.
void ConvertRow8(const RecordValues& record, const uint16_t* source, int32_t width, uint8_t* destination);
// A pixel in the output space, by the tables.
std::array<uint16_t, kSamplesPerPixel> InOutputSpace(const ColorSpaceState& state, const uint16_t* pixel);

// A preview as the info's thumbnail, flipped as the context says.
void WriteThumbnail8(RawImageInfo& info, const RecordValues& record, PixelBlock image);
// The device calls no hook and marks no warnings.
bool DeviceCanWrite8(const RecordValues& record);

// The finished plane of a view or a tile, into the record's result of 8 or 16 bits.
void WriteRecordOutput(RawImageInfo& info, ParamRecord& record, PixelBlock finished);

} // namespace raw
