// What the painting and retouching brushes leave.
#include "platform/system/clock.h"
#include "tools/brushes/test_strokes.h"

namespace {

// A COLORREF has blue in its high byte, while At has red there, so this paint reads back as
// 0x0000FF.
constexpr COLORREF kBluePaint = 0xFF0000;

class Painting : public StrokeTest {
protected:
    // Larger than one tile of 256 both ways, so that strokes can cross tile borders.
    Painting() { Show(NewTestPicture(560, 300, Plain(kGrey))); }

    intptr_t Pen(ZelObject tool, int thousandths, POINT point) {
        return Send(tool, kToolStrokeInput, thousandths, &point);
    }
};

TEST_F(Painting, ANewBrushLeavesOneFaintRedDab) {
    UseTool(kClassPaintBrushTool);
    Click(50, 60);
    // The first opacity is 100 of 255: over a grey of 128, red rises to 177 and the others fall to
    // 77.
    EXPECT_EQ(At(50, 60), 0xB14D4Du);
    EXPECT_EQ(At(49, 60), At(51, 60));
    EXPECT_EQ(At(50, 58), At(50, 62));
    EXPECT_EQ(At(53, 60), kGrey);
}

TEST_F(Painting, DabsShowWithARefresh) {
    const ZelObject tool = UseTool(kClassPencilTool, PaintToolParams{4, 100, kBluePaint});
    Press(20, 20);
    Drag(400, 20);
    EXPECT_EQ(Screen().At(20, 20), 0x0000FFu);
    // The drag waits for a refresh to render it, while the press showed at once.
    EXPECT_EQ(At(300, 20), kGrey);
    Tell(tool, kToolRefresh);
    EXPECT_EQ(Screen().At(300, 20), 0x0000FFu);
    Drag(400, 90);
    // Cancelling ends the stroke instead of dropping it, so the waiting dabs are painted.
    Tell(tool, kToolCancel);
    EXPECT_EQ(At(400, 90), 0x0000FFu);
    Undo();
    EXPECT_EQ(Screen().At(300, 20), kGrey);
}

TEST_F(Painting, OpacityLimitsAStrokeHoweverOftenItPasses) {
    for (int32_t isLocked : {0, 1}) {
        SetPropertyOf(LayerAt(1), kLayerCoverageLock, isLocked);
        const ZelObject tool = UseTool(kClassPaintBrushTool, PaintToolParams{10, 50, kBluePaint});
        Press(200, 50);
        for (int x : {300, 200, 300, 200}) {
            Drag(x, 50);
            // Renders the passes one by one, so that the limit is tested and not just the union
            // within one mask.
            Tell(tool, kToolRefresh);
        }
        Release(200, 50);
        // At opacity 128, Over::Mix rounds down for the unlocked layer: 128 * 127 / 255 = 63.75
        // gives 0x3F. The locked one goes through the product tables and ends at 0x40.
        EXPECT_EQ(At(256, 50), isLocked ? 0x4040C0u : 0x3F3FBFu);
        Undo();
    }
}

TEST_F(Painting, ARadiusOfNothingPaintsNothing) {
    const ZelObject tool = UseTool(kClassPencilTool, PaintToolParams{.radius = 0});
    EXPECT_EQ(Tell(tool, kToolPointerDown, {50, 50}), 1);
    EXPECT_EQ(Tell(tool, kToolPointerUp), 1);
    EXPECT_EQ(StepsDone(), 0);
}

TEST_F(Painting, TheHostsTipIsCopied) {
    // Two rows of three pixels; the 9 in fourth place is padding, which must not be painted.
    uint8_t shape[] = {255, 0, 0, 9, 0, 0, 255, 9};
    const TipMaskRecord tip = {kBlockTopDown, shape, {5, 5, 8, 7}, kPixel8, 4};
    UseTool(kClassPencilTool, PaintToolParams{20, 100, 0, 1, &tip});
    // A tool that still read the host's array would now paint nothing.
    std::ranges::fill(shape, 0);
    Click(50, 50);
    EXPECT_EQ(std::ranges::count(ComposedPixels(picture), 0), 2);
    // The tip's middle is (1, 1), so its corner falls on (49, 49).
    EXPECT_EQ(At(49, 49) + At(51, 50), 0u);
}

TEST_F(Painting, APenPressesOnOpacityRadiusOrFlow) {
    const PaintToolParams black = {10, 100, 0};
    int x = 0;
    for (uint32_t toolClass : {kClassPaintBrushTool, kClassPencilTool, kClassAirbrushTool}) {
        const ZelObject tool = UseTool(toolClass, black);
        EXPECT_EQ(Pen(tool, 0, {}), 0);
        EXPECT_EQ(Pen(tool, 500, {x += 50, 50}), 1);
        EXPECT_EQ(Tell(tool, kToolPointerMove, {x, 90}) + Tell(tool, kToolPointerUp), 0);
        EXPECT_EQ(Pen(tool, 0, {}), 1);
    }
    EXPECT_EQ(At(50, 50), 0x404040u);
    // Half pressure halves the pencil's radius of 10: 3 pixels off is painted, 7 is not.
    EXPECT_EQ(At(103, 50), 0u);
    EXPECT_EQ(At(107, 50), kGrey);
    EXPECT_EQ(At(150, 50), 0x404040u);
}

TEST_F(Painting, TheAirbrushSpraysWhileItRests) {
    const ZelObject tool = UseTool(kClassAirbrushTool, PaintToolParams{10, 100, 0});
    const auto shadeAt = [&](uint64_t milliseconds) {
        SetTickCountForTests(milliseconds);
        Tell(tool, kToolRefresh);
        return At(50, 50) & 255;
    };
    Press(50, 50);
    EXPECT_EQ(shadeAt(1000), 63u);
    // Exactly 300 milliseconds is not enough. One more sprays again at the peak of 128, and 63 *
    // 127 / 255 gives 31.
    EXPECT_EQ(shadeAt(1300), 63u);
    EXPECT_EQ(shadeAt(1301), 31u);
    // After a move, even to the same place, the next refresh just starts the wait.
    Tell(tool, kToolPointerMove, {50, 50});
    EXPECT_EQ(shadeAt(2000), 31u);
    SetTickCountForTests(0);
}

TEST_F(Painting, ARefusedPressLastsUntilItsRelease) {
    AddLayer(NewTestLayer({0, 0, 9, 9}, Plain(0), kPixel32));
    const ZelObject tool = UseTool(kClassPencilTool);
    EXPECT_EQ(Tell(tool, kToolPointerDown), 0);
    // This layer would take paint, but the refusal holds until the release.
    Send(picture, kPictureSetCurrentIndex, 1);
    EXPECT_EQ(Tell(tool, kToolPointerDown) + Tell(tool, kToolPointerMove), 0);
    EXPECT_EQ(Tell(tool, kToolPointerUp), 1);
    EXPECT_EQ(Tell(tool, kToolPointerDown), 1);
}

TEST_F(Painting, ASmallLayerGrowsUnlessItsCoverageIsLocked) {
    ZelLayer* small = AddLayer(NewTestLayer({100, 100, 150, 150}, Plain(0x00FF00)));
    UseTool(kClassPencilTool, PaintToolParams{4, 100, kBluePaint});
    for (int32_t isLocked : {1, 0}) {
        SetPropertyOf(small, kLayerCoverageLock, isLocked);
        const PictureState before = State();
        Stroke({{120, 120}, {300, 120}});
        EXPECT_EQ(At(130, 120), 0x0000FFu);
        // A locked layer is painted up to its edge; an unlocked one grows, and what is new but
        // unpainted stays transparent.
        EXPECT_EQ(At(200, 120), isLocked ? kGrey : 0x0000FFu);
        EXPECT_EQ(At(130, 140), 0x00FF00u);
        EXPECT_EQ(At(200, 140), kGrey);
        ExpectOneStepSince(before);
        Undo();
    }
}

TEST_F(Painting, WhereALayerHasNoBlocksItStaysTransparent) {
    UseTool(kClassPencilTool, PaintToolParams{4, 100, kBluePaint});
    ZelLayer* layer = AddEmptyLayer({0, 0, 560, 300});
    for (bool hasFirstBlock : {false, true}) {
        // Undo has put the original layer back, so `layer` is again the one in the picture.
        if (hasFirstBlock)
            FillPixels(layer, {0, 0, 256, 256}, 0x00FF00);
        const PictureState before = State();
        Stroke({{200, 50}, {300, 50}});
        EXPECT_EQ(At(220, 50), 0x0000FFu);
        EXPECT_EQ(At(280, 50), 0x0000FFu);
        EXPECT_EQ(At(220, 90), hasFirstBlock ? 0x00FF00u : kGrey);
        EXPECT_EQ(At(280, 90), kGrey);
        ExpectOneStepSince(before);
        Undo();
    }
}

TEST_F(Painting, UndoHoldsOnlyTheTilesThatAStrokePassed) {
    UseTool(kClassPencilTool, PaintToolParams{4, 100, kBluePaint});
    Stroke({{20, 20}, {20, 280}, {540, 280}});
    // This pixel's tile, 256 to 511 across and 0 to 255 down, is off the stroke's path, so undo
    // must leave the new value there.
    FillPixels(LayerAt(1), {300, 100, 301, 101}, 0); // within the stroke's bounds
    Undo();
    EXPECT_EQ(At(300, 280), kGrey);
    EXPECT_EQ(At(300, 100), 0u);
}

TEST_F(Painting, ATurnedLayerKeepsItsOutline) {
    // Turns by about 37 degrees: the square's centre (50, 50) lands on (110, 90), and its bounds
    // are 40 to 180 across and 20 to 160 down.
    const TransformMatrix turn = {{0.8, 0.6, 0, -0.6, 0.8, 0, 100, 20, 1}};
    const ObjectRef upright = NewTestLayer({0, 0, 100, 100}, Plain(0x00FF00));
    AddLayer(ObjectRef::Take(ElementOfLayer(zelTransform(Send(upright, kLayerGetHandle), &turn, 0, 0))));
    const PictureState before = State();
    UseTool(kClassEraserTool, EraserParams{8});
    Click(110, 90);
    EXPECT_EQ(At(110, 90), kGrey);
    EXPECT_EQ(At(110, 60), 0x00FF00u);
    // Within those bounds but outside the turned square, so it would turn green if the outline
    // were lost.
    EXPECT_EQ(At(45, 25), kGrey);
    ExpectOneStepSince(before);
}

TEST_F(Painting, AGreyLayerGetsTheColoursGrey) {
    ZelLayer* grey = AddLayer(NewTestLayer({0, 0, 560, 300}, Plain(0), kPixel8));
    UseTool(kClassSoftBrushTool, SoftBrushParams{5, 255, 0x00FF00});
    Click(50, 50);
    EXPECT_EQ(LevelOf(grey, 50, 50), 150);
}

TEST_F(Painting, TheColourBrushLightensOrDarkensOnce) {
    for (auto [lightens, expected] : {std::pair{1, 0xC0C0C0u}, {0, 0x414141u}}) {
        UseTool(kClassColorBrushTool, ColorBrushParams{.radius = 8, .strength = 50, .lightens = lightens});
        // The way back over the same pixels must not add a second helping: 128 goes to 192 or 65
        // and stays.
        Stroke({{40, 50}, {60, 50}, {40, 50}});
        EXPECT_EQ(At(50, 50), expected);
        Undo();
    }
}

TEST_F(Painting, TheEraserLowersTheAlphaOrPaintsWhereThatIsLocked) {
    UseTool(kClassEraserTool, EraserParams{.radius = 8, .opacity = 50, .color = kBluePaint});
    Stroke({{40, 50}, {60, 50}});
    // Asked for after the stroke, which may have put a copy in the layer's place.
    ZelLayer* mask = MaskOf(LayerAt(1));
    EXPECT_EQ(LevelOf(mask, 50, 50), 127);
    EXPECT_EQ(LevelOf(mask, 50, 70), 255);
    SetPropertyOf(LayerAt(1), kLayerCoverageLock, 1);
    Click(200, 50);
    EXPECT_EQ(At(200, 50), 0x4040C0u);
}

TEST_F(Painting, BlurAndSharpenReadTheirNeighboursAcrossTilesAndRepeatTheEdge) {
    Show(NewTestPicture(300, 100, [](int x, int) { return x == 256 || x == 0 ? 0x646464 : 0x464646; }));
    UseTool(kClassBlurBrushTool, BlurBrushParams{.radius = 8, .strength = 50, .sharpens = 1});
    Click(256, 50);
    // The mean of three 100s and six 70s is 80; sharpening by 50 moves 100 to 110 and 70 to 65.
    EXPECT_EQ(At(256, 50) & 255, 110u);
    EXPECT_EQ(At(255, 50) & 255, 65u);
    UseTool(kClassBlurBrushTool, BlurBrushParams{.radius = 8});
    Click(0, 0);
    // The column beyond the edge repeats the 100: (6 * 100 + 3 * 70) / 9 = 90.
    EXPECT_EQ(At(0, 0) & 255, 90u);
}

TEST_F(Painting, SmudgingDragsAFadingTrail) {
    Show(NewTestPicture(300, 100, [](int x, int) { return x < 100 ? 0xFFFFFF : 0; }));
    UseTool(kClassSmudgeTool, SmudgeParams{.radius = 10});
    const std::vector<uint32_t> old = ComposedPixels(picture);
    Click(98, 3);
    // The tip lies across the white edge, yet without a movement there is nothing to drag.
    EXPECT_EQ(ComposedPixels(picture), old);
    Stroke({{90, 50}, {200, 50}});
    EXPECT_GT(At(102, 50) & 255, 100u);
    EXPECT_GT(At(102, 50), At(112, 50));
    EXPECT_EQ(At(102, 70), 0u);
}

} // namespace
