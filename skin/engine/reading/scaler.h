// Private: samples of 8 bits in another size, by bilinear interpolation with weights of 1/256.
#pragma once

#include <cstddef>
#include <cstdint>

struct SampleRows {
    uint8_t* samples;
    int32_t width, height;
    ptrdiff_t stride; // in bytes
};

// Colours have 3 samples a pixel, else there is 1. Answers false when there is nothing to scale.
bool ScaleSamples(const SampleRows& source, const SampleRows& target, bool isColor);
