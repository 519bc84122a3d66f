/*
 * Passes the engine's requests for memory, pictures and progress to one process-wide set of
 * callbacks. SetHost replaces the set; the memory callbacks are also copied into atomics, through
 * which blocks are handled on any thread. While a BlockRecycling lives, AllocateBlock lists the
 * large blocks it makes and FreeBlock keeps them as spares instead of giving them back. The list
 * and its switch are shared under recyclingLock.
 */
#include "stitch/session/host_callbacks.h"

#include "platform/locks.h"
#include "platform/numbers.h"
#include "platform/system/memory.h"

#include <algorithm>
#include <atomic>
#include <utility>
#include <vector>

namespace {

// A host that doesn't bring all of the memory's callbacks gets the platform's.
StitchCallbacks WithMemory(StitchCallbacks callbacks) {
    // All four or none: a block from one allocator can't be locked or freed by another's
    // callbacks.
    if (!callbacks.allocate || !callbacks.lock || !callbacks.unlock || !callbacks.free) {
        callbacks.allocate = [](uint32_t bytes) { return GlobalAlloc(GMEM_MOVEABLE, bytes); };
        callbacks.lock = GlobalLock;
        callbacks.unlock = GlobalUnlock;
        callbacks.free = [](void* block) { GlobalFree(block); };
    }
    return callbacks;
}

// Holds the platform's memory callbacks from the start, so blocks can be had before the first
// SetHost.
StitchCallbacks host = WithMemory({});
void* earlierUserData = nullptr;

// Apart from the rest: a stitch may still be writing pictures when the next one brings its callbacks.
struct {
    // These copy from host, so they must stay declared below it.
    std::atomic<decltype(host.allocate)> allocate = host.allocate;
    std::atomic<decltype(host.lock)> lock = host.lock;
    std::atomic<decltype(host.unlock)> unlock = host.unlock;
    std::atomic<decltype(host.free)> free = host.free;
} memory;

// Recycled blocks come in multiples of this, so that the tiles of a stitch fit into each other's.
constexpr uint64_t kRecycledStep = 4 << 20;

// The bytes are the rounded size that was obtained, not the size asked for.
struct LargeBlock {
    void* block;
    uint64_t bytes;
    bool isSpare;
};

Mutex recyclingLock;
bool isRecycling GUARDED_BY(recyclingLock) = false;
std::vector<LargeBlock> largeBlocks GUARDED_BY(recyclingLock); // those made meanwhile, small ones first

void* AllocateFromHost(uint64_t bytes) {
    // The callback takes 32 bits; a larger count would be cut down to a small one and seem to
    // succeed.
    return bytes <= UINT32_MAX ? memory.allocate.load()(static_cast<uint32_t>(bytes)) : nullptr;
}

// Gives spares back to the host until they make so many bytes.
void FreeSpares(uint64_t bytes) REQUIRES(recyclingLock) {
    // The list is sorted, so the smallest spares go first. With spares of 20 and 32 MB and 8 MB to
    // free, the 20 goes, the count stops at 0 and the 32 stays.
    std::erase_if(largeBlocks, [&](const LargeBlock& large) {
        if (!large.isSpare || bytes == 0)
            return false;
        bytes -= std::min(bytes, large.bytes);
        memory.free.load()(large.block);
        return true;
    });
}

void* AllocateRecycled(uint64_t bytes) REQUIRES(recyclingLock) {
    const auto spare = std::ranges::find_if(largeBlocks, [&](const LargeBlock& large) {
        // A spare serves when it is large enough but less than twice the request: 40 MB serves 30,
        // but not 20. Halving the one side can't overflow as doubling the other could.
        return large.isSpare && large.bytes >= bytes && large.bytes / 2 < bytes;
    });
    if (spare != largeBlocks.end()) {
        spare->isSpare = false;
        return spare->block;
    }
    // Of the spares that don't fit, as much goes as comes: memory doesn't fill with odd sizes.
    FreeSpares(bytes);
    // Room is made before the block exists: if the vector had to grow afterwards and failed, the
    // block would be lost.
    largeBlocks.reserve(largeBlocks.size() + 1);
    const uint64_t rounded = DivideUp(bytes, kRecycledStep) * kRecycledStep;
    void* block = AllocateFromHost(rounded);
    // The rounded size may pass the 32-bit limit or what the host has left, where the exact one
    // still fits. Such a block isn't listed, so FreeBlock gives it straight back.
    if (!block)
        return AllocateFromHost(bytes);
    largeBlocks.insert(std::ranges::upper_bound(largeBlocks, rounded, {}, &LargeBlock::bytes),
                       {block, rounded, false});
    return block;
}

} // namespace

void SetHost(const StitchCallbacks& callbacks) {
    // The exchange hands out the old set, whose user data is kept for RestoreEarlierUserData.
    earlierUserData = std::exchange(host, WithMemory(callbacks)).userData;
    memory.allocate = host.allocate;
    memory.lock = host.lock;
    memory.unlock = host.unlock;
    memory.free = host.free;
}

void RestoreEarlierUserData() {
    if (earlierUserData)
        host.userData = std::exchange(earlierUserData, nullptr);
}

void ForgetEarlierUserData() {
    earlierUserData = nullptr;
}

bool TellHost(int percent) {
    // Stays 0 without a progress callback, so such a host never cancels.
    int32_t cancel = 0;
    if (host.progress)
        host.progress(percent, &cancel, host.userData);
    return cancel == 0;
}

void ReportProgress(int percent) {
    if (!TellHost(percent))
        throw CodedError(kStitchCancelled);
}

int LoadHostPicture(const char16_t* path, BlockOwner& picture) {
    if (!host.loadImage)
        return kStitchNoPicture;
    void* block = nullptr;
    const int32_t error = host.loadImage(path, &block, host.userData);
    // Only an answer of 0 makes the block ours; with an error the owner is left empty.
    picture = BlockOwner(error == 0 ? block : nullptr, {ReleaseHostPicture});
    return error;
}

void ReleaseHostPicture(void* block) {
    // The host gets the address of this function's own copy, so the caller's pointer doesn't
    // change.
    if (host.releaseImage)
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
    void* bytes = memory.lock.load()(block);
    if (!bytes)
        throw std::bad_alloc();
    return bytes;
}

void UnlockBlock(void* block) {
    memory.unlock.load()(block);
}

void FreeBlock(void* block) {
    Guard guard(recyclingLock);
    // Searched whether or not recycling is on; a block that isn't listed goes to the host below.
    if (const auto large = std::ranges::find(largeBlocks, block, &LargeBlock::block);
        large != largeBlocks.end()) {
        large->isSpare = true;
        return;
    }
    // Other threads needn't wait for the lock while the host frees.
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
    // More than all spares together, so all of them go. This must come before the clearing, which
    // would lose them.
    FreeSpares(UINT64_MAX);
    // Blocks still in use are forgotten here, and go straight to the host when they are freed.
    largeBlocks.clear();
}
