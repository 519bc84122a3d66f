// Private: where each picture lands on the canvas: its traced border, its rectangle, and the canvas that
// holds them all.
#pragma once

#include "stitch/session/session.h"

#include <climits>
#include <vector>

// A fresh span holds nothing.
struct Span {
    int first = INT_MAX, last = -INT_MAX;

    void Include(int value) {
        first = value < first ? value : first;
        last = value > last ? value : last;
    }
};

// Canvas pixels of one picture, in placement coordinates at the level of the composition.
struct PictureOutline {
    RECT placed{};
    std::vector<Span> rows;    // columns covered in each row of the rectangle
    std::vector<Span> columns; // rows covered in each column
    // In a ring: by how much the picture was turned back at the ends of each column.
    struct Angles {
        double first = 0, last = 0;
    };
    std::vector<Angles> angles;

    const Span& Row(int y) const { return rows[y - placed.top]; }
    const Span& Column(int x) const { return columns[x - placed.left]; }
};

// What is left of a full turn after going once around a ring.
struct LoopClosure {
    Vector3d axis;
    double angle = 0;
};

struct CanvasLayout {
    int level = 0;
    int circumference = 0; // of the cylinder or sphere, in pixels of the level
    double radius = 0;
    LoopClosure loop;
    RECT canvas{};
    std::vector<PictureOutline> outlines; // a grid cell each, row by row
};

// Also tells every picture its rectangle. The loop closure is for rings only.
CanvasLayout LayOutCanvas(StitchSession& session, int level, const LoopClosure& loop);
