// Private: where the cells of a table lie. Lines follow each other like the lines of a text: with horizontal
// flow a line is a row, else a column. "Along" runs in a line, "across" from line to line. Coordinates count
// from the start of the content and are 64 bits wide, for long tables.
#pragma once

#include "skin/controls/controls.h"
#include "skin/engine/element_calls.h"

struct TableGrid {
    struct Axis {
        int64_t cell = 1;              // length of a cell
        int64_t gap = 0;               // between cells, and between lines
        int64_t room = 0;              // of the client area
        int64_t before = 0, after = 0; // margins
    };

    Axis along, across;
    int64_t count = 0;
    int64_t least = 1, most = 1; // cells in a line
    bool isHorizontal = false;
    bool isMirrored = false; // lines run from the right; only horizontal ones do
    bool hasMargins = false; // else half a gap stands at both ends
    bool spreads = false;    // spare room goes between the cells of a line

    // ---- Counts

    int64_t Fitting() const;
    int64_t PerLine() const;
    int64_t Lines() const;
    // Also those that are cut off at the end of the view.
    int64_t VisibleLines(int64_t offsetAcross) const;

    // ---- Places

    int64_t StartOfColumn(int64_t column) const;
    int64_t StartOfLine(int64_t line) const;
    struct Point {
        int64_t x, y;
    };
    Point OriginOf(int64_t index) const;

    struct Hit {
        int64_t line = -1, column = -1;
        // How far the point lies from the start of that line and cell.
        int64_t intoLine = 0, intoCell = 0;
        bool isInLine = false, isInCell = false; // else in the gap behind
    };
    Hit HitTest(Point point) const;
    // The item that a point hits, or -1.
    int64_t ItemAt(const Hit& hit) const;

    // ---- Sizes, for the scroll bars

    SIZE ContentSize() const;
    SIZE Viewport() const;
    SIZE ScrollExtent() const;

private:
    Point ToPoint(int64_t alongLine, int64_t acrossLines) const;
    SIZE ToSize(int64_t alongLine, int64_t acrossLines) const;
    int64_t ViewAlong() const;
    int64_t ContentAcross() const;
    int64_t StartAcross() const { return hasMargins ? across.before : across.gap / 2; }
    int64_t Pitch(const Axis& axis) const { return axis.cell + axis.gap > 0 ? axis.cell + axis.gap : 1; }
};
