/*
 * Runs the four selection operations through the suite shared by all operation classes, and checks
 * strokes pixel by pixel. The same rows feed the suite and the random moves. The two tests below
 * build small pictures of plain layers, so that each expected edge can be worked out from the
 * rectangles.
 */
#include "ops/selection/selection.h"
#include "tools/ops/test_operation_rows.h"

namespace {

// The rows have no expected layer, and each asks the fixture to select a rectangle first.
const std::vector<ClassRow> kRows = {
    EditRow("SelectSmooth", kClassSelectSmoothOper, 6).OnSelection(),
    EditRow("SelectExpand", kClassSelectExpandOper, 4).OnSelection(),
    EditRow("SelectBorder", kClassSelectBorderOper, 6).OnSelection(),
    EditRow("SelectStroke", kClassSelectStrokeOper, StrokeOperParams{4, 2, 0xFF0000, 100}).OnSelection(),
};
INSTANTIATE_TEST_SUITE_P(Selection, EveryOperationClass, testing::ValuesIn(kRows), NameOfClassRow);
const AddMoves moves(MovesOf(kRows));

TEST_F(ToolsTest, AStrokeGrowsItsLayerWithinThePicture) {
    OpenView(120, 100);
    Show(NewTestPicture(100, 80, Plain(0)));
    const ZelObject layer = AddTestLayer(picture, NewTestLayer({40, 30, 60, 50}, Plain(0x00FF00)));
    Send(picture, kPictureSetCurrentIndex, 2);
    Apply(kClassSelectStrokeOper, StrokeOperParams{5, 2, 0x0000FF, 100}); // nothing is selected
    SelectRect(picture, {2, 20, 70, 60});
    Apply(kClassSelectStrokeOper, StrokeOperParams{5, 3, 0x0000FF, 100}); // no such position
    // Neither refused stroke may leave a step behind.
    EXPECT_EQ(StepsDone(), 0);

    Apply(kClassSelectStrokeOper, StrokeOperParams{5, 2, 0x0000FF, 100});
    // A margin of 5 widens the selection to {-3, 15, 75, 65}, which contains the layer; the
    // picture's edge then cuts the left side to 0.
    EXPECT_TRUE(AreEqual(RectOfLayer(layer), {0, 15, 75, 65}));
    EXPECT_EQ(ComposedPixel(picture, 72, 40), 0xFF0000u);
    // Inside the selection but beside the old layer: the added area must stay transparent.
    EXPECT_EQ(ComposedPixel(picture, 20, 40), 0u);
    EXPECT_EQ(ComposedPixel(picture, 50, 40), 0x00FF00u);
}

TEST_F(ToolsTest, ExpandingStrokingAndShadowingKeepTheOrderOfLayers) {
    OpenView(120, 100);
    Show(NewTestPicture(100, 80, Plain(0xFFFFFF)));
    const ZelObject middle = AddTestLayer(picture, NewTestLayer({30, 20, 60, 50}, Plain(0x00FF00)));
    const ZelObject top = AddTestLayer(picture, NewTestLayer({55, 30, 80, 40}, Plain(0x0000FF)));
    Send(picture, kPictureSetCurrentIndex, 2);
    SelectRect(picture, {33, 23, 57, 47});
    // Growing by 3 makes the selection {30, 20, 60, 50}, exactly the middle layer, so the stroke
    // of 2 covers columns 28 and 29 on the left.
    EXPECT_TRUE(Apply(kClassSelectExpandOper, 3));
    EXPECT_TRUE(Apply(kClassSelectStrokeOper, StrokeOperParams{2, kStrokeOutside, 0x0000FF, 100}));
    SelectRect(picture, {0, 0, 100, 80});
    EXPECT_TRUE(Apply(kClassAddShadowOper, AddShadowParams{0, 0, 0, 8, 8, 2, 100}));

    EXPECT_EQ(Send(middle, kLayerGetIndex), 2);
    EXPECT_EQ(Send(top, kLayerGetIndex), 3);
    EXPECT_EQ(ComposedPixel(picture, 30, 35), 0x00FF00u);
    EXPECT_EQ(ComposedPixel(picture, 29, 35), 0xFF0000u);
    EXPECT_EQ(ComposedPixel(picture, 27, 35), 0xFFFFFFu);
    EXPECT_EQ(ComposedPixel(picture, 50, 55), 0u);
    EXPECT_EQ(ComposedPixel(picture, 61, 35), 0x0000FFu); // over the stroke
}

} // namespace
