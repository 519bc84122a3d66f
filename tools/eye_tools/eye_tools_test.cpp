/*
 * Drives the three red eye tools through messages and pointer moves on a live picture, then checks
 * colours, marks and recorded steps. The brushes work on flat colours whose mended values are
 * known exactly. The point tool needs something its search accepts, so it gets a drawn portrait,
 * and its success is measured as a drop in redness. The random moves at the end hand two of the
 * tools to the shared move tests.
 */
#include "tools/brushes/test_strokes.h"
#include "tools/redeye/test_scenes.h"
#include "tools/test_moves.h"

namespace {

// Red, green and blue of the pupil are 200, 60 and 40, so its mended red is (200 + 2 x 60 + 40) /
// 4 = 90, or 0x5A. The bluish colour has red 100 against a mean of 200 and does not count as
// reddish.
constexpr uint32_t kPupil = 0xC83C28, kMended = 0x5A3C28, kBluish = 0x64C8C8;

class RedEyeBrushes : public StrokeTest {
protected:
    RedEyeBrushes() {
        Show(NewTestPicture(300, 100, [](int x, int) { return x < 100 ? kPupil : kBluish; }));
    }
};

TEST_F(RedEyeBrushes, ThePlainOneTakesRedOutOfReddishPixels) {
    UseTool(kClassRedEyeBrushTool, RedEyeBrushParams{8});
    Stroke({{50, 50}, {150, 50}});
    EXPECT_EQ(At(70, 50), kMended);
    // Eight pixels off the stroke the soft tip covers only in part. Green and blue are equal in
    // both colours, so comparing the whole numbers compares red.
    EXPECT_GT(At(70, 58), kMended);
    EXPECT_EQ(At(120, 50), kBluish);
}

TEST_F(RedEyeBrushes, TheMarkingOneFillsAFreshMaskWithEachStroke) {
    const ZelObject tool = UseTool(kClassRedEyeMaskBrushTool);
    // Without parameters the tool has no mask element to fill, so the press is refused.
    EXPECT_EQ(Tell(tool, kToolPointerDown, {50, 50}), 0);
    const ObjectRef mask = ObjectRef::New(kClassLayer);
    RedEyeMaskBrushParams params = {.radius = 8, .mask = mask};
    Send(tool, kToolSetParams, 0, &params);
    EXPECT_EQ(params.isAcknowledged, 1);
    // The handle is asked for anew each time, because every stroke puts another layer into the
    // element.
    const auto markAt = [&](int x, int y) { return LevelOf(Send(mask, kLayerGetHandle), x, y); };

    const PictureState before = State();
    Stroke({{50, 50}, {150, 50}});
    EXPECT_EQ(At(70, 58), kMended);
    EXPECT_EQ(markAt(70, 58), 255);
    EXPECT_EQ(markAt(120, 50), 0);
    ExpectOneStepSince(before);

    Send(picture, kPictureSetRecordsUndo, 0);
    Click(20, 20);
    EXPECT_EQ(markAt(20, 20), 255);
    EXPECT_EQ(markAt(70, 58), 0);
    EXPECT_EQ(StepsDone(), 1);
}

TEST_F(RedEyeBrushes, VisibleMarksAreAppliedToAnyColour) {
    const ZelObject tool = UseTool(kClassRedEyeMaskBrushTool);
    const ObjectRef marks = NewTestPicture(300, 100);
    for (int row : {10, 20}) {
        const ObjectRef line = NewTestLayer(
            {0, 0, 300, 100}, [&](int, int y) { return y == row; }, kPixel8);
        Send(AddTestLayer(marks, line), kLayerSetVisible, row == 10);
    }
    RedEyeMaskBrushParams params;
    EXPECT_EQ(Send(tool, kToolApply, control, &params), 0);
    params.marks = marks;
    EXPECT_EQ(Send(tool, kToolApply, control, &params), 1);
    EXPECT_EQ(At(50, 10), kMended);
    // Marks apply without the test for reddish pixels: red 100 becomes (100 + 2 x 200 + 200) / 4 =
    // 175, or 0xAF.
    EXPECT_EQ(At(280, 10), 0xAFC8C8u);
    EXPECT_EQ(At(50, 20), kPupil);
    EXPECT_EQ(StepsDone(), 0);
}

class RedEyePoint : public StrokeTest {
protected:
    RedEyePoint() {
        redeye::Dice dice(3);
        redeye::Scene scene(490, 420, {90, 100, 105});
        eye = redeye::DrawnFace(scene, dice, 0.3, 7).eyes[0];
        const redeye::RgbPicture portrait = scene.Photograph(dice);
        Show(NewTestPicture(portrait.width, portrait.height, [&](int x, int y) {
            const uint8_t* pixel = portrait.Bytes(x, y);
            return pixel[2] << 16 | pixel[1] << 8 | pixel[0];
        }));
        wasRed = Redness();
    }

    // Red minus green, half a radius below the middle of the eye.
    int Redness() const {
        const uint32_t color = At(eye.x, eye.y + eye.radius / 2);
        return static_cast<int>(color >> 16) - static_cast<int>(color >> 8 & 255);
    }

    redeye::Eye eye = {};
    int wasRed = 0;
};

TEST_F(RedEyePoint, AClickRepairsTheEyeInOneStep) {
    const ZelObject tool = UseTool(kClassRedEyePointTool);
    const PictureState before = State();
    EXPECT_EQ(Tell(tool, kToolPointerDown, {550, 20}) + Tell(tool, kToolPointerDown, {3, 3}), 0);
    EXPECT_EQ(State(), before);
    Click(eye.x + 2, eye.y);
    EXPECT_LT(Redness(), wasRed / 3);
    EXPECT_EQ(StepsDone(), 1);
    ExpectOneStepSince(before);
}

TEST_F(RedEyePoint, TheHostHearsOfItAndMayDoWithoutAStep) {
    std::vector<intptr_t> told; // widths of windows, and results
    // The lambda captures nothing, as it has to become a plain function pointer; the vector
    // travels through `user` instead. Its answer of 1 turns the step off.
    const auto hear = [](ZelObject, uint32_t code, intptr_t a, intptr_t b, intptr_t user) {
        reinterpret_cast<std::vector<intptr_t>*>(user)->push_back(
            code == kRedEyeNotifyStart ? WidthOf(*reinterpret_cast<const RECT*>(b)) : a);
        return 1;
    };
    UseTool(kClassRedEyePointTool, RedEyeToolParams{11, 0, hear, Word(&told)});
    Click(eye.x, eye.y);
    UseTool(kClassRedEyePointTool, RedEyeToolParams{80, 80, hear, Word(&told)});
    Click(3, 100);
    Click(eye.x, eye.y);
    // Pairs of window width and result. 11 x 0 is over the limit for an automatic window and
    // yields an empty one, refused with -1. The window of 80 around x = 3 starts at -37 and is cut
    // to 43, where no eye is found. The last one is whole and succeeds.
    EXPECT_EQ(told, (std::vector<intptr_t>{0, -1, 43, 0, 80, 1}));
    EXPECT_LT(Redness(), wasRed / 3);
    EXPECT_EQ(StepsDone(), 0);
}

TEST_F(RedEyePoint, ARectangleIsRepairedWithoutAStep) {
    const ZelObject tool = UseTool(kClassRedEyePointTool);
    const RECT outside = {600, 0, 700, 90}, around = Inflated(RectAt({eye.x, eye.y}, {}), 40, 40);
    EXPECT_LE(Send(tool, kToolApply, control, &outside), 0);
    EXPECT_EQ(Send(tool, kToolApply, control, &around), 1);
    EXPECT_LT(Redness(), wasRed / 3);
    EXPECT_EQ(StepsDone(), 0);
    EXPECT_TRUE(Send(picture, kPictureIsModified));
}

TEST_F(RedEyePoint, AClickLeavesTheEmptyCellBesideTheEyeTransparent) {
    // The eye lies near the right edge of the only column of cells that has blocks.
    const int32_t edge = eye.x + 30, block = PropertyOf(LayerAt(1), kLayerBlockWidth);
    // The layer starts one block left of `edge`, so a cell boundary falls exactly there. The
    // window reaches 40 pixels right of the eye, 10 of them into the empty cell, and `beside` is
    // read among those 10.
    const RECT filled = {edge - block, 0, edge, 420};
    LooseLayer sparse = NewLayer({filled.left, 0, edge + block, 420}, kPixel24);
    tools::SetPixelsOf(sparse, filled, tools::PixelsOf(LayerAt(1), filled));
    zelInsertLayer(Send(picture, kPictureGetHandle), sparse.release(), 0);
    Send(picture, kPictureSetCurrentIndex, 2);
    const uint32_t beside = At(edge + 5, eye.y);
    const PictureState before = State();
    UseTool(kClassRedEyePointTool, RedEyeToolParams{80, 80});
    Click(eye.x, eye.y);
    ExpectOneStepSince(before);
    EXPECT_EQ(At(edge + 5, eye.y), beside);
}

const AddMoves moves({
    [](RandomSequence& test) {
        test.UseTool(kClassRedEyePointTool);
        test.DragSomewhere();
    },
    [](RandomSequence& test) {
        const ObjectRef mask = ObjectRef::New(kClassLayer);
        RedEyeMaskBrushParams params = {.radius = test.Between(0, 14), .mask = mask};
        // The tool keeps its own reference to the mask, which outlives the local one here.
        Send(test.UseTool(kClassRedEyeMaskBrushTool), kToolSetParams, 0, &params);
        test.DragSomewhere();
    },
});

} // namespace
