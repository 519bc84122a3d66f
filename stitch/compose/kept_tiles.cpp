#include "stitch/compose/kept_tiles.h"

#include "stitch/blend/seam_blend.h"

namespace {

// A part of the canvas, and the seams that were led elsewhere in it.
struct Part {
    RECT place;
    std::vector<const KeptSeam*> moved;
};

class TileJoiner {
public:
    // For a seam that was led elsewhere.
    TileJoiner(StitchSession& session, GridCell cell, bool toRight, const SeamTrace& before)
        : session_(session), grid_(session.grid), cell_(cell), toRight_(toRight), before_(before) {}

    // What changes along it changes the seams with it that are joined later.
    RECT PartToJoin() const {
        const SeamPlace place = PlaceOf(cell_, toRight_);
        RECT part = PartToBlend(session_, place, before_, SeamInGrid(session_, cell_, toRight_).now);
        for (int column = cell_.column + 1; toRight_ && column + 1 < grid_.columns; column++)
            part = Spread(part, {column, cell_.row}, true);
        for (int row = toRight_ ? std::max(cell_.row - 1, 0) : cell_.row + 1; row + 1 < grid_.rows; row++)
            part = Spread(part, {0, row}, false);
        return Intersect(part, place.overlap);
    }

    // The canvas in a part of it. Around that it may hold more, which is not right.
    Layer Join(const Part& part, ProgressBand progress) {
        part_ = &part;
        // The parts of the rows that it depends on.
        std::vector<RECT> parts(grid_.rows, part.place);
        for (int row = grid_.rows - 1; row > 0; row--)
            parts[row - 1] = parts[row] = Spread(parts[row], {0, row - 1}, false);
        const RECT all = parts[0];
        for (int row = 0; row < grid_.rows; row++)
            parts[row] = SpreadInRow(parts[row], row);

        // The first row is joined right on the canvas.
        Layer canvas(Unite(all, parts[0]), session_.background);
        for (int row = 0; row < grid_.rows; row++) {
            const ProgressBand band{progress.At(row, grid_.rows), progress.At(row + 1, grid_.rows)};
            const int joined = band.At(1, 2);
            if (IsEmpty(parts[row]))
                continue;
            if (row == 0) {
                JoinRow(row, parts[row], canvas, band);
                continue;
            }
            Layer strip(parts[row], session_.background);
            JoinRow(row, parts[row], strip, {band.start, joined});
            Blend({0, row - 1}, false, canvas, strip, {joined, band.end});
            Paste(strip, strip.Place(), canvas);
        }
        return canvas;
    }

    // A seam changes nothing outside its overlap. So each place is shown as if all seams were where the
    // composition found them, but for those in whose overlap it lies.
    std::vector<Part> Divide(const RECT& region) const {
        std::vector<Part> parts{{region, {}}};
        const auto divide = [&](GridCell cell, bool toRight) {
            const KeptSeam& seam = SeamInGrid(session_, cell, toRight);
            if (!seam.IsMoved())
                return;
            const RECT overlap = OverlapInGrid(session_, cell, toRight);
            std::vector<Part> divided;
            for (Part& part : parts) {
                const RECT place = part.place, inside = Intersect(place, overlap);
                if (IsEmpty(inside)) {
                    divided.push_back(std::move(part));
                    continue;
                }
                for (const RECT& beside : {RECT{place.left, place.top, place.right, inside.top},
                                           RECT{place.left, inside.bottom, place.right, place.bottom},
                                           RECT{place.left, inside.top, inside.left, inside.bottom},
                                           RECT{inside.right, inside.top, place.right, inside.bottom}})
                    if (!IsEmpty(beside))
                        divided.push_back({beside, part.moved});
                part.moved.push_back(&seam);
                divided.push_back({inside, std::move(part.moved)});
            }
            parts = std::move(divided);
        };
        for (int row = 0; row < grid_.rows; row++) {
            for (int column = 0; column + 1 < grid_.columns; column++)
                divide({column, row}, true);
            if (row + 1 < grid_.rows)
                divide({0, row}, false);
        }
        return parts;
    }

private:
    SeamPlace PlaceOf(GridCell cell, bool toRight) const {
        return {OverlapInGrid(session_, cell, toRight), toRight};
    }
    RECT Spread(const RECT& region, GridCell cell, bool toRight) const {
        const SeamPlace place = PlaceOf(cell, toRight);
        const KeptSeam& seam = SeamInGrid(session_, cell, toRight);
        return Unite(SpreadByBlend(session_, region, place, seam.found),
                     SpreadByBlend(session_, region, place, seam.now));
    }
    RECT SpreadInRow(RECT region, int row) const {
        for (int column = grid_.columns - 2; column >= 0; column--)
            region = Spread(region, {column, row}, true);
        return Intersect(region, grid_.GetItem(0, row)->composed.strip);
    }

    void Blend(GridCell cell, bool toRight, Layer& a, Layer& b, ProgressBand band) {
        KeptSeam& seam = SeamInGrid(session_, cell, toRight);
        SeamTrace& trace = std::ranges::count(part_->moved, &seam) ? seam.now : seam.found;
        const SeamPlace place = PlaceOf(cell, toRight);
        SeamBlender blender(session_, a, b);
        if (!trace.words.empty() && !trace.measures)
            blender.Measure(place, part_->place, before_, trace, seam.fits);
        blender.BlendAlong(place, place.overlap, trace, seam.fits, band);
    }

    void JoinRow(int row, const RECT& part, Layer& strip, ProgressBand band) {
        for (int column = 0; column < grid_.columns; column++) {
            const ComposedPicture& composed = grid_.GetItem(column, row)->composed;
            const RECT held = Intersect(composed.placed, part);
            if (IsEmpty(held))
                continue;
            Layer tile = LoadTile(session_, composed.tile, composed.placed, held);
            if (column > 0)
                Blend({column - 1, row}, true, strip, tile,
                      {band.At(column, grid_.columns), band.At(column + 1, grid_.columns)});
            Paste(tile, held, strip);
        }
    }

    StitchSession& session_;
    ImageGrid& grid_;
    const GridCell cell_;
    const bool toRight_;
    const SeamTrace& before_;
    const Part* part_ = nullptr; // at work
};

} // namespace

Layer LoadTile(StitchSession& session, const ParkedPicture& parked, const RECT& place, const RECT& part) {
    // Masks are read in whole bytes.
    RECT read = Moved(part, -place.left, -place.top);
    read.left = read.left / 8 * 8;
    read.right = std::min<int>(DivideUp(read.right, 8) * 8, WidthOf(place));
    Layer tile;
    tile.image = session.files.LoadImage(parked.image, read);
    tile.mask = session.files.LoadMask(parked.mask, read);
    tile.image.Lock();
    tile.mask.place = Moved(read, place.left, place.top);
    if (tile.image.Width() != WidthOf(read) || tile.image.Height() != HeightOf(read))
        throw CodedError(kStitchNoMemory);
    return tile;
}

RECT OverlapInGrid(StitchSession& session, GridCell cell, bool toRight) {
    const ComposedPicture& a = session.grid.GetItem(cell.column, cell.row)->composed;
    const ComposedPicture& b = session.grid.Neighbour(cell.column, cell.row, toRight)->composed;
    return toRight ? Intersect(a.placed, b.placed) : Intersect(a.strip, b.strip);
}

KeptSeam& SeamInGrid(StitchSession& session, GridCell cell, bool toRight) {
    ComposedPicture& composed = session.grid.GetItem(cell.column, cell.row)->composed;
    return toRight ? composed.seam : composed.stripSeam;
}

void RejoinTiles(StitchSession& session, GridCell cell, bool toRight, const SeamTrace& before,
                 CImage& picture) {
    const BlockRecycling recycling;
    TileJoiner joiner(session, cell, toRight, before);
    // Along a seam is measured as if it were the only one that was led elsewhere.
    KeptSeam& seam = SeamInGrid(session, cell, toRight);
    Part alone{PartToMeasure(session, {OverlapInGrid(session, cell, toRight), toRight}, before, seam.now),
               {&seam}};
    seam.now.measures = nullptr;
    Layer canvas = joiner.Join(alone, {0, 50});
    const RECT changed = joiner.PartToJoin();
    if (!AreEqual(Intersect(alone.place, changed), changed)) {
        alone.place = changed;
        canvas = joiner.Join(alone, {50, 75});
    }

    const std::vector<Part> parts = joiner.Divide(changed);
    Layer joined(changed, session.background);
    const int count = static_cast<int>(parts.size());
    for (int i = 0; i < count; i++) {
        const RECT& place = parts[i].place;
        if (parts[i].moved == alone.moved)
            Paste(canvas, place, joined);
        else
            Paste(joiner.Join(parts[i], {75 + 25 * i / count, 75 + 25 * (i + 1) / count}), place, joined);
    }
    Paste(joined, changed, picture, session.canvas);
}
