// Which pictures were taken in one go.
#pragma once

#include "app/workflow/thumbnails/picture_entry.h"

#include <span>

// The indexes of the pictures of the same camera, size and kind of file that follow each other closely around
// the anchor; of a longer series the `most` that are nearest to it in time. Null entries are passed over.
// Empty when the anchor's time is not known.
std::vector<int32_t> FindSeries(std::span<const PictureEntry* const> entries, int32_t anchor, int32_t most);
