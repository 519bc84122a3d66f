// Small pictures for the album: neighbouring items overlap, like the photographs of a panorama.
#pragma once

#include "skin/engine/messages.h"

// Rows of blue, green and red, without padding. `start` and `span` are parts of the whole horizon.
std::vector<uint8_t> LandscapePixels(SIZE size, double start, double span);

// A canvas that shows the landscape of an item.
ObjectRef LandscapeCanvas(int item);
