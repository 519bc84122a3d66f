// Private: a block: one rectangle of pixels, or the promise of one that is filled with a single value and
// gets pixel memory only when somebody locks it. Pixel memory lies in the run heap, which may page it out
// while the block is not locked.
#pragma once

#include "imaging/objects/engine_object.h"
#include "imaging/objects/pixel_memory.h"
#include "platform/numbers.h"
#include "platform/rects.h"

#include <optional>

class CDataLayer;

// Bytes of a pixel in memory.
inline int32_t BytesPerPixel(int32_t bitsPerPixel) {
    return bitsPerPixel <= 8 ? 1 : (bitsPerPixel + 7) / 8;
}

// Bytes from row to row in every block that the engine sizes itself.
inline int32_t StrideFor(int32_t width, int32_t bitsPerPixel) {
    return RowStride(width, 8 * BytesPerPixel(bitsPerPixel));
}

// Fills rows of pixels with one value, 0x00BBGGRR; `value` bits 24 to 31 are the fourth byte of 32-bit
// pixels.
void FillRows(uint8_t* first, ptrdiff_t rowStep, int32_t width, int32_t height, int32_t bitsPerPixel,
              uint32_t value);

class CBlockState : public CEngineObject {
public:
    // The data layer that holds the block; null while it is free.
    CDataLayer* owner = nullptr;

protected:
    CBlockState() : CEngineObject(kObjectBlock) {}

    static constexpr int64_t kNoFill = -1;

    ZelHeap heap_ = nullptr;
    std::shared_ptr<PixelMemory> pixels_;
    std::shared_ptr<PixelMemory> readPixels_; // what readers of this lock still look at
    int64_t fill_ = kNoFill;                  // the value of every pixel while there is no pixel memory
    int64_t savedFill_ = kNoFill;             // what fill_ was before this lock made the pixel memory
    int32_t lockCount_ = 0;
    bool isWritable_ = false; // somebody may be writing under this lock
    bool isChanged_ = false;  // the pixel memory holds what the heap was not told yet
};

// The record comes last, so that words of further kinds can follow it.
class CBlock final : public CBlockState, public BlockRecord {
public:
    explicit CBlock(int32_t blockKind);
    ~CBlock() override;

    // A free block, locked once, with `size` bytes of pixel memory. Null for an unknown kind; raises
    // kImagingMemory.
    static Owned<CBlock> Make(size_t size, int32_t kind);

    // The same with rectangle, format and stride set and as much pixel memory as they need, `spare` bytes
    // more.
    static Owned<CBlock> MakeFor(const RECT& rect, int32_t bitsPerPixel, int32_t kind = kBlockTopDown,
                                 size_t spare = 0);

    // One without pixel memory, filled with a value.
    static Owned<CBlock> MakeUniform(const RECT& rect, int32_t bitsPerPixel, uint32_t value,
                                     int32_t kind = kBlockTopDown);

    // The block that a record belongs to; null for any other address.
    static CBlock* Of(const BlockRecord* record);

    // False when the pixels cannot be had. Locks nest. After a lock to write the data may still be null when
    // memory ran out. A lock only to read is cheaper: a uniform block stays as it is, without data, and a
    // copy goes on sharing its pixels.
    bool Lock(bool toWrite = true);

    // `modified` keeps the pixels and tells the layers that show them. Only a part may have changed.
    void Unlock(bool modified, const RECT* changed = nullptr);

    // Keeps the pixels without telling anybody.
    void UnlockQuietly();

    // A free copy. A uniform block gives a uniform one. Pixels are only copied when either is written.
    Owned<CBlock> Copy();

    // The same, locked once. Its pixels can be written, unless this is a uniform block that has none now.
    Owned<CBlock> Clone();

    // True while the block stands for one value and has no pixel memory.
    bool IsUniform() const { return !data && !pixels_; }
    uint32_t FillValue() const { return static_cast<uint32_t>(fill_ < 0 ? 0 : fill_); }

    // Every pixel gets the value. Pixel memory is given up unless another lock uses it.
    void BecomeUniform(uint32_t value);

    // Gives a locked block of kind 1 or 2 pixel memory that is its own, which stays when the lock ends.
    // Without `fill` a uniform block's pixels are left to the caller. False when memory runs out.
    bool Materialise(bool fill = true);

    // Whether the pixels lie where the record says, for a format of this many bits.
    bool Holds(int32_t bits) const;

    // Row y of the block's rectangle, whatever the order in memory. Only while the data is there.
    uint8_t* Row(int32_t y) const {
        int32_t index = kind == kBlockBottomUp ? rect.bottom - 1 - y : y - rect.top;
        return data + static_cast<ptrdiff_t>(stride) * index;
    }
    uint8_t* Pixel(int32_t x, int32_t y) const {
        return Row(y) + static_cast<ptrdiff_t>(x - rect.left) * BytesPerPixel(bitsPerPixel);
    }
    // Bytes from a row to the one below it.
    ptrdiff_t RowStep() const { return kind == kBlockBottomUp ? -ptrdiff_t{stride} : ptrdiff_t{stride}; }

    // Both clip to the block and need the data. The source is for the top left pixel of the given rectangle.
    void FillRect(const RECT& part, uint32_t value);
    void WriteRect(const RECT& part, const uint8_t* source, ptrdiff_t sourceStep);

    // Copies a part that lies inside the block; a uniform one gives its value.
    void ReadRect(const RECT& part, uint8_t* target, ptrdiff_t targetStep) const;

private:
    void Announce(const RECT& changed);
    void EndLock();
    void DropPixels();
    void DropReadPixels();
    bool StopSharing();
};

// Holds one lock of a block and gives it back at the end of the scope.
class LockedBlock {
public:
    LockedBlock() = default;

    // Locks the block; holds nothing when that fails.
    explicit LockedBlock(CBlock* block, bool toWrite = true)
        : block_(block && block->Lock(toWrite) ? block : nullptr) {}
    LockedBlock(LockedBlock&& other) noexcept
        : block_(std::exchange(other.block_, nullptr)), isModified_(other.isModified_),
          changed_(other.changed_) {}
    LockedBlock& operator=(LockedBlock&& other) noexcept {
        std::swap(block_, other.block_);
        std::swap(isModified_, other.isModified_);
        std::swap(changed_, other.changed_);
        return *this;
    }
    ~LockedBlock() {
        if (block_)
            block_->Unlock(isModified_, changed_ ? &*changed_ : nullptr);
    }

    void SetModified(bool isModified = true) { isModified_ = isModified; }
    // Only in this part.
    void SetModified(const RECT& changed) {
        isModified_ = true;
        changed_ = changed;
    }
    CBlock* Get() const { return block_; }
    CBlock* operator->() const { return block_; }
    CBlock& operator*() const { return *block_; }
    explicit operator bool() const { return block_ != nullptr; }

    // Leaves the lock to the caller.
    CBlock* Release() { return std::exchange(block_, nullptr); }

private:
    CBlock* block_ = nullptr;
    bool isModified_ = false;
    std::optional<RECT> changed_;
};

// The pattern under see-through areas: 128 x 128 pixels of 24 bits, always locked. Null without memory.
BlockRecord* CheckerTile();
