// What the wand and the bucket cost. The argument is the picture's size in megapixels: a small area should
// not depend on it, and a spiral over all of it should cost the same for each pixel.
#include "tools/bench/bench_stage.h"

#include <benchmark/benchmark.h>

namespace {

// Lies on the floor in both drawings: inside the square, and in the outermost lane of the spiral,
// whose first wall is at row 4.
constexpr POINT kPress = {1, 1};
constexpr int32_t kSmallSide = 400;
constexpr int32_t kPitch = 4; // from one turn of the spiral to the next, wall included
constexpr int32_t kWall = 0xFFFFFF, kFloor = 0;

void Fill(ZelLayer* layer, const RECT& rect, int32_t color) {
    zelSetLayerBits(nullptr, layer, rect.left, rect.top, rect.right, rect.bottom, 0, color);
}

// The floor is 160,000 pixels at any picture size, which is what makes the runs comparable.
void DrawSquare(ZelLayer* layer, const RECT& whole) {
    Fill(layer, whole, kWall);
    Fill(layer, {0, 0, kSmallSide, kSmallSide}, kFloor);
}

void DrawSpiral(ZelLayer* layer, const RECT& whole) {
    Fill(layer, whole, kFloor);
    // For a picture of 1000 by 1000 the first turn is (4, 4, 996, 996). Its top wall begins at
    // column 0 and closes the outer lane, while its left wall begins at row 8. The gap in rows 5
    // to 7 leads inwards, so the floor stays one connected area.
    for (RECT turn = Inflated(whole, -kPitch, -kPitch); !IsEmpty(turn);
         turn = Inflated(turn, -kPitch, -kPitch)) {
        Fill(layer, {turn.left - kPitch, turn.top, turn.right, turn.top + 1}, kWall);
        Fill(layer, {turn.right - 1, turn.top, turn.right, turn.bottom}, kWall);
        Fill(layer, {turn.left, turn.bottom - 1, turn.right, turn.bottom}, kWall);
        Fill(layer, {turn.left, turn.top + kPitch, turn.left + 1, turn.bottom}, kWall);
    }
}

template <class Params>
void Click(benchmark::State& state, uint32_t toolClass, Params params, void (*draw)(ZelLayer*, const RECT&)) {
    const ZelObject control = StageWith(toolClass, state.range(0));
    ZelObject picture = nullptr, tool = nullptr;
    Send(control, kImageControlGetPicture, 0, &picture);
    const ZelObject layer = Send(picture, kPictureGetCurrentLayer);
    draw(Send(layer, kLayerGetHandle), RectOfLayer(layer));
    const POINT corner = {};
    Send(control, kImageControlSetZoom, 1, 1);
    // With the origin in the corner and a zoom of 1:1, the press in view coordinates meets the
    // picture's pixel of the same numbers.
    Send(control, kImageControlSetOrigin, 0, &corner);
    Send(control, kImageControlSelectTool, 0, toolClass);
    Send(control, kImageControlGetTool, 0, &tool);
    Send(tool, kToolSetParams, control, &params);
    for (auto _ : state) {
        Send(tool, kToolPointerDown, control, &kPress);
        // Undo is left out of the time. It restores the state for the next press, and a negative
        // answer ends the run as an error, so that a click without effect is not measured as a
        // fast one.
        state.PauseTiming();
        if (Send(picture, kPictureUndo) < 0)
            state.SkipWithError("the click changed nothing");
        state.ResumeTiming();
    }
}

constexpr WandParams kWand = {.isContiguous = 1};
constexpr FillToolParams kBucket = {.color = RGB(255, 0, 0)};

void Sizes(benchmark::internal::Benchmark* run) {
    run->Arg(1)->Arg(24)->Unit(benchmark::kMillisecond);
}

BENCHMARK_CAPTURE(Click, WandInSquare, kClassWandSelectTool, kWand, DrawSquare)->Apply(Sizes)->Arg(100);
BENCHMARK_CAPTURE(Click, BucketInSquare, kClassFillTool, kBucket, DrawSquare)->Apply(Sizes)->Arg(100);
// The spiral stops at 24 megapixels because its area grows with the picture, unlike the square's.
BENCHMARK_CAPTURE(Click, WandInSpiral, kClassWandSelectTool, kWand, DrawSpiral)->Apply(Sizes);
BENCHMARK_CAPTURE(Click, BucketInSpiral, kClassFillTool, kBucket, DrawSpiral)->Apply(Sizes);

} // namespace
