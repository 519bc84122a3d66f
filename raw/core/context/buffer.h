// Private to raw/. Owned memory, and how a lack of it becomes a status.
#pragma once

#include "platform/system/memory.h"
#include "raw/records.h"

#include <algorithm>
#include <cstddef>
#include <cstdlib>
#include <memory>
#include <new>
#include <type_traits>
#include <utility>

namespace raw {

static_assert(alignof(std::max_align_t) >= 16, "vector code relies on the heap's alignment");

// A 16-byte aligned array that is never copied by accident and never throws. It is empty or owns its block.
template <typename T>
class Buffer {
    static_assert(std::is_trivial_v<T>);

public:
    using ReleaseFunction = void (*)(void*);

    // Replaces the block by a zeroed one. A failure keeps the old block.
    [[nodiscard]] bool Allocate(size_t count) {
        T* block = static_cast<T*>(std::calloc(std::max<size_t>(count, 1), sizeof(T)));
        if (!block)
            return false;
        PreferLargePages(block, count * sizeof(T));
        Adopt(block, count, std::free);
        return true;
    }

    // Keeps the block, and what is in it, if it is large enough.
    [[nodiscard]] bool Reserve(size_t count) { return (block_ && count_ >= count) || Allocate(count); }

    // Only for host memory. A failure keeps the old block.
    [[nodiscard]] bool CopyFrom(const Buffer& other) {
        Buffer copy;
        if (other && !copy.Allocate(other.size()))
            return false;
        std::copy_n(other.data(), other.size(), copy.data());
        *this = std::move(copy);
        return true;
    }

    // Takes over a block from elsewhere, such as device or page-locked memory.
    void Adopt(T* block, size_t count, ReleaseFunction release) {
        block_ = {block, release};
        count_ = count;
    }

    void Release() { block_.reset(); }

    explicit operator bool() const { return block_ != nullptr; }
    T* data() { return block_.get(); }
    const T* data() const { return block_.get(); }
    size_t size() const { return block_ ? count_ : 0; }
    size_t bytes() const { return size() * sizeof(T); }
    T& operator[](size_t index) { return data()[index]; }
    const T& operator[](size_t index) const { return data()[index]; }

private:
    std::unique_ptr<T, ReleaseFunction> block_{nullptr, std::free};
    size_t count_ = 0;
};

// Runs work that fills containers. Every export that does so goes through here, so that nothing is thrown.
template <typename Work>
int32_t CatchingOutOfMemory(Work work) {
    try {
        return work();
    } catch (const std::bad_alloc&) {
        return kIspOutOfMemory;
    }
}

} // namespace raw
