// One door to all heaps: null leads to the memory blocks of the platform, a handle to its paging heap.
#include "outside/zelsys/paging_heap.h"
#include "platform/system/memory.h"

HANDLE zelHeapAlloc(ZelHeap heap, size_t size, uint32_t) {
    return heap ? heap->Alloc(size) : GlobalAlloc(GHND, size);
}

HANDLE zelHeapReAlloc(ZelHeap heap, HANDLE block, size_t size, uint32_t) {
    return heap ? heap->ReAlloc(block, size) : GlobalReAlloc(block, size, GHND);
}

void* zelHeapLock(ZelHeap heap, HANDLE block, uint32_t) {
    return heap ? heap->Lock(block) : GlobalLock(block);
}

void zelHeapUnlock(ZelHeap heap, HANDLE block, int changed) {
    if (heap)
        heap->Unlock(block, changed != 0);
}

void zelHeapFree(ZelHeap heap, HANDLE block) {
    if (heap)
        heap->Free(block);
    else
        GlobalFree(block);
}

size_t zelHeapSize(ZelHeap heap, HANDLE block) {
    return heap ? heap->Size(block) : GlobalSize(block);
}
