// A plain tip: a frame and a text, as large as the text.
#include "platform/controls/native_look.h"
#include "platform/drawing/device_contexts.h"
#include "platform/drawing/drawing_objects.h"
#include "platform/drawing/shapes.h"
#include "platform/drawing/text_drawing.h"
#include "platform/rects.h"
#include "platform/windows/focus.h"
#include "platform/windows/system_values.h"
#include "platform/windows/window_painting.h"
#include "platform/windows/window_placement.h"
#include "platform/windows/windows.h"
#include "skin/surface/configuration.h"
#include "skin/surface/surface_text.h"
#include "skin/surface/surface_windows.h"

#include <string>

namespace {

constexpr int kMarginX = 8, kMarginY = 4; // at scale 1

// The stock GUI font with another family and a scaled height. The caller deletes it.
HFONT NewTipFont() {
    LOGFONTW record = {};
    GetObjectW(GetStockObject(DEFAULT_GUI_FONT), sizeof(record), &record);
    // lfFaceName holds 32 units with the closing zero, so the family name may have at most 31.
    constexpr std::u16string_view kFace = kNativeFontFamily;
    *std::copy(kFace.begin(), kFace.end(), record.lfFaceName) = 0;
    record.lfHeight = ScaledForNative(record.lfHeight);
    return CreateFontIndirectW(&record);
}

// The text that the window was made with. It may change while the tip shows.
std::u16string TextOf(HWND window) {
    const auto string = reinterpret_cast<ZelObject>(GetWindowLongPtrW(window, GWLP_USERDATA));
    // The first call, without a buffer, gives the length, and the second fills the text. Five
    // units need a buffer of six, and the string has that place for the closing zero.
    std::u16string text(Send(string, kTextGet), u'\0');
    Send(string, kTextGet, text.size() + 1, text.data());
    return text;
}

// Measures (DT_CALCRECT) or draws.
void DoText(HDC context, const std::u16string& text, RECT* box, UINT flags) {
    const HFONT font = NewTipFont();
    const HGDIOBJ before = SelectObject(context, font);
    SetTextColor(context, static_cast<COLORREF>(ConfiguredValue(kConfigTipTextColor)));
    SetBkColor(context, static_cast<COLORREF>(ConfiguredValue(kConfigTipColor)));
    // Without DT_NOPREFIX an ampersand would vanish and underline the next letter. Measuring and
    // drawing share these flags, so lines break at the same places in both.
    flags |= DT_WORDBREAK | DT_NOPREFIX | DT_NOFULLWIDTHCHARBREAK;
    if (NeedsRightToLeft(text.c_str(), context))
        flags |= DT_RTLREADING;
    DrawTextW(context, text.c_str(), -1, box, flags);
    SelectObject(context, before);
    DeleteObject(font);
}

// The screen's width is the limit for a line; DT_CALCRECT then shrinks the box to the text. At
// scale 1 a text of 100 by 14 makes a window of 116 by 22.
SIZE WindowSizeFor(HDC context, const std::u16string& text) {
    RECT box = {0, 0, GetSystemMetrics(SM_CXSCREEN), 0};
    DoText(context, text, &box, DT_CALCRECT);
    return {box.right + 2 * ScaledForNative(kMarginX), box.bottom + 2 * ScaledForNative(kMarginY)};
}

LRESULT Create(HWND window, const CREATESTRUCTW& parameters) {
    const auto string = static_cast<ZelObject>(parameters.lpCreateParams);
    // For an empty text, -1 from WM_CREATE makes CreateWindowExW return null, so no empty tip
    // appears.
    if (Send(string, kTextGet) < 1)
        return -1;
    // The window holds its own reference until WM_DESTROY. It must be stored before TextOf, which
    // reads it from here.
    SetWindowLongPtrW(window, GWLP_USERDATA, reinterpret_cast<intptr_t>(Zel0Retain(string)));
    const HDC context = GetDC(window);
    const SIZE size = WindowSizeFor(context, TextOf(window));
    ReleaseDC(window, context);
    SetWindowPos(window, nullptr, 0, 0, size.cx, size.cy, SWP_NOMOVE | SWP_NOZORDER | SWP_NOACTIVATE);
    return 0;
}

// Black would not show around a dark tip.
COLORREF OutlineColor() {
    constexpr COLORREF kBlack = 0;
    return ConfiguredValue(kConfigTipTextColor) == kBlack ? kBlack : kNativeEdge;
}

void Paint(HWND window) {
    PAINTSTRUCT paint;
    const HDC context = BeginPaint(window, &paint);
    const std::u16string text = TextOf(window);
    const SIZE size = WindowSizeFor(context, text);
    RECT client = {};
    GetClientRect(window, &client);
    // The text may have changed since the window got its size. BeginPaint limits the drawing to
    // the old area, so the whole window is marked for another paint, in which the sizes agree.
    if (client.right != size.cx || client.bottom != size.cy) {
        SetWindowPos(window, nullptr, 0, 0, size.cx, size.cy, SWP_NOMOVE | SWP_NOZORDER | SWP_NOACTIVATE);
        GetClientRect(window, &client);
        InvalidateRect(window, nullptr, TRUE);
    }
    const HBRUSH outline = CreateSolidBrush(OutlineColor());
    FrameRect(context, &client, outline);
    DeleteObject(outline);
    // The negative amounts shrink the box by the margins that WindowSizeFor added, which leaves
    // the measured size for the text.
    RECT box = Inflated(client, -ScaledForNative(kMarginX), -ScaledForNative(kMarginY));
    DoText(context, text, &box, 0);
    EndPaint(window, &paint);
}

} // namespace

LRESULT TipWindowProcedure(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
    switch (message) {
    case WM_CREATE:
        return Create(window, *reinterpret_cast<const CREATESTRUCTW*>(lParam));
    case WM_PAINT:
        Paint(window);
        return 0;
    case WM_DESTROY:
        // SetWindowLongPtrW returns the old value, so one step clears the window's pointer and
        // gives back the reference taken in Create.
        Zel0Release(reinterpret_cast<ZelObject>(SetWindowLongPtrW(window, GWLP_USERDATA, 0)));
        CSurfaceManage::GetSurfaceManage()->DetachSurface(window);
        return 0;
    }
    return DefWindowProcW(window, message, wParam, lParam);
}
