#include "stitch/blend/seam_light.h"

#include <gtest/gtest.h>

#include <cmath>

namespace {

constexpr int kRows = 480, kWidth = 201, kSeam = 90;
// A car that only the second picture shows, right across the overlap.
constexpr int kCarFirst = 200, kCarLast = 240;

// Whatever the direction, a scene that changes along the seam and across it.
class Scene {
public:
    explicit Scene(bool sideBySide) : seam_{Overlap(sideBySide), sideBySide, std::vector<int>(kRows, kSeam)} {
        map_ = {kWidth, kRows, std::vector<uint16_t>(size_t(kWidth) * kRows)};
        for (Layer* layer : {&a, &b}) {
            layer->Create(seam_.overlap, 0);
            for (int row = 0; row < kRows; row++)
                for (int column = 0; column < kWidth; column++) {
                    const int shown = 90 + column / 4 + row % 40;
                    const bool isCar = layer == &b && row >= kCarFirst && row < kCarLast;
                    uint8_t* pixel = Pixel(*layer, row, column);
                    pixel[0] = uint8_t(isCar ? 20 : shown);
                    pixel[1] = pixel[0];
                    pixel[2] = uint8_t(isCar ? 220 : layer == &b ? std::lround(1.25 * shown) : shown);
                }
        }
    }

    uint8_t* Pixel(const Layer& layer, int row, int column) const {
        const POINT place = seam_.At(row, column);
        return layer.Pixel(place.x, place.y);
    }
    void Share(int width) { ShareLight(seam_, map_, width, a, b); }

    Layer a, b;

private:
    static RECT Overlap(bool sideBySide) {
        return sideBySide ? RECT{-20, 30, kWidth - 20, kRows + 30} : RECT{-20, 30, kRows - 20, kWidth + 30};
    }

    SeamCourse seam_;
    SeamMap map_; // both pictures cover everything
};

TEST(SeamLight, GoesOverFromOnePictureToTheOther) {
    for (const bool sideBySide : {true, false}) {
        SCOPED_TRACE(sideBySide);
        const Scene before(sideBySide);
        Scene scene(sideBySide);
        scene.Share(60);
        for (int row = 0; row < kRows; row++) {
            const auto red = [&](const Scene& from, const Layer& layer, int column) {
                return int(from.Pixel(layer, row, column)[2]);
            };
            for (const int column : {0, kSeam - 60}) {
                ASSERT_NEAR(red(scene, scene.a, column), red(before, before.a, column), 1) << row;
                const int other = 2 * kSeam - 1 - column;
                ASSERT_NEAR(red(scene, scene.b, other), red(before, before.b, other), 1) << row;
            }
            ASSERT_NEAR(red(scene, scene.a, kSeam), 1.125 * red(before, before.a, kSeam), 4) << row;
            if (row < kCarFirst || row >= kCarLast) {
                ASSERT_NEAR(red(scene, scene.a, kSeam), red(scene, scene.b, kSeam), 4) << row;
            }
            ASSERT_EQ(scene.Pixel(scene.a, row, kSeam)[0], before.Pixel(before.a, row, kSeam)[0]) << row;
        }
    }
}

} // namespace
