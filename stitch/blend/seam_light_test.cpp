#include "stitch/blend/seam_light.h"

#include <gtest/gtest.h>

#include <cmath>

namespace {

constexpr int kRows = 480, kWidth = 201, kSeam = 90;

// Whatever the direction, a scene that changes along the seam and across it. The second picture shows it in
// another light, of which `red` may have more.
class Scene {
public:
    Scene(bool sideBySide, double light, double red)
        : seam_{Overlap(sideBySide), sideBySide, std::vector<int>(kRows, kSeam)} {
        for (Layer* layer : {&a, &b}) {
            *layer = Layer(seam_.overlap, 0);
            std::fill_n(layer->mask.Row(0), layer->mask.Bits().size(), uint8_t{0xFF});
            for (int row = 0; row < kRows; row++)
                for (int column = 0; column < kWidth; column++) {
                    const int shown = 90 + column / 4 + row % 40;
                    uint8_t* pixel = Pixel(*layer, row, column);
                    pixel[0] = uint8_t(layer == &b ? std::lround(light * shown) : shown);
                    pixel[1] = pixel[0];
                    pixel[2] = uint8_t(layer == &b ? std::lround(red * shown) : shown);
                }
        }
    }

    uint8_t* Pixel(const Layer& layer, int row, int column) const {
        const POINT place = seam_.At(row, column);
        return layer.Pixel(place.x, place.y);
    }
    // In these first rows the second picture begins only at the column.
    void BeginAt(int column, int rows) {
        for (int row = 0; row < rows; row++)
            for (int i = 0; i < column; i++) {
                const POINT place = seam_.At(row, i);
                const int x = place.x - b.Place().left;
                b.mask.Row(place.y - b.Place().top)[x / 8] &= ~(1 << x % 8);
            }
    }
    const SeamCourse& Course() const { return seam_; }
    // Of a part that begins at a column.
    void Share(int width, int from = 0) {
        std::vector<LightBlock> blocks;
        const std::vector<SharedColumns> shared = FindShared(seam_, a, b);
        const std::vector<LightRatio> light = CompareLight(seam_, shared, a, b, {0, kRows}, blocks);
        for (Layer* layer : {&a, &b}) {
            if (from == 0)
                break;
            Layer part(seam_.PartOf({0, kRows}, {from, kWidth}), 0);
            Paste(*layer, part.Place(), part);
            *layer = std::move(part);
        }
        ShareLight(seam_, width, shared, light, a, b);
    }

    Layer a, b;

private:
    static RECT Overlap(bool sideBySide) {
        return sideBySide ? RECT{-20, 30, kWidth - 20, kRows + 30} : RECT{-20, 30, kRows - 20, kWidth + 30};
    }

    SeamCourse seam_;
};

TEST(SeamLight, APartIsLitLikeTheWhole) {
    for (const bool sideBySide : {true, false}) {
        Scene whole(sideBySide, 1, 1.25), scene(sideBySide, 1, 1.25);
        whole.Share(60);
        constexpr int kFrom = kSeam - 27;
        scene.Share(60, kFrom);
        for (int column = kFrom + kLitAtOnce; column < kWidth; column++)
            ASSERT_TRUE(std::equal(whole.Pixel(whole.b, 7, column), whole.Pixel(whole.b, 7, column) + 3,
                                   scene.Pixel(scene.b, 7, column)))
                << column;
    }
}

TEST(SeamLight, GoesOverFromOnePictureToTheOther) {
    const struct {
        bool sideBySide;
        double light, red;
    } cases[] = {{true, 1, 1.25}, {false, 1, 1.25}, {true, 0.45, 0.5}};
    for (const auto& [sideBySide, light, red] : cases) {
        SCOPED_TRACE(testing::Message() << sideBySide << " " << red);
        const Scene before(sideBySide, light, red);
        Scene scene(sideBySide, light, red);
        scene.Share(60);
        for (int row = 0; row < kRows; row++) {
            const auto look = [&](const Scene& from, const Layer& layer, int column, int channel = 2) {
                return int(from.Pixel(layer, row, column)[channel]);
            };
            for (const int column : {0, kSeam - 60}) {
                ASSERT_NEAR(look(scene, scene.a, column), look(before, before.a, column), 2) << row;
                const int other = 2 * kSeam - 1 - column;
                ASSERT_NEAR(look(scene, scene.b, other), look(before, before.b, other), 2) << row;
            }
            for (const auto& [channel, ratio] : {std::pair(0, light), std::pair(2, red)})
                ASSERT_NEAR(look(scene, scene.a, kSeam, channel),
                            (1 + ratio) / 2 * look(before, before.a, kSeam, channel), 4)
                    << row;
            ASSERT_NEAR(look(scene, scene.a, kSeam), look(scene, scene.b, kSeam), 4) << row;
        }
    }
}

TEST(SeamLight, GoesOverWhereAPictureBeginsBeyondTheSeam) {
    constexpr int kBegins = kSeam + 20, kBeginRows = 60; // blocks around know the light
    const Scene before(true, 1, 1.25);
    Scene scene(true, 1, 1.25);
    scene.BeginAt(kBegins, kBeginRows);
    scene.Share(60);
    for (int row = 0; row < kBeginRows; row++)
        ASSERT_NEAR(scene.Pixel(scene.b, row, kBegins)[2], before.Pixel(before.a, row, kBegins)[2], 4) << row;
}

TEST(SeamLight, AThingBesideTheSeamIsNoLight) {
    for (const bool endsAtSeam : {false, true}) {
        SCOPED_TRACE(endsAtSeam);
        const Scene before(true, 1, 1);
        Scene scene(true, 1, 1);
        const int row = 120;
        for (int i = row - 30; i < row + 30; i++)
            for (int column = kSeam; column < kWidth; column++)
                std::fill_n(scene.Pixel(scene.b, i, column), 3, uint8_t{60});
        if (endsAtSeam)
            scene.BeginAt(kSeam, kRows);
        scene.Share(60);
        EXPECT_NEAR(scene.Pixel(scene.a, row, kSeam)[0], before.Pixel(before.a, row, kSeam)[0], 3);
        EXPECT_NEAR(scene.Pixel(scene.b, row, kSeam)[0], 60, 3);
    }
}

TEST(SeamLight, NoiseInTheDarkBrightensNoLamp) {
    Scene scene(true, 1, 1);
    std::fill_n(scene.a.image.Pixels(), scene.a.image.PixelBytes(), uint8_t{2});
    std::fill_n(scene.b.image.Pixels(), scene.b.image.PixelBytes(), uint8_t{5});
    uint8_t* lamp = scene.Pixel(scene.a, kRows / 2, kSeam - 20);
    *lamp = 150;
    scene.Share(60);
    EXPECT_NEAR(*lamp, 159, 2);
}

} // namespace
