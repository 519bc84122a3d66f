#include "stitch/compose/kept_tiles.h"

#include "stitch/blend/seam_blend.h"

namespace {

// Joins the pictures of a grid again, along their seams as they run now or as the composition found them.
class TileJoiner {
public:
    TileJoiner(StitchSession& session, SeamTrace KeptSeam::*course)
        : session_(session), grid_(session.grid), course_(course) {}

    // What lies on both sides of a seam.
    Layer LoadFirst(GridCell cell, bool toRight, const RECT& part) {
        return toRight ? JoinRow(cell, part) : JoinRows(cell.row, part);
    }
    Layer LoadSecond(GridCell cell, bool toRight, const RECT& part) {
        return toRight ? LoadPicture({cell.column + 1, cell.row}, part)
                       : JoinRow({grid_.columns - 1, cell.row + 1}, part);
    }
    // The canvas up to a row.
    Layer JoinRows(int last, const RECT& part) {
        return last == 0 ? JoinRow({grid_.columns - 1, 0}, part) : Join({0, last - 1}, false, part);
    }
    // What changes in the finished picture with a part of the overlap at a seam.
    RECT FollowChange(GridCell cell, bool toRight, RECT part) const {
        const auto goThrough = [&](GridCell next, bool isToRight) {
            part = SpreadByBlend(session_, part, SeamInGrid(session_, next, isToRight).*course_);
        };
        for (int column = cell.column + 1; toRight && column + 1 < grid_.columns; column++)
            goThrough({column, cell.row}, true);
        for (int row = std::max(toRight ? cell.row - 1 : cell.row + 1, 0); row + 1 < grid_.rows; row++)
            goThrough({0, row}, false);
        return Intersect(part, OverlapInGrid(session_, cell, toRight));
    }

private:
    // A row up to a picture.
    Layer JoinRow(GridCell last, const RECT& part) {
        return last.column == 0 ? LoadPicture(last, part) : Join({last.column - 1, last.row}, true, part);
    }
    Layer LoadPicture(GridCell cell, const RECT& part) {
        const ComposedPicture& picture = grid_.GetItem(cell.column, cell.row)->composed;
        const RECT held = Intersect(picture.placed, part);
        return IsEmpty(held) ? Layer() : LoadTile(session_, picture.tile, picture.placed, held);
    }
    Layer Join(GridCell cell, bool toRight, const RECT& part) {
        if (IsEmpty(part))
            return {};
        const SeamTrace& seam = SeamInGrid(session_, cell, toRight).*course_;
        const RECT needed = SpreadByBlend(session_, part, seam);
        Layer a = LoadFirst(cell, toRight, PartThatShows(session_, needed, seam, true));
        Layer b = LoadSecond(cell, toRight, PartThatShows(session_, needed, seam, false));
        SeamBlender(session_, a, b).BlendAlong(part, seam, {0, 0});
        Layer joined(part, session_.background);
        Paste(a, part, joined);
        Paste(b, part, joined);
        return joined;
    }

    StitchSession& session_;
    ImageGrid& grid_;
    SeamTrace KeptSeam::*const course_;
};

} // namespace

Layer LoadTile(StitchSession& session, const ParkedPicture& parked, const RECT& place, const RECT& part) {
    // Masks are read from a whole byte on.
    RECT read = Moved(part, -place.left, -place.top);
    read.left = read.left / 8 * 8;
    Layer tile;
    tile.image = session.files.LoadImage(parked.image, {WidthOf(place), HeightOf(place)}, read);
    tile.mask = session.files.LoadMask(parked.mask, read);
    tile.mask.place = Moved(read, place.left, place.top);
    return tile;
}

RECT OverlapInGrid(StitchSession& session, GridCell cell, bool toRight) {
    const ComposedPicture& a = session.grid.GetItem(cell.column, cell.row)->composed;
    const ComposedPicture& b = session.grid.Neighbour(cell.column, cell.row, toRight)->composed;
    if (toRight)
        return Intersect(a.placed, b.placed);
    RECT overlap = Intersect(a.row, b.row);
    // Older rows go on where this one ends. Where that is hardly farther, only the uneven edge shows it.
    const int edge = WidthOf(b.row) / 20;
    for (int row = 0; row < cell.row; row++) {
        RECT older = Intersect(session.grid.GetItem(0, row)->composed.row, b.row);
        if (older.left > overlap.left - edge)
            older.left = overlap.left;
        if (older.right < overlap.right + edge)
            older.right = overlap.right;
        overlap = Unite(overlap, older);
    }
    return overlap;
}

KeptSeam& SeamInGrid(StitchSession& session, GridCell cell, bool toRight) {
    ComposedPicture& composed = session.grid.GetItem(cell.column, cell.row)->composed;
    return toRight ? composed.seam : composed.stripSeam;
}

void RejoinTiles(StitchSession& session, GridCell cell, bool toRight, const SeamTrace& before,
                 CImage& picture) {
    const BlockRecycling recycling;
    SeamTrace& seam = SeamInGrid(session, cell, toRight).now;
    // Measured as if no other seam had been moved: so their order doesn't matter.
    TileJoiner found(session, &KeptSeam::found), joiner(session, &KeptSeam::now);
    MeasureAgain(session, before, seam, [&](const RECT& part) {
        return std::pair(found.LoadFirst(cell, toRight, part), found.LoadSecond(cell, toRight, part));
    });
    std::vector<Layer> joined;
    for (const RECT& part : PartsToBlend(session, before, seam))
        joined.push_back(joiner.JoinRows(session.grid.rows - 1, joiner.FollowChange(cell, toRight, part)));
    ReportProgress(100);
    for (const Layer& part : joined)
        Paste(part, part.Place(), picture, session.canvas);
}
