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
