// For tests: a small bitmap with its context, and boxes filled straight through the emitters.
#pragma once

#include "drw/context.h"
#include "drw/paint/emitters.h"

#include <memory>
#include <vector>

class TestCanvas {
public:
    // Rows are a few bytes longer than their pixels.
    TestCanvas(int32_t format, int32_t width, int32_t height, int32_t x = 0, int32_t y = 0)
        : bytesPerPixel(OperationsOf(std::abs(format))->bytesPerPixel), stride(width * bytesPerPixel + 3),
          bytes(size_t(stride) * height), bitmap{x, y, width, height, format, stride, bytes.data()},
          context(drwCreate(&bitmap), drwDestroy) {}

    std::vector<int> Pixel(int32_t column, int32_t row) const {
        const auto first = bytes.begin() + row * stride + column * bytesPerPixel;
        return {first, first + bytesPerPixel};
    }

    void SetPixel(int32_t column, int32_t row, const std::vector<int>& value) {
        std::copy(value.begin(), value.end(), bytes.begin() + row * stride + column * bytesPerPixel);
    }

    // Fills a box by the rule and brushes of the shape. Edges count in samples: 4 a pixel at quality 1, 1
    // at 3.
    void FillBox(int32_t left, int32_t top, int32_t right, int32_t bottom) {
        const DrawState& state = context->state;
        const int32_t size = state.UnitSize();
        CellRow cells(bitmap.width + 1);
        for (int32_t unit = top / 4; 4 * unit < bottom; unit++) {
            for (int32_t subRow = std::max(top - 4 * unit, 0); subRow < std::min(bottom - 4 * unit, 4);
                 subRow++) {
                cells.Add(left, subRow, 1);
                cells.Add(right, subRow, -1);
            }
            EmitFill(state, {cells,
                             {0, 0, 0, 0},
                             std::max(unit * size, state.clip.firstRow),
                             std::min((unit + 1) * size, state.clip.endRow),
                             state.clip.firstColumn,
                             state.clip.endColumn});
        }
    }

    // Fills everything, as part of a greater shape whose edges lie outside.
    void FillAll() {
        const DrawState& state = context->state;
        CellRow cells(1);
        for (int32_t row = 0; row < bitmap.height; row++)
            EmitFill(state,
                     {cells, {1, 1, 1, 1}, row, row + 1, state.clip.firstColumn, state.clip.endColumn});
    }

    int32_t bytesPerPixel;
    int32_t stride;
    std::vector<uint8_t> bytes;
    DrawBitmap bitmap;
    std::unique_ptr<DrawContext, decltype(&drwDestroy)> context;
};

// Pens and brushes free themselves.
template <class Object>
std::unique_ptr<Object, decltype(&drwDeleteObject)> Owned(Object* object) {
    return {object, drwDeleteObject};
}

inline uint32_t Rgba(uint32_t red, uint32_t green, uint32_t blue, uint32_t alpha = 255) {
    return red | green << 8 | blue << 16 | alpha << 24;
}
