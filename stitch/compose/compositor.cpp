#include "stitch/compose/compositor.h"

#include "stitch/blend/seam_blend.h"
#include "stitch/warp/warp.h"

// The picture that this one joins; null for the first.
ImageEntry* Compositor::Before(GridCell cell) {
    return grid_.mode == kLayoutColumn ? grid_.GetItem(cell.column, cell.row - 1)
                                       : grid_.GetItem(cell.column - 1, cell.row);
}

// Warps a picture into a new tile and keeps a copy of it for later changes to its seams.
int Compositor::Warp(GridCell cell, Layer& tile, ProgressBand band) {
    ImageEntry& entry = *grid_.GetItem(cell.column, cell.row);
    const int index = cell.row * grid_.columns + cell.column;
    {
        LevelPicture source(session_, entry, layout_.level);
        if (source.Error())
            return source.Error();
        const bool line = grid_.mode == kLayoutRow || grid_.mode == kLayoutColumn;
        const int error = line && warpRenderer
                              ? warpRenderer->Warp(session_, layout_, index, entry, *source, tile, band)
                              : WarpPicture(session_, layout_, index, entry, *source, tile, band);
        if (error)
            return error;
    }
    if (grid_.mode != kLayoutTiles)
        if (const int error = CutTriple(cell, tile))
            return error;
    return session_.files.Park(entry.composed.tile, tile.image, tile.mask);
}

int Compositor::Crop(Layer& layer, const RECT& rect) {
    Layer cut;
    if (const int error = cut.Create(rect, session_.background))
        return error;
    Paste(layer, rect, cut);
    layer = std::move(cut);
    return 0;
}

// Where three pictures in a row show the same, the third one gives way.
int Compositor::CutTriple(GridCell cell, Layer& tile) {
    const bool down = grid_.mode == kLayoutColumn;
    const int index = down ? cell.row : cell.column;
    if (index < 2)
        return 0;
    const ImageEntry* b = Before(cell);
    const ImageEntry* a = down ? grid_.GetItem(0, index - 2) : grid_.GetItem(index - 2, 0);
    if (!a || !b)
        return 0;
    const RECT joined = Intersect(a->composed.placed, b->composed.placed);
    if (IsEmpty(Intersect(joined, Intersect(b->composed.placed, tile.Place()))))
        return 0;
    RECT rest = tile.Place();
    (down ? rest.top : rest.left) = down ? joined.bottom : joined.right;
    if (IsEmpty(rest))
        return 0;
    grid_.GetItem(cell.column, cell.row)->composed.placed = rest;
    return Crop(tile, rest);
}

int Compositor::Cylinder() {
    if (const int error = canvas_.Create(layout_.canvas, session_.background))
        return error;
    const bool ring = grid_.mode == kLayoutRing;
    const int cells = grid_.columns * grid_.rows;
    const int steps = 3 * (ring ? cells + 1 : cells) - 2;
    for (int i = 0; i < cells; i++) {
        const GridCell cell{i % grid_.columns, i / grid_.columns};
        if (!grid_.GetItem(cell.column, cell.row))
            continue;
        const int start = i ? 100 * (3 * i - 2) / steps : 0, end = 100 * (3 * i + 1) / steps;
        const int warped = start + (end - start) * (i ? 2 : 3) / 5;
        Layer tile;
        if (const int error = Warp(cell, tile, {start, warped}))
            return error;
        if (ring) {
            if (const int error = JoinToRing(cell, tile, {warped, end}))
                return error;
            continue;
        }
        if (ImageEntry* before = Before(cell)) {
            const RECT overlap = Intersect(before->composed.placed, tile.Place());
            if (const int error = SeamBlender(session_, canvas_, tile)
                                      .Blend(overlap, *before, grid_.mode == kLayoutRow, {warped, end}))
                return error;
        }
        Paste(tile, tile.Place(), canvas_);
    }
    return ring && wrap_.Exists() ? CloseRing({50 * cells / (cells + 1) + 50, 100}) : 0;
}

// Pictures across the end of the turn are gathered in an image of their own, and so is every picture after
// them.
int Compositor::JoinToRing(GridCell cell, Layer& tile, ProgressBand band) {
    const int turn = layout_.circumference;
    if (ImageEntry* before = Before(cell)) {
        const RECT& placed = before->composed.placed;
        const RECT overlap = Intersect(placed, tile.Place());
        Layer& target = placed.right > turn ? wrap_ : canvas_;
        if (!IsEmpty(overlap) && target.Exists())
            if (const int error = SeamBlender(session_, target, tile).Blend(overlap, *before, true, band))
                return error;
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
            if (const int error = wrap_.Create(rect, session_.background))
                return error;
        }
        Paste(tile, tile.Place(), wrap_);
    } else if (!wrap_.Exists()) {
        Paste(tile, tile.Place(), canvas_);
    }
    if (cell.column == 0)
        first_ = std::move(tile);
    return 0;
}

int Compositor::CloseRing(ProgressBand band) {
    const int turn = layout_.circumference;
    ImageEntry& last = *grid_.GetItem(grid_.columns - 1, 0);
    const ImageEntry* second = grid_.GetItem(1, 0);
    const RECT whole = wrap_.Place();
    Paste(wrap_, {whole.left, whole.top, turn, whole.bottom}, canvas_);

    // What reaches past the end comes round to the beginning, but not as far as the second picture.
    if (const int error = Crop(wrap_, {turn, whole.top, whole.right, whole.bottom}))
        return error;
    wrap_.mask.place = Moved(wrap_.Place(), -turn, 0);
    if (second) {
        const RECT joined = Intersect(wrap_.Place(), first_.Place());
        const RECT next = Intersect(first_.Place(), second->composed.placed);
        RECT rest = wrap_.Place();
        rest.right = next.left;
        if (!IsEmpty(Intersect(joined, next)) && !IsEmpty(rest))
            if (const int error = Crop(wrap_, rest))
                return error;
    }
    last.composed.wrapped = wrap_.Place();
    if (const int error = session_.files.Park(last.composed.wrappedTile, wrap_.image, wrap_.mask))
        return error;

    const RECT overlap = Intersect(wrap_.Place(), first_.Place());
    if (const int error = SeamBlender(session_, wrap_, first_).Blend(overlap, last, true, band))
        return error;
    Paste(first_, overlap, canvas_);
    return 0;
}

// Joins the pictures of a row from left to right.
int Compositor::JoinRow(int row, Layer& strip, ProgressBand band) {
    bool joined = false;
    for (int column = 0; column < grid_.columns; column++) {
        if (!grid_.GetItem(column, row))
            continue;
        const ProgressBand share{band.At(column, grid_.columns), band.At(column + 1, grid_.columns)};
        const int warped = joined ? share.At(2, 5) : share.end;
        Layer tile;
        if (const int error = Warp({column, row}, tile, {share.start, warped}))
            return error;
        if (ImageEntry* before = Before({column, row})) {
            const RECT overlap = Intersect(before->composed.placed, tile.Place());
            if (const int error =
                    SeamBlender(session_, strip, tile).Blend(overlap, *before, true, {warped, share.end}))
                return error;
        }
        Paste(tile, tile.Place(), strip);
        joined = true;
    }
    return 0;
}

int Compositor::Sphere() {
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
    if (const int error = canvas_.Create(layout_.canvas, session_.background))
        return error;
    ImageEntry* above = nullptr;
    const int steps = 2 * grid_.rows - 1;
    for (int row = 0; row < grid_.rows; row++) {
        if (!leaders[row])
            continue;
        const ProgressBand band{row ? 100 * (2 * row - 1) / steps : 0, 100 * (2 * row + 1) / steps};
        if (!above) {
            if (const int error = JoinRow(row, canvas_, band))
                return error;
        } else {
            const RECT& rect = leaders[row]->composed.strip;
            const int joined = band.At(3, 5);
            Layer strip;
            int error = strip.Create(rect, session_.background);
            if (!error)
                error = JoinRow(row, strip, {band.start, joined});
            if (!error)
                error = SeamBlender(session_, canvas_, strip)
                            .Blend(Intersect(above->composed.strip, rect), *above, false, {joined, band.end});
            if (error)
                return error;
            Paste(strip, rect, canvas_);
        }
        above = leaders[row];
    }
    return 0;
}

int Compositor::Planar() {
    if (const int error = canvas_.Create(layout_.canvas, session_.background))
        return error;
    const int cells = grid_.columns * grid_.rows;
    for (int i = 0; i < cells; i++) {
        const GridCell cell{i % grid_.columns, i / grid_.columns};
        const int start = 100 * i / cells, end = 100 * (i + 1) / cells;
        if (!ReportProgress(start))
            return kStitchCancelled;
        if (grid_.GetItem(cell.column, cell.row))
            if (const int error =
                    WarpPlanar(session_, layout_, cell, canvas_, {start + (end - start) / 5, end}))
                return error;
    }
    return 0;
}
