/*
 * Builds the product table at compile time, rounded to the nearest.
 */
#include "imaging/pixels/blend_tables.h"

constexpr BlendTable<uint8_t> MulTable =
    MakeBlendTable<uint8_t>([](unsigned a, unsigned x) { return (a * x + 127) / 255; });
