/*
 * Works out where the cells of a table stand, which one a point hits, and how long the content is.
 * All of it is derived on each call from the public fields, which nothing here changes, so a new
 * field value takes effect at once. PerLine is the base of the rest: places, hits and sizes must
 * share its result, or a hit would name another item than the one placed there.
 */
#include "skin/controls/table/table_grid.h"

#include <algorithm>
#include <limits>

// ---- Counts

int64_t TableGrid::Fitting() const {
    const int64_t pitch = Pitch(along);
    // With margins, n cells need only n - 1 gaps, so one gap is added before the division.
    const int64_t room = hasMargins ? along.room - along.before - along.after + along.gap : along.room;
    const int64_t whole = std::min(room / pitch, most);
    // Cells of 100 and gaps of 10 in a room of 250, without margins: 250 / 110 gives 2. If least
    // is 3, (250 + 99) / 110 gives 3.
    if (whole >= least)
        return whole;
    // The last one may be cut off.
    return (room + along.cell - 1) / pitch;
}

int64_t TableGrid::PerLine() const {
    // At least 1, because other methods divide by it.
    return std::max<int64_t>(1, std::max(Fitting(), least));
}

int64_t TableGrid::Lines() const {
    const int64_t perLine = PerLine();
    return (count + perLine - 1) / perLine;
}

// Lines that start ahead of the view's end, less those that start ahead of its beginning. Pitch
// 50, room 120, offset -30 and start 0 give 199 / 50 - 79 / 50 = 2. Lines() sets no limit here.
int64_t TableGrid::VisibleLines(int64_t offsetAcross) const {
    const int64_t pitch = Pitch(across);
    const int64_t before = pitch - offsetAcross - StartAcross() - 1;
    return (across.room + before) / pitch - before / pitch;
}

// ---- Places

int64_t TableGrid::StartOfColumn(int64_t column) const {
    const int64_t half = along.gap / 2;
    const int64_t distance = column * (along.cell + along.gap);
    int64_t shift = 0;
    if (spreads) {
        const int64_t perLine = PerLine();
        int64_t spare = along.room - perLine * (along.cell + along.gap);
        if (hasMargins)
            spare += along.gap - along.before - along.after;
        // Each cell gets the middle of an equal share: 30 spare pixels for 3 cells shift them by
        // 5, 15 and 25.
        if (spare > 0)
            shift = spare * (2 * column + 1) / (2 * perLine);
    }
    // Counted from the right end, yet the result is still the cell's left edge.
    if (isMirrored)
        return along.room - distance - along.cell - (hasMargins ? along.after : half) - shift;
    return (hasMargins ? along.before : half) + distance + shift;
}

int64_t TableGrid::StartOfLine(int64_t line) const {
    return StartAcross() + line * (across.cell + across.gap);
}

TableGrid::Point TableGrid::ToPoint(int64_t alongLine, int64_t acrossLines) const {
    return isHorizontal ? Point{alongLine, acrossLines} : Point{acrossLines, alongLine};
}

TableGrid::Point TableGrid::OriginOf(int64_t index) const {
    const int64_t perLine = PerLine();
    return ToPoint(StartOfColumn(index % perLine), StartOfLine(index / perLine));
}

TableGrid::Hit TableGrid::HitTest(Point point) const {
    const int64_t alongLine = isHorizontal ? point.x : point.y;
    const int64_t acrossLines = (isHorizontal ? point.y : point.x) - StartAcross();
    Hit hit;
    if (acrossLines >= 0) {
        hit.line = acrossLines / Pitch(across);
        hit.intoLine = acrossLines % Pitch(across);
        hit.isInLine = hit.intoLine <= across.cell;
    }
    // The last cell that starts at or before the point.
    int64_t first = 0;
    // A binary search, which needs the columns in order. With starts at 0, 100 and 200, point 150
    // ends with first = 2, so column 1.
    for (int64_t left = PerLine(); left > 0;) {
        const int64_t half = left / 2;
        const int64_t start = StartOfColumn(first + half);
        const bool isBehind = isMirrored ? start + along.cell < alongLine : start > alongLine;
        if (isBehind) {
            left = half;
        } else {
            first += half + 1;
            left -= half + 1;
        }
    }
    hit.column = first - 1;
    if (hit.column >= 0) {
        hit.intoCell = alongLine - StartOfColumn(hit.column);
        // In a mirrored line the gap behind a cell lies to its left, where intoCell is negative.
        hit.isInCell = hit.intoCell < along.cell && (!isMirrored || hit.intoCell >= 0);
    }
    return hit;
}

int64_t TableGrid::ItemAt(const Hit& hit) const {
    const int64_t index = hit.line * PerLine() + hit.column;
    // The last line may be short, hence the test against count.
    return hit.line >= 0 && hit.column >= 0 && hit.isInLine && hit.isInCell && index < count ? index : -1;
}

// ---- Sizes

SIZE TableGrid::ToSize(int64_t alongLine, int64_t acrossLines) const {
    const auto cut = [](int64_t length) {
        return static_cast<LONG>(std::clamp<int64_t>(length, 0, std::numeric_limits<LONG>::max()));
    };
    const Point point = ToPoint(alongLine, acrossLines);
    return {cut(point.x), cut(point.y)};
}

namespace {

int64_t LengthOf(const TableGrid::Axis& axis, int64_t cells, bool hasMargins) {
    if (!hasMargins)
        return cells * (axis.cell + axis.gap);
    return cells < 1 ? 0 : cells * (axis.cell + axis.gap) - axis.gap + axis.before + axis.after;
}

} // namespace

int64_t TableGrid::ContentAcross() const {
    return LengthOf(across, Lines(), hasMargins);
}

SIZE TableGrid::ContentSize() const {
    const int64_t length = LengthOf(along, std::min(PerLine(), count), hasMargins);
    return ToSize(spreads ? std::max(length, along.room) : length, ContentAcross());
}

int64_t TableGrid::ViewAlong() const {
    // Viewport and ScrollExtent share this length, so they never differ along a line.
    return least >= Fitting() ? LengthOf(along, least, hasMargins) : along.room;
}

SIZE TableGrid::Viewport() const {
    return ToSize(ViewAlong(), across.room);
}

SIZE TableGrid::ScrollExtent() const {
    return ToSize(ViewAlong(), ContentAcross());
}
