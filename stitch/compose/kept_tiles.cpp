#include "stitch/compose/kept_tiles.h"

#include "stitch/blend/seam_blend.h"

namespace {

class TileJoiner {
public:
    explicit TileJoiner(StitchSession& session) : session_(session), grid_(session.grid) {}

    // What changes in the panorama with a seam.
    RECT EffectOf(GridCell seam, bool toRight) const {
        RECT region = OverlapInGrid(session_, seam, toRight);
        int row = seam.row + 1;
        if (toRight) {
            for (int column = seam.column + 1; column + 1 < grid_.columns; column++)
                region = SpreadInRow(region, {column, seam.row});
            row = std::max(seam.row - 1, 0);
        }
        for (; row + 1 < grid_.rows; row++)
            region = SpreadToNextRow(region, row);
        return region;
    }

    // The canvas as the composition leaves it, in a region. Around that it may hold more, which is not right.
    int Join(const RECT& region, Layer& canvas) {
        // The parts of the rows that the region depends on.
        std::vector<RECT> parts(grid_.rows, region);
        for (int row = grid_.rows - 1; row > 0; row--)
            parts[row - 1] = parts[row] = SpreadToNextRow(parts[row], row - 1);
        const RECT all = parts[0];
        for (int row = 0; row < grid_.rows; row++) {
            for (int column = grid_.columns - 2; column >= 0; column--)
                parts[row] = SpreadInRow(parts[row], {column, row});
            parts[row] = Intersect(parts[row], grid_.GetItem(0, row)->composed.strip);
        }

        // The first row is joined right on the canvas.
        if (const int error = canvas.Create(Unite(all, parts[0]), session_.background))
            return error;
        for (int row = 0; row < grid_.rows; row++) {
            const ProgressBand band{100 * row / grid_.rows, 100 * (row + 1) / grid_.rows};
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
                error = SeamBlender(session_, canvas, strip)
                            .BlendAlong(OverlapInGrid(session_, {0, row - 1}, false),
                                        grid_.GetItem(0, row - 1)->composed, false, {joined, band.end});
            if (error)
                return error;
            Paste(strip, strip.Place(), canvas);
        }
        return 0;
    }

private:
    RECT SpreadInRow(const RECT& region, GridCell cell) const {
        return SpreadByBlend(region, OverlapInGrid(session_, cell, true));
    }
    RECT SpreadToNextRow(const RECT& region, int row) const {
        return SpreadByBlend(region, OverlapInGrid(session_, {0, row}, false));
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
                        SeamBlender(session_, strip, tile)
                            .BlendAlong(OverlapInGrid(session_, {column - 1, row}, true),
                                        grid_.GetItem(column - 1, row)->composed, true,
                                        {band.At(column, grid_.columns), band.At(column + 1, grid_.columns)}))
                    return error;
            Paste(tile, held, strip);
        }
        return 0;
    }

    StitchSession& session_;
    ImageGrid& grid_;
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

int RejoinTiles(StitchSession& session, GridCell cell, bool toRight, CImage& picture) {
    const BlockRecycling recycling;
    TileJoiner joiner(session);
    const RECT region = joiner.EffectOf(cell, toRight);
    Layer canvas;
    if (const int error = joiner.Join(region, canvas))
        return error;
    Paste(canvas, region, picture, session.canvas);
    return 0;
}
