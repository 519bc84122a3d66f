/*
 * Builds pairs of layers that show one synthetic scene in two lights and checks how the light is
 * compared and evened out along a seam. Scene makes the pair, can hide columns of either picture,
 * and runs FindShared, CompareLight and ShareLight in that order, since each needs what the one
 * before it found. The checks then read single pixels by row along the seam and column across it,
 * often against a second Scene that was left as built. One check stands apart and looks only at
 * how neighbouring blocks are weighted.
 */
#include "stitch/blend/seam_light.h"

#include <gtest/gtest.h>

#include <cmath>

namespace {

// The seam has 90 columns before it and 111 from it on, so a width of 60 ends inside the overlap
// on both sides.
constexpr int kRows = 480, kWidth = 201, kSeam = 90;

// Whatever the direction, a scene that changes along the seam and across it. The second picture shows it in
// another light, of which `red` may have more.
class Scene {
public:
    Scene(bool sideBySide, double light, double red)
        : seam_{Overlap(sideBySide), sideBySide, std::vector<int>(kRows, kSeam)} {
        // The layers are declared before seam_, so they can take their place from its overlap only
        // here, in the body.
        for (Layer* layer : {&a, &b}) {
            *layer = Layer(seam_.overlap, 0);
            std::fill_n(layer->mask.Row(0), layer->mask.Bits().size(), uint8_t{0xFF});
            for (int row = 0; row < kRows; row++)
                for (int column = 0; column < kWidth; column++) {
                    // Runs from 90 to 90 + 50 + 39 = 179, so a ratio of 1.25 gives at most 224 and
                    // still fits a byte.
                    const int shown = 90 + column / 4 + row % 40;
                    uint8_t* pixel = Pixel(*layer, row, column);
                    pixel[0] = uint8_t(layer == &b ? std::lround(light * shown) : shown);
                    pixel[1] = pixel[0];
                    pixel[2] = uint8_t(layer == &b ? std::lround(red * shown) : shown);
                }
        }
    }

    // Takes the row along the seam and the column across it; At() turns them into a place in the
    // overlap. The same call therefore works for both directions, and for a part of a layer as
    // long as it holds that place.
    uint8_t* Pixel(const Layer& layer, int row, int column) const {
        const POINT place = seam_.At(row, column);
        return layer.Pixel(place.x, place.y);
    }
    // In these first rows a picture shows nothing from one column to before another.
    void Hide(Layer& layer, int first, int last, int rows) {
        for (int row = 0; row < rows; row++)
            for (int i = first; i < last; i++) {
                const POINT place = seam_.At(row, i);
                // The overlap begins at -20, so a place may be negative. The mask counts from the
                // layer's own corner, eight pixels a byte with the lowest bit first.
                const int x = place.x - layer.Place().left;
                layer.mask.Row(place.y - layer.Place().top)[x / 8] &= ~(1 << x % 8);
                // Hidden pixels turn black as well, so code that ignored the mask would take them
                // for a very dark picture and miss the expected light.
                std::fill_n(Pixel(layer, row, i), kChannels, uint8_t{0});
            }
    }
    const SeamCourse& Course() const { return seam_; }
    // Of parts that begin at a column, the second one lower down.
    void Share(int width, int from = 0) {
        std::vector<LightBlock> blocks;
        const std::vector<SharedColumns> shared = FindShared(seam_, a, b);
        // The light is compared while both layers are still whole. Cut first, they would share
        // only the rows from kPartFrom on, and the result could differ from that of the whole.
        const std::vector<LightRatio> light = CompareLight(seam_, shared, a, b, {0, kRows}, blocks);
        for (Layer* layer : {&a, &b}) {
            if (from == 0)
                break;
            // The first picture keeps all rows and the second begins at row 300, so the two parts
            // have different corners, and neither begins where the overlap does if `from` isn't 0.
            Layer part(seam_.PartOf({layer == &b ? kPartFrom : 0, kRows}, {from, kWidth}), 0);
            Paste(*layer, part.Place(), part);
            *layer = std::move(part);
        }
        ShareLight(seam_, width, shared, light, a, b);
    }

    static constexpr int kPartFrom = 300;
    Layer a, b;

private:
    static RECT Overlap(bool sideBySide) {
        // The corner is off zero in both directions, so mixing up places in the overlap with
        // places in a layer shows.
        return sideBySide ? RECT{-20, 30, kWidth - 20, kRows + 30} : RECT{-20, 30, kRows - 20, kWidth + 30};
    }

    SeamCourse seam_;
};

// Block 4 of size 9 covers rows 36 to 44 and has its middle at row 40, the one row where it counts
// alone. The middles beside it are rows 31 and 49.
TEST(SeamCourse, ABlockCountsUpToTheMiddlesOfThoseBesideIt) {
    constexpr int kSize = 9, kBlock = 4;
    const std::vector<int> before(10);
    std::vector<int> after = before;
    after[kBlock]++;
    const SeamRows changed = FindDifference(before, after, kSize);
    for (int row = 0; row < int(before.size()) * kSize; row++) {
        const BetweenBlocks at(row, kSize, before.size());
        // A row lies between two blocks: `first` weighs 1 - share and `next` weighs share. A block
        // that is neither has no say in that row.
        const float share = at.first == kBlock ? 1 - at.share : at.next == kBlock ? at.share : 0;
        EXPECT_EQ(share == 1, row == kBlock * kSize + kSize / 2) << row;
        // Works one way only: each row that the changed block touches must be in the range, but
        // the range may hold more.
        EXPECT_TRUE(share == 0 || (row >= changed.first && row < changed.last)) << row;
    }
}

// Turns are taken when the first picture lies alone only before the shared columns and the second
// only after them. The last two cases leave a run on each side of the seam, and one column
// decides: 90 - 60 = 30 beats 121 - 90 = 31, then 120 - 90 = 30 beats 90 - 59 = 31.
TEST(SeamLight, PicturesTakeTurnsWhereNeitherGoesOnBehindTheOther) {
    constexpr int kSome = 30;
    const struct {
        int hiddenFrom, hiddenTo; // columns
        bool ofFirst;
        int first, last;
        bool takeTurns;
    } cases[] = {{0, 0, true, 0, kWidth, true},
                 {0, kSome, true, kSome, kWidth, false}, // there lies only the second picture
                 {0, kSome, false, kSome, kWidth, true},
                 {kWidth - kSome, kWidth, true, 0, kWidth - kSome, true},
                 {kWidth - kSome, kWidth, false, 0, kWidth - kSome, false},
                 {kSome, kSome + 1, false, kSome + 1, kWidth, true},
                 {kSeam - kSome, kSeam + kSome + 1, true, 0, kSeam - kSome, true}, // nearest to the seam
                 {kSeam - kSome - 1, kSeam + kSome, false, kSeam + kSome, kWidth, true}};
    for (const auto& c : cases)
        for (const bool sideBySide : {true, false}) {
            Scene scene(sideBySide, 1, 1);
            scene.Hide(c.ofFirst ? scene.a : scene.b, c.hiddenFrom, c.hiddenTo, 1);
            const SharedColumns shared = FindShared(scene.Course(), scene.a, scene.b)[0];
            EXPECT_EQ(shared.first, c.first) << &c - cases;
            EXPECT_EQ(shared.last, c.last) << &c - cases;
            EXPECT_EQ(shared.takeTurns, c.takeTurns) << &c - cases;
        }
}

TEST(SeamLight, APartIsLitLikeTheWhole) {
    for (const bool sideBySide : {true, false}) {
        Scene whole(sideBySide, 1, 1.25), scene(sideBySide, 1, 1.25);
        whole.Share(60);
        // Column 63 lies within the 60 columns where the light goes over, so the part begins in
        // the middle of the change and must still match byte for byte.
        constexpr int kFrom = kSeam - 27;
        scene.Share(60, kFrom);
        for (const auto& [layer, row] : {std::pair(&Scene::a, 7), std::pair(&Scene::b, Scene::kPartFrom)})
            for (int column = kFrom; column < kWidth; column++) {
                const uint8_t* pixel = whole.Pixel(whole.*layer, row, column);
                ASSERT_TRUE(std::equal(pixel, pixel + 3, scene.Pixel(scene.*layer, row, column))) << column;
            }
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
                // The mirror image about the edge between columns 89 and 90: column 0 pairs with
                // 179, and 30 with 149.
                const int other = 2 * kSeam - 1 - column;
                ASSERT_NEAR(look(scene, scene.b, other), look(before, before.b, other), 2) << row;
            }
            // At the seam both meet halfway, each channel for itself. In row 0 the first picture
            // has 112 and the second 140 in red; both should come to about 112 * 1.125 = 126,
            // while channel 0 stays as it was.
            for (const auto& [channel, ratio] : {std::pair(0, light), std::pair(2, red)})
                ASSERT_NEAR(look(scene, scene.a, kSeam, channel),
                            (1 + ratio) / 2 * look(before, before.a, kSeam, channel), 4)
                    << row;
            ASSERT_NEAR(look(scene, scene.a, kSeam), look(scene, scene.b, kSeam), 4) << row;
        }
    }
}

TEST(SeamLight, GoesOverWhereAPictureEndsBesideTheSeam) {
    constexpr int kEndRows = 48; // blocks around know the light
    for (const auto& [begins, ends] : {std::pair(kSeam + 20, kSeam - 20), std::pair(kWidth - 11, 11)}) {
        SCOPED_TRACE(begins);
        const Scene before(true, 1, 1.25);
        Scene second(true, 1, 1.25), first(true, 1, 1.25);
        second.Hide(second.b, 0, begins, kEndRows);
        first.Hide(first.a, ends, kWidth, kEndRows);
        second.Share(60);
        first.Share(60);
        for (int row = 0; row < kEndRows; row++) {
            // Where the second picture begins, the first has its own light, so the second must
            // take that over entirely and not just half of it. In row 0, column 110, that means
            // from 146 to about 117.
            ASSERT_NEAR(second.Pixel(second.b, row, begins)[2], before.Pixel(before.a, row, begins)[2], 8);
            ASSERT_NEAR(first.Pixel(first.a, row, ends - 1)[2], before.Pixel(before.b, row, ends - 1)[2], 8);
        }
    }
}

// Only five columns from the seam on are shared here. The black that Hide leaves in the others
// must not make the second picture seem darker.
TEST(SeamLight, OnlyWhatBothPicturesShowTellsTheLight) {
    Scene scene(true, 1, 1.25);
    scene.Hide(scene.b, kSeam + 5, kWidth, kRows);
    scene.Share(60);
    EXPECT_NEAR(scene.Pixel(scene.a, 0, kSeam)[2], scene.Pixel(scene.b, 0, kSeam)[2], 4);
}

TEST(SeamLight, FollowsWhatChangesMuchAlongTheSeamAndALittleAcrossIt) {
    constexpr int kMiddle = kRows / 2, kSettled = 90;
    const Scene before(true, 1, 1), left(true, 1.17, 1.17), right(true, 1.25, 1.25);
    Scene scene(true, 1, 1);
    for (int row = 0; row < kMiddle; row++) {
        // Copying from pixel to pixel works because the pictures lie side by side, where a row
        // along the seam is also a row of the image.
        std::copy(left.Pixel(left.b, row, 0), left.Pixel(left.b, row, kSeam), scene.Pixel(scene.b, row, 0));
        std::copy(right.Pixel(right.b, row, kSeam), right.Pixel(right.b, row, kWidth),
                  scene.Pixel(scene.b, row, kSeam));
    }
    scene.Share(60);
    const auto look = [](const Scene& from, int row) { return from.Pixel(from.a, row, kSeam)[0]; };
    // The ratios 1.17 and 1.25 average 1.21, and halfway from 1 to that is about 1.1. Both rows
    // are 90 away from the change, far enough for it to have settled.
    EXPECT_NEAR(look(scene, kMiddle - kSettled), 1.1 * look(before, kMiddle - kSettled), 3);
    EXPECT_EQ(look(scene, kMiddle + kSettled), look(before, kMiddle + kSettled));
}

TEST(SeamLight, ChangesAsSlowlyAsThePicturesAreLarge) {
    for (const int side : {640, 1280}) {
        const SeamCourse seam{{{0, 0, side, side}, true}, std::vector<int>(side, side / 2)};
        Layer a(seam.overlap, 0x646464), b(seam.overlap, 0x646464);
        for (Layer* layer : {&a, &b})
            std::fill_n(layer->mask.Row(0), layer->mask.Bits().size(), uint8_t{0xFF});
        std::fill(b.Pixel(0, side / 2), b.image.Pixels() + b.image.PixelBytes(), uint8_t{150});
        std::vector<LightBlock> blocks;
        const auto light = CompareLight(seam, FindShared(seam, a, b), a, b, {0, side}, blocks);
        // Counts the entries that have left 0 but not yet reached the last one's value. The same
        // fraction at both sizes means that the change spreads over about 243 rows of 640 and 486
        // of 1280.
        const auto changing = std::ranges::count_if(
            light, [&](const LightRatio& ratio) { return ratio[0] > 0 && ratio[0] < light.back()[0]; });
        EXPECT_NEAR(double(changing) / double(light.size()), 0.38, 0.1) << side;
    }
}

// The second picture differs only from the seam on and only in rows 60 to 179, while the columns
// before the seam agree. Neither picture may change at the seam.
TEST(SeamLight, AThingBesideTheSeamIsNoLight) {
    for (const double light : {0.5, 0.85, 1.5})
        for (const bool endsAtSeam : {false, true}) {
            SCOPED_TRACE(testing::Message() << light << " " << endsAtSeam);
            const Scene before(true, 1, 1), thing(true, light, light);
            Scene scene(true, 1, 1);
            constexpr int kRow = 120, kFirst = kRow - 60, kLast = kRow + 60;
            for (int row = kFirst; row < kLast; row++)
                std::copy(thing.Pixel(thing.b, row, kSeam), thing.Pixel(thing.b, row, kWidth),
                          scene.Pixel(scene.b, row, kSeam));
            // Now the second picture shows nothing before the seam, so no agreeing columns there
            // speak against the thing; only the rows above and below it do.
            if (endsAtSeam)
                scene.Hide(scene.b, 0, kSeam, kRows);
            scene.Share(60);
            EXPECT_NEAR(scene.Pixel(scene.a, kRow, kSeam)[0], before.Pixel(before.a, kRow, kSeam)[0], 1);
            EXPECT_NEAR(scene.Pixel(scene.b, kRow, kSeam)[0], thing.Pixel(thing.b, kRow, kSeam)[0], 1);
        }
}

// Here the difference fills the whole width, but only 120 of 480 rows. A ratio of 0.45 along the
// entire seam does count as light in GoesOverFromOnePictureToTheOther. The second pair differs in
// red alone.
TEST(SeamLight, AThingThatOnlyOnePictureShowsIsNoLight) {
    for (const auto& [light, red] : {std::pair(0.25, 0.25), std::pair(1.0, 0.5)}) {
        SCOPED_TRACE(red);
        const Scene thing(true, light, red);
        Scene scene(true, 1, 1);
        constexpr int kRow = 120, kFirst = kRow - 60, kLast = kRow + 60;
        for (int row = kFirst; row < kLast; row++)
            std::copy(thing.Pixel(thing.b, row, 0), thing.Pixel(thing.b, row, kWidth),
                      scene.Pixel(scene.b, row, 0));
        scene.Share(60);
        EXPECT_NEAR(scene.Pixel(scene.b, kRow, kSeam)[2], thing.Pixel(thing.b, kRow, kSeam)[2], 1);
    }
}

TEST(SeamLight, ChangesLessFarFromWhereItIsKnown) {
    const Scene before(true, 1, 1.25);
    Scene scene(true, 1, 1.25);
    scene.Hide(scene.b, 0, kSeam, kRows - 12); // both sides of the seam show only in the last block
    scene.Share(60);
    const int row = kRows - 78;
    // Row 402 lies 66 rows above the first that shows both sides. Left alone, its red would be
    // 1.25 times the first picture's; staying above 1.1 shows that only some of the difference was
    // taken away.
    EXPECT_GT(scene.Pixel(scene.b, row, kSeam)[2], 1.1 * before.Pixel(before.a, row, kSeam)[2]);
}

// The second picture is brightened, by up to 0.725 / 0.45 = 1.61 at the seam, so 255 would pass
// the end of a byte unless it is held there.
TEST(SeamLight, WhiteStaysWhiteAndBlackStaysBlack) {
    Scene scene(true, 0.45, 0.5);
    uint8_t *shadow = scene.Pixel(scene.a, kRows / 2, kSeam - 5),
            *lamp = scene.Pixel(scene.b, kRows / 2, kSeam + 5);
    *shadow = 0;
    *lamp = 255;
    scene.Share(60);
    EXPECT_EQ(*shadow, 0);
    EXPECT_EQ(*lamp, 255);
}

TEST(SeamLight, NoiseInTheDarkBrightensNoLamp) {
    Scene scene(true, 1, 1);
    std::fill_n(scene.a.image.Pixels(), scene.a.image.PixelBytes(), uint8_t{2});
    std::fill_n(scene.b.image.Pixels(), scene.b.image.PixelBytes(), uint8_t{5});
    uint8_t* lamp = scene.Pixel(scene.a, kRows / 2, kSeam - 20);
    *lamp = 150;
    scene.Share(60);
    // As a plain ratio, 5 to 2 would be 2.5, and halfway to it would lift 150 to 262 at the seam.
    // The lamp may gain only about 6 percent, so differences between such dark values have to
    // count for little.
    EXPECT_NEAR(*lamp, 159, 2);
}

} // namespace
