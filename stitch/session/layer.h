// Private: a picture with its coverage, at its place on the canvas: the canvas itself, a warped tile, a strip
// of tiles.
#pragma once

#include "stitch/session/picture.h"

#include <algorithm>
#include <bit>
#include <cstring>

constexpr int kChannels = 3; // of a pixel

struct Layer {
    CImage image;
    CoverageMask mask; // its place holds the canvas coordinates of the layer

    Layer() = default;
    // Filled with the colour, nothing covered.
    Layer(const RECT& place, COLORREF colour);

    const RECT& Place() const { return mask.place; }
    bool Exists() const { return !mask.IsEmpty(); }
    // The pixel at canvas coordinates.
    uint8_t* Pixel(int x, int y) const { return image.Row(y - Place().top) + 3 * (x - Place().left); }
};

// The first pixel of a mask's row from x on that is covered, or the first that is not; `last` when there is
// none.
inline int FindPixel(const uint8_t* bits, int x, int last, bool isCovered) {
    while (x < last) {
        uint32_t word; // rows end with a whole one
        std::memcpy(&word, bits + x / 32 * sizeof word, sizeof word);
        word = (isCovered ? word : ~word) >> x % 32;
        if (word != 0)
            return std::min(x + std::countr_zero(word), last);
        x += 32 - x % 32;
    }
    return last;
}

// Calls run(from, to) for every piece of covered pixels between two columns of a mask's row.
template <class Run>
void ForEachRun(const uint8_t* bits, int first, int last, Run run) {
    for (int from = FindPixel(bits, first, last, true); from < last;) {
        const int to = FindPixel(bits, from, last, false);
        run(from, to);
        from = FindPixel(bits, to, last, true);
    }
}

// Marks the pixels from one column up to another.
void SetRun(uint8_t* bits, int from, int to);

// Copies the covered pixels of a region of the canvas, and their coverage.
void Paste(const Layer& source, const RECT& region, Layer& target);
// Into a locked picture without coverage, whose first pixel lies at the corner of its place.
void Paste(const Layer& source, const RECT& region, CImage& target, const RECT& place);
