/*
 * Draws the pixels of one layer into the existing blocks of another, block by block. DrawLayerInto
 * gathers masks, opacity and palette with SourceOf and passes them to DrawSourceInto, or to
 * DrawOverlay, which builds its result from several DrawSourceInto calls. Behind these,
 * SourceDrawing locks blocks and fills in a RowKernelParams for each piece on the calling thread,
 * then has DrawRows run on the pieces in parallel. The jobs hold bare pointers, so locks, lookup
 * tables and coverage buffers must outlive the drawing. TileBlockOverLayer uses the same DrawRows,
 * with tables that repeat the tile.
 */
#include "imaging/render/layer_blending.h"

#include "imaging/document/masks.h"
#include "imaging/pixels/blend_rows.h"
#include "imaging/pixels/blend_tables.h"
#include "imaging/pixels/run_mask.h"
#include "imaging/render/row_kernels.h"
#include "imaging/render/zoom_levels.h"
#include "platform/parallel.h"

// ---- From one scale to another

static int32_t Down(int32_t value, int32_t factor, int32_t divisor) {
    // The product is made in 64 bits, since a coordinate times a factor may not fit in 32.
    return static_cast<int32_t>(DivideDown(int64_t{value} * factor, divisor));
}

static int32_t Up(int32_t value, int32_t factor, int32_t divisor) {
    return static_cast<int32_t>(DivideUp(int64_t{value} * factor, divisor));
}

// Rounds outwards, so that each source pixel touched is included. At a scale of 2/1, target
// columns 3 to 5 need 1.5 to 2.5 of the source, which becomes 1 to 3.
RECT ToSource(const RECT& rect, ZoomFactor scale) {
    const int32_t n = scale.numerator, d = scale.denominator;
    return {Down(rect.left, d, n), Down(rect.top, d, n), Up(rect.right, d, n), Up(rect.bottom, d, n)};
}

// Both edges round up, which matches the lookup that rounds down: a target pixel belongs to
// exactly one source pixel, and neighbouring source rectangles make neighbouring targets without
// gap or overlap. At 3/2, source column 0 makes target columns 0 and 1, and source column 1 makes
// column 2. When reducing, the result can be empty.
RECT ToTarget(const RECT& rect, ZoomFactor scale) {
    const int32_t n = scale.numerator, d = scale.denominator;
    return {Up(rect.left, n, d), Up(rect.top, n, d), Up(rect.right, n, d), Up(rect.bottom, n, d)};
}

// ---- Masks

static bool IsByteMask(const CLayer* mask) {
    return mask && mask->contentKind != kContentOutline && mask->bitsPerPixel == kPixel8;
}

// Starts from the mask's coverage and then lowers it by the extra mask. The buffer needs `step`
// bytes for each row of `part`.
void ReadCoverage(const LayerMasks& masks, const RECT& part, uint8_t* coverage, ptrdiff_t step) {
    const int32_t width = WidthOf(part), height = HeightOf(part);
    const auto fill = [&](uint8_t* rows, ptrdiff_t rowStep, uint8_t value) {
        for (int32_t y = 0; y < height; ++y)
            zelMemSet(rows + rowStep * y, value, width);
    };
    const bool isOutline = masks.mask && masks.mask->contentKind == kContentOutline;
    if (const CRunMask* runs = isOutline ? RunsOf(*masks.mask) : nullptr) {
        runs->Read(part, coverage, step);
    } else {
        // Pixels that the mask does not supply stay at 255 and are shown in full.
        fill(coverage, step, 255);
        if (IsByteMask(masks.mask))
            masks.mask->ReadPixels(coverage, masks.mask->ToLayer(part), step);
    }
    if (!masks.extra)
        return;
    // Here the start is zero, the reverse of the mask above: what the extra mask does not supply
    // is hidden.
    std::vector<uint8_t> extra(static_cast<size_t>(width) * height);
    if (IsByteMask(masks.extra))
        masks.extra->ReadPixels(extra.data(), masks.extra->ToLayer(part), width);
    for (int32_t y = 0; y < height; ++y) {
        uint8_t* row = extra.data() + static_cast<size_t>(width) * y;
        // Without a mask, SourceOf has already put this opacity into the layer's own, and scaling
        // here would apply it twice.
        if (masks.mask)
            ScaleCoverage(row, masks.extra->opacity, width);
        MaskCoverage(coverage + step * y, row, width);
    }
}

bool IsOverlay(CLayer& layer) {
    int32_t isOverlay = 0;
    // The value stays zero, meaning no overlay, if the call writes nothing.
    layer.GetProperty(kLayerOverlay, &isOverlay, sizeof(isOverlay));
    return isOverlay != 0;
}

// The result refers to the layer, which must outlive it. With an extra mask alone, its opacity is
// multiplied into the layer's; with both masks, ReadCoverage applies it to the coverage instead.
LayerSource SourceOf(CLayer& layer) {
    const LayerMasks masks = MasksOf(layer);
    uint8_t opacity = layer.opacity;
    if (masks.extra && !masks.mask)
        opacity = MulTable[masks.extra->opacity][opacity];
    return {layer, masks, opacity, layer.Palette()};
}

// ---- Drawing

namespace {

// Blocks that are drawn side by side. They stay locked meanwhile.
constexpr size_t kCellsAtOnce = 64;
constexpr int32_t kRowsAtOnce = 256; // larger blocks are drawn in pieces

// Serves for one call of Run. Target blocks are prepared one after another on the calling thread
// and drawn in batches, which limits how many are locked at a time. It keeps a reference to the
// LayerSource, which must live until Run returns.
class SourceDrawing {
public:
    SourceDrawing(CLayer& target, const LayerSource& source, const RECT& rect, ZoomFactor scale)
        : target_(target), source_(source), scale_(scale), isScaled_(scale.numerator != scale.denominator),
          rect_(Intersect(rect, target.rect)) {}

    bool Run() {
        if (IsEmpty(rect_) || !target_.Data() || !source_.layer.Data())
            return false;
        // The tables must be complete before the first cell is prepared, because jobs keep
        // pointers into them. At a scale of 1/2 with rect_.left at 3, columns_ begins with 6, 8,
        // 10.
        if (isScaled_) {
            const int32_t n = scale_.numerator, d = scale_.denominator;
            for (int32_t x = rect_.left; x < rect_.right; ++x)
                columns_.push_back(Down(x, d, n));
            for (int32_t y = rect_.top; y < rect_.bottom; ++y)
                rows_.push_back(Down(y, d, n));
        }
        target_.Data()->ForCellsOf(target_.ToLayer(rect_), [&](int32_t cell) {
            PrepareCell(cell);
            if (cells_.size() == kCellsAtOnce)
                DrawCells();
        });
        // Draws what is left of the last batch.
        DrawCells();
        return isDrawn_;
    }

private:
    // The part of one source block that falls on one target block, at most kRowsAtOnce rows high.
    // It owns the locks and the coverage that its job points to, so it must exist until DrawRows
    // is done.
    struct Piece {
        LockedBlock pixels, mask;
        RECT rect; // what it covers of the target
        std::vector<uint8_t> coverage;
        RowKernelParams job{};
        bool isDrawn = false;
    };

    // One block of the target with the matching block of its mask. Moving a Cell hands over the
    // vector's storage, so the pieces stay where they are and the pointers in their jobs remain
    // good.
    struct Cell {
        LockedBlock block, coverage;
        std::vector<Piece> pieces;
    };

    // Locks everything that a block of the target gets. Locks belong to this thread alone.
    void PrepareCell(int32_t index) {
        const CDataLayer& data = *target_.Data();
        // Missing target blocks are not created.
        if (!data.BlockAt(index))
            return;
        const RECT area = Intersect(target_.ToPicture(data.CellRect(index)), rect_);
        Cell cell;
        CLayer& layer = source_.layer;
        const RECT wanted = Intersect(isScaled_ ? ToSource(area, scale_) : area, layer.rect);
        layer.Data()->ForCellsOf(layer.ToLayer(wanted), [&](int32_t from) {
            const RECT shared = Intersect(layer.ToPicture(layer.Data()->CellRect(from)), wanted);
            const RECT drawn = Intersect(isScaled_ ? ToTarget(shared, scale_) : shared, area);
            // At 1/2, a source block that is one column wide and begins at an odd place makes no
            // target pixel.
            if (IsEmpty(drawn))
                return;
            // A block of 600 rows becomes pieces of 256, 256 and 88, which different threads can
            // draw. Each piece takes a lock of its own on the source block.
            for (int32_t top = drawn.top; top < drawn.bottom; top += kRowsAtOnce) {
                Piece piece;
                piece.pixels = layer.Data()->LockPixels(from, false);
                piece.rect = {drawn.left, top, drawn.right, std::min(top + kRowsAtOnce, drawn.bottom)};
                if (piece.pixels &&
                    BytesPerPixel(piece.pixels->bitsPerPixel) == BytesPerPixel(layer.bitsPerPixel))
                    cell.pieces.push_back(std::move(piece));
            }
        });
        if (cell.pieces.empty())
            return;
        // Has to be known before the lock, which for a block that is wholly replaced does not ask
        // for the old contents.
        const bool isReplaced = Replaces(cell, data.CellRect(index));
        cell.block = data.LockPixels(index, !isReplaced);
        if (isReplaced && !cell.block->Materialise(false)) // what it is filled with need not be written
            throw std::bad_alloc();
        // The mask's block is used only if both layers have the same rectangle and this block has
        // the same bounds in both. PreparePiece addresses the two with the same coordinates.
        const CLayer* under = target_.Mask();
        if (IsByteMask(under) && under->Data() && AreEqual(under->rect, target_.rect) &&
            AreEqual(under->Data()->CellRect(index), data.CellRect(index)))
            cell.coverage = under->Data()->LockPixels(index);
        // Comes after the locks on the target, whose pixel addresses go into the jobs.
        for (Piece& piece : cell.pieces)
            PreparePiece(cell, piece);
        cells_.push_back(std::move(cell));
    }

    // Whether nothing of a block is left when its pieces are drawn.
    bool Replaces(const Cell& cell, const RECT& block) const {
        // A mask, partial opacity or a pair of formats that cannot be drawn would let old pixels
        // remain.
        if (source_.masks.mask || source_.masks.extra || source_.opacity != 255 ||
            !CanDrawRows(source_.layer.bitsPerPixel, target_.bitsPerPixel))
            return false;
        // Counting is enough because the pieces do not overlap: a block of 100 by 50 has 5000
        // pixels, and pieces of 60 by 50 and 40 by 50 bring that to 0. If rect_ covers just a part
        // of the block, something is left and the old pixels are kept.
        int64_t left = int64_t{WidthOf(block)} * HeightOf(block);
        for (const Piece& piece : cell.pieces)
            left -= int64_t{WidthOf(piece.rect)} * HeightOf(piece.rect);
        return left == 0;
    }

    // Fills in the job of a piece. The target is addressed in its layer coordinates, while `read`
    // is in the source's picture coordinates. The piece must not be empty, as the first and last
    // table entries are read.
    void PreparePiece(const Cell& cell, Piece& piece) {
        const RECT drawn = target_.ToLayer(piece.rect);
        RowKernelParams& job = piece.job;
        job.width = WidthOf(drawn);
        job.height = HeightOf(drawn);
        job.target = cell.block->Pixel(drawn.left, drawn.top);
        job.targetStep = cell.block->RowStep();
        job.targetBits = cell.block->bitsPerPixel;
        if (cell.coverage) {
            job.targetCoverage = cell.coverage->Pixel(drawn.left, drawn.top);
            job.targetCoverageStep = cell.coverage->RowStep();
        }
        job.sourceBits = source_.layer.bitsPerPixel;
        job.palette = source_.palette.get();
        job.opacity = source_.opacity;

        RECT read = piece.rect; // what is needed of the source, in its picture coordinates
        if (isScaled_) {
            // The tables begin at rect_, so a piece that starts 30 columns further right starts at
            // entry 30.
            job.columns = columns_.data() + (piece.rect.left - rect_.left);
            job.rows = rows_.data() + (piece.rect.top - rect_.top);
            // The entries ascend, so the first and last bound what is read; the 1 is added because
            // right and bottom edges are excluded.
            read = {job.columns[0], job.rows[0], job.columns[job.width - 1] + 1,
                    job.rows[job.height - 1] + 1};
        }
        job.source = RowsOf(*piece.pixels, source_.layer.ToLayer(read));
        // The tables hold picture coordinates, but the source pointer stands at the corner of
        // `read`. The job needs that corner to get from one to the other, and likewise for the
        // mask.
        job.sourceLeft = job.maskLeft = read.left;
        job.sourceTop = job.maskTop = read.top;
        PrepareMask(piece, read);
    }

    // Uses the mask's own block without copying if it can, otherwise collects the coverage in a
    // buffer of the piece. The job's mask stays unset where nothing is hidden.
    void PrepareMask(Piece& piece, const RECT& read) {
        const LayerMasks& masks = source_.masks;
        if (!masks.mask && !masks.extra)
            return;
        // Usually the mask has the layer's blocks.
        if (!masks.extra && IsByteMask(masks.mask)) {
            if (!masks.mask->Data())
                return;
            const RECT part = masks.mask->ToLayer(read);
            const int32_t cell = masks.mask->Data()->CellAt(part.left, part.top);
            const RECT there = masks.mask->Data()->CellRect(cell);
            // CellAt found the block with the upper left corner, so only the right and lower edges
            // remain to be checked. A part that crosses into another block goes through the buffer
            // below.
            if (cell != kNoCell && part.right <= there.right && part.bottom <= there.bottom) {
                piece.mask = masks.mask->Data()->LockPixels(cell, false);
                if (piece.mask) // without a block nothing is hidden
                    piece.job.mask = RowsOf(*piece.mask, part);
                return;
            }
        }
        piece.coverage.resize(static_cast<size_t>(WidthOf(read)) * HeightOf(read));
        ReadCoverage(masks, read, piece.coverage.data(), WidthOf(read));
        piece.job.mask = {piece.coverage.data(), WidthOf(read), -1};
    }

    static RowSource RowsOf(const CBlock& block, const RECT& part) {
        // A block without data is drawn from its one fill value, so there is no address or row
        // step to give.
        if (!block.data)
            return {nullptr, 0, block.FillValue()};
        return {block.Pixel(part.left, part.top), block.RowStep(), -1};
    }

    // Draws the prepared batch, then marks and unlocks it. Pieces cover separate target pixels and
    // each thread sets the flag of its own piece, so no further locking is needed.
    void DrawCells() {
        // Outlines of grey layers are not drawn where the target's coverage is collected.
        const bool isOutline = source_.masks.mask && source_.masks.mask->contentKind == kContentOutline;
        const bool isLost = isOutline && !isScaled_ && !source_.masks.extra;
        std::vector<Piece*> pieces;
        for (Cell& cell : cells_)
            for (Piece& piece : cell.pieces)
                if (!(isLost && piece.job.targetCoverage && piece.job.targetBits == kPixel8))
                    pieces.push_back(&piece);
        ParallelFor(static_cast<int>(pieces.size()),
                    [&](int i) { pieces[i]->isDrawn = DrawRows(pieces[i]->job); });
        // Runs after all threads are done. Blocks into which no piece was drawn are not marked as
        // modified.
        for (Cell& cell : cells_) {
            const bool isDrawn = std::any_of(cell.pieces.begin(), cell.pieces.end(),
                                             [](const Piece& piece) { return piece.isDrawn; });
            cell.block.SetModified(isDrawn);
            cell.coverage.SetModified(isDrawn);
            isDrawn_ |= isDrawn;
        }
        // Releases the locks, and with them the buffers that the jobs pointed to.
        cells_.clear();
    }

    CLayer& target_;
    const LayerSource& source_;
    const ZoomFactor scale_;
    const bool isScaled_;
    const RECT rect_;
    std::vector<int32_t> columns_, rows_; // the source's for each of the target's in rect_
    std::vector<Cell> cells_;
    bool isDrawn_ = false;
};

// A layer of one colour.
Owned<CLayer> ColorLayer(const RECT& rect, int32_t bitsPerPixel, uint32_t color) {
    auto layer = CLayer::Make(rect);
    layer->bitsPerPixel = bitsPerPixel;
    layer->FillPixels(layer->Bounds(), color);
    return layer;
}

// Shows the layer, flattened over its back colour, through the extra mask, and the colour alone where the
// mask reaches beyond the layer.
bool DrawOverlay(CLayer& target, const LayerSource& source, const RECT& rect, ZoomFactor scale) {
    CLayer& layer = source.layer;
    // Only the extra mask and its opacity apply to the finished picture. The layer's own mask and
    // opacity are used up earlier, when it is flattened over the colour.
    const LayerMasks through{nullptr, source.masks.extra};
    const uint8_t opacity = source.masks.extra->opacity;
    uint32_t color = 0;
    layer.GetProperty(kLayerBackColor, &color, sizeof(color));

    bool isDrawn = false;
    // Clipping first keeps the temporary layers as small as the area that is shown.
    const RECT wanted = ToSource(Intersect(rect, target.rect), scale);
    for (const RECT& piece : Around(source.masks.extra->rect, layer.rect)) {
        const RECT part = Intersect(piece, wanted);
        if (IsEmpty(part))
            continue;
        auto plain = ColorLayer(part, target.bitsPerPixel, color);
        isDrawn |= DrawSourceInto(target, {*plain, through, opacity, nullptr}, rect, scale);
    }
    const RECT inside = Intersect(layer.rect, wanted);
    if (IsEmpty(inside))
        return isDrawn;
    // Nothing of the back colour has to be mixed in here, so no flattened copy is made. The call
    // stands before isDrawn because || would otherwise skip the drawing once a border had been
    // drawn.
    if (!source.masks.mask && layer.opacity == 255)
        return DrawSourceInto(target, {layer, through, opacity, source.palette}, rect, scale) || isDrawn;
    auto flat = ColorLayer(inside, layer.bitsPerPixel, color);
    // Flattening is done at the layer's own size; the scale is applied once, when the result goes
    // to the target.
    DrawSourceInto(*flat, {layer, {source.masks.mask, nullptr}, layer.opacity, source.palette}, inside,
                   {1, 1});
    return DrawSourceInto(target, {*flat, through, opacity, source.palette}, rect, scale) || isDrawn;
}

} // namespace

bool DrawSourceInto(CLayer& target, const LayerSource& source, const RECT& rect, ZoomFactor scale) {
    // Both numbers are divisors, depending on the direction, so zero must be kept out.
    return scale.numerator > 0 && scale.denominator > 0 && SourceDrawing(target, source, rect, scale).Run();
}

bool DrawLayerInto(CLayer& target, CLayer& layer, const RECT& rect, ZoomFactor scale) {
    const LayerSource source = SourceOf(layer);
    // DrawOverlay reads the extra mask without a check, so layers that have none take the ordinary
    // way even in overlay mode.
    return source.masks.extra && IsOverlay(layer) ? DrawOverlay(target, source, rect, scale)
                                                  : DrawSourceInto(target, source, rect, scale);
}

void TileBlockOverLayer(CLayer& layer, const RECT* rect, const BlockRecord& tile) {
    const RECT area = layer.ToLayer(rect ? Intersect(*rect, layer.rect) : layer.rect);
    const int32_t width = WidthOf(tile.rect), height = HeightOf(tile.rect);
    // The usual pattern is always locked. Other threads draw with it too, so its lock is left alone.
    const LockedBlock held(tile.data ? nullptr : CBlock::Of(&tile), false);
    // An empty tile must stop here, as its width and height are divisors below.
    if (IsEmpty(area) || width <= 0 || height <= 0 || (!tile.data && !held) || !layer.Data())
        return;
    // Tiles begin at the corner of the picture.
    const auto positions = [](int32_t from, int32_t to, int32_t size) {
        std::vector<int32_t> list;
        // The remainder of a negative number is negative in C++, so the size is added once more.
        // With a size of 8, place -3 gives -3, then 5, and place 0 begins a new tile.
        for (int32_t at = from; at < to; ++at)
            list.push_back((at % size + size) % size);
        return list;
    };
    layer.Data()->ForCellsOf(area, [&](int32_t cell) {
        LockedBlock block = layer.Data()->LockPixels(cell);
        if (!block)
            return;
        // `part` addresses the block, while `place` decides which tile pixel comes first. Taking
        // the latter from the picture lets the pattern run on across blocks.
        const RECT part = Intersect(block->rect, area), place = layer.ToPicture(part);
        const auto columns = positions(place.left, place.right, width);
        const auto rows = positions(place.top, place.bottom, height);
        RowKernelParams job{WidthOf(part), HeightOf(part), block->Pixel(part.left, part.top),
                            block->RowStep(), block->bitsPerPixel};
        // In a bottom-up tile the top row is the last in memory. With 8 rows and a stride of 24,
        // reading starts at byte 168 and goes back 24 a row.
        const bool isBottomUp = tile.kind == kBlockBottomUp;
        if (tile.data)
            job.source = {tile.data + (isBottomUp ? ptrdiff_t{tile.stride} * (height - 1) : 0),
                          isBottomUp ? -ptrdiff_t{tile.stride} : ptrdiff_t{tile.stride}, -1};
        else
            job.source.fill = held->FillValue();
        job.sourceBits = tile.bitsPerPixel;
        job.columns = columns.data();
        job.rows = rows.data();
        block.SetModified(DrawRows(job));
    });
}
