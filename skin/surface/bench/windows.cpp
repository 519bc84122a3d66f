// What a user waits for: a window that comes up, one that is drawn anew, and a control under the mouse.
#include "platform/windows/input.h"
#include "skin/surface/test_window.h"

#include <benchmark/benchmark.h>

namespace {

// Rows of ten buttons with texts of their own.
ObjectRef Tree(int controls) {
    ObjectRef root = ObjectRef::Take(Add(nullptr, kClassContainer, {kSizeFixed, 0}, {kSizeFixed, 0}));
    Send(root, kElementSetPart, 0, LookOf({PlainCanvas(0xF0F0F0)}).Get());
    Send(root, kContainerSetSpacing, 8);
    ZelObject row = nullptr;
    for (int i = 0; i < controls; i++) {
        // Every tenth button starts a new row, so 200 controls make 20 rows, and a single control
        // has a row to itself.
        if (i % 10 == 0) {
            row = Add(root, kClassContainer, {kSizeWeighted, 1}, {kSizeFixed, 30});
            Send(row, kContainerSetHorizontal, 1);
            Send(row, kContainerSetSpacing, 8);
        }
        // The two letters keep the texts distinct for up to 676 buttons: 0 gives "Picture Aa", 27
        // gives "Picture Bb".
        const std::u16string text = u"Picture " + std::u16string(1, static_cast<char16_t>(u'A' + i % 26)) +
                                    std::u16string(1, static_cast<char16_t>(u'a' + i / 26));
        AddButton(row, text.c_str(), {kSizeWeighted, 1});
    }
    return root;
}

// Each pass includes building the tree and destroying the window, not just showing it.
void OpenAndShow(benchmark::State& state) {
    TestDesktop desktop;
    for (auto _ : state) {
        const HWND window = OpenWindow(Tree(static_cast<int>(state.range(0))), 1920, 1080);
        HandleMessages();
        DestroyWindow(window);
    }
}
BENCHMARK(OpenAndShow)->Arg(1)->Arg(200)->Unit(benchmark::kMillisecond);

void DrawAll(benchmark::State& state) {
    TestDesktop desktop;
    const HWND window = OpenWindow(Tree(static_cast<int>(state.range(0))), 1920, 1080);
    HandleMessages();
    for (auto _ : state) {
        // Marks the whole client area, so that UpdateWindow has something to paint; it does so at
        // once, without waiting for the message queue.
        InvalidateRect(window, nullptr, FALSE);
        UpdateWindow(window);
    }
    DestroyWindow(window);
}
BENCHMARK(DrawAll)->Arg(1)->Arg(200)->Unit(benchmark::kMillisecond);

void Resize(benchmark::State& state) {
    TestDesktop desktop;
    const HWND window = OpenWindow(Tree(200), 1920, 1080);
    HandleMessages();
    int step = 0;
    for (auto _ : state) {
        // The width runs from 1899 down to 1701, then 1900, and starts over. It differs from the
        // previous one in each pass, so there is always a new layout to compute.
        MoveWindow(window, 0, 0, 1900 - ++step % 200, 1080, TRUE);
        HandleMessages();
    }
    DestroyWindow(window);
}
BENCHMARK(Resize)->Unit(benchmark::kMillisecond);

void MoveMouseOver(benchmark::State& state) {
    TestDesktop desktop;
    const HWND window = OpenWindow(Tree(200), 1920, 1080);
    HandleMessages();
    int step = 0;
    for (auto _ : state) {
        // The high word is y = 15, half the height of a row, and the low word is x. It steps
        // through 240, 430 and so on to 1760, then 50, about one button's pitch at a time, so that
        // the hovered button changes with each move.
        SendMessageW(window, WM_MOUSEMOVE, 0, 15 << 16 | (50 + 190 * (++step % 10)));
        UpdateWindow(window);
    }
    DestroyWindow(window);
}
BENCHMARK(MoveMouseOver)->Unit(benchmark::kMillisecond);

} // namespace
