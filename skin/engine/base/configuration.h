// Private: what the engine itself reads of its configuration.
#pragma once

#include "skin/engine/engine.h"

int ConfiguredValue(int slot);
double DisplayScale();

// A length of a layout file in pixels of this screen, cut toward zero.
int Scaled(int length);
// The same for sizes: what is there never vanishes, and 0 or less stays.
int ScaledSize(int length);
