// The device's blending, run on the processor thread by thread, against the processor's own.
#include "stitch/gpu/laplace_blend.h"

#include "stitch/blend/pyramid_blend.h"

#include <gtest/gtest.h>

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

TEST(DeviceBlending, AgreesWithTheProcessor) {
    // One cell wide at the coarsest level, odd at every level, and wider and higher than several blocks. The
    // processor rounds to whole steps, which shows most in the narrowest band.
    const struct {
        int width, height;
        double mean;
    } bands[] = {{6, 33, 1.23}, {62, 101, 0.27}, {254, 150, 0.2}, {300, 32, 0.13}};
    for (const auto& [width, height, mean] : bands) {
        const size_t cells = size_t(width) * height;
        std::vector<float> a(3 * cells), b(3 * cells), weights(cells);
        Plane<int32_t> shares(width, height);
        std::array<Plane<int16_t>, 3> first, second;
        for (int c = 0; c < 3; ++c)
            first[c] = second[c] = Plane<int16_t>(width, height);
        for (int y = 0; y < height; ++y) {
            for (int x = 0; x < width; ++x) {
                const size_t cell = size_t(y) * width + x;
                // A ramp of its own width and place in each row.
                const float ramp = 0.5f - float(x - width / 2) / float(2 + y * 7 % (width - 2));
                weights[cell] = std::clamp(ramp, 0.0f, 1.0f);
                shares.Row(y)[x] = int32_t(weights[cell] * kFullWeight);
                for (int c = 0; c < 3; ++c) {
                    const float wave = std::sin(float(x) * 0.11f * float(c + 1)) * std::cos(float(y) * 0.07f);
                    a[3 * cell + c] = std::floor(120 + 100 * wave);
                    b[3 * cell + c] = std::floor(135 + 90 * wave + float((x * 31 + y * 17) % 9));
                    first[c].Row(y)[x] = int16_t(a[3 * cell + c]);
                    second[c].Row(y)[x] = int16_t(b[3 * cell + c]);
                }
            }
        }
        ProcessorMachine machine;
        ASSERT_TRUE(BlendBand(machine, a.data(), b.data(), weights.data(), width, height));
        const WeightPyramid pyramid = MakeWeightPyramid(shares);
        double sum = 0;
        for (int c = 0; c < 3; ++c) {
            const Plane<uint8_t> expected = BlendPyramids(first[c], second[c], pyramid);
            for (size_t cell = 0; cell < cells; ++cell) {
                const float blended = std::clamp(a[3 * cell + c], 0.0f, 255.0f);
                const float difference = std::abs(blended - float(expected.cells[cell]));
                ASSERT_LT(difference, 4) << width << " x " << height << " at " << cell;
                sum += difference;
            }
        }
        EXPECT_LT(sum / double(3 * cells), mean) << width << " x " << height;
    }
}

TEST(DeviceBlending, BeyondItsLeftEndABandIsAllOfAAndBeyondItsRightEndItIsMirrored) {
    const float weights[] = {0, 0, 0, 0, 0, 0, 1, 0}, expected[] = {0.3f, 0, 0.05f, 0.45f};
    float reduced[4];
    ProcessorMachine().Launch(ReduceRowsGPU{{{}, weights, 8, 1}, reduced}, 8, 1);
    for (int i = 0; i < 4; ++i)
        EXPECT_FLOAT_EQ(reduced[i], expected[i]) << i;
}

} // namespace
