// Private: a heap of pixel blocks that keeps about as much in memory as it was given, and the rest in a file.
#pragma once

#include "outside/zelsys/block_pages.h"
#include "outside/zelsys/page_file.h"
#include "outside/zelsys/zelsys.h"
#include "platform/locks.h"

#include <atomic>
#include <vector>

struct PagedBlock;

struct ZelPagingHeap {
    ZelPagingHeap(uint64_t budget, std::string folder);
    ~ZelPagingHeap();

    HANDLE Alloc(size_t size);
    HANDLE ReAlloc(HANDLE handle, size_t size);
    void* Lock(HANDLE handle);
    void Unlock(HANDLE handle, bool changed);
    void Free(HANDLE handle);
    size_t Size(HANDLE handle);

    // Frees every block. The heap itself stays, so that late callers find it empty.
    void Close();

private:
    PagedBlock* Find(HANDLE handle) const;
    void MakeRoom(size_t bytes) REQUIRES(mutex_);
    bool MoveOut(PagedBlock& block) REQUIRES(mutex_);
    bool MoveIn(PagedBlock& block) REQUIRES(mutex_);
    void FreeLocked(PagedBlock& block) REQUIRES(mutex_);
    // What the heap has in memory, spare pages included.
    uint64_t Resident() const REQUIRES(mutex_) { return resident_ + pages_.SpareBytes(); }

    const uint64_t budget_;
    Mutex mutex_;
    PageFile file_ GUARDED_BY(mutex_);
    std::vector<PagedBlock*> blocks_ GUARDED_BY(mutex_);
    size_t hand_ GUARDED_BY(mutex_) = 0;
    BlockPages pages_ GUARDED_BY(mutex_);
    uint64_t resident_ GUARDED_BY(mutex_) = 0;
    bool closed_ GUARDED_BY(mutex_) = false;
};
