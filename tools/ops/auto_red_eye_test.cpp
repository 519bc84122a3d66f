/*
 * Applies the red-eye filter to a drawn portrait and to plain grey layers. The first must lose its
 * redness in one step; the others must stay as they are while the host hears that there was
 * nothing to repair.
 */
#include "tools/redeye/test_scenes.h"
#include "tools/test_tools.h"

namespace {

// Negative when green is the stronger, so a repaired eye may fall below zero.
int RedOverGreen(uint32_t color) {
    return static_cast<int>(color >> 16) - static_cast<int>(color >> 8 & 255);
}

TEST_F(ToolsTest, RedEyesAreRepairedInOneStep) {
    redeye::Dice dice(3);
    redeye::Scene scene(490, 420, {90, 100, 105});
    const redeye::DrawnFace face(scene, dice, 0.3, 7);
    const redeye::RgbPicture portrait = scene.Photograph(dice);
    OpenView(100, 100);
    Show(NewTestPicture(portrait.width, portrait.height, [&](int x, int y) {
        const uint8_t* pixel = portrait.Bytes(x, y);
        return pixel[2] << 16 | pixel[1] << 8 | pixel[0];
    }));
    const PictureState before = State();
    // Measured half a radius below the eye's centre.
    const auto redness = [&](const auto& eye) {
        return RedOverGreen(ComposedPixel(picture, eye.x, eye.y + eye.radius / 2));
    };
    // The first eye, before the repair, sets the measure for both.
    const int wasRed = redness(face.eyes[0]);

    EXPECT_TRUE(Apply(kClassAutoRedEyeOper));

    for (const auto& eye : face.eyes)
        EXPECT_LT(redness(eye), wasRed / 3);
    ExpectOneStepSince(before);
}

TEST_F(ToolsTest, WithoutRedEyesTheHostIsTold) {
    OpenView(100, 100);
    Show(NewTestPicture(90, 90, Plain(0x808080)));
    for (int32_t depth : {kPixel24, kPixel8, kPixel32}) {
        const ZelObject layer = AddTestLayer(picture, NewTestLayer({0, 0, 90, 90}, Plain(0x808080), depth));
        Send(picture, kPictureSetCurrentIndex, Send(layer, kLayerGetIndex));
        const PictureState before = State();
        EXPECT_FALSE(Apply(kClassAutoRedEyeOper));
        EXPECT_EQ(State(), before);
    }
    // One notice for each depth: the 24-bit layer is searched in vain, the other two are turned
    // away unread.
    EXPECT_EQ(TimesHeard(kNotifyNothingToRepair), 3);
}

} // namespace
