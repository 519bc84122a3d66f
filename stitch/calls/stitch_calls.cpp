// The exported functions that run a whole stitch, and the lists that every stitch gives back.
#include "stitch/calls/stitch_calls.h"
#include "stitch/align/alignment.h"
#include "stitch/compose/composition.h"

#include <algorithm>

namespace {

// In canvas coordinates; empty when they don't meet.
RECT OverlapOnCanvas(const StitchSession& session, const RECT& a, const RECT& b) {
    const RECT both = Intersect(a, b);
    return IsEmpty(both) ? both : Moved(both, -session.canvas.left, -session.canvas.top);
}

class ListBuilder {
public:
    explicit ListBuilder(StitchSession& session) : session_(session), grid_(session.grid) {
        session.overlaps.clear();
        session.seams.clear();
    }

    void Line() {
        const int count = grid_.columns * grid_.rows;
        const bool down = grid_.mode == kLayoutColumn;
        for (int i = 0; i + 1 < count; i++)
            down ? Pair({0, i}, {0, i + 1}) : Pair({i, 0}, {i + 1, 0});
    }

    void Ring() {
        Line();
        // The pair across the end of the canvas shows as the closing pair, at the beginning.
        for (size_t i = 0; i < session_.overlaps.size(); i++)
            if (session_.overlaps[i].right > WidthOf(session_.canvas)) {
                session_.overlaps[i] = {};
                grid_.GetItem(static_cast<int>(i), 0)->composed.seam.now.words.clear();
                session_.seams[i] = nullptr;
            }
        ImageEntry* last = grid_.GetItem(grid_.columns - 1, 0);
        const ImageEntry* first = grid_.GetItem(0, 0);
        Add(last && first ? OverlapOnCanvas(session_, last->composed.wrapped, first->composed.placed)
                          : RECT{},
            last ? &last->composed.seam.now.words : nullptr);
    }

    void Tiles() {
        for (int row = 0; row < grid_.rows; row++)
            for (int column = 0; column + 1 < grid_.columns; column++)
                Pair({column, row}, {column + 1, row});
        for (int row = 0; row + 1 < grid_.rows; row++)
            session_.overlaps.push_back(Overlap({0, row}, {0, row + 1}));
        for (int row = 0; row + 1 < grid_.rows; row++) {
            ImageEntry *upper = grid_.GetItem(0, row), *lower = grid_.GetItem(0, row + 1);
            Add(upper && lower ? OverlapOnCanvas(session_, upper->composed.strip, lower->composed.strip)
                               : RECT{},
                upper ? &upper->composed.stripSeam.now.words : nullptr);
        }
    }

private:
    void Add(const RECT& overlap, std::vector<uint16_t>* seam) {
        session_.overlaps.push_back(overlap);
        session_.seams.push_back(seam && !seam->empty() ? seam->data() : nullptr);
    }

    RECT Overlap(GridCell a, GridCell b) {
        const ImageEntry *first = grid_.GetItem(a.column, a.row), *second = grid_.GetItem(b.column, b.row);
        return first && second ? OverlapOnCanvas(session_, first->composed.placed, second->composed.placed)
                               : RECT{};
    }

    void Pair(GridCell a, GridCell b) {
        ImageEntry* first = grid_.GetItem(a.column, a.row);
        Add(Overlap(a, b), first ? &first->composed.seam.now.words : nullptr);
    }

    StitchSession& session_;
    ImageGrid& grid_;
};

void StitchForHost(StitchSession& session, COLORREF background, int32_t& columns, int32_t& rows,
                   char16_t* paths, const StitchOutputs& outputs) {
    ImageGrid& grid = session.grid;
    session.background = background;
    session.isLayoutFound = false;
    session.files.MakeFolder();
    grid.TakeDroppedBack();
    if (columns < 1 || rows < 1 || int64_t{columns} * rows > static_cast<int64_t>(grid.entries.size()))
        throw CodedError(kStitchNoPicture);
    grid.Reshape(columns, rows);
    grid.count = columns * rows;

    try {
        StitchGrid(session);
    } catch (...) {
        grid.TakeDroppedBack();
        throw;
    }
    // Flat pictures have neither overlaps nor seams to show.
    GiveResults(session, outputs, !session.IsPlanar());
    if (paths && (grid.columns != columns || grid.rows != rows)) {
        session.ReleaseDropped(columns * rows);
        columns = grid.columns;
        rows = grid.rows;
        WritePaths(session, paths);
    }
}

} // namespace

void GiveResults(StitchSession& session, const StitchOutputs& outputs, bool withLists) {
    if (outputs.result)
        *outputs.result = session.result;
    if (outputs.crop)
        *outputs.crop = session.crop;
    if (!withLists)
        return;
    ListBuilder lists(session);
    switch (session.grid.mode) {
    case kLayoutRing:
        lists.Ring();
        break;
    case kLayoutTiles:
        lists.Tiles();
        break;
    default:
        lists.Line();
    }
    if (outputs.overlaps)
        *outputs.overlaps = session.overlaps.data();
    if (outputs.overlapCount)
        *outputs.overlapCount = static_cast<int32_t>(session.overlaps.size());
    if (outputs.seams)
        *outputs.seams = session.seams.data();
    if (outputs.seamCount)
        *outputs.seamCount = static_cast<int32_t>(session.seams.size());
}

void StitchGrid(StitchSession& session) {
    EndingProgress([&] {
        AlignPictures(session);
        ComposePanorama(session, false);
    });
}

int32_t MosAutoStitch(StitchSession* stitch, COLORREF background, int32_t* columns, int32_t* rows,
                      char16_t* paths, void** result, RECT** overlaps, int32_t* overlapCount,
                      uint16_t*** seams, int32_t* seamCount, RECT* crop) {
    if (!stitch || !result || !columns || !rows)
        return kStitchNoMemory;
    return Guarded([&] {
        StitchForHost(*stitch, background, *columns, *rows, paths,
                      {result, overlaps, overlapCount, seams, seamCount, crop});
    });
}

int32_t MosGetDoubtfulPair(StitchSession* stitch, int32_t* first, int32_t* second) {
    if (!stitch || !first || !second)
        return 0;
    std::vector<GridPair> pairs = stitch->grid.Pairs();
    // An overlap in a layout that was found raises no doubt unless it shows enough.
    std::erase_if(pairs, [&](const GridPair& pair) {
        const NeighbourLink& link = pair.Link();
        return link.fits || (stitch->isLayoutFound && link.showsLittle);
    });
    if (pairs.empty())
        return 0;
    // The last row is the upper one.
    const GridPair& pair = *std::ranges::min_element(
        pairs, {}, [](const GridPair& pair) { return std::pair(-(pair.row + !pair.toRight), pair.column); });
    const ImageEntry* entries = stitch->grid.entries.data();
    *first = static_cast<int32_t>((pair.toRight ? pair.picture : pair.neighbour) - entries);
    *second = static_cast<int32_t>((pair.toRight ? pair.neighbour : pair.picture) - entries);
    return 1;
}

int32_t MosAutoStitchBySpecifiedBrightness(StitchSession* stitch, COLORREF background,
                                           const int32_t* reference, int32_t* columns, int32_t* rows,
                                           char16_t* paths, void** result, RECT** overlaps,
                                           int32_t* overlapCount, uint16_t*** seams, int32_t* seamCount,
                                           RECT* crop) {
    if (!stitch || !result || !columns || !rows)
        return kStitchNoMemory;
    std::vector<ImageEntry>& entries = stitch->grid.entries;
    for (ImageEntry& entry : entries)
        entry.isReference = false;
    if (reference) {
        const auto [column, row] = std::pair(reference[0], reference[1]);
        const int64_t index = column + int64_t{*columns} * row;
        if (column < 0 || column >= *columns || row < 0 || row >= *rows ||
            index >= static_cast<int64_t>(entries.size()))
            return kStitchNoReference;
        entries[index].isReference = true;
    }
    return MosAutoStitch(stitch, background, columns, rows, paths, result, overlaps, overlapCount, seams,
                         seamCount, crop);
}
