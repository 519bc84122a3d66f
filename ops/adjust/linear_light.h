// Private. Between stored samples, which follow the sRGB curve, and linear light.
#pragma once

#include <cstdint>
#include <vector>

namespace ops {

// Both from and to 0 to 1.
double SrgbToLinear(double sample);
double LinearToSrgb(double light);

using SampleTable = std::vector<uint16_t>;

struct Transfer {
    SampleTable decode; // sample to light
    SampleTable encode; // light to sample
};

// Samples of 8 bits have 12 bits of light, samples of 16 bits have 16.
const Transfer& Transfer8();
const Transfer& Transfer16();

} // namespace ops
