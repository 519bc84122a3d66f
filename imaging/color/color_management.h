// Private: colours of pictures that carry a profile.
#pragma once

#include "imaging/document/picture.h"

// From the picture's profile to the screen's, kept with the picture. Null when there is nothing to convert.
ZelColorTransform DisplayTransform(CPicture& picture);

// Converts a part of a 24-bit layer, in its own coordinates, in place.
void ConvertColors(CLayer& layer, const RECT& part, ZelColorTransform transform);
