// Private: the tone curve that makes one picture's levels agree with another's, found from the histograms of
// what both show.
#pragma once

#include <array>
#include <cstdint>

using Histogram = std::array<int32_t, 256>;
using ToneTable = std::array<uint8_t, 256>;

ToneTable IdentityTable();

// The table from levels of the source picture to levels of the target picture: a smooth rising curve with a
// gain. Without anything to go by it changes nothing.
ToneTable FitToneTable(const Histogram& target, const Histogram& source);
