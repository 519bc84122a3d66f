#include "stitch/compose/kept_tiles.h"

#include "stitch/blend/seam_blend.h"

#include <functional>
#include <map>
#include <numeric>

namespace {

// What lies between two pictures of a row, or between the row that a picture begins and the next one.
struct GridSeam {
    GridCell cell;
    bool toRight;
};

// One part for each upright strip of the canvas, by where that begins. Seams wander: all at once would be
// mostly what doesn't change.
std::map<int, RECT> Gather(const std::vector<RECT>& parts, const RECT& canvas) {
    constexpr int kWidth = 1024;
    std::map<int, RECT> strips;
    for (int left = canvas.left; left < canvas.right; left += kWidth)
        for (const RECT& part : parts)
            if (const RECT shared = Intersect(part, {left, canvas.top, left + kWidth, canvas.bottom});
                !IsEmpty(shared))
                strips[left] = Unite(strips[left], shared);
    return strips;
}

RECT UniteAll(const std::vector<RECT>& parts) {
    return std::accumulate(parts.begin(), parts.end(), RECT{}, Unite);
}

// What is left of some parts around a hole.
std::vector<RECT> Without(const std::vector<RECT>& parts, const RECT& hole) {
    std::vector<RECT> rest;
    for (const RECT& part : parts)
        std::ranges::copy_if(Around(part, hole), std::back_inserter(rest), std::not_fn(IsEmpty));
    return rest;
}

// Where pixels of a part differ.
RECT FindDifference(const Layer& a, const Layer& b, const RECT& part) {
    RECT found{};
    const int bytes = kChannels * WidthOf(part);
    for (int y = part.top; y < part.bottom; y++) {
        const uint8_t *p = a.Pixel(part.left, y), *q = b.Pixel(part.left, y);
        const int first = static_cast<int>(std::mismatch(p, p + bytes, q).first - p);
        if (first == bytes)
            continue;
        int last = bytes - 1;
        while (p[last] == q[last])
            last--;
        found = Unite(found, {part.left + first / kChannels, y, part.left + last / kChannels + 1, y + 1});
    }
    return found;
}

// Joins the pictures of a grid again, part by part.
class TileJoiner {
public:
    explicit TileJoiner(StitchSession& session)
        : session_(session), grid_(session.grid), picture_(StageOfRowsTo(grid_.rows - 1)) {
        for (int stage = 0; stage < picture_; stage++)
            moved_.push_back(RowsAt(stage).moved);
    }

    // For a seam that was led elsewhere.
    void Rejoin(const GridSeam& seam, const SeamTrace& before, CImage& picture) {
        KeptSeam& kept = KeptAt(seam);
        // Along a seam is measured as if it were the only one that was led elsewhere.
        MeasureAgain(session_, before, kept.now, [&](const RECT& part) {
            return std::pair(JoinFirst(seam, part), LoadSecond(seam, part));
        });
        changes_ = FindChanges();
        const std::vector<RECT> changed = FollowChange(seam, before, true)[picture_];
        const std::map<int, RECT> pieces = Gather(changed, session_.canvas);
        std::vector<std::pair<Layer, std::vector<RECT>>> joined; // and of what it is
        for (const auto& [at, piece] : pieces) {
            for (const auto& [led, places] : Divide(piece)) {
                led_ = led;
                joined.emplace_back(JoinRows(grid_.rows - 1, UniteAll(places)), places);
            }
            progress_ += 100 / static_cast<int>(pieces.size());
        }
        ReportProgress(100);
        for (const auto& [part, places] : joined)
            for (const RECT& place : places)
                Paste(part, place, picture, session_.canvas);
        for (int stage = 0; stage < picture_; stage++)
            RowsAt(stage).moved = std::move(moved_[stage]);
    }

private:
    using Seams = std::vector<const KeptSeam*>;
    // First each row is joined, then all rows up to the second, the third and so on. The last of these stages
    // is the finished picture.
    using Stages = std::vector<std::vector<RECT>>;
    // What a seam that was led elsewhere would change in each stage.
    struct Change {
        const KeptSeam* kept;
        RECT overlap;
        Stages stages;
    };

    KeptSeam& KeptAt(const GridSeam& seam) const { return SeamInGrid(session_, seam.cell, seam.toRight); }
    int StageOfRowsTo(int row) const { return grid_.rows + row; }
    JoinedRows& RowsAt(int stage) const {
        const bool isRow = stage < grid_.rows;
        ComposedPicture& leader = grid_.GetItem(0, stage % grid_.rows)->composed;
        return isRow ? leader.row : leader.rowsSoFar;
    }

    // What may change with a part of the first or the second picture once a seam has joined both.
    RECT Through(const GridSeam& seam, bool isFirst, const RECT& part) const {
        const KeptSeam& kept = KeptAt(seam);
        const auto through = [&](const SeamTrace& trace) {
            return SpreadByBlend(session_, PartThatShows(session_, part, trace, isFirst), trace);
        };
        return kept.IsMoved() ? Unite(through(kept.found), through(kept.now)) : through(kept.found);
    }
    Stages FollowChange(const GridSeam& seam, const SeamTrace& before, bool keeps) {
        Stages stages(picture_ + 1);
        std::vector<RECT> parts = PartsToBlend(session_, before, KeptAt(seam).now);
        const auto goThrough = [&](const GridSeam& next, bool isFirst) {
            for (RECT& part : parts)
                part = Through(next, isFirst, part);
        };
        const auto reach = [&](int stage) {
            if (keeps && stage != picture_)
                parts = KeepAgain(stage, parts);
            stages[stage] = parts;
        };
        auto [column, row] = seam.cell;
        if (seam.toRight) {
            while (++column + 1 < grid_.columns)
                goThrough({{column, row}, true}, true);
            reach(row);
            if (row > 0)
                goThrough({{0, row - 1}, false}, false);
        } else {
            row++;
        }
        reach(StageOfRowsTo(row));
        while (++row < grid_.rows) {
            goThrough({{0, row - 1}, false}, true);
            reach(StageOfRowsTo(row));
        }
        return stages;
    }
    // Of all seams that now run elsewhere than the composition found them.
    std::vector<Change> FindChanges() {
        std::vector<Change> changes;
        for (int row = 0; row < grid_.rows; row++)
            for (int column = 0; column < grid_.columns; column++)
                for (const bool toRight : {true, false}) {
                    const GridSeam seam{{column, row}, toRight};
                    if (const KeptSeam& kept = KeptAt(seam); kept.IsMoved())
                        changes.push_back({&kept, OverlapInGrid(session_, seam.cell, toRight),
                                           FollowChange(seam, kept.found, false)});
                }
        return changes;
    }
    Seams AllMoved() const {
        Seams moved;
        for (const Change& change : changes_)
            moved.push_back(change.kept);
        return moved;
    }

    // A seam changes nothing outside its overlap. So beside that, where it would, all is joined as if it ran
    // where the composition found it. Gives the parts of a region for each set of seams led elsewhere.
    std::map<Seams, std::vector<RECT>> Divide(const RECT& region) const {
        std::map<Seams, std::vector<RECT>> parts{{AllMoved(), {region}}};
        for (const Change& change : changes_) {
            std::array<RECT, 4> around{};
            for (const RECT& part : change.stages[picture_]) {
                const std::array<RECT, 4> beside = Around(Intersect(part, region), change.overlap);
                std::ranges::transform(around, beside, around.begin(), Unite);
            }
            for (const RECT& beside : around) {
                std::map<Seams, std::vector<RECT>> divided;
                const auto add = [&](const Seams& moved, const RECT& part) {
                    if (!IsEmpty(part))
                        divided[moved].push_back(part);
                };
                for (const auto& [moved, places] : parts) {
                    Seams others = moved;
                    std::erase(others, change.kept);
                    for (const RECT& place : places) {
                        add(others, Intersect(place, beside));
                        for (const RECT& rest : Around(place, beside))
                            add(moved, rest);
                    }
                }
                parts = std::move(divided);
            }
        }
        return parts;
    }

    bool IsAsFound(int stage) const {
        return std::ranges::all_of(changes_,
                                   [&](const Change& change) { return change.stages[stage].empty(); });
    }
    // The disk may have been full.
    bool IsKept(int stage) const {
        return session_.files.Holds(RowsAt(stage).found) &&
               std::ranges::all_of(moved_[stage], [&](const auto& moved) {
                   return session_.files.Holds(*moved.second.picture);
               });
    }
    // A part of a stage as it was found, or with all seams as they run now.
    Layer LoadKept(int stage, const RECT& part, bool isFound) const {
        const JoinedRows& rows = RowsAt(stage);
        if (isFound)
            return LoadTile(session_, rows.found, rows.place, part);
        Layer now(part, session_.background);
        std::vector<RECT> rest{part};
        for (const auto& [at, moved] : moved_[stage])
            if (const RECT shared = Intersect(moved.place, part); !IsEmpty(shared)) {
                Paste(LoadTile(session_, *moved.picture, moved.place, shared), shared, now);
                rest = Without(rest, shared);
            }
        for (const RECT& as : rest)
            Paste(LoadTile(session_, rows.found, rows.place, as), as, now);
        return now;
    }
    // Keeps a stage with all seams as they run now. Gives what really changed of some parts.
    std::vector<RECT> KeepAgain(int stage, const std::vector<RECT>& parts) {
        if (IsAsFound(stage))
            moved_[stage].clear();
        if (IsAsFound(stage) || !IsKept(stage))
            return parts;
        const RECT& held = RowsAt(stage).place;
        std::vector<RECT> inside, changed;
        for (const RECT& part : parts) {
            inside.push_back(Intersect(part, held));
            std::ranges::copy(Around(part, held), std::back_inserter(changed));
        }
        led_ = AllMoved();
        for (const auto& [at, piece] : Gather(inside, session_.canvas)) {
            KeptPart& kept = moved_[stage][at];
            Layer whole = LoadKept(stage, Unite(kept.place, piece), false);
            const Layer now = Join(LastSeamOf(stage), piece);
            for (const RECT& part : inside)
                changed.push_back(FindDifference(whole, now, Intersect(part, piece)));
            Paste(now, piece, whole);
            kept = {whole.Place(),
                    std::make_shared<ParkedPicture>(session_.files.Park(whole.image, whole.mask))};
        }
        std::erase_if(changed, IsEmpty);
        return changed;
    }
    GridSeam LastSeamOf(int stage) const {
        return stage < grid_.rows ? GridSeam{{grid_.columns - 2, stage}, true}
                                  : GridSeam{{0, stage - grid_.rows - 1}, false};
    }
    // What was kept of a part of a stage. It is joined again only where one seam is wanted as the composition
    // found it, and another one as it was led since.
    Layer LoadStage(int stage, const RECT& part) {
        const RECT held = Intersect(part, RowsAt(stage).place);
        if (IsEmpty(held))
            return {};
        bool isFound = true, isNow = true;
        for (const Change& change : changes_)
            for (const RECT& each : change.stages[stage])
                if (!IsEmpty(Intersect(each, held)))
                    (std::ranges::count(led_, change.kept) ? isFound : isNow) = false;
        return (isFound || isNow) && IsKept(stage) ? LoadKept(stage, held, isFound)
                                                   : Join(LastSeamOf(stage), held);
    }
    // A part of a row up to a picture, and of the canvas up to a row.
    Layer JoinRow(GridCell last, const RECT& part) {
        if (last.column == 0)
            return LoadPicture(grid_.GetItem(0, last.row)->composed, part);
        return last.column == grid_.columns - 1 ? LoadStage(last.row, part)
                                                : Join({{last.column - 1, last.row}, true}, part);
    }
    Layer JoinRows(int last, const RECT& part) {
        if (last == 0)
            return JoinRow({grid_.columns - 1, 0}, part);
        const GridSeam seam{{0, last - 1}, false};
        const int stage = StageOfRowsTo(last);
        const RECT& kept = RowsAt(stage).place; // nothing of the finished picture
        if (IsEmpty(Intersect(part, kept)))
            return Join(seam, part);
        Layer joined(part, session_.background);
        Paste(LoadStage(stage, part), part, joined);
        for (const RECT& beside : Around(part, kept))
            Paste(Join(seam, beside), beside, joined);
        return joined;
    }
    Layer LoadPicture(const ComposedPicture& picture, const RECT& part) const {
        const RECT held = Intersect(picture.placed, part);
        return IsEmpty(held) ? Layer() : LoadTile(session_, picture.tile, picture.placed, held);
    }
    // What lies on both sides of a seam.
    Layer JoinFirst(const GridSeam& seam, const RECT& part) {
        return seam.toRight ? JoinRow(seam.cell, part) : JoinRows(seam.cell.row, part);
    }
    Layer LoadSecond(const GridSeam& seam, const RECT& part) {
        const auto [column, row] = seam.cell;
        if (!seam.toRight)
            return JoinRow({grid_.columns - 1, row + 1}, part);
        return LoadPicture(grid_.GetItem(column + 1, row)->composed, part);
    }
    Layer Join(const GridSeam& seam, const RECT& part) {
        if (IsEmpty(part))
            return {};
        const KeptSeam& kept = KeptAt(seam);
        const SeamTrace& trace = std::ranges::count(led_, &kept) ? kept.now : kept.found;
        const RECT needed = SpreadByBlend(session_, part, trace);
        Layer a = JoinFirst(seam, PartThatShows(session_, needed, trace, true));
        Layer b = LoadSecond(seam, PartThatShows(session_, needed, trace, false));
        SeamBlender(session_, a, b).BlendAlong(part, trace, {progress_, progress_});
        Layer joined(part, session_.background);
        Paste(a, part, joined);
        Paste(b, part, joined);
        return joined;
    }

    StitchSession& session_;
    ImageGrid& grid_;
    std::vector<Change> changes_;
    Seams led_; // as they run now, while the others are as the composition found them
    int progress_ = 0;
    const int picture_;                          // the last stage
    std::vector<std::map<int, KeptPart>> moved_; // of the others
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
    return toRight ? Intersect(a.placed, b.placed) : Intersect(a.row.place, b.row.place);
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
