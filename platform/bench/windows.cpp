// What it costs to show a window of 1920 x 1080 again. The aim for one changed button is 1.6 ms, a tenth of a
// 60 Hz frame. Run it under a real X server as well as with QT_QPA_PLATFORM=offscreen.
#include "platform/windows/windows.h"
#include "platform/drawing/bitmaps.h"
#include "platform/drawing/drawing_objects.h"
#include "platform/drawing/shapes.h"
#include "platform/windows/messages.h"
#include "platform/windows/window_painting.h"

#include <benchmark/benchmark.h>

#include <chrono>
#include <vector>

namespace {

constexpr int kWidth = 1920, kHeight = 1080;
const std::vector<uint32_t> pixels(kWidth* kHeight, 0x00336699);

// Draws as the skin does: finished rows of pixels go into the open area.
LRESULT Procedure(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
    if (message != WM_PAINT) {
        return DefWindowProcW(window, message, wParam, lParam);
    }
    PAINTSTRUCT paint;
    const HDC context = BeginPaint(window, &paint);
    BITMAPINFO info = {};
    info.bmiHeader = {sizeof(BITMAPINFOHEADER), kWidth, -kHeight, 1, 32, BI_RGB, 0, 0, 0, 0, 0};
    const RECT& open = paint.rcPaint;
    const int width = open.right - open.left, height = open.bottom - open.top;
    StretchDIBits(context, open.left, open.top, width, height, open.left, open.top, width, height,
                  pixels.data(), &info, DIB_RGB_COLORS, SRCCOPY);
    EndPaint(window, &paint);
    return 0;
}

void HandleFor(std::chrono::milliseconds time) {
    const auto end = std::chrono::steady_clock::now() + time;
    MSG message;
    while (std::chrono::steady_clock::now() < end) {
        if (PeekMessageW(&message, nullptr, 0, 0, PM_REMOVE)) {
            DispatchMessageW(&message);
        }
    }
}

HWND MakeWindow() {
    const WNDCLASSW record = {0, Procedure, 0, 0, nullptr, nullptr, nullptr, nullptr, nullptr, u"Bench"};
    RegisterClassW(&record);
    const HWND window = CreateWindowExW(0, u"Bench", u"", WS_POPUP | WS_VISIBLE, 0, 0, kWidth, kHeight,
                                        nullptr, nullptr, nullptr, nullptr);
    HandleFor(std::chrono::milliseconds(500)); // until the desktop has shown it
    return window;
}

void ShowAgain(benchmark::State& state, const RECT& changed) {
    const HWND window = MakeWindow();
    for (auto _ : state) {
        InvalidateRect(window, &changed, FALSE);
        UpdateWindow(window);
    }
    DestroyWindow(window);
}

void ButtonChanged(benchmark::State& state) {
    ShowAgain(state, {800, 500, 920, 532});
}
void AllChanged(benchmark::State& state) {
    ShowAgain(state, {0, 0, kWidth, kHeight});
}

void PostAndTake(benchmark::State& state) {
    const HWND window = MakeWindow();
    MSG message;
    for (auto _ : state) {
        PostMessageW(window, WM_USER, 0, 0);
        GetMessageW(&message, nullptr, 0, 0);
        DispatchMessageW(&message);
    }
    DestroyWindow(window);
}

} // namespace

BENCHMARK(ButtonChanged)->Unit(benchmark::kMicrosecond)->UseRealTime();
BENCHMARK(AllChanged)->Unit(benchmark::kMicrosecond)->UseRealTime();
BENCHMARK(PostAndTake)->Unit(benchmark::kMicrosecond)->UseRealTime();
