// Drawings in the words of the icons, and boxes, as pixels. The same source always gives the same bytes.
#pragma once

#include "skin/compiler/definitions.h"

#include <QImage>

struct Pen {
    Color color;
    double width = 1.5;
    double halo = 0; // above 0: everything is this much larger all round, and in this pen's colour
};

// A picture of this size, transparent at first. Drawings are scaled by `scale`.
QImage NewPicture(int width, int height);
void Draw(QImage& picture, const Definitions& definitions, const std::vector<Word>& words, double scale,
          Pen pen, const Place& place);

// A rectangle with round corners that fills the picture between these distances from its edges.
struct Box {
    double left = 0, top = 0, right = 0, bottom = 0;
    double corners = 0;
};
void FillBox(QImage& picture, const Box& box, Color color);
void FillBox(QImage& picture, const Box& box, Color top, Color bottom);
// The line lies inside the box.
void OutlineBox(QImage& picture, const Box& box, Color color, double width);
// Grows weaker outwards, from the edge of the box on.
void ShadeBox(QImage& picture, const Box& box, Color color, int width);

// Pixels as the layout files have them, one plane after the other.
struct Planes {
    int width = 0, height = 0;
    std::string red, green, blue, alpha;
};
Planes CutPicture(const QImage& picture, int left, int top, int width, int height);
