// Private to raw/. The map of lost shadows and highlights. It lies over the last picture that was converted
// with a warning on, and its rows are stored in that picture's order.
#pragma once

#include "raw/core/output/picture8.h"

namespace raw {

bool WarningsAreOn(const RecordValues& record);

// Grows the map to the picture's size, and clears it.
void ResetWarningMap(RawImageInfo& info, Size picture);

// Where the pixels of one row are marked: pixel i at column first + i * step.
struct WarningRow {
    uint8_t* bits;
    int32_t first, step;
};
uint8_t* WarningBits(RawContext& context, Size picture, int32_t storedRow);
void MarkWarnings(const uint8_t* levels, int32_t width, WarningRow row);
void MarkWarnings(const uint16_t* samples, int32_t width, WarningRow row);

// For a result that has changed its shape since it was written. Nothing while warnings are off.
void RemakeWarningMap(RawImageInfo& info, ParamRecord& record);

} // namespace raw
