// For tests: what the arithmetic of blend_rows.h has to come to, indexed [a][x].
#pragma once

#include "imaging/pixels/blend_tables.h"

// (1 - a) * x
inline const auto InvMulTable =
    MakeBlendTable<uint8_t>([](unsigned a, unsigned x) { return MulTable[255 - a][x]; });

// The coverage of two coverages over each other.
inline const auto UnionTable =
    MakeBlendTable<uint8_t>([](unsigned a, unsigned x) { return a + x - MulTable[a][x]; });

// 256 * a / x, 0 for x = 0.
inline const auto RatioTable =
    MakeBlendTable<uint16_t>([](unsigned a, unsigned x) { return x ? 256 * a / x : 0; });
