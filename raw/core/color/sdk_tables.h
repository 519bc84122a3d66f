// Private to raw/. The look-up tables that all pictures share between ispStartSDK and ispFinishSDK.
#pragma once

#include "raw/core/context/basics.h"

#include <array>

namespace raw {

using Table8 = std::array<uint16_t, 256>;
using Table14 = std::array<uint16_t, kSampleCount>;
using Table16 = std::array<uint16_t, 65536>;

// A name ends in the bits of its index; every entry is a 14-bit sample. Decoding leads to linear light.
struct alignas(16) SdkTables {
    Table14 defaultToneCurve;
    std::array<uint32_t, kSampleCount> labCubeRootTable;
    Table14 srgbEncode14, gamma22Encode14, gamma18Encode14;
    Table8 srgbDecode8, gamma18Decode8;
    Table16 srgbDecode16, gamma18Decode16;
    Table14 gamma18Decode14, gamma22Decode14, gamma24Decode14;
};

// Starts the library if the host has not.
void EnsureSdkStarted();
// Only while the library is started.
const SdkTables& Sdk();
int32_t SdkRefCount();

// The cubic from (x1, y1) with slope d1 to (x2, y2) with slope d2, at x.
double HermiteSegment(double x, double x1, double y1, double d1, double x2, double y2, double d2);

} // namespace raw
