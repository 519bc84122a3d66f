#include "stitch/session/host_callbacks.h"

#include "platform/system/memory.h"

#include <utility>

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

StitchCallbacks host{nullptr,        nullptr,    nullptr,      nullptr,   nullptr,
                     AllocateGlobal, LockGlobal, UnlockGlobal, FreeGlobal};
void* earlierUserData = nullptr;

} // namespace

void SetHost(const StitchCallbacks& callbacks) {
    earlierUserData = std::exchange(host, callbacks).userData;
    if (!host.allocate || !host.lock || !host.unlock || !host.free) {
        host.allocate = AllocateGlobal;
        host.lock = LockGlobal;
        host.unlock = UnlockGlobal;
        host.free = FreeGlobal;
    }
}

void RestoreEarlierUserData() {
    if (earlierUserData)
        host.userData = std::exchange(earlierUserData, nullptr);
}

void ForgetEarlierUserData() {
    earlierUserData = nullptr;
}

bool ReportProgress(int percent) {
    int32_t cancel = 0;
    if (host.progress)
        host.progress(percent, &cancel, host.userData);
    return cancel == 0;
}

int LoadHostPicture(const char16_t* path, void** block) {
    *block = nullptr;
    return host.loadImage ? host.loadImage(path, block, host.userData) : kStitchNoPicture;
}

void ReleaseHostPicture(void* block) {
    if (block && host.releaseImage)
        host.releaseImage(&block, host.userData);
}

bool HostKeepsResult() {
    return host.fetchResult != nullptr;
}

int FetchHostResult(void* block) {
    return host.fetchResult ? host.fetchResult(block, host.userData) : kStitchNoPicture;
}

void* AllocateBlock(uint64_t bytes) {
    return bytes <= UINT32_MAX ? host.allocate(static_cast<uint32_t>(bytes)) : nullptr;
}

void* LockBlock(void* block) {
    return block ? host.lock(block) : nullptr;
}

void UnlockBlock(void* block) {
    if (block)
        host.unlock(block);
}

void FreeBlock(void* block) {
    if (block)
        host.free(block);
}
