// Private to raw/. The lens corrections that leave the picture's shape alone. Each works in place on a window
// of a picture of the given size.
#pragma once

#include "raw/stages/kernels/lens.h"
#include "raw/stages/machine.h"

namespace raw {

constexpr int32_t kAberrationReach = 6;

// The corners get a gain of 4^amount. The amount is -1..1 and the midpoint 0..1.
void CorrectVignetting(const Window& window, Size picture, double amount, double midpoint,
                       Machine machine = kProcessor);

// Scales red and blue against green. An amount of 1 is kAberrationReach pixels in the corners.
void CorrectAberration(const Window& window, Size picture, float red, float blue,
                       Machine machine = kProcessor);

// Softens the colour, not the luminance, around blown highlights.
void RemoveBlooming(Pixels image, Machine machine = kProcessor);

} // namespace raw
