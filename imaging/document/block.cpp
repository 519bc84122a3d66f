/*
 * Keeps rectangles of pixels that exist either as pixel memory or as one fill value, and offers
 * them to callers through the zel functions. A lock to write turns a uniform block into real
 * pixels, and the last unlock decides whether they are kept or given up again for the value.
 * Copies share one PixelMemory until one of them is locked to write and gets its own. The lock
 * count, the saved value and the changed flag steer this, so each successful lock needs exactly
 * one unlock, and a block from a Make function already counts one.
 */
#include "imaging/document/block.h"

#include "imaging/document/data_layer.h"
#include "imaging/document/layer.h"

#include <algorithm>
#include <atomic>
#include <cstdlib>

namespace {

// Set once at start-up. Until then pixels lie in the default heap.
std::atomic<ZelHeap> runHeap{nullptr};

// Bytes that follow the record, by kind.
constexpr size_t kKindRoom[] = {0, 0, 0, 100, 92, 108, 100, 172};

// Null when memory runs out.
std::shared_ptr<PixelMemory> CopyOf(PixelMemory& source) {
    auto copy = PixelMemory::Make(runHeap, source.Size());
    uint8_t* to = copy ? copy->Lock() : nullptr;
    // The source is locked only once the target is there, so a failure leaves just the locks to
    // undo that were really taken.
    const uint8_t* from = to ? source.Lock() : nullptr;
    if (from) {
        zelMemCopy(to, from, source.Size());
        source.Unlock(false);
    }
    if (to)
        copy->Unlock(true);
    return from ? copy : nullptr;
}

} // namespace

std::shared_ptr<PixelMemory> PixelMemory::Make(ZelHeap heap, size_t size) {
    HANDLE block = zelHeapAlloc(heap, size, 0);
    return std::shared_ptr<PixelMemory>(block ? new PixelMemory(heap, block, size) : nullptr);
}

void FillRows(uint8_t* first, ptrdiff_t rowStep, int32_t width, int32_t height, int32_t bitsPerPixel,
              uint32_t value) {
    if (width <= 0 || height <= 0)
        return;
    const uint8_t low = value & 255, middle = value >> 8 & 255, high = value >> 16 & 255, top = value >> 24;
    const size_t pixelSize = BytesPerPixel(bitsPerPixel), rowSize = pixelSize * width;
    // Formats of 8 and 16 bits repeat the low byte. The wider ones below go from high to low:
    // 0x44112233 becomes 11 22 33 at 24 bits and 11 22 33 44 at 32.
    uint8_t pixel[8] = {low, low};
    if (pixelSize == 3 || pixelSize == 4) {
        const uint8_t bytes[] = {high, middle, low, top};
        zelMemCopy(pixel, bytes, pixelSize);
    } else if (pixelSize == 6) {
        const uint8_t bytes[] = {high, high, middle, middle, low, low};
        zelMemCopy(pixel, bytes, pixelSize);
    }
    zelMemCopy(first, pixel, pixelSize);
    // Each pass copies what is already filled. Five pixels of 3 bytes make 15: the passes copy 3,
    // 6 and then the 3 that are left, so source and target never overlap.
    for (size_t done = pixelSize; done < rowSize; done *= 2)
        zelMemCopy(first + done, first, std::min(done, rowSize - done));
    for (int32_t row = 1; row < height; ++row)
        zelMemCopy(first + rowStep * row, first, rowSize);
}

// ---- Making and ending

CBlock::CBlock(int32_t blockKind) : BlockRecord{} {
    kind = blockKind;
    // Taken once, so a block made before the run heap is set goes on using the default heap.
    heap_ = runHeap;
}

CBlock::~CBlock() {
    DropPixels();
    DropReadPixels();
}

Owned<CBlock> CBlock::Make(size_t size, int32_t kind) {
    if (kind < 1 || kind > 7)
        return nullptr;
    auto block = MakeObjectWithRoom<CBlock>(kKindRoom[kind], kind);
    block->lockCount_ = 1;
    if (size == 0)
        return block;
    block->pixels_ = PixelMemory::Make(block->heap_, size);
    block->data = block->pixels_ ? block->pixels_->Lock() : nullptr;
    if (!block->data)
        throw std::bad_alloc();
    // This first lock did not go through Lock(), so the flags are set by hand: Copy() must not
    // share pixels that the maker may be writing, and EndLock() must tell the heap about them.
    block->isWritable_ = block->isChanged_ = true;
    return block;
}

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
    // The address may be anything, so it must not be treated as part of a block before one is found.
    alignas(CBlock) static char place[sizeof(CBlock)];
    // How far the record lies behind the start of a CBlock, measured on raw storage that never
    // holds an object.
    static const ptrdiff_t recordOffset =
        reinterpret_cast<char*>(static_cast<BlockRecord*>(reinterpret_cast<CBlock*>(place))) - place;
    // A block of the default heap has its address for a handle.
    auto handle = reinterpret_cast<uintptr_t>(record) - recordOffset - kObjectHead;
    // Up to here the address was only a number. The lookup decides whether a block lives there,
    // and the comparison makes sure that the record is that block's own.
    auto block = FindAs<CBlock>(reinterpret_cast<ZelEngineObject*>(handle));
    return block == record ? block : nullptr;
}

Owned<CBlock> CBlock::Copy() {
    auto copy = Make(0, kind);
    copy->lockCount_ = 0;
    // Pixels made only for the current lock count as the value they came from, so while savedFill_
    // is set the copy is uniform.
    if (!pixels_ || savedFill_ != kNoFill) {
        copy->fill_ = savedFill_ != kNoFill ? savedFill_ : fill_;
    } else if (isWritable_) {
        // Somebody may be writing under the lock, and sharing would let those writes show in the
        // copy.
        copy->pixels_ = CopyOf(*pixels_);
        if (!copy->pixels_)
            throw std::bad_alloc();
    } else {
        copy->pixels_ = pixels_;
    }
    copy->rect = rect;
    copy->bitsPerPixel = bitsPerPixel;
    copy->stride = stride;
    // The extra words of a kind, 100 bytes for kind 3 for instance, lie right behind the object.
    zelMemCopy(copy.get() + 1, this + 1, kKindRoom[kind]);
    return copy;
}

Owned<CBlock> CBlock::Clone() {
    auto copy = Copy();
    // A uniform source without data gives a clone that is locked only to read and gets no memory.
    // If the source has data, even a uniform copy must get pixels.
    const bool hasPixels = data || !copy->IsUniform();
    if (!copy->Lock(hasPixels) || (hasPixels && !copy->data))
        throw std::bad_alloc();
    return copy;
}

// ---- Locks

bool CBlock::Lock(bool toWrite) {
    if (lockCount_ == 0 && pixels_) {
        data = pixels_->Lock();
        if (!data)
            return false;
    }
    ++lockCount_;
    if (!toWrite)
        return true;
    // Remembered before Materialise() clears it. If data is already there, an outer lock may be
    // using it, so no value is saved and the pixels stay after the last unlock, even if nobody
    // changes them.
    int64_t fill = data ? kNoFill : fill_;
    if (!Materialise() && data) { // these pixels are others' too
        EndLock();
        return false;
    }
    savedFill_ = data ? fill : kNoFill;
    return true;
}

void CBlock::Unlock(bool modified, const RECT* changed) {
    if (lockCount_ <= 0)
        return;
    if (modified) {
        if (data) {
            // This makes the pixels permanent: an outer Unlock(false) no longer finds a value to
            // go back to. A block without data stays uniform, but its layers are told all the
            // same.
            fill_ = savedFill_ = kNoFill;
            isChanged_ = true;
        }
        Announce(changed ? *changed : rect);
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
    // Data without pixels_ lies in memory that the block does not manage, as in CheckerTile(), and
    // needs no unlocking.
    if (data && pixels_ && savedFill_ != kNoFill) {
        fill_ = savedFill_; // only this lock needed the pixels
        DropPixels();
    } else if (data && pixels_) {
        pixels_->Unlock(isChanged_);
    }
    DropReadPixels();
    savedFill_ = kNoFill;
    isWritable_ = isChanged_ = false;
    data = nullptr;
}

void CBlock::DropPixels() {
    // Beside pixels_, data is set only while that memory is locked, so it tells whether there is a
    // lock to give back.
    if (pixels_ && data)
        pixels_->Unlock(false);
    pixels_ = nullptr;
    data = nullptr;
}

void CBlock::DropReadPixels() {
    if (readPixels_)
        readPixels_->Unlock(false);
    readPixels_ = nullptr;
}

void CBlock::Announce(const RECT& changed) {
    if (!owner)
        return;
    for (ZelLayer* user : owner->users) {
        if (auto layer = Find<CLayer>(user)) {
            const RECT shown = layer->ToPicture(changed);
            layer->Notify(kNoticePixels, &shown);
        }
    }
}

// ---- Pixels

bool CBlock::Materialise(bool fill) {
    // Set before anything can fail, so that from here on Copy() copies pixels instead of sharing
    // them.
    isWritable_ = true;
    if (data)
        return StopSharing();
    if ((kind != kBlockTopDown && kind != kBlockBottomUp) || IsEmpty(rect))
        return false;
    int32_t newStride = StrideFor(WidthOf(rect), bitsPerPixel);
    pixels_ = PixelMemory::Make(heap_, static_cast<size_t>(newStride) * HeightOf(rect));
    data = pixels_ ? pixels_->Lock() : nullptr;
    if (!data) {
        pixels_ = nullptr;
        return false;
    }
    stride = newStride;
    isChanged_ = true;
    if (fill && FillValue() != 0) // new memory is 0
        FillRect(rect, FillValue());
    // Cleared only now, since FillValue() above reads fill_. Lock() puts the old value into
    // savedFill_ afterwards if the memory is to last for that lock only.
    fill_ = savedFill_ = kNoFill;
    return true;
}

bool CBlock::StopSharing() {
    if (!pixels_ || pixels_.use_count() == 1) {
        // Whoever gave the pixels up has read them before.
        std::atomic_thread_fence(std::memory_order_acquire);
        return true;
    }
    auto own = CopyOf(*pixels_);
    uint8_t* ownData = own ? own->Lock() : nullptr;
    if (!ownData)
        return false;
    // The old pixels stay locked until the last unlock, because readers under an outer lock may
    // still hold pointers into them. They do not see what is written from now on.
    readPixels_ = std::exchange(pixels_, own);
    data = ownData;
    isChanged_ = true;
    return true;
}

void CBlock::BecomeUniform(uint32_t value) {
    // An outer lock may hold the data pointer, so the memory has to stay and is filled instead.
    if (lockCount_ > 1 && data) {
        if (Materialise())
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
    if (IsUniform())
        return true;
    // The last row needs no padding: 3 x 3 pixels of 8 bits with a stride of 4 fit into 4 * 2 + 3
    // = 11 bytes.
    return step >= rowSize &&
           (!pixels_ || step * (HeightOf(rect) - 1) + rowSize <= static_cast<int64_t>(pixels_->Size()));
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
    // Moves to the pixel for the clipped corner: a part that begins 2 pixels left of a 24-bit
    // block skips 6 bytes in each row.
    source +=
        sourceStep * (inside.top - part.top) + static_cast<ptrdiff_t>(pixelSize) * (inside.left - part.left);
    for (int32_t y = inside.top; y < inside.bottom; ++y, source += sourceStep)
        zelMemCopy(Pixel(inside.left, y), source, pixelSize * WidthOf(inside));
}

void CBlock::ReadRect(const RECT& part, uint8_t* target, ptrdiff_t targetStep) const {
    // A block whose pixels are not locked has no data either and would give 0 here, so lock it
    // before reading.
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
                    // At (8, 0) the sum 1 + 0 is odd, which gives grey 198, and (9, 0) gets 206;
                    // at (8, 8) the sum 2 gives white.
                    bool isWhite = (x / 8 + y / 8) % 2 == 0;
                    uint8_t grey = isWhite ? 255 : x % 2 == 0 ? 198 : 206;
                    std::fill_n(&pixels[y * 384 + x * 3], 3, grey);
                }
            block->rect = {0, 0, 128, 128};
            block->bitsPerPixel = kPixel24;
            block->stride = 384;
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
    // The exchange succeeds only while no heap is set, so a second call gives 0 and changes
    // nothing.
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
        // A block that a data layer holds is left alone, and so is an address that is no block;
        // the answer is 0 in both cases.
        if (found && !found->owner)
            DestroyObject(found);
        return 0;
    });
}

BlockRecord* zelInsertBlock(BlockRecord* block, ZelLayer* layer, int32_t* error) {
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
        // The caller gets the replaced block with a lock of its own, much as from
        // zelCreateBlock().
        if (replaced)
            replaced->Lock();
        return replaced.release();
    });
}

BlockRecord* zelLockBlock(ZelLayer* layer, int32_t x, int32_t y, int32_t* error) {
    return AnswerOrError(error, [&]() -> BlockRecord* {
        auto found = Find<CLayer>(layer);
        // Release() keeps the guard from unlocking; the caller ends the lock with
        // zelUnlockBlock().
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

int32_t zelEnumBlocks(ZelLayer* layer, EnumBlockCallback callback, void* user) {
    return Answer([&] {
        for (int32_t cell = 0;; ++cell) {
            // The callback may change the layer, or end it.
            auto found = Find<CLayer>(layer);
            CDataLayer* data = found ? found->Data() : nullptr;
            if (!callback || !data || cell >= data->CellCount())
                return int32_t{0};
            BlockRecord* block = data->Lock(cell).Release();
            // Empty cells and blocks that cannot be locked are passed over.
            if (!block)
                continue;
            int32_t goesOn = callback(block, user);
            // Unlocked by address, since the callback may have ended the block, which is then not
            // found. The 1 makes each visited block count as changed.
            zelUnlockBlock(block, 1);
            if (!goesOn)
                return int32_t{kImagingFailed};
        }
    });
}

int32_t zelDiscardBlock(void*, void*) {
    return 0;
}
