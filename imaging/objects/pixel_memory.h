// Private: the pixels of a block, in the heap for pixels. Blocks that are copies of each other share them
// until one of them is to be written.
#pragma once

#include "outside/zelsys/zelsys.h"

#include <memory>

class PixelMemory {
public:
    // Null when memory runs out. All bytes are 0.
    static std::shared_ptr<PixelMemory> Make(ZelHeap heap, size_t size);
    ~PixelMemory() { zelHeapFree(heap_, block_); }
    PixelMemory(const PixelMemory&) = delete;
    PixelMemory& operator=(const PixelMemory&) = delete;

    // Null when the heap cannot bring it back.
    uint8_t* Lock() { return static_cast<uint8_t*>(zelHeapLock(heap_, block_, 0)); }
    void Unlock(bool isChanged) { zelHeapUnlock(heap_, block_, isChanged); }
    size_t Size() const { return size_; }

private:
    PixelMemory(ZelHeap heap, HANDLE block, size_t size) : heap_(heap), block_(block), size_(size) {}

    ZelHeap heap_;
    HANDLE block_;
    size_t size_;
};
