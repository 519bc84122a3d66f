// What all brush tools have in common: the gesture, the layers that they meet, and undo.
#include "tools/base/picture_edit.h"
#include "tools/brushes/test_strokes.h"
#include "tools/test_moves.h"

namespace {

// The same six-bit pattern goes into all three channels, and red gets 0xC0 on top, so red stays at
// 192 or more and the others below 64. At (1, 0) the pattern is 37, or 0x25, which gives 0xE52525.
uint32_t Reddish(int x, int y) {
    return 0xC00000 | ((x * 37 ^ y * 91) & 0x3F) * 0x010101;
}

// What one tool is expected to do where the tools differ. The last field is compared with a count
// of notifications, so true means exactly one.
struct BrushRow {
    uint32_t toolClass;
    bool endsOnCancel;
    int answerToUp;
    bool tellsOfDepth;
};

class EveryBrush : public StrokeTest, public testing::WithParamInterface<BrushRow> {
protected:
    EveryBrush() {
        Show(NewTestPicture(300, 280, Reddish));
        tool = UseTool(GetParam().toolClass);
        // These two tools take their pixels from a source point, so it has to be set before a
        // stroke can paint.
        if (GetParam().toolClass == kClassCloneStampTool || GetParam().toolClass == kClassHealingBrushTool)
            SetSource(100, 100);
    }

    // The picture is 300 by 280 and tiles are 256 wide and high. The first leg passes x = 256 and
    // the second y = 256, so one stroke touches several tiles.
    void CrossTiles() { Stroke({{230, 235}, {270, 245}, {260, 270}}); }

    ZelObject tool;
};

TEST_P(EveryBrush, AStrokeIsOneStep) {
    // Even with this switched off at the picture, the stroke must make exactly one step that can
    // be undone.
    Send(picture, kPictureSetRecordsUndo, 0);
    const PictureState before = State();
    CrossTiles();
    EXPECT_EQ(StepsDone(), 1);
    // The mouse capture has to be given back once the stroke is over.
    EXPECT_EQ(Zel0GetGValue(kSlotCapture), nullptr);
    ExpectOneStepSince(before);
}

TEST_P(EveryBrush, PaintsTheSameWhenTheHistoryTakesNothing) {
    CrossTiles();
    const PictureState painted = State();
    Undo();
    // The first stroke gives the expected pixels and is undone. With no room in the history, the
    // same stroke must paint the same, leave nothing to undo and still mark the picture as
    // modified.
    Send(picture, kPictureSetUndoCapacity, 0);
    CrossTiles();
    EXPECT_EQ(State(), painted);
    EXPECT_FALSE(Undo());
    EXPECT_TRUE(Send(picture, kPictureIsModified));
}

TEST_P(EveryBrush, AnswersItsGesture) {
    // Without a press before them, moves and releases are refused. During a stroke a second press
    // is refused too, but the stroke goes on.
    EXPECT_EQ(Tell(tool, kToolPointerMove, {50, 50}), 0);
    EXPECT_EQ(Tell(tool, kToolPointerUp), 0);
    EXPECT_EQ(Tell(tool, kToolPointerDown, {50, 50}), 1);
    EXPECT_EQ(Tell(tool, kToolPointerDown, {60, 50}), 0);
    EXPECT_EQ(Tell(tool, kToolPointerMove, {70, 50}), 1);
    // A copied tool must not inherit the running gesture, so its move is refused while the first
    // tool can still finish.
    const ObjectRef copy = ObjectRef::Take(Zel0CopyObject(tool));
    EXPECT_EQ(Tell(copy, kToolPointerMove, {70, 90}), 0);
    EXPECT_EQ(Tell(tool, kToolPointerUp), GetParam().answerToUp);
    // No parameters are passed, and the tool has to say so with 0 instead of reading them.
    EXPECT_EQ(Send(tool, kToolSetParams), 0);

    Tell(tool, kToolPointerDown, {50, 150});
    Tell(tool, kToolCancel);
    // The move is accepted only by tools that ignore the cancel and so are still in their stroke.
    EXPECT_EQ(Tell(tool, kToolPointerMove, {70, 150}), !GetParam().endsOnCancel);
}

TEST_P(EveryBrush, ChangesNothingBesideThePictureOrTheSelection) {
    SelectRect(picture, {0, 0, 40, 40});
    const PictureState before = State();
    // This stroke lies beside the picture and the next one beside the selection. Neither may
    // change a pixel, add a step or mark the picture as modified.
    Stroke({{500, 350}, {400, 380}});
    CrossTiles();
    EXPECT_EQ(State(), before);
    EXPECT_EQ(StepsDone(), 0);
    EXPECT_FALSE(Send(picture, kPictureIsModified));

    const std::vector<uint32_t> old = ComposedPixels(picture);
    // Starts inside the selection and leaves it, so that the cut at its border is tested as well.
    Stroke({{20, 20}, {70, 60}});
    const std::vector<uint32_t> pixels = ComposedPixels(picture);
    EXPECT_NE(pixels, old);
    // Pixels come in rows of 300: index 6045 is x = 45, y = 20, which is outside the selected 40
    // by 40 and must be unchanged.
    for (size_t i = 0; i < old.size(); i++)
        ASSERT_TRUE(pixels[i] == old[i] || (i % 300 < 40 && i / 300 < 40)) << i;
}

TEST_P(EveryBrush, LeavesOtherDepthsAndPicturesWithoutLayers) {
    // The new layer becomes the current one, so every brush meets a depth of 32 bits that it must
    // leave alone.
    AddLayer(NewTestLayer({0, 0, 300, 280}, Reddish, kPixel32));
    const PictureState before = State();
    CrossTiles();
    EXPECT_EQ(State(), before);
    EXPECT_EQ(std::ranges::count(heard, Heard{kNotifyPictureChanged, kPixel32}), GetParam().tellsOfDepth);

    // Removed from the top down, so that the first removal does not shift the second index. With
    // no layer left, a press must be refused.
    for (int index : {2, 1})
        Zel0Release(Send(picture, kPictureRemoveLayer, index));
    EXPECT_EQ(Tell(tool, kToolPointerDown, {50, 50}), 0);
    EXPECT_EQ(StepsDone(), 0);
}

TEST_P(EveryBrush, TextBecomesPixelsUntilUndo) {
    // The whole path of CrossTiles lies within this rectangle, so the stroke really hits the
    // lettering.
    ZelLayer* lettering = AddLayer(NewTestLayer({200, 200, 290, 275}, Reddish));
    const HeapBlock text(8);
    TextLayerRecord record = {};
    record.text = text.Handle();
    SetPropertyOf(lettering, kLayerContentKind, kContentText);
    SetPropertyOf(lettering, kLayerTextRecord, record);
    const PictureState before = State();
    CrossTiles();
    // Painting drops the text nature of the layer, and a single undo must bring it back with the
    // pixels.
    EXPECT_FALSE(IsTextLayer(LayerAt(2)));
    ExpectOneStepSince(before);
}

TEST_P(EveryBrush, PaintsOnTheFloatingLayer) {
    SelectRect(picture, {90, 90, 290, 275});
    tools::PictureEdit edit(tools::Site::OfControl(control));
    edit.LiftSelection(1);
    // Recorded as a step of its own before the state is taken, so that what follows counts the
    // stroke alone.
    edit.Record(kClassElementMoveTool);
    const PictureState before = State();
    const std::vector<uint32_t> old = ComposedPixels(picture);
    CrossTiles();
    EXPECT_NE(ComposedPixels(picture), old);
    // (250, 240) is the middle of the first leg, from (230, 235) to (270, 245). The lift left a
    // hole there in the layer below, and a brush that painted on that layer instead of the
    // floating one could have filled it.
    EXPECT_EQ(LevelOf(MaskOf(LayerAt(1)), 250, 240), 0);
    ExpectOneStepSince(before);
}

TEST_P(EveryBrush, UndoInTheMiddleEndsThePainting) {
    const PictureState before = State();
    Press(50, 50);
    Drag(60, 50);
    // Makes the brush deliver its pending dabs, so that the undo meets a stroke that has already
    // painted.
    Tell(tool, kToolRefresh);
    Undo();
    // The rest of the gesture still arrives after the undo and must not paint anything.
    Drag(90, 50);
    Release(90, 50);
    EXPECT_EQ(State(), before);
}

// The rows follow the Manners of the tools: the colour brush ends on cancel and answers 0 to the
// release, while blur and smudge ignore the cancel.
INSTANTIATE_TEST_SUITE_P(
    Brushes, EveryBrush,
    testing::Values(BrushRow{kClassPaintBrushTool, true, 1, true}, BrushRow{kClassPencilTool, true, 1, true},
                    BrushRow{kClassAirbrushTool, true, 1, true},
                    BrushRow{kClassSoftBrushTool, false, 1, false},
                    BrushRow{kClassColorBrushTool, true, 0, true}, BrushRow{kClassEraserTool, true, 1, true},
                    BrushRow{kClassBlurBrushTool, false, 0, true}, BrushRow{kClassSmudgeTool, false, 0, true},
                    BrushRow{kClassCloneStampTool, true, 1, false},
                    BrushRow{kClassHealingBrushTool, true, 1, true},
                    BrushRow{kClassRedEyeBrushTool, true, 1, true}));

// ---- In the long random sequence

int32_t Radius(RandomSequence& test) {
    // Starts at 0 so that tips of a single pixel occur too.
    return test.Between(0, 14);
}

template <class Params>
void StrokeWith(RandomSequence& test, uint32_t toolClass, const Params& params) {
    const ZelObject tool = test.UseTool(toolClass, params);
    // A press with Shift held sets the source. The key is let go before the drag, which would
    // otherwise not be an ordinary stroke.
    if (toolClass == kClassCloneStampTool || toolClass == kClassHealingBrushTool) {
        const POINT source = test.Somewhere();
        SetKeyStateForTests(VK_SHIFT, true);
        Send(tool, kToolPointerDown, test.control, &source);
        SetKeyStateForTests(VK_SHIFT, false);
    }
    test.DragSomewhere();
}

const AddMoves moves({
    [](RandomSequence& test) {
        // These three share one parameter struct and so one move; the others have a move each.
        constexpr uint32_t kPainting[] = {kClassPaintBrushTool, kClassPencilTool, kClassAirbrushTool};
        const uint32_t toolClass = kPainting[test.Between(0, 2)];
        StrokeWith(test, toolClass, PaintToolParams{Radius(test), test.Between(0, 100), 0x3080F0});
    },
    [](RandomSequence& test) { StrokeWith(test, kClassSoftBrushTool, SoftBrushParams{Radius(test)}); },
    [](RandomSequence& test) { StrokeWith(test, kClassColorBrushTool, ColorBrushParams{Radius(test)}); },
    [](RandomSequence& test) { StrokeWith(test, kClassEraserTool, EraserParams{Radius(test)}); },
    [](RandomSequence& test) { StrokeWith(test, kClassBlurBrushTool, BlurBrushParams{Radius(test)}); },
    [](RandomSequence& test) { StrokeWith(test, kClassSmudgeTool, SmudgeParams{Radius(test)}); },
    [](RandomSequence& test) { StrokeWith(test, kClassHealingBrushTool, HealingBrushParams{Radius(test)}); },
    [](RandomSequence& test) { StrokeWith(test, kClassRedEyeBrushTool, RedEyeBrushParams{Radius(test)}); },
    [](RandomSequence& test) {
        StrokeWith(test, kClassCloneStampTool,
                   CloneStampParams{.radius = Radius(test), .samplesMerged = test.Between(0, 1)});
    },
});

} // namespace
