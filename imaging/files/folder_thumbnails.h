// Private: the thumbnails that a folder's "thumbs.db" keeps of its pictures.
#pragma once

#include "imaging/document/layer.h"

// The one of a file, fitted into the box; null when there is none.
Owned<CLayer> ReadFolderThumbnail(const char16_t* file, SIZE box);
