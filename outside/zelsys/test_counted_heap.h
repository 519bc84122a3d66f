// For tests: all libraries get their heap blocks through these, which count them and can refuse one. The
// heaps know their blocks, so the leak checker takes none for lost. Only one file of a test program includes
// this.
#pragma once

#include "outside/zelsys/zelsys.h"

#include <atomic>
#include <dlfcn.h>

static std::atomic<int64_t> liveBlocks, blocksBeforeFailure{-1};

HANDLE zelHeapAlloc(ZelHeap heap, size_t size, uint32_t flags) {
    static const auto real = reinterpret_cast<decltype(&zelHeapAlloc)>(dlsym(RTLD_NEXT, "zelHeapAlloc"));
    HANDLE block = blocksBeforeFailure-- == 0 ? nullptr : real(heap, size, flags);
    liveBlocks += block != nullptr;
    return block;
}

void zelHeapFree(ZelHeap heap, HANDLE block) {
    static const auto real = reinterpret_cast<decltype(&zelHeapFree)>(dlsym(RTLD_NEXT, "zelHeapFree"));
    liveBlocks -= block != nullptr;
    real(heap, block);
}
