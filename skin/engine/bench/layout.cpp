// A window of 200 controls: laying it out anew, after one of them has changed, and moving the mouse over it.
#include "skin/engine/engine.h"

#include <benchmark/benchmark.h>

namespace {

// The local reference ends on return, so the pointer is good only as long as the parent holds the
// child.
ZelObject Add(ZelObject parent, uint32_t type) {
    ObjectRef child = ObjectRef::New(type);
    Send(child, kElementMove, parent, kLastChild);
    return child;
}

// Builds 20 rows of 10 controls. In each row column 5 has a weight of 1 in place of a width and
// the other nine ask for 60. The constructor ends with a repaint, so the first layout stays out of
// the measured loops.
struct Window {
    ObjectRef root = ObjectRef::New(kClassSurfaceRoot);
    ObjectRef top = ObjectRef::New(kClassContainer);
    ZelObject control = nullptr;

    Window() {
        for (int row = 0; row < 20; row++) {
            ZelObject line = Add(top, kClassContainer);
            SIZE weight = {1, 1};
            Send(line, kContainerSetHorizontal, 1);
            Send(line, kElementSetWidthMode, kSizeWeighted);
            Send(line, kElementSetHeightMode, kSizeWeighted);
            Send(line, kElementSetSpec, 0, &weight);
            for (int column = 0; column < 10; column++) {
                control = Add(line, kClassElement);
                SIZE spec = {column == 5 ? 1 : 60, 24};
                Send(control, kElementSetSpec, 0, &spec);
                if (column == 5)
                    Send(control, kElementSetWidthMode, kSizeWeighted);
            }
        }
        SIZE size = {1920, 1080};
        Send(root, kRootSetElement, 0, top);
        Send(top, kSetSize, 0, &size);
        Send(root, kRootRepaintChanged);
    }
};

void LayOutAll(benchmark::State& state) {
    Zel0InitEngine();
    {
        // The inner block lets go of the tree before the engine is shut down.
        Window window;
        for (auto _ : state) {
            Send(window.top, kElementRelayout);
            Send(window.root, kRootRepaintChanged);
        }
    }
    Zel0UninitEngine();
}
BENCHMARK(LayOutAll)->Unit(benchmark::kMicrosecond);

void ChangeOne(benchmark::State& state) {
    Zel0InitEngine();
    {
        Window window;
        for (auto _ : state) {
            // This is the control made last, in row 19 and column 9.
            Send(window.control, kElementLayoutChanged);
            Send(window.root, kRootRepaintChanged);
        }
    }
    Zel0UninitEngine();
}
BENCHMARK(ChangeOne)->Unit(benchmark::kMicrosecond);

void MoveTheMouse(benchmark::State& state) {
    Zel0InitEngine();
    {
        Window window;
        int x = 0;
        for (auto _ : state) {
            // Steps along a diagonal: x = 37 gives y = 19, and 1887 goes on to 24. As 37 and 1900
            // share no factor, all 1900 places come up before one repeats. The largest, (1899,
            // 999), still lies within the 1920 by 1080 window.
            x = (x + 37) % 1900;
            PointerRecord record = {x, x * 1000 / 1900, {}, 8, nullptr};
            Send(window.root, kRootPointerEvent, PointerEvent::kMove, &record);
        }
    }
    Zel0UninitEngine();
}
BENCHMARK(MoveTheMouse)->Unit(benchmark::kMicrosecond);

} // namespace
