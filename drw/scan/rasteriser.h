// Private: finds where lines cross the samples of a canvas, one row of units after the other.
#pragma once

#include "drw/geometry/shape_lines.h"
#include "drw/pixels/canvas.h"
#include "drw/scan/cell_row.h"

class Rasteriser {
public:
    // For canvases up to that many pixels.
    Rasteriser(int32_t width, int32_t height);

    // Calls emit(row) for every row of units in which the lines leave something to be filled. emit leaves the
    // cells clear. isOutline says that the lines are the outline of a stroke.
    template <class Emit>
    void Run(const ShapeLines& lines, const DrawClipRecord& clip, int32_t unitSize, bool isOutline,
             Emit emit) {
        if (clip.empty)
            return;
        Start(clip);
        for (const ShapeLine& line : lines)
            Add(line);
        while (NextRow(isOutline)) {
            const int32_t row = row_ - 1;
            const bool fromLeft = counts_[0] | counts_[1] | counts_[2] | counts_[3];
            if (!fromLeft && cells_.LastTouched() < 0)
                continue;
            // Nothing lies left of the first crossing unless it comes in over the left border.
            const int32_t first = fromLeft ? 0 : cells_.FirstTouched() * unitSize;
            if (first < clip.endColumn)
                emit(ShapeRow{cells_,
                              {counts_[0], counts_[1], counts_[2], counts_[3]},
                              std::max(row * unitSize, clip.firstRow),
                              std::min((row + 1) * unitSize, clip.endRow),
                              std::max(first, clip.firstColumn),
                              clip.endColumn});
            else
                cells_.Clear();
        }
        isClean_ = true;
    }

private:
    // A line between quarter units. On each sub-row its crossing lies at the greatest quarter unit that is
    // not right of the exact place.
    struct Edge {
        int32_t x; // of the next sub-row
        int32_t step;
        int32_t remainder; // of the step, in parts of `height`
        int32_t error;
        int32_t height;
        int32_t y; // the next sub-row
        int32_t end;
        int32_t delta;
    };
    struct WaitingEdge {
        Edge edge;
        int32_t next; // in the same row
    };

    void Start(const DrawClipRecord& clip);
    void Add(const ShapeLine& line);
    bool Clip(DrawPoint& top, DrawPoint& bottom, int32_t delta);
    void CrossLeftBorder(double y, int32_t delta);
    bool NextRow(bool isOutline);
    void Step(Edge& edge, bool isOutline);

    CellRow cells_;
    ClipBox box_;
    double floor_ = 0; // a unit below the box: lines end there

    std::vector<WaitingEdge> waiting_;
    std::vector<int32_t> firstInRow_; // index into waiting_, or -1
    std::vector<Edge> active_;

    // Changes of the fill count at the left border, by sub-row.
    std::vector<int32_t> borderDeltas_;
    int32_t counts_[4] = {};

    int32_t row_ = 0; // the next one
    int32_t endRow_ = 0;
    int32_t lastWaitingRow_ = 0;
    bool isClean_ = true; // false after a run that memory did not suffice for
};
