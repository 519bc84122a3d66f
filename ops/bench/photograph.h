// Private. The pixels that the benchmarks work on, and the timing of an operation over them.
#pragma once

#include "ops/frame/frame.h"

#include <benchmark/benchmark.h>

#include <cmath>
#include <vector>

// 24 megapixels.
constexpr int32_t kPhotoWidth = 6000, kPhotoHeight = 4000;

// Slopes under a little noise, in 24 bits and rows without padding.
inline const std::vector<uint8_t>& PhotoBytes() {
    static const std::vector<uint8_t> bytes = [] {
        std::vector<uint8_t> made;
        uint32_t noise = 1;
        for (int32_t y = 0; y < kPhotoHeight; ++y)
            for (int32_t x = 0; x < kPhotoWidth; ++x)
                for (int32_t channel = 1; channel <= 3; ++channel) {
                    noise = noise * 1664525 + 1013904223;
                    made.push_back(20 + std::abs((x * channel + y * 2) / 16 % 400 - 200) + (noise >> 28));
                }
        return made;
    }();
    return bytes;
}

// The photograph, repeated or cut off to the right.
inline ZelLayer* NewPhotoLayer(int32_t width) {
    ZelLayer* layer = zelCreateLayer(0, 0, width, kPhotoHeight, nullptr);
    for (int32_t x = 0; x < width; x += kPhotoWidth)
        zelSetLayerBits(PhotoBytes().data(), layer, x, 0, x + kPhotoWidth, kPhotoHeight, kPhotoWidth * 3, 0);
    return layer;
}

inline ZelLayer* PhotoLayer() {
    static ZelLayer* layer = NewPhotoLayer(kPhotoWidth);
    return layer;
}

// The time on the clock, and the processor time of all threads.
inline void OnAllCores(benchmark::internal::Benchmark* benchmark) {
    benchmark->Unit(benchmark::kMillisecond)->UseRealTime()->MeasureProcessCPUTime();
}

template <class Call>
void TimeOn(benchmark::State& state, ZelLayer* layer, Call call) {
    for (auto _ : state) {
        ZelLayer* result = call(layer);
        if (!result)
            return state.SkipWithError("the operation failed");
        zelDestroyLayer(result);
    }
}

// BENCHMARK_CAPTURE(Plain, Sepia, zopSepia)->Apply(OnAllCores);
inline void Plain(benchmark::State& state, ZelLayer* (*operation)(ZelLayer*, FilterProgress*, int32_t*)) {
    TimeOn(state, PhotoLayer(), [&](ZelLayer* layer) { return operation(layer, nullptr, nullptr); });
}

// BENCHMARK_CAPTURE(With, Exposure, zopExposure, 30)->Apply(OnAllCores);
template <class Params>
void With(benchmark::State& state, ZelLayer* (*operation)(ZelLayer*, Params*, FilterProgress*, int32_t*),
          std::remove_const_t<Params> params) {
    TimeOn(state, PhotoLayer(), [&](ZelLayer* layer) { return operation(layer, &params, nullptr, nullptr); });
}
