// Launches an ordinary function as a kernel of the device in cuda.h: kernel(x, y, arguments...) is called
// once for each place of an area. The arguments travel as bytes.
#pragma once

#include "platform/gpu/cuda.h"

#include <algorithm>
#include <array>
#include <initializer_list>
#include <new>
#include <type_traits>
#include <utility>

namespace device {

constexpr dim3 kBlockSize = {16, 16};

constexpr int32_t CeilDiv(int32_t count, int32_t part) {
    return count / part + (count % part != 0);
}

template <auto kKernel>
class Kernel;

template <typename... Parameters, void (*kKernel)(int32_t, int32_t, Parameters...)>
class Kernel<kKernel> {
    static_assert((std::is_trivially_copyable_v<std::decay_t<Parameters>> && ...));

public:
    // A launch that cannot be configured is skipped.
    static void Launch(dim3 area, const std::decay_t<Parameters>&... arguments) {
        if (area.x < 1 || area.y < 1 ||
            cudaConfigureCall({CeilDiv(area.x, kBlockSize.x), CeilDiv(area.y, kBlockSize.y)}, kBlockSize) !=
                cudaSuccess)
            return;
        cudaSetupArgument(&area, sizeof area, 0);
        size_t index = 0;
        (cudaSetupArgument(&arguments, sizeof arguments, kOffsets[index++]), ...);
        cudaLaunch(RunBlock);
    }

    static void RunBlock(const std::byte* arguments, dim3 blockIndex, dim3 blockSize) {
        RunThreads(arguments, blockIndex, blockSize, std::index_sequence_for<Parameters...>());
    }

private:
    // Behind the area, each at its natural alignment.
    static constexpr auto kOffsets = [] {
        std::array<size_t, sizeof...(Parameters)> offsets{};
        size_t index = 0, end = sizeof(dim3);
        for (const auto& [size, alignment] : {std::pair{sizeof(Parameters), alignof(Parameters)}...}) {
            offsets[index] = (end + alignment - 1) / alignment * alignment;
            end = offsets[index++] + size;
        }
        return offsets;
    }();

    template <typename Value>
    static const Value& At(const std::byte* place) {
        return *std::launder(reinterpret_cast<const Value*>(place));
    }

    template <size_t... kIndex>
    static void RunThreads(const std::byte* arguments, dim3 index, dim3 size,
                           std::index_sequence<kIndex...>) {
        const dim3 area = At<dim3>(arguments);
        for (int32_t y = index.y * size.y; y < std::min(area.y, (index.y + 1) * size.y); ++y)
            for (int32_t x = index.x * size.x; x < std::min(area.x, (index.x + 1) * size.x); ++x)
                kKernel(x, y, At<std::decay_t<Parameters>>(arguments + kOffsets[kIndex])...);
    }
};

template <auto kKernel>
constexpr KernelFunction kHandleOf = Kernel<kKernel>::RunBlock;

// Keeps kernels registered while it lives. As a static object, that is while its library is loaded.
class KernelModule {
public:
    KernelModule(std::initializer_list<std::pair<const char*, KernelFunction>> kernels) {
        for (const auto& [name, kernel] : kernels)
            cudaRegisterFunction(binary_, kernel, name);
    }
    KernelModule(const KernelModule&) = delete;
    ~KernelModule() { cudaUnregisterFatBinary(binary_); }

private:
    FatBinary* binary_ = cudaRegisterFatBinary();
};

} // namespace device
