// What the result page does, and what is done with selections, by the width of the picture: the cost of a
// pixel is to stay the same, and the memory beyond source and result small.
#include "imaging/layers.h"
#include "ops/bench/photograph.h"
#include "ops/filters/filters.h"
#include "ops/geometry/geometry.h"
#include "ops/selection/selection.h"

#include <fstream>
#include <functional>
#include <malloc.h>

namespace {

// A line of the system's account of this process.
double Megabytes(const std::string& name) {
    // The file is read word by word, and the number after the matching word is taken, in
    // kilobytes. The name needs its colon, as in "VmRSS:"; one that does not occur gives 0.
    std::ifstream status("/proc/self/status");
    double kilobytes = 0;
    for (std::string word; status >> word;)
        if (word == name)
            status >> kilobytes;
    return kilobytes / 1024;
}

double MegabytesOf(ZelLayer* layer) {
    const RECT rect = RectOf(layer);
    // A mask takes one more byte for each pixel. The photograph at 24 bits without one is 68.7
    // megabytes.
    const int32_t pixelSize = DepthOf(layer) / 8 + (MaskOf(layer) ? 1 : 0);
    return double(WidthOf(rect)) * HeightOf(rect) * pixelSize / (1 << 20);
}

// Discs side by side, with a soft rim.
ZelLayer* NewSelection(int32_t width) {
    constexpr int32_t kSide = 2000, kRadius = 900;
    std::vector<uint8_t> disc;
    // Coverage falls by 128 for each pixel outwards, so the rim is about two pixels wide: 255 at a
    // distance of 898, 128 at 899 and 0 at 900.
    for (int32_t y = 0; y < kSide; ++y)
        for (int32_t x = 0; x < kSide; ++x)
            disc.push_back(
                std::clamp((kRadius - std::hypot(x - kSide / 2, y - kSide / 2)) * 128, 0.0, 255.0));
    ZelLayer* selection = zelCreateLayer(0, 0, width, kPhotoHeight, nullptr);
    // Set before any bits are stored, because the disc has one byte for each pixel and rows of
    // kSide bytes.
    SetPropertyOf(selection, kLayerBitsPerPixel, kPixel8);
    // A width of 6000 takes 3 by 2 discs, 50000 takes 25 by 2.
    for (int32_t y = 0; y < kPhotoHeight; y += kSide)
        for (int32_t x = 0; x < width; x += kSide)
            zelSetLayerBits(disc.data(), selection, x, y, x + kSide, y + kSide, kSide, 0);
    return selection;
}

// Times a call on a new layer of the given width and reports the memory it needed beyond source
// and result. The order matters: the source is made first, so that it is part of the starting
// level, and only then is the peak reset and the level read.
void ByWidth(benchmark::State& state, std::function<ZelLayer*(ZelLayer* layer, int32_t width)> call,
             ZelLayer* (*newSource)(int32_t width) = NewPhotoLayer) {
    const auto width = static_cast<int32_t>(state.range(0));
    ZelLayer* layer = newSource(width);
    // Gives freed memory back to the system. What earlier benchmarks left would otherwise be in
    // the starting level, and a call could reuse it without being counted.
    malloc_trim(0);
    std::ofstream("/proc/self/clear_refs") << "5"; // the peak starts anew
    const double before = Megabytes("VmRSS:");
    double result = 0;
    TimeOn(state, layer, [&](ZelLayer*) {
        ZelLayer* made = call(layer, width);
        // Measured here because TimeOn destroys the layer as soon as it is returned.
        result = MegabytesOf(made);
        return made;
    });
    // The peak less what was there before and less the result: a peak of 450 from a start of 300
    // with a result of 69 leaves 81.
    state.counters["extraMB"] = Megabytes("VmHWM:") - before - result;
    // Counts pixels, so the rates of different widths can be compared directly.
    state.SetItemsProcessed(state.iterations() * width * kPhotoHeight);
    zelDestroyLayer(layer);
}

ZelLayer* Sharpen(ZelLayer* layer, int32_t) {
    const SharpenParams params{30, 3, 0};
    return zopSharpen(layer, &params, nullptr, nullptr);
}

ZelLayer* LargestAverage(ZelLayer* layer, int32_t) {
    const int32_t size = 1000;
    return zopAverage(layer, &size, nullptr, nullptr);
}

ZelLayer* Straighten(ZelLayer* layer, int32_t width) {
    RotateParams params{1, width, kPhotoHeight, 0, 0, 0, 0, 0};
    return zopRotateLayer(layer, &params, nullptr, nullptr);
}

ZelLayer* Shrink(ZelLayer* layer, int32_t) {
    const ResizeParams params{1, 3, 1, 3, kResizeByArea};
    return zopResize(layer, &params, nullptr, nullptr);
}

// For operations on a selection with one size as their setting; the source is the layer of discs
// instead of the photograph.
void OfSelection(benchmark::State& state,
                 ZelLayer* (*operation)(ZelLayer*, const int32_t*, FilterProgress*, int32_t*), int32_t size) {
    ByWidth(
        state, [&](ZelLayer* layer, int32_t) { return operation(layer, &size, nullptr, nullptr); },
        NewSelection);
}

// The layer is combined with itself, so no second selection adds to the memory.
void Combine(benchmark::State& state, int32_t combination) {
    ByWidth(
        state, [&](ZelLayer* layer, int32_t) { return zopSelectOperation(layer, layer, combination); },
        NewSelection);
}

void Stroke(benchmark::State& state, int32_t position) {
    // The selection is as wide as the picture and is made before ByWidth takes its starting level,
    // so it does not count as extra memory. It belongs to this function, which destroys it after
    // the run.
    const StrokeParams params{20, position, 0, 100, NewSelection(static_cast<int32_t>(state.range(0)))};
    ByWidth(state,
            [&](ZelLayer* layer, int32_t) { return zopSelectStroke(layer, &params, nullptr, nullptr); });
    zelDestroyLayer(params.selection);
}

void Widths(benchmark::internal::Benchmark* benchmark) {
    // 24 and 200 megapixels, each with a single pass, so that the peak is that of one call.
    benchmark->Arg(kPhotoWidth)->Arg(50000)->Iterations(1)->Apply(OnAllCores);
}

BENCHMARK_CAPTURE(ByWidth, Sharpen, Sharpen)->Apply(Widths);
BENCHMARK_CAPTURE(ByWidth, LargestAverage, LargestAverage)->Apply(Widths);
BENCHMARK_CAPTURE(ByWidth, Straighten, Straighten)->Apply(Widths);
BENCHMARK_CAPTURE(ByWidth, Shrink, Shrink)->Apply(Widths);
BENCHMARK_CAPTURE(Combine, Add, kMasksAdd)->Apply(Widths);
BENCHMARK_CAPTURE(Combine, Subtract, kMasksSubtract)->Apply(Widths);
BENCHMARK_CAPTURE(OfSelection, Expand, zopSelectExpand, 20)->Apply(Widths);
BENCHMARK_CAPTURE(OfSelection, Border, zopSelectBorder, 20)->Apply(Widths);
BENCHMARK_CAPTURE(OfSelection, Smooth, zopSelectSmooth, 20)->Apply(Widths);
BENCHMARK_CAPTURE(OfSelection, FeatherByBell, zopFeather, 10)->Apply(Widths);
BENCHMARK_CAPTURE(OfSelection, FeatherByBoxes, zopFeather, 100)->Apply(Widths);
BENCHMARK_CAPTURE(Stroke, Centred, kStrokeCentred)->Apply(Widths);

} // namespace
