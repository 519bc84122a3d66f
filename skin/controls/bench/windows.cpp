// Windows full of controls, from their layout file to the pixels. A window of 200 controls shall load and
// show within 50 ms, and be composed whole at 1920 x 1080 within 8 ms.
#include "skin/controls/controls.h"
#include "skin/surface/test_window.h"

#include "platform/windows/input.h"

#include <benchmark/benchmark.h>

namespace {

struct Controls {
    TestDesktop desktop;
    Controls() { Zel0InitCommon(); }
    ~Controls() { Zel0UninitCommon(); }
};

HWND OpenControls() {
    tagSurParamW record = {};
    record.size = sizeof(record);
    record.kind = kSurfaceOwned;
    record.layoutPath = BENCH_LAYOUTS u"/Controls.vui";
    record.screenCoordinates = 1;
    record.option = 1;
    const ObjectRef surface =
        ObjectRef::Take(CSurfaceManage::GetSurfaceManage()->CreateSurfaceW(GetDesktopWindow(), &record));
    HandleMessages();
    return Send(surface, kSurfaceGetWindow);
}

void MoveMouse(HWND window, int x, int y) {
    SendMessageW(window, WM_MOUSEMOVE, 0, y << 16 | x);
    UpdateWindow(window);
}

} // namespace

static void LoadAndShow(benchmark::State& state) {
    const Controls controls;
    for (auto _ : state)
        DestroyWindow(OpenControls());
}
BENCHMARK(LoadAndShow)->Unit(benchmark::kMillisecond);

static void ComposeWhole(benchmark::State& state) {
    const Controls controls;
    const HWND window = OpenControls();
    for (auto _ : state) {
        InvalidateRect(window, nullptr, FALSE);
        UpdateWindow(window);
    }
    DestroyWindow(window);
}
BENCHMARK(ComposeWhole)->Unit(benchmark::kMillisecond);

// From one button to the next: both are drawn again, and nothing else.
static void MoveOverButtons(benchmark::State& state) {
    const Controls controls;
    const HWND window = OpenControls();
    int x = 60;
    for (auto _ : state)
        MoveMouse(window, x = 220 - x, 40);
    DestroyWindow(window);
}
BENCHMARK(MoveOverButtons)->Unit(benchmark::kMicrosecond);

static void FillAndScrollTable(benchmark::State& state) {
    const Controls controls;
    ObjectRef root = ObjectRef::Take(Add(nullptr, kClassContainer, {kSizeFixed, 0}, {kSizeFixed, 0}));
    ZelObject table = Add(root, kClassTable, {kSizeWeighted, 1}, {kSizeWeighted, 1});
    Send(table, kContainerSetHorizontal, 1);
    Send(table, kTableSetMostPerLine, 100);
    ZelObject item = Add(table, kClassContainer, {kSizeFixed, 100}, {kSizeFixed, 100});
    Send(item, kElementSetPart, 0, LookOf({PlainCanvas(0x3D6FA5)}).Get());
    Send(table, kLoaded);
    for (int64_t i = 0; i < state.range(0); i++)
        Send(table, kTableInsert, -1, i);
    const HWND window = OpenWindow(root, 1280, 800);
    HandleMessages();
    int top = 0;
    for (auto _ : state) {
        const POINT offset = {0, -(top = (top + 70) % 5000)};
        Send(table, kTableSetOffset, 0, &offset);
        MoveMouse(window, 5, 5);
    }
    DestroyWindow(window);
}
BENCHMARK(FillAndScrollTable)->Arg(1'000)->Arg(2'000'000)->Unit(benchmark::kMicrosecond);
