// Palettes that hold nothing but greys.
#pragma once

#include "codec/codec.h"

// Whether its colours lead in even steps from one level to another, as from black to white.
inline bool IsGreyRamp(const PaletteColor* palette, int32_t count, int32_t first = 0, int32_t last = 255) {
    bool isRamp = count > 1;
    for (int32_t i = 0; i < count && isRamp; i++) {
        const int32_t level = first + (last - first) * i / (count - 1);
        isRamp = palette[i].blue == level && palette[i].green == level && palette[i].red == level;
    }
    return isRamp;
}
