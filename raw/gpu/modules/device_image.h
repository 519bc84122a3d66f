// Private to raw/. An image in device memory: blue, green, red and the pixel's value in the gain plane of the
// fill light, which is signed. Rows are packed. Only kernels look inside.
#pragma once

#include "raw/stages/machine.h"

namespace raw {

constexpr int32_t kGainSample = 3;

inline Pixels DeviceImage(uint16_t* samples, Size size) {
    return {samples, size.width, size.height, kDeviceSamplesPerPixel};
}

inline PixelView<int16_t> GainPlaneOf(const Pixels& image) {
    return {reinterpret_cast<int16_t*>(image.data) + kGainSample, image.width, image.height, image.step};
}

inline int16_t GainOf(const uint16_t* pixel) {
    return static_cast<int16_t>(pixel[kGainSample]);
}

// One thread for each pixel of `over`.
template <auto kKernel, typename Sample, typename... Arguments>
void Launch(const PixelView<Sample>& over, const Arguments&... arguments) {
    device::Kernel<kKernel>::Launch({over.width, over.height}, arguments...);
}

} // namespace raw
