// Private: one number a picture, added to all its channels when it is warped, so that neighbours agree in
// brightness.
#pragma once

#include "stitch/session/session.h"

#include <array>

// Takes effect in rings and planar pictures. A picture that can't be read counts as equal to its neighbours.
void LevelBrightness(StitchSession& session);

// By how much a pixel gets brighter, by the sum of its channels.
using BrightnessShift = std::array<int, 3 * 255 + 1>;
// Other light changes shadows in proportion, so black stays black. Towards white an offset fades out where it
// brightens a picture, so that nothing burns out. A pixel's brightness decides and not each channel, or
// strong colours would change at a seam.
BrightnessShift ShiftByBrightness(int offset);
