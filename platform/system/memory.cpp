// Every block carries its size in front of it, and one bit of a map over the whole address space says that it
// lives. The map has two levels of plain atomics, so threads never wait for each other, and a handle is
// judged without touching the memory that it points to.
#include "platform/system/memory.h"

#include "platform/errors.h"

#include <algorithm>
#include <atomic>
#include <climits>
#include <cstdlib>
#include <cstring>
#include <malloc.h>
#include <sys/mman.h>
#include <unistd.h>

namespace {

constexpr size_t kHead = 16;

// The allocator itself would come to this, but late: until then the system hands out the same memory again
// and again, which costs a picture's work a sixth of its time. As this holds for the whole process, it waits
// for the first picture: whoever only loads the library keeps its own ways.
constexpr int kLargestKept = 32 << 20, kMostSpare = 2 * kLargestKept;
constexpr size_t kSmallBlock = 1 << 20;
constexpr size_t kHandedBack = 128 << 10; // otherwise, at once; pictures lie in blocks that are hardly larger

constexpr unsigned kAddressBits = 48;
constexpr unsigned kRegionBits = 26;
constexpr size_t kRegionWords = (size_t{1} << kRegionBits) / 16 / 64;

using Word = std::atomic<uint64_t>;

// One pointer for each 64 MB of addresses. Pages of it that are never used cost nothing.
std::atomic<Word*> regions[size_t{1} << (kAddressBits - kRegionBits)];

struct Place {
    Word* word;
    uint64_t bit;
};

// Where the bit of an address lies; no word when nothing near it was ever allocated.
Place Find(uintptr_t address) {
    if (address % 16 != 0 || address >> kAddressBits != 0)
        return {nullptr, 0};
    Word* region = regions[address >> kRegionBits].load(std::memory_order_acquire);
    size_t granule = (address & ((uintptr_t{1} << kRegionBits) - 1)) / 16;
    return {region ? region + granule / 64 : nullptr, uint64_t{1} << granule % 64};
}

bool MakeRegion(uintptr_t address) {
    std::atomic<Word*>& slot = regions[address >> kRegionBits];
    if (slot.load(std::memory_order_acquire))
        return true;
    size_t bytes = kRegionWords * sizeof(Word);
    void* fresh =
        mmap(nullptr, bytes, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS | MAP_NORESERVE, -1, 0);
    if (fresh == MAP_FAILED)
        return false;
    Word* none = nullptr;
    if (!slot.compare_exchange_strong(none, static_cast<Word*>(fresh), std::memory_order_acq_rel))
        munmap(fresh, bytes);
    return true;
}

bool IsLive(HANDLE block) {
    Place place = Find(reinterpret_cast<uintptr_t>(block));
    return place.word && (place.word->load(std::memory_order_acquire) & place.bit);
}

char* const heapStart = static_cast<char*>(sbrk(0));
std::atomic<char*> heapEnd = heapStart;

// Small pages cost a stitch a sixth of its time. The system has to be told to give large ones for whatever a
// heap grows by, before that is used.
void PrepareHeap(const char* memory, size_t size) {
    char* const end = static_cast<char*>(sbrk(0));
    if (heapEnd.load(std::memory_order_relaxed) != end) {
        heapEnd.store(end, std::memory_order_relaxed);
        if (end > heapStart)
            PreferLargePages(heapStart, end - heapStart);
    }
    // Other threads have heaps of their own. Those grow only by what is taken, so the next blocks' room is
    // taken for a moment.
    constexpr size_t kReserve = kLargestKept / 2;
    const bool isInMainHeap = memory >= heapStart && memory < end;
    if (!isInMainHeap && size >= kSmallBlock && size < kLargestKept && KeepPictures()) {
        void* reserve = std::malloc(kReserve);
        if (reserve)
            PreferLargePages(reserve, kReserve);
        std::free(reserve);
    }
}

size_t& SizeOf(HANDLE block) {
    return *reinterpret_cast<size_t*>(static_cast<char*>(block) - kHead);
}

} // namespace

void PreferLargePages(void* memory, size_t size) {
    constexpr uintptr_t kLargePage = 2 << 20;
    uintptr_t first = (reinterpret_cast<uintptr_t>(memory) + kLargePage - 1) & ~(kLargePage - 1);
    uintptr_t end = (reinterpret_cast<uintptr_t>(memory) + size) & ~(kLargePage - 1);
    if (first < end)
        madvise(reinterpret_cast<void*>(first), end - first, MADV_HUGEPAGE);
}

bool KeepPictures() {
    static const bool isSet = mallopt(M_MMAP_THRESHOLD, kLargestKept) &&
                              mallopt(M_TRIM_THRESHOLD, kMostSpare) && mallopt(M_TOP_PAD, kLargestKept);
    return isSet;
}

void KeepFreedMemory() {
    KeepPictures(); // or the first picture would end this
    mallopt(M_TRIM_THRESHOLD, INT_MAX);
}

void ReturnFreedMemory() {
    mallopt(M_TRIM_THRESHOLD, kMostSpare);
    malloc_trim(0);
}

HANDLE GlobalAlloc(UINT, size_t size) {
    if (size >= kHandedBack)
        KeepPictures();
    char* memory = size <= PTRDIFF_MAX - kHead ? static_cast<char*>(std::calloc(1, size + kHead)) : nullptr;
    if (!memory || !MakeRegion(reinterpret_cast<uintptr_t>(memory + kHead))) {
        std::free(memory);
        SetLastError(ERROR_NOT_ENOUGH_MEMORY);
        return nullptr;
    }
    PreferLargePages(memory, size);
    PrepareHeap(memory, size);
    HANDLE block = memory + kHead;
    SizeOf(block) = size;
    Place place = Find(reinterpret_cast<uintptr_t>(block));
    place.word->fetch_or(place.bit, std::memory_order_release);
    return block;
}

HANDLE GlobalReAlloc(HANDLE block, size_t size, UINT flags) {
    if (!IsLive(block)) {
        SetLastError(ERROR_INVALID_HANDLE);
        return nullptr;
    }
    HANDLE grown = GlobalAlloc(flags, size);
    if (grown) {
        std::memcpy(grown, block, std::min(size, SizeOf(block)));
        GlobalFree(block);
    }
    return grown;
}

void* GlobalLock(HANDLE block) {
    return IsLive(block) ? block : nullptr;
}

BOOL GlobalUnlock(HANDLE block) {
    return IsLive(block);
}

size_t GlobalSize(HANDLE block) {
    return IsLive(block) ? SizeOf(block) : 0;
}

HANDLE GlobalFree(HANDLE block) {
    if (!block)
        return nullptr;
    // Of two threads that free the same block, one finds the bit and frees.
    Place place = Find(reinterpret_cast<uintptr_t>(block));
    if (!place.word || !(place.word->fetch_and(~place.bit, std::memory_order_acq_rel) & place.bit)) {
        SetLastError(ERROR_INVALID_HANDLE);
        return block;
    }
    std::free(static_cast<char*>(block) - kHead);
    return nullptr;
}

HANDLE GlobalCopyOf(const void* bytes, size_t size) {
    const HANDLE block = GlobalAlloc(GHND, size);
    if (block)
        std::memcpy(block, bytes, size);
    return block;
}

HANDLE GetProcessHeap() {
    static char heap;
    return &heap;
}

void* HeapAlloc(HANDLE, DWORD, size_t size) {
    return GlobalAlloc(GHND, size);
}

BOOL HeapFree(HANDLE, DWORD, void* block) {
    return GlobalFree(block) == nullptr;
}
