// Private. The drivers of the operations: they walk a layer block by block, spread the work over the cores,
// and report and ask for cancel on the caller's thread in the order of the blocks. Rectangles are in layer
// coordinates. Choose the first that will do:
//
//   MapPixels    a pixel depends on itself and its place
//   DrawBlocks   a pixel depends on others, near or far
//   ScanBlocks   measures and makes nothing
//   FillBlocks   the result has another size or format, or pixels and mask are made together
//   FilterTiles  (tile_walk.h) the borders of large tiles, or their order, show in the result
#pragma once

#include "ops/frame/layer_reader.h"
#include "ops/frame/progress.h"

#include <span>
#include <vector>

namespace ops {

enum class Order {
    kAnyCore,
    kInTurn, // on the caller's thread, row by row from left to right: for random numbers and other state
};

struct Walk {
    Progress progress;
    Order order = Order::kAnyCore;
    int32_t cancelEvery = 15; // blocks of a row, starting with its first

    // Comes after each block in place of the report.
    std::function<void(int64_t done, int64_t total)> afterBlock = {};
};

// ---- A new layer like the source

enum class EmptyCells { kStayEmpty, kCountAsBlack };

// The block holds the source's pixels and is changed in place. The mask is copied.
using PixelWork = std::function<void(const Pixels& block)>;
OwnedLayer MapPixels(ZelLayer* layer, const Walk& walk, const PixelWork& change,
                     EmptyCells emptyCells = EmptyCells::kStayEmpty);

enum class Masking { kCopy, kFilter };

// kCopy under the layer's coverage lock, else kFilter.
Masking MaskingByLock(ZelLayer* layer);

// The block is 0 at first. With kFilter the work also gets each block of the mask, right after the layer's,
// with a reader of the mask.
using DrawWork = std::function<void(const Pixels& block, const LayerReader& source)>;
OwnedLayer DrawBlocks(ZelLayer* layer, const Walk& walk, const DrawWork& draw,
                      Masking masking = Masking::kCopy);

// ---- Only reading

// Gets a copy of every block that exists. PerCore keeps counters apart.
void ScanBlocks(ZelLayer* layer, const Walk& walk, const PixelWork& scan);

// ---- The parts that the above are made of

// Like the layer, without pixels. Its mask, if any, is a copy or still to be filled.
OwnedLayer EmptyResult(ZelLayer* layer, Masking masking);

// New blocks for one cell of a layer and of its mask.
class Cell {
public:
    Cell(const RECT& rect, int32_t bitsPerPixel) : rect(rect), bitsPerPixel_(bitsPerPixel) {}

    // Each makes its block when it is first asked for. A cell whose block is never asked for stays as it is.
    const FreeBlock& Block();
    const FreeBlock& MaskBlock();

    void InsertInto(ZelLayer* layer);

    const RECT rect;

private:
    const int32_t bitsPerPixel_;
    FreeBlock block_, maskBlock_;
};

using CellWork = std::function<void(Cell& cell)>;

// Gives blocks to a layer of the caller's own, and to its mask.
void FillBlocks(ZelLayer* target, const Walk& walk, const CellWork& fill);

// The same for some cells, on all cores and without callbacks.
void FillCells(ZelLayer* target, std::span<const RECT> cells, const CellWork& fill);

// The cells of an area whose corner is a cell's, row by row.
std::vector<RECT> CellsOf(const RECT& area, SIZE cellSize);

// Hands out the cells of a layer, some at a time, on the caller's thread.
void WalkCells(ZelLayer* layer, const Walk& walk, const std::function<void(std::span<const RECT>)>& work);

// ParallelFor, but a single item leaves the cores to the loops inside it.
void Spread(size_t count, const std::function<void(int)>& work);

} // namespace ops
