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
    explicit TileJoiner(StitchSession& session) : session_(session), grid_(session.grid) {}

    // The canvas in a part of it. Around that it may hold more, which is not right.
    int Join(const Part& part, Layer& canvas, ProgressBand progress) {
        moved_ = &part.moved;
        // The parts of the rows that it depends on.
        std::vector<RECT> parts(grid_.rows, part.place);
        for (int row = grid_.rows - 1; row > 0; row--)
            parts[row - 1] = parts[row] = Spread(parts[row], {0, row - 1}, false);
        const RECT all = parts[0];
        for (int row = 0; row < grid_.rows; row++) {
            for (int column = grid_.columns - 2; column >= 0; column--)
                parts[row] = Spread(parts[row], {column, row}, true);
            parts[row] = Intersect(parts[row], grid_.GetItem(0, row)->composed.strip);
        }

        // The first row is joined right on the canvas.
        if (const int error = canvas.Create(Unite(all, parts[0]), session_.background))
            return error;
        for (int row = 0; row < grid_.rows; row++) {
            const ProgressBand band{progress.At(row, grid_.rows), progress.At(row + 1, grid_.rows)};
            const int joined = band.At(1, 2);
            if (IsEmpty(parts[row]))
                continue;
            if (row == 0) {
                if (const int error = JoinRow(row, parts[row], canvas, band))
                    return error;
                continue;
            }
            Layer strip;
            int error = strip.Create(parts[row], session_.background);
            if (!error)
                error = JoinRow(row, parts[row], strip, {band.start, joined});
            if (!error)
                error = Blend({0, row - 1}, false, canvas, strip, {joined, band.end});
            if (error)
                return error;
            Paste(strip, strip.Place(), canvas);
        }
        return 0;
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
    RECT Spread(const RECT& region, GridCell cell, bool toRight) const {
        return SpreadByBlend(session_, region, OverlapInGrid(session_, cell, toRight), toRight);
    }

    int Blend(GridCell cell, bool toRight, Layer& a, Layer& b, ProgressBand band) {
        KeptSeam& seam = SeamInGrid(session_, cell, toRight);
        SeamTrace& trace = std::ranges::count(*moved_, &seam) ? seam.now : seam.found;
        return SeamBlender(session_, a, b)
            .BlendAlong(OverlapInGrid(session_, cell, toRight), trace, seam.fits, toRight, band);
    }

    int JoinRow(int row, const RECT& part, Layer& strip, ProgressBand band) {
        for (int column = 0; column < grid_.columns; column++) {
            const ComposedPicture& composed = grid_.GetItem(column, row)->composed;
            const RECT held = Intersect(composed.placed, part);
            if (IsEmpty(held))
                continue;
            Layer tile;
            if (!LoadTile(session_, composed.tile, composed.placed, held, tile))
                return kStitchNoMemory;
            if (column > 0)
                if (const int error =
                        Blend({column - 1, row}, true, strip, tile,
                              {band.At(column, grid_.columns), band.At(column + 1, grid_.columns)}))
                    return error;
            Paste(tile, held, strip);
        }
        return 0;
    }

    StitchSession& session_;
    ImageGrid& grid_;
    const std::vector<const KeptSeam*>* moved_ = nullptr;
};

} // namespace

bool LoadTile(StitchSession& session, const ParkedPicture& parked, const RECT& place, const RECT& part,
              Layer& tile) {
    const int firstRow = part.top - place.top, rows = HeightOf(part);
    if (!session.files.LoadImage(parked.image, tile.image, firstRow, rows) ||
        !session.files.LoadMask(parked.mask, tile.mask, firstRow, rows) || tile.image.Lock())
        return false;
    tile.mask.place = {place.left, part.top, place.right, part.bottom};
    return tile.image.Width() == WidthOf(place) && tile.image.Height() == rows &&
           tile.mask.Width() == WidthOf(place);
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

int RejoinTiles(StitchSession& session, GridCell cell, bool toRight, CImage& picture) {
    const BlockRecycling recycling;
    TileJoiner joiner(session);
    const RECT overlap = OverlapInGrid(session, cell, toRight);
    const KeptSeam& seam = SeamInGrid(session, cell, toRight);
    std::vector<Part> parts = joiner.Divide(overlap);
    // What was never measured along a seam is measured in the whole overlap.
    const bool isMeasured = !seam.now.measures.light.empty();
    if (!isMeasured && parts.size() > 1)
        parts.insert(parts.begin(), {overlap, {&seam}});
    Layer joined;
    if (const int error = joined.Create(overlap, session.background))
        return error;
    const int count = static_cast<int>(parts.size());
    for (int i = 0; i < count; i++) {
        Layer canvas;
        if (const int error = joiner.Join(parts[i], canvas, {100 * i / count, 100 * (i + 1) / count}))
            return error;
        Paste(canvas, parts[i].place, joined);
    }
    Paste(joined, overlap, picture, session.canvas);
    return 0;
}
