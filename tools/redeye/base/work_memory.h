// Private: the automatic search takes its tables from one block of fixed size, so that no picture, however
// red, makes it ask for more. The block is a stack, and a part of it can be made a heap. Blocks are aligned
// to 4 bytes.
#pragma once

#include "tools/redeye/redeye.h"

#include <memory>
#include <new>
#include <span>
#include <utility>

namespace redeye {

// Null when there is no room. Blocks are freed in the reverse order, or not at all: kNoMemory.
void* WorkAreaAlloc(void* area, int count);
int WorkAreaFree(void* area, void* block);
// The largest block that can still be had.
int WorkAreaRoom(void* area);

int BlockHeapInit(void* block, int size);
void* BlockHeapAlloc(void* heap, int count);
int BlockHeapFree(void* heap, void* data);

// Items that begin as zeros and go back with their scope. Raises std::bad_alloc.
template <class Item, auto allocate, auto release>
class Table : public std::span<Item> {
    static_assert(alignof(Item) <= 4);

public:
    Table(void* memory, int count) : memory_(memory) {
        auto* items = static_cast<Item*>(allocate(memory, std::max(count, 1) * int{sizeof(Item)}));
        if (!items)
            throw std::bad_alloc();
        std::uninitialized_value_construct_n(items, count);
        std::span<Item>::operator=({items, static_cast<size_t>(count)});
    }
    Table(Table&& other) noexcept : std::span<Item>(other), memory_(std::exchange(other.memory_, nullptr)) {}
    ~Table() { release(memory_, this->data()); }

private:
    void* memory_;
};

template <class Item>
using StackTable = Table<Item, WorkAreaAlloc, WorkAreaFree>;
template <class Item>
using HeapTable = Table<Item, BlockHeapAlloc, BlockHeapFree>;

// A prepared work area of the usual size.
inline std::unique_ptr<uint32_t[]> NewWorkArea() {
    auto area = std::make_unique_for_overwrite<uint32_t[]>(kWorkAreaSize / 4);
    WorkAreaInit(area.get(), kWorkAreaSize);
    return area;
}

} // namespace redeye
