// Private: the pixels of a layer: blocks in a grid of equal cells. A cell gets its block when something is
// written into it, so that an untouched layer costs nothing but its grid. Layers may share one data layer.
//
// Cells are counted from 0, row by row. Rectangles are in layer coordinates.
#pragma once

#include "imaging/document/block.h"

constexpr int32_t kNoCell = -1;

// What the pixels of a layer look like.
struct GridShape {
    int32_t width, height;
    int32_t blockWidth, blockHeight;
    int32_t bitsPerPixel;
    bool isBottomUp; // order of the rows in blocks that the grid makes itself
    bool isBitmap;   // one block, with room behind its last row
};

class CDataLayer final : public CObjectOf<ZelPixelStore> {
public:
    explicit CDataLayer(const GridShape& shape);

    const GridShape& Shape() const { return shape_; }

    int32_t CellCount() const { return static_cast<int32_t>(cells_.size()); }
    int32_t CellAt(int32_t x, int32_t y) const;
    RECT CellRect(int32_t cell) const; // all zero for no cell

    // Calls back with every cell that a rectangle meets, row by row, left to right.
    template <class Visit>
    void ForCellsOf(const RECT& part, Visit visit) const {
        RECT inside = Intersect(part, {0, 0, shape_.width, shape_.height});
        if (IsEmpty(inside))
            return;
        int32_t firstColumn = inside.left / shape_.blockWidth;
        int32_t lastColumn = (inside.right - 1) / shape_.blockWidth;
        int32_t lastRow = (inside.bottom - 1) / shape_.blockHeight;
        for (int32_t row = inside.top / shape_.blockHeight; row <= lastRow; ++row)
            for (int32_t column = firstColumn; column <= lastColumn; ++column)
                visit(row * columns_ + column);
    }

    // The cell's block, not locked; null for none.
    CBlock* BlockAt(int32_t cell) const;
    LockedBlock Lock(int32_t cell, bool toWrite = true) const;
    // The same for work whose result is kept: a block whose pixels cannot be had must not pass for an empty
    // cell, and raises kImagingMemory.
    LockedBlock LockPixels(int32_t cell, bool toWrite = true) const;

    // Takes the block out of the grid; it is free then.
    Owned<CBlock> Take(int32_t cell);

    // Raises kImagingArgument when the block is no cell of the grid. A block that is
    // refused stays with the caller. Gives back the one that was there.
    Owned<CBlock> Insert(Owned<CBlock>&& block);

    // Makes a block for each cell of the rectangle that has none, filled with a byte; -1 counts as 0.
    void EnsureBlocks(const RECT& part, int32_t byte);

    // What copies of the layer at other sizes still have to take over, cell by cell.
    void MarkPending(const RECT& part);
    void ClearPendingIn(const RECT& part);
    void ClearPending(int32_t cell);
    RECT Pending(int32_t cell) const;

    // An empty grid of another shape. The pixels are gone.
    void Rebuild(const GridShape& shape);

    // Every block copied; uniform ones stay uniform.
    Owned<CDataLayer> Clone() const;

    bool HasBlocks() const { return blockCount_ > 0; }
    bool IsWhole() const { return blockCount_ == CellCount(); }

    // The layers that show these pixels.
    std::vector<ZelLayer*> users;

private:
    struct GridEntry {
        Owned<CBlock> block;
        RECT pending;
    };

    void AnnounceWholeness();

    GridShape shape_;
    int32_t columns_;
    int32_t blockCount_ = 0;
    std::vector<GridEntry> cells_;
};
