#include "stitch/compose/compositor.h"

#include "stitch/blend/seam_blend.h"
#include "stitch/warp/warp.h"

// The picture that this one joins; null for the first.
ImageEntry* Compositor::Before(GridCell cell) {
    return grid_.mode == kLayoutColumn ? grid_.GetItem(cell.column, cell.row - 1)
                                       : grid_.GetItem(cell.column - 1, cell.row);
}

// Warps a picture into a new tile and keeps a copy of it for later changes to its seams.
Layer Compositor::Warp(GridCell cell, ProgressBand band) {
    ImageEntry& entry = *grid_.GetItem(cell.column, cell.row);
    const int index = cell.row * grid_.columns + cell.column;
    const bool line = grid_.mode == kLayoutRow || grid_.mode == kLayoutColumn;
    Layer tile;
    {
        LevelPicture source(session_, entry, layout_.level);
        tile = line && warpRenderer ? warpRenderer->Warp(session_, layout_, index, entry, *source, band)
                                    : WarpPicture(session_, layout_, index, entry, *source, band);
    }
    if (grid_.mode != kLayoutTiles)
        CutTriple(cell, tile);
    session_.files.Park(entry.composed.tile, tile.image, tile.mask);
    return tile;
}

void Compositor::Crop(Layer& layer, const RECT& rect) {
    Layer cut(rect, session_.background);
    Paste(layer, rect, cut);
    layer = std::move(cut);
}

// Where three pictures in a row show the same, the third one gives way.
void Compositor::CutTriple(GridCell cell, Layer& tile) {
    const bool down = grid_.mode == kLayoutColumn;
    const int index = down ? cell.row : cell.column;
    if (index < 2)
        return;
    const ImageEntry* b = Before(cell);
    const ImageEntry* a = Before({cell.column - !down, cell.row - down});
    if (!a || !b)
        return;
    const RECT joined = Intersect(a->composed.placed, b->composed.placed);
    if (IsEmpty(Intersect(joined, Intersect(b->composed.placed, tile.Place()))))
        return;
    RECT rest = tile.Place();
    (down ? rest.top : rest.left) = down ? joined.bottom : joined.right;
    if (IsEmpty(rest))
        return;
    grid_.GetItem(cell.column, cell.row)->composed.placed = rest;
    Crop(tile, rest);
}

void Compositor::Cylinder() {
    canvas_ = Layer(layout_.canvas, session_.background);
    const bool ring = grid_.mode == kLayoutRing;
    const int cells = grid_.columns * grid_.rows;
    const int steps = 3 * (ring ? cells + 1 : cells) - 2;
    for (int i = 0; i < cells; i++) {
        const GridCell cell{i % grid_.columns, i / grid_.columns};
        if (!grid_.GetItem(cell.column, cell.row))
            continue;
        const int start = i ? 100 * (3 * i - 2) / steps : 0, end = 100 * (3 * i + 1) / steps;
        const int warped = start + (end - start) * (i ? 2 : 3) / 5;
        Layer tile = Warp(cell, {start, warped});
        if (ring) {
            JoinToRing(cell, tile, {warped, end});
            continue;
        }
        if (ImageEntry* before = Before(cell)) {
            const RECT overlap = Intersect(before->composed.placed, tile.Place());
            SeamBlender(session_, canvas_, tile)
                .Blend(overlap, *before, grid_.mode == kLayoutRow, {warped, end});
        }
        Paste(tile, tile.Place(), canvas_);
    }
    if (ring && wrap_.Exists())
        CloseRing({50 * cells / (cells + 1) + 50, 100});
}

// Pictures across the end of the turn are gathered in an image of their own, and so is every picture after
// them.
void Compositor::JoinToRing(GridCell cell, Layer& tile, ProgressBand band) {
    const int turn = layout_.circumference;
    if (ImageEntry* before = Before(cell)) {
        const RECT& placed = before->composed.placed;
        const RECT overlap = Intersect(placed, tile.Place());
        Layer& target = placed.right > turn ? wrap_ : canvas_;
        if (!IsEmpty(overlap) && target.Exists())
            SeamBlender(session_, target, tile).Blend(overlap, *before, true, band);
    }
    if (tile.Place().right > turn) {
        if (!wrap_.Exists()) {
            RECT rect = tile.Place();
            for (int i = cell.column; i < grid_.columns; i++)
                if (const ImageEntry* entry = grid_.GetItem(i, 0);
                    entry && entry->composed.placed.right > turn)
                    rect.right = entry->composed.placed.right;
            rect.top = layout_.canvas.top;
            rect.bottom = layout_.canvas.bottom;
            wrap_ = Layer(rect, session_.background);
        }
        Paste(tile, tile.Place(), wrap_);
    } else if (!wrap_.Exists()) {
        Paste(tile, tile.Place(), canvas_);
    }
    if (cell.column == 0)
        first_ = std::move(tile);
}

void Compositor::CloseRing(ProgressBand band) {
    const int turn = layout_.circumference;
    ImageEntry& last = *grid_.GetItem(grid_.columns - 1, 0);
    const ImageEntry* second = grid_.GetItem(1, 0);
    const RECT whole = wrap_.Place();
    Paste(wrap_, {whole.left, whole.top, turn, whole.bottom}, canvas_);

    // What reaches past the end comes round to the beginning, but not as far as the second picture.
    Crop(wrap_, {turn, whole.top, whole.right, whole.bottom});
    wrap_.mask.place = Moved(wrap_.Place(), -turn, 0);
    if (second) {
        const RECT joined = Intersect(wrap_.Place(), first_.Place());
        const RECT next = Intersect(first_.Place(), second->composed.placed);
        RECT rest = wrap_.Place();
        rest.right = next.left;
        if (!IsEmpty(Intersect(joined, next)) && !IsEmpty(rest))
            Crop(wrap_, rest);
    }
    last.composed.wrapped = wrap_.Place();
    session_.files.Park(last.composed.wrappedTile, wrap_.image, wrap_.mask);

    const RECT overlap = Intersect(wrap_.Place(), first_.Place());
    SeamBlender(session_, wrap_, first_).Blend(overlap, last, true, band);
    Paste(first_, overlap, canvas_);
}

// Joins the pictures of a row from left to right.
void Compositor::JoinRow(int row, Layer& strip, ProgressBand band) {
    bool joined = false;
    for (int column = 0; column < grid_.columns; column++) {
        if (!grid_.GetItem(column, row))
            continue;
        const ProgressBand share{band.At(column, grid_.columns), band.At(column + 1, grid_.columns)};
        const int warped = joined ? share.At(2, 5) : share.end;
        Layer tile = Warp({column, row}, {share.start, warped});
        if (ImageEntry* before = Before({column, row})) {
            const RECT overlap = Intersect(before->composed.placed, tile.Place());
            SeamBlender(session_, strip, tile).Blend(overlap, *before, true, {warped, share.end});
        }
        Paste(tile, tile.Place(), strip);
        joined = true;
    }
}

void Compositor::Sphere() {
    // The first picture of each row stands for the row.
    std::vector<ImageEntry*> leaders(grid_.rows);
    for (int row = 0; row < grid_.rows; row++) {
        RECT strip{};
        for (int column = grid_.columns - 1; column >= 0; column--)
            if (ImageEntry* entry = grid_.GetItem(column, row)) {
                strip = Unite(strip, entry->composed.placed);
                leaders[row] = entry;
            }
        if (leaders[row])
            leaders[row]->composed.strip = strip;
    }
    canvas_ = Layer(layout_.canvas, session_.background);
    ImageEntry* above = nullptr;
    const int steps = 2 * grid_.rows - 1;
    for (int row = 0; row < grid_.rows; row++) {
        if (!leaders[row])
            continue;
        const ProgressBand band{row ? 100 * (2 * row - 1) / steps : 0, 100 * (2 * row + 1) / steps};
        if (!above) {
            JoinRow(row, canvas_, band);
        } else {
            const RECT& rect = leaders[row]->composed.strip;
            const int joined = band.At(3, 5);
            Layer strip(rect, session_.background);
            JoinRow(row, strip, {band.start, joined});
            SeamBlender(session_, canvas_, strip)
                .Blend(Intersect(above->composed.strip, rect), *above, false, {joined, band.end});
            Paste(strip, rect, canvas_);
        }
        above = leaders[row];
    }
}

void Compositor::Planar() {
    canvas_ = Layer(layout_.canvas, session_.background);
    const int cells = grid_.columns * grid_.rows;
    for (int i = 0; i < cells; i++) {
        const GridCell cell{i % grid_.columns, i / grid_.columns};
        const int start = 100 * i / cells, end = 100 * (i + 1) / cells;
        ReportProgress(start);
        if (grid_.GetItem(cell.column, cell.row))
            WarpPlanar(session_, layout_, cell, canvas_, {start + (end - start) / 5, end});
    }
}
