/*
 * Exercises the emulated device through its public calls and the Kernel template: its absence, a
 * launch over partly filled blocks, and the checks on the kinds of memory. The fixture switches
 * the device on for each test and off again afterwards.
 */
#include "platform/gpu/cuda_launch.h"

#include <gtest/gtest.h>

namespace device {
namespace {

constexpr int32_t kRow = 20;

// Adds instead of assigning, so that a place visited twice shows. The parameters differ in size,
// so the pointer needs a gap behind the single byte, and the reference must arrive as a copied
// value.
void AddPlace(int32_t x, int32_t y, uint8_t offset, int32_t* cells, const double& factor) {
    cells[y * kRow + x] += static_cast<int32_t>((x + y) * factor) + offset;
}

class ComputeDevice : public testing::Test {
protected:
    ComputeDevice() { SetDeviceForTests(true); }
    // Fails a test that leaves a block allocated.
    ~ComputeDevice() override {
        EXPECT_EQ(DeviceUseForTests().liveBlocks, 0u);
        SetDeviceForTests(false);
    }
};

TEST_F(ComputeDevice, IsAbsentUnlessAskedFor) {
    SetDeviceForTests(false);
    int32_t count = 1;
    cudaGetDeviceCount(&count);
    EXPECT_EQ(count, 0);
    // Starts with a valid address to show that a failure overwrites it with null.
    void* block = &count;
    EXPECT_EQ(cudaMalloc(&block, 1), cudaErrorNoDevice);
    EXPECT_EQ(block, nullptr);
}

TEST_F(ComputeDevice, RunsARegisteredKernelOnceForEachPlace) {
    std::array<int32_t, kRow * kRow> cells;
    void* block = nullptr;
    ASSERT_EQ(cudaMalloc(&block, sizeof cells), cudaSuccess);
    cudaMemset(block, 0, sizeof cells);
    // One more than the block side of 16 gives 2 by 2 blocks, of which only the first is full.
    const auto launch = [&] { Kernel<AddPlace>::Launch({17, 17}, 1, static_cast<int32_t*>(block), 2.0); };
    {
        const KernelModule module = {{"AddPlace", kHandleOf<AddPlace>}};
        launch();
    }
    // The module is gone, so this launch must change nothing; the sums below would show a second
    // run.
    launch();
    EXPECT_EQ(cudaGetLastError(), cudaErrorInvalidDeviceFunction);
    ASSERT_EQ(cudaMemcpy(cells.data(), block, sizeof cells, cudaMemcpyDeviceToHost), cudaSuccess);
    for (int32_t y = 0; y < kRow; ++y)
        for (int32_t x = 0; x < kRow; ++x)
            ASSERT_EQ(cells[y * kRow + x], x < 17 && y < 17 ? 2 * (x + y) + 1 : 0);
    cudaFree(block);
}

TEST_F(ComputeDevice, KeepsTheTwoKindsOfMemoryApart) {
    void *block = nullptr, *pinned = nullptr;
    cudaMalloc(&block, 16);
    cudaMallocHost(&pinned, 32);
    EXPECT_EQ(cudaMemcpy(block, pinned, 16, cudaMemcpyHostToDevice), cudaSuccess);
    // The host block has 32 bytes, but the device block ends after 16.
    EXPECT_EQ(cudaMemcpy(block, pinned, 17, cudaMemcpyHostToDevice), cudaErrorInvalidValue);
    EXPECT_EQ(cudaMemcpy(block, pinned, 16, cudaMemcpyDeviceToDevice), cudaErrorInvalidValue);
    EXPECT_EQ(cudaFree(pinned), cudaErrorInvalidValue);
    cudaFreeHost(pinned);
    cudaFree(block);
}

} // namespace
} // namespace device
