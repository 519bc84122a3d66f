#include "stitch/session/host_callbacks.h"

#include "platform/locks.h"
#include "platform/system/memory.h"

#include <algorithm>
#include <atomic>
#include <utility>
#include <vector>

namespace {

void* AllocateGlobal(uint32_t bytes) {
    return GlobalAlloc(GMEM_MOVEABLE, bytes);
}
void* LockGlobal(void* block) {
    return GlobalLock(block);
}
int32_t UnlockGlobal(void* block) {
    return GlobalUnlock(block);
}
void FreeGlobal(void* block) {
    GlobalFree(block);
}

StitchCallbacks host{};
void* earlierUserData = nullptr;

// Apart from the rest: a stitch may still be writing pictures when the next one brings its callbacks.
struct {
    std::atomic<decltype(StitchCallbacks::allocate)> allocate = AllocateGlobal;
    std::atomic<decltype(StitchCallbacks::lock)> lock = LockGlobal;
    std::atomic<decltype(StitchCallbacks::unlock)> unlock = UnlockGlobal;
    std::atomic<decltype(StitchCallbacks::free)> free = FreeGlobal;
} memory;

// Recycled blocks come in multiples of this, so that the tiles of a stitch fit into each other's.
constexpr uint64_t kRecycledStep = 16 << 20;

struct LargeBlock {
    void* block;
    uint64_t bytes;
    bool isSpare;
};

Mutex recyclingLock;
bool isRecycling GUARDED_BY(recyclingLock) = false;
std::vector<LargeBlock> largeBlocks GUARDED_BY(recyclingLock); // those that were made while it is

void* AllocateFromHost(uint64_t bytes) {
    return bytes <= UINT32_MAX ? memory.allocate.load()(static_cast<uint32_t>(bytes)) : nullptr;
}

void FreeSpares() REQUIRES(recyclingLock) {
    std::erase_if(largeBlocks, [](const LargeBlock& large) {
        if (large.isSpare)
            memory.free.load()(large.block);
        return large.isSpare;
    });
}

void* AllocateRecycled(uint64_t bytes) REQUIRES(recyclingLock) {
    LargeBlock* best = nullptr;
    for (LargeBlock& large : largeBlocks)
        if (large.isSpare && large.bytes >= bytes && large.bytes / 2 < bytes &&
            (!best || large.bytes < best->bytes))
            best = &large;
    if (best) {
        best->isSpare = false;
        return best->block;
    }
    // Of the spares that don't fit, as much goes as comes: memory doesn't fill with odd sizes.
    for (uint64_t freed = 0; freed < bytes;) {
        const auto spare = std::ranges::find_if(largeBlocks, &LargeBlock::isSpare);
        if (spare == largeBlocks.end())
            break;
        freed += spare->bytes;
        memory.free.load()(spare->block);
        largeBlocks.erase(spare);
    }
    largeBlocks.reserve(largeBlocks.size() + 1);
    const uint64_t rounded = (bytes + kRecycledStep - 1) / kRecycledStep * kRecycledStep;
    void* block = AllocateFromHost(rounded);
    if (!block) {
        FreeSpares();
        return AllocateFromHost(bytes);
    }
    largeBlocks.push_back({block, rounded, false});
    return block;
}

} // namespace

void SetHost(const StitchCallbacks& callbacks) {
    earlierUserData = std::exchange(host, callbacks).userData;
    const bool hasMemory = host.allocate && host.lock && host.unlock && host.free;
    memory.allocate = hasMemory ? host.allocate : AllocateGlobal;
    memory.lock = hasMemory ? host.lock : LockGlobal;
    memory.unlock = hasMemory ? host.unlock : UnlockGlobal;
    memory.free = hasMemory ? host.free : FreeGlobal;
}

void RestoreEarlierUserData() {
    if (earlierUserData)
        host.userData = std::exchange(earlierUserData, nullptr);
}

void ForgetEarlierUserData() {
    earlierUserData = nullptr;
}

bool TellHost(int percent) {
    int32_t cancel = 0;
    if (host.progress)
        host.progress(percent, &cancel, host.userData);
    return cancel == 0;
}

void ReportProgress(int percent) {
    if (!TellHost(percent))
        throw CodedError(kStitchCancelled);
}

int LoadHostPicture(const char16_t* path, HostPicture& picture) {
    if (!host.loadImage)
        return kStitchNoPicture;
    void* block = nullptr;
    const int32_t error = host.loadImage(path, &block, host.userData);
    picture.reset(error == 0 ? block : nullptr);
    return error;
}

void ReleaseHostPicture(void* block) {
    if (block && host.releaseImage)
        host.releaseImage(&block, host.userData);
}

bool HostKeepsResult() {
    return host.fetchResult != nullptr;
}

void FetchHostResult(void* block) {
    if (!host.fetchResult || host.fetchResult(block, host.userData) != 0)
        throw CodedError(kStitchNoPicture);
}

void* AllocateBlock(uint64_t bytes) {
    const Guard guard(recyclingLock);
    void* block = isRecycling && bytes >= kRecycledStep ? AllocateRecycled(bytes) : AllocateFromHost(bytes);
    if (!block)
        throw std::bad_alloc();
    return block;
}

void* LockBlock(void* block) {
    return block ? memory.lock.load()(block) : nullptr;
}

void UnlockBlock(void* block) {
    if (block)
        memory.unlock.load()(block);
}

void FreeBlock(void* block) {
    if (!block)
        return;
    Guard guard(recyclingLock);
    if (const auto large = std::ranges::find(largeBlocks, block, &LargeBlock::block);
        large != largeBlocks.end()) {
        large->isSpare = true;
        return;
    }
    guard.unlock();
    memory.free.load()(block);
}

BlockRecycling::BlockRecycling() {
    const Guard guard(recyclingLock);
    isRecycling = true;
}

BlockRecycling::~BlockRecycling() {
    const Guard guard(recyclingLock);
    isRecycling = false;
    FreeSpares();
    largeBlocks.clear();
}
