// Private: the pixels that a context draws into, its clip box and its masks.
#pragma once

#include "drw/pixels/pixel_rows.h"

#include <memory>

enum class CanvasType : int32_t { Paint = 1, Coverage = 2, Value = 3 };

// One byte a pixel of the canvas, 255 where everything comes through. left and top move with drwMoveMask.
struct DrawMask {
    int32_t left = 0;
    int32_t top = 0;
    int32_t width = 0;
    int32_t height = 0;
    std::unique_ptr<uint8_t[]> coverage;

    uint8_t* Row(int32_t row) { return coverage.get() + size_t(row) * width; }
    // The mask's bytes over canvas pixels [first, first + count); 0 beside the mask.
    void Read(int32_t row, int32_t first, int32_t count, uint8_t* coverageOut) const;
};

// Columns and rows count from the top left pixel of the bitmap.
struct DrawCanvasDesc {
    uint8_t* bits = nullptr;
    int32_t x = 0; // canvas coordinates of that pixel
    int32_t y = 0;
    int32_t width = 0;
    int32_t height = 0;
    int32_t stride = 0;
    DrawPixelFormat format = kDrawRgb24;
    int32_t bytesPerPixel = 3;
    const PixelRowOperations* operations = nullptr;
    bool swapRedBlue = false;
    bool dither = false; // gradients dither their colours in the formats with few levels
    CanvasType type = CanvasType::Paint;
    DrawMask* writingMask = nullptr;  // takes the shapes of a Coverage or Value canvas
    DrawMask* paintingMask = nullptr; // weights everything that is painted

    uint8_t* At(int32_t column, int32_t row) const {
        return bits + intptr_t(row) * stride + intptr_t(column) * bytesPerPixel;
    }
};

// In units (see cell_row.h) from the top left corner of the bitmap.
struct ClipBox {
    double xmin = 0;
    double xmax = 0;
    double ymin = 0;
    double ymax = 0;
};

struct DrawClipRecord {
    ClipBox inner; // what is painted
    bool empty = true;
    // The inner box in pixels; endColumn and endRow lie outside.
    int32_t firstColumn = 0;
    int32_t endColumn = 0;
    int32_t firstRow = 0;
    int32_t endRow = 0;
};
