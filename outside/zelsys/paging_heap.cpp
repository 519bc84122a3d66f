// Every block has addresses of its own for life. Moving a block out writes its bytes to the file and gives
// the pages behind the addresses back to the system; moving it in reads them again. Locking a block that is
// in memory is one atomic step, whatever the other threads do. When the heap is over its budget, a hand goes
// round the blocks and moves out those that were not used since it came by.
#include "outside/zelsys/paging_heap.h"

#include "platform/system/memory.h"
#include "platform/system/text.h"

#include <algorithm>
#include <cstring>
#include <deque>
#include <filesystem>
#include <new>
#include <sys/mman.h>

struct PagedBlock {
    static constexpr int32_t kMovedOut = -1;

    ZelPagingHeap* heap;
    void* address;
    size_t size;
    size_t bytes; // whole pages
    // Locks, or kMovedOut.
    std::atomic<int32_t> locks;
    std::atomic<bool> used;
    // Whether the memory holds something that the file doesn't.
    std::atomic<bool> changed;
    // Larger than what the heap may keep; the system pages it.
    bool isMapped;
    int64_t place;
    size_t index;
};

namespace {

// Handles of a paging heap lie 8 bytes off the address of their record, so the default heap refuses them.
constexpr uintptr_t kHandleOffset = 8;

constexpr uint64_t kMostSpareBytes = 256 << 20;
// For a block of this size or more, as many spares go as it takes: they shall not add to the most that is
// held.
constexpr size_t kLargeBlockBytes = 16 << 20;

size_t WholePages(size_t size) {
    return (std::max<size_t>(size, 1) + 4095) & ~size_t{4095};
}

} // namespace

ZelPagingHeap::ZelPagingHeap(uint64_t budget, std::string folder)
    : budget_(budget), file_(std::move(folder)) {}

ZelPagingHeap::~ZelPagingHeap() {
    Close();
}

void ZelPagingHeap::Close() {
    Guard guard(mutex_);
    while (!blocks_.empty())
        FreeLocked(*blocks_.back());
    pages_.Close();
    file_.Close();
    closed_ = true;
}

PagedBlock* ZelPagingHeap::Find(HANDLE handle) const {
    HANDLE record = reinterpret_cast<HANDLE>(reinterpret_cast<uintptr_t>(handle) - kHandleOffset);
    if (GlobalSize(record) != sizeof(PagedBlock))
        return nullptr;
    auto* block = static_cast<PagedBlock*>(record);
    return block->heap == this ? block : nullptr;
}

HANDLE ZelPagingHeap::Alloc(size_t size) {
    if (size > PTRDIFF_MAX - 4096)
        return nullptr;
    size_t bytes = WholePages(size);
    HANDLE record = GlobalAlloc(GHND, sizeof(PagedBlock));
    if (!record)
        return nullptr;
    auto* block =
        new (record) PagedBlock{this, nullptr, size, bytes, 1, true, false, false, PageFile::kNoPlace, 0};

    bool isUsedPages = false;
    {
        Guard guard(mutex_);
        if (!closed_ && bytes > budget_ / 2) {
            block->place = file_.Reserve(bytes);
            if (block->place != PageFile::kNoPlace)
                block->address = file_.Map(block->place, bytes);
            block->isMapped = block->address != nullptr;
            if (!block->isMapped && block->place != PageFile::kNoPlace)
                file_.Release(std::exchange(block->place, PageFile::kNoPlace), bytes);
        }
        if (!closed_ && !block->address) {
            block->address = pages_.TakeSpare(bytes);
            isUsedPages = block->address != nullptr;
            if (!isUsedPages) {
                if (bytes >= kLargeBlockBytes)
                    pages_.DropSpares(pages_.SpareBytes() - std::min<uint64_t>(pages_.SpareBytes(), bytes));
                MakeRoom(bytes);
                block->address = pages_.TakeFresh(bytes);
            }
            resident_ += block->address ? bytes : 0;
        }
        if (!block->address) {
            GlobalFree(record);
            return nullptr;
        }
        block->index = blocks_.size();
        blocks_.push_back(block);
    }
    // Until the lock that it was born with is taken off, nobody moves it out.
    if (isUsedPages)
        std::memset(block->address, 0, bytes);
    block->locks.store(0, std::memory_order_release);
    return static_cast<char*>(record) + kHandleOffset;
}

HANDLE ZelPagingHeap::ReAlloc(HANDLE handle, size_t size) {
    PagedBlock* block = Find(handle);
    if (!block)
        return nullptr;
    if (size <= block->size && WholePages(size) == block->bytes) {
        block->size = size;
        return handle;
    }
    HANDLE moved = Alloc(size);
    void* from = moved ? Lock(handle) : nullptr;
    void* to = from ? Lock(moved) : nullptr;
    if (!to) {
        if (from)
            Unlock(handle, false);
        Free(moved);
        return nullptr;
    }
    std::memcpy(to, from, std::min(size, block->size));
    Unlock(moved, true);
    Free(handle);
    return moved;
}

void* ZelPagingHeap::Lock(HANDLE handle) {
    PagedBlock* block = Find(handle);
    if (!block)
        return nullptr;
    block->used.store(true, std::memory_order_relaxed);
    int32_t locks = block->locks.load(std::memory_order_relaxed);
    while (locks != PagedBlock::kMovedOut)
        if (block->locks.compare_exchange_weak(locks, locks + 1, std::memory_order_acquire))
            return block->address;

    Guard guard(mutex_);
    if (block->locks.load(std::memory_order_acquire) == PagedBlock::kMovedOut) {
        MakeRoom(block->bytes);
        if (!MoveIn(*block))
            return nullptr;
    }
    block->locks.fetch_add(1, std::memory_order_acquire);
    return block->address;
}

void ZelPagingHeap::Unlock(HANDLE handle, bool changed) {
    PagedBlock* block = Find(handle);
    if (!block)
        return;
    if (changed)
        block->changed.store(true, std::memory_order_relaxed);
    int32_t locks = block->locks.load(std::memory_order_relaxed);
    while (locks > 0 && !block->locks.compare_exchange_weak(locks, locks - 1, std::memory_order_release)) {
    }
}

void ZelPagingHeap::Free(HANDLE handle) {
    PagedBlock* block = Find(handle);
    if (!block)
        return;
    Guard guard(mutex_);
    FreeLocked(*block);
}

size_t ZelPagingHeap::Size(HANDLE handle) {
    PagedBlock* block = Find(handle);
    return block ? block->size : 0;
}

void ZelPagingHeap::FreeLocked(PagedBlock& block) {
    bool isInMemory = !block.isMapped && block.locks != PagedBlock::kMovedOut;
    if (block.isMapped)
        munmap(block.address, block.bytes);
    else if (isInMemory && pages_.SpareBytes() + block.bytes <= std::min(budget_ / 8, kMostSpareBytes))
        pages_.Keep(block.address, block.bytes);
    else
        pages_.Discard(block.address, block.bytes);
    resident_ -= isInMemory ? block.bytes : 0;
    if (block.place != PageFile::kNoPlace)
        file_.Release(block.place, block.bytes);
    blocks_.back()->index = block.index;
    blocks_[block.index] = blocks_.back();
    blocks_.pop_back();
    GlobalFree(&block);
}

// Moves blocks out until so many bytes more fit into the budget. What is locked stays, and so does everything
// when the disk is full: then the heap grows beyond its budget.
void ZelPagingHeap::MakeRoom(size_t bytes) {
    uint64_t wanted = Resident() + bytes;
    if (wanted > budget_)
        pages_.DropSpares(pages_.SpareBytes() - std::min(pages_.SpareBytes(), wanted - budget_));
    for (size_t steps = 2 * blocks_.size(); steps && Resident() + bytes > budget_; steps--) {
        hand_ = hand_ + 1 < blocks_.size() ? hand_ + 1 : 0;
        PagedBlock& block = *blocks_[hand_];
        if (block.isMapped || block.locks.load(std::memory_order_relaxed) != 0)
            continue;
        if (block.used.exchange(false, std::memory_order_relaxed))
            continue;
        if (!MoveOut(block))
            return;
    }
}

// False when the disk takes no more.
bool ZelPagingHeap::MoveOut(PagedBlock& block) {
    int32_t free = 0;
    if (!block.locks.compare_exchange_strong(free, PagedBlock::kMovedOut, std::memory_order_acquire))
        return true;
    bool isInFile = block.place != PageFile::kNoPlace;
    if (!isInFile)
        block.place = file_.Reserve(block.bytes);
    if (!isInFile || block.changed.load(std::memory_order_relaxed)) {
        if (block.place == PageFile::kNoPlace || !file_.Write(block.place, block.address, block.bytes)) {
            // The file may hold half of it now.
            block.changed.store(true, std::memory_order_relaxed);
            block.locks.store(0, std::memory_order_release);
            return false;
        }
    }
    block.changed.store(false, std::memory_order_relaxed);
    pages_.Empty(block.address, block.bytes);
    resident_ -= block.bytes;
    return true;
}

bool ZelPagingHeap::MoveIn(PagedBlock& block) {
    if (!file_.Read(block.place, block.address, block.bytes)) {
        pages_.Empty(block.address, block.bytes);
        return false;
    }
    resident_ += block.bytes;
    block.locks.store(0, std::memory_order_release);
    return true;
}

// ---- The exported calls

namespace {

struct PagingHeaps {
    Mutex mutex;
    std::u16string folder GUARDED_BY(mutex);
    // Closed heaps stay: objects that go late still name them.
    std::deque<ZelPagingHeap> heaps GUARDED_BY(mutex);
};

PagingHeaps& TheHeaps() {
    static PagingHeaps& heaps = *new PagingHeaps;
    return heaps;
}

std::string PagingFolder(const std::u16string& wanted) {
    if (!wanted.empty())
        return ToHostPath(wanted).string();
    std::error_code none;
    return std::filesystem::temp_directory_path(none).string();
}

} // namespace

int zelHeapVmmInit(const char16_t* folder, int) {
    PagingHeaps& heaps = TheHeaps();
    Guard guard(heaps.mutex);
    heaps.folder = folder ? folder : u"";
    return 1;
}

void zelHeapVmmUninit() {
    zelHeapVmmInit(nullptr, 0);
}

ZelHeap zelHeapCreate(uint64_t size) {
    PagingHeaps& heaps = TheHeaps();
    Guard guard(heaps.mutex);
    return &heaps.heaps.emplace_back(size, PagingFolder(heaps.folder));
}

void zelHeapDestroy(ZelHeap heap) {
    if (heap)
        heap->Close();
}
