// For tests: a small bitmap to draw into, read back as rows of signs.
#pragma once

#include "platform/drawing/bitmaps.h"
#include "platform/drawing/device_contexts.h"
#include "platform/drawing/drawing_objects.h"
#include "platform/drawing/shapes.h"

#include <cstdint>
#include <cstdlib>
#include <string>
#include <vector>

// Owns a device context with a DIB section selected into it. Tests draw through `context` and
// compare Picture(), or look at the pixels in `memory`. Copies are forbidden because the
// destructor frees the handles.
class TestCanvas {
public:
    // A negative height has the top row first in memory.
    TestCanvas(int width, int height, int bits) : width_(width), height_(std::abs(height)) {
        // BITMAPINFO itself has room for one colour only; this has the same start and space for a
        // full table of 8 bits.
        struct {
            BITMAPINFOHEADER head;
            RGBQUAD greys[256];
        } info{};
        info.head = {
            sizeof(BITMAPINFOHEADER), width, height, 1, static_cast<WORD>(bits), BI_RGB, 0, 0, 0, 0, 0};
        // Spreads the greys evenly from black to white: 1 bit gives 0 and 255, 4 bits give steps
        // of 17. Deeper bitmaps have no table, and testing `bits` first also avoids a shift by 32.
        for (int i = 0; bits <= 8 && i < 1 << bits; ++i) {
            const auto grey = static_cast<BYTE>(i * 255 / ((1 << bits) - 1));
            info.greys[i] = {grey, grey, grey, 0};
        }
        bitmap = CreateDIBSection(context, reinterpret_cast<BITMAPINFO*>(&info), DIB_RGB_COLORS,
                                  reinterpret_cast<void**>(&memory), nullptr, 0);
        // The earlier bitmap is kept for the destructor, since a bitmap cannot be deleted while it
        // is selected into a context.
        before_ = SelectObject(context, bitmap);
        Clear(RGB(255, 255, 255));
    }
    ~TestCanvas() {
        SelectObject(context, before_);
        DeleteObject(bitmap);
        DeleteDC(context);
    }
    TestCanvas(const TestCanvas&) = delete;
    TestCanvas& operator=(const TestCanvas&) = delete;

    void Clear(COLORREF colour) {
        const RECT all{0, 0, width_, height_};
        const HBRUSH brush = CreateSolidBrush(colour);
        FillRect(context, &all, brush);
        DeleteObject(brush);
    }

    // "#" for black, "." for white, "r", "g" and "b" for pure colours, "+" for anything else.
    std::string Picture() const {
        BITMAPINFO info{};
        // Reading always asks for 32 bits with the top row first, so pictures compare equal
        // whatever the depth and row order of the canvas.
        info.bmiHeader = {sizeof(BITMAPINFOHEADER), width_, -height_, 1, 32, BI_RGB, 0, 0, 0, 0, 0};
        std::vector<uint32_t> pixels(static_cast<size_t>(width_) * static_cast<size_t>(height_));
        GetDIBits(context, bitmap, 0, static_cast<UINT>(height_), pixels.data(), &info, DIB_RGB_COLORS);
        std::string picture;
        for (int y = 0; y < height_; ++y) {
            for (int x = 0; x < width_; ++x) {
                // The mask drops the unused high byte. Red is 0xFF0000 here, the other way round
                // than in a COLORREF.
                switch (pixels[static_cast<size_t>(y * width_ + x)] & 0xFFFFFF) {
                case 0x000000:
                    picture += '#';
                    break;
                case 0xFFFFFF:
                    picture += '.';
                    break;
                case 0xFF0000:
                    picture += 'r';
                    break;
                case 0x00FF00:
                    picture += 'g';
                    break;
                case 0x0000FF:
                    picture += 'b';
                    break;
                default:
                    picture += '+';
                }
            }
            // Each row ends in a line break, the last one too: a white canvas of 3 by 2 reads
            // "...\n...\n".
            picture += '\n';
        }
        return picture;
    }

    HDC context = CreateCompatibleDC(nullptr);
    HBITMAP bitmap = nullptr;
    // Set by CreateDIBSection and owned by the bitmap, so it ends with the canvas.
    uint8_t* memory = nullptr;

private:
    int width_, height_;
    HGDIOBJ before_ = nullptr;
};
