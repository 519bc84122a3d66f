// Private: rows of pixels of any depth, read and written as 0xFFRRGGBB.
#pragma once

#include "platform/drawing/bitmaps.h"
#include "platform/drawing/drawing_object_private.h"
#include "platform/numbers.h"

#include <array>
#include <cstddef>
#include <vector>

class PixelRows {
public:
    // The rows of a surface, the top one first. Hold the surface's lock while they are used.
    explicit PixelRows(DrawingSurface& surface);
    // The rows of a device-independent bitmap; no rows when its format is not known. `rowsThere` limits the
    // height.
    PixelRows(const BITMAPINFO& info, const void* bits, int rowsThere);

    int Width() const { return width_; }
    int Height() const { return height_; }
    int Bits() const { return bits_; }
    uint8_t* Row(int y) const { return top_ + y * stride_; }
    bool SameColours(const PixelRows& other) const;

    void Read(int x, int y, int count, uint32_t* pixels) const;
    // With a colour table the nearest entry is written; a pixel whose colour did not change keeps its entry.
    void Write(int x, int y, int count, const uint32_t* pixels);

private:
    void SetColours(const QList<QRgb>& colours);
    uint8_t NearestEntry(uint32_t colour);

    uint8_t* top_ = nullptr;
    ptrdiff_t stride_ = 0;
    int width_ = 0, height_ = 0, bits_ = 0, colours_ = 0;
    uint32_t masks_[3] = {0, 0, 0}; // red, green, blue of 16 and 32 bits, when they are not the usual ones
    std::array<uint32_t, 256> table_;
    struct Found {
        uint32_t colour = 0;
        int entry = -1;
    };
    std::vector<Found> found_; // what was looked up, by a hash of the colour
};

// The colours that follow the head; 0 for depths without a table.
size_t ColourTableEntries(const BITMAPINFOHEADER& head);
// From the start of the head to the first colour.
size_t HeadBytes(const BITMAPINFOHEADER& head);
