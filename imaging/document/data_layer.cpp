/*
 * Cuts a picture into a grid of cells, each of which may hold one block and remembers which part
 * of it copies at other sizes still have to take over. Blocks enter through Insert() and leave
 * through Take(); both keep the block's owner and the block count in step, and tell the layers
 * when the grid becomes whole or stops being so. Locks are handed out as guards that unlock by
 * themselves.
 */
#include "imaging/document/data_layer.h"

#include "imaging/document/layer.h"

#include <algorithm>

CDataLayer::CDataLayer(const GridShape& shape) : CObjectOf(kObjectDataLayer) {
    Rebuild(shape);
}

void CDataLayer::Rebuild(const GridShape& shape) {
    shape_ = shape;
    columns_ = static_cast<int32_t>(DivideUp(shape.width, shape.blockWidth));
    // Old blocks must end here, or resize() would leave them in the first cells of the new grid.
    cells_.clear();
    blockCount_ = 0;
    cells_.resize(static_cast<size_t>(columns_) * DivideUp(shape.height, shape.blockHeight));
    for (int32_t cell = 0; cell < CellCount(); ++cell)
        cells_[cell].pending = CellRect(cell);
}

Owned<CDataLayer> CDataLayer::Clone() const {
    auto copy = MakeObject<CDataLayer>(shape_);
    for (int32_t cell = 0; cell < CellCount(); ++cell) {
        if (!cells_[cell].block)
            continue;
        auto block = cells_[cell].block->Copy();
        // Set directly and not through Insert(), so nothing is announced. The copy's cells stay
        // pending as a whole, whatever the source had left.
        block->owner = copy.get();
        copy->cells_[cell].block = std::move(block);
    }
    copy->blockCount_ = blockCount_;
    return copy;
}

// Layers without some of their blocks are scaled in another way, so all of them looks different.
void CDataLayer::AnnounceWholeness() {
    for (ZelLayer* user : users)
        if (auto layer = Find<CLayer>(user))
            layer->Notify(kNoticeStack, &layer->rect);
}

// ---- Cells

int32_t CDataLayer::CellAt(int32_t x, int32_t y) const {
    // Checked before dividing, because -1 / 128 is 0 and would land in the first cell.
    if (x < 0 || y < 0 || x >= shape_.width || y >= shape_.height)
        return kNoCell;
    return y / shape_.blockHeight * columns_ + x / shape_.blockWidth;
}

RECT CDataLayer::CellRect(int32_t cell) const {
    if (cell < 0 || cell >= CellCount())
        return {};
    // With a 300 x 200 picture and blocks of 128 there are 3 columns; cell 5 starts at (256, 128)
    // and is cut to end at (300, 200).
    int32_t left = cell % columns_ * shape_.blockWidth, top = cell / columns_ * shape_.blockHeight;
    return {left, top, std::min(left + shape_.blockWidth, shape_.width),
            std::min(top + shape_.blockHeight, shape_.height)};
}

CBlock* CDataLayer::BlockAt(int32_t cell) const {
    return cell >= 0 && cell < CellCount() ? cells_[cell].block.get() : nullptr;
}

LockedBlock CDataLayer::Lock(int32_t cell, bool toWrite) const {
    return LockedBlock(BlockAt(cell), toWrite);
}

LockedBlock CDataLayer::LockPixels(int32_t cell, bool toWrite) const {
    LockedBlock block = Lock(cell, toWrite);
    // An empty cell gives an empty guard, but a block without its pixels raises. A lock to write
    // can succeed with null data, so that is checked too.
    if (BlockAt(cell) && (!block || (toWrite && !block->data)))
        throw std::bad_alloc();
    return block;
}

// ---- Blocks in and out

Owned<CBlock> CDataLayer::Take(int32_t cell) {
    if (!BlockAt(cell))
        return nullptr;
    cells_[cell].block->owner = nullptr;
    // Compares the count from before the decrement: only the first block taken from a whole layer
    // is announced.
    if (blockCount_-- == CellCount())
        AnnounceWholeness();
    return std::move(cells_[cell].block);
}

Owned<CBlock> CDataLayer::Insert(Owned<CBlock>&& block) {
    int32_t cell = CellAt(block->rect.left, block->rect.top);
    // The block must cover its cell exactly. This raises before anything is moved or changed, so a
    // refused block stays with the caller.
    if (cell == kNoCell || !AreEqual(block->rect, CellRect(cell)) || !block->Holds(shape_.bitsPerPixel))
        throw CodedError(kImagingArgument);
    block->owner = this;
    block->bitsPerPixel = shape_.bitsPerPixel;
    auto replaced = std::exchange(cells_[cell].block, std::move(block));
    if (replaced)
        replaced->owner = nullptr;
    else if (++blockCount_ == CellCount())
        AnnounceWholeness();
    return replaced;
}

void CDataLayer::EnsureBlocks(const RECT& part, int32_t byte) {
    int32_t kind = shape_.isBottomUp ? kBlockBottomUp : kBlockTopDown;
    // The byte is repeated four times, 0x80 giving 0x80808080, so every channel gets it; a
    // negative one counts as 0.
    uint32_t value = byte < 0 ? 0 : (byte & 255) * 0x01010101u;
    ForCellsOf(part, [&](int32_t cell) {
        if (cells_[cell].block)
            return;
        RECT rect = CellRect(cell);
        Owned<CBlock> block;
        if (shape_.isBitmap) { // its rows are read a little beyond the last pixel
            block = CBlock::MakeFor(rect, shape_.bitsPerPixel, kind, 128);
            if (value)
                block->FillRect(rect, value);
        } else { // pixel memory comes with the first lock
            block = CBlock::MakeUniform(rect, shape_.bitsPerPixel, value, kind);
        }
        CBlock* made = block.get();
        Insert(std::move(block));
        // Comes after Insert(), because the layers are reached through the owner. It also ends the
        // maker's lock, and a uniform block stays uniform.
        made->Unlock(true);
        cells_[cell].pending = rect;
    });
}

// ---- What copies at other sizes still have to take over

void CDataLayer::MarkPending(const RECT& part) {
    ForCellsOf(part, [&](int32_t cell) {
        RECT& pending = cells_[cell].pending;
        pending = Unite(pending, Intersect(part, CellRect(cell)));
    });
}

void CDataLayer::ClearPendingIn(const RECT& part) {
    // The whole cell is cleared, even if the part covers only some of it.
    ForCellsOf(part, [&](int32_t cell) { cells_[cell].pending = {}; });
}

void CDataLayer::ClearPending(int32_t cell) {
    if (cell >= 0 && cell < CellCount())
        cells_[cell].pending = {};
}

RECT CDataLayer::Pending(int32_t cell) const {
    return cell >= 0 && cell < CellCount() ? cells_[cell].pending : RECT{};
}
