// For tests: windows with trees that are built in code, and looking at their pixels.
#pragma once

#include "platform/drawing/bitmaps.h"
#include "platform/drawing/device_contexts.h"
#include "platform/drawing/drawing_objects.h"
#include "platform/windows/messages.h"
#include "platform/windows/window_painting.h"
#include "platform/windows/window_placement.h"
#include "platform/windows/windows.h"
#include "skin/surface/images/test_pictures.h"
#include "skin/surface/surface.h"

#include <algorithm>
#include <chrono>
#include <cmath>
#include <string>
#include <thread>
#include <vector>

// A control with one look, and another one while the mouse is over it.
struct TestControl : ZelClass<TestControl, Tag("test"), Tag("elem")> {
    // The first is the ordinary look, the second the one under the mouse, which may be missing.
    ObjectRef looks[2];

    Word Handle(const Call& call) {
        switch (call.message) {
        // Both looks are measured, but the answer is that of the ordinary one, whichever is
        // active.
        case kMeasure:
            Send(looks[1], call.message, call.a, call.b);
            return Send(looks[0], call.message, call.a, call.b);
        case kElementPartCount:
            // The highest filled index plus one: a second look alone already makes 2.
            return looks[1] ? 2 : looks[0] ? 1 : 0;
        case kElementGetPart:
            return looks[call.B(kElementGetPart) ? 1 : 0].Get();
        case kElementSetPart: {
            ObjectRef& look = looks[call.A(kElementSetPart) ? 1 : 0];
            // The control keeps a copy, so the caller's object stays the caller's. Whichever look
            // was set, the one for the mouse starts out inactive.
            look = ObjectRef::Take(Zel0CopyObject(call.B(kElementSetPart)));
            Send(look, kLookSetOwner, 0, self);
            Send(looks[1], kLookSetActive, 0);
            return 1;
        }
        case kElementStateChanged:
            if (looks[1]) {
                const bool isHovered = Send(self, kElementGetState) & kStateHovered;
                // State changes other than hovering also arrive here. Comparing with the look that
                // is active now avoids a new layout for those.
                if (isHovered != Send(looks[1], kLookIsActive)) {
                    Send(looks[0], kLookSetActive, !isHovered);
                    Send(looks[1], kLookSetActive, isHovered);
                    Send(self, kElementLayoutChanged);
                }
            }
            break;
        }
        return call.Base();
    }
};

// ---- Looks

// Nine pieces of a rectangle with round corners.
inline ObjectRef RoundCanvas(uint32_t color, int radius) {
    // Holds a reference to each piece until the canvas has been set from the record.
    std::vector<ObjectRef> pieces;
    // One pixel between the corners is what stretches. Radius 7 gives a picture of 15 by 15 whose
    // middle reaches from 7 to 8 both ways.
    NineGridRecord record = {2 * radius + 1, 2 * radius + 1, {radius, radius, radius + 1, radius + 1}, {}};
    for (int i = 0; i < 9; i++) {
        // i % 3 is the column and i / 3 the row. With radius 7, piece 0 is a corner of 7 by 7,
        // piece 1 the top edge of 1 by 7 and piece 4 the centre of 1 by 1.
        const SIZE size = {i % 3 == 1 ? 1 : radius, i / 3 == 1 ? 1 : radius};
        std::vector<uint8_t> mask;
        for (int y = 0; y < size.cy; y++)
            for (int x = 0; x < size.cx; x++) {
                // The distance from the pixel's centre to the centre of the corner's circle. With
                // radius 7 it runs from 6.5 down to 0.5 in the left column, and from 0.5 up to 6.5
                // in the right one. Straight edges have no distance along their length.
                const double dx = i % 3 == 1 ? 0 : i % 3 == 0 ? radius - x - 0.5 : x + 0.5;
                const double dy = i / 3 == 1 ? 0 : i / 3 == 0 ? radius - y - 0.5 : y + 0.5;
                // The coverage falls from full to none within one pixel around the radius, which
                // smooths the corner. With radius 7, the pixel at 0, 0 is 9.19 away and gets 0;
                // the one at 0, 6 is 6.52 away and gets 250.
                mask.push_back(
                    static_cast<uint8_t>(255 * std::clamp(radius + 0.5 - std::hypot(dx, dy), 0.0, 1.0)));
            }
        ObjectRef piece = ObjectRef::New(kClassCanvas);
        std::vector<uint8_t> colors;
        for (int y = 0; y < size.cy; y++) {
            for (int x = 0; x < size.cx; x++)
                for (int shift : {0, 8, 16})
                    colors.push_back(static_cast<uint8_t>(color >> shift));
            // Rows of colours are padded to a multiple of four bytes: 7 pixels take 21 bytes and
            // fill 24. Rounding the total works because the rows before are padded already. The
            // mask has no padding.
            colors.resize((colors.size() + 3) & ~size_t{3});
        }
        SetPicture(piece, kPlaneColor, kClassPixelImage, size, colors.data());
        SetPicture(piece, kPlaneAlpha, kClassPixelImage, size, mask.data());
        pieces.push_back(piece);
        record.canvases[i] = piece;
    }
    ObjectRef canvas = ObjectRef::New(kClassCanvas);
    const CanvasSetting setting = {kCanvasNineGrid, Word(&record)};
    Send(canvas, kCanvasSet, 0, &setting);
    return canvas;
}

// `alignment`: 0 centre, 1 left, 2 right.
inline ObjectRef TextCanvas(const char16_t* text, uint32_t color, int height, int alignment = 0,
                            int inset = 8) {
    ObjectRef block = ObjectRef::New(kClassTextBlock);
    FontRecord font = {height, 0, {}, u"DejaVu Sans"};
    // The attribute counts differently from `alignment`: left is 0, right 1 and centre 2.
    // kSetAlignment below takes the parameter as it is.
    font.attributes[4] = alignment == 1 ? 0 : alignment == 2 ? 1 : 2;
    const RECT insets = {inset, 2, inset, 2};
    Send(block, kTextSetFont, 0, &font);
    Send(block, kTextSetColor, 0, &color);
    Send(block, kTextSet, 0, text);
    Send(block, kSetInsets, 0, &insets);
    Send(block, kSetAlignment, 1, alignment);
    return block;
}

// ---- Trees

struct Measure {
    int mode, length; // a kSize..., and what goes with it
};

// With a parent, the result is borrowed and lives as long as the tree holds it. Without one, the
// caller gets the reference and must release it or hand it on.
inline ZelObject Add(ZelObject parent, uint32_t type, Measure width, Measure height, const char* name = "") {
    ObjectRef child = ObjectRef::New(type);
    const SIZE spec = {width.length, height.length};
    Send(child, kElementSetWidthMode, width.mode);
    Send(child, kElementSetHeightMode, height.mode);
    Send(child, kElementSetSpec, 0, &spec);
    Send(child, kElementSetName, 0, name);
    if (parent)
        Send(child, kElementMove, parent, kLastChild);
    return parent ? child.Get() : child.Release();
}

// Needs TestControl to be registered, which TestDesktop does. Both looks have the same text, font
// and radius and differ only in colour, so hovering does not change the size.
inline ZelObject AddButton(ZelObject parent, const char16_t* text, Measure width, const char* name = "") {
    ZelObject button = Add(parent, Tag("test"), width, {kSizeFixed, 30}, name);
    Send(button, kTextSetLineBreak, kLineSingle);
    Send(button, kElementSetPart, 0,
         LookOf({RoundCanvas(0x3D6FA5, 7), TextCanvas(text, 0xFFFFFF, 14)}).Get());
    Send(button, kElementSetPart, 1,
         LookOf({RoundCanvas(0x5A8FC8, 7), TextCanvas(text, 0xFFFFFF, 14)}).Get());
    return button;
}

// ---- Windows

class TestDesktop {
public:
    // The control comes last and the destructor goes the opposite way, so the engine outlives all
    // that was started on it.
    TestDesktop() {
        Zel0InitEngine();
        Zel0InitImage();
        Zel0InitInter();
        TestControl::Register(0);
    }
    ~TestDesktop() {
        TestControl::Unregister();
        Zel0UninitInter();
        Zel0UninitImage();
        Zel0UninitEngine();
    }
};

// The window opens at 40, 40 on the screen. The reference to the surface ends on return, and the
// caller goes on with the window alone.
inline HWND OpenWindow(ZelObject root, int width, int height, uint32_t kind = kSurfaceOwned,
                       HWND parent = GetDesktopWindow()) {
    tagSurParamW record = {};
    record.size = sizeof(record);
    record.kind = kind;
    record.root = root;
    record.x = record.y = 40;
    record.width = width;
    record.height = height;
    record.screenCoordinates = 1;
    record.option = 1;
    ObjectRef surface = ObjectRef::Take(CSurfaceManage::GetSurfaceManage()->CreateSurfaceW(parent, &record));
    return Send(surface, kSurfaceGetWindow);
}

// Handles what waits, without waiting for more.
inline void HandleMessages() {
    MSG message;
    while (PeekMessageW(&message, nullptr, 0, 0, PM_REMOVE)) {
        TranslateMessage(&message);
        DispatchMessageW(&message);
    }
}

// Handles messages until the condition holds. False when it still doesn't after a time that only a fault
// explains.
template <class Condition>
bool HandleMessagesUntil(Condition holds) {
    const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(60);
    // Messages are handled before every check, so the condition sees the effect of what was
    // already waiting. The short sleep keeps the loop from using a whole processor.
    for (HandleMessages(); !holds(); HandleMessages()) {
        if (std::chrono::steady_clock::now() > end)
            return false;
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
    return true;
}

// The window's pixels as 0x00RRGGBB.
struct Picture {
    int width = 0, height = 0;
    std::vector<uint32_t> pixels;

    // GDI gives the top byte of a 32-bit pixel no meaning, so it is masked off here and in Count.
    // The position must be inside the picture; nothing checks it.
    uint32_t At(int x, int y) const { return pixels[static_cast<size_t>(y) * width + x] & 0xFFFFFF; }
    int Count(uint32_t color) const {
        return static_cast<int>(
            std::ranges::count_if(pixels, [&](uint32_t pixel) { return (pixel & 0xFFFFFF) == color; }));
    }
};

inline Picture PictureOf(HWND window) {
    RECT client = {};
    GetClientRect(window, &client);
    Picture picture = {client.right, client.bottom, {}};
    BITMAPINFO info = {};
    // The negative height puts the top row first, as At expects. At 32 bits a pixel, rows need no
    // padding, so the pixels can be copied in one piece.
    info.bmiHeader = {sizeof(info.bmiHeader), client.right, -client.bottom, 1, 32, BI_RGB, 0, 0, 0, 0, 0};
    void* bits = nullptr;
    const HBITMAP bitmap = CreateDIBSection(nullptr, &info, DIB_RGB_COLORS, &bits, nullptr, 0);
    const HDC memory = CreateCompatibleDC(nullptr);
    const HGDIOBJ before = SelectObject(memory, bitmap);
    const HDC context = GetDC(window);
    BitBlt(memory, 0, 0, client.right, client.bottom, context, 0, 0, SRCCOPY);
    ReleaseDC(window, context);
    const auto* first = static_cast<const uint32_t*>(bits);
    // The bits belong to the bitmap, so they are copied before it is deleted.
    picture.pixels.assign(first, first + static_cast<size_t>(client.right) * client.bottom);
    SelectObject(memory, before);
    DeleteDC(memory);
    DeleteObject(bitmap);
    return picture;
}
