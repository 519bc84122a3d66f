// Private to raw/. The six built-in colour spaces, and the way from one to another.
#pragma once

#include "raw/core/color/matrix.h"
#include "raw/core/color/sdk_tables.h"

namespace raw {

// Read as Sdk().*table. Unlike an address, it outlasts a finish and a new start of the library.
using SdkTable = Table14 SdkTables::*;

struct ColorSpace {
    Matrix3 toXYZ, fromXYZ; // linear red, green, blue; adapted to D50
    SdkTable decode, encode;
};

// From the working space to the output space: decode, multiply, encode.
struct ColorSpaceState {
    std::array<int32_t, 9> matrix{}; // blue, green, red, with kFixedOne
    SdkTable decode = nullptr, encode = nullptr;
};

constexpr bool IsBuiltInSpace(int32_t code) {
    return code >= kIspSrgb && code <= kIspWideGamutRgb;
}

const ColorSpace& BuiltInSpace(int32_t code);

// Empty when the output space is the host's.
ColorSpaceState SetupOutputConversion(int32_t workCode, int32_t outputCode);

} // namespace raw
