#include "raw/core/context/blocks.h"

#include "platform/parallel.h"
#include "platform/system/memory.h"

#include <algorithm>
#include <cstdint>
#include <cstdlib>
#include <sys/mman.h>

namespace raw {
namespace {

static_assert(alignof(std::max_align_t) >= 16, "vector code relies on the heap's alignment");

constexpr size_t kLargePage = 2 << 20;
// A larger block is a whole picture, of which much may never be touched.
constexpr size_t kLargestView = 96 << 20;

bool IsMapped([[maybe_unused]] size_t bytes) {
#ifdef __SANITIZE_ADDRESS__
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

// Each by one core. Cores that work on neighbouring rows would all meet in the same missing page, and each
// of them would clear one for it.
void TouchPages(char* pages, size_t bytes) {
    ParallelFor(static_cast<int>(bytes / kLargePage), [pages](int page) { pages[page * kLargePage] = 0; });
}

} // namespace

void* AllocateBlock(size_t count, size_t elementSize) {
    if (count > PTRDIFF_MAX / elementSize)
        return nullptr;
    if (!IsMapped(count * elementSize))
        return std::calloc(std::max<size_t>(count, 1), elementSize);
    const size_t bytes = WholePages(count * elementSize);
    char* pages = MapPages(bytes);
    if (pages && bytes <= kLargestView)
        TouchPages(pages, bytes);
    return pages;
}

void FreeBlock(void* block, size_t bytes) {
    if (IsMapped(bytes))
        munmap(block, WholePages(bytes));
    else
        std::free(block);
}

} // namespace raw
