/*
 * Checks window parts by what they lead to: pane widths after splitter drags, the window's place
 * after area drags, the pixels of a shape's region and the position of a placed child. The fixture
 * keeps one root, which Open turns into a window; Press, Drag and Release then act on points in
 * it. The splitter tests share OpenSplit, so their two panes add up to 290 pixels, 300 less the
 * splitter's 10, unless a third pane takes its part.
 */
#include "platform/drawing/regions.h"
#include "platform/rects.h"
#include "skin/controls/plus/plus.h"
#include "skin/controls/test_controls.h"
#include "skin/engine/element_calls.h"

using testing::ElementsAre;

namespace {

// A weight instead of a length: the element takes the room that fixed ones leave.
constexpr Measure kFill = {kSizeWeighted, 1};

class WindowPartsTest : public ControlTest {
protected:
    WindowPartsTest() {
        // Has to come before NewRoot makes the first element; the destructor lets go of the window
        // and the root before it undoes this.
        Zel0InitCommonET();
        root = NewRoot();
    }
    ~WindowPartsTest() override {
        // The setting belongs to the engine and not to a window, so it would otherwise reach the
        // next test.
        Zel0ConfigEngine(kConfigRightToLeft, 0);
        DestroyWindow(window);
        root.Reset();
        Zel0UninitCommonET();
    }

    // 100, 10 and 190 pixels wide.
    void OpenSplit(Measure first, Measure second) {
        const SIZE least = {50, 0};
        Send(root, kContainerSetHorizontal, 1);
        Send(Add(root, kClassContainer, first, kFill, "first"), kElementSetMinimumSize, 0, &least);
        // Has no width but stands between the first pane and the splitter, so the pane that is
        // resized is not the splitter's direct neighbour.
        Add(root, kClassSpacer, {kSizeFixed, 0}, kFill);
        Send(Add(root, kClassSplitter, {kSizeFixed, 10}, kFill, "splitter"), kElementSetHandler, Tell);
        Send(Add(root, kClassContainer, second, kFill, "second"), kElementSetMinimumSize, 0, &least);
        Open(300, 100);
    }
    std::pair<int, int> Widths() { return {SizeOf(Find("first")).cx, SizeOf(Find("second")).cx}; }
    std::array<int, 4> Place() {
        RECT place = {};
        GetWindowRect(window, &place);
        return {place.left, place.top, WidthOf(place), HeightOf(place)};
    }
};

TEST_F(WindowPartsTest, AnOutlineMovesUntilTheRelease) {
    OpenSplit({kSizeFixed, 100}, kFill);
    constexpr uint32_t kInverted = 0x0F0F0F;
    Press(105, 50);
    Drag(295, 50);
    // The pointer moves by 190, but the second pane keeps its 50 pixels, so the outline stops at
    // 240 to 250, while the panes stay as they were.
    EXPECT_EQ(PictureOf(window).At(245, 50), kInverted);
    EXPECT_EQ(PictureOf(window).Count(kInverted), 10 * 100);
    EXPECT_EQ(Widths(), std::pair(100, 190));
    Release(295, 50);
    EXPECT_EQ(Widths(), std::pair(240, 50));
    EXPECT_EQ(PictureOf(window).Count(kInverted), 0);
    EXPECT_THAT(Codes("splitter"), ElementsAre(kNotifyPress, kNotifyPressEnded));

    Click(245, 50);
    EXPECT_THAT(Codes("splitter"), ElementsAre(kNotifyPress, kNotifyClick));

    Press(245, 50);
    Drag(100, 50);
    // Losing the activation ends the drag without a resize, and the release that follows finds
    // nothing to finish.
    SendMessageW(window, WM_ACTIVATE, WA_INACTIVE, 0);
    Release(100, 50);
    EXPECT_EQ(Widths(), std::pair(240, 50));
    EXPECT_EQ(PictureOf(window).Count(kInverted), 0);
    EXPECT_EQ(Zel0GetGValue(kSlotDrag), nullptr);
}

TEST_F(WindowPartsTest, ALiveSplitterSharesTheRoomOfTheNamedOnes) {
    // The weights add up to the 290 free pixels, so each pane starts as wide as its weight.
    OpenSplit({kSizeWeighted, 100}, {kSizeWeighted, 190});
    Send(Find("splitter"), kSplitterSetLive, 1);
    EXPECT_EQ(Send(Find("splitter"), kSplitterSetNames, "first", "second"), 0);
    Press(105, 50);
    Drag(125, 50);
    EXPECT_EQ(Widths(), std::pair(120, 170));
    Drag(0, 50);
    EXPECT_EQ(Widths(), std::pair(50, 240));
    // Distances count from the press at 105 and not from the last move: 115 gives 100 + 10,
    // although the first pane was just held at its minimum of 50.
    Drag(115, 50);
    EXPECT_EQ(Widths(), std::pair(110, 180));
    Zel0SetGValue(kSlotCapture, nullptr); // the drag is given up
    Release(115, 50);
    EXPECT_EQ(Widths(), std::pair(100, 190));
}

TEST_F(WindowPartsTest, ASplitterLeavesAThirdPaneAlone) {
    // Added before the others, so it lies at the left and shifts the splitter by its own width.
    Add(root, kClassContainer, {kSizeWeighted, 1}, kFill, "third");
    OpenSplit({kSizeWeighted, 1}, {kSizeWeighted, 1});
    // 290 pixels do not divide evenly by three, so the widths are read instead of written down.
    const int third = SizeOf(Find("third")).cx;
    const auto [first, second] = Widths();
    Press(third + first + 5, 50);
    Drag(third + first + 15, 50);
    Release(third + first + 15, 50);
    EXPECT_EQ(Widths(), std::pair(first + 10, second - 10));
    EXPECT_EQ(SizeOf(Find("third")).cx, third);
}

TEST_F(WindowPartsTest, AMirroredSplitterGrowsTheFirstToTheLeft) {
    Zel0ConfigEngine(kConfigRightToLeft, 1);
    OpenSplit({kSizeFixed, 100}, {kSizeFixed, 190});
    // The first pane lies at the right, from 200 to 300, and the splitter from 190 to 200.
    Press(195, 50);
    Drag(185, 50);
    Release(185, 50);
    EXPECT_EQ(Widths(), std::pair(110, 180));
}

TEST_F(WindowPartsTest, DragAreasMoveAndSizeTheirWindow) {
    const SIZE least = {150, 80};
    Send(root, kElementSetMinimumSize, 0, &least);
    const ZelObject area = Add(root, kClassMoveArea, kFill, {kSizeFixed, 30});
    Add(root, kClassResizeGrip, kFill, kFill);
    Open(300, 100);
    Press(10, 10);
    Drag(30, 15);
    EXPECT_THAT(Place(), ElementsAre(60, 45, 300, 100));
    // Disabled in the middle of a drag, the area ignores the rest of it, so the release at 50, 50
    // moves nothing.
    Send(area, kMoveAreaSetDisabled, 1);
    Release(50, 50);
    EXPECT_THAT(Place(), ElementsAre(60, 45, 300, 100));

    Press(290, 90);
    Drag(310, 120);
    EXPECT_THAT(Place(), ElementsAre(60, 45, 320, 130));
    // The release is a last move as well: 270 to the left and 70 up would leave 30 by 30, and the
    // root's minimum makes that 150 by 80.
    Release(20, 20);
    EXPECT_THAT(Place(), ElementsAre(60, 45, 150, 80));
    EXPECT_EQ(GetCapture(), nullptr);
}

TEST_F(WindowPartsTest, AShapeKeepsTheCornersOfItsMaskAtAnySize) {
    constexpr int kSide = 12, kWidth = 40, kHeight = 30;
    const auto isInside = [](int x, int y, int width, int height) {
        // Cuts a triangle of six pixels from each corner: in the top row x = 2 is out and x = 3 is
        // in.
        return std::min(x, width - 1 - x) + std::min(y, height - 1 - y) >= 3;
    };
    std::vector<uint8_t> mask;
    for (int i = 0; i < kSide * kSide; i++)
        mask.push_back(isInside(i % kSide, i / kSide, kSide, kSide) ? 255 : 0);
    const ObjectRef canvas = ObjectRef::New(kClassCanvas), shape = ObjectRef::New(kClassShapeBuilder);
    SetPicture(canvas, kPlaneAlpha, kClassPixelImage, {kSide, kSide}, mask.data());
    const SIZE size = {kWidth, kHeight};
    const POINT origin = {5, 7};
    Send(shape, kShapeBuild, 0, Send(canvas, kCanvasGetPicture, kPlaneAlpha));
    Send(shape, kElementSetSpec, 0, &size);
    Send(shape, kElementPlace, 0, &origin);
    const HRGN region = Send(shape, kShapeGetRegion);
    // Straight edges reach one pixel further to the right and down than the mask has them.
    for (int y = -1; y <= kHeight; y++)
        for (int x = -1; x <= kWidth; x++) {
            // isInside alone would accept points beyond the border, such as x = -1 in a middle
            // row, hence the test against the box.
            const auto has = [&](int dx, int dy) {
                return Contains(RectAt({}, size), {x - dx, y - dy}) &&
                       isInside(x - dx, y - dy, kWidth, kHeight);
            };
            if (PtInRegion(region, origin.x + x, origin.y + y))
                ASSERT_TRUE(Contains(RectAt({}, size), {x, y}) && (has(0, 0) || has(1, 0) || has(0, 1)))
                    << x << ' ' << y;
            else
                ASSERT_FALSE(has(0, 0)) << x << ' ' << y;
        }
}

TEST_F(WindowPartsTest, AFitContainerLeavesItsChildrenWhereTheyAre) {
    const ZelObject container = Add(root, kClassFitContainer, {kSizeFixed, 100}, {kSizeFixed, 80});
    const ZelObject child = Add(container, kClassButton, {kSizeFixed, 20}, {kSizeFixed, 10});
    const POINT place = {30, 40};
    Send(child, kElementPlace, 0, &place);
    Send(container, kLoaded);
    Open(300, 100);
    EXPECT_TRUE(AreEqual(RectAt(SurfacePositionOf(child), SizeOf(child)), {30, 40, 50, 50}));
}

} // namespace
