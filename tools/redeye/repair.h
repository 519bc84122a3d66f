// Private: turns the red of an eye into a dark neutral pupil. A pixel loses its chroma by how near it lies to
// the eye, and by how red it is between the eye and its surroundings.
#pragma once

#include "tools/redeye/base/pictures.h"

namespace redeye {

// The surer the score, of 100, the harder the edge. With `staysInside` the soft ones fade out before they
// reach the picture's border. Both are false, and change nothing, where the picture has no room around the
// eye.
bool RepairDetected(const RgbPicture& picture, const Eye& eye, int score, bool staysInside);
bool RepairSpot(const RgbPicture& picture, const Eye& eye);

} // namespace redeye
