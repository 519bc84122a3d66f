// The device's blending, run on the processor thread by thread, against the processor's own.
#include "stitch/gpu/laplace_blend.h"

#include "stitch/gpu/blend_device.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <limits>
#include <memory>

namespace {

// Runs each step of a kernel for all threads of a block before the next step, as a device does. Memory that
// nothing was written to holds no number, so that a kernel which reads it shows.
class ProcessorMachine {
public:
    float* Allocate(size_t count) {
        blocks_.push_back(std::vector<float>(count, std::numeric_limits<float>::quiet_NaN()));
        return blocks_.back().data();
    }
    void Upload(float* target, const float* source, size_t count) { std::copy_n(source, count, target); }
    void Download(float* target, const float* source, size_t count) { std::copy_n(source, count, target); }
    bool Good() const { return true; }

    template <class Kernel>
    void Launch(const Kernel& kernel, int width, int height) {
        const int blocksX = (width + Kernel::kCellsX - 1) / Kernel::kCellsX;
        const int blocksY = (height + Kernel::kCellsY - 1) / Kernel::kCellsY;
        for (int block = 0; block < blocksX * blocksY; ++block) {
            std::vector<float> shared(Kernel::kSharedFloats, std::numeric_limits<float>::quiet_NaN());
            auto forThreads = [&](auto step) {
                for (int thread = 0; thread < Kernel::kThreadsX * Kernel::kThreadsY; ++thread)
                    step(KernelPlace{block % blocksX, block / blocksX, thread % Kernel::kThreadsX,
                                     thread / Kernel::kThreadsX});
            };
            forThreads([&](const KernelPlace& place) { kernel.Stage(place, shared.data()); });
            forThreads([&](const KernelPlace& place) { kernel.Compute(place, shared.data()); });
        }
    }

private:
    std::vector<std::vector<float>> blocks_;
};

bool BlendOnProcessor(float* a, const float* b, const float* weights, int width, int height) {
    ProcessorMachine machine;
    return BlendBand(machine, a, b, weights, width, height);
}

TEST(DeviceBlending, AgreesWithTheProcessor) {
    // One cell wide at the coarsest level, odd at every level, and wider and higher than several blocks. The
    // processor rounds to whole steps, which shows most in the narrowest band.
    const struct {
        int width, height;
        double mean;
    } bands[] = {{6, 33, 1.23}, {62, 101, 0.27}, {254, 150, 0.2}, {300, 32, 0.13}};
    for (const auto& [width, height, mean] : bands)
        EXPECT_LT(DistanceFromProcessor(BlendOnProcessor, width, height), mean) << width << " x " << height;
}

TEST(DeviceBlending, OnlyASoundDeviceIsUsed) {
    int selected = 0;
    const auto present = [&] { return ++selected > 0; };
    EXPECT_FALSE(BlendDevice([] { return false; }, BlendOnProcessor).Select());
    for (const int cells : {62 * 101, 1}) { // that it leaves too dark, all of them or one much
        const auto isDark = [=](float* a, const float* b, const float* weights, int width, int height) {
            const bool done = BlendOnProcessor(a, b, weights, width, height);
            std::for_each(a, a + 3 * cells, [=](float& level) { level -= cells > 1 ? 1 : 50; });
            return done;
        };
        EXPECT_FALSE(BlendDevice(present, isDark).Select()) << cells;
    }
    BlendDevice sound(present, BlendOnProcessor);
    EXPECT_TRUE(sound.Select());
    std::vector<float> band(3 * 62 * 32);
    EXPECT_TRUE(sound.Blend(band.data(), band.data(), band.data(), 62, 32));
    EXPECT_TRUE(sound.Select());
    for (const bool reportsSuccess : {false, true}) {
        int asked = 0;
        BlendDevice idle(present, [&](float*, const float*, const float*, int, int) {
            ++asked;
            return reportsSuccess;
        });
        EXPECT_FALSE(idle.Select());
        EXPECT_FALSE(idle.Select());
        EXPECT_EQ(asked, 1);
    }
    int bands = 0;
    BlendDevice failing(present, [&](float* a, const float* b, const float* weights, int width, int height) {
        return bands++ == 0 && BlendOnProcessor(a, b, weights, width, height);
    });
    EXPECT_TRUE(failing.Select());
    EXPECT_TRUE(failing.Select()) << "it is tried once";
    EXPECT_FALSE(failing.Blend(nullptr, nullptr, nullptr, 0, 0));
    selected = 0;
    EXPECT_FALSE(failing.Select());
    EXPECT_EQ(selected, 0);
}

TEST(DeviceBlending, BeyondItsLeftEndABandIsAllOfAAndBeyondItsRightEndItIsMirrored) {
    const float weights[] = {0, 0, 0, 0, 0, 0, 1, 0}, expected[] = {0.3f, 0, 0.05f, 0.45f};
    float reduced[4];
    ProcessorMachine().Launch(ReduceRowsGPU{{{}, weights, 8, 1}, reduced}, 8, 1);
    for (int i = 0; i < 4; ++i)
        EXPECT_FLOAT_EQ(reduced[i], expected[i]) << i;
}

} // namespace
