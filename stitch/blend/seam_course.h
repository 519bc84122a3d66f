// Private: where a seam runs, and what is known along it in blocks.
#pragma once

#include "platform/rects.h"
#include "stitch/blend/pyramid_blend.h"

#include <algorithm>
#include <array>
#include <cstddef>
#include <vector>

// Some rows along a seam; the last one lies outside.
struct SeamRows {
    int first = 0, last = 0;

    bool IsEmpty() const { return first >= last; }
    void Add(const SeamRows& rows) {
        if (!rows.IsEmpty())
            *this = IsEmpty() ? rows : SeamRows{std::min(first, rows.first), std::max(last, rows.last)};
    }
    SeamRows Around(int reach) const { return {first - reach, last + reach}; }
    bool Meets(const SeamRows& rows) const { return first < rows.last && rows.first < last; }
};

// Where a pixel of the canvas lies along a seam. The one to its right lies in the next row or column.
struct SeamWalk {
    int row, column;
    const int nextRow, nextColumn;

    void Next() {
        row += nextRow;
        column += nextColumn;
    }
};

// The overlap of two pictures as their seam goes through it: from row to row, or from column to column for
// pictures above each other. Everything that has rows and columns here is turned with it.
struct SeamPlace {
    RECT overlap;
    bool sideBySide;

    int Rows() const { return sideBySide ? HeightOf(overlap) : WidthOf(overlap); }
    int Columns() const { return sideBySide ? WidthOf(overlap) : HeightOf(overlap); }
    POINT At(int row, int column) const {
        return sideBySide ? POINT{overlap.left + column, overlap.top + row}
                          : POINT{overlap.left + row, overlap.top + column};
    }
    SeamWalk From(int x, int y) const {
        const int right = x - overlap.left, down = y - overlap.top;
        return sideBySide ? SeamWalk{down, right, 0, 1} : SeamWalk{right, down, 1, 0};
    }
    // A part of the canvas by columns and rows.
    RECT Turn(const RECT& part) const {
        const RECT turned = Moved(part, -overlap.left, -overlap.top);
        return sideBySide ? turned : RECT{turned.top, turned.left, turned.bottom, turned.right};
    }
    // And back.
    RECT TurnBack(const RECT& part) const {
        const RECT turned = sideBySide ? part : RECT{part.top, part.left, part.bottom, part.right};
        return Moved(turned, overlap.left, overlap.top);
    }
    // Some rows on the canvas, or a part of them.
    RECT PartOf(const SeamRows& rows, const SeamRows& columns) const {
        return Intersect(overlap, TurnBack({columns.first, rows.first, columns.last, rows.last}));
    }
    RECT PartOf(const SeamRows& rows) const { return PartOf(rows, {0, Columns()}); }
};

// Where a seam runs.
struct SeamCourse : SeamPlace {
    std::vector<int> columns{}; // one for each row
};

// How far lines lie beside each other, in cells: what the first picture shows at a place less half of this,
// the second one shows at the place plus the other half.
struct SeamShift {
    float column = 0, row = 0;
    bool operator==(const SeamShift&) const = default;
};

// Both pictures where they overlap, in grey, and 1 for the cells that both cover. Rows run along the seam.
struct GreyPair {
    Plane<uint8_t> a, b, shared;
};

// The second picture's light to the first one's, for each channel, as logarithms.
using LightRatio = std::array<float, 3>;

// What both pictures show in a block, to the left of the seam and to the right of it.
struct LightSums {
    int pixels = 0;
    std::array<int, 3> a{}, b{};
};
using LightBlock = std::array<LightSums, 2>;

// The columns of a row that both pictures cover without a gap, nearest to where their seam was found.
struct SharedColumns {
    int first = 0, last = 0;
    // Before them lies nothing of the second picture, behind them nothing of the first.
    bool takeTurns = false;

    bool IsEmpty() const { return first >= last; }
    // Beside the seam, or where the pictures meet instead: at a rim one of them may end before it.
    int MiddleAt(int seam) const { return IsEmpty() ? seam : std::clamp(seam, first, last); }
};

// How many cells to both sides of the seam the pictures are alike in a row; nothing where they differ at it.
struct AlikeCells {
    int left = 0, right = -1;
};

// What is measured along a seam, block by block and window by window.
struct SeamMeasures {
    SeamCourse course;
    std::vector<SharedColumns> shared; // for each row
    std::vector<LightBlock> blocks;
    std::vector<LightRatio> light;
    GreyPair cells; // in the light that was shared where the seam was found
    std::vector<SeamShift> shifts;
    std::vector<AlikeCells> alike; // for each row, in this light and with these shifts
};

// Where a row lies between the middles of two blocks.
struct BetweenBlocks {
    size_t first, next;
    float share; // of the second

    BetweenBlocks(int row, int blockSize, size_t blocks) {
        const float at = std::clamp((static_cast<float>(row) + 0.5f) / static_cast<float>(blockSize) - 0.5f,
                                    0.0f, static_cast<float>(blocks - 1));
        first = static_cast<size_t>(at);
        next = std::min(first + 1, blocks - 1);
        share = at - static_cast<float>(first);
    }
};

// The rows between blocks that differ.
template <class Value>
SeamRows FindDifference(const std::vector<Value>& a, const std::vector<Value>& b, int blockSize) {
    SeamRows rows;
    const int count = static_cast<int>(std::max(a.size(), b.size()));
    for (int i = 0; i < count; i++)
        if (a.size() != b.size() || a[i] != b[i])
            rows.Add({i * blockSize - blockSize / 2 - 1, (i + 1) * blockSize + blockSize / 2 + 1});
    return rows;
}
