// Private: finds strongly textured points that stand apart from each other.
#pragma once

#include "stitch/session/picture.h"

#include <vector>

// At most `most` points, the strongest first. The area's right and bottom belong to it.
std::vector<POINT> FindCorners(const CImage& picture, const RECT& area, int most);
