// What a stroke costs, up to the pixels on the screen. The argument is the picture's size in megapixels, on
// which it should not depend.
#include "platform/windows/input.h"
#include "tools/bench/bench_stage.h"

#include <benchmark/benchmark.h>

namespace {

constexpr int32_t kRadius = 30;
constexpr int kMoves = 20;
// Twenty moves of 25 by 5 take the stroke from (100, 100) to (600, 200), the same path at either
// picture size.
constexpr POINT kSource = {60, 250}, kStart = {100, 100}, kMove = {25, 5};

void Stroke(ZelObject control, ZelObject tool) {
    POINT point = kStart;
    Send(tool, kToolPointerDown, control, &point);
    for (int i = 0; i < kMoves; i++) {
        point = {point.x + kMove.x, point.y + kMove.y};
        Send(tool, kToolPointerMove, control, &point);
        Send(tool, kToolRefresh);
        // Has the window painted now instead of with a later message, so the drawing of every move
        // is part of the time.
        UpdateWindow(Send(control, kElementGetWindow));
    }
    Send(tool, kToolPointerUp, control, &point);
}

template <class Params>
void Brush(benchmark::State& state, uint32_t toolClass, Params params) {
    const ZelObject control = StageWith(toolClass, state.range(0));
    ZelObject tool = nullptr, picture = nullptr;
    Send(control, kImageControlSetZoom, 1, 1);
    Send(control, kImageControlSelectTool, 0, toolClass);
    Send(control, kImageControlGetTool, 0, &tool);
    Send(control, kImageControlGetPicture, 0, &picture);
    Send(tool, kToolSetParams, control, &params);
    // These two tools first get a source point from a press with Shift held. The key is let go
    // again before the strokes, whose presses would otherwise count as the same gesture.
    if (toolClass == kClassCloneStampTool || toolClass == kClassHealingBrushTool) {
        SetKeyStateForTests(VK_SHIFT, true);
        Send(tool, kToolPointerDown, control, &kSource);
        SetKeyStateForTests(VK_SHIFT, false);
    }
    // The first full drawing happens here, outside the measured loop.
    Paint(control);
    for (auto _ : state) {
        Stroke(control, tool);
        // Brings back the pixels, so that every stroke meets the same picture. Its cost is within
        // the measured time.
        Send(picture, kPictureUndo);
    }
}

void SmallAndLarge(benchmark::internal::Benchmark* benchmark) {
    // Processor time of the whole process is counted, so work handed to other threads is not
    // missed.
    benchmark->Arg(1)->Arg(100)->Iterations(5)->Unit(benchmark::kMillisecond)->MeasureProcessCPUTime();
}

BENCHMARK_CAPTURE(Brush, Paint, kClassPaintBrushTool, PaintToolParams{kRadius})->Apply(SmallAndLarge);
BENCHMARK_CAPTURE(Brush, Erase, kClassEraserTool, EraserParams{kRadius})->Apply(SmallAndLarge);
BENCHMARK_CAPTURE(Brush, Smudge, kClassSmudgeTool, SmudgeParams{kRadius})->Apply(SmallAndLarge);
BENCHMARK_CAPTURE(Brush, Clone, kClassCloneStampTool, CloneStampParams{kRadius})->Apply(SmallAndLarge);
BENCHMARK_CAPTURE(Brush, CloneMerged, kClassCloneStampTool, CloneStampParams{.samplesMerged = 1})
    ->Apply(SmallAndLarge);
BENCHMARK_CAPTURE(Brush, Heal, kClassHealingBrushTool, HealingBrushParams{kRadius})->Apply(SmallAndLarge);

} // namespace
