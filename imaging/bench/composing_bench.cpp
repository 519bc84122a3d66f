// Composing a photograph of 24 megapixels, next to copying its bytes. Run on one core (taskset -c 3) to
// compare the two, on all for what a user waits for.
#include "imaging/imaging.h"

#include <benchmark/benchmark.h>

#include <cmath>
#include <cstring>
#include <vector>

namespace {

constexpr int32_t kWidth = 6000, kHeight = 4000;

// Builds a layer filled with a byte pattern. The static sets up the pixel heap on the first call,
// ahead of any layer made here, because a block keeps the heap it finds when it is constructed.
ZelLayer* NewLayer(int32_t bitsPerPixel) {
    static const int32_t hasPixelHeap = zelInitRunHeap(zelHeapCreate(uint64_t{3} << 30));
    benchmark::DoNotOptimize(hasPixelHeap);
    ZelLayer* const layer = zelCreateLayer(0, 0, kWidth, kHeight, nullptr);
    zelSetLayerProperty(layer, kLayerBitsPerPixel, &bitsPerPixel, sizeof(bitsPerPixel), 0);
    const int32_t step = kWidth * bitsPerPixel / 8;
    std::vector<uint8_t> rows(size_t{256} * step);
    for (size_t i = 0; i < rows.size(); ++i)
        rows[i] = static_cast<uint8_t>(i * i / 1000);
    // Each strip takes the same 256 rows again. The last one begins at 3840 and is cut off at
    // 4000, so it uses 160 of them.
    for (int32_t y = 0; y < kHeight; y += 256)
        zelSetLayerBits(rows.data(), layer, 0, y, kWidth, std::min(y + 256, kHeight), step, -1);
    return layer;
}

struct Picture {
    explicit Picture(bool hasMask) : picture(zelCreatePicture(nullptr)), layer(NewLayer(24)) {
        zelSetPictureProperty(picture, kPictureWidth, &kWidth, sizeof(kWidth), 0);
        zelSetPictureProperty(picture, kPictureHeight, &kHeight, sizeof(kHeight), 0);
        if (hasMask)
            zelLayerAttachMask(layer, NewLayer(8));
        zelInsertLayer(picture, layer, 0);
    }
    ~Picture() { zelDestroyPicture(picture); }
    ZelPicture* picture;
    ZelLayer* layer;
};

// Those of a 24-bit layer and its mask.
void CopyTheSameBytes(benchmark::State& state) {
    // 96,000,000 bytes, three for the colour of each pixel and one for its mask. Filling both
    // buffers touches their memory before the clock runs.
    std::vector<uint8_t> from(size_t{kWidth} * kHeight * 4, 1), to(from.size(), 2);
    for (auto _ : state) {
        std::memcpy(to.data(), from.data(), from.size());
        benchmark::ClobberMemory();
    }
}
BENCHMARK(CopyTheSameBytes)->MeasureProcessCPUTime()->Unit(benchmark::kMillisecond);

// The target outlives the passes, so each merge lands on the result of the one before. No picture
// holds it, which is why it is destroyed by hand.
void DrawOver(benchmark::State& state, bool hasMask, bool targetHasMask) {
    const Picture source(hasMask);
    ZelLayer* const target = NewLayer(24);
    if (targetHasMask)
        zelLayerAttachMask(target, NewLayer(8));
    for (auto _ : state)
        zelMergeLayersEx(target, source.layer, nullptr);
    zelDestroyLayer(target);
}
BENCHMARK_CAPTURE(DrawOver, opaque, false, false)->MeasureProcessCPUTime()->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(DrawOver, masked, true, false)->MeasureProcessCPUTime()->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(DrawOver, masked_over_coverage, true, true)
    ->MeasureProcessCPUTime()
    ->Unit(benchmark::kMillisecond);

// Scales by numerator / denominator: 1 to 3 makes about 2000 x 1333 of 6000 x 4000. The merged
// layer is destroyed within the loop, so its release counts in the time.
void Merge(benchmark::State& state, bool hasMask, int32_t numerator, int32_t denominator, int32_t quality) {
    const Picture source(hasMask);
    for (auto _ : state)
        zelDestroyLayer(
            zelMergeLayers(source.picture, numerator, denominator, nullptr, nullptr, quality, nullptr));
}
BENCHMARK_CAPTURE(Merge, opaque, false, 1, 1, 0)->MeasureProcessCPUTime()->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Merge, whole, true, 1, 1, 0)->MeasureProcessCPUTime()->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Merge, third, true, 1, 3, 0)->MeasureProcessCPUTime()->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Merge, third_smooth, true, 1, 3, 1)->MeasureProcessCPUTime()->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Merge, nine_tenths_smooth, true, 9, 10, 1)
    ->MeasureProcessCPUTime()
    ->Unit(benchmark::kMillisecond);

// What a stroke of a brush costs in a picture that is shown small.
void MergeAfterAChange(benchmark::State& state) {
    const Picture source(true);
    const RECT area{700, 700, 720, 720};
    for (auto _ : state) {
        // A null source fills with the colour in the last argument. The pixel at 2130 lands at
        // 2130 / 3 = 710 in the reduced picture, inside `area`, so the merge has to take in the
        // change.
        zelSetLayerBits(nullptr, source.layer, 2130, 2130, 2131, 2131, 0,
                        static_cast<int32_t>(state.iterations()));
        zelDestroyLayer(zelMergeLayers(source.picture, 1, 3, nullptr, &area, 1, nullptr));
    }
}
BENCHMARK(MergeAfterAChange)->MeasureProcessCPUTime()->Unit(benchmark::kMillisecond);

void MakeReducedCopies(benchmark::State& state) {
    const Picture source(false);
    for (auto _ : state) {
        // Has to come before every call, or later passes would find the copies of the first and
        // time a mere lookup.
        zelSetLayerProperty(source.layer, kLayerEffect, nullptr, 0, 0); // drops them
        benchmark::DoNotOptimize(zelGetlayerZCache(source.layer, 200));
    }
}
BENCHMARK(MakeReducedCopies)->MeasureProcessCPUTime()->Unit(benchmark::kMillisecond);

void Turn(benchmark::State& state) {
    const Picture source(false);
    const double c = std::cos(0.1), s = std::sin(0.1);
    // A turn by 0.1 radians about the origin, without scaling. A row of 6000 pixels drifts by 6000
    // * sin(0.1), about 599 rows, from end to end.
    const TransformMatrix matrix{{c, s, 0, -s, c, 0, 0, 0, 1}};
    for (auto _ : state)
        zelDestroyLayer(zelTransform(source.layer, &matrix, 1, 0));
}
BENCHMARK(Turn)->MeasureProcessCPUTime()->Unit(benchmark::kMillisecond);

} // namespace
