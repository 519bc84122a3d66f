// Pixels of a layer by rectangles.
#include "imaging/document/layer.h"
#include "imaging/document/masks.h"

#include <algorithm>

// ---- The pixel store

GridShape CLayer::Shape() const {
    // Describes the grid that the fields ask for now; an existing store keeps its own shape until
    // RebuildGrid. A layer of 600 x 300 with blocks of 256 x 256 has three columns and two rows,
    // the last ones cut off by the layer's edge.
    int32_t width = std::max(WidthOf(rect), 0), height = std::max(HeightOf(rect), 0);
    return {width,
            height,
            isBitmap ? std::max(width, 1) : blockWidth,
            isBitmap ? std::max(height, 1) : blockHeight,
            bitsPerPixel,
            contentKind != kContentRaster,
            isBitmap};
}

CDataLayer& CLayer::EnsureData() {
    if (!data_) {
        GridShape shape = Shape();
        // For a bitmap the shape follows the rectangle and not the fields, so the fields are
        // brought into line with it.
        blockWidth = shape.blockWidth;
        blockHeight = shape.blockHeight;
        auto made = MakeObject<CDataLayer>(shape);
        // Entered while the store still has an owner, so that it is freed if the list cannot grow.
        made->users.push_back(Handle());
        data_ = made.release();
    }
    return *data_;
}

void CLayer::UseData(CDataLayer* data) {
    // Must come first: the layer would otherwise be entered twice and then struck out altogether,
    // and its store destroyed while in use.
    if (data == data_)
        return;
    if (data)
        data->users.push_back(Handle());
    CDataLayer* old = std::exchange(data_, data);
    if (!old)
        return;
    std::erase(old->users, Handle());
    // Nobody else ends a store that layers use, so the last user has to.
    if (old->users.empty())
        DestroyObject(old);
}

void CLayer::RebuildGrid() {
    if (!data_)
        return;
    // A shared store with blocks is left to the other layers and this one starts an empty one. A
    // shared store without blocks is rebuilt in place and stays shared.
    if (data_->users.size() > 1 && data_->HasBlocks())
        UseData(MakeObject<CDataLayer>(Shape()).release()); // the others keep their pixels
    else
        data_->Rebuild(Shape());
}

Owned<CBlock> CLayer::InsertBlock(Owned<CBlock>&& block) {
    // Only while there is no store can the block sizes still follow a block. It has to start at
    // the top left, lie inside the layer and have its format.
    if (!data_ && !isBitmap && block->rect.left == 0 && block->rect.top == 0 && !IsEmpty(block->rect) &&
        block->rect.right <= WidthOf(rect) && block->rect.bottom <= HeightOf(rect) &&
        block->Holds(bitsPerPixel)) {
        GridShape usual = Shape();
        // In a layer 600 wide with blocks of 256, a first block 200 wide makes the block width
        // 200. In a layer 100 wide, a block of 100 is just the usual one cut off, and 256 stays.
        if (block->rect.right != std::min(usual.blockWidth, usual.width))
            blockWidth = block->rect.right;
        if (block->rect.bottom != std::min(usual.blockHeight, usual.height))
            blockHeight = block->rect.bottom;
    }
    return EnsureData().Insert(std::move(block));
}

void CLayer::AddBlock(Owned<CBlock> block) {
    // Remembered because the move empties `block`; the grid owns it afterwards and keeps it alive
    // for the Unlock.
    CBlock* added = block.get();
    InsertBlock(std::move(block));
    added->Unlock(true);
}

bool CLayer::EnsureBlocks(const RECT& pictureRect, int32_t byte) {
    // Stays in picture coordinates, because the masks have places of their own and cut it to their
    // rectangles themselves.
    RECT part = Intersect(pictureRect, rect);
    if (IsEmpty(part))
        return true;
    EnsureData().EnsureBlocks(ToLayer(part), byte);
    CLayer* maskLayer = Mask();
    // An outline has its shape from a matrix and needs no blocks.
    if (maskLayer && maskLayer->contentKind != kContentOutline)
        maskLayer->EnsureBlocks(part, -1);
    if (CLayer* extra = ExtraMask())
        extra->EnsureBlocks(part, -1);
    return true;
}

LockedBlock CLayer::LockAt(int32_t x, int32_t y) const {
    return data_ ? data_->Lock(data_->CellAt(x, y)) : LockedBlock();
}

// ---- Reading and writing

void CLayer::ReadPixels(void* buffer, const RECT& part, ptrdiff_t step) {
    if (contentKind == kContentOutline)
        ReadCoverageRows(*this, static_cast<uint8_t*>(buffer), part, step);
    else
        ReadStoredPixels(buffer, part, step);
}

void CLayer::ReadStoredPixels(void* buffer, const RECT& part, ptrdiff_t step) const {
    if (!data_)
        return;
    // Cuts off what lies outside the layer, but the buffer still belongs to `part`: with a left of
    // -10 and 3 bytes per pixel, column 0 of the layer goes 30 bytes into each row.
    RECT inside = Intersect(part, Bounds());
    ptrdiff_t pixelSize = BytesPerPixel(bitsPerPixel);
    data_->ForCellsOf(inside, [&](int32_t cell) {
        LockedBlock block = data_->LockPixels(cell, false);
        // Blocks that are older than the layer's format are no pixels of this layer.
        if (!block || BytesPerPixel(block->bitsPerPixel) != pixelSize)
            return;
        RECT shared = Intersect(inside, block->rect);
        block->ReadRect(shared,
                        static_cast<uint8_t*>(buffer) + step * (ptrdiff_t{shared.top} - part.top) +
                            pixelSize * (ptrdiff_t{shared.left} - part.left),
                        step);
    });
}

// Calls write(block, shared part, whether that is all of the block) for every cell of a rectangle, with a
// block that is locked but may have no pixel memory.
template <class Write>
void CLayer::ChangePixels(const RECT& part, Write write) {
    RECT inside = Intersect(part, Bounds());
    if (IsEmpty(inside))
        return;
    try {
        CDataLayer& data = EnsureData();
        // The bits per pixel can be changed while there are blocks, and the store then keeps its
        // old format. Rows of another pixel size must not be written into it.
        if (BytesPerPixel(data.Shape().bitsPerPixel) != BytesPerPixel(bitsPerPixel))
            throw CodedError(kImagingNotMade);
        data.ForCellsOf(inside, [&](int32_t cell) {
            RECT cellRect = data.CellRect(cell);
            const bool isNew = !data.BlockAt(cell);
            if (isNew) {
                // A new block covers its whole cell with 0, so that what the write does not reach
                // has a defined value. It comes locked, and is unlocked before the grid takes it.
                auto fresh = CBlock::MakeUniform(cellRect, data.Shape().bitsPerPixel, 0);
                fresh->Unlock(false);
                data.Insert(std::move(fresh));
            }
            LockedBlock block = data.Lock(cell, false);
            RECT shared = Intersect(inside, cellRect);
            // The exception ends the walk over the cells. Those that were written before it stay
            // written.
            if (!block || !write(*block, shared, AreEqual(shared, cellRect)))
                throw std::bad_alloc();
            block.SetModified(isNew ? cellRect : shared); // a new block shows everywhere
        });
    } catch (const std::exception&) {
        // Whatever went wrong above, callers see this one code.
        throw CodedError(kImagingNotMade);
    }
}

void CLayer::WritePixels(const void* buffer, const RECT& part, ptrdiff_t step) {
    auto source = static_cast<const uint8_t*>(buffer);
    ChangePixels(part, [&](CBlock& block, const RECT& shared, bool isWhole) {
        // A block that is covered completely needs none of its old pixels; one that is covered in
        // part has to keep the rest.
        if (!block.Materialise(!isWhole))
            return false;
        block.WriteRect(shared,
                        source + step * (ptrdiff_t{shared.top} - part.top) +
                            BytesPerPixel(bitsPerPixel) * (ptrdiff_t{shared.left} - part.left),
                        step);
        return true;
    });
}

void CLayer::FillPixels(const RECT& part, uint32_t value) {
    ChangePixels(part, [&](CBlock& block, const RECT& shared, bool isWhole) {
        // A single value replaces the pixels and needs no pixel memory. A bitmap is left out,
        // since zelLockDibLayer hands out the memory of its block.
        if (isWhole && !isBitmap) {
            block.BecomeUniform(value);
            return true;
        }
        // Filling a new block, which is uniform 0, with 0 needs no memory either. Another value in
        // a part of it does.
        if (block.IsUniform() && block.FillValue() == value)
            return true;
        if (!block.Materialise())
            return false;
        block.FillRect(shared, value);
        return true;
    });
}

// ---- Exports

int32_t zelGetLayerBits(void* buffer, ZelLayer* layer, int32_t left, int32_t top, int32_t right,
                        int32_t bottom, int32_t stride) {
    return Answer([&] {
        auto found = Find<CLayer>(layer);
        if (found && buffer)
            found->ReadPixels(buffer, {left, top, right, bottom}, stride);
        return 0;
    });
}

int32_t zelSetLayerBits(const void* buffer, ZelLayer* layer, int32_t left, int32_t top, int32_t right,
                        int32_t bottom, int32_t stride, int32_t value) {
    return Answer([&] {
        auto found = Find<CLayer>(layer);
        const RECT part{left, top, right, bottom};
        // Without a buffer the call fills the rectangle with the value instead.
        if (found && buffer)
            found->WritePixels(buffer, part, stride);
        else if (found)
            found->FillPixels(part, static_cast<uint32_t>(value));
        return 0;
    });
}

ZelPixelStore* zelGetDataLayer(ZelLayer* layer) {
    auto found = Find<CLayer>(layer);
    // Does not make a store, and the handle still belongs to the layers that use it.
    return found && found->Data() ? found->Data()->Handle() : nullptr;
}

int32_t zelAttachDataLayer(ZelLayer* layer, ZelPixelStore* dataLayer, void*) {
    return AnswerOr(0, [&] {
        auto found = Find<CLayer>(layer);
        auto data = Find<CDataLayer>(dataLayer);
        if (!found || !data)
            return 0;
        // From here on both layers show the same pixels, and a write through one changes the
        // other.
        found->UseData(data);
        return 1;
    });
}

int32_t zelCopyLayer(ZelLayer* destination, ZelLayer* source, const POINT* origin, const RECT* sourceRect) {
    return AnswerOr(int32_t{kImagingFailed}, [&]() -> int32_t {
        auto from = Find<CLayer>(source), to = Find<CLayer>(destination);
        if (!from || !to || from->bitsPerPixel != to->bitsPerPixel)
            return kImagingArgument;
        RECT area = sourceRect ? Intersect(*sourceRect, from->rect) : from->rect;
        POINT corner = origin ? *origin : POINT{0, 0};
        CDataLayer* data = from->Data();
        // Nothing to copy, or no overlap with the destination. The sums are made in 64 bits
        // because the caller's corner may be any number.
        if (!data || corner.x >= to->rect.right || corner.y >= to->rect.bottom ||
            int64_t{corner.x} + WidthOf(area) <= to->rect.left ||
            int64_t{corner.y} + HeightOf(area) <= to->rect.top)
            return 0;
        // Cut at the right and bottom only; WritePixels and FillPixels leave out what lies beyond
        // the left and top.
        RECT target{corner.x, corner.y, std::min(corner.x + WidthOf(area), to->rect.right),
                    std::min(corner.y + HeightOf(area), to->rect.bottom)};
        // The source's coordinates, moved by this, are the destination's.
        int32_t dx = from->rect.left - area.left + corner.x - to->rect.left;
        // With a source top of 10, an area from 30, a corner at 100 and a destination top of 60,
        // this is 20: source row 20 goes to destination row 40, which is 100 in the picture.
        int32_t dy = from->rect.top - area.top + corner.y - to->rect.top;
        RECT wanted = Moved(to->ToLayer(target), -dx, -dy);
        data->ForCellsOf(wanted, [&](int32_t cell) {
            // A cell without a block is skipped, so the destination keeps what it had there. A
            // uniform block is passed on as a fill, which may spare the destination pixel memory.
            LockedBlock block = data->LockPixels(cell, false);
            if (!block)
                return;
            RECT shared = Intersect(wanted, block->rect), place = Moved(shared, dx, dy);
            if (block->data)
                to->WritePixels(block->Pixel(shared.left, shared.top), place, block->RowStep());
            else
                to->FillPixels(place, block->FillValue());
        });
        return 0;
    });
}

void* zelLockDibLayer(ZelLayer* layer) {
    return AnswerOr<void*>(nullptr, [&]() -> void* {
        auto found = Find<CLayer>(layer);
        if (!found || !found->isBitmap)
            return nullptr;
        found->EnsureBlocks(found->rect, -1);
        // Release keeps the block locked after this call, so that the pointer stays good until
        // zelUnlockDibLayer. Cell 0 is the only one that a bitmap has.
        CBlock* block = found->Data() ? found->Data()->Lock(0).Release() : nullptr;
        return block ? block->data : nullptr;
    });
}

void zelUnlockDibLayer(ZelLayer* layer) {
    // Gives back one lock on cell 0, so it is to be called once for each pointer that
    // zelLockDibLayer gave out.
    auto found = Find<CLayer>(layer);
    if (CBlock* block = found && found->isBitmap && found->Data() ? found->Data()->BlockAt(0) : nullptr)
        block->UnlockQuietly();
}
