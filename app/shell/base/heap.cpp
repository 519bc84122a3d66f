/*
 * Creates the paging heap and hands it to the image control's class, and wraps the default heap,
 * given as a null handle, in plain functions.
 */
#include "app/shell/base/heap.h"

#include "app/shell/windows/control.h"
#include "outside/zelsys/zelsys.h"
#include "platform/kernel/files.h"
#include "platform/system/system.h"
#include "viewpane/viewpane.h"

static ZelHeap pagingHeap = nullptr;

void InitAppHeap() {
    if (pagingHeap)
        return;
    MEMORYSTATUS memory = {};
    GlobalMemoryStatus(&memory);
    char16_t folder[MAX_PATH] = {};
    GetTempPathW(MAX_PATH, folder);
    zelHeapVmmInit(folder, 1);
    pagingHeap = zelHeapCreate(memory.dwTotalPhys / 2);
    Send(ControlOf<kClassImageControl>(ObjectRef::New(kClassImageControl)), kImageControlSetPixelHeap,
         pagingHeap);
}

void DestroyAppHeap() {
    if (!pagingHeap)
        return;
    // The heap goes before the paging beneath it. Clearing the pointer makes a second call
    // harmless and lets InitAppHeap start anew.
    zelHeapDestroy(std::exchange(pagingHeap, nullptr));
    zelHeapVmmUninit();
}

HANDLE HeapAllocCb(uint32_t bytes) {
    return zelHeapAlloc(nullptr, bytes, 0);
}

void* HeapLockCb(HANDLE block) {
    // A null block gives null, so a failed allocation can be passed straight on.
    return block ? zelHeapLock(nullptr, block, 0) : nullptr;
}

int32_t HeapUnlockCb(HANDLE block) {
    zelHeapUnlock(nullptr, block, 0);
    return 1;
}

void HeapFreeCb(HANDLE block) {
    if (block)
        zelHeapFree(nullptr, block);
}
