// Private: some cameras store thumbnails of another shape than their pictures and fill the rest with black
// bars. Known cameras are listed in "Thumbs.ini" beside the program; the bars of others are measured.
#pragma once

#include "codec/metadata/exif_thumbnail.h"

#include <string>

struct BorderWidths {
    int left = 0, top = 0, right = 0, bottom = 0;
};

struct PictureSizes {
    int width, height;
    int thumbnailWidth, thumbnailHeight;
};

enum class BorderAnswer { unknown, known, neverUse };

// The first entry of the list for this camera and these sizes.
BorderAnswer FindBorders(const std::u16string& make, const std::u16string& model, const PictureSizes& sizes,
                         BorderWidths& borders);
// False when what remains would not have the picture's shape.
bool MeasureBorders(const Thumbnail& thumbnail, int pictureWidth, int pictureHeight, BorderWidths& borders);
