#include "stitch/blend/seam_blend.h"

#include "stitch/blend/line_up.h"
#include "stitch/blend/seam_light.h"
#include "stitch/painted_world.h"

#include <gtest/gtest.h>

namespace {

TEST(SeamBlender, BendsOnlyPicturesThatFit) {
    constexpr int kSide = 400, kSeam = 200, kBeside = 300; // beyond what is mixed, and what shares its light
    const PaintedWorld world;
    const RECT place{0, 0, kSide, kSide};
    for (const bool fits : {true, false}) {
        SCOPED_TRACE(fits);
        StitchSession session;
        session.finestLevel = 2;
        session.largestWidth = session.largestHeight = kSide << session.finestLevel;
        Layer a, b;
        for (Layer* layer : {&a, &b}) {
            *layer = Layer(place, 0);
            for (int y = 0; y < kSide; y++) {
                SetRun(layer->mask.Row(y), 0, kSide);
                for (int x = 0; x < kSide; x++)
                    world.LookAtWall(x - 8 * (layer == &b), y, layer->Pixel(x, y));
            }
        }
        const std::vector<uint8_t> before(b.Pixel(kBeside, 100), b.Pixel(kSide, 100));
        const SeamCourse course{{place, true}, std::vector<int>(kSide, kSeam), std::vector<bool>(kSide)};
        SeamMeasures measures;
        measures.course = course;
        measures.shared = FindShared(course, a, b);
        measures.light.resize(kSide);
        measures.alike.resize(kSide);
        measures.shifts = CompareLines(course, 1, ReadCells(course, 1, a, b));
        SeamBlender(session, a, b)
            .BlendAlong(place, {{}, std::make_shared<SeamMeasures>(measures)}, fits, {});
        EXPECT_EQ(before == std::vector<uint8_t>(b.Pixel(kBeside, 100), b.Pixel(kSide, 100)), !fits);
    }
}

TEST(SeamBlender, APictureIsHiddenBeyondTheSeamWhereTheOtherOneIs) {
    constexpr int kSide = 400;
    const RECT place{0, 0, kSide, kSide};
    StitchSession session;
    session.finestLevel = 4;
    session.largestWidth = session.largestHeight = kSide;
    SeamMeasures measures;
    measures.course = {{place, true}, std::vector<int>(kSide, kSide / 2), std::vector<bool>(kSide)};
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
