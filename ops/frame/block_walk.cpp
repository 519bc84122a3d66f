/*
 * Cuts a layer into cells, lets work run on them in batches and puts the blocks it makes into the
 * result. WalkCells sets the pace on the caller's thread: it asks for cancel, hands out a batch
 * and reports cell by cell. FillCells has a batch of cells filled through Spread and only then
 * inserts them, so the target isn't changed while the work runs. MapPixels and DrawBlocks differ
 * in what they put into a cell; ScanBlocks works on copies and fills nothing.
 */
#include "ops/frame/block_walk.h"

#include "platform/parallel.h"

namespace ops {
namespace {

// Enough to keep the cores busy, few enough for a cancel to be heard soon.
constexpr size_t kCellsAtOnce = 64;

} // namespace

void Spread(size_t count, const std::function<void(int)>& work) {
    // A batch of one runs right here, which is how Order::kInTurn stays on the caller's thread.
    if (count == 1)
        work(0);
    else
        ParallelFor(static_cast<int>(count), work);
}

std::vector<RECT> CellsOf(const RECT& area, SIZE cellSize) {
    std::vector<RECT> cells;
    // Cells at the right and bottom are cut to the area: a width of 5 with cells of 2 gives 0 to
    // 2, 2 to 4 and 4 to 5.
    for (int32_t y = area.top; y < area.bottom; y += cellSize.cy)
        for (int32_t x = area.left; x < area.right; x += cellSize.cx)
            cells.push_back(Intersect(RectAt({x, y}, cellSize), area));
    return cells;
}

// The work runs ahead of the callbacks, which come as if the blocks were done one by one.
void WalkCells(ZelLayer* layer, const Walk& walk, const std::function<void(std::span<const RECT>)>& work) {
    const SIZE size = BlockSizeOf(layer);
    const std::vector<RECT> cells = CellsOf(BoundsOf(layer), size);
    const size_t atOnce = walk.order == Order::kInTurn ? 1 : kCellsAtOnce;
    for (size_t i = 0; i < cells.size(); ++i) {
        // Comes before the batch is handed out, so a cancel at the first cell stops all work.
        if (cells[i].left / size.cx % walk.cancelEvery == 0)
            walk.progress.CheckCancel();
        // 100 cells give two batches, 64 at cell 0 and 36 at cell 64; at the other cells the work
        // is already done.
        if (i % atOnce == 0)
            work(std::span(cells).subspan(i, std::min(atOnce, cells.size() - i)));
        if (walk.afterBlock)
            walk.afterBlock(i + 1, cells.size());
        else
            walk.progress.Report(i + 1, cells.size());
    }
}

// ---- Filling

const FreeBlock& Cell::Block() {
    if (!block_.Record())
        block_ = FreeBlock(rect, bitsPerPixel_);
    return block_;
}

const FreeBlock& Cell::MaskBlock() {
    if (!maskBlock_.Record())
        maskBlock_ = FreeBlock(rect, kPixel8);
    return maskBlock_;
}

void Cell::InsertInto(ZelLayer* layer) {
    block_.InsertInto(layer);
    maskBlock_.InsertInto(MaskOf(layer));
}

void FillCells(ZelLayer* target, std::span<const RECT> cells, const CellWork& fill) {
    const int32_t bits = DepthOf(target);
    std::vector<Cell> made;
    made.reserve(cells.size());
    for (const RECT& rect : cells)
        made.emplace_back(rect, bits);
    Spread(made.size(), [&](int i) { fill(made[i]); });
    for (Cell& cell : made)
        cell.InsertInto(target);
}

void FillBlocks(ZelLayer* target, const Walk& walk, const CellWork& fill) {
    WalkCells(target, walk, [&](std::span<const RECT> cells) { FillCells(target, cells, fill); });
}

// ---- Drivers

OwnedLayer EmptyResult(ZelLayer* layer, Masking masking) {
    OwnedLayer result = EmptyLike(layer);
    // A layer without a mask takes the other branch even with kFilter, so no empty mask is
    // attached that has no source.
    if (masking == Masking::kFilter && MaskOf(layer))
        AttachEmptyMask(result);
    else
        CopyMask(layer, result);
    return result;
}

OwnedLayer MapPixels(ZelLayer* layer, const Walk& walk, const PixelWork& change, EmptyCells emptyCells) {
    const LayerReader source(layer);
    OwnedLayer result = EmptyResult(layer, Masking::kCopy);
    FillBlocks(result, walk, [&](Cell& cell) {
        // Returning before Block() is called leaves no block to insert, so the result is empty
        // here too.
        if (emptyCells == EmptyCells::kStayEmpty && !source.HasPixelsIn(cell.rect))
            return;
        const Pixels block = cell.Block().View();
        source.Read(block);
        change(block);
    });
    return result;
}

Masking MaskingByLock(ZelLayer* layer) {
    return PropertyOf(layer, kLayerCoverageLock) ? Masking::kCopy : Masking::kFilter;
}

OwnedLayer DrawBlocks(ZelLayer* layer, const Walk& walk, const DrawWork& draw, Masking masking) {
    const LayerReader source(layer);
    const auto mask = masking == Masking::kFilter ? MaskReader(layer) : nullptr;
    OwnedLayer result = EmptyResult(layer, masking);
    FillBlocks(result, walk, [&](Cell& cell) {
        draw(cell.Block().View(), source);
        if (mask)
            draw(cell.MaskBlock().View(), *mask);
    });
    return result;
}

void ScanBlocks(ZelLayer* layer, const Walk& walk, const PixelWork& scan) {
    const LayerReader source(layer);
    WalkCells(layer, walk, [&](std::span<const RECT> cells) {
        Spread(cells.size(), [&](int i) {
            if (source.HasPixelsIn(cells[i]))
                scan(source.Fetch(cells[i]));
        });
    });
}

} // namespace ops
