#include "stitch/blend/line_up.h"

#include "stitch/painted_world.h"

#include <gtest/gtest.h>

#include <cmath>

namespace {

constexpr int kRows = 400, kWidth = 201, kSeam = 90;

// What both pictures show at a row and a column of the overlap, and how far the second one shows it beside.
class Scene {
public:
    using Look = void (*)(double row, double column, bool isSecond, uint8_t* pixel);

    Scene(Look look, bool sideBySide, double along, double across)
        : seam_{sideBySide ? RECT{-20, 30, kWidth - 20, kRows + 30} : RECT{-20, 30, kRows - 20, kWidth + 30},
                sideBySide, std::vector<int>(kRows, kSeam)} {
        for (Layer* layer : {&a, &b}) {
            layer->Create(seam_.overlap, 0);
            for (RECT all = seam_.overlap; all.top < all.bottom; all.top++)
                SetRun(layer->mask.Row(all.top - seam_.overlap.top), 0, WidthOf(all));
            const bool isSecond = layer == &b;
            for (int row = 0; row < kRows; row++)
                for (int column = 0; column < kWidth; column++)
                    look(row - isSecond * along, column - isSecond * across, isSecond,
                         Pixel(*layer, row, column));
        }
    }

    uint8_t* Pixel(const Layer& layer, int row, int column) const {
        const POINT place = seam_.At(row, column);
        return layer.Pixel(place.x, place.y);
    }
    int LineUp() { return ::LineUp(seam_, 1, a, b); }
    // On average, in a column of both pictures.
    static double Difference(const Scene& p, const Layer& a, const Scene& q, const Layer& b, int column) {
        int sum = 0;
        for (int row = 40; row < kRows - 40; row++)
            sum += std::abs(p.Pixel(a, row, column)[1] - q.Pixel(b, row, column)[1]);
        return sum / double(kRows - 80);
    }

    Layer a, b;

private:
    SeamCourse seam_;
};

void LookAtWorld(double row, double column, bool, uint8_t* pixel) {
    static const PaintedWorld world;
    world.LookAtWall(column, row, pixel);
}

TEST(LineUp, BothPicturesShowTheSameAtTheSeam) {
    for (const bool sideBySide : {true, false}) {
        SCOPED_TRACE(sideBySide);
        const Scene before(LookAtWorld, sideBySide, 9, -6);
        Scene scene(LookAtWorld, sideBySide, 9, -6);
        ASSERT_EQ(scene.LineUp(), 0);
        EXPECT_GT(Scene::Difference(before, before.a, before, before.b, kSeam), 10);
        EXPECT_LT(Scene::Difference(scene, scene.a, scene, scene.b, kSeam), 2);
        EXPECT_LT(Scene::Difference(scene, scene.a, before, before.a, 0), 1);
        EXPECT_LT(Scene::Difference(scene, scene.b, before, before.b, kWidth - 1), 1);
    }
}

TEST(LineUp, WhatCantBeToldStaysAsItIs) {
    const struct {
        const char* name;
        Scene::Look look;
        double along, across;
    } cases[] = {
        {"less than half a pixel", LookAtWorld, 0.3, 0.2},
        {"tiles",
         [](double row, double column, bool, uint8_t* pixel) {
             pixel[0] = pixel[1] = pixel[2] =
                 uint8_t(128 + 50 * std::sin(row * 0.5) * std::sin(column * 0.5));
         },
         5, 4},
        {"a pole beside the seam",
         [](double, double column, bool, uint8_t* pixel) {
             pixel[0] = pixel[1] = pixel[2] = column > kSeam + 15 && column < kSeam + 25 ? 30 : 200;
         },
         0, 10},
        {"something else",
         [](double row, double column, bool isSecond, uint8_t* pixel) {
             LookAtWorld(row, column + isSecond * 400, false, pixel);
         },
         0, 0},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        const Scene before(c.look, true, c.along, c.across);
        Scene scene(c.look, true, c.along, c.across);
        ASSERT_EQ(scene.LineUp(), 0);
        EXPECT_EQ(Scene::Difference(scene, scene.a, before, before.a, kSeam), 0);
        EXPECT_EQ(Scene::Difference(scene, scene.b, before, before.b, kSeam), 0);
    }
}

} // namespace
