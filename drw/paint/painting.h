// Private: puts colours into the pixels or masks of a canvas, weighted by the mask that is painted through.
#pragma once

#include "drw/pixels/canvas.h"

#include <span>

// How the byte k of the painting mask and the alpha of a colour make its weight.
enum class MaskRule {
    Product, // alpha x k
    Exact,   // the same, but all of alpha from k = 240 on
    Opaque,  // k alone
    Solid,   // k alone, and the colour itself from k = 240 on
};

// How many pixels the painters prepare at a time.
constexpr int32_t kPixelChunk = 256;

// Paints at most kPixelChunk pixels, each with its own colour and the weight of its alpha. colorStep is 1, or
// 0 for one colour throughout. On a Value canvas the lowest byte of a colour is the value that goes into the
// mask.
void PaintColors(const DrawCanvasDesc& canvas, CanvasType type, int32_t row, int32_t first, int32_t count,
                 const uint32_t* colors, int32_t colorStep, MaskRule rule);

// Paints a row of a shape in one colour. On a Coverage canvas the colour plays no part.
void PaintSolid(const DrawCanvasDesc& canvas, CanvasType type, int32_t row, std::span<const CoverageRun> runs,
                uint32_t color);

inline uint32_t WithAlpha(uint32_t color, int32_t alpha) {
    return (color & 0xFFFFFF) | static_cast<uint32_t>(alpha) << 24;
}

inline uint32_t ExchangeRedBlue(uint32_t color) {
    return (color & 0xFF00FF00) | (color & 255) << 16 | (color >> 16 & 255);
}

// The brightness of a colour takes the place of its lowest byte; alpha stays.
inline uint32_t AsMaskValue(uint32_t color) {
    const int32_t value =
        (Channel(color, 2) * 2363 + Channel(color, 1) * 23442 + Channel(color, 0) * 6963) >> 15;
    return (color & 0xFFFFFF00) | static_cast<uint32_t>(value);
}
