#include "stitch/compose/compositor.h"

#include "stitch/blend/seam_blend.h"
#include "stitch/compose/kept_tiles.h"
#include "stitch/gpu/warp_renderer.h"

#include <algorithm>

namespace {

class Compositor {
public:
    Compositor(StitchSession& session, const CanvasLayout& layout)
        : session_(session), grid_(session.grid), layout_(layout), down_(grid_.mode == kLayoutColumn),
          canvas_(layout.canvas, session.background) {}

    Layer Run() {
        if (session_.projection == kProjectionPlanar)
            DrawFlat();
        else if (session_.projection == kProjectionSphere)
            JoinRows();
        else
            JoinLine(0, canvas_, {0, grid_.mode == kLayoutRing ? 90 : 100});
        if (wrap_.Exists())
            CloseRing({90, 100});
        return std::move(canvas_);
    }

private:
    ComposedPicture& Composed(GridCell cell) { return grid_.GetItem(cell.column, cell.row)->composed; }

    // Warps a picture into a new tile and keeps a copy of it for later changes to its seams.
    Layer Warp(GridCell cell, ProgressBand band) {
        ImageEntry& entry = *grid_.GetItem(cell.column, cell.row);
        const bool line = grid_.mode == kLayoutRow || grid_.mode == kLayoutColumn;
        Layer tile;
        {
            LevelPicture source(session_, entry, layout_.level);
            tile = line && warpRenderer ? warpRenderer->Warp(session_, layout_, entry, *source, band)
                                        : WarpPicture(session_, layout_, entry, *source, band);
        }
        if (grid_.mode != kLayoutTiles)
            CutTriple(cell, tile);
        entry.composed.tile = session_.files.Park(tile.image, tile.mask);
        return tile;
    }

    void Crop(Layer& layer, const RECT& rect) {
        Layer cut(rect, session_.background);
        Paste(layer, rect, cut);
        layer = std::move(cut);
    }

    // Where three pictures in a row show the same, the third one gives way.
    void CutTriple(GridCell cell, Layer& tile) {
        if (cell.row + cell.column < 2)
            return;
        const RECT& a = Composed({cell.column - 2 * !down_, cell.row - 2 * down_}).placed;
        const RECT& b = Composed({cell.column - !down_, cell.row - down_}).placed;
        const RECT joined = Intersect(a, b);
        RECT rest = tile.Place();
        (down_ ? rest.top : rest.left) = down_ ? joined.bottom : joined.right;
        if (IsEmpty(Intersect(joined, tile.Place())) || IsEmpty(rest))
            return;
        Composed(cell).placed = rest;
        Crop(tile, rest);
    }

    // Joins the pictures of a row or a column, one after the other. In a ring those across the end of the
    // turn are gathered in an image of their own, and so is every picture after them.
    void JoinLine(int row, Layer& line, ProgressBand band) {
        const int count = down_ ? grid_.rows : grid_.columns;
        const bool isRing = grid_.mode == kLayoutRing;
        for (int i = 0; i < count; i++) {
            const GridCell cell = down_ ? GridCell{0, i} : GridCell{i, row};
            const ProgressBand share{band.At(i, count), band.At(i + 1, count)};
            const int warped = i > 0 ? share.At(2, 5) : share.end;
            Layer tile = Warp(cell, {share.start, warped});
            if (i > 0) {
                ImageEntry& before = *grid_.GetItem(cell.column - !down_, cell.row - down_);
                SeamBlender(session_, wrap_.Exists() ? wrap_ : line, tile)
                    .Blend(Intersect(before.composed.placed, tile.Place()), before, !down_,
                           {warped, share.end});
            }
            if (isRing && tile.Place().right > layout_.circumference && !wrap_.Exists())
                wrap_ = Layer({tile.Place().left, layout_.canvas.top,
                               std::max(tile.Place().right, Composed({count - 1, 0}).placed.right),
                               layout_.canvas.bottom},
                              session_.background);
            Paste(tile, tile.Place(), wrap_.Exists() ? wrap_ : line);
            if (isRing && i == 0)
                first_ = std::move(tile);
        }
    }

    void CloseRing(ProgressBand band) {
        const int turn = layout_.circumference;
        ImageEntry& last = *grid_.GetItem(grid_.columns - 1, 0);
        Paste(wrap_, layout_.canvas, canvas_);

        // What reaches past the end comes round to the beginning, but not as far as the second picture.
        RECT rest = wrap_.Place();
        rest.left = turn;
        if (grid_.columns > 1)
            if (const RECT next = Intersect(first_.Place(), Composed({1, 0}).placed); next.left > 0)
                rest.right = std::min(rest.right, turn + next.left);
        Crop(wrap_, rest);
        wrap_.mask.place = last.composed.wrapped = Moved(rest, -turn, 0);
        last.composed.wrappedTile = session_.files.Park(wrap_.image, wrap_.mask);

        const RECT overlap = Intersect(wrap_.Place(), first_.Place());
        SeamBlender(session_, wrap_, first_).Blend(overlap, last, true, band);
        Paste(first_, overlap, canvas_);
    }

    // Tile grids: each row is joined in a strip, and the strips to the canvas.
    void JoinRows() {
        for (int row = 0; row < grid_.rows; row++) {
            const ProgressBand band{100 * row / grid_.rows, 100 * (row + 1) / grid_.rows};
            RECT& rect = Composed({0, row}).row;
            for (int column = 0; column < grid_.columns; column++)
                rect = Unite(rect, Composed({column, row}).placed);
            const int joined = row == 0 ? band.end : band.At(3, 5);
            Layer strip(rect, session_.background);
            JoinLine(row, strip, {band.start, joined});
            if (row > 0) {
                ImageEntry& above = *grid_.GetItem(0, row - 1);
                SeamBlender(session_, canvas_, strip)
                    .Blend(OverlapInGrid(session_, {0, row - 1}, false), above, false, {joined, band.end});
            }
            Paste(strip, rect, canvas_);
        }
    }

    // Flat pictures only fade into each other.
    void DrawFlat() {
        const int count = grid_.Placed();
        for (int i = 0; i < count; i++) {
            ReportProgress(100 * i / count);
            WarpPlanar(session_, layout_, {i % grid_.columns, i / grid_.columns}, canvas_,
                       {100 * i / count, 100 * (i + 1) / count});
        }
    }

    StitchSession& session_;
    ImageGrid& grid_;
    const CanvasLayout& layout_;
    const bool down_; // a column
    Layer canvas_;
    // In a ring: the pictures across its end, and the first picture as it was warped.
    Layer wrap_, first_;
};

} // namespace

Layer DrawPanorama(StitchSession& session, const CanvasLayout& layout) {
    const BlockRecycling recycling;
    return Compositor(session, layout).Run();
}
