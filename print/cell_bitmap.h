// Private: a caller's block with a bitmap's header and rows, checked.
#pragma once

#include "platform/drawing/bitmaps.h"

#include <optional>

namespace printdesk {

struct CellBitmap {
    // None when the handle is stale, or the block is too short for what its header says.
    static std::optional<CellBitmap> Lock(HANDLE block);

    const BITMAPINFO* Info() const { return reinterpret_cast<const BITMAPINFO*>(this); }

    BITMAPINFOHEADER header;
    RGBQUAD grays[256]; // the block has no colour table: 8 bits or fewer go from black to white
    const void* rows;
};

} // namespace printdesk
