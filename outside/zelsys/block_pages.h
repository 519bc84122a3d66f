// Private: addresses and pages for the blocks of a paging heap. Addresses come out of large areas, so that
// the system can serve them with large pages; both that and using pages again save most of the time that new
// memory takes.
#pragma once

#include <cstddef>
#include <cstdint>
#include <map>
#include <vector>

class BlockPages {
public:
    BlockPages() = default;
    BlockPages(const BlockPages&) = delete;
    BlockPages& operator=(const BlockPages&) = delete;
    ~BlockPages() { Close(); }

    // Gives up all addresses that were ever handed out.
    void Close();

    // Sizes are whole pages. Fresh pages read 0 and take up memory once they are touched. Null when there are
    // no addresses left.
    void* TakeFresh(size_t bytes);
    // Pages that are in memory and hold what their last owner wrote; null when none of this size was kept.
    void* TakeSpare(size_t bytes);

    // Gives a block's addresses back: with their pages as a spare, or without.
    void Keep(void* address, size_t bytes);
    void Discard(void* address, size_t bytes);
    // Gives only the pages back; they read 0 from now on.
    void Empty(void* address, size_t bytes);

    uint64_t SpareBytes() const { return spareBytes_; }
    // Discards spares until no more than so many bytes are kept.
    void DropSpares(uint64_t keep);

private:
    using BySize = std::map<size_t, std::vector<void*>>;
    static void* Take(BySize& ranges, size_t bytes);

    struct Area {
        char* start;
        size_t size;
        bool hasLargePages = true;
    };
    std::vector<Area> areas_;
    char* next_ = nullptr;
    char* end_ = nullptr;
    BySize spares_;
    BySize discarded_;
    uint64_t spareBytes_ = 0;
};
