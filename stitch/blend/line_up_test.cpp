#include "stitch/blend/line_up.h"

#include "stitch/painted_world.h"

#include <gtest/gtest.h>

#include <cmath>

namespace {

constexpr int kRows = 400, kWidth = 201, kSeam = 90;

// What both pictures show at a row and a column of the overlap.
class Scene {
public:
    using Look = void (*)(double row, double column, bool isSecond, uint8_t* pixel);

    Scene(Look look, bool sideBySide, int width = kWidth, int firstEnds = kWidth)
        : seam_{sideBySide ? RECT{-20, 30, width - 20, kRows + 30} : RECT{-20, 30, kRows - 20, width + 30},
                sideBySide, std::vector<int>(kRows, std::min(kSeam, width / 2))} {
        for (Layer* layer : {&a, &b}) {
            layer->Create(seam_.overlap, 0);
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
    int LineUp() { return ::LineUp(seam_, 1, CompareLines(seam_, 1, a, b), kWidth, a, b); }
    int Seam() const { return seam_.columns[0]; }

    Layer a, b;

private:
    SeamCourse seam_;
};

// On average, in a column of two layers.
double Difference(const Scene& p, const Layer& a, const Scene& q, const Layer& b, int column, int first = 40,
                  int last = kRows - 40) {
    int sum = 0;
    for (int row = first; row < last; row++)
        sum += std::abs(p.Pixel(a, row, column)[1] - q.Pixel(b, row, column)[1]);
    return sum / double(last - first);
}

void LookAtWorld(double row, double column, uint8_t* pixel) {
    static const PaintedWorld world;
    world.LookAtWall(column, row, pixel);
}

void Paint(uint8_t* pixel, double level) {
    pixel[0] = pixel[1] = pixel[2] = uint8_t(std::clamp(level, 0.0, 255.0));
}

// A line so many pixels wide, soft at its edges, when so far from its middle.
double Line(double off, double width) {
    return std::clamp(width / 2 + 0.5 - std::abs(off), 0.0, 1.0);
}

TEST(LineUp, LinesGoOnThroughTheSeam) {
    const struct {
        const char* name;
        Scene::Look look;
        double breaks, isLeft; // at the seam, before and after
        int width = kWidth, firstEnds = kWidth;
    } cases[] = {
        {"all that can be seen",
         [](double row, double column, bool isSecond, uint8_t* pixel) {
             LookAtWorld(row - isSecond * 9, column + isSecond * 6, pixel);
         },
         10, 2},
        {"what is very near",
         [](double row, double column, bool isSecond, uint8_t* pixel) {
             LookAtWorld(row - isSecond * 4, column - isSecond * 30, pixel);
         },
         10, 2},
        {"ground that lies askew",
         [](double row, double column, bool isSecond, uint8_t* pixel) {
             const double along = row - isSecond * (8 + 0.25 * (column - kSeam));
             LookAtWorld(along, column, pixel);
         },
         10, 4},
        {"a narrow overlap",
         [](double row, double column, bool isSecond, uint8_t* pixel) {
             LookAtWorld(row - isSecond * 9, column, pixel);
         },
         10, 2, 50},
        {"the first picture ends beside the seam",
         [](double row, double column, bool isSecond, uint8_t* pixel) {
             LookAtWorld(row, column + isSecond * 12, pixel);
         },
         10, 2, kWidth, kSeam + 3},
        {"a thin line across a wall",
         [](double row, double column, bool isSecond, uint8_t* pixel) {
             Paint(pixel, 180 - 120 * Line(row - isSecond * 8 - 200 - 0.5 * (column - kSeam), 3));
         },
         2, 0.5},
    };
    for (const auto& c : cases)
        for (const bool sideBySide : {true, false}) {
            SCOPED_TRACE(c.name);
            SCOPED_TRACE(sideBySide);
            const Scene before(c.look, sideBySide, c.width, c.firstEnds);
            Scene scene(c.look, sideBySide, c.width, c.firstEnds);
            const int seam = scene.Seam();
            ASSERT_EQ(scene.LineUp(), 0);
            EXPECT_GT(Difference(before, before.a, before, before.b, seam), c.breaks);
            EXPECT_LT(Difference(scene, scene.a, scene, scene.b, seam), c.isLeft);
            EXPECT_LT(Difference(scene, scene.a, before, before.a, 0), 1);
            EXPECT_LT(Difference(scene, scene.b, before, before.b, c.width - 1), 1);
        }
}

TEST(LineUp, WhatCantBeToldStaysAsItIs) {
    const struct {
        const char* name;
        Scene::Look look;
        int first = 40, last = kRows - 40; // the rows that stay
    } cases[] = {
        {"less than half a pixel",
         [](double row, double column, bool isSecond, uint8_t* pixel) {
             LookAtWorld(row - isSecond * 0.3, column - isSecond * 0.2, pixel);
         }},
        {"tiles",
         [](double row, double column, bool isSecond, uint8_t* pixel) {
             Paint(pixel,
                   128 + 50 * std::sin((row - isSecond * 5) * 0.5) * std::sin((column - isSecond * 4) * 0.5));
         }},
        {"a pole beside the seam",
         [](double, double column, bool isSecond, uint8_t* pixel) {
             Paint(pixel, std::abs(column - isSecond * 10 - kSeam - 20) < 5 ? 30 : 200);
         }},
        {"something else", [](double row, double column, bool isSecond,
                              uint8_t* pixel) { LookAtWorld(row, column + isSecond * 400, pixel); }},
        {"a wall behind something near",
         [](double row, double column, bool isSecond, uint8_t* pixel) {
             LookAtWorld(row, column - isSecond * (row < 100 ? 12 : 0), pixel);
             if (row >= 100)
                 Paint(pixel, 150);
         },
         250},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        const Scene before(c.look, true);
        Scene scene(c.look, true);
        ASSERT_EQ(scene.LineUp(), 0);
        EXPECT_EQ(Difference(scene, scene.a, before, before.a, kSeam, c.first, c.last), 0);
        EXPECT_EQ(Difference(scene, scene.b, before, before.b, kSeam, c.first, c.last), 0);
    }
}

void LookPastPost(double row, double column, double here, uint8_t* pixel) {
    LookAtWorld(row, column, pixel);
    Paint(pixel, std::abs(here - kSeam - 25) < 4 ? 10 : 80 + pixel[1] / 2);
}

// How far a dark post, which is straight in both pictures, strays from one row to another.
double Strays(const Scene& scene, const Layer& layer) {
    double least = kWidth, most = 0;
    for (int row = 20; row < kRows - 20; row++) {
        double sum = 0, dark = 0;
        for (int column = 0; column < kWidth; column++) {
            const double weight = std::max(60.0 - scene.Pixel(layer, row, column)[1], 0.0);
            sum += weight;
            dark += weight * column;
        }
        least = std::min(least, dark / sum);
        most = std::max(most, dark / sum);
    }
    return most - least;
}

TEST(LineUp, PostsBesideTheSeamStayStraight) {
    const struct {
        const char* name;
        Scene::Look look;
        bool goesOn; // what lies behind them
    } cases[] = {
        {"what is behind lies beside itself from the middle on",
         [](double row, double column, bool isSecond, uint8_t* pixel) {
             LookPastPost(row, column - isSecond * (row < kRows / 2 ? 0 : 8), column, pixel);
         },
         false},
        {"it lies above itself",
         [](double row, double column, bool isSecond, uint8_t* pixel) {
             LookPastPost(row - isSecond * (row < kRows / 2 ? 0 : 8), column, column, pixel);
         },
         true},
    };
    for (const auto& c : cases)
        for (const bool sideBySide : {true, false}) {
            SCOPED_TRACE(c.name);
            SCOPED_TRACE(sideBySide);
            Scene scene(c.look, sideBySide);
            ASSERT_EQ(scene.LineUp(), 0);
            EXPECT_LT(Strays(scene, scene.a), 0.5);
            EXPECT_LT(Strays(scene, scene.b), 0.5);
            EXPECT_EQ(Difference(scene, scene.a, scene, scene.b, kSeam) < 2, c.goesOn);
        }
}

} // namespace
