#include "stitch/compose/kept_tiles.h"

#include "stitch/blend/seam_blend.h"

#include <deque>
#include <map>
#include <numeric>

namespace {

using Seams = std::vector<const KeptSeam*>;

// A part of the canvas, and the seams that were led elsewhere in it.
struct Part {
    RECT place;
    Seams moved;
};

bool Holds(const RECT& place, const RECT& part) {
    return AreEqual(Intersect(place, part), part);
}

class TileJoiner {
public:
    // For a seam that was led elsewhere.
    TileJoiner(StitchSession& session, GridCell cell, bool toRight, const SeamTrace& before)
        : session_(session), grid_(session.grid), cell_(cell), place_(PlaceOf(cell, toRight)),
          before_(before), seam_(SeamInGrid(session, cell, toRight)) {}

    void Run(CImage& picture) {
        // Along a seam is measured as if it were the only one that was led elsewhere.
        seam_.now.measures = nullptr;
        measured_ = PartToMeasure(session_, place_, before_, seam_.now);
        const Part first{PartThatChanges(measured_), {&seam_}};
        Prepare(first);
        Layer alone;
        if (place_.sideBySide)
            JoinRow(RowOf(cell_.row, first.moved), {0, 50});
        else
            alone = Join(first, {0, 50});

        const RECT changed = PartThatChanges(PartToBlend(session_, place_, before_, seam_.now));
        const std::vector<Part> places = Divide(changed);
        std::map<Seams, RECT> parts;
        for (const auto& [place, moved] : places)
            parts[moved] = Unite(parts[moved], place);
        for (const auto& [moved, place] : parts)
            Prepare({place, moved});
        Layer joined(changed, session_.background);
        const int count = static_cast<int>(parts.size());
        int done = 0;
        for (const auto& [moved, part] : parts) {
            const ProgressBand band{50 + 50 * done / count, 50 + 50 * (done + 1) / count};
            const bool isThere = alone.Exists() && moved == first.moved && Holds(first.place, part);
            const Layer canvas = isThere ? std::move(alone) : Join({part, moved}, band);
            for (const Part& each : places)
                if (each.moved == moved)
                    Paste(canvas, each.place, joined);
            done++;
        }
        Paste(joined, changed, picture, session_.canvas);
    }

private:
    // The pictures of a row, joined with some of its seams led elsewhere.
    struct JoinedRow {
        int row;
        Seams moved;
        RECT part{}; // where they are needed
        Layer strip{};
    };

    SeamPlace PlaceOf(GridCell cell, bool toRight) const {
        return {OverlapInGrid(session_, cell, toRight), toRight};
    }
    RECT Spread(const RECT& region, GridCell cell, bool toRight) const {
        const SeamPlace place = PlaceOf(cell, toRight);
        const KeptSeam& seam = SeamInGrid(session_, cell, toRight);
        return Unite(SpreadByBlend(session_, region, place, seam.found),
                     SpreadByBlend(session_, region, place, seam.now));
    }
    // What changes along the seam changes the seams with it that are joined later.
    RECT PartThatChanges(RECT part) const {
        for (int column = cell_.column + 1; place_.sideBySide && column + 1 < grid_.columns; column++)
            part = Spread(part, {column, cell_.row}, true);
        for (int row = place_.sideBySide ? std::max(cell_.row - 1, 0) : cell_.row + 1; row + 1 < grid_.rows;
             row++)
            part = Spread(part, {0, row}, false);
        return Intersect(part, place_.overlap);
    }
    // The parts of the rows that a part of the canvas depends on.
    std::vector<RECT> PartsOfRows(const RECT& part) const {
        std::vector<RECT> rows(grid_.rows, part);
        for (int row = grid_.rows - 1; row > 0; row--)
            rows[row - 1] = rows[row] = Spread(rows[row], {0, row - 1}, false);
        for (int row = 0; row < grid_.rows; row++)
            rows[row] = Intersect(rows[row], grid_.GetItem(0, row)->composed.strip);
        return rows;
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
                for (const RECT& beside : Around(part.place, overlap))
                    if (!IsEmpty(beside))
                        divided.push_back({beside, part.moved});
                const RECT inside = Intersect(part.place, overlap);
                if (IsEmpty(inside))
                    continue;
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

    // A row looks the same wherever the seams of the others run, so each is joined once for all parts.
    JoinedRow& RowOf(int row, const Seams& moved) {
        Seams here;
        for (int column = 0; column + 1 < grid_.columns; column++)
            if (const KeptSeam* seam = &SeamInGrid(session_, {column, row}, true);
                std::ranges::count(moved, seam))
                here.push_back(seam);
        for (JoinedRow& joined : joined_)
            if (joined.row == row && joined.moved == here)
                return joined;
        return joined_.emplace_back(row, std::move(here));
    }
    void Prepare(const Part& part) {
        const std::vector<RECT> parts = PartsOfRows(part.place);
        for (int row = 0; row < grid_.rows; row++)
            if (JoinedRow& joined = RowOf(row, part.moved); !Holds(joined.part, parts[row]))
                joined = {row, joined.moved, Unite(joined.part, parts[row])};
    }

    void JoinRow(JoinedRow& joined, ProgressBand band) {
        if (joined.strip.Exists())
            return;
        RECT part = joined.part;
        for (int column = grid_.columns - 2; column >= 0; column--)
            part = Spread(part, {column, joined.row}, true);
        part = Intersect(part, grid_.GetItem(0, joined.row)->composed.strip);
        Layer strip(part, session_.background);
        for (int column = 0; column < grid_.columns; column++) {
            const ComposedPicture& composed = grid_.GetItem(column, joined.row)->composed;
            const RECT held = Intersect(composed.placed, part);
            if (IsEmpty(held))
                continue;
            Layer tile = LoadTile(session_, composed.tile, composed.placed, held);
            if (column > 0)
                Blend({column - 1, joined.row}, true, joined.moved, strip, tile,
                      {band.At(column, grid_.columns), band.At(column + 1, grid_.columns)});
            Paste(tile, held, strip);
        }
        joined.strip = std::move(strip);
    }

    // The canvas in a part of it. Around that it may hold more, which is not right.
    Layer Join(const Part& part, ProgressBand progress) {
        const std::vector<RECT> parts = PartsOfRows(part.place);
        Layer canvas(std::accumulate(parts.begin(), parts.end(), RECT{}, Unite), session_.background);
        for (int row = 0; row < grid_.rows; row++) {
            if (IsEmpty(parts[row]))
                continue;
            const ProgressBand band{progress.At(row, grid_.rows), progress.At(row + 1, grid_.rows)};
            JoinedRow& joined = RowOf(row, part.moved);
            JoinRow(joined, {band.start, band.At(1, 2)});
            if (row == 0) {
                Paste(joined.strip, parts[row], canvas);
                continue;
            }
            Layer strip(parts[row], session_.background);
            Paste(joined.strip, parts[row], strip);
            Blend({0, row - 1}, false, part.moved, canvas, strip, {band.At(1, 2), band.end});
            Paste(strip, parts[row], canvas);
        }
        return canvas;
    }

    void Blend(GridCell cell, bool toRight, const Seams& moved, Layer& a, Layer& b, ProgressBand band) {
        KeptSeam& seam = SeamInGrid(session_, cell, toRight);
        SeamTrace& trace = std::ranges::count(moved, &seam) ? seam.now : seam.found;
        const SeamPlace place = PlaceOf(cell, toRight);
        SeamBlender blender(session_, a, b);
        if (!trace.words.empty() && !trace.measures)
            blender.Measure(place, measured_, before_, trace, seam.fits);
        blender.BlendAlong(place, place.overlap, trace, seam.fits, band);
    }

    StitchSession& session_;
    ImageGrid& grid_;
    const GridCell cell_;
    const SeamPlace place_;
    const SeamTrace& before_;
    KeptSeam& seam_;
    RECT measured_{};
    std::deque<JoinedRow> joined_;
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
    TileJoiner(session, cell, toRight, before).Run(picture);
}
