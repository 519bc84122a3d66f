// The tools that change the view and not the picture.
#include "viewpane/test_view.h"
#include "viewpane/tools/tool_base.h"
#include "viewpane/tools/zooming.h"

namespace {

using namespace viewpane;
using testing::FieldsAre;

// Plays mouse gestures on an open view and checks the zoom, the origin, the bars or the colours on
// the screen after them; the step functions alone are called without a view. A test opens the
// view, shows a picture and only then selects a tool. Expected points follow from the sizes chosen
// at its start, so a change of one size changes them too.
TEST_F(ViewTest, PanningStopsAtTheEdges) {
    OpenView(400, 300);
    Show(NewTestPicture(600, 500));
    UseTool(kClassPanTool);
    Press(200, 200), Drag(150, 180);
    EXPECT_EQ(Screen().At(0, 0), PlaceColor(50, 20));
    // The drag asks for an origin of (700, -700). The picture is 200 wider than the view, so x
    // stops at 200, and y stops at 0.
    Drag(-500, 900); // outside the window
    EXPECT_THAT(OriginOf(control), FieldsAre(200, 0));
    Release(-500, 900);
    Mouse(WM_MOUSEMOVE, 10, 10);
    EXPECT_THAT(OriginOf(control), FieldsAre(200, 0));
    EXPECT_EQ(Zel0GetGValue(kSlotCapture), nullptr);

    // The hidden bar still stands at 200.
    const POINT byHost = {190, 0};
    Send(control, kImageControlSetOrigin, 0, &byHost);
    // From 190 the drag goes 10 on to 200, where the bar already stands, and the view has to move
    // all the same.
    Press(100, 100), Drag(90, 100), Release(90, 100);
    EXPECT_THAT(OriginOf(control), FieldsAre(200, 0));
}

TEST_F(ViewTest, PanningMovesTheBarsAndLeavesWhatFits) {
    OpenView(400, 300, Drawn::kBySkin, ScrollBarMode::kWhenNeeded);
    Show(NewTestPicture(1000, 100));
    const ZoomParams same = {nullptr, {1, 1}};
    Send(control, kImageControlApply, kClassZoomOper, &same);
    Settle();
    UseTool(kClassPanTool);
    Press(300, 200), Drag(100, 100), Release(100, 100);
    // The height fits, so y ignores the drag: with 288 rows left above the bar, (100 - 288) / 2 is
    // -94.
    EXPECT_THAT(OriginOf(control), FieldsAre(200, -94));
    EXPECT_EQ(Send(Find("Imgc_Internal_HoriScroll"), kScrollGetPosition), 200);
}

TEST(ZoomSteps, GoThroughWholeRatiosWithinTheLimit) {
    // 5:2 and 9:10 lie between whole ratios, and the last two cases stay put at the limits.
    const struct {
        ZoomFactor from, in, out;
    } cases[] = {
        {{1, 1}, {2, 1}, {1, 2}},    {{3, 1}, {4, 1}, {2, 1}},  {{1, 3}, {1, 2}, {1, 4}},
        {{5, 2}, {3, 1}, {2, 1}},    {{9, 10}, {1, 1}, {1, 2}}, {{16, 1}, {16, 1}, {15, 1}},
        {{1, 16}, {1, 15}, {1, 16}},
    };
    for (const auto& each : cases) {
        EXPECT_THAT(OneStepIn(each.from), FieldsAre(each.in.numerator, each.in.denominator));
        EXPECT_THAT(OneStepOut(each.from), FieldsAre(each.out.numerator, each.out.denominator));
    }
}

TEST_F(ViewTest, ClicksZoomAboutTheirPoint) {
    OpenView(400, 300);
    Show(NewTestPicture(2000, 2000));
    UseTool(kClassZoomRectTool);
    // A box of 5 by 5 is below the least side and counts as a click at the point of release.
    Press(380, 280), Drag(385, 285), Release(385, 285);
    EXPECT_THAT(ZoomOf(control), FieldsAre(2, 1));
    EXPECT_THAT(Converted(control, kImageControlViewToPicture, POINT{200, 150}), FieldsAre(385, 285));
    UseTool(kClassZoomOutTool);
    Click(200, 150);
    EXPECT_EQ(Screen().At(200, 150), PlaceColor(385, 285));
}

TEST_F(ViewTest, ARectangleComesToFillTheView) {
    OpenView(400, 300);
    Show(NewTestPicture(2000, 2000));
    UseTool(kClassZoomRectTool);
    // Dragged up and to the left, the box is still 100 by 75, and 400 / 100 gives 4:1.
    Press(300, 200), Drag(200, 125), Release(200, 125);
    EXPECT_THAT(ZoomOf(control), FieldsAre(8000, 2000));
    // The middle row (125 + 200) / 2 is cut to 162, so the top row is (162 * 4 - 150) / 4, cut to
    // 124.
    EXPECT_THAT(Converted(control, kImageControlViewToPicture, POINT{0, 0}), FieldsAre(200, 124));
    // These 20 pixels cover 5 of the picture; filling the view would take 60:1, so the limit of
    // 16:1 holds.
    Press(10, 10), Drag(30, 30), Release(30, 30);
    EXPECT_THAT(ZoomOf(control), FieldsAre(32000, 2000));
}

TEST_F(ViewTest, ARectangleScrollsTheViewOrAsksTheHostTo) {
    OpenView(412, 312, Drawn::kBySkin, ScrollBarMode::kWhenNeeded);
    Show(NewTestPicture(2000, 2000));
    const ZoomParams same = {nullptr, {1, 1}};
    Send(control, kImageControlApply, kClassZoomOper, &same);
    Settle();
    UseTool(kClassZoomRectTool);
    // The bars leave a view 400 wide, which 600 passes by 200.
    Press(0, 100), Drag(600, 200);
    EXPECT_THAT(OriginOf(control), FieldsAre(200, 0));
    Release(600, 200); // 800 pixels of the picture
    EXPECT_THAT(ZoomOf(control), FieldsAre(1000, 2000));

    Send(control, kImageControlUseScrollBars, 0);
    Settle();
    const POINT before = OriginOf(control);
    // Without bars the view is 412 wide again, so 432 asks for 20 more.
    Press(100, 100), Drag(432, 200);
    EXPECT_THAT(heard, testing::Contains(Heard{kNotifyDragPosition, before.x + 20}));
    EXPECT_EQ(OriginOf(control).x, before.x);
}

} // namespace
