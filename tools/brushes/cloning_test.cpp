// The clone stamp and the healing brush.
#include "tools/base/picture_edit.h"
#include "tools/brushes/test_strokes.h"

namespace {

class Cloning : public StrokeTest {
protected:
    Cloning() { Show(NewTestPicture(560, 300)); }
};

// The source (50, 60) and the first press (150, 70) fix an offset of (100, 10), so (280, 70) shows
// (180, 60). For the click at (400, 200) an aligned stamp keeps that offset and reads (300, 190),
// while the other starts at (50, 60) again.
TEST_F(Cloning, StrokesStartAtTheSourceOrKeepTheirOffset) {
    for (int32_t isAligned : {0, 1}) {
        UseTool(kClassCloneStampTool, CloneStampParams{.radius = 10, .isAligned = isAligned});
        SetSource(50, 60);
        EXPECT_EQ(StepsDone(), 0);
        Stroke({{150, 70}, {300, 70}});
        Click(400, 200);
        EXPECT_EQ(At(150, 70), PlaceColor(50, 60));
        EXPECT_EQ(At(280, 70), PlaceColor(180, 60));
        EXPECT_EQ(At(400, 200), isAligned ? PlaceColor(300, 190) : PlaceColor(50, 60));
        Undo(), Undo();
    }
}

// The offset is only (30, 0), so when the tip reaches 180 its source at 150 has been painted over
// already. Reading the live layer would carry painted pixels along.
TEST_F(Cloning, AStrokeDoesNotCloneItself) {
    for (int32_t samplesMerged : {0, 1}) {
        const ZelObject tool =
            UseTool(kClassCloneStampTool, CloneStampParams{.radius = 10, .samplesMerged = samplesMerged});
        SetSource(50, 60);
        Press(80, 60);
        for (int x = 100; x <= 200; x += 20) {
            Drag(x, 60);
            Tell(tool, kToolRefresh);
        }
        Release(200, 60);
        EXPECT_EQ(At(180, 60), PlaceColor(150, 60));
        Undo();
    }
}

TEST_F(Cloning, WithoutASourceTheHostIsTold) {
    for (uint32_t toolClass : {kClassCloneStampTool, kClassHealingBrushTool}) {
        // Cleared for each class, as the count of 2 below holds for one tool: once with no source
        // yet, once after it was forgotten.
        heard.clear();
        const ZelObject tool = UseTool(toolClass);
        EXPECT_EQ(Tell(tool, kToolPointerDown, {90, 90}), 0);
        SetSource(50, 60);
        Send(tool, kToolForgetSource, 0, control);
        EXPECT_EQ(Tell(tool, kToolPointerDown, {90, 90}), 0);
        EXPECT_EQ(TimesHeard(kNotifySourceMissing), 2);
        EXPECT_EQ(StepsDone(), 0);
    }
}

TEST_F(Cloning, AGreyLayerCanBeTheSourceOfHealing) {
    AddLayer(NewTestLayer({0, 0, 100, 100}, Plain(0x55), kPixel8));
    const ZelObject tool = UseTool(kClassHealingBrushTool);
    SetSource(50, 60);
    Send(picture, kPictureSetCurrentIndex, 1);
    EXPECT_EQ(Tell(tool, kToolPointerDown, {90, 90}), 1);
    EXPECT_EQ(TimesHeard(kNotifySourceMissing) + TimesHeard(kNotifyPictureChanged), 0);
    Tell(tool, kToolPointerUp, {90, 90});
}

// The offset is (150, 50). The grey layer ends before column 60, so (205, 100) reads column 55 and
// turns grey, while (210, 100) reads column 60 and keeps its colour although the stroke passes
// over it.
TEST_F(Cloning, WhatTheSourceLacksIsNotPainted) {
    AddLayer(NewTestLayer({40, 40, 60, 60}, Plain(0x55), kPixel8));
    UseTool(kClassCloneStampTool, CloneStampParams{.radius = 10});
    SetSource(50, 50);
    Send(picture, kPictureSetCurrentIndex, 1);
    Stroke({{200, 100}, {260, 100}});
    EXPECT_EQ(At(205, 100), 0x555555u);
    EXPECT_EQ(At(210, 100), PlaceColor(210, 100));
}

TEST_F(Cloning, TheCornersOfATurnedLayerStayTransparent) {
    // With row vectors the corners of the square go to (100, 20), (170, 90), (100, 160) and (30,
    // 90). So (40, 30) is in the bounds of the layer but outside the square, and (100, 90) is its
    // centre.
    const TransformMatrix turn = {{0.7, 0.7, 0, -0.7, 0.7, 0, 100, 20, 1}};
    const ObjectRef square = NewTestLayer({0, 0, 100, 100}, Plain(0x123456));
    AddLayer(ObjectRef::Take(ElementOfLayer(zelTransform(Send(square, kLayerGetHandle), &turn, 1, 0))));
    ASSERT_TRUE(tools::HasOutlineMask(LayerAt(2)));
    UseTool(kClassCloneStampTool, CloneStampParams{.radius = 10});
    SetSource(40, 30);
    Send(picture, kPictureSetCurrentIndex, 1);
    // The offset (260, 70) makes (300, 100) read the empty corner and (360, 160) the centre.
    Stroke({{300, 100}, {370, 170}});
    EXPECT_EQ(At(300, 100), PlaceColor(300, 100));
    EXPECT_EQ(At(360, 160), 0x123456u);

    const LooseLayer grown = tools::CopyLayerToRect(LayerAt(2), {0, 0, 560, 300});
    EXPECT_EQ(LevelOf(MaskOf(grown), 40, 30), 0);
    EXPECT_EQ(LevelOf(MaskOf(grown), 100, 90), 255);

    Send(picture, kPictureSetCurrentIndex, 2);
    UseTool(kClassWandSelectTool, WandParams{.isContiguous = 1});
    Click(40, 30);
    EXPECT_TRUE(AreEqual(RectOfLayer(Send(picture, kPictureGetSelection)), {0, 0, 560, 300}));
}

TEST_F(Cloning, UndoFollowsALayerThatWasMovedWithoutAStep) {
    const PictureState before = State();
    UseTool(kClassCloneStampTool, CloneStampParams{.radius = 10});
    SetSource(50, 60);
    Stroke({{150, 70}, {300, 70}});
    // Moves the layer by (30, 20) at the same size and past the history. Undo has to restore the
    // pixels in the moved layer, which goes back only afterwards.
    SetPropertyOf(LayerAt(1), kLayerRect, RECT{30, 20, 590, 320});
    Undo();
    SetPropertyOf(LayerAt(1), kLayerRect, RECT{0, 0, 560, 300});
    EXPECT_EQ(State(), before);
}

TEST_F(Cloning, TheSourceOutlastsAnotherUserOfTheModule) {
    UseTool(kClassCloneStampTool, CloneStampParams{.radius = 10});
    SetSource(50, 60);
    BrushworkInit();
    BrushworkUninit();
    Click(400, 200);
    EXPECT_EQ(At(400, 200), PlaceColor(50, 60));
}

TEST_F(Cloning, AllLayersAreSampledOntoANewOne) {
    // The offset (150, 50) makes (200, 100) read (50, 50), left of this layer, and (230, 100) read
    // (80, 50) within it.
    AddLayer(NewTestLayer({60, 40, 100, 80}, Plain(0x123456)));
    AddEmptyLayer({0, 0, 560, 300});
    UseTool(kClassCloneStampTool, CloneStampParams{.radius = 10, .samplesMerged = 1});
    SetSource(50, 50);
    const PictureState before = State();
    Stroke({{200, 100}, {260, 100}});
    EXPECT_EQ(At(200, 100), PlaceColor(50, 50));
    EXPECT_EQ(At(230, 100), 0x123456u);
    EXPECT_EQ(At(230, 150), PlaceColor(230, 150));
    ExpectOneStepSince(before);
}

TEST_F(Cloning, AllLayersIncludeTheFloatingOne) {
    SelectRect(picture, {40, 40, 100, 80});
    tools::PictureEdit edit(tools::Site::OfControl(control));
    edit.LiftSelection(1);
    edit.Record(kClassElementMoveTool);
    UseTool(kClassCloneStampTool, CloneStampParams{.radius = 3, .samplesMerged = 1});
    SetSource(50, 50);
    Click(85, 60);
    EXPECT_EQ(At(85, 60), PlaceColor(50, 50));
}

TEST_F(Cloning, TheSourceMayBeAnotherPicture) {
    const ZelObject tool = UseTool(kClassCloneStampTool, CloneStampParams{.radius = 10});
    SetSource(50, 60);
    Show(NewTestPicture(200, 200, Plain(kGrey)));
    Click(100, 100);
    EXPECT_EQ(At(100, 100), PlaceColor(50, 60));

    UseTool(kClassCloneStampTool, CloneStampParams{.radius = 10, .usesSourcePicture = 1});
    // The stamp's source is still set, but with usesSourcePicture only a source picture counts,
    // and none has been given.
    EXPECT_EQ(Tell(tool, kToolPointerDown, {20, 20}), 0);
    Send(tool, kToolSetSourcePicture, 0, NewTestPicture(90, 90, Plain(0x123456)));
    Press(20, 20);
    ObjectRef::New(kClassCloneStampTool).Reset(); // takes the source picture with it
    // The running stroke goes on with the reference it took at the press.
    Drag(40, 20);
    Release(40, 20);
    EXPECT_EQ(At(35, 20), 0x123456u);
}

// ---- Healing

int Grain(int x, int y) {
    // Blocks of two by two pixels alternate between 0 and 12: (2, 0) gives 12, (2, 2) gives 0.
    return (x / 2 + y / 2) % 2 * 12;
}

// Dark on the left, bright on the right, of one texture.
uint32_t Wall(int x, int y) {
    // The sum is repeated in all three channels, with 0x20 more in the blue one: (0, 0) is
    // 0x482828. The highest level, 182 + 32 = 214, still fits a byte.
    return static_cast<uint32_t>((x < 150 ? 40 : 170) + Grain(x, y)) * 0x010101 + 0x200000;
}

uint32_t StainedWall(int x, int y) {
    // Eleven pixels each way: columns 251 to 261 and rows 95 to 105.
    return std::abs(x - 256) < 6 && std::abs(y - 100) < 6 ? 0x0000FF : Wall(x, y);
}

class Healing : public StrokeTest {
protected:
    Healing() {
        Show(NewTestPicture(400, 200, StainedWall));
        tool = UseTool(kClassHealingBrushTool, HealingBrushParams{.radius = 20});
        SetSource(40, 100);
    }

    // In levels of any channel.
    int FarthestFromWall(const RECT& rect) const {
        int farthest = 0;
        for (int y = rect.top; y < rect.bottom; y++)
            for (int x = rect.left; x < rect.right; x++)
                for (int shift : {0, 8, 16})
                    farthest = std::max(farthest, std::abs(static_cast<int>(At(x, y) >> shift & 255) -
                                                           static_cast<int>(Wall(x, y) >> shift & 255)));
        return farthest;
    }

    ZelObject tool;
};

TEST_F(Healing, AStainTakesOnTheTextureOfTheSourceAndTheToneAroundIt) {
    const PictureState before = State();
    // The offset (200, 0) is a multiple of the grain's period, so the copied texture lines up with
    // the wall; the source is 130 levels darker, which healing has to make up.
    Stroke({{240, 100}, {272, 100}});
    EXPECT_LE(FarthestFromWall({210, 70, 300, 130}), 4);
    EXPECT_EQ(std::ranges::count(heard, Heard{kNotifyProgress, 100}), 1);
    ExpectOneStepSince(before);
}

TEST_F(Healing, ASourceOnAnotherLayerTouchesOnlyWhatIsPainted) {
    AddLayer(NewTestLayer({20, 60, 120, 150}, [](int x, int y) { return Wall(x, y) + 0x001500; }));
    SetSource(40, 100);
    Send(picture, kPictureSetCurrentIndex, 1);
    const PictureState before = State();
    Stroke({{240, 100}, {272, 100}, {272, 112}});
    EXPECT_LE(FarthestFromWall({210, 70, 300, 140}), 4);
    ExpectOneStepSince(before);
}

TEST_F(Healing, ACancelledStrokeStaysUnhealed) {
    Press(240, 100);
    Drag(300, 100);
    Tell(tool, kToolCancel);
    Tell(tool, kToolRefresh);
    Release(300, 100);
    // The first dab shows the plain source, as no healing followed. The drag was still waiting for
    // a refresh at the cancel, so (290, 100) was not painted.
    EXPECT_EQ(At(240, 100), Wall(40, 100));
    EXPECT_EQ(At(290, 100), Wall(290, 100));
}

TEST_F(Healing, AStrokeFromEdgeToEdgeHeals) {
    Show(NewTestPicture(500, 200, [](int, int y) { return y < 80 ? 0x202020 : kGrey; }));
    SetSource(0, 30);
    // The rows have no unpainted pixels at their ends, so the tone must come in from above and
    // below. The source, 110 rows higher, lies wholly in the dark band.
    Stroke({{0, 140}, {499, 140}});
    EXPECT_NEAR(At(30, 140) & 255, 0x80, 2);
}

} // namespace
