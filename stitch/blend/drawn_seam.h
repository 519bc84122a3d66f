// For tests: a drawn scene in two pictures that overlap, and the seam between them.
#pragma once

#include "stitch/blend/line_up.h"
#include "stitch/painted_world.h"

#include <cmath>
#include <vector>

class DrawnSeam {
public:
    static constexpr int kRows = 400, kWidth = 201, kSeam = 90;

    // What the first or the second picture shows at a row and a column of the overlap.
    using Look = void (*)(double row, double column, bool isSecond, uint8_t* pixel);

    // The first picture may end before the overlap does. The seam is straight, and may run so many columns to
    // the right.
    DrawnSeam(Look look, bool sideBySide, int width = kWidth, int firstEnds = kWidth, int askew = 0)
        : seam_{sideBySide ? RECT{-20, 30, width - 20, kRows + 30} : RECT{-20, 30, kRows - 20, width + 30},
                sideBySide, std::vector<int>(kRows, width > kSeam ? kSeam : width / 2)} {
        for (int row = 0; row < kRows; row++)
            seam_.columns[row] += askew * (2 * row - kRows) / (2 * kRows);
        for (Layer* layer : {&a, &b}) {
            *layer = Layer(seam_.overlap, 0);
            const int covered = layer == &a ? std::min(firstEnds, width) : width;
            for (int row = 0; row < kRows; row++)
                for (int column = 0; column < covered; column++) {
                    const POINT place = seam_.At(row, column);
                    const int x = place.x - layer->Place().left;
                    SetRun(layer->mask.Row(place.y - layer->Place().top), x, x + 1);
                    look(row, column, layer == &b, Pixel(*layer, row, column));
                }
        }
    }

    uint8_t* Pixel(const Layer& layer, int row, int column) const {
        const POINT place = seam_.At(row, column);
        return layer.Pixel(place.x, place.y);
    }
    void LineUp() {
        ::LineUp(seam_, 1, CompareLines(seam_, 1, ReadCells(seam_, 1, a, b)), kWidth, seam_.overlap, a, b);
    }

    // How much changes at the seam from one picture to the other, on average and in levels.
    double Breaks() const {
        int sum = 0;
        for (int row = kEnds; row < kRows - kEnds; row++)
            sum += Off(a, *this, b, row, seam_.columns[row]);
        return sum / double(kRows - 2 * kEnds);
    }
    // How far a layer differs from one of another seam, in a column.
    double Difference(const Layer& layer, const DrawnSeam& other, const Layer& there, int column,
                      int first = kEnds, int last = kRows - kEnds) const {
        int sum = 0;
        for (int row = first; row < last; row++)
            sum += Off(layer, other, there, row, column);
        return sum / double(last - first);
    }
    // How far a dark post, which is straight in both pictures, strays to the sides.
    double Strays() const { return std::max(Strays(a), Strays(b)); }

    Layer a, b;

private:
    static constexpr int kEnds = 40; // rows that don't count

    int Off(const Layer& layer, const DrawnSeam& other, const Layer& there, int row, int column) const {
        return std::abs(Pixel(layer, row, column)[1] - other.Pixel(there, row, column)[1]);
    }
    double Strays(const Layer& layer) const {
        double least = kWidth, most = 0;
        for (int row = 20; row < kRows - 20; row++) {
            double sum = 0, dark = 0;
            for (int column = 0; column < kWidth; column++) {
                const double weight = std::max(60.0 - Pixel(layer, row, column)[1], 0.0);
                sum += weight;
                dark += weight * column;
            }
            if (sum == 0)
                return 0;
            least = std::min(least, dark / sum);
            most = std::max(most, dark / sum);
        }
        return most - least;
    }

    SeamCourse seam_;
};

inline void LookAtWorld(double row, double column, uint8_t* pixel) {
    static const PaintedWorld world;
    world.LookAtWall(column, row, pixel);
}

inline void Paint(uint8_t* pixel, double level) {
    pixel[0] = pixel[1] = pixel[2] = uint8_t(std::clamp(level, 0.0, 255.0));
}

// How much of a pixel a line covers that is so wide and runs so far from it.
inline double Line(double off, double width) {
    return std::clamp(width / 2 + 0.5 - std::abs(off), 0.0, 1.0);
}

// A world without dark places, and before it a post at a column.
inline void LookPastPost(double row, double column, double postAt, double here, uint8_t* pixel) {
    LookAtWorld(row, column, pixel);
    Paint(pixel, std::abs(here - postAt) < 4 ? 10 : 80 + pixel[1] / 2);
}

// Lies more askew than a window can follow.
inline void LookAtGrass(double row, double column, bool isSecond, uint8_t* pixel) {
    LookAtWorld(row - isSecond * (8 + 0.3 * (column - DrawnSeam::kSeam)), column, pixel);
}

// At arm's length, and no larger in one picture.
inline void LookAtShelves(double row, double column, bool isSecond, uint8_t* pixel) {
    const double y = row - isSecond * 14, x = column - isSecond * 24;
    LookAtWorld(y * 5, x, pixel);
    double boards = 0;
    for (int i = 0; i < 4; i++)
        boards = std::max(boards, Line(y - 110 * i - 40 - 0.2 * x, 9));
    Paint(pixel, 90 + pixel[1] / 12 + 90 * boards);
}
