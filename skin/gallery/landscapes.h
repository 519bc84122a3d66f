// Small pictures for the album: neighbouring items overlap, like the photographs of a panorama.
#pragma once

#include "skin/engine/messages.h"

// A canvas that shows the landscape of an item.
ObjectRef LandscapeCanvas(int item);
