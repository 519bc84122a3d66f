// Private to raw/. The view of an image that the stages' kernels work through.
//
// A kernel is a function of one pixel's place that writes only that pixel, so that rows on several cores and
// the threads of a device give the same result. The view's step tells the two layouts apart.
#pragma once

#include "platform/parallel.h"
#include "platform/vector_code.h"
#include "raw/core/context/basics.h"

#include <algorithm>
#include <cstddef>

namespace raw {

enum Channel : int32_t { kBlueChannel = 0, kGreenChannel = 1, kRedChannel = 2 };

template <typename Sample>
struct PixelView {
    Sample* data = nullptr;
    int32_t width = 0, height = 0;
    int32_t step = kSamplesPerPixel;          // samples from one pixel to the next
    size_t rowSamples = size_t(width) * step; // and from one row to the next

    Sample* At(int32_t x, int32_t y) const { return data + y * rowSamples + size_t(x) * step; }
    // Beyond an edge, the pixel on that edge.
    Sample* Nearest(int32_t x, int32_t y) const {
        return At(std::clamp(x, 0, width - 1), std::clamp(y, 0, height - 1));
    }
    size_t Count() const { return size_t(width) * height; }
    Size Extent() const { return {width, height}; }
};
using Pixels = PixelView<uint16_t>;

// Someone else's image on the host: three samples a pixel, rows without padding.
struct PixelBlock {
    uint16_t* samples = nullptr;
    Size size;

    size_t Count() const { return size.Whole().IsEmpty() ? 0 : size_t(size.width) * size.height; }
    Pixels View() const { return {samples, size.width, size.height}; }
};

constexpr uint16_t ClampSample(int64_t value) {
    return static_cast<uint16_t>(std::clamp<int64_t>(value, 0, kMaxSample));
}

constexpr int32_t PixelLuminance(const uint16_t* pixel) {
    return (pixel[kGreenChannel] * 601 + pixel[kRedChannel] * 306 + pixel[kBlueChannel] * 117) >> 10;
}

// Runs work(y) for every row, on all cores.
template <typename Work>
void ForEachRow(int32_t height, Work work) {
    constexpr int32_t kBandRows = 16;
    ParallelFor((height + kBandRows - 1) / kBandRows, [&](int band) {
        for (int32_t y = band * kBandRows; y < std::min(height, (band + 1) * kBandRows); ++y)
            work(y);
    });
}

// The same, unless waking the cores would take longer than the work.
template <typename Work>
void ForEachRowOf(Size size, Work work) {
    constexpr int64_t kFewPlaces = 1 << 16;
    if (int64_t{size.width} * size.height > kFewPlaces)
        return ForEachRow(size.height, work);
    for (int32_t y = 0; y < size.height; ++y)
        work(y);
}

// For arrays that don't overlap.
template <typename T>
void CopyOnAllCores(const T* from, size_t count, T* to) {
    constexpr size_t kRun = (1 << 20) / sizeof(T);
    ParallelFor(static_cast<int>((count + kRun - 1) / kRun), [&](int run) {
        std::copy_n(from + run * kRun, std::min(kRun, count - run * kRun), to + run * kRun);
    });
}

// With all that the kernel calls built into the loop, what is the same along the row is worked out once.
template <typename Kernel>
VECTOR_CODE __attribute__((flatten)) void RunKernelOnRow(int32_t y, int32_t width, const Kernel& kernel) {
    for (int32_t x = 0; x < width; ++x)
        kernel(x, y);
}

// Runs kernel(x, y) for every place.
template <typename Kernel>
void RunKernel(Size size, Kernel kernel) {
    ForEachRowOf(size, [&](int32_t y) { RunKernelOnRow(y, size.width, kernel); });
}

} // namespace raw
