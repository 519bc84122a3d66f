// Private: draws a rectangle of one block's pixels over a rectangle of another's, row by row: formats are
// converted, opacity and mask applied, and the coverage that the target has so far is joined.
#pragma once

#include "imaging/imaging.h"

#include <cstddef>

// Rows that lie one step apart.
struct RowSource {
    const uint8_t* first = nullptr; // null when every pixel has the value `fill`
    ptrdiff_t step = 0;
    int64_t fill = -1; // -1: there is nothing

    bool IsThere() const { return first || fill >= 0; }
};

struct RowKernelParams {
    int32_t width, height;

    uint8_t* target; // top left pixel
    ptrdiff_t targetStep;
    int32_t targetBits;

    uint8_t* targetCoverage = nullptr; // a byte a pixel; null when the target is opaque
    ptrdiff_t targetCoverageStep = 0;

    RowSource source{};
    int32_t sourceBits = 0;
    const LayerPalette* palette = nullptr; // of an 8-bit source
    uint8_t opacity = 255;                 // 16-bit samples ignore it

    RowSource mask{}; // a byte a pixel

    // At a scale other than 1:1, the source's column and row for each of the target's, counted from the first
    // byte of the source and of the mask. Null for direct drawing.
    const int32_t* columns = nullptr;
    const int32_t* rows = nullptr;
    int32_t sourceLeft = 0, sourceTop = 0; // subtracted from columns and rows for the source
    int32_t maskLeft = 0, maskTop = 0;     // and for the mask
};

// Whether there is a way from one format to the other.
bool CanDrawRows(int32_t sourceBits, int32_t targetBits);

// False when there is no way from one format to the other: nothing is drawn then. Layers with a palette
// cannot be drawn through a mask into 24 bits.
bool DrawRows(const RowKernelParams& job);
