// What it costs to get a scrolled or zoomed view onto the screen. The argument is the picture's size in
// megapixels, and should make no difference.
#include "viewpane/test_stage.h"

#include <benchmark/benchmark.h>

namespace {

// `change` gets 0 and 1 in turn. The first two frames may have reduced copies to make, and are not counted.
template <class Change>
void MeasureFrames(benchmark::State& state, ZelObject control, Change change) {
    int frame = 0;
    for (; frame < 2; frame++)
        change(frame), Paint(control);
    for (auto _ : state)
        change(frame++ % 2), Paint(control);
}

void Scroll(benchmark::State& state) {
    const ZelObject control = Stage::Showing(static_cast<int>(state.range(0)));
    Send(control, kImageControlSetZoom, 1, 1);
    MeasureFrames(state, control, [&](int turn) {
        const POINT origin = {100 + 40 * turn, 100 + 25 * turn};
        Send(control, kImageControlSetOrigin, 0, &origin);
    });
}

void ZoomClose(benchmark::State& state) {
    const ZelObject control = Stage::Showing(static_cast<int>(state.range(0)));
    const POINT origin = {};
    Send(control, kImageControlSetOrigin, 0, &origin);
    MeasureFrames(state, control, [&](int turn) { Send(control, kImageControlSetZoom, turn ? 25 : 7, 10); });
}

void ZoomWhole(benchmark::State& state) {
    const ZelObject control = Stage::Showing(static_cast<int>(state.range(0)));
    MeasureFrames(state, control, [&](int turn) {
        Send(control, kImageControlSetFitMode, turn ? FitMode::kFill : FitMode::kFit);
    });
}

BENCHMARK(Scroll)->Arg(1)->Arg(200)->Unit(benchmark::kMillisecond)->MeasureProcessCPUTime();
BENCHMARK(ZoomClose)->Arg(1)->Arg(200)->Unit(benchmark::kMillisecond)->MeasureProcessCPUTime();
BENCHMARK(ZoomWhole)->Arg(1)->Arg(200)->Unit(benchmark::kMillisecond)->MeasureProcessCPUTime();

} // namespace
