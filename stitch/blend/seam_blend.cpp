/*
 * Joins two overlapping layers: it finds a seam, evens out light and lines along it, and mixes a
 * band around it into the second layer. Blend does all this from the start and keeps the seam with
 * what was measured. When the seam is moved, MeasureAgain derives new measures from the old ones,
 * PartsToBlend lists the parts that change, and BlendAlong mixes a part with measures already at
 * hand. Places are counted in rows along the seam and columns across it, whichever way it runs.
 * Enter has to set the extents before pictures are adjusted, and adjusting comes before measuring
 * likeness and mixing.
 */
#include "stitch/blend/seam_blend.h"

#include "platform/system/memory.h"
#include "stitch/blend/line_up.h"
#include "stitch/blend/pyramid_blend.h"
#include "stitch/blend/seam_choice.h"
#include "stitch/blend/seam_light.h"
#include "stitch/blend/seam_shift.h"
#include "stitch/blend/seam_view.h"
#include "stitch/gpu/blend_device.h"
#include "stitch/session/rows.h"

#include <cstdlib>
#include <utility>

namespace {

// In columns; a narrower overlap is left unblended.
constexpr int kSmallestOverlap = 8;
constexpr int kAlike = 45; // the largest difference, over three channels, that a band runs across

// The sum can reach 765, too much for a byte. Pixels 10 levels apart in each channel give 30 and
// count as alike.
uint16_t Difference(const uint8_t* p, const uint8_t* q) {
    return static_cast<uint16_t>(std::abs(p[0] - q[0]) + std::abs(p[1] - q[1]) + std::abs(p[2] - q[2]));
}

// Clouds and walls fade where the other picture shows them burnt out. What is dark would shine through.
bool FadesIntoWhite(const uint8_t* p, const uint8_t* q) {
    // Sums over three channels: a white of 250 each gives 750 and passes beside a grey of 140
    // each, 420, though they differ by 330. A grey of 100 each gives 300 and does not.
    constexpr int kWhite = 3 * 240, kBright = 3 * 130;
    const int a = p[0] + p[1] + p[2], b = q[0] + q[1] + q[2];
    return std::max(a, b) >= kWhite && std::min(a, b) >= kBright;
}

// Taken from the largest sides in the session rather than from the pair, so all seams at one level
// share a cell size. Shifts are counted in these cells, so whoever uses them has to pass the same
// size.
int CellOf(const StitchSession& session) {
    return ShiftCell(std::max(session.largestWidth, session.largestHeight) >> session.finestLevel);
}

// Beyond its ends, and where it has none, a seam runs straight on: the pictures meet there too, if only in a
// corner.
SeamCourse Follow(const SeamTrace& trace, const SeamPlace& place) {
    const SeamLine seam(trace.words.data());
    SeamCourse course{place, std::vector<int>(place.Rows())};
    // Rows before the first one held get its column. If a seam starts at row 3 with 40, 41, none,
    // 43, the rows from 0 on become 40, 40, 40, 40, 41, 41, 43, and 43 to the end.
    int column = seam.Column(seam.FirstRow());
    for (int row = 0; row < place.Rows(); row++) {
        if (seam.Holds(row) && seam.Column(row) != SeamLine::kNoColumn)
            column = seam.Column(row);
        course.columns[row] = column;
    }
    // Every row now has a column, which is why the code below reads the course without asking.
    return course;
}

// To either side of a seam: how far light is shared, and how far the pictures may be mixed.
int LightWidth(const StitchSession& session, const SeamPlace& place) {
    // With 2000 columns at level 0 this is twice the larger of 128 and 250, so 500 to either side.
    return 2 * std::max(128 >> session.finestLevel, place.Columns() >> 3);
}
int BandWidth(const StitchSession& session, const SeamPlace& place) {
    // The second bound keeps the band no wider than the overlap: 9 columns allow 4 to either side,
    // which with the seam's own makes 9.
    return std::min(LightWidth(session, place) / 2, (place.Columns() - 1) >> 1);
}

// The columns to both sides of a seam, and of where the pictures meet instead, in some rows.
SeamRows ColumnsAlong(const SeamMeasures& measures, const SeamRows& rows, int reach) {
    // Callers may pass rows widened beyond the seam; they are cut to its length here.
    const std::vector<int>& course = measures.course.columns;
    SeamRows columns;
    for (int row = std::max(rows.first, 0); row < std::min(rows.last, measures.course.Rows()); row++)
        for (const int at : {course[row], measures.shared[row].MiddleAt(course[row])})
            columns.Add({at, at + 1});
    return columns.Around(reach);
}

// The rows in which two seams run apart.
SeamRows RowsApart(const SeamCourse& a, const SeamCourse& b) {
    // One range from the first row that differs to the last, with equal rows between included.
    // Both courses must have the same number of rows.
    SeamRows rows;
    for (int row = 0; row < a.Rows(); row++)
        if (a.columns[row] != b.columns[row])
            rows.Add({row, row + 1});
    return rows;
}

// How far away lies what a blend hangs on.
int ReachAt(const StitchSession& session, const SeamRows& rows, const SeamMeasures& measures) {
    // Mixing a row reads rows up to kBlendReach away, and the pixels of those may have been moved
    // in from farther still. So the rows are widened before the farthest move among them is asked
    // for.
    return kBlendReach + FarthestMove(measures.shifts, CellOf(session), rows.Around(kBlendReach));
}

// The rows that are blended in another way than before.
SeamRows FindChangedRows(const StitchSession& session, const SeamMeasures& was, const SeamMeasures& is) {
    // Three things can differ: the course row by row, the light by blocks and the shifts by
    // windows. The last two are turned into pixel rows by the size of a block or a window.
    SeamRows rows = RowsApart(was.course, is.course);
    rows.Add(FindDifference(was.light, is.light, LightBlockSize(is.course.Columns())));
    rows.Add(FindDifference(was.shifts, is.shifts, kRowsPerWindow * CellOf(session)));
    if (rows.IsEmpty())
        return rows;
    const int reach = ReachAt(session, rows, is); // outside them both hang on the same
    return {std::max(rows.first - reach, 0), std::min(rows.last + reach, is.course.Rows())};
}

// A region with all that hangs on it or that it hangs on when pixels so far apart do.
RECT SpreadAlong(const SeamCourse& course, const RECT& region, int reach, int width) {
    // Takes the region into rows and columns of the seam, widens it there, and unites the result
    // with the region itself, whose parts outside the overlap would otherwise be lost.
    const RECT shared = Intersect(region, course.overlap), part = course.Turn(shared);
    if (IsEmpty(shared))
        return region;
    const SeamRows rows{part.top, part.bottom};
    const SeamRows around = SeamRows{part.left, part.right}.Around(reach);
    SeamRows columns = around;
    // Cells are mixed with those of other rows that lie as far from the seam.
    for (int row = rows.first; row < rows.last; row++) {
        const int seam = course.columns[row];
        // Counted from the seam and cut to the band. With the seam at 100, columns 60 to 130 and a
        // width of 20, cells -20 to 20 remain.
        const SeamRows cells{std::max(around.first - seam, -width), std::min(around.last - seam, width + 1)};
        if (cells.IsEmpty())
            continue;
        const int last = std::min(row + kBlendReach + 1, course.Rows());
        // The band bends with the seam, so the same cells lie elsewhere in rows nearby. If the
        // seam runs between columns 90 and 115 within kBlendReach, cells -20 to 20 cover columns
        // 70 to 135.
        const auto [least, most] = std::minmax_element(&course.columns[std::max(row - kBlendReach, 0)],
                                                       course.columns.data() + last);
        columns.Add({*least + cells.first, *most + cells.last});
    }
    return Unite(region, course.PartOf(rows.Around(reach), columns));
}

} // namespace

RECT SpreadByBlend(const StitchSession& session, const RECT& region, const SeamTrace& seam) {
    // Without measures nothing was mixed along this seam, so nothing spreads.
    if (!seam.measures)
        return region;
    const SeamCourse& course = seam.measures->course;
    const RECT part = course.Turn(Intersect(region, course.overlap));
    return SpreadAlong(course, region, ReachAt(session, {part.top, part.bottom}, *seam.measures),
                       BandWidth(session, course));
}

// Cuts from a picture's part the columns that the other one hides beyond the band. Whenever that
// is in doubt, the whole part is returned.
RECT PartThatShows(const StitchSession& session, const RECT& part, const SeamTrace& seam, bool ofFirst) {
    if (!seam.measures || IsEmpty(part))
        return part;
    const SeamCourse& course = seam.measures->course;
    RECT shown = course.Turn(part);
    if (shown.top < 0 || shown.bottom > course.Rows())
        return part;
    // One row in which the pictures don't take turns is enough to keep the whole part.
    for (int row = shown.top; row < shown.bottom; row++)
        if (!seam.measures->shared[row].takeTurns)
            return part;
    const SeamRows rows{shown.top, shown.bottom};
    // The cut lies beyond the band by as much as mixing and moving lines may reach for.
    const int reach = ReachAt(session, rows, *seam.measures);
    const SeamRows band =
        ColumnsAlong(*seam.measures, rows.Around(reach), BandWidth(session, course) + reach);
    // The first picture shows on the side of the lower columns. A part that goes on past the
    // overlap's last column is not cut, since nothing hides it there.
    if (ofFirst && shown.right <= course.Columns())
        shown.right = std::min<int>(shown.right, band.last);
    // The same for the second picture, with the sides exchanged.
    if (!ofFirst && shown.left >= 0)
        shown.left = std::max<int>(shown.left, band.first);
    return course.TurnBack(shown);
}

void MeasureAgain(StitchSession& session, const SeamTrace& before, SeamTrace& now, const LoadSides& load) {
    constexpr int kBlocksAtOnce = 8;
    // Works on a copy, since the old measures are still compared with the new ones below and may
    // be shared by other traces. The trace before must have some.
    auto measures = std::make_shared<SeamMeasures>(*before.measures);
    SeamCourse& course = measures->course;
    // Of the old course only the place is used; the columns come from the new trace.
    course = Follow(now, course);
    // Without light the pair was not joined, and no row needs its light compared.
    const SeamRows moved = measures->light.empty() ? SeamRows{} : RowsApart(before.measures->course, course);
    const int size = LightBlockSize(course.Columns());
    // Starts at a whole block, as light is measured by blocks: with blocks of 32 rows, a change
    // from row 70 on starts at 64.
    for (int row = moved.first / size * size; row < moved.last; row += kBlocksAtOnce * size) {
        const SeamRows rows{row, std::min(row + kBlocksAtOnce * size, course.Rows())};
        const auto [a, b] = load(course.PartOf(rows, ColumnsAlong(*measures, rows, size)));
        // The blocks are carried over from piece to piece, and the light from the last call is the
        // one that stays.
        measures->light = CompareLight(course, measures->shared, a, b, rows, measures->blocks);
    }
    // Needs no pixels: the cells kept from the first blend are compared along the new course.
    measures->shifts = CompareLines(course, CellOf(session), measures->cells);
    constexpr int kRowsAtOnce = 512;
    // Only now, with light and shifts final, can the rows be found in which likeness has to be
    // measured again.
    const SeamRows changed = FindChangedRows(session, *before.measures, *measures);
    for (int row = changed.first; row < changed.last; row += kRowsAtOnce) {
        const SeamRows rows{row, std::min(row + kRowsAtOnce, changed.last)};
        const int reach = ReachAt(session, rows, *measures);
        const auto bandWith = [&](int around) {
            return course.PartOf(rows.Around(around),
                                 ColumnsAlong(*measures, rows, BandWidth(session, course) + 1 + around));
        };
        // Loads more than is adjusted, as lines are moved into the inner part from as far away as
        // the reach.
        auto [a, b] = load(bandWith(reach));
        SeamBlender(session, a, b).MeasureAlong(bandWith(0), rows, *measures);
    }
    now.measures = std::move(measures);
}

std::vector<RECT> PartsToBlend(const StitchSession& session, const SeamTrace& before, const SeamTrace& now) {
    constexpr int kSize = 512;
    // Both traces must have their measures.
    const SeamMeasures &was = *before.measures, &is = *now.measures;
    std::vector<RECT> parts;
    // Beyond that each picture is as it was.
    const int reach = std::max(LightWidth(session, is.course), kRestsAt * CellOf(session));
    const SeamRows changed = FindChangedRows(session, was, is);
    for (int row = changed.first; row < changed.last; row += kSize) {
        const SeamRows some{row, std::min(row + kSize, changed.last)};
        // Columns around the old seam count as well: its band has to give way to a single picture
        // again.
        SeamRows columns = ColumnsAlong(was, some, reach);
        columns.Add(ColumnsAlong(is, some, reach));
        // Cuts into tiles of at most 512 a side: changed rows 100 to 1200 give pieces from 100,
        // 612 and 1124. Tiles that lie wholly outside the overlap are dropped.
        for (int column = columns.first; column < columns.last; column += kSize)
            if (const RECT part = is.course.PartOf(some, {column, std::min(column + kSize, columns.last)});
                !IsEmpty(part))
                parts.push_back(part);
    }
    return parts;
}

// The cells around a seam, a row of them for each row that is held; the seam runs through cell `half`.
struct SeamBlender::Band {
    // Pointers, not references, so that one band can be assigned to another. The measures they
    // point into must outlive it.
    const SeamCourse* course;
    const std::vector<AlikeCells>* alike;
    SeamRows rows;
    // The width is given apart from half because the graphics card gets one cell less on the
    // right.
    int half, width;
    std::array<Plane<uint8_t>, kChannels> mixed;

    Band(const SeamMeasures& measures, const SeamRows& rows, int half, int width)
        : course(&measures.course), alike(&measures.alike), rows(rows), half(half), width(width) {
        ParallelFor(kChannels, [&](int c) { mixed[c] = Plane<uint8_t>(width, rows.last - rows.first); });
    }
    // Some cells of it, as long as there is nothing mixed.
    Band(const Band& band, const SeamRows& cells)
        : course(band.course), alike(band.alike), rows(band.rows), half(band.half - cells.first),
          width(cells.last - cells.first) {}

    // The column under a cell, which may lie outside the overlap.
    int ColumnOf(int row, int cell) const { return course->columns[row] - half + cell; }
    // The cells of a row that lie over some columns.
    SeamRows CellsOver(int row, int firstColumn, int lastColumn) const {
        // With the seam at column 30 and half at 20, cell 0 lies over column 10, so columns 0 to
        // 25 give the cells 0 to 15, the last one excluded. If no cell lies over them, the range
        // is empty.
        const int first = ColumnOf(row, 0);
        return {std::max(firstColumn - first, 0), std::min(lastColumn - first, width)};
    }

    // A's share in each cell of a row: it falls evenly across the cells where the pictures are alike, and at
    // once where they are not.
    void Weigh(const AlikeCells& alike, float* weights) const {
        // With 3 alike cells to the left and 1 to the right, the shares are 1 at -4, 0.93 at -3,
        // 0.5 on the seam, 0.17 at 1 and 0 at 2. With none on either side only the seam's own cell
        // is halved, which makes a hard cut.
        for (int cell = 0; cell < width; cell++) {
            const int off = cell - half, reach = off < 0 ? alike.left : alike.right;
            weights[cell] = off < -alike.left ? 1.0f
                            : off > alike.right
                                ? 0.0f
                                : 0.5f - static_cast<float>(off) / static_cast<float>(2 * reach + 1);
        }
    }
};

// Both pictures over some rows of the band, and A's shares in them.
struct SeamBlender::BandPart {
    // Signed and wider than a byte, since the mixing subtracts one picture from the other.
    std::array<Plane<int16_t>, kChannels> a, b;
    Plane<float> shares;
};

// Runs the whole way for a new pair. The result is left in the second layer and the seam with its
// measures in the entry; if the overlap is too narrow or the seam too short, it returns before
// changing either.
void SeamBlender::Blend(const RECT& overlap, ImageEntry& entry, bool sideBySide, ProgressBand band) {
    ReportProgress(band.start);
    const RECT shared = Intersect(Intersect(overlap, a_.Place()), b_.Place());
    Enter({shared, sideBySide}, shared);
    if (place_.Columns() < kSmallestOverlap)
        return;
    // The search gets a tenth of the progress, the mixing the rest.
    const ProgressBand search{band.start, band.start + (band.end - band.start) / 10};
    SeamMap map = MeasureDifference();
    ReportProgress(search.At(1, 2));
    SeamRows rows{0, map.height};
    if (JoinsStrips()) // Where the row before this one ends, older ones may go on.
        rows = {entry.composed.row.left - shared.left, entry.composed.row.right - shared.left};
    const SeamLine seam = ChooseSeam(place_, CellOf(session_), a_, b_, map, rows);
    if (seam.Rows() < kShortestSeam)
        return;
    // For the day when somebody moves the seam by hand. One led elsewhere may grow up to this length.
    KeptSeam& kept = JoinsStrips() ? entry.composed.stripSeam : entry.composed.seam;
    kept.found = {std::vector<uint16_t>(map.height + 2), {}};
    std::copy(seam.Words().begin(), seam.Words().end(), kept.found.words.begin());
    ReportProgress(search.end);
    auto measures = std::make_shared<SeamMeasures>();
    measures->course = Follow(kept.found, place_);
    measures->shared = FindShared(measures->course, a_, b_);
    const SeamCourse& course = measures->course;
    // What shows something else gives its neighbour neither light nor lines.
    if (JoinsStrips() || entry.Link(sideBySide).Joins()) {
        // Light goes first, because lines can only be compared between pictures that are equally
        // bright. The cells are read after it has been shared, and kept for MeasureAgain.
        measures->light =
            CompareLight(course, measures->shared, a_, b_, {0, course.Rows()}, measures->blocks);
        ShareLight(course, LightWidth(session_, place_), measures->shared, measures->light, a_, b_);
        measures->cells = ReadCells(course, CellOf(session_), a_, b_);
        measures->shifts = CompareLines(course, CellOf(session_), measures->cells);
        GoOnWithLines(*measures);
    }
    // Rows that the pictures don't both hold keep the empty default, a hard cut. Likeness is
    // measured on the adjusted pictures, since these are what is mixed.
    measures->alike.resize(course.Rows());
    MeasureAlike({0, course.Rows()}, *measures);
    BlendBand(*measures, {search.end, band.end});
    kept.found.measures = std::move(measures);
    // The seam in use starts out as the one found and shares its measures, which MeasureAgain
    // therefore copies before it changes them.
    kept.now = kept.found;
    kept.map = session_.files.ParkWords(std::move(map.cells), map.width, map.height);
}

// Repeats the last steps of Blend for one part, with measures taken as they are. The layers must
// come in unadjusted, or light and lines would be applied twice.
void SeamBlender::BlendAlong(const RECT& part, const SeamTrace& seam, ProgressBand band) {
    if (!seam.measures)
        return;
    // What is mixed into it.
    Adjust(SpreadAlong(seam.measures->course, part, kBlendReach, BandWidth(session_, seam.measures->course)),
           *seam.measures);
    BlendBand(*seam.measures, band);
}

// Fills in the likeness of some rows and leaves the others as they are. The part has to hold the
// band in these rows.
void SeamBlender::MeasureAlong(const RECT& part, const SeamRows& rows, SeamMeasures& measures) {
    Adjust(part, measures);
    MeasureAlike(rows, measures);
}

void SeamBlender::Adjust(const RECT& part, const SeamMeasures& measures) {
    Enter(measures.course, part);
    // Light and shifts are measured together, so missing light means a pair that was not joined
    // and is to stay as it is.
    if (measures.light.empty())
        return;
    ShareLight(measures.course, LightWidth(session_, place_), measures.shared, measures.light, a_, b_);
    GoOnWithLines(measures);
}

// Pictures are needed beyond the seam only as far as the band reaches, hence its width as the
// limit of what may be seen.
void SeamBlender::GoOnWithLines(const SeamMeasures& measures) {
    LineUp(measures.course, CellOf(session_), measures.shifts, BandWidth(session_, place_), part_, a_, b_);
}

void SeamBlender::MeasureAlike(const SeamRows& rows, SeamMeasures& measures) const {
    const SeamCourse& course = measures.course;
    const SeamPair pair(course, a_, b_);
    const int half = BandWidth(session_, place_);
    // Each row writes only its own entry, so rows don't get in each other's way.
    ForRows(std::max<int>(rows.first, rows_.top), std::min<int>(rows.last, rows_.bottom), [&](int row) {
        const auto isAlike = [&](int column) {
            // Where only one picture has a pixel there is nothing to mix, so the band ends.
            if (!pair.Meet(row, column))
                return false;
            const uint8_t *a = pair.a.Pixel(row, column), *b = pair.b.Pixel(row, column);
            return Difference(a, b) <= kAlike || FadesIntoWhite(a, b);
        };
        const int seam = course.columns[row];
        // Counts outwards from the seam and stops at the first unlike cell or at half. If cells 1
        // to 7 are alike and 8 is not, the answer is 7, whatever follows.
        const auto cellsTo = [&](int side) {
            int cells = 0;
            while (cells < half && isAlike(seam + side * (cells + 1)))
                cells++;
            return cells;
        };
        // If the pictures differ on the seam itself, neither side is looked at and the row is cut
        // hard.
        measures.alike[row] = isAlike(seam) ? AlikeCells{cellsTo(-1), cellsTo(1)} : AlikeCells{};
    });
}

void SeamBlender::Enter(const SeamPlace& place, const RECT& part) {
    place_ = place;
    // Where at least one picture lies, for moving lines; held_ is where both lie, for copying and
    // mixing. rows_ is held_ again, in rows and columns of the seam.
    part_ = Intersect(Intersect(part, place.overlap), Unite(a_.Place(), b_.Place()));
    held_ = Intersect(Intersect(part_, a_.Place()), b_.Place());
    rows_ = place.Turn(held_);
}

SeamMap SeamBlender::MeasureDifference() const {
    SeamMap map{place_.Columns(), place_.Rows(), {}};
    // Has to come before the cells are assigned, which would otherwise allocate the memory
    // themselves.
    ReserveInLargePages(map.cells, size_t(map.width) * map.height);
    // Cells that are not reached below stay marked as uncovered.
    map.cells.assign(size_t(map.width) * map.height, SeamMap::kUncovered);
    const RECT &a = a_.Place(), &b = b_.Place();
    ForRows(held_.top, held_.bottom, [&](int y) {
        ForEachRun(a_.mask.Row(y - a.top), held_.left - a.left, held_.right - a.left,
                   [&](int first, int last) {
                       // Turns positions in the first mask into those in the second. With the
                       // layers starting at 100 and 140 the shift is -40: a run from 50 to 90
                       // becomes 10 to 50, both x from 150 to 190.
                       const int shift = a.left - b.left;
                       ForEachRun(b_.mask.Row(y - b.top), first + shift, last + shift, [&](int from, int to) {
                           const uint8_t* p = a_.Pixel(from + b.left, y);
                           const uint8_t* q = b_.Pixel(from + b.left, y);
                           const SeamWalk at = place_.From(from + b.left, y);
                           // A step to the right in the picture is one cell in the map if columns
                           // run that way, and a whole row of the map if rows do.
                           const int step = at.nextRow * map.width + at.nextColumn;
                           uint16_t* cell = map.Row(at.row) + at.column;
                           for (int x = from; x < to; x++, p += 3, q += 3, cell += step)
                               *cell = Difference(p, q);
                       });
                   });
    });
    return map;
}

void SeamBlender::BlendBand(const SeamMeasures& measures, ProgressBand progress) {
    const int half = BandWidth(session_, place_);
    if (IsEmpty(held_))
        return;
    const auto makeBand = [&](int width) { return Band(measures, {rows_.top, rows_.bottom}, half, width); };
    bool onDevice = blendDevice.Select();
    // A graphics card takes an even number of cells.
    Band band = makeBand(onDevice ? 2 * half : 2 * half + 1);
    // If the card fails, the band is made anew with its odd width and mixed on the processor; the
    // layers have not been changed yet.
    if (onDevice && !MixOnDevice(band)) {
        onDevice = false;
        band = makeBand(2 * half + 1);
    }
    if (!onDevice)
        Mix(band, progress);
    // Copying comes after mixing, which still reads the second layer, and before writing, as it
    // also covers the cells under the band and would wipe out the mixture.
    CopyFirst(band);
    WriteBand(band);
    ReportProgress(progress.end);
}

void SeamBlender::Mix(Band& band, ProgressBand progress) const {
    constexpr int kRows = 256;
    // Pieces start at multiples of kRows whatever rows are held, so a row comes out the same in a
    // small part as in the whole.
    const int start = rows_.top / kRows * kRows;
    ForPieces(start, rows_.bottom, kRows, &progress, [&](int first, int last) {
        // Taken before first is raised to the rows held. With rows from 300 on, the first piece is
        // 256 to 512: it reads from 232, a multiple of 4, and writes from 300.
        const int from = std::max(first - kBlendReach, 0), to = std::min(last + kBlendReach, place_.Rows());
        first = std::max(first, band.rows.first);
        // The cells of all levels line up at multiples of 4 here, too.
        SeamRows cells;
        for (int row = first; row < last; row++)
            cells.Add(band.CellsOver(row, rows_.left, rows_.right));
        if (cells.IsEmpty())
            return;
        // Only cells that are held, with their reach, are worth mixing. If they start at 50, this
        // gives 26, rounded down to 24.
        cells = {std::max(cells.first - kBlendReach, 0) / 4 * 4,
                 std::min(cells.last + kBlendReach, band.width)};
        const Band some(band, cells);
        BandPart part = ReadBand(some, from, to);
        Plane<int32_t> weights(some.width, to - from);
        // A share of 0.5 becomes 2048 of 4096.
        std::transform(part.shares.cells.begin(), part.shares.cells.end(), weights.cells.begin(),
                       [](float share) { return static_cast<int32_t>(share * kFullWeight); });
        const WeightPyramid pyramid = MakeWeightPyramid(std::move(weights));
        for (int c = 0; c < kChannels; c++) {
            const Plane<uint8_t> mixed = BlendPyramids(std::move(part.a[c]), part.b[c], pyramid);
            // The rows read for their reach are dropped; only those of the piece itself are kept.
            for (int row = first; row < last; row++)
                std::copy_n(mixed.Row(row - from), some.width,
                            band.mixed[c].Row(row - band.rows.first) + cells.first);
        }
    });
}

// False when the device fails.
bool SeamBlender::MixOnDevice(Band& band) const {
    // The rows given to the card start at a multiple of 4 as well: with 302 as the first row held
    // it is 300, and the two extra rows are skipped when the result is read.
    const int first = band.rows.first / 4 * 4;
    const BandPart part = ReadBand(band, first, band.rows.last);
    const size_t cells = part.shares.cells.size();
    // The card takes the channels of a pixel side by side, while the planes hold them apart.
    std::vector<float> a(kChannels * cells), b(kChannels * cells);
    for (size_t i = 0; i < cells; i++)
        for (int c = 0; c < kChannels; c++) {
            a[kChannels * i + c] = part.a[c].cells[i];
            b[kChannels * i + c] = part.b[c].cells[i];
        }
    if (!blendDevice.Blend(a.data(), b.data(), part.shares.cells.data(), band.width, part.shares.height))
        return false;
    const float* value = &a[kChannels * size_t(band.rows.first - first) * band.width];
    // Adding a half rounds to the nearest level, 99.6 to 100; values that overshoot are cut to 0
    // and 255.
    for (size_t i = 0; i < band.mixed[0].cells.size(); i++)
        for (Plane<uint8_t>& channel : band.mixed)
            channel.cells[i] = static_cast<uint8_t>(std::clamp(*value++ + 0.5f, 0.0f, 255.0f));
    return true;
}

// Where one picture has nothing, the other stands in for it.
SeamBlender::BandPart SeamBlender::ReadBand(const Band& band, int from, int to) const {
    BandPart part;
    // Rows and cells that are not held stay 0 in both pictures. Their difference is then 0 too, so
    // they add nothing to the mixture of their neighbours.
    part.a.fill(Plane<int16_t>(band.width, to - from));
    part.b = part.a;
    part.shares = Plane<float>(band.width, to - from);
    const SeamView viewA(place_, a_), viewB(place_, b_);
    for (int row = std::max<int>(from, rows_.top); row < std::min<int>(to, rows_.bottom); row++) {
        std::array<int16_t*, kChannels> rowA, rowB;
        for (int c = 0; c < kChannels; c++) {
            rowA[c] = part.a[c].Row(row - from);
            rowB[c] = part.b[c].Row(row - from);
        }
        const SeamRows cells = band.CellsOver(row, rows_.left, rows_.right);
        for (int cell = cells.first; cell < cells.last; cell++) {
            const int column = band.ColumnOf(row, cell);
            const bool inA = viewA.Covers(row, column), inB = viewB.Covers(row, column);
            // With the same pixel on both sides the difference is 0, and the share doesn't matter.
            // Even where neither covers a pixel the read stays within both layers, since rows_
            // lies inside their places.
            const uint8_t* a = (inA ? viewA : viewB).Pixel(row, column);
            const uint8_t* b = inB ? viewB.Pixel(row, column) : a;
            for (int c = 0; c < kChannels; c++) {
                rowA[c][cell] = a[c];
                rowB[c][cell] = b[c];
            }
        }
        band.Weigh((*band.alike)[row], part.shares.Row(row - from));
    }
    return part;
}

// A goes over to B on its side of the seam and under the band.
void SeamBlender::CopyFirst(const Band& band) {
    // Gathers runs of pixels left of the band's end and pastes each run at once. In a row from 0
    // to 6 with only pixel 4 beyond the band, 0 to 4 and 5 to 6 are pasted.
    ForRows(held_.top, held_.bottom, [&](int y) {
        SeamWalk at = place_.From(held_.left, y);
        // Goes one step past the last pixel to paste the run still open. That end is tested first,
        // as the walk may have left the seam's rows by then.
        for (int x = held_.left, from = x; x <= held_.right; x++, at.Next())
            if (x == held_.right || at.column >= band.ColumnOf(at.row, band.width)) {
                if (from < x)
                    Paste(a_, {from, y, x, y + 1}, b_);
                from = x + 1;
            }
    });
}

void SeamBlender::WriteBand(const Band& band) {
    const SeamView view(place_, b_);
    ForRows(rows_.top, rows_.bottom, [&](int row) {
        // The same cells that ReadBand filled, so nothing is written that was not mixed from
        // pixels.
        const SeamRows cells = band.CellsOver(row, rows_.left, rows_.right);
        uint8_t* pixel = view.Pixel(row, band.ColumnOf(row, cells.first));
        for (int cell = cells.first; cell < cells.last; cell++, pixel += view.NextColumn())
            for (int c = 0; c < kChannels; c++)
                pixel[c] = band.mixed[c].Row(row - band.rows.first)[cell];
    });
}
