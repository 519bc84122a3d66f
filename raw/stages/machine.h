// Private to raw/. Where a stage's kernels run and its temporaries lie, for stages that are written once for
// the processor and the device.
#pragma once

#include "platform/gpu/cuda_launch.h"
#include "raw/core/context/buffer.h"
#include "raw/stages/pixels.h"

namespace raw {

// Replaces the block by one of device memory, which is not cleared. A failure keeps the old block.
template <typename T>
[[nodiscard]] bool AllocateOnDevice(Buffer<T>& buffer, size_t count) {
    void* block = nullptr;
    device::cudaMalloc(&block, count * sizeof(T));
    if (block)
        buffer.Adopt(static_cast<T*>(block), count, [](void* old) { device::cudaFree(old); });
    return block != nullptr;
}

// The same with page-locked host memory.
template <typename T>
[[nodiscard]] bool AllocatePinned(Buffer<T>& buffer, size_t count) {
    void* block = nullptr;
    device::cudaMallocHost(&block, count * sizeof(T));
    if (block)
        buffer.Adopt(static_cast<T*>(block), count, [](void* old) { device::cudaFreeHost(old); });
    return block != nullptr;
}

// What makes a Buffer throws std::bad_alloc.
struct Machine {
    bool isDevice = false;

    // Calls kKernel(x, y, arguments...) for every place. On the device a module must have registered it.
    template <auto kKernel, typename... Arguments>
    void Run(Size size, const Arguments&... arguments) const {
        if (isDevice)
            device::Kernel<kKernel>::Launch({size.width, size.height}, arguments...);
        else
            RunKernel(size, [&](int32_t x, int32_t y) { kKernel(x, y, arguments...); });
    }

    template <typename T>
    Buffer<T> Allocate(size_t count) const {
        Buffer<T> buffer;
        if (!(isDevice ? AllocateOnDevice(buffer, count) : buffer.Allocate(count)))
            throw std::bad_alloc();
        return buffer;
    }

    // A table of the host's, for kernels to read.
    template <typename Table>
    auto TableFrom(const Table& table) const {
        auto copy = Allocate<std::remove_cvref_t<decltype(table[0])>>(table.size());
        Upload(copy.data(), table.data(), table.size());
        return copy;
    }

    // The rows of the image must be packed.
    Buffer<uint16_t> CopyOf(Pixels image) const {
        Buffer<uint16_t> copy = Allocate<uint16_t>(image.Count() * image.step);
        Copy(copy.data(), image.data, copy.size());
        return copy;
    }

    template <typename T>
    void Upload(T* to, const T* fromHost, size_t count) const {
        Transfer(to, fromHost, count, device::cudaMemcpyHostToDevice);
    }
    template <typename T>
    void Download(T* toHost, const T* from, size_t count) const {
        Transfer(toHost, from, count, device::cudaMemcpyDeviceToHost);
    }
    template <typename T>
    void Copy(T* to, const T* from, size_t count) const {
        Transfer(to, from, count, device::cudaMemcpyDeviceToDevice);
    }

private:
    template <typename T>
    void Transfer(T* to, const T* from, size_t count, device::cudaMemcpyKind kind) const {
        if (isDevice)
            device::cudaMemcpy(to, from, count * sizeof(T), kind);
        else
            CopyOnAllCores(from, count, to);
    }
};

constexpr Machine kProcessor{false}, kDevice{true};

} // namespace raw
