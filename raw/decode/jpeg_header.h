// Private to raw/. What a compressed strip or tile says of itself before its samples begin.
#pragma once

#include "raw/core/context/basics.h"
#include "raw/decode/directories.h"
#include "raw/jpeg/format.h"

#include <array>

namespace raw::dng {

using enum jpeg::Marker;

constexpr int32_t kLongestCode = jpeg::kMaxCodeLength;
constexpr int32_t kMostComponents = 4;

struct JpegHeader {
    uint8_t frameMarker = 0;
    int32_t precision = 0;
    Size size;
    int32_t components = 0;
    bool subsampled = false;
    int32_t restartInterval = 0; // pixels; 0: none
    // The tables of differences: how many codes each length has, then their values.
    std::array<std::span<const uint8_t>, kMostComponents> tables;
    FileBytes scanHeader{nullptr, 0};
    std::span<const uint8_t> scan; // to the end of the segment
};

JpegHeader ReadJpegHeader(const FileBytes& segment);

} // namespace raw::dng
