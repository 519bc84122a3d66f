// Private: moves a tile's samples from a picture into its planes and back.
#pragma once

#include "denoise/image/planes.h"

namespace denoise {

// Fills the finest plane of every channel from the picture, and by reflection what lies outside it.
void ImportTile(const ImageView& image, PyramidSet& set);

// Writes the inner regions of the finest planes, and nothing else, into the picture.
void ExportTile(const PyramidSet& set, const ImageView& image);

} // namespace denoise
