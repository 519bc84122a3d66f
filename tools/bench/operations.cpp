// What the operation classes cost. The argument is the picture's size in megapixels: a preview should not
// depend on it, and applying should cost little more than the function that does the work.
#include "ops/adjust/adjust.h"
#include "ops/filters/filters.h"
#include "ops/geometry/geometry.h"
#include "tools/bench/bench_stage.h"

#include <benchmark/benchmark.h>
#include <ctime>

namespace {

constexpr int kWarmingRuns = 3; // until the memory for all layers has been used once
constexpr BriAndContParams kBrighter = {20, 10, 0};
constexpr SharpenParams kGentle = {30, 3, 0};
constexpr FlipOperParams kMirror = {1, 1};

// One move of a slider, up to the pixels on the screen.
void Preview(benchmark::State& state, uint32_t operation, const void* params, bool showsAll) {
    const ZelObject control = StageWith(operation, state.range(0));
    if (showsAll)
        Send(control, kImageControlSetFitMode, FitMode::kFit);
    else
        Send(control, kImageControlSetZoom, 1, 1);
    Paint(control);
    for (auto _ : state) {
        Send(control, kImageControlStartPreview, operation, params);
        Paint(control);
    }
    Send(control, kImageControlEndPreview);
}

template <class Work>
double ProcessorTimeOf(Work work) {
    const std::clock_t start = std::clock();
    work();
    return static_cast<double>(std::clock() - start);
}

// Both in turn, so that they meet the same machine. Each also frees one layer.
void Apply(benchmark::State& state, uint32_t operation, const void* params,
           ZelLayer* (*function)(ZelLayer* layer)) {
    const ZelObject control = StageWith(operation, state.range(0));
    ZelObject picture = nullptr;
    Send(control, kImageControlGetPicture, 0, &picture);
    for (int i = 0; i < kWarmingRuns; i++)
        Send(control, kImageControlApply, operation, params);
    double applying = 0, calling = 0;
    for (auto _ : state) {
        applying += ProcessorTimeOf([&] { Send(control, kImageControlApply, operation, params); });
        ZelLayer* layer = Send(Send(picture, kPictureGetCurrentLayer), kLayerGetHandle);
        calling += ProcessorTimeOf([&] { zelDestroyLayer(function(layer)); });
    }
    state.counters["applying/calling"] = applying / calling;
}

ZelLayer* Brighten(ZelLayer* layer) {
    return zopBriAndCont(layer, &kBrighter, nullptr, nullptr);
}

ZelLayer* Sharpen(ZelLayer* layer) {
    return zopSharpen(layer, &kGentle, nullptr, nullptr);
}

ZelLayer* Mirror(ZelLayer* layer) {
    const auto rect = RectOf(layer);
    const FlipParams flip = {1, WidthOf(rect), HeightOf(rect)};
    return zopFlipLayer(layer, &flip, nullptr, nullptr);
}

void SmallAndLarge(benchmark::internal::Benchmark* benchmark) {
    benchmark->Arg(1)->Arg(100)->Unit(benchmark::kMillisecond)->MeasureProcessCPUTime();
}

void OfACamera(benchmark::internal::Benchmark* benchmark) {
    benchmark->Arg(24)->Iterations(8)->Unit(benchmark::kMillisecond)->MeasureProcessCPUTime();
}

BENCHMARK_CAPTURE(Preview, BrightnessClose, kClassBriAndContOper, &kBrighter, false)->Apply(SmallAndLarge);
BENCHMARK_CAPTURE(Preview, BrightnessWhole, kClassBriAndContOper, &kBrighter, true)->Apply(SmallAndLarge);
BENCHMARK_CAPTURE(Preview, SharpenWhole, kClassSharpenOper, &kGentle, true)->Apply(SmallAndLarge);
BENCHMARK_CAPTURE(Apply, Brightness, kClassBriAndContOper, &kBrighter, Brighten)->Apply(OfACamera);
BENCHMARK_CAPTURE(Apply, Sharpen, kClassSharpenOper, &kGentle, Sharpen)->Apply(OfACamera);
BENCHMARK_CAPTURE(Apply, Flip, kClassFlipOper, &kMirror, Mirror)->Apply(OfACamera);

} // namespace
