// What a panorama of 50,000 x 8,000 pixels costs before anybody looks at its pixels.
#include "imaging/imaging.h"

#include <benchmark/benchmark.h>

#include <vector>

namespace {

constexpr int32_t kWidth = 50000, kHeight = 8000;

// Made once, on first use, and shared, so no benchmark may destroy it. Filling it in strips keeps
// the source at 38,400,000 bytes, where the whole layer would need 1,200,000,000.
ZelLayer* Panorama() {
    static ZelLayer* layer = [] {
        zelInitRunHeap(zelHeapCreate(uint64_t{3} << 30));
        ZelLayer* made = zelCreateLayer(0, 0, kWidth, kHeight, nullptr);
        std::vector<uint8_t> rows(size_t{kWidth} * 3 * 256, 100);
        for (int32_t y = 0; y < kHeight; y += 256)
            zelSetLayerBits(rows.data(), made, 0, y, kWidth, y + 256, kWidth * 3, 0);
        return made;
    }();
    return layer;
}

void CreateAndFill(benchmark::State& state) {
    for (auto _ : state) {
        ZelLayer* layer = zelCreateLayer(0, 0, kWidth, kHeight, nullptr);
        // Without source rows the last argument is the colour, so this fills the layer with white.
        zelSetLayerBits(nullptr, layer, 0, 0, kWidth, kHeight, 0, 0xFFFFFF);
        zelDestroyLayer(layer);
    }
}
BENCHMARK(CreateAndFill)->Unit(benchmark::kMillisecond);

void Clone(benchmark::State& state) {
    ZelLayer* layer = Panorama();
    for (auto _ : state)
        zelDestroyLayer(zelCloneLayer(layer, 1, nullptr));
}
BENCHMARK(Clone)->Unit(benchmark::kMillisecond);

// Steps of 256 give 196 x 32 = 6272 locks a pass. Unlocking with 0 reports no change, so no block
// announces anything to its layers.
void LockEveryBlock(benchmark::State& state) {
    ZelLayer* layer = Panorama();
    for (auto _ : state)
        for (int32_t y = 0; y < kHeight; y += 256)
            for (int32_t x = 0; x < kWidth; x += 256)
                zelUnlockBlock(zelLockBlock(layer, x, y, nullptr), 0);
}
BENCHMARK(LockEveryBlock)->Unit(benchmark::kMillisecond);

// Rows 1000 to 1064 lie across 1024, a multiple of the 256 that LockEveryBlock steps by: 24 rows
// above it and 40 below.
void ReadRows(benchmark::State& state) {
    ZelLayer* layer = Panorama();
    std::vector<uint8_t> rows(size_t{kWidth} * 3 * 64);
    for (auto _ : state)
        zelGetLayerBits(rows.data(), layer, 0, 1000, kWidth, 1064, kWidth * 3);
    state.SetBytesProcessed(static_cast<int64_t>(state.iterations() * rows.size()));
}
BENCHMARK(ReadRows)->Unit(benchmark::kMillisecond);

// The buffer is all 0, so the shared panorama has 64 black rows once this has run.
void WriteRows(benchmark::State& state) {
    ZelLayer* layer = Panorama();
    std::vector<uint8_t> rows(size_t{kWidth} * 3 * 64);
    for (auto _ : state)
        zelSetLayerBits(rows.data(), layer, 0, 1000, kWidth, 1064, kWidth * 3, 0);
    state.SetBytesProcessed(static_cast<int64_t>(state.iterations() * rows.size()));
}
BENCHMARK(WriteRows)->Unit(benchmark::kMillisecond);

} // namespace
