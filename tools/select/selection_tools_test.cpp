/*
 * Drives the selecting tools with simulated mouse input and compares the resulting selection,
 * pixel by pixel, with a predicate that tells which pixels belong inside. A test opens a view with
 * Start, takes up a tool with UseTool, sends presses, moves and releases, and then counts the
 * wrong pixels. Where a gesture has to be undoable, a state taken beforehand goes to
 * ExpectOneStepSince. The clock stands still unless Wait moves it, so what counts as a double
 * click depends on the test and not on the speed of the machine. The last part supplies gestures
 * for a random sequence and checks no results itself.
 */
#include "tools/select/test_selecting.h"
#include "tools/test_moves.h"

namespace {

using enum SelectCombineMode;
using enum MarqueeShape;

constexpr uint32_t kOutlineTools[] = {kClassLassoTool, kClassPolygonLassoTool, kClassShapeSelectTool};

// An empty rectangle contains no point, so counting against this demands a selection without a
// single pixel.
const Inside kNothing = In({});

// ---- The marquee

using Marquee = SelectingTest;

TEST_F(Marquee, SelectsTheBoxThatItsParametersMakeOfADrag) {
    // A square takes the shorter side and stays at the press: 100 by 60 pixels become 60 by 60,
    // from x 60 to 120. Around a centre at x 30 the left edge of the picture cuts half the width
    // from 100 to 30, and the other half follows. The ratio 2 to 1 turns 100 by 100 into 100 by
    // 50. A fixed box of 200 pixels placed at x 250 moves left to 100 to fit into 300, while one
    // that is 900 high is cut to the picture's 200.
    const struct {
        MarqueeParams params;
        std::vector<POINT> drag;
        RECT selected;
        WPARAM keys = 0;
    } cases[] = {
        {{}, {{120, 90}, {20, 30}}, {20, 30, 120, 90}},
        {{}, {{350, 250}, {250, 150}}, {250, 150, 300, 200}},
        {{.shape = kSquare}, {{120, 90}, {20, 30}}, {60, 30, 120, 90}},
        {{.shape = kRounded, .cornerHeight = 9}, {{20, 30}, {50, 70}}, {20, 30, 50, 70}},
        {{.isCentred = 1}, {{30, 100}, {130, 80}}, {0, 80, 60, 120}},
        {{.width = 2, .height = 1, .keepsRatio = 1}, {{10, 10}, {110, 110}}, {10, 10, 110, 60}},
        {{.hasFixedSize = 1, .width = 200, .height = 100}, {{250, 20}}, {100, 20, 300, 120}},
        {{.isCentred = 1, .hasFixedSize = 1, .width = 21, .height = 900}, {{50, 20}}, {40, 0, 61, 200}},
        {{.shiftMakesSquare = 1}, {{10, 10}, {90, 40}}, {10, 10, 40, 40}, MK_SHIFT},
        {{.shiftMakesSquare = 1, .shiftNeedsRelease = 1}, {{10, 10}, {90, 40}}, {10, 10, 90, 40}, MK_SHIFT},
    };
    Start(NewTestPicture(300, 200));
    for (const auto& each : cases) {
        SCOPED_TRACE(&each - cases);
        const PictureState before = State();
        UseTool(kClassMarqueeSelectTool, each.params);
        DragAlong(each.drag, each.keys);
        EXPECT_EQ(CountMisselected(In(each.selected)), 0);
        EXPECT_EQ(Zel0GetGValue(kSlotCapture), nullptr);
        ExpectOneStepSince(before);
    }
    // The cases above change nothing but the selection, and that must not make the picture count
    // as modified.
    EXPECT_FALSE(Send(picture, kPictureIsModified));
}

TEST_F(Marquee, RoundsCornersInPixelsOfThePicture) {
    Start(NewTestPicture(300, 200));
    Zoom(2, 1);
    UseTool(kClassMarqueeSelectTool, MarqueeParams{.shape = kRounded, .cornerWidth = 40, .cornerHeight = 40});
    DragAlong({{21, 21}, {220, 140}});
    // At double size the pointer's 21 and 220 fall on the pixels 10 and 110 of the picture.
    EXPECT_TRUE(AreEqual(RectOf(Selection()), {10, 10, 110, 70}));
    // The four corners together lack a box of 40 by 40 less its ellipse, about 343 pixels. Had the
    // corners been measured on the screen, they would be half as large and lack about 86, far
    // outside the tolerance of 20.
    EXPECT_NEAR(CountMisselected(In({10, 10, 110, 70})), 40 * 40 * (1 - M_PI / 4), 20);
}

TEST_F(Marquee, CombinesWithTheSelection) {
    const Inside old = In({10, 10, 60, 60}), shape = In({40, 40, 90, 90});
    const std::pair<SelectCombineMode, Inside> cases[] = {
        {kReplace, shape},
        {kAdd, [&](int x, int y) { return old(x, y) || shape(x, y); }},
        {kSubtract, [&](int x, int y) { return old(x, y) && !shape(x, y); }},
        {kIntersect, [&](int x, int y) { return old(x, y) && shape(x, y); }},
        {kSubtractFromShape, [&](int x, int y) { return !old(x, y) && shape(x, y); }},
    };
    Start(NewTestPicture(300, 200));
    for (const auto& [mode, selected] : cases) {
        SCOPED_TRACE(static_cast<int>(mode));
        UseTool(kClassMarqueeSelectTool, MarqueeParams{.mode = mode});
        // Set up anew for each mode, because the drag of the round before has replaced the
        // selection and put the float down.
        Float(1, {10, 10, 60, 60});
        const PictureState before = State();
        DragAlong({{40, 40}, {90, 90}});
        EXPECT_EQ(CountMisselected(selected), 0);
        EXPECT_EQ(zelFindLayerWithFloat(Engine()), 0);
        ExpectOneStepSince(before);

        // A press and release at one point makes a null shape. Adding or subtracting it keeps the
        // result of the drag, and the other modes end with nothing selected.
        DragAlong({{5, 5}}); // no shape
        EXPECT_EQ(CountMisselected(mode == kAdd || mode == kSubtract ? selected : kNothing), 0);
    }
}

TEST_F(Marquee, SelectsAllTheInverseAndNothing) {
    Start(NewTestPicture(300, 200));
    const ZelObject tool = AddTool(kClassMarqueeSelectTool);
    Send(tool, kMarqueeCommand, control, SelectCommand::kNone);
    // No command has the value 3. Like kNone without a selection, it must not leave a step behind.
    Send(tool, kMarqueeCommand, control, static_cast<SelectCommand>(3));
    EXPECT_EQ(StepsDone(), 0);
    SelectRect(picture, {0, 0, 100, 200});
    Send(tool, kMarqueeCommand, control, SelectCommand::kInvert);
    EXPECT_EQ(CountMisselected(In({100, 0, 300, 200})), 0);
    Send(tool, kMarqueeCommand, control, SelectCommand::kAll);
    EXPECT_EQ(CountMisselected(In({0, 0, 300, 200})), 0);
    Send(tool, kMarqueeCommand, control, SelectCommand::kNone);
    EXPECT_EQ(Selection(), nullptr);
    // The steps are those of kInvert, kAll and the last kNone. SelectRect sets the selection up
    // without a step.
    EXPECT_EQ(StepsDone(), 3);
}

TEST_F(Marquee, ScrollsAfterThePointerAndKeepsItsCorner) {
    Start(NewTestPicture(450, 900), ScrollBarMode::kAlways);
    Zoom(1, 1); // gives the bars their ranges
    UseTool(kClassMarqueeSelectTool, MarqueeParams{});
    constexpr int kLowerEdge = kView.cy - kBarWidth;
    // The third point lies 30 pixels below the view, which scrolls the picture by 30, and so far
    // to the right that the scrolling stops at the end of its range. The last point, 100 and 100
    // in the view, is therefore 100 + farRight and 130 in the picture, while the corner of the
    // press stays at 50 and 60.
    DragAlong({{50, 60}, {200, kLowerEdge}, {600, kLowerEdge + 30}, {100, 100}});
    const int farRight = 450 - (kView.cx - kBarWidth);
    EXPECT_EQ(CountMisselected(In({50, 60, 100 + farRight, 130})), 0);
}

TEST_F(Marquee, RefusesAFixedSizeOfNothingAndBearsAHistoryThatTakesNothing) {
    Start(NewTestPicture(300, 200));
    Send(picture, kPictureSetUndoCapacity, 0);
    SelectRect(picture, {1, 2, 3, 4});
    // The width stays 0, so the fixed size has no area. The press is refused and the old selection
    // survives.
    const ZelObject tool = UseTool(kClassMarqueeSelectTool, MarqueeParams{.hasFixedSize = 1, .height = 9});
    EXPECT_FALSE(Tell(tool, kToolPointerDown, {50, 50}));
    EXPECT_EQ(CountMisselected(In({1, 2, 3, 4})), 0);
    UseTool(kClassMarqueeSelectTool, MarqueeParams{});
    DragAlong({{40, 40}, {90, 90}});
    EXPECT_EQ(CountMisselected(In({40, 40, 90, 90})), 0);
    // With a capacity of 0 the drag still changes the selection, but there is no step to take
    // back.
    EXPECT_FALSE(Undo());
}

// ---- The wand

using Wand = SelectingTest;

TEST_F(Wand, SelectsOneAreaOrAllOfTheColour) {
    // The first box ends where the second begins, at 60 and 50, so they share a corner but no
    // side. A contiguous search must not cross there.
    const Inside first = In({20, 20, 60, 50}), second = In({60, 50, 290, 99}); // they touch at a corner
    const Inside both = [&](int x, int y) { return first(x, y) || second(x, y); };
    // Red runs from 0x80 to 0x84 in stripes. The click at x 30 hits 0x80, as 30 % 5 is 0, and the
    // tolerance of 4 just reaches the brightest stripe.
    Start(NewTestPicture(300, 200, [&](int x, int y) { return both(x, y) ? 0x800000 + (x % 5 << 16) : 0; }));
    for (const bool isContiguous : {true, false}) {
        const PictureState before = State();
        UseTool(kClassWandSelectTool, WandParams{.isContiguous = isContiguous, .red = 4});
        Click(30, 30);
        EXPECT_EQ(CountMisselected(isContiguous ? first : both), 0);
        // The selection's rectangle has to fit what was found and not span the whole picture that
        // was searched.
        EXPECT_EQ(RectOf(Selection()).right, isContiguous ? 60 : 290);
        ExpectOneStepSince(before);
    }
}

TEST_F(Wand, FindsTheTransparencyAroundASmallLayerAndIgnoresPressesBesideThePicture) {
    Start(NewTestPicture(300, 200));
    AddTestLayer(picture, NewTestLayer({50, 50, 90, 90}, Plain(0)));
    Send(picture, kPictureSetCurrentIndex, 2);
    Float(1, {10, 10, 30, 30});
    const ZelObject tool = UseTool(kClassWandSelectTool, WandParams{.isContiguous = 1});
    const PictureState before = State();
    // The picture ends before x 300, so this press is one pixel too far. It must not even put the
    // floating layer down, which the comparison of the states would show.
    EXPECT_FALSE(Tell(tool, kToolPointerDown, {300, 10}));
    EXPECT_EQ(State(), before);
    // The current layer covers only 50 to 90, so the click meets its transparency, and everything
    // around the layer is selected.
    Click(5, 5);
    EXPECT_EQ(CountMisselected(std::not_fn(In({50, 50, 90, 90}))), 0);
    ExpectOneStepSince(before);
}

// ---- Outlines

using Outlines = SelectingTest;

// Makes an L from clicks and a freehand stretch. The presses at y 250 lie below the picture and
// count as its lower edge, 200. The shape tool adds the outline's pixels at the inner corner: 110
// in the row from x 90 to 199 and 120 in the column from y 80 to 199, less the one they share, 229
// in all.
TEST_F(Outlines, OfClicksAndDragsBecomeTheSelection) {
    const Inside corner = [](int x, int y) {
        return In({20, 30, 200, 80})(x, y) || In({20, 80, 90, 200})(x, y);
    };
    Start(NewTestPicture(300, 200));
    for (const uint32_t tool : {kClassPolygonLassoTool, kClassShapeSelectTool}) {
        const PictureState before = State();
        UseTool(tool, OutlineParams{});
        Click(20, 30);
        DragAlong({{200, 30}, {200, 80}, {90, 80}});
        ClickAround({{90, 250}, {20, 250}});
        // The second has the outline's pixels at the inner corner too.
        EXPECT_EQ(CountMisselected(corner), tool == kClassShapeSelectTool ? 110 + 120 - 1 : 0);
        EXPECT_EQ(Zel0GetGValue(kSlotCapture), nullptr);
        ExpectOneStepSince(before);
    }
}

TEST_F(Outlines, CloseOnASecondPressWithinThreePixels) {
    Start(NewTestPicture(300, 200));
    UseTool(kClassPolygonLassoTool, OutlineParams{});
    // No time passes between these clicks, so distance alone decides. From 90 to 86 is 4 pixels
    // and sets another point, while the next click is 3 away in both directions and closes the
    // outline.
    for (const POINT corner : {POINT{10, 10}, {90, 10}, {90, 90}, {86, 90}})
        Click(corner.x, corner.y);
    EXPECT_EQ(Selection(), nullptr);
    Click(83, 93);
    EXPECT_NE(Selection(), nullptr);

    UseTool(kClassPolygonLassoTool, OutlineParams{});
    // Two points make a line without area. In the mode kReplace this null shape clears the
    // selection of the outline before.
    ClickAround({{10, 10}, {90, 10}}); // encloses nothing
    EXPECT_EQ(Selection(), nullptr);
}

TEST_F(Outlines, OfTheShapeToolCloseOnItsControlsDoubleClickAndKeepTheirMode) {
    Start(NewTestPicture(300, 200));
    const OutlineParams params;
    const ZelObject tool = UseTool(kClassShapeSelectTool, params);
    DragAlong({{10, 10}, {90, 10}, {90, 90}, {10, 90}});
    // Parameters are refused while an outline is open, so the mode cannot change halfway.
    EXPECT_FALSE(Send(tool, kToolSetParams, control, &params));
    // The point sent along is 0 and 0. It must not join the outline, or the selection would reach
    // beyond the box.
    EXPECT_TRUE(Tell(tool, kToolDoubleClick, {}));
    EXPECT_EQ(CountMisselected(In({10, 10, 90, 90})), 0);
    EXPECT_FALSE(Tell(tool, kToolPointerDown, {50, 50})) << "without new parameters";
}

class Lasso : public SelectingTest {
protected:
    static constexpr double kRadius = 70;

    static double FromCentre(int x, int y) { return std::hypot(x - 150, y - 100); }
    static POINT OnCircle(int degrees) {
        const double angle = degrees * M_PI / 180;
        // The half pixels put the centre in the middle of pixel 150, 100, from which FromCentre
        // measures.
        return {ToInt(150.5 + kRadius * std::cos(angle)), ToInt(100.5 + kRadius * std::sin(angle))};
    }
};

TEST_F(Lasso, FollowsAnEdgeBetweenItsClicks) {
    Start(NewTestPicture(300, 200,
                         [](int x, int y) { return FromCentre(x, y) < kRadius ? 0xE0C040 : 0x203060; }));
    const PictureState before = State();
    UseTool(kClassLassoTool, OutlineParams{});
    std::vector<POINT> clicks;
    for (int degrees = 0; degrees < 360; degrees += 45) // straight lines would miss 1500 pixels
        clicks.push_back(OnCircle(degrees));
    ClickAround(clicks);
    // Straight lines between the eight clicks would make an octagon of about 13,859 pixels in a
    // circle of about 15,394. A count below 400 therefore shows that the outline bent along the
    // edge.
    EXPECT_LT(CountMisselected([](int x, int y) { return FromCentre(x, y) < kRadius; }), 400);
    ExpectOneStepSince(before);
}

TEST_F(Lasso, AnchorsItselfAtACornerAfterATenthOfASecond) {
    const Inside square = In({100, 50, 200, 150});
    Start(NewTestPicture(300, 200, [&](int x, int y) { return square(x, y) ? 0xFFFFFF : 0; }));
    for (const bool waits : {false, true}) {
        UseTool(kClassLassoTool, OutlineParams{});
        // Keeps the first click from forming a double click with the last one of the round before.
        Wait();
        Click(100, 50);
        if (waits)
            Wait();
        // Passes 7 pixels below the upper right corner. If time has gone by since the click, the
        // tool anchors there and the outline keeps to the square. In the round without waiting it
        // does not, and at least 400 pixels must come out wrong.
        Mouse(WM_MOUSEMOVE, 200, 57);
        ClickAround({{200, 149}, {100, 149}});
        EXPECT_EQ(CountMisselected(square) < 400, waits) << CountMisselected(square);
    }
}

TEST_F(Lasso, GoesBackToTheAnchorNearARightClick) {
    Start(NewTestPicture(300, 200, Plain(0x808080)));
    UseTool(kClassLassoTool, OutlineParams{});
    for (const POINT anchor : {POINT{20, 20}, {120, 20}, {250, 10}, {280, 180}})
        Click(anchor.x, anchor.y);
    // The nearest anchor is the one at 120, 20, so the two set after it are dropped. The clicks
    // that follow complete a box from there, with straight sides because the plain grey has no
    // edges.
    Mouse(WM_RBUTTONDOWN, 130, 30, MK_RBUTTON);
    Mouse(WM_RBUTTONUP, 130, 30);
    ClickAround({{120, 90}, {20, 90}});
    EXPECT_EQ(CountMisselected(In({20, 20, 120, 90})), 0);
}

// ---- What a gesture shows

using Gestures = SelectingTest;

TEST_F(Gestures, ShowOnlyTheirLastOutlineAndLeaveNothingWhenCancelled) {
    const std::function<ZelObject()> uses[] = {
        [&] { return UseTool(kClassMarqueeSelectTool, MarqueeParams{.shape = kEllipse}); },
        [&] { return UseTool(kClassLineTool, LineParams{.width = 5, .opacity = 100}); },
        [&] { return UseTool(kClassLassoTool, OutlineParams{}); },
        [&] { return UseTool(kClassPolygonLassoTool, OutlineParams{}); },
        [&] { return UseTool(kClassShapeSelectTool, OutlineParams{}); },
    };
    Start(NewTestPicture(300, 200, Plain(0x336699)));
    const PictureState before = State();
    const std::vector<uint32_t> clean = Shown();
    for (const auto& use : uses) {
        SCOPED_TRACE(&use - uses);
        Wait();
        const ZelObject tool = use();
        Press(20, 20);
        // The first two tools draw while the button is held. The outline tools, from index 2 on,
        // follow the pointer between clicks and need the release first.
        if (&use - uses >= 2)
            Release(20, 20);
        Tell(tool, kToolPointerMove, {150, 100});
        const std::vector<uint32_t> first = Shown();
        EXPECT_TRUE(first != clean);
        // Wanders about, also outside the picture, and returns to the first point. Any outline
        // that was not removed on the way would make the view differ.
        for (const POINT pointer : {POINT{280, 40}, {5, 190}, {390, 290}, {150, 100}})
            Tell(tool, kToolPointerMove, pointer);
        EXPECT_TRUE(Shown() == first);

        Send(control, kElementInput, Input::kDeactivated);
        // The gesture ended with the deactivation, so the release that still arrives finds nothing
        // to finish.
        EXPECT_FALSE(Tell(tool, kToolPointerUp, {150, 100}));
        Release(150, 100);
        EXPECT_TRUE(Shown() == clean);
        EXPECT_EQ(State(), before);
    }
}

// ---- Moving

using Moving = SelectingTest;

TEST_F(Moving, TakesTheSelectionAlongAndPutsItsPixelsDown) {
    Start(NewTestPicture(300, 200));
    const std::vector<uint32_t> pixels = ComposedPixels(picture);
    Float(1, {10, 10, 60, 60});
    const PictureState before = State();
    UseTool(kClassElementMoveTool);
    DragAlong({{20, 20}, {100, 30}, {350, 50}});
    // The pointer's x of 350 counts as 300, the edge of the picture. The selection thus moves by
    // 280 and 30, and may itself reach past the edge, to 340.
    EXPECT_TRUE(AreEqual(RectOf(Selection()), {290, 40, 340, 90}));
    EXPECT_TRUE(ComposedPixels(picture) == pixels);
    ExpectOneStepSince(before);

    // A press inside without a move and a drag that begins beside the selection change nothing,
    // now that no layer floats. The count of steps stays at 1.
    DragAlong({{295, 50}});
    DragAlong({{5, 5}, {50, 50}});
    EXPECT_EQ(StepsDone(), 1);
}

TEST_F(Moving, IsTakenBackByACancelAndAPressBesideItCanBeUndone) {
    Start(NewTestPicture(300, 200));
    Float(1, {10, 10, 60, 60});
    const PictureState before = State();
    UseTool(kClassElementMoveTool);
    Press(20, 20), Drag(100, 30);
    Send(control, kElementInput, Input::kDeactivated);
    Release(100, 30);
    EXPECT_EQ(State(), before);
    // This press beside the selection still finds the layer floating and puts it down, which is a
    // change and so needs a step.
    Click(200, 100);
    ExpectOneStepSince(before);
}

// ---- In the long random sequence

SelectCombineMode AnyMode(RandomSequence& test) {
    // Leaves out kSubtractFromShape, whose value is 4.
    return static_cast<SelectCombineMode>(test.Between(0, 3));
}

const AddMoves moves({
    [](RandomSequence& test) {
        test.UseTool(kClassMarqueeSelectTool,
                     MarqueeParams{.shape = static_cast<MarqueeShape>(test.Between(0, 4)),
                                   .mode = AnyMode(test),
                                   .isCentred = test.Between(0, 1),
                                   .cornerWidth = 20,
                                   .cornerHeight = 10});
        test.DragSomewhere();
    },
    [](RandomSequence& test) {
        test.UseTool(kClassWandSelectTool, WandParams{AnyMode(test), test.Between(0, 1), 40, 30, 20});
        test.DragSomewhere();
    },
    [](RandomSequence& test) {
        const ZelObject tool = test.UseTool(kOutlineTools[test.Between(0, 2)], OutlineParams{AnyMode(test)});
        // Holds the clock still, so that the two clicks at one place below make a double click in
        // every run of the sequence. The 0 at the end lets go of it again, as the destructor of
        // SelectingTest does.
        SetTickCountForTests(1);
        test.DragSomewhere();
        test.DragSomewhere();
        const POINT last = test.Somewhere();
        test.Click(last.x, last.y);
        test.Click(last.x, last.y);
        // Ends an outline that the clicks may have left open, before the next move takes up
        // another tool.
        Send(tool, kToolCancel);
        SetTickCountForTests(0);
    },
    [](RandomSequence& test) {
        test.UseTool(kClassElementMoveTool);
        test.DragSomewhere();
    },
});

} // namespace
