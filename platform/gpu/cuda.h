// A compute device in the manner of CUDA, made of host memory and the processor's cores. A kernel is a C++
// function that is called for every block of its grid.
//
// It is never faster than the processor's own code, and so it reports no device unless a test asks for one.
// The calls stand in a namespace, because the stitcher may be linked with a real runtime of the same names.
#pragma once

#include "platform/export.h"

#include <cstddef>
#include <cstdint>
#include <string>
#include <vector>

namespace device {

enum cudaError_t {
    cudaSuccess,
    cudaErrorInvalidValue,
    cudaErrorMemoryAllocation,
    cudaErrorNoDevice,
    cudaErrorInvalidConfiguration,
    cudaErrorInvalidDeviceFunction
};

enum cudaMemcpyKind { cudaMemcpyHostToDevice = 1, cudaMemcpyDeviceToHost = 2, cudaMemcpyDeviceToDevice = 3 };

struct dim3 {
    int32_t x = 1, y = 1;
};

// What device 0 reports as both numbers when there is none.
constexpr int32_t kEmulationCapability = 9999;

struct cudaDeviceProp {
    int32_t major, minor;
};

EXPORTED cudaError_t cudaGetDeviceCount(int32_t* count);
EXPORTED cudaError_t cudaGetDevice(int32_t* index);
EXPORTED cudaError_t cudaGetDeviceProperties(cudaDeviceProp* properties, int32_t index);
// This thread's last failure, which is then forgotten.
EXPORTED cudaError_t cudaGetLastError();

// Blocks are 16-byte aligned and not cleared. A failure gives null; freeing null is harmless.
EXPORTED cudaError_t cudaMalloc(void** block, size_t bytes);
EXPORTED cudaError_t cudaFree(void* block);
// Page-locked host memory, usable as any other.
EXPORTED cudaError_t cudaMallocHost(void** block, size_t bytes);
EXPORTED cudaError_t cudaFreeHost(void* block);

// Both are synchronous. They refuse a device range that lies in no one block, and a host range that does.
EXPORTED cudaError_t cudaMemcpy(void* to, const void* from, size_t bytes, cudaMemcpyKind kind);
EXPORTED cudaError_t cudaMemset(void* to, int32_t value, size_t bytes);

// Runs all threads of one block. Its address is the kernel's handle.
using KernelFunction = void (*)(const std::byte* arguments, dim3 blockIndex, dim3 blockSize);

// Only registered kernels can be launched, and only while their module is.
struct FatBinary;
EXPORTED FatBinary* cudaRegisterFatBinary();
EXPORTED void cudaRegisterFunction(FatBinary* module, KernelFunction kernel, const char* name);
EXPORTED void cudaUnregisterFatBinary(FatBinary* module);

// A launch is these three in turn, on one thread. It has ended when cudaLaunch returns; its blocks run in any
// order, on all cores.
EXPORTED cudaError_t cudaConfigureCall(dim3 grid, dim3 block);
EXPORTED cudaError_t cudaSetupArgument(const void* argument, size_t bytes, size_t offset);
EXPORTED cudaError_t cudaLaunch(KernelFunction kernel);

// ---- For tests

// With a device, which has capability 1.0. Launches and allocations are counted anew.
EXPORTED void SetDeviceForTests(bool present);
// After `skipped` more allocations of either kind, the next `count` fail.
EXPORTED void FailAllocationsForTests(int64_t skipped, int64_t count);

struct DeviceUse {
    size_t liveBlocks = 0;
    int64_t failedAllocations = 0;
    std::vector<std::string> unusedKernels; // registered and never launched
};
EXPORTED DeviceUse DeviceUseForTests();

} // namespace device
