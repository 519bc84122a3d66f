// The exported functions that run a whole stitch, and the lists that every stitch gives back.
#include "stitch/calls/stitch_calls.h"
#include "stitch/align/alignment.h"
#include "stitch/compose/composition.h"
#include "stitch/compose/kept_tiles.h"

#include <algorithm>

namespace {

// Lists where pictures overlap, in result coordinates, and the seams there. The composition left both lists
// empty, with room for it.
void FillLists(StitchSession& session) {
    ImageGrid& grid = session.grid;
    // Pairs that don't meet get a rectangle of zeros instead of being skipped, so the position in
    // the list still tells which pair it is.
    const auto addOverlap = [&](const RECT& a, const RECT& b) {
        const RECT both = Intersect(a, b);
        session.overlaps.push_back(IsEmpty(both) ? RECT{}
                                                 : Moved(both, -session.canvas.left, -session.canvas.top));
    };
    // The host gets a pointer into the words that the picture keeps, not a copy. A pair without a
    // seam gets null, to hold its place.
    const auto addSeam = [&](KeptSeam& seam) {
        session.seams.push_back(seam.now.words.empty() ? nullptr : seam.now.words.data());
    };
    for (int row = 0; row < grid.rows; row++)
        for (int column = 0; column < grid.columns; column++) {
            ComposedPicture& composed = grid.GetItem(column, row)->composed;
            // A column is joined downwards, the other layouts to the right. In a ring the last
            // picture has the first as its neighbour, so ten pictures make ten pairs.
            const ImageEntry* next = grid.Neighbour(column, row, grid.mode != kLayoutColumn);
            if (!next)
                continue;
            const bool closesRing = grid.mode == kLayoutRing && column + 1 == grid.columns;
            addOverlap(closesRing ? composed.wrapped : composed.placed, next->composed.placed);
            addSeam(composed.seam);
            // The pair across the end of the canvas shows as the closing pair, at the beginning. It has no
            // seam of its own, and so none to move.
            if (grid.mode == kLayoutRing && session.overlaps.back().right > WidthOf(session.canvas)) {
                // Blanked, not removed: in a ring, pair i must go on joining picture i and the
                // next. The pointer has to go together with the words that it points to.
                session.overlaps.back() = {};
                session.seams.back() = nullptr;
                composed.seam.now.words.clear();
            }
        }
    if (grid.mode != kLayoutTiles)
        return;
    // What belongs to a whole row, its rectangle and the seam to the next row, is kept with the
    // row's first picture.
    const auto forRows = [&](auto add) {
        for (int row = 0; row + 1 < grid.rows; row++)
            add(grid.GetItem(0, row)->composed, grid.GetItem(0, row + 1)->composed);
    };
    forRows([&](ComposedPicture& a, ComposedPicture& b) { addOverlap(a.placed, b.placed); });
    // Rows add an overlap and a seam, the first pictures above only an overlap, so from here the
    // two lists are out of step. Tiles of three columns and two rows give 4 + 1 + 1 = 6 overlaps,
    // but 4 + 1 = 5 seams.
    forRows([&, row = 0](ComposedPicture& a, ComposedPicture& b) mutable {
        addOverlap(OverlapInGrid(session, {0, row++}, false), b.row);
        addSeam(a.stripSeam);
    });
}

} // namespace

// The session goes on owning all that is handed out here. Ask for the lists once per composition:
// FillLists appends, and a second call would add every pair again. Without lists, their outputs
// aren't written at all.
void GiveResults(StitchSession& session, const StitchOutputs& outputs, bool withLists) {
    if (outputs.result)
        *outputs.result = session.result.get();
    if (outputs.crop)
        *outputs.crop = session.crop;
    if (!withLists)
        return;
    FillLists(session);
    if (outputs.overlaps)
        *outputs.overlaps = session.overlaps.data();
    if (outputs.overlapCount)
        *outputs.overlapCount = static_cast<int32_t>(session.overlaps.size());
    if (outputs.seams)
        *outputs.seams = session.seams.data();
    if (outputs.seamCount)
        *outputs.seamCount = static_cast<int32_t>(session.seams.size());
}

// Once the dropped pictures are released, a later stitch can't take them back, so this is for a
// stitch that has succeeded.
void GiveOrder(StitchSession& session, int32_t& columns, int32_t& rows, char16_t* paths) {
    session.grid.ReleaseDropped();
    columns = session.grid.columns;
    rows = session.grid.rows;
    WritePaths(session, paths);
}

void StitchGrid(StitchSession& session) {
    // The alignment runs as the change inside ComposePanorama, whose snapshot therefore undoes it
    // too when the composition fails later.
    EndingProgress([&] { ComposePanorama(session, [&] { AlignPictures(session); }); });
}

int32_t MosAutoStitch(StitchSession* stitch, COLORREF background, int32_t* columns, int32_t* rows,
                      char16_t* paths, void** result, RECT** overlaps, int32_t* overlapCount,
                      uint16_t*** seams, int32_t* seamCount, RECT* crop) {
    if (!stitch || !result || !columns || !rows)
        return kStitchNoMemory;
    return Guarded([&] {
        ImageGrid& grid = stitch->grid;
        stitch->background = background;
        stitch->files.MakeFolder();
        // Comes before the size check, so that pictures an earlier stitch left out count again.
        grid.TakeDroppedBack();
        // The product is taken in 64 bits: 65536 by 65536 would wrap to 0 in 32 bits and pass.
        if (*columns < 1 || *rows < 1 || int64_t{*columns} * *rows > std::ssize(grid.entries))
            throw CodedError(kStitchNoPicture);
        const auto before = std::tuple(grid.columns, grid.rows, grid.count);
        grid.Reshape(*columns, *rows);
        grid.count = *columns * *rows;
        try {
            if (grid.mode != kLayoutTiles)
                LeaveOutCopies(*stitch);
            StitchGrid(*stitch);
        } catch (...) {
            // The snapshot in ComposePanorama is taken after the copies were left out and the grid
            // was reshaped, so it can't undo either. That is done here, before the error goes on
            // to Guarded.
            grid.TakeDroppedBack();
            std::tie(grid.columns, grid.rows, grid.count) = before;
            throw;
        }
        // Flat pictures have neither overlaps nor seams to show.
        GiveResults(*stitch, {result, overlaps, overlapCount, seams, seamCount, crop}, !stitch->IsPlanar());
        // A host that passes no paths isn't told of pictures left out. Its columns and rows stay
        // as it gave them, and the pictures stay available to the next stitch.
        if (paths)
            GiveOrder(*stitch, *columns, *rows, paths);
    });
}

int32_t MosGetDoubtfulPair(StitchSession* stitch, int32_t* first, int32_t* second) {
    if (!stitch || !first || !second)
        return 0;
    // Pairs are ranked by the row of their upper picture, then by column. A pair to the right in
    // row 1 ranks as row 1, and so does the pair that joins row 0 to row 1.
    std::vector<GridPair> pairs = stitch->grid.Pairs();
    std::erase_if(pairs, [](const GridPair& pair) { return pair.Link().fits; });
    if (pairs.empty())
        return 0;
    // The last row is the upper one.
    const GridPair& pair = *std::ranges::min_element(
        pairs, {}, [](const GridPair& pair) { return std::pair(-(pair.row + !pair.toRight), pair.column); });
    // Picture numbers are positions in the entries. The neighbour in the next row lies above, so
    // for such a pair it is named first.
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
    // Checked here as well as in MosAutoStitch, because the reference check below already reads
    // the columns and rows.
    if (!stitch || !result || !columns || !rows)
        return kStitchNoMemory;
    std::vector<ImageEntry>& entries = stitch->grid.entries;
    // Earlier marks go first, so a call without a reference, or with one that is refused, leaves
    // no picture marked.
    for (ImageEntry& entry : entries)
        entry.isReference = false;
    if (reference) {
        const auto [column, row] = std::pair(reference[0], reference[1]);
        // In three columns, column 1 of row 1 is entry 4. The column is also checked by itself:
        // column 3 of row 0 would give 3, which is the first picture of the next row.
        const int64_t index = column + int64_t{*columns} * row;
        if (column < 0 || column >= *columns || row < 0 || row >= *rows ||
            index >= static_cast<int64_t>(entries.size()))
            return kStitchNoReference;
        stitch->grid.TakeDroppedBack();
        entries[index].isReference = true;
    }
    return MosAutoStitch(stitch, background, columns, rows, paths, result, overlaps, overlapCount, seams,
                         seamCount, crop);
}
