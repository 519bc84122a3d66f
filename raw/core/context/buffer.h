// Private to raw/. Owned memory, and how failures become statuses.
#pragma once

#include "platform/errors.h"
#include "raw/core/context/blocks.h"
#include "raw/records.h"

#include <algorithm>
#include <cstddef>
#include <cstdlib>
#include <memory>
#include <new>
#include <type_traits>
#include <utility>

namespace raw {

// A 16-byte aligned array that is never copied by accident and never throws. It is empty or owns its block.
template <typename T>
class Buffer {
    static_assert(std::is_trivial_v<T>);

public:
    using ReleaseFunction = void (*)(void*);

    // Replaces the block by a zeroed one. A failure keeps the old block.
    [[nodiscard]] bool Allocate(size_t count) {
        T* block = static_cast<T*>(AllocateBlock(count, sizeof(T)));
        if (!block)
            return false;
        Adopt(block, count, nullptr);
        return true;
    }

    // Keeps the block, and what is in it, if it is large enough.
    [[nodiscard]] bool Reserve(size_t count) { return (block_ && size() >= count) || Allocate(count); }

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
    void Adopt(T* block, size_t count, ReleaseFunction release) { block_ = {block, Owner{release, count}}; }

    void Release() { block_.reset(); }

    explicit operator bool() const { return block_ != nullptr; }
    T* data() { return block_.get(); }
    const T* data() const { return block_.get(); }
    size_t size() const { return block_ ? block_.get_deleter().count : 0; }
    size_t bytes() const { return size() * sizeof(T); }
    T& operator[](size_t index) { return data()[index]; }
    const T& operator[](size_t index) const { return data()[index]; }

private:
    struct Owner {
        ReleaseFunction release; // null for a block of the library's own
        size_t count;

        void operator()(T* block) const { release ? release(block) : FreeBlock(block, count * sizeof(T)); }
    };

    std::unique_ptr<T, Owner> block_;
};

// A failure is thrown where it arises: a lack of memory as std::bad_alloc, any other as a CodedError. Exports
// run their work through here, and so throw nothing. The status is the work's own, if it gives one.
template <typename Work>
int32_t Guarded(Work work) {
    return Answer({kIspOutOfMemory, kIspDamagedFile}, [&]() -> int32_t {
        if constexpr (std::is_void_v<decltype(work())>) {
            work();
            return kIspOk;
        } else {
            return work();
        }
    });
}

// For an export that is called by work.
inline void Require(int32_t status) {
    if (status == kIspOutOfMemory)
        throw std::bad_alloc();
    if (status != kIspOk)
        throw CodedError(status);
}

} // namespace raw
