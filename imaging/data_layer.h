// The pixels of a layer: blocks in a grid of equal cells. A cell gets its block when something is written
// into it, so that an untouched layer costs nothing but its grid. Layers may share one data layer.
//
// Cells are counted from 0, row by row. Rectangles are in layer coordinates.
#pragma once

#include "imaging/block.h"

class CLayer;

constexpr int32_t kNoCell = -1;

class CDataLayer final : public CEngineObject {
public:
    explicit CDataLayer(const CLayer& layer);
    ~CDataLayer() override;

    int32_t CellCount() const { return static_cast<int32_t>(cells_.size()); }
    int32_t CellAt(int32_t x, int32_t y) const;
    RECT CellRect(int32_t cell) const; // all zero for no cell

    // Calls back with every cell that a rectangle meets, row by row, left to right.
    template <class Visit>
    void ForCellsOf(const RECT& part, Visit visit) const {
        RECT inside = Intersect(part, {0, 0, width_, height_});
        if (IsEmpty(inside) || cells_.empty())
            return;
        int32_t firstColumn = inside.left / blockWidth_, lastColumn = (inside.right - 1) / blockWidth_;
        for (int32_t row = inside.top / blockHeight_; row <= (inside.bottom - 1) / blockHeight_; ++row)
            for (int32_t column = firstColumn; column <= lastColumn; ++column)
                visit(row * columns_ + column);
    }

    // The cell's block, not locked; null for none.
    CBlock* BlockAt(int32_t cell) const;
    LockedBlock Lock(int32_t cell, bool withPixels = true) const;

    // Takes the block out of the grid; it is free then.
    Owned<CBlock> Take(int32_t cell);

    // Raises kImagingArgument when the block is no cell of the grid. Gives back the block that was there.
    Owned<CBlock> Insert(Owned<CBlock> block);

    // Makes a block for each cell of the rectangle that has none, filled with a byte; -1 leaves it as it is.
    void EnsureBlocks(const RECT& part, int32_t byte);

    // What copies of the layer at other sizes still have to take over, cell by cell.
    void MarkPending(const RECT& part);
    void ClearPendingIn(const RECT& part);
    void ClearPending(int32_t cell);
    RECT Pending(int32_t cell) const;

    // An empty grid for the layer's present size, format and blocks. The pixels are gone.
    void Rebuild(const CLayer& layer);

    // Every block copied; uniform ones stay uniform.
    Owned<CDataLayer> Clone() const;

    void AddUser(HANDLE layer);
    // False when nobody uses it any more.
    bool RemoveUser(HANDLE layer);
    const std::vector<HANDLE>& Users() const { return users_; }

    int32_t BitsPerPixel() const { return bitsPerPixel_; }

private:
    struct GridEntry {
        Owned<CBlock> block;
        RECT pending;
    };

    CDataLayer() : CEngineObject(kObjectDataLayer) {}
    template <class Object, class... Arguments>
    friend Owned<Object> MakeObjectWithRoom(size_t room, Arguments&&... arguments);

    void Describe(const CLayer& layer);
    void BuildGrid();

    int32_t bitsPerPixel_ = 0;
    int32_t blockWidth_ = 0, blockHeight_ = 0;
    int32_t width_ = 0, height_ = 0;
    int32_t columns_ = 0;
    bool isBottomUp_ = false; // order of the rows in blocks that the grid makes itself
    bool isBitmap_ = false;
    std::vector<GridEntry> cells_;
    std::vector<HANDLE> users_;
};
