#include "raw/core/context/blocks.h"

#include "platform/locks.h"
#include "platform/parallel.h"
#include "platform/system/memory.h"

#include <algorithm>
#include <array>
#include <cstdint>
#include <cstdlib>
#include <cstring>
#include <optional>
#include <sys/mman.h>

namespace raw {
namespace {

static_assert(alignof(std::max_align_t) >= 16, "vector code relies on the heap's alignment");

constexpr size_t kLargePage = 2 << 20;
// A larger block is a whole picture, of which much may never be touched.
constexpr size_t kLargestView = 96 << 20;
constexpr size_t kSpareBytes = 64 << 20;

// Clang, which builds the fuzz targets, tells of the sanitizer in its own way.
#ifdef __has_feature
#if __has_feature(address_sanitizer)
#define HEAP_IS_WATCHED
#endif
#endif

bool IsMapped([[maybe_unused]] size_t bytes) {
#if defined(__SANITIZE_ADDRESS__) || defined(HEAP_IS_WATCHED)
    return false; // only the heap's blocks are watched
#else
    return bytes >= kLargePage / 2;
#endif
}

size_t WholePages(size_t bytes) {
    return (bytes + kLargePage - 1) / kLargePage * kLargePage;
}

char* MapPages(size_t bytes) {
    void* mapped =
        mmap(nullptr, bytes + kLargePage, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0);
    if (mapped == MAP_FAILED)
        return nullptr;
    const auto address = reinterpret_cast<uintptr_t>(mapped);
    const size_t lead = WholePages(address) - address;
    char* pages = static_cast<char*>(mapped) + lead;
    if (lead > 0)
        munmap(mapped, lead);
    munmap(pages + bytes, kLargePage - lead);
    PreferLargePages(pages, bytes);
    return pages;
}

// Each page by one core. Cores that work on neighbouring rows would all meet in the same missing page, and
// the system would clear one for each of them.
void TouchPages(char* pages, size_t bytes) {
    ParallelFor(static_cast<int>(bytes / kLargePage), [pages](int page) { pages[page * kLargePage] = 0; });
}

void Clear(char* block, size_t bytes) {
    ParallelFor(static_cast<int>(WholePages(bytes) / kLargePage), [&](int page) {
        std::memset(block + page * kLargePage, 0, std::min(kLargePage, bytes - page * kLargePage));
    });
}

// Large pages that were freed, for all pictures and threads.
class SparePages {
public:
    // Null unless that many lie in a row. They are not cleared.
    char* Take(size_t bytes) {
        const size_t wanted = bytes / kLargePage;
        const Guard guard(lock_);
        const std::optional<size_t> first = ShortestRun(wanted);
        if (!first)
            return nullptr;
        const uintptr_t start = pages_[*first];
        std::copy(pages_.begin() + *first + wanted, pages_.begin() + count_, pages_.begin() + *first);
        count_ -= wanted;
        return reinterpret_cast<char*>(start);
    }

    // Others make room for them.
    void Give(void* block, size_t bytes) {
        const size_t given = bytes / kLargePage;
        if (given > kSpareBytes / kLargePage) {
            munmap(block, bytes);
            return;
        }
        const Guard guard(lock_);
        KeepAtMost(pages_.size() - given);
        for (size_t page = 0; page < given; ++page)
            pages_[count_++] = reinterpret_cast<uintptr_t>(block) + page * kLargePage;
        std::sort(pages_.begin(), pages_.begin() + count_);
    }

    void Release() {
        const Guard guard(lock_);
        KeepAtMost(0);
    }

private:
    // Of those that are long enough: a longer one may be wanted next.
    std::optional<size_t> ShortestRun(size_t wanted) const REQUIRES(lock_) {
        std::optional<size_t> best;
        size_t bestLength = SIZE_MAX;
        for (size_t first = 0, end = 1; first < count_; first = end++) {
            while (end < count_ && pages_[end] == pages_[end - 1] + kLargePage)
                ++end;
            if (const size_t length = end - first; length >= wanted && length < bestLength) {
                best = first;
                bestLength = length;
            }
        }
        return best;
    }

    void KeepAtMost(size_t count) REQUIRES(lock_) {
        while (count_ > count)
            munmap(reinterpret_cast<void*>(pages_[--count_]), kLargePage);
    }

    Mutex lock_;
    std::array<uintptr_t, kSpareBytes / kLargePage> pages_ GUARDED_BY(lock_){}; // rising
    size_t count_ GUARDED_BY(lock_) = 0;
};

constinit SparePages sparePages;

} // namespace

void* AllocateBlock(size_t count, size_t elementSize) {
    if (count > PTRDIFF_MAX / elementSize)
        return nullptr;
    if (!IsMapped(count * elementSize))
        return std::calloc(std::max<size_t>(count, 1), elementSize);
    const size_t bytes = WholePages(count * elementSize);
    if (char* spare = sparePages.Take(bytes)) {
        Clear(spare, count * elementSize);
        return spare;
    }
    char* pages = MapPages(bytes);
    if (pages && bytes <= kLargestView)
        TouchPages(pages, bytes);
    return pages;
}

void FreeBlock(void* block, size_t bytes) {
    if (IsMapped(bytes))
        sparePages.Give(block, WholePages(bytes));
    else
        std::free(block);
}

void ReleaseSparePages() {
    sparePages.Release();
}

} // namespace raw
