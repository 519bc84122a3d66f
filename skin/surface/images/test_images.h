// For tests: pictures made from letters, and what they look like.
#pragma once

#include "skin/surface/images/composing/canvas.h"
#include "skin/surface/images/composing/compositor.h"
#include "skin/surface/images/composing/span_rows.h"
#include "skin/surface/images/images.h"
#include "skin/surface/images/kinds/pixel_image.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <string>
#include <vector>

class ImagesTest : public testing::Test {
protected:
    ImagesTest() { Zel0InitImage(); }
    ~ImagesTest() override { Zel0UninitImage(); }
};

// One letter a pixel: its code is the value, in colours the blue byte.
inline ObjectRef ImageOf(const std::vector<std::string>& rows, bool isColor = false) {
    const SIZE size = {static_cast<LONG>(rows[0].size()), static_cast<LONG>(rows.size())};
    ObjectRef image = NewPixelImage(size, isColor);
    std::vector<uint8_t> bytes;
    for (const std::string& row : rows)
        for (char letter : row) {
            bytes.push_back(static_cast<uint8_t>(letter));
            if (isColor)
                bytes.insert(bytes.end(), {0, 0});
        }
    Send(image, kImageSetContent, size.cx * (isColor ? 3 : 1), bytes.data());
    return image;
}

// What a picture of alpha looks like when it is drawn the way windows are: pieces with one kind of run each.
inline std::vector<std::string> Drawn(ZelObject image, SIZE size, POINT from = {}) {
    std::vector<std::string> picture(size.cy, std::string(size.cx, '?'));
    const LayerEntry layer = {image, -from.x, -from.y, kReadPixels};
    const auto draw = [](const LayerSpan* spans, const POINT* origin, const SIZE* piece, void* user) {
        SpanRows rows(*spans, 1, piece->cx);
        for (int y = 0; y < piece->cy; y++)
            for (int x = 0; x < piece->cx; x++) {
                char& pixel = (*static_cast<std::vector<std::string>*>(user))[origin->y + y][origin->x + x];
                EXPECT_EQ(pixel, '?') << "drawn twice";
                pixel = static_cast<char>(rows.Row(y)[x]);
            }
    };
    CompositeLayers({&layer, 1}, {0, 0, size.cx, size.cy}, draw, &picture);
    return picture;
}
