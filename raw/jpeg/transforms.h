// Private to raw/jpeg/. The cosine transforms of one block, with their quantisation.
#pragma once

#include "raw/jpeg/format.h"

#include <cstddef>

namespace raw::jpeg {

using BlockValues = std::array<int32_t, kBlockSize>;

BlockValues DivisorsFor(const QuantizationTable& table);
// `samples` lie around 0.
Coefficients ForwardTransform(BlockValues samples, const BlockValues& divisors);

// `shrink` is 1, 2, 4 or 8.
BlockValues MultipliersFor(const QuantizationTable& table, int shrink);
// Writes 8 / shrink rows of as many samples.
void InverseTransform(const Coefficients& block, const BlockValues& multipliers, int shrink, uint8_t* samples,
                      size_t stride);

// For samples that are developed: rounded, and in full size only.
using ExactValues = std::array<double, kBlockSize>;
ExactValues ExactMultipliersFor(const QuantizationTable& table);
void InverseTransformExactly(const Coefficients& block, const ExactValues& multipliers, uint8_t* samples,
                             size_t stride);

} // namespace raw::jpeg
