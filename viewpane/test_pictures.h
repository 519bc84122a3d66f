// For tests and benchmarks: picture and layer elements made in code, and looking at their pixels. Colours are
// 0xRRGGBB.
#pragma once

#include "platform/numbers.h"
#include "platform/rects.h"
#include "viewpane/picture_edits.h"

#include <functional>
#include <vector>

using ColorAt = std::function<uint32_t(int x, int y)>;

// No two pixels of the first 4096 by 4096 are alike.
inline uint32_t PlaceColor(int x, int y) {
    return (x & 255) << 16 | (y & 255) << 8 | (x >> 8 & 15) << 4 | (y >> 8 & 15);
}

inline ColorAt Plain(uint32_t color) {
    return [color](int, int) { return color; };
}

// Of 24 bits, or of 8 with the low byte. The function gets layer coordinates.
inline ObjectRef NewTestLayer(RECT rect, const ColorAt& color = PlaceColor, int32_t depth = kPixel24) {
    const int32_t width = WidthOf(rect), height = HeightOf(rect), stride = RowStride(width, depth);
    std::vector<uint8_t> bytes(static_cast<size_t>(stride) * height);
    for (int y = 0; y < height; y++)
        for (int x = 0; x < width; x++) {
            const uint32_t value = color(x, y);
            zelMemCopy(&bytes[static_cast<size_t>(y) * stride + x * (depth / 8)], &value, depth / 8);
        }
    ObjectRef layer = ObjectRef::New(kClassLayer);
    const LayerBitsRecord bits = {kBlockTopDown, bytes.data(), {0, 0, width, height}, depth, stride};
    Send(layer, kLayerCreate, 0, &rect);
    Send(layer, kLayerSetDepth, depth);
    Send(layer, kLayerWriteBits, 0, &bits);
    return layer;
}

// On top; the picture has it from then on.
inline ZelObject AddTestLayer(ZelObject picture, ObjectRef layer) {
    Send(picture, kPictureInsertLayer, -1, layer);
    return layer.Release();
}

// With one layer. It is not modified, and records ten steps.
inline ObjectRef NewTestPicture(int width, int height, const ColorAt& color = PlaceColor) {
    ObjectRef picture = ObjectRef::New(kClassPicture);
    const SIZE size = {width, height};
    Send(picture, kPictureCreate, 0, &size);
    AddTestLayer(picture, NewTestLayer({0, 0, width, height}, color));
    Send(picture, kPictureSetUndoCapacity, 10);
    Send(picture, kPictureSetRecordsUndo, 1);
    return picture;
}

inline void SelectRect(ZelObject picture, RECT rect) {
    Zel0Release(Send(picture, kPictureSetSelection, NewTestLayer(rect, Plain(255), kPixel8).Release()));
}

// All layers composed over black, row by row.
inline std::vector<uint32_t> ComposedPixels(ZelObject picture) {
    SIZE size = {};
    Send(picture, kPictureGetSize, 0, &size);
    const int32_t stride = RowStride(size.cx);
    std::vector<uint8_t> bytes(static_cast<size_t>(stride) * size.cy);
    const LayerBitsRecord bits = {kBlockTopDown, bytes.data(), RectAt({}, size), kPixel24, stride};
    Send(picture, kPictureReadBits, 0, &bits);
    std::vector<uint32_t> pixels(static_cast<size_t>(size.cx) * size.cy);
    for (size_t i = 0; i < pixels.size(); i++)
        zelMemCopy(&pixels[i], &bytes[i / size.cx * stride + i % size.cx * 3], 3);
    return pixels;
}

inline uint32_t ComposedPixel(ZelObject picture, int x, int y) {
    uint32_t pixel = 0;
    const LayerBitsRecord bits = {kBlockTopDown, &pixel, {x, y, x + 1, y + 1}, kPixel24, sizeof pixel};
    Send(picture, kPictureReadBits, 0, &bits);
    return pixel;
}

inline RECT RectOfLayer(ZelObject layer) {
    RECT rect = {};
    Send(layer, kLayerGetRect, 0, &rect);
    return rect;
}
