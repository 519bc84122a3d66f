// What the tip of a thumbnail tells about its photograph.
#pragma once

#include "app/workflow/thumbnails/picture_entry.h"

std::u16string PhotoTip(const PictureEntry& entry);
