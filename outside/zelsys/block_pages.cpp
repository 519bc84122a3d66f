/*
 * Reserves address space in areas of at least 64 MiB and cuts ranges for blocks from it one after
 * the other. Ranges that come back wait in two lists by exact size: spares still have their pages,
 * discarded ones only their addresses. TakeFresh looks among the discarded ranges before it cuts a
 * new one, and TakeSpare looks among the spares alone. Nothing here locks, so calls must not run
 * at the same time.
 */
#include "outside/zelsys/block_pages.h"

#include <algorithm>
#include <sys/mman.h>
#include <utility>

void BlockPages::Close() {
    for (const Area& area : areas_)
        munmap(area.start, area.size);
    areas_.clear();
    spares_.clear();
    discarded_.clear();
    next_ = end_ = nullptr;
    spareBytes_ = 0;
}

void* BlockPages::Take(BySize& ranges, size_t bytes) {
    auto found = ranges.find(bytes);
    if (found == ranges.end() || found->second.empty())
        return nullptr;
    void* address = found->second.back();
    found->second.pop_back();
    return address;
}

void* BlockPages::TakeFresh(size_t bytes) {
    if (void* address = Take(discarded_, bytes))
        return address;
    // Both pointers are null at first, so the first request maps an area too. A request above 64
    // MiB gets an area of its own size.
    if (static_cast<size_t>(end_ - next_) < bytes) {
        constexpr size_t kAreaSize = 64 << 20;
        size_t size = std::max(bytes, kAreaSize);
        void* area =
            mmap(nullptr, size, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS | MAP_NORESERVE, -1, 0);
        if (area == MAP_FAILED)
            return nullptr;
        madvise(area, size, MADV_HUGEPAGE);
        areas_.push_back({static_cast<char*>(area), size});
        next_ = areas_.back().start;
        end_ = next_ + size;
    }
    next_ += bytes;
    return next_ - bytes;
}

void* BlockPages::TakeSpare(size_t bytes) {
    void* address = Take(spares_, bytes);
    if (address)
        spareBytes_ -= bytes;
    return address;
}

void BlockPages::Keep(void* address, size_t bytes) {
    spares_[bytes].push_back(address);
    spareBytes_ += bytes;
}

void BlockPages::Discard(void* address, size_t bytes) {
    // The addresses stay mapped and private anonymous pages read 0 after this, which is why
    // TakeFresh may hand the range out again as fresh.
    madvise(address, bytes, MADV_DONTNEED);
    discarded_[bytes].push_back(address);
}

void BlockPages::Empty(void* address, size_t bytes) {
    madvise(address, bytes, MADV_DONTNEED);
    // The system likes to make a large page whole again when only parts of it are in memory. That would fill
    // the room that was just made.
    auto* start = static_cast<char*>(address);
    // The flag is cleared only in the area that holds the address, so each area is switched at
    // most once.
    for (Area& area : areas_)
        if (start >= area.start && start < area.start + area.size && std::exchange(area.hasLargePages, false))
            madvise(area.start, area.size, MADV_NOHUGEPAGE);
}

void BlockPages::DropSpares(uint64_t keep) {
    // Sizes go from small to large. The address leaves the list in the loop's step, after Discard
    // has read it.
    for (auto& [bytes, addresses] : spares_)
        for (; !addresses.empty() && spareBytes_ > keep; addresses.pop_back()) {
            Discard(addresses.back(), bytes);
            spareBytes_ -= bytes;
        }
}
