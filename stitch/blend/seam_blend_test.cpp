#include "stitch/blend/seam_blend.h"

#include "stitch/blend/line_up.h"
#include "stitch/blend/seam_light.h"
#include "stitch/painted_world.h"

#include <gtest/gtest.h>

namespace {

TEST(SeamBlender, OnlyPicturesThatBelongTogetherAreBentAndShareTheirLight) {
    constexpr int kSide = 400, kRow = 100, kMixed = 50; // beside the seam
    const PaintedWorld world;
    const RECT place{0, 0, kSide, kSide};
    const struct {
        const char* name;
        int shift;
        double gain;
    } cases[] = {{"lines", 8, 1}, {"light", 0, 0.7}};
    for (const auto& c : cases)
        for (const auto& [fits, points] : {std::pair(true, 0), std::pair(false, 0), std::pair(false, 15)}) {
            SCOPED_TRACE(c.name);
            SCOPED_TRACE(points);
            StitchSession session;
            session.files.MakeFolder();
            session.finestLevel = 2;
            session.largestWidth = session.largestHeight = kSide << session.finestLevel;
            Layer a, b;
            for (Layer* layer : {&a, &b}) {
                *layer = Layer(place, 0);
                const bool isSecond = layer == &b;
                for (int y = 0; y < kSide; y++) {
                    SetRun(layer->mask.Row(y), 0, kSide);
                    for (int x = 0; x < kSide; x++) {
                        uint8_t* pixel = layer->Pixel(x, y);
                        world.LookAtWall(x - c.shift * isSecond, y, pixel);
                        for (int i = 0; i < kChannels; i++)
                            pixel[i] = uint8_t(pixel[i] * (isSecond ? c.gain : 1));
                    }
                }
            }
            const std::vector<uint8_t> before(b.Pixel(0, kRow), b.Pixel(kSide, kRow));
            ImageEntry entry;
            entry.right.fits = fits;
            entry.right.points.resize(points);
            SeamBlender(session, a, b).Blend(place, entry, true, {});
            const int beside = SeamLine(entry.composed.seam.found.words.data()).Column(kRow) + kMixed + 1;
            ASSERT_LT(beside, kSide - kMixed);
            EXPECT_EQ(std::equal(b.Pixel(beside, kRow), b.Pixel(kSide, kRow), &before[3 * beside]),
                      !fits && !points);
        }
}

TEST(SeamBlender, PicturesGoOverAsFarAsTheyAreAlike) {
    constexpr int kWidth = 100, kRows = 64, kRow = 32, kSeam = 50;
    constexpr int kNear = 7, kBeyond = 14; // the band ends between
    const struct {
        const char* name;
        int level, thing; // in one channel of the second picture, which shows something else in some columns
        SeamRows things;
        bool left, right; // whether much of the other picture is left beside the seam
        int finestLevel = 4;
    } cases[] = {{"alike", 140, 0, {}, true, true},
                 {"alike in a larger picture", 140, 0, {}, true, true, 2},
                 {"not alike", 150, 0, {}, false, false},
                 {"something else beside the seam", 140, 250, {kSeam + 4, kWidth}, true, false},
                 {"something else right at it", 140, 250, {kSeam, kSeam + 1}, false, false}};
    for (const auto& c : cases)
        for (const bool sideBySide : {true, false}) {
            SCOPED_TRACE(c.name);
            StitchSession session;
            session.finestLevel = c.finestLevel;
            SeamMeasures measures;
            measures.course = {
                {sideBySide ? RECT{0, 0, kWidth, kRows} : RECT{0, 0, kRows, kWidth}, sideBySide},
                std::vector<int>(kRows, kSeam)};
            measures.alike.resize(kRows);
            const SeamCourse course = measures.course;
            const auto look = [&](const Layer& layer, int row, int column) -> uint8_t& {
                const POINT at = course.At(row, column);
                return *layer.Pixel(at.x, at.y);
            };
            const auto shown = [&](int column) {
                return column >= c.things.first && column < c.things.last ? c.thing : c.level;
            };
            Layer a(course.overlap, 0), b(course.overlap, 0);
            for (Layer* layer : {&a, &b}) {
                std::fill_n(layer->mask.Row(0), layer->mask.Bits().size(), uint8_t{0xFF});
                for (int row = 0; row < kRows; row++)
                    for (int column = 0; column < kWidth; column++)
                        look(*layer, row, column) = uint8_t(layer == &a ? 100 : shown(column));
            }
            SeamBlender blender(session, a, b);
            blender.MeasureAlong(course.overlap, {0, kRows}, measures);
            blender.BlendAlong(course.overlap, {{}, std::make_shared<SeamMeasures>(measures)}, {});
            const auto shareOfSecond = [&](int column) {
                return double(look(b, kRow, column) - 100) / (shown(column) - 100);
            };
            EXPECT_EQ(shareOfSecond(kSeam - kBeyond) == 0, c.finestLevel == 4);
            EXPECT_EQ(shareOfSecond(kSeam - kNear) > 0.15, c.left);
            EXPECT_EQ(shareOfSecond(kSeam + kNear) < 0.85, c.right);
            EXPECT_EQ(shareOfSecond(kSeam + kBeyond) == 1, c.finestLevel == 4);
        }
}

TEST(SeamBlender, PicturesMayPartInTheMiddle) {
    constexpr int kSide = 201, kHalf = 100;
    const PaintedWorld world;
    const RECT place{0, 0, kSide, kSide};
    StitchSession session;
    session.files.MakeFolder();
    session.finestLevel = 2;
    session.largestWidth = session.largestHeight = kSide;
    Layer a(place, 0), b(place, 0);
    for (Layer* layer : {&a, &b})
        for (int y = 0; y < kSide; y++) {
            // No way leads from one half to the other.
            const bool toRight = std::abs(y - kHalf) < 10;
            SetRun(layer->mask.Row(y), toRight ? kHalf + 1 : 0, toRight ? kSide : kHalf);
            for (int x = 0; x < kSide; x++)
                world.LookAtWall(x, y, layer->Pixel(x, y));
        }
    ImageEntry entry;
    SeamBlender(session, a, b).Blend(place, entry, true, {});
    EXPECT_EQ(SeamLine(entry.composed.seam.found.words.data()).Column(kHalf), SeamLine::kNoColumn);
    for (int y = 0; y < kSide; y++)
        for (int x = 0; x < kSide; x++) {
            uint8_t before[kChannels];
            world.LookAtWall(x, y, before);
            ASSERT_TRUE(!b.mask.Get(x, y) || std::abs(*b.Pixel(x, y) - *before) <= 2) << x << " " << y;
        }
}

TEST(SeamBlender, APictureIsHiddenBeyondTheSeamWhereTheOtherOneIs) {
    constexpr int kSide = 400;
    const RECT place{0, 0, kSide, kSide};
    StitchSession session;
    session.finestLevel = 4;
    session.largestWidth = session.largestHeight = kSide;
    SeamMeasures measures;
    measures.course = {{place, true}, std::vector<int>(kSide, kSide / 2)};
    measures.shared.assign(kSide, {0, kSide, true});
    const auto shown = [&](bool ofFirst) {
        return PartThatShows(session, place, {{}, std::make_shared<SeamMeasures>(measures)}, ofFirst);
    };
    EXPECT_LT(shown(true).right, kSide);
    EXPECT_GT(shown(false).left, 0);
    measures.shared[50].takeTurns = false; // a corner that only one of them reaches
    EXPECT_TRUE(AreEqual(shown(true), place));
    EXPECT_TRUE(AreEqual(shown(false), place));
}

} // namespace
