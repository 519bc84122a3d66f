// What the result page does, by the width of the picture: the cost of a pixel is to stay the same, and the
// memory beyond source and result small.
#include "ops/bench/photograph.h"

#include <fstream>
#include <malloc.h>

namespace {

// A line of the system's account of this process.
double Megabytes(const std::string& name) {
    std::ifstream status("/proc/self/status");
    double kilobytes = 0;
    for (std::string word; status >> word;)
        if (word == name)
            status >> kilobytes;
    return kilobytes / 1024;
}

double MegabytesOf(HANDLE layer) {
    RECT rect{};
    zelGetLayerProperty(layer, kLayerRect, &rect, sizeof(rect), nullptr);
    const int32_t pixelSize = zelLayerGetMask(layer, nullptr) ? 4 : 3;
    return double(rect.right - rect.left) * (rect.bottom - rect.top) * pixelSize / (1 << 20);
}

void ByWidth(benchmark::State& state, HANDLE (*call)(HANDLE layer, int32_t width)) {
    const auto width = static_cast<int32_t>(state.range(0));
    HANDLE layer = NewPhotoLayer(width);
    malloc_trim(0);
    std::ofstream("/proc/self/clear_refs") << "5"; // the peak starts anew
    const double before = Megabytes("VmRSS:");
    double result = 0;
    TimeOn(state, layer, [&](HANDLE) {
        HANDLE made = call(layer, width);
        result = MegabytesOf(made);
        return made;
    });
    state.counters["extraMB"] = Megabytes("VmHWM:") - before - result;
    state.SetItemsProcessed(state.iterations() * width * kPhotoHeight);
    zelDestroyLayer(layer);
}

HANDLE Sharpen(HANDLE layer, int32_t) {
    const SharpenParams params{30, 3, 0};
    return zopSharpen(layer, &params, nullptr, nullptr);
}

HANDLE LargestAverage(HANDLE layer, int32_t) {
    const int32_t size = 1000;
    return zopAverage(layer, &size, nullptr, nullptr);
}

HANDLE Straighten(HANDLE layer, int32_t width) {
    RotateParams params{1, width, kPhotoHeight, 0, 0, 0, 0, 0};
    return zopRotateLayer(layer, &params, nullptr, nullptr);
}

HANDLE Shrink(HANDLE layer, int32_t) {
    const ResizeParams params{1, 3, 1, 3, kResizeByArea};
    return zopResize(layer, &params, nullptr, nullptr);
}

void Widths(benchmark::internal::Benchmark* benchmark) {
    benchmark->Arg(kPhotoWidth)->Arg(50000)->Iterations(1)->Apply(OnAllCores);
}

BENCHMARK_CAPTURE(ByWidth, Sharpen, Sharpen)->Apply(Widths);
BENCHMARK_CAPTURE(ByWidth, LargestAverage, LargestAverage)->Apply(Widths);
BENCHMARK_CAPTURE(ByWidth, Straighten, Straighten)->Apply(Widths);
BENCHMARK_CAPTURE(ByWidth, Shrink, Shrink)->Apply(Widths);

} // namespace
