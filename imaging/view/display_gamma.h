// Private: brightness curves that the user sets for the screen. All views share them, and each may leave them
// out.
#pragma once

#include "imaging/view/view.h"

#include <array>

struct GammaTables {
    std::array<uint8_t, 256> red, green, blue;
};

// Times 1000; red, green, blue.
std::array<int32_t, 3>& DisplayGamma();

// Null when colours are shown as they are.
const GammaTables* GammaFor(CView& view);

// Corrects 24-bit pixels of a part of the block.
void CorrectGamma(CBlock& block, const RECT& part, const GammaTables& tables);
