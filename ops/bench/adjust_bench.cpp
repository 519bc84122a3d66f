// Tone and colour. What maps through a table is to take at most twice the time of CopyBytes.
#include "ops/adjust/adjust.h"
#include "ops/bench/photograph.h"

namespace {

// On one core, into new memory as an operation needs it.
void CopyBytes(benchmark::State& state) {
    const std::vector<uint8_t>& bytes = PhotoBytes();
    for (auto _ : state) {
        std::vector<uint8_t> copy(bytes);
        benchmark::DoNotOptimize(copy.data());
    }
}
BENCHMARK(CopyBytes)->Apply(OnAllCores);

// Without what the system takes to hand out memory.
void CopyBytesAgain(benchmark::State& state) {
    std::vector<uint8_t> copy = PhotoBytes();
    for (auto _ : state) {
        copy = PhotoBytes();
        benchmark::DoNotOptimize(copy.data());
    }
}
BENCHMARK(CopyBytesAgain)->Apply(OnAllCores);

ZelLayer* Levels(ZelLayer* layer, FilterProgress* progress, int32_t* error) {
    const LevelsParams lifted{10, 240, 1.2, 0, 255}, all[] = {lifted, lifted, lifted, lifted};
    return zopLevels(layer, all, progress, error);
}

BENCHMARK_CAPTURE(With, BriAndCont, zopBriAndCont, {40, 40, 0})->Apply(OnAllCores);
BENCHMARK_CAPTURE(Plain, Levels, Levels)->Apply(OnAllCores);
BENCHMARK_CAPTURE(With, Exposure, zopExposure, 30)->Apply(OnAllCores);
BENCHMARK_CAPTURE(With, ToneAdjustment, zopToneAdjustment, {20, 10, -10, kChannelRed})->Apply(OnAllCores);
BENCHMARK_CAPTURE(With, ColorBalance, zopColorBalance, {30, 0, -20, kToneMidtones, 0})->Apply(OnAllCores);
BENCHMARK_CAPTURE(With, ColorReduction, zopColorReduction, {4, kChannelAll})->Apply(OnAllCores);
BENCHMARK_CAPTURE(Plain, Negative, zopNegative)->Apply(OnAllCores);
BENCHMARK_CAPTURE(Plain, Logarithm, zopLogarithm)->Apply(OnAllCores);
BENCHMARK_CAPTURE(Plain, Solarization, zopSolarization)->Apply(OnAllCores);

// These calculate for each pixel, or measure the layer first.
BENCHMARK_CAPTURE(Plain, Sepia, zopSepia)->Apply(OnAllCores);
BENCHMARK_CAPTURE(With, HueAndSaturation, zopHueAndSaturation, {30, 20})->Apply(OnAllCores);
BENCHMARK_CAPTURE(With, WhiteBalance, zopWhiteBalence, {kWhiteBalanceEstimated, 0, 0, nullptr})
    ->Apply(OnAllCores);
BENCHMARK_CAPTURE(Plain, AutoLevel, zopAutoLevel)->Apply(OnAllCores);
BENCHMARK_CAPTURE(Plain, AutoColor, zopAutoColor)->Apply(OnAllCores);
BENCHMARK_CAPTURE(Plain, AutoExposure, zopAutoExposure)->Apply(OnAllCores);

} // namespace
