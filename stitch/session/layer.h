// Private: a picture with its coverage, at its place on the canvas: the canvas itself, a warped tile, a strip
// of tiles.
#pragma once

#include "stitch/session/picture.h"

#include <algorithm>
#include <bit>
#include <cstring>

constexpr int kChannels = 3; // of a pixel

struct Layer {
    CImage image;      // stays locked
    CoverageMask mask; // its place holds the canvas coordinates of the layer

    Layer() = default;
    // Filled with the colour, nothing covered.
    Layer(const RECT& place, COLORREF colour);

    const RECT& Place() const { return mask.place; }
    bool Exists() const { return !mask.IsEmpty(); }
    // The pixel at canvas coordinates.
    uint8_t* Pixel(int x, int y) const { return image.Row(y - Place().top) + 3 * (x - Place().left); }
};

// Calls run(from, to) for every piece of covered pixels between two columns of a mask's row.
template <class Run>
void ForEachRun(const uint8_t* bits, int first, int last, Run run) {
    int start = -1;
    for (int x = first; x < last;) {
        // Long stretches that change nothing go by in words.
        if (uint64_t word; x % 64 == 0 && last - x >= 64) {
            std::memcpy(&word, bits + x / 8, sizeof word);
            if (word == (start < 0 ? 0 : UINT64_MAX)) {
                x += 64;
                continue;
            }
        }
        const int bit = x & 7;
        const int length = std::min(8 - bit, last - x);
        const unsigned wanted = (1u << length) - 1;
        const unsigned set = bits[x >> 3] >> bit & wanted;
        // Whole pieces of a byte at once: most are full or empty.
        if (set == wanted) {
            start = start < 0 ? x : start;
        } else if (set == 0) {
            if (start >= 0)
                run(start, x);
            start = -1;
        } else {
            for (int i = 0; i < length; i++) {
                if (set >> i & 1) {
                    start = start < 0 ? x + i : start;
                } else if (start >= 0) {
                    run(start, x + i);
                    start = -1;
                }
            }
        }
        x += length;
    }
    if (start >= 0)
        run(start, last);
}

// Marks the pixels from one column up to another.
void SetRun(uint8_t* bits, int from, int to);

// Copies the covered pixels of a region of the canvas, and their coverage.
void Paste(const Layer& source, const RECT& region, Layer& target);
// Into a locked picture without coverage, whose first pixel lies at the corner of its place.
void Paste(const Layer& source, const RECT& region, CImage& target, const RECT& place);
