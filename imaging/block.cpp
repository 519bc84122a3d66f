/*
 * Allocates, locks, fills, copies and frees the rectangles of pixels that layers are made of. A
 * block either has a buffer in a heap or is uniform, with one fill value and no buffer. `data` may
 * be used only under a lock, and the end of the last lock clears it. A lock that asks for pixels
 * gives a uniform block a buffer for the time being; unlocking without a change drops it again,
 * while unlocking with one keeps it and tells the layers that use the block. New blocks come with
 * one lock, which their receiver has to end. The exports look up each record or handle before they
 * use it.
 */
#include "imaging/block.h"

#include "imaging/data_layer.h"
#include "imaging/layer.h"

#include <algorithm>
#include <atomic>
#include <cstdlib>

namespace {

// Set once at start-up. Until then pixels lie in the default heap.
std::atomic<ZelHeap> runHeap{nullptr};

// Bytes that follow the record, by kind.
constexpr size_t kKindRoom[] = {0, 0, 0, 100, 92, 108, 100, 172};

} // namespace

// Builds one pixel, grows it to a row and copies that row to the others. The high byte of the
// value comes first in memory: 0x112233 at 24 bits is stored as 11 22 33. Two-byte and six-byte
// pixels repeat each byte, so 0x80 becomes 0x8080. A negative rowStep fills upwards.
void FillRows(uint8_t* first, ptrdiff_t rowStep, int32_t width, int32_t height, int32_t bitsPerPixel,
              uint32_t value) {
    if (width <= 0 || height <= 0)
        return;
    const uint8_t low = value & 255, middle = value >> 8 & 255, high = value >> 16 & 255, top = value >> 24;
    const size_t pixelSize = BytesPerPixel(bitsPerPixel), rowSize = pixelSize * width;
    uint8_t pixel[8] = {low, low};
    if (pixelSize == 3 || pixelSize == 4) {
        const uint8_t bytes[] = {high, middle, low, top};
        zelMemCopy(pixel, bytes, pixelSize);
    } else if (pixelSize == 6) {
        const uint8_t bytes[] = {high, high, middle, middle, low, low};
        zelMemCopy(pixel, bytes, pixelSize);
    }
    zelMemCopy(first, pixel, pixelSize);
    // Doubles what is done, and source and target never overlap. For 15 bytes of 3-byte pixels it
    // copies 3, 6 and then the last 3.
    for (size_t done = pixelSize; done < rowSize; done *= 2)
        zelMemCopy(first + done, first, std::min(done, rowSize - done));
    for (int32_t row = 1; row < height; ++row)
        zelMemCopy(first + rowStep * row, first, rowSize);
}

// ---- Making and ending

CBlock::CBlock(int32_t blockKind) : BlockRecord{} {
    kind = blockKind;
    // Kept for life, so that the buffer is freed in the heap it came from even if the run heap is
    // set later.
    heap_ = runHeap;
}

CBlock::~CBlock() {
    DropPixels();
}

// Answers null for a kind outside 1 to 7, which would also index past kKindRoom. Size 0 makes a
// block without a buffer. If the heap gives no memory it throws, and the destructor frees what
// there is.
Owned<CBlock> CBlock::Make(size_t size, int32_t kind) {
    if (kind < 1 || kind > 7)
        return nullptr;
    auto block = MakeObjectWithRoom<CBlock>(kKindRoom[kind], kind);
    block->lockCount_ = 1;
    if (size == 0)
        return block;
    block->buffer_ = zelHeapAlloc(block->heap_, size, 0);
    block->data = static_cast<uint8_t*>(zelHeapLock(block->heap_, block->buffer_, 0));
    if (!block->data)
        throw std::bad_alloc();
    block->bufferSize_ = size;
    block->isChanged_ = true;
    return block;
}

// Needs a kind from 1 to 7, for which Make does not answer null. The spare bytes follow the last
// row.
Owned<CBlock> CBlock::MakeFor(const RECT& rect, int32_t bitsPerPixel, int32_t kind, size_t spare) {
    int32_t stride = StrideFor(WidthOf(rect), bitsPerPixel);
    auto block = Make(static_cast<size_t>(stride) * HeightOf(rect) + spare, kind);
    block->rect = rect;
    block->bitsPerPixel = bitsPerPixel;
    block->stride = stride;
    return block;
}

Owned<CBlock> CBlock::MakeUniform(const RECT& rect, int32_t bitsPerPixel, uint32_t value, int32_t kind) {
    auto block = Make(0, kind);
    block->rect = rect;
    block->bitsPerPixel = bitsPerPixel;
    block->stride = StrideFor(WidthOf(rect), bitsPerPixel);
    block->fill_ = value;
    return block;
}

CBlock* CBlock::Of(const BlockRecord* record) {
    if (!record)
        return nullptr;
    // The record lies inside the object, and the object inside a block of the default heap, whose handle is
    // its address.
    auto object = reinterpret_cast<uintptr_t>(static_cast<const CBlock*>(record));
    auto block = Find<CBlock>(reinterpret_cast<HANDLE>(object - kObjectHead));
    return block == record ? block : nullptr;
}

Owned<CBlock> CBlock::Clone() {
    // Locks without asking for pixels, so a uniform source stays uniform.
    LockedBlock source(this, false);
    if (!source)
        throw CodedError(kImagingMemory);
    // A buffer that exists only for the current lock counts as uniform too; the copy then gets the
    // remembered fill and no buffer.
    bool isUniform = !buffer_ || savedFill_ != kNoFill;
    auto copy = Make(isUniform ? 0 : bufferSize_, kind);
    if (isUniform)
        copy->fill_ = savedFill_ != kNoFill ? savedFill_ : fill_;
    else if (HeapLock pixels(heap_, buffer_); pixels) // a caller may have moved `data`
        zelMemCopy(copy->data, pixels.As<uint8_t>(), bufferSize_);
    copy->rect = rect;
    copy->bitsPerPixel = bitsPerPixel;
    copy->stride = stride;
    zelMemCopy(copy.get() + 1, this + 1, kKindRoom[kind]);
    return copy;
}

// ---- Locks

bool CBlock::Lock(bool withPixels) {
    // Only the first lock goes to the heap; nested ones share `data`. On failure the count is not
    // raised, so the caller must not unlock.
    if (lockCount_ == 0 && buffer_) {
        data = static_cast<uint8_t*>(zelHeapLock(heap_, buffer_, 0));
        if (!data)
            return false;
    }
    ++lockCount_;
    if (withPixels) {
        // Kept aside because Materialise clears both fills. If pixels are there already,
        // savedFill_ stays kNoFill, so a second lock with pixels makes them outlast the locks.
        // Without `data` the answer is still true.
        int64_t fill = fill_;
        savedFill_ = kNoFill;
        if (!data) {
            Materialise();
            if (data)
                savedFill_ = fill;
        }
    }
    return true;
}

void CBlock::Unlock(bool modified) {
    if (lockCount_ <= 0)
        return;
    if (modified) {
        if (data) {
            fill_ = savedFill_ = kNoFill;
            isChanged_ = true;
        }
        // Comes before EndLock, so the pixels are still in place while the layers are told.
        Announce();
    }
    EndLock();
}

void CBlock::UnlockQuietly() {
    if (lockCount_ <= 0)
        return;
    savedFill_ = kNoFill;
    isChanged_ = true;
    EndLock();
}

void CBlock::EndLock() {
    if (--lockCount_ > 0)
        return;
    // A block of fill 5 that was locked with pixels and not modified gets its 5 back here and
    // loses the buffer. Otherwise the heap learns whether any of the nested locks changed it.
    if (data && buffer_ && savedFill_ != kNoFill) {
        fill_ = savedFill_; // only this lock needed the pixels
        DropPixels();
    } else if (data && buffer_) {
        zelHeapUnlock(heap_, buffer_, isChanged_);
    }
    savedFill_ = kNoFill;
    isChanged_ = false;
    data = nullptr;
}

void CBlock::DropPixels() {
    if (!buffer_)
        return;
    if (data)
        zelHeapUnlock(heap_, buffer_, 0);
    zelHeapFree(heap_, buffer_);
    buffer_ = nullptr;
    bufferSize_ = 0;
    data = nullptr;
}

void CBlock::Announce() {
    if (!owner)
        return;
    // A copy, since a notice may change the list. Each handle is looked up anew, so layers that
    // have ended are skipped.
    auto users = owner->users;
    for (HANDLE user : users) {
        if (auto layer = Find<CLayer>(user)) {
            RECT changed = layer->ToPicture(rect);
            layer->Notify(kNoticePixels, &changed);
        }
    }
}

// ---- Pixels

void CBlock::Materialise(bool fill) {
    if (data || buffer_ || (kind != kBlockTopDown && kind != kBlockBottomUp) || IsEmpty(rect))
        return;
    int32_t newStride = StrideFor(WidthOf(rect), bitsPerPixel);
    size_t size = static_cast<size_t>(newStride) * HeightOf(rect);
    buffer_ = zelHeapAlloc(heap_, size, 0);
    data = static_cast<uint8_t*>(zelHeapLock(heap_, buffer_, 0));
    if (!data) {
        DropPixels();
        return;
    }
    stride = newStride;
    bufferSize_ = size;
    isChanged_ = true;
    // Runs after `data` and stride are set, which FillRect needs, and before the fills are
    // cleared. Callers that pass false get zeros.
    if (fill && FillValue() != 0) // new memory is 0
        FillRect(rect, FillValue());
    fill_ = savedFill_ = kNoFill;
}

void CBlock::BecomeUniform(uint32_t value) {
    // Somebody besides the caller holds a lock and may be using `data`, so the buffer must stay
    // and is painted instead.
    if (lockCount_ > 1 && data) {
        FillRect(rect, value);
        return;
    }
    DropPixels();
    data = nullptr;
    fill_ = value;
    savedFill_ = kNoFill;
}

bool CBlock::Holds(int32_t bits) const {
    int64_t rowSize = int64_t{WidthOf(rect)} * BytesPerPixel(bits), step = std::abs(int64_t{stride});
    if (!data && !buffer_)
        return true;
    // The last row needs only its pixels, not a full stride: 3 rows of 10 pixels at 24 bits with
    // stride 32 need 32 * 2 + 30 = 94 bytes.
    return step >= rowSize &&
           (!buffer_ || step * (HeightOf(rect) - 1) + rowSize <= static_cast<int64_t>(bufferSize_));
}

void CBlock::FillRect(const RECT& part, uint32_t value) {
    RECT inside = Intersect(part, rect);
    if (data && !IsEmpty(inside))
        FillRows(Pixel(inside.left, inside.top), RowStep(), WidthOf(inside), HeightOf(inside), bitsPerPixel,
                 value);
}

void CBlock::WriteRect(const RECT& part, const uint8_t* source, ptrdiff_t sourceStep) {
    RECT inside = Intersect(part, rect);
    if (!data || IsEmpty(inside))
        return;
    size_t pixelSize = BytesPerPixel(bitsPerPixel);
    // Skips what was clipped at the top and left. If `part` starts at 10 and the block at 16, that
    // is 6 pixels, or 18 bytes at 24 bits.
    source +=
        sourceStep * (inside.top - part.top) + static_cast<ptrdiff_t>(pixelSize) * (inside.left - part.left);
    for (int32_t y = inside.top; y < inside.bottom; ++y, source += sourceStep)
        zelMemCopy(Pixel(inside.left, y), source, pixelSize * WidthOf(inside));
}

// Does not clip, so `part` must lie within the block. A block with a buffer has to be locked, or
// it would be read as uniform.
void CBlock::ReadRect(const RECT& part, uint8_t* target, ptrdiff_t targetStep) const {
    if (!data) {
        FillRows(target, targetStep, WidthOf(part), HeightOf(part), bitsPerPixel, FillValue());
        return;
    }
    size_t rowSize = static_cast<size_t>(BytesPerPixel(bitsPerPixel)) * WidthOf(part);
    for (int32_t y = part.top; y < part.bottom; ++y, target += targetStep)
        zelMemCopy(target, Pixel(part.left, y), rowSize);
}

// ---- The pattern under see-through areas

BlockRecord* CheckerTile() {
    struct Tile {
        Tile() : pixels(128 * 384), block(CBlock::Make(0, kBlockTopDown)) {
            for (int y = 0; y < 128; ++y)
                for (int x = 0; x < 128; ++x) {
                    bool isWhite = (x / 8 + y / 8) % 2 == 0;
                    // Squares of 8 pixels. The darker ones alternate between 198 and 206 by
                    // column, 202 on average.
                    uint8_t grey = isWhite ? 255 : x % 2 == 0 ? 198 : 206;
                    std::fill_n(&pixels[y * 384 + x * 3], 3, grey);
                }
            block->rect = {0, 0, 128, 128};
            block->bitsPerPixel = kPixel24;
            block->stride = 384;
            // Points into the vector while buffer_ stays null, so DropPixels leaves it alone. The
            // lock from Make is never ended; without it, the first Lock and Unlock by a user would
            // clear `data` for good.
            block->data = pixels.data();
        }
        std::vector<uint8_t> pixels;
        Owned<CBlock> block;
    };
    static Tile tile;
    return tile.block.get();
}

// ---- Exports

int32_t zelInitRunHeap(ZelHeap heap) {
    ZelHeap none = nullptr;
    // Only the first heap is taken and answers 1; null and later ones answer 0.
    return heap && runHeap.compare_exchange_strong(none, heap);
}

BlockRecord* zelCreateBlock(int64_t size, int32_t kind, int32_t* error) {
    return AnswerOrError(error, [&]() -> BlockRecord* {
        if (size < 0)
            throw CodedError(kImagingArgument);
        return CBlock::Make(size, kind).release();
    });
}

BlockRecord* zelCloneBlock(const BlockRecord* block, int32_t* error) {
    return AnswerOrError(error, [&]() -> BlockRecord* {
        CBlock* source = CBlock::Of(block);
        return source ? source->Clone().release() : nullptr;
    });
}

int32_t zelDestroyBlock(BlockRecord* block) {
    return Answer([&] {
        CBlock* found = CBlock::Of(block);
        // A block that belongs to a layer is left as it is, and the answer is 0 all the same.
        if (found && !found->owner)
            DestroyObject(found);
        return 0;
    });
}

BlockRecord* zelInsertBlock(BlockRecord* block, HANDLE layer, int32_t* error) {
    return AnswerOrError(error, [&]() -> BlockRecord* {
        CBlock* inserted = CBlock::Of(block);
        auto target = Find<CLayer>(layer);
        if (!inserted || !target)
            return nullptr;
        if (inserted->owner)
            throw CodedError(kImagingArgument);
        Owned<CBlock> owned(inserted);
        Owned<CBlock> replaced;
        try {
            replaced = target->InsertBlock(std::move(owned));
        } catch (...) {
            owned.release(); // a refused block stays the caller's
            throw;
        }
        // The caller gets it with a lock, as from zelCreateBlock.
        if (replaced)
            replaced->Lock();
        return replaced.release();
    });
}

BlockRecord* zelLockBlock(HANDLE layer, int32_t x, int32_t y, int32_t* error) {
    return AnswerOrError(error, [&]() -> BlockRecord* {
        auto found = Find<CLayer>(layer);
        return found ? found->LockAt(x, y).Release() : nullptr;
    });
}

int32_t zelUnlockBlock(BlockRecord* block, int32_t modified) {
    return Answer([&] {
        if (CBlock* found = CBlock::Of(block))
            found->Unlock(modified != 0);
        return 0;
    });
}

int32_t zelEnumBlocks(HANDLE layer, EnumBlockCallback callback, void* user) {
    return Answer([&] {
        for (int32_t cell = 0;; ++cell) {
            // The callback may change the layer, or end it.
            auto found = Find<CLayer>(layer);
            CDataLayer* data = found ? found->Data() : nullptr;
            if (!callback || !data || cell >= data->CellCount())
                return int32_t{0};
            BlockRecord* block = data->Lock(cell).Release();
            if (!block)
                continue;
            int32_t goesOn = callback(block, user);
            // Looks the record up again, as the callback may have destroyed the block. Passing 1
            // announces each visited block as changed, and one with pixels is no longer uniform
            // afterwards. A callback that answers 0 ends the walk with kImagingFailed.
            zelUnlockBlock(block, 1);
            if (!goesOn)
                return int32_t{kImagingFailed};
        }
    });
}

int32_t zelDiscardBlock(void*, void*) {
    return 0;
}
