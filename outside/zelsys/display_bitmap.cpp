// Showing bitmaps on device contexts.
#include "outside/zelsys/zelsys.h"
#include "platform/drawing/bitmaps.h"
#include "platform/drawing/device_contexts.h"

#include <cstring>

int zelDisplayBitmapEx2(HDC device, const RECT* destination, const void* bits, const RECT* bitmap,
                        const RECT* source, int bitsPerPixel, const void* palette, uint32_t rasterOperation,
                        int rows, int) {
    // Empty or reversed bitmap rectangles are refused, so the width below is positive and the
    // height negative.
    if (!device || !destination || !bits || !bitmap || !source ||
        (bitsPerPixel != 8 && bitsPerPixel != 24 && bitsPerPixel != 32) || bitmap->left >= bitmap->right ||
        bitmap->top >= bitmap->bottom) {
        return 0;
    }
    // BITMAPINFO itself has room for one colour only. The 256 colours must directly follow the
    // header, because the whole is passed as a BITMAPINFO below. The zeros in the header stand for
    // uncompressed pixels and a full colour table.
    struct {
        BITMAPINFOHEADER head{};
        RGBQUAD colours[256];
    } info;
    info.head.biSize = sizeof info.head;
    info.head.biWidth = bitmap->right - bitmap->left;
    info.head.biHeight = bitmap->top - bitmap->bottom; // the first row in memory on top
    info.head.biPlanes = 1;
    info.head.biBitCount = static_cast<WORD>(bitsPerPixel);
    if (bitsPerPixel == 8 && palette) {
        // A palette must have all 256 entries of 4 bytes, which is 1024 bytes. Without one, each
        // value becomes its own shade of grey.
        std::memcpy(info.colours, palette, sizeof info.colours);
    } else if (bitsPerPixel == 8) {
        for (int i = 0; i < 256; ++i) {
            const auto grey = static_cast<BYTE>(i);
            info.colours[i] = {grey, grey, grey, 0};
        }
    }

    const int width = destination->right - destination->left, height = destination->bottom - destination->top;
    const int sourceWidth = source->right - source->left, sourceHeight = source->bottom - source->top;
    // Photographs made smaller are averaged; made larger they show their pixels.
    const bool smaller = width < sourceWidth || height < sourceHeight;
    // Averaging is kept to plain copies of 24 and 32 bits; everything else drops or repeats
    // pixels. The old mode is put back after drawing, since the context belongs to the caller.
    const int before = SetStretchBltMode(
        device, smaller && bitsPerPixel >= 24 && rasterOperation == SRCCOPY ? HALFTONE : COLORONCOLOR);
    // When rows is 0 the picture is turned over: for a destination from 10 to 110 it starts at 110
    // with a height of -100.
    const bool firstOnTop = rows != 0;
    const int shown = StretchDIBits(
        device, destination->left, firstOnTop ? destination->top : destination->bottom, width,
        firstOnTop ? height : -height, source->left - bitmap->left, source->top - bitmap->top, sourceWidth,
        sourceHeight, bits, reinterpret_cast<const BITMAPINFO*>(&info), DIB_RGB_COLORS, rasterOperation);
    SetStretchBltMode(device, before);
    return shown != 0;
}

int zelDisplayBitmapEx(HDC device, const RECT* destination, const void* bits, const RECT* bitmap,
                       const RECT* source, int bitsPerPixel, const void* palette, uint32_t rasterOperation,
                       int rows) {
    return zelDisplayBitmapEx2(device, destination, bits, bitmap, source, bitsPerPixel, palette,
                               rasterOperation, rows, 0);
}

int zelDisplayBitmap(HDC device, const RECT* destination, const void* bits, const RECT* bitmap,
                     const RECT* source, int bitsPerPixel, const void* palette, int rows) {
    // With SRCCOPY fixed, 24 and 32 bit pictures are averaged whenever they are made smaller.
    return zelDisplayBitmapEx2(device, destination, bits, bitmap, source, bitsPerPixel, palette, SRCCOPY,
                               rows, 0);
}
