#include "tools/redeye/base/work_memory.h"

#include <cstring>

namespace redeye {
namespace {

int64_t InWords(int count) {
    return (int64_t{count} + 3) & ~int64_t{3};
}

// The stack begins with its usable size, the number of blocks, and the offset of each. Blocks grow down from
// its end. It may lie at any address.
class Stack {
public:
    explicit Stack(void* area) : bytes_(static_cast<uint8_t*>(area)) {}

    int32_t Word(int index) const {
        int32_t word;
        std::memcpy(&word, bytes_ + 4 * index, 4);
        return word;
    }
    void SetWord(int index, int32_t word) const { std::memcpy(bytes_ + 4 * index, &word, 4); }
    int Blocks() const { return Word(1); }
    int Top() const { return Word(Blocks() == 0 ? 0 : Blocks() + 1); }
    // Beside the index word that one more block needs.
    int Room() const { return Top() - 4 * Blocks() - 12; }
    uint8_t* At(int offset) const { return bytes_ + offset; }

private:
    uint8_t* bytes_;
};

// The heap begins with a head of the same form. Links are offsets from the heap's start, 0 for none.
struct Chunk {
    int32_t size; // with this head; kInUse is added
    int32_t previous, next, data;
};
constexpr int32_t kHead = sizeof(Chunk), kInUse = 1;

Chunk& ChunkAt(void* heap, int32_t offset) {
    return *reinterpret_cast<Chunk*>(static_cast<uint8_t*>(heap) + offset);
}

// Joins a free chunk with the next one, if that is free too.
void JoinWithNext(void* heap, int32_t at) {
    Chunk& chunk = ChunkAt(heap, at);
    if (chunk.size & kInUse || chunk.next == 0 || ChunkAt(heap, chunk.next).size & kInUse)
        return;
    chunk.size += ChunkAt(heap, chunk.next).size;
    chunk.next = ChunkAt(heap, chunk.next).next;
    if (chunk.next != 0)
        ChunkAt(heap, chunk.next).previous = at;
}

} // namespace

int WorkAreaInit(void* area, int size) {
    if (!area || size < 8)
        return kBadArgument;
    const Stack stack(area);
    stack.SetWord(0, size - static_cast<int>((reinterpret_cast<uintptr_t>(area) + size) % 4));
    stack.SetWord(1, 0);
    return 0;
}

void* WorkAreaAlloc(void* area, int count) {
    const Stack stack(area);
    if (!area || count <= 0 || stack.Room() < InWords(count))
        return nullptr;
    const int offset = stack.Top() - static_cast<int>(InWords(count));
    stack.SetWord(stack.Blocks() + 2, offset);
    stack.SetWord(1, stack.Blocks() + 1);
    return stack.At(offset);
}

int WorkAreaFree(void* area, void* block) {
    if (!area || !block)
        return kBadArgument;
    const Stack stack(area);
    if (stack.Blocks() == 0 || stack.At(stack.Top()) != block)
        return kNoMemory;
    stack.SetWord(1, stack.Blocks() - 1);
    return 0;
}

int WorkAreaRoom(void* area) {
    return area ? Stack(area).Room() & ~3 : 0;
}

int BlockHeapInit(void* block, int size) {
    if (!block || size < 2 * kHead)
        return kBadArgument;
    ChunkAt(block, 0) = {size & ~3, 0, 0, kHead};
    ChunkAt(block, kHead) = {(size & ~3) - kHead, 0, 0, 2 * kHead};
    return 0;
}

void* BlockHeapAlloc(void* heap, int count) {
    if (!heap || count < 0)
        return nullptr;
    const int64_t needed = InWords(count) + kHead;
    for (int32_t at = kHead; at != 0; at = ChunkAt(heap, at).next) {
        Chunk& chunk = ChunkAt(heap, at);
        if (chunk.size & kInUse || chunk.size < needed)
            continue;
        if (chunk.size > needed + kHead) {
            const auto taken = static_cast<int32_t>(needed), rest = at + taken;
            ChunkAt(heap, rest) = {chunk.size - taken, at, chunk.next, rest + kHead};
            if (chunk.next != 0)
                ChunkAt(heap, chunk.next).previous = rest;
            chunk.next = rest;
            chunk.size = taken;
        }
        chunk.size |= kInUse;
        return static_cast<uint8_t*>(heap) + chunk.data;
    }
    return nullptr;
}

int BlockHeapFree(void* heap, void* data) {
    if (!heap || !data)
        return kBadArgument;
    for (int32_t at = kHead; at != 0; at = ChunkAt(heap, at).next) {
        Chunk& chunk = ChunkAt(heap, at);
        if (!(chunk.size & kInUse) || static_cast<uint8_t*>(heap) + chunk.data != data)
            continue;
        chunk.size &= ~kInUse;
        JoinWithNext(heap, at);
        if (chunk.previous != 0)
            JoinWithNext(heap, chunk.previous);
        return 0;
    }
    return kNoMemory;
}

} // namespace redeye
