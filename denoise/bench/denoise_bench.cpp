// A picture of 24 megapixels on one core and on all of them, with the memory that it takes beyond the
// picture, and the vector kernels beside their plain forms.
#include "denoise/filter/block_kernels.h"
#include "denoise/test_picture.h"

#include <benchmark/benchmark.h>

#include <fstream>
#include <sched.h>
#include <string>
#include <vector>

using namespace denoise;

namespace {

// The process's largest use of memory since the last call, in megabytes.
double PeakMegabytes() {
    // VmHWM is the highest resident size, in kilobytes: 204800 gives 200. Writing 5 to clear_refs
    // sets that mark back to the present use, so the next call measures only what happens from
    // here on. Without the word in the status, the answer is 0.
    std::ifstream status("/proc/self/status");
    double kilobytes = 0;
    for (std::string word; status >> word;) {
        if (word == "VmHWM:")
            status >> kilobytes;
    }
    std::ofstream("/proc/self/clear_refs") << 5;
    return kilobytes / 1024;
}

// 6000 x 4000 pixels, made of a smaller picture again and again.
TestPicture LargePicture(int32_t format) {
    // Ten copies of 600 pixels fill a row and the 400 rows repeat ten times: row 1234 comes from
    // row 34. The copies join up only if the small picture's stride is exactly its pixels, without
    // padding.
    const TestPicture small = NoisyPicture(format, 600, 400, 8);
    TestPicture large(format, 6000, 4000);
    const size_t bytes = small.image.stride;
    for (int y = 0; y < 4000; ++y) {
        auto* row = static_cast<uint8_t*>(large.image.pixels) + y * large.image.stride;
        for (int i = 0; i < 10; ++i)
            memcpy(row + i * bytes, static_cast<uint8_t*>(small.image.pixels) + y % 400 * bytes, bytes);
    }
    return large;
}

// Arguments: format, denoiser type, cores (0: all).
void Denoise24Megapixels(benchmark::State& state) {
    // The affinity at the start is kept in `all` and put back at the end, or the benchmarks that
    // run later would stay on the few cores chosen here.
    cpu_set_t all, some;
    sched_getaffinity(0, sizeof(all), &all);
    if (state.range(2) > 0) {
        CPU_ZERO(&some);
        for (int i = 0; i < state.range(2); ++i)
            CPU_SET(i, &some);
        sched_setaffinity(0, sizeof(some), &some);
    }
    {
        // The workers inherit the cores of the thread that starts them.
        const Handle handle = MakeHandle();
        NRX_SetDenoiserType(handle.get(), static_cast<int32_t>(state.range(1)));
        // With a configuration in the handle, NRX_Denoise doesn't estimate the noise in each
        // round, so only the filtering is timed. EstimateNoise24Megapixels times the estimate.
        NRX_SetDefaultNoiseConfig(handle.get());
        TestPicture picture = LargePicture(static_cast<int32_t>(state.range(0)));
        // This call only resets the peak that making the picture has left. The next one reads the
        // use at rest and resets again, so the difference after the loop is what denoising added:
        // 150 before and 210 after give 60.
        PeakMegabytes();
        const double before = PeakMegabytes();
        // Input and output are the same picture, so no second one counts as extra memory, and each
        // round starts from the result of the last.
        for (auto _ : state)
            NRX_Denoise(handle.get(), &picture.image, &picture.image, nullptr, nullptr);
        state.counters["extraMB"] = PeakMegabytes() - before;
    }
    sched_setaffinity(0, sizeof(all), &all);
}
// Two formats, two types and two choices of cores make 8 runs. Process time adds up the work of
// all threads, where the default would count only the calling one; real time decides how many
// rounds are run.
BENCHMARK(Denoise24Megapixels)
    ->ArgNames({"format", "type", "cores"})
    ->ArgsProduct({{kDenoiseYCbCr444Wide, kDenoiseYCbCr444}, {0, 2}, {1, 0}})
    ->Unit(benchmark::kMillisecond)
    ->MeasureProcessCPUTime()
    ->UseRealTime();

void EstimateNoise24Megapixels(benchmark::State& state) {
    const Handle handle = MakeHandle();
    const TestPicture picture = LargePicture(kDenoiseYCbCr444Wide);
    // The handle's configuration is allocated in the first round and overwritten in the later
    // ones.
    for (auto _ : state)
        NRX_NoiseConfigFromImage(handle.get(), &picture.image);
}
BENCHMARK(EstimateNoise24Megapixels)->Unit(benchmark::kMillisecond)->MeasureProcessCPUTime()->UseRealTime();

// What every block goes through, in either form.
struct Block {
    static constexpr int kStride = 96;
    std::vector<uint8_t> search = std::vector<uint8_t>(kStride * 96);
    std::vector<uint16_t> samples = std::vector<uint16_t>(kStride * 96);
    // Aligned to whole vectors, 32 or 16 bytes, as are the weights and sums below. Keep this when
    // adding fields.
    alignas(32) uint32_t distances[kWindowEntries];
    alignas(16) int16_t weights[kWindowEntries];
    alignas(32) int32_t sums[64];
    int32_t total = 64;
    BlockStatistics statistics;
    int next = 0;

    // The fixed seed gives both forms the same picture. Samples lie from 30000 to 33999, and
    // search holds their upper bytes, 117 to 132.
    Block() {
        std::mt19937 random(1);
        for (size_t i = 0; i < samples.size(); ++i) {
            samples[i] = static_cast<uint16_t>(30000 + random() % 4000);
            search[i] = static_cast<uint8_t>(samples[i] >> 8);
        }
        // The plain kernels prepare distances and weights for both forms, so that a kernel timed
        // alone starts from the same input either way.
        plain::WindowDistances(&search[20 * kStride + 20], kStride, 3, distances);
        total = plain::WeighWindow(distances, 3, 20, weights);
    }
    // Another place each time.
    int Offset() {
        // Goes through 16 places, 4 columns apart, in row 20. The first is 20 * 96 + 12 = 1932.
        // Columns run from 8 to 68, which leaves at least 8 to the left and 28 from the offset to
        // the row's end for what kernels read around a block.
        next = (next + 4) % 64;
        return 20 * kStride + 8 + next;
    }
};

// Compiles one statement twice: `form` stands for denoise in the first function and for
// denoise::plain in the second, so calls must be written with form:: to be compared. The variable
// arguments let the statement contain commas. Giving away the block's address and clobbering
// memory in each round make the compiler keep results that nothing reads.
#define COMPARE(name, ...)                                                                                   \
    void name##Vector(benchmark::State& state) {                                                             \
        namespace form = denoise;                                                                            \
        Block block;                                                                                         \
        benchmark::DoNotOptimize(&block);                                                                    \
        for (auto _ : state) {                                                                               \
            __VA_ARGS__;                                                                                     \
            benchmark::ClobberMemory();                                                                      \
        }                                                                                                    \
    }                                                                                                        \
    void name##Plain(benchmark::State& state) {                                                              \
        namespace form = denoise::plain;                                                                     \
        Block block;                                                                                         \
        benchmark::DoNotOptimize(&block);                                                                    \
        for (auto _ : state) {                                                                               \
            __VA_ARGS__;                                                                                     \
            benchmark::ClobberMemory();                                                                      \
        }                                                                                                    \
    }                                                                                                        \
    BENCHMARK(name##Vector);                                                                                 \
    BENCHMARK(name##Plain);

// Offset is called within the timed statement, so its small cost is part of both forms. In
// Weights, the offset modulo 8 is 4 or 0, so that argument changes between 24 and 20.
COMPARE(Distances, form::WindowDistances(&block.search[block.Offset()], Block::kStride, 3, block.distances))
COMPARE(Weights, form::WeighWindow(block.distances, 3, 20 + block.Offset() % 8, block.weights))
COMPARE(Sums, form::AccumulateWindow(block.sums, &block.samples[block.Offset()], Block::kStride,
                                     block.weights, 3, 4))
COMPARE(WriteBack, form::WriteBack(&block.samples[block.Offset()], Block::kStride, block.total, 50, 4,
                                   &block.samples[8 * Block::kStride], Block::kStride, block.sums))
COMPARE(Statistics, block.statistics = form::Statistics(&block.samples[block.Offset()], Block::kStride))
COMPARE(TowardValue, form::BlendTowardValue(&block.search[block.Offset()], Block::kStride, 120, 50, 8))
COMPARE(TowardCoarse, form::BlendTowardCoarse(&block.samples[block.Offset()], Block::kStride,
                                              &block.samples[50 * Block::kStride], Block::kStride, 50, 8))

// All that turns a block that isn't flat into its filtered form.
COMPARE(WholeBlock, {
    const int offset = block.Offset();
    form::WindowDistances(&block.search[offset], Block::kStride, 3, block.distances);
    const int32_t total = form::WeighWindow(block.distances, 3, 20, block.weights);
    form::AccumulateWindow(block.sums, &block.samples[offset], Block::kStride, block.weights, 3, 4);
    form::WriteBack(&block.samples[offset], Block::kStride, total, 50, 4, &block.samples[8 * Block::kStride],
                    Block::kStride, block.sums);
})

} // namespace
