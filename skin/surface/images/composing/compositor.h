// Private: covers a rectangle with pieces over which no layer changes its kind, and has each of them drawn.
// What lies under an opaque layer is neither asked nor locked.
#pragma once

#include "skin/engine/image_records.h"

#include <span>

// A picture and where its origin lies in the target's coordinates.
struct LayerEntry {
    ZelObject image;
    int32_t x, y;
    int32_t access; // kReadPixels or kWritePixels
};

// Layers come in pairs, colour then alpha, bottom first. The last one (or the last two, when their number is
// even) is what is drawn on.
void CompositeLayers(std::span<const LayerEntry> layers, const RECT& target, LayerCallback callback,
                     void* user);
