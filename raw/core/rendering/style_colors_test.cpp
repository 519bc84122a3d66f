/*
 * Checks picture styles on inputs small enough to work out by hand: single pixels through the
 * whole stage, and two entries through the preparation alone.
 */
#include "raw/core/rendering/style_colors.h"

#include "raw/test_picture.h"

namespace raw {
namespace {

using StyleColors = PictureTest;

TEST_F(StyleColors, AnEntryTurnsItsOwnColorAndSparesTheDark) {
    Record().edits->pictureStyles = {{0, 255, 0, -90, 0, 0, 0, 0, 0, 0}};
    uint16_t pixels[] = {0, 0, 8000, 0, 0, 1000};
    PictureStyleStage(Context(), Record().edits->pictureStyles, {pixels, {2, 1}});
    // The shift of -90 is held to -30 degrees, which turns pure red to a colour with half as much
    // blue: 4000 of 8000.
    EXPECT_NEAR(pixels[0], 4000, 2); // 30 degrees at most
    EXPECT_EQ(pixels[3], 0);
}

TEST_F(StyleColors, NeighborsDivideTheCircle) {
    PictureStyleEntry entries[2] = {};
    entries[0].hue = 350;
    entries[1].hue = 60;
    PreparePictureStyles(entries);
    EXPECT_EQ(entries[0].upperHue, 5500);
    // Going down from 350, the other entry is 290 degrees away, more than half a circle. So
    // nothing limits that side and it reaches to 350 - 180 = 170.
    EXPECT_EQ(entries[0].lowerHue, 17000);
    EXPECT_EQ(entries[1].lowerHue, 35500);
}

TEST_F(StyleColors, FlatAndSolidMapsScaleTheValue) {
    for (int32_t values : {1, 2}) {
        Context().pictureStyleActive = 1;
        Context().styleLutSizeA = values;
        Context().styleLutSizeB = Context().styleLutSizeC = 2;
        // Two hues, two saturations and three numbers make 12 for each value division. Hue stays,
        // saturation is multiplied by 1024 / 1024 and value by 512 / 1024.
        ASSERT_TRUE(Context().styleLut.Allocate(values * 12));
        for (int i = 0; i < values * 12; ++i)
            Context().styleLut[i] = std::array<int16_t, 3>{0, 1024, 512}[i % 3];
        uint16_t pixel[] = {16382, 0, 0};
        PictureStyleStage(Context(), Record().edits->pictureStyles, {pixel, {1, 1}});
        EXPECT_NEAR(pixel[0], 8191, 1);
        EXPECT_EQ(pixel[1], 0);
    }
}

} // namespace
} // namespace raw
