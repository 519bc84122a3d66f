/*
 * Imitates a CUDA runtime on the host: device memory comes from malloc, and kernels are plain
 * functions run on the processor's cores. One shared Runtime, guarded by its mutex, knows the live
 * blocks and the registered modules, and the memory calls check their pointers against it. A
 * launch gathers its grid and arguments in a thread's own pendingCall until cudaLaunch takes it
 * away and runs it. Failures are returned and also remembered for the thread.
 */
#include "platform/gpu/cuda.h"

#include "platform/locks.h"
#include "platform/parallel.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <list>
#include <map>
#include <optional>
#include <utility>

namespace device {

// What one registration holds. Names are kept as pointers, so their text must outlive the module.
struct FatBinary {
    struct Kernel {
        const char* name;
        bool launched;
    };
    std::map<KernelFunction, Kernel> kernels;
};

namespace {

constexpr size_t kArgumentBytes = 512;
constexpr int32_t kMostThreadsInBlock = 512, kLongestGridSide = 65535;
constexpr int kStaleByte = 0xCD; // fills new blocks, so that nobody comes to rely on zeros

struct Block {
    size_t bytes;
    bool onDevice;
};

// Blocks are sorted by their address, which LiesOnDevice relies on. Modules stand in a list
// because their addresses serve as handles and must not move when others come or go.
struct Runtime {
    Mutex mutex;
    bool present GUARDED_BY(mutex) = false;
    std::map<uintptr_t, Block> blocks GUARDED_BY(mutex);
    std::list<FatBinary> modules GUARDED_BY(mutex);
    int64_t skippedAllocations GUARDED_BY(mutex) = 0;
    int64_t failingAllocations GUARDED_BY(mutex) = 0, failedAllocations GUARDED_BY(mutex) = 0;
};

// Never destroyed: libraries free blocks and modules while the process ends.
Runtime& TheRuntime() {
    static Runtime& runtime = *new Runtime;
    return runtime;
}

// Kernels may read the arguments in place as typed values, so the buffer has the strictest
// ordinary alignment.
struct Call {
    dim3 grid, block;
    alignas(std::max_align_t) std::byte arguments[kArgumentBytes];
};

thread_local std::optional<Call> pendingCall;
thread_local cudaError_t lastError = cudaSuccess;

// Success does not clear the remembered error; only cudaGetLastError does.
cudaError_t Failed(cudaError_t error) {
    return lastError = error;
}

bool HasDevice() {
    const Guard lock(TheRuntime().mutex);
    return TheRuntime().present;
}

// The result is null from the start, so that each failing path leaves it null.
cudaError_t Allocate(void** block, size_t bytes, bool onDevice) {
    Runtime& runtime = TheRuntime();
    const Guard lock(runtime.mutex);
    *block = nullptr;
    if (!runtime.present)
        return Failed(cudaErrorNoDevice);
    // The counter is compared before it drops. With 2 skipped and 1 failing, it reads 2, 1 and 0:
    // the third allocation fails, and the fourth passes because the failure is used up.
    if (runtime.skippedAllocations-- <= 0 && runtime.failedAllocations < runtime.failingAllocations) {
        ++runtime.failedAllocations;
        return Failed(cudaErrorMemoryAllocation);
    }
    // malloc may answer a request for 0 bytes with null, which would look like a lack of memory.
    void* memory = std::malloc(std::max<size_t>(bytes, 1));
    if (!memory)
        return Failed(cudaErrorMemoryAllocation);
    try {
        // Recording the block can itself run out of memory. The block is then given back, and the
        // caller sees an error code instead of an exception.
        runtime.blocks[reinterpret_cast<uintptr_t>(memory)] = {bytes, onDevice};
    } catch (const std::bad_alloc&) {
        std::free(memory);
        return Failed(cudaErrorMemoryAllocation);
    }
    *block = std::memset(memory, kStaleByte, bytes);
    return cudaSuccess;
}

cudaError_t Free(void* block, bool onDevice) {
    if (!block)
        return cudaSuccess;
    Runtime& runtime = TheRuntime();
    const Guard lock(runtime.mutex);
    const auto found = runtime.blocks.find(reinterpret_cast<uintptr_t>(block));
    // Refuses a pointer into the middle of a block, as well as a block of the other kind, which
    // stays allocated.
    if (found == runtime.blocks.end() || found->second.onDevice != onDevice)
        return Failed(cudaErrorInvalidValue);
    runtime.blocks.erase(found);
    std::free(block);
    return cudaSuccess;
}

bool LiesOnDevice(const void* start, size_t bytes) {
    Runtime& runtime = TheRuntime();
    const Guard lock(runtime.mutex);
    const auto address = reinterpret_cast<uintptr_t>(start);
    // The first block beyond the address; only the one before it can contain the range.
    const auto next = runtime.blocks.upper_bound(address);
    if (next == runtime.blocks.begin())
        return false;
    const auto& [first, block] = *std::prev(next);
    // Comparing the sizes first keeps the subtraction from wrapping. In a block of 16 bytes, a
    // range of 10 may begin at offset 6 at the latest.
    return block.onDevice && bytes <= block.bytes && address - first <= block.bytes - bytes;
}

// False if no module has the kernel.
bool MarkLaunched(KernelFunction kernel) {
    const Guard lock(TheRuntime().mutex);
    for (FatBinary& module : TheRuntime().modules)
        if (const auto found = module.kernels.find(kernel); found != module.kernels.end())
            return found->second.launched = true;
    return false;
}

} // namespace

cudaError_t cudaGetDeviceCount(int32_t* count) {
    *count = HasDevice() ? 1 : 0;
    return cudaSuccess;
}

cudaError_t cudaGetDevice(int32_t* index) {
    *index = 0;
    return cudaSuccess;
}

cudaError_t cudaGetDeviceProperties(cudaDeviceProp* properties, int32_t index) {
    if (index != 0)
        return Failed(cudaErrorInvalidValue);
    *properties =
        HasDevice() ? cudaDeviceProp{1, 0} : cudaDeviceProp{kEmulationCapability, kEmulationCapability};
    return cudaSuccess;
}

cudaError_t cudaGetLastError() {
    return std::exchange(lastError, cudaSuccess);
}

cudaError_t cudaMalloc(void** block, size_t bytes) {
    return Allocate(block, bytes, true);
}

cudaError_t cudaFree(void* block) {
    return Free(block, true);
}

cudaError_t cudaMallocHost(void** block, size_t bytes) {
    return Allocate(block, bytes, false);
}

cudaError_t cudaFreeHost(void* block) {
    return Free(block, false);
}

cudaError_t cudaMemcpy(void* to, const void* from, size_t bytes, cudaMemcpyKind kind) {
    if (bytes == 0)
        return cudaSuccess;
    // The target must lie on the device unless the copy goes to the host, and the source unless it
    // comes from there.
    if (!to || !from || LiesOnDevice(to, bytes) != (kind != cudaMemcpyDeviceToHost) ||
        LiesOnDevice(from, bytes) != (kind != cudaMemcpyHostToDevice))
        return Failed(cudaErrorInvalidValue);
    // A copy within one device block may overlap itself.
    std::memmove(to, from, bytes);
    return cudaSuccess;
}

cudaError_t cudaMemset(void* to, int32_t value, size_t bytes) {
    if (!LiesOnDevice(to, bytes))
        return Failed(cudaErrorInvalidValue);
    std::memset(to, value, bytes);
    return cudaSuccess;
}

FatBinary* cudaRegisterFatBinary() {
    const Guard lock(TheRuntime().mutex);
    return &TheRuntime().modules.emplace_back();
}

void cudaRegisterFunction(FatBinary* module, KernelFunction kernel, const char* name) {
    const Guard lock(TheRuntime().mutex);
    module->kernels[kernel] = {name, false};
}

void cudaUnregisterFatBinary(FatBinary* module) {
    const Guard lock(TheRuntime().mutex);
    TheRuntime().modules.remove_if([&](const FatBinary& other) { return &other == module; });
}

cudaError_t cudaConfigureCall(dim3 grid, dim3 block) {
    // An earlier call that was never launched is dropped, even if this one fails.
    pendingCall.reset();
    if (!HasDevice())
        return Failed(cudaErrorNoDevice);
    // The product is taken in 64 bits, since two large sides could overflow 32.
    if (std::min({grid.x, grid.y, block.x, block.y}) < 1 || std::max(grid.x, grid.y) > kLongestGridSide ||
        int64_t{block.x} * block.y > kMostThreadsInBlock)
        return Failed(cudaErrorInvalidConfiguration);
    pendingCall = Call{grid, block, {}};
    return cudaSuccess;
}

cudaError_t cudaSetupArgument(const void* argument, size_t bytes, size_t offset) {
    if (!pendingCall || bytes > kArgumentBytes || offset > kArgumentBytes - bytes) {
        // One bad argument discards the whole call, so that a later cudaLaunch fails instead of
        // running with a gap.
        pendingCall.reset();
        return Failed(cudaErrorInvalidValue);
    }
    std::memcpy(pendingCall->arguments + offset, argument, bytes);
    return cudaSuccess;
}

cudaError_t cudaLaunch(KernelFunction kernel) {
    // Takes the call out before any check, so a failed launch uses it up too.
    const std::optional<Call> call = std::exchange(pendingCall, std::nullopt);
    if (!call)
        return Failed(cudaErrorInvalidConfiguration);
    if (!MarkLaunched(kernel))
        return Failed(cudaErrorInvalidDeviceFunction);
    // The mutex is free again by now, so kernels do not hold up other calls. Rows of blocks are
    // spread over the cores, and the blocks of a row follow one another.
    ParallelFor(call->grid.y, [&](int y) {
        for (int32_t x = 0; x < call->grid.x; ++x)
            kernel(call->arguments, {x, y}, call->block);
    });
    return cudaSuccess;
}

void SetDeviceForTests(bool present) {
    // Takes the mutex itself and so must come before the guard.
    FailAllocationsForTests(0, 0);
    const Guard lock(TheRuntime().mutex);
    TheRuntime().present = present;
    for (FatBinary& module : TheRuntime().modules)
        for (auto& [function, kernel] : module.kernels)
            kernel.launched = false;
}

void FailAllocationsForTests(int64_t skipped, int64_t count) {
    Runtime& runtime = TheRuntime();
    const Guard lock(runtime.mutex);
    runtime.skippedAllocations = skipped;
    runtime.failingAllocations = count;
    runtime.failedAllocations = 0;
}

DeviceUse DeviceUseForTests() {
    Runtime& runtime = TheRuntime();
    const Guard lock(runtime.mutex);
    DeviceUse use{runtime.blocks.size(), runtime.failedAllocations, {}};
    for (const FatBinary& module : runtime.modules)
        for (const auto& [function, kernel] : module.kernels)
            if (!kernel.launched)
                use.unusedKernels.emplace_back(kernel.name);
    return use;
}

} // namespace device
