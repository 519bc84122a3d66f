// Private to raw/. The small types and numbers that the context, its records and all stages share.
#pragma once

#include "raw/records.h"

#include <algorithm>
#include <cstddef>
#include <cstdint>

namespace raw {

// The stages work on 14-bit samples, three a pixel: blue, green, red. Rows are not padded; the top one is
// first.
constexpr int32_t kSampleCount = 16384;
constexpr int32_t kMaxSample = kSampleCount - 1;
constexpr int32_t kSamplesPerPixel = 3;
constexpr int32_t kDeviceSamplesPerPixel = 4;

// 1.0 in gains and integer matrices.
constexpr int32_t kFixedOne = 1024;

// Reals that differ by less count as equal.
constexpr double kNegligible = 1e-7;

struct Rect {
    int32_t left = 0, right = 0, top = 0, bottom = 0; // right and bottom lie outside

    bool IsEmpty() const { return left >= right || top >= bottom; }
    int32_t Width() const { return right - left; }
    int32_t Height() const { return bottom - top; }
    bool operator==(const Rect&) const = default;

    Rect Moved(int32_t x, int32_t y) const { return {left + x, right + x, top + y, bottom + y}; }
    Rect Grown(int32_t by) const { return {left - by, right + by, top - by, bottom + by}; }
    Rect Halved(int32_t times) const {
        return {left >> times, right >> times, top >> times, bottom >> times};
    }
    // What lies in both; it may be empty.
    Rect Within(Rect other) const {
        return {std::max(left, other.left), std::min(right, other.right), std::max(top, other.top),
                std::min(bottom, other.bottom)};
    }
    // The box around both. An empty one adds nothing.
    Rect With(Rect other) const {
        if (IsEmpty() || other.IsEmpty())
            return IsEmpty() ? other : *this;
        return {std::min(left, other.left), std::max(right, other.right), std::min(top, other.top),
                std::max(bottom, other.bottom)};
    }
};

struct Size {
    int32_t width = 0, height = 0;

    Rect Whole() const { return {0, width, 0, height}; }
    bool operator==(const Size&) const = default;
};

inline Size SizeOf(Rect rect) {
    return {rect.Width(), rect.Height()};
}

// Halved `shift` times, but never to nothing.
inline Size Reduced(Size size, int32_t shift) {
    return {std::max(size.width >> shift, 1), std::max(size.height >> shift, 1)};
}

inline size_t PixelCount(Size size) {
    return size_t(size.width) * size.height;
}

struct ProgressCallback {
    IspProgressProc function = nullptr;
    int32_t start = 0, end = 0;
    void* user = nullptr;

    // Tells the host that `done` of `count` steps lie behind.
    void Report(int32_t done, int32_t count) const {
        if (function && count > 0)
            function(static_cast<int32_t>(start + (int64_t{end} - start) * done / count), user);
    }
};

struct AbortCallback {
    IspAbortProc function = nullptr;
    void* user = nullptr;

    bool WantsStop() const { return function && function(user) == 1; }
};

struct ConvertHook {
    IspConvertHook function = nullptr;
    void* user = nullptr;
};

struct MutexCallbacks {
    IspMutexCreateProc create = nullptr;
    IspMutexProc destroy = nullptr, lock = nullptr, unlock = nullptr;
    void* user = nullptr;
    void* handle = nullptr; // made by the demosaic step on first use
};

} // namespace raw
