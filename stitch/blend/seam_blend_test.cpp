#include "stitch/blend/seam_blend.h"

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
        SeamTrace seam{SeamLine(0, std::vector<uint16_t>(kSide, kSeam)).Words(),
                       std::make_shared<SeamMeasures>()};
        SeamBlender blender(session, a, b);
        blender.Measure({place, true}, place, seam, seam, fits);
        blender.BlendAlong({place, true}, place, seam, fits, {});
        EXPECT_EQ(before == std::vector<uint8_t>(b.Pixel(kBeside, 100), b.Pixel(kSide, 100)), !fits);
    }
}

} // namespace
