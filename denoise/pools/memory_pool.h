// Private: memory of the library, taken from the caller's pool or from the process heap.
#pragma once

#include "denoise/denoise.h"
#include "platform/errors.h"

#include <utility>

namespace denoise {

// Only memory can run out without a code of its own.
constexpr FailureCodes kFailureCodes{kDenoiseOutOfMemory, kDenoiseOutOfMemory};

// Null when there is no room or the alignment is no power of two. A pool is locked meanwhile: two handles
// may share one.
void* AlignedPoolAlloc(DenoisePool* pool, size_t size, size_t alignment);
void AlignedPoolFree(DenoisePool* pool, void* block);

// Owns an array of plain values on a 16-byte boundary, with 32 readable bytes behind it for vector code.
template <class T>
class PoolArray {
public:
    PoolArray() = default;
    PoolArray(DenoisePool* pool, size_t count)
        : pool_(pool), data_(static_cast<T*>(AlignedPoolAlloc(pool, count * sizeof(T) + 32, 16))) {
        if (!data_)
            throw CodedError(kDenoiseOutOfMemory);
    }
    PoolArray(PoolArray&& other) noexcept : pool_(other.pool_), data_(std::exchange(other.data_, nullptr)) {}
    PoolArray& operator=(PoolArray&& other) noexcept {
        std::swap(pool_, other.pool_);
        std::swap(data_, other.data_);
        return *this;
    }
    ~PoolArray() { AlignedPoolFree(pool_, data_); }

    T* get() const { return data_; }
    T& operator[](size_t index) const { return data_[index]; }
    explicit operator bool() const { return data_ != nullptr; }

private:
    DenoisePool* pool_ = nullptr;
    T* data_ = nullptr;
};

} // namespace denoise
