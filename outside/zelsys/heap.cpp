// The default heap is the platform's memory blocks.
#include "outside/zelsys/zelsys.h"

#include "platform/memory.h"

HANDLE zelHeapAlloc(ZelHeap, size_t size, uint32_t) {
    return GlobalAlloc(GHND, size);
}

HANDLE zelHeapReAlloc(ZelHeap, HANDLE block, size_t size, uint32_t) {
    return GlobalReAlloc(block, size, GHND);
}

void* zelHeapLock(ZelHeap, HANDLE block, uint32_t) {
    return GlobalLock(block);
}

void zelHeapUnlock(ZelHeap, HANDLE, int) {}

void zelHeapFree(ZelHeap, HANDLE block) {
    GlobalFree(block);
}

size_t zelHeapSize(ZelHeap, HANDLE block) {
    return GlobalSize(block);
}
