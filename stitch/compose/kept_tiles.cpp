#include "stitch/compose/kept_tiles.h"

#include "stitch/blend/seam_blend.h"

#include <map>
#include <numeric>

namespace {

// What lies between two pictures of a row, or between the row that a picture begins and the next one.
struct GridSeam {
    GridCell cell;
    bool toRight;
};

// One part for each piece of the canvas that is so many columns wide, or as many rows high. Seams wander: all
// at once would be mostly what doesn't change.
std::vector<RECT> Gather(const std::vector<RECT>& parts, const RECT& canvas, bool byColumns) {
    constexpr int kSize = 1024;
    std::map<int, RECT> pieces;
    for (const RECT& part : parts) {
        const int first = byColumns ? part.left - canvas.left : part.top - canvas.top;
        const int last = byColumns ? part.right - canvas.left : part.bottom - canvas.top;
        for (int at = first / kSize * kSize; at < last; at += kSize) {
            RECT piece = canvas;
            (byColumns ? piece.left : piece.top) += at;
            (byColumns ? piece.right : piece.bottom) = (byColumns ? piece.left : piece.top) + kSize;
            pieces[at] = Unite(pieces[at], Intersect(part, piece));
        }
    }
    std::vector<RECT> gathered;
    for (const auto& [at, piece] : pieces)
        gathered.push_back(piece);
    return gathered;
}

// Joins the pictures of a grid again, part by part.
class TileJoiner {
public:
    explicit TileJoiner(StitchSession& session) : session_(session), grid_(session.grid) {}

    // For a seam that was led elsewhere.
    void Rejoin(const GridSeam& seam, const SeamTrace& before, CImage& picture) {
        KeptSeam& kept = KeptAt(seam);
        // Along a seam is measured as if it were the only one that was led elsewhere.
        MeasureAgain(session_, before, kept.now, kept.fits, [&](const RECT& part) {
            return std::pair(JoinFirst(seam, part), LoadSecond(seam, part));
        });
        changes_ = FindChanges();
        const Change change = FindChange(seam, before);
        if (seam.toRight)
            KeepRow(seam.cell.row, change.inRow);
        std::vector<RECT> within;
        for (const RECT& part : change.inPicture)
            if (const RECT inside = Intersect(part, change.overlap); !IsEmpty(inside))
                within.push_back(inside);
        if (const RECT all = std::accumulate(within.begin(), within.end(), RECT{}, Unite); !IsEmpty(all)) {
            Layer joined(all, session_.background);
            const std::vector<RECT> pieces = Gather(within, session_.canvas, true);
            for (size_t i = 0; i < pieces.size(); i++) {
                progress_ = static_cast<int>(100 * i / pieces.size());
                for (Part& part : Divide(pieces[i])) {
                    moved_ = std::move(part.moved);
                    Paste(JoinRows(grid_.rows - 1, part.place), part.place, joined);
                }
            }
            ReportProgress(100);
            Paste(joined, all, picture, session_.canvas);
        }
        if (seam.toRight)
            std::swap(LeaderOf(seam.cell.row).movedRow, rowKept_);
    }

private:
    using Seams = std::vector<const KeptSeam*>;
    // A part of the canvas, and the seams that were led elsewhere for it.
    struct Part {
        RECT place;
        Seams moved;
    };
    // Where a seam that was led elsewhere changes its row, and where it would change the finished picture.
    struct Change {
        GridSeam seam;
        const KeptSeam* kept;
        RECT overlap;
        std::vector<RECT> inRow{}, inPicture{};
    };

    KeptSeam& KeptAt(const GridSeam& seam) const { return SeamInGrid(session_, seam.cell, seam.toRight); }
    ComposedPicture& LeaderOf(int row) const { return grid_.GetItem(0, row)->composed; }

    // What may change with a part of the first or the second picture once a seam has joined both.
    RECT Through(const GridSeam& seam, bool isFirst, const RECT& part) const {
        const KeptSeam& kept = KeptAt(seam);
        const auto through = [&](const SeamTrace& trace) {
            return SpreadByBlend(session_, PartThatShows(session_, part, trace, isFirst), trace);
        };
        return kept.IsMoved() ? Unite(through(kept.found), through(kept.now)) : through(kept.found);
    }
    Change FindChange(const GridSeam& seam, const SeamTrace& before) const {
        const auto [column, row] = seam.cell;
        Change change{seam, &KeptAt(seam), OverlapInGrid(session_, seam.cell, seam.toRight)};
        for (RECT part : PartsToBlend(session_, before, change.kept->now)) {
            if (seam.toRight) {
                for (int next = column + 1; next + 1 < grid_.columns; next++)
                    part = Through({{next, row}, true}, true, part);
                change.inRow.push_back(part);
                if (row > 0)
                    part = Through({{0, row - 1}, false}, false, part);
            }
            for (int next = row + !seam.toRight; next + 1 < grid_.rows; next++)
                part = Through({{0, next}, false}, true, part);
            change.inPicture.push_back(part);
        }
        return change;
    }
    // Of all seams that now run elsewhere than the composition found them.
    std::vector<Change> FindChanges() const {
        std::vector<Change> changes;
        const auto find = [&](const GridSeam& seam) {
            if (const KeptSeam& kept = KeptAt(seam); kept.IsMoved())
                changes.push_back(FindChange(seam, kept.found));
        };
        for (int row = 0; row < grid_.rows; row++) {
            for (int column = 0; column + 1 < grid_.columns; column++)
                find({{column, row}, true});
            if (row + 1 < grid_.rows)
                find({{0, row}, false});
        }
        return changes;
    }
    Seams AllMoved() const {
        Seams moved;
        for (const Change& change : changes_)
            moved.push_back(change.kept);
        return moved;
    }

    // What later parts leave of one.
    static RECT PartThatStays(const std::vector<Part>& parts, size_t which) {
        std::vector<RECT> left{parts[which].place};
        for (size_t i = which + 1; i < parts.size(); i++) {
            std::vector<RECT> beside;
            for (const RECT& each : left)
                std::ranges::copy_if(Around(each, parts[i].place), std::back_inserter(beside),
                                     [](const RECT& part) { return !IsEmpty(part); });
            left = std::move(beside);
        }
        return std::accumulate(left.begin(), left.end(), RECT{}, Unite);
    }
    // A seam changes nothing outside its overlap. So beside that, where it would, all is joined as if it ran
    // where the composition found it. Later parts replace earlier ones.
    std::vector<Part> Divide(const RECT& region) const {
        std::vector<Part> parts{{region, AllMoved()}};
        for (const Change& change : changes_) {
            std::array<RECT, 4> around{};
            for (const RECT& part : change.inPicture) {
                const std::array<RECT, 4> beside = Around(Intersect(part, region), change.overlap);
                std::ranges::transform(around, beside, around.begin(), Unite);
            }
            for (size_t i = 0, count = parts.size(); i < count; i++)
                for (const RECT& beside : around)
                    if (const RECT part = Intersect(parts[i].place, beside); !IsEmpty(part)) {
                        parts.push_back({part, parts[i].moved});
                        std::erase(parts.back().moved, change.kept);
                    }
        }
        for (size_t i = 0; i < parts.size(); i++)
            parts[i].place = PartThatStays(parts, i);
        std::erase_if(parts, [](const Part& part) { return IsEmpty(part.place); });
        return parts;
    }

    // Keeps a row with all of its seams as they run now.
    void KeepRow(int row, const std::vector<RECT>& changed) {
        rowAt_ = row;
        if (std::ranges::none_of(changes_, [&](const Change& change) {
                return change.seam.toRight && change.seam.cell.row == row;
            }))
            return;
        moved_ = AllMoved();
        const ComposedPicture& leader = LeaderOf(row);
        const RECT& place = leader.strip;
        const ParkedPicture& before = leader.movedRow.image < 0 ? leader.foundRow : leader.movedRow;
        Layer whole = LoadTile(session_, before, place, place);
        for (const RECT& part : Gather(changed, session_.canvas, false))
            Paste(Join({{grid_.columns - 2, row}, true}, part), part, whole);
        rowKept_ = session_.files.Park(whole.image, whole.mask);
    }
    // A whole row that was kept, if all its seams run in a part of it as they are wanted.
    const ParkedPicture* KeptRow(int row, const RECT& part) const {
        bool isFound = true, isNow = true;
        for (const Change& change : changes_)
            if (change.seam.toRight && change.seam.cell.row == row &&
                std::ranges::any_of(change.inRow,
                                    [&](const RECT& each) { return !IsEmpty(Intersect(each, part)); }))
                (std::ranges::count(moved_, change.kept) ? isFound : isNow) = false;
        const ComposedPicture& leader = LeaderOf(row);
        return isFound ? &leader.foundRow : !isNow ? nullptr : row == rowAt_ ? &rowKept_ : &leader.movedRow;
    }

    Layer LoadPicture(const ParkedPicture& parked, const RECT& place, const RECT& part) const {
        const RECT held = Intersect(place, part);
        return IsEmpty(held) ? Layer() : LoadTile(session_, parked, place, held);
    }
    // A part of a row up to a picture, and of the canvas up to a row.
    Layer JoinRow(GridCell last, const RECT& part) {
        const ComposedPicture& leader = LeaderOf(last.row);
        if (last.column == 0)
            return LoadPicture(leader.tile, leader.placed, part);
        if (last.column == grid_.columns - 1)
            if (const ParkedPicture* kept = KeptRow(last.row, part))
                return LoadPicture(*kept, leader.strip, part);
        return Join({{last.column - 1, last.row}, true}, part);
    }
    Layer JoinRows(int last, const RECT& part) {
        return last == 0 ? JoinRow({grid_.columns - 1, 0}, part) : Join({{0, last - 1}, false}, part);
    }
    // What lies on both sides of a seam.
    Layer JoinFirst(const GridSeam& seam, const RECT& part) {
        return seam.toRight ? JoinRow(seam.cell, part) : JoinRows(seam.cell.row, part);
    }
    Layer LoadSecond(const GridSeam& seam, const RECT& part) {
        const auto [column, row] = seam.cell;
        if (!seam.toRight)
            return JoinRow({grid_.columns - 1, row + 1}, part);
        const ComposedPicture& second = grid_.GetItem(column + 1, row)->composed;
        return LoadPicture(second.tile, second.placed, part);
    }
    Layer Join(const GridSeam& seam, const RECT& part) {
        if (IsEmpty(part))
            return {};
        const KeptSeam& kept = KeptAt(seam);
        const SeamTrace& trace = std::ranges::count(moved_, &kept) ? kept.now : kept.found;
        const RECT needed = SpreadByBlend(session_, part, trace);
        Layer a = JoinFirst(seam, PartThatShows(session_, needed, trace, true));
        Layer b = LoadSecond(seam, PartThatShows(session_, needed, trace, false));
        SeamBlender(session_, a, b).BlendAlong(needed, trace, kept.fits, {progress_, progress_});
        Layer joined(part, session_.background);
        Paste(a, part, joined);
        Paste(b, part, joined);
        return joined;
    }

    StitchSession& session_;
    ImageGrid& grid_;
    std::vector<Change> changes_;
    Seams moved_;
    int progress_ = 0;
    int rowAt_ = -1; // a row that was joined again
    ParkedPicture rowKept_;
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
    TileJoiner(session).Rejoin({cell, toRight}, before, picture);
}
