/*
 * Marks clipped shadows and highlights in a map of two bits a pixel, four pixels to a byte.
 * `ResetWarningMap` must come first, because marking adds bits and never clears them; it also
 * renews the pointer that the host reads. After that, rows are marked by `MarkWarnings` at the
 * place that `WarningBits` gives.
 */
#include "raw/core/output/exposure_warning.h"

#include "raw/core/context/pixel_walk.h"
#include "raw/core/parameters/setting.h"
#include "raw/raw.h"

namespace raw {
namespace {

constexpr int32_t kPixelsPerByte = 4, kBitsPerPixel = 2;
constexpr int32_t kLostShadow = 1, kLostHighlight = 2;
constexpr int64_t kLevelWidth = kSampleCount / 256;

size_t RowBytes(Size picture) {
    // Rounded up to whole bytes, so that rows marked in parallel share none: 203 pixels take 51
    // bytes.
    return (size_t(picture.width) + kPixelsPerByte - 1) / kPixelsPerByte;
}

template <typename Sample>
void Mark(const Sample* pixel, int32_t width, WarningRow row, int64_t low, int64_t high) {
    for (int32_t i = 0, x = row.first; i < width; ++i, x += row.step, pixel += kSamplesPerPixel) {
        // A shadow is lost when all three samples are below the limit, a highlight when the
        // weighted light is above it.
        const int32_t largest = std::max({pixel[0], pixel[1], pixel[2]});
        const int32_t light = (pixel[0] + 2 * pixel[1] + pixel[2]) / 4;
        const int32_t mark = (largest < low ? kLostShadow : 0) | (light > high ? kLostHighlight : 0);
        // Column 5 lies in byte 1, two bits up: a highlight there sets 2 << 2 = 8.
        row.bits[x / kPixelsPerByte] |= mark << (x % kPixelsPerByte * kBitsPerPixel);
    }
}

} // namespace

bool WarningsAreOn(const RecordValues& record) {
    return !record.convertActive && !record.previewMode &&
           (record.exposureWarnShadow || record.exposureWarnHighlight);
}

void ResetWarningMap(RawImageInfo& info, Size picture) {
    Buffer<uint8_t>& map = info.context->exposureWarningMap;
    const size_t bytes = RowBytes(picture) * picture.height;
    // The map never shrinks, and a larger one is cleared whole.
    if (bytes <= map.size())
        std::fill_n(map.data(), map.size(), 0);
    else if (!map.Allocate(bytes))
        throw std::bad_alloc();
    info.exposureWarningMap = map.data();
}

uint8_t* WarningBits(RawContext& context, Size picture, int32_t storedRow) {
    return context.exposureWarningMap.data() + storedRow * RowBytes(picture);
}

void MarkWarnings(const uint8_t* levels, int32_t width, WarningRow row) {
    Mark(levels, width, row, switches.exposureWarning.low, switches.exposureWarning.high);
}

void MarkWarnings(const uint16_t* samples, int32_t width, WarningRow row) {
    // For 16-bit samples, both limits move inwards by half a level.
    Mark(samples, width, row, switches.exposureWarning.low * kLevelWidth + kLevelWidth / 2,
         switches.exposureWarning.high * kLevelWidth - kLevelWidth / 2);
}

void RemakeWarningMap(RawImageInfo& info, ParamRecord& record) {
    if (!WarningsAreOn(record))
        return;
    const Picture8 picture = ResultOf(info, record);
    // Before any row pointer is taken, since growing may move the map.
    ResetWarningMap(info, picture.size);
    ForEachRow(picture.size.height, [&](int32_t row) {
        MarkWarnings(picture.StoredRow(row), picture.size.width,
                     {WarningBits(*info.context, picture.size, row), 0, 1});
    });
}

} // namespace raw

using namespace raw;

int32_t ispSetParamExposureWarning(RawImageInfo* info, uint8_t shadow, uint8_t highlight) {
    SetField(info, &RecordValues::exposureWarnShadow, shadow != 0, kFinishDirty);
    return SetField(info, &RecordValues::exposureWarnHighlight, highlight != 0, kFinishDirty);
}
