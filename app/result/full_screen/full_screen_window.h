// The picture on the whole screen: flat, or as a view all around. In the flat view the tools go away when the
// pointer rests.
#pragma once

#include "outside/zelbase/zelbase.h"

class Panorama;

// Returns when the user leaves.
void ShowFullScreen(const Panorama& panorama, ZelObject picture);
