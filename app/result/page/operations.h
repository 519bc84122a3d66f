// The operations of the editing tools that the result page applies.
#pragma once

#include <cstdint>

constexpr uint32_t kBrightnessOperation = 772;
constexpr uint32_t kSharpenOperation = 774;

struct BrightnessValues {
    int16_t brightness, contrast; // 128 is 100 %
    int32_t reserved;
};

struct SharpenValues {
    int32_t amount, kernelSize, threshold;
};
