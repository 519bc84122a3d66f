/*
 * Checks the operations that change a picture's shape, size or depth. The row tables feed the
 * shared EveryOperationClass suite, and the AddMoves objects supply moves for random sequences, so
 * a row in the first table is tried both ways. The Geometry tests show a 400 by 300 picture, apply
 * an operation as a host does through the control, and compare picture, screen and history with
 * positions worked out by hand.
 */
#include "tools/ops/test_operation_rows.h"

namespace {

const std::vector<ClassRow> kKeepingSize = {
    EditRow("Crop", kClassCropOper).OnSelection(),
    EditRow("RotateLayer", kClassRotateOper, RotateOperParams{0, 90, 1, 50, 40}),
    EditRow("Flip", kClassFlipOper, FlipOperParams{1, 1}),
    EditRow("FlipLayer", kClassFlipOper, FlipOperParams{0, 0}),
    EditRow("FlipRotate", kClassFlipRotateOper, FlipRotateOperParams{90, kMirrorHorizontal, 1}),
    EditRow("FlipRotateLayer", kClassFlipRotateOper, FlipRotateOperParams{180, kMirrorVertical, 0}),
    EditRow("CanvasSize", kClassCanvasSizeOper, CanvasGrowth{10, 20, -5, 20}),
};
// Not passed to MovesOf: the same classes get guarded moves of their own below. The resize row
// takes a width of 300 to 150 and a height of 120 to 90.
const std::vector<ClassRow> kOthers = {
    EditRow("Gray", kClassGrayOper),
    EditRow("Resize", kClassResizeOper, ResizeOperParams{{150, 300, 90, 120, kResizeLinear}, 300, 300}),
    EditRow("Rotate", kClassRotateOper, RotateOperParams{1, 20, 0, 0, 0}),
};
INSTANTIATE_TEST_SUITE_P(Geometry, EveryOperationClass, testing::ValuesIn(kKeepingSize), NameOfClassRow);
INSTANTIATE_TEST_SUITE_P(Sizes, EveryOperationClass, testing::ValuesIn(kOthers), NameOfClassRow);
const AddMoves moves(MovesOf(kKeepingSize));

// These must not let the picture grow without end, nor be grey for most of the time.
const AddMoves otherMoves({
    [](RandomSequence& test) {
        if (test.Between(0, 2) == 0)
            test.Apply(kClassGrayOper);
    },
    [](RandomSequence& test) {
        const SIZE size = test.Size();
        // A move adds at most 40 pixels to a side and never passes 300 by 200. At a width of 280
        // the bound is min(320, 300) = 300; at a width of 1 it is 41, so the range that starts at
        // 40 is never empty.
        const ResizeParams resize = {test.Between(40, std::min(size.cx + 40, 300)), size.cx,
                                     test.Between(40, std::min(size.cy + 40, 200)), size.cy,
                                     test.Between(0, 2)};
        test.Apply(kClassResizeOper, ResizeOperParams{resize, -1, -1});
    },
    [](RandomSequence& test) {
        // A turned picture is no wider or higher than its diagonal, which is shorter than width
        // plus height. Below 400 here, both sides therefore stay under 400 after the turn.
        if (test.Size().cx + test.Size().cy < 400)
            test.Apply(kClassRotateOper,
                       RotateOperParams{test.Between(0, 1), test.Between(-400, 400), 0, 0, 0});
    },
});

class Geometry : public ToolsTest {
protected:
    Geometry() {
        OpenView(420, 420);
        Show(NewTestPicture(400, 300));
    }

    std::pair<int, int> Size() const {
        const SIZE size = tools::PictureSize(Send(picture, kPictureGetHandle));
        return {size.cx, size.cy};
    }
    uint32_t At(int x, int y) const { return ComposedPixel(picture, x, y); }
};

TEST_F(Geometry, PixelsLandWhereTheyBelong) {
    // With x = 10 and y = 20 in 400 by 300, a quarter turn counter-clockwise gives (y, 399 - x) =
    // (20, 389). A half turn about 50, 50 gives 99 - x and 99 - y, thus 89, 79, and the size
    // stays. The mirror comes after the turn: at a width of 300 a horizontal one moves x from 20
    // to 299 - 20 = 279. A mirror of 7 is expected to act like a vertical one.
    const struct {
        ClassRow row;
        std::pair<int, int> size;
        POINT place; // of the pixel that was at 10, 20
    } cases[] = {
        {EditRow("", kClassRotateOper, RotateOperParams{1, 90, 0, 0, 0}), {300, 400}, {20, 389}},
        {EditRow("", kClassRotateOper, RotateOperParams{1, -90, 0, 0, 0}), {300, 400}, {279, 10}},
        {EditRow("", kClassRotateOper, RotateOperParams{1, 360, 0, 0, 0}), {400, 300}, {10, 20}},
        {EditRow("", kClassRotateOper, RotateOperParams{1, 180, 1, 50, 50}), {400, 300}, {89, 79}},
        {EditRow("", kClassFlipOper, FlipOperParams{1, 1}), {400, 300}, {389, 20}},
        {EditRow("", kClassFlipOper, FlipOperParams{0, 0}), {400, 300}, {10, 279}},
        {EditRow("", kClassFlipRotateOper, FlipRotateOperParams{90, 1, 1}), {300, 400}, {279, 389}},
        {EditRow("", kClassFlipRotateOper, FlipRotateOperParams{-90, 7, 1}), {300, 400}, {279, 389}},
        {EditRow("", kClassFlipRotateOper, FlipRotateOperParams{180, 0, 0}), {400, 300}, {389, 279}},
        {EditRow("", kClassCanvasSizeOper, CanvasGrowth{10, 20, 10, 20}), {420, 340}, {20, 40}},
        {EditRow("", kClassResizeOper, ResizeOperParams{{800, 400, 600, 300, 0}, -1, -1}),
         {800, 600},
         {20, 40}},
    };
    for (const auto& [row, size, place] : cases) {
        SCOPED_TRACE(testing::Message() << row.id << " to " << place.x << ", " << place.y);
        SelectRect(picture, {5, 5, 50, 50});
        Run(kImageControlApply, row.id, row.params.get());
        EXPECT_EQ(Size(), size);
        EXPECT_EQ(At(place.x, place.y), PlaceColor(10, 20));
        EXPECT_EQ(Screen().At(place.x, place.y), PlaceColor(10, 20));
        EXPECT_FALSE(Send(picture, kPictureGetSelection));
        // The cases share one picture, so each must give back the 400 by 300 one.
        EXPECT_TRUE(Undo());
    }
}

TEST_F(Geometry, ASlantedPictureGrowsToHoldItsCorners) {
    Apply(kClassRotateOper, RotateOperParams{1, 45, 0, 0, 0});
    // 400 cos 45 + 300 sin 45 is about 700 * 0.7071 = 495, for both sides; the 2 allows for
    // rounding.
    EXPECT_NEAR(Size().first, 495, 2);
    EXPECT_NEAR(Size().second, 495, 2);
}

TEST_F(Geometry, CropMakesALayerOutsideTransparent) {
    const ZelObject outside = AddTestLayer(picture, NewTestLayer({300, 200, 350, 250}, Plain(0xFF0000)));
    SelectRect(picture, {30, 40, 130, 100});
    Apply(kClassCropOper);
    EXPECT_EQ(Size(), std::pair(100, 60));
    // The layer has no pixel inside the selection, yet it stays and takes the new picture's
    // rectangle. If it were not transparent, its colour would cover the pixels checked next.
    EXPECT_TRUE(AreEqual(RectOfLayer(outside), {0, 0, 100, 60}));
    EXPECT_EQ(At(0, 0), PlaceColor(30, 40));
    EXPECT_EQ(At(99, 59), PlaceColor(129, 99));
}

TEST_F(Geometry, WhatCannotBeDoneChangesNothing) {
    // The answer of Run is ignored, since kImageControlApply answers 1 for these edits even when
    // they fail. Only the state and the step count tell.
    const auto expectNoChange = [&](const ClassRow& row) {
        const PictureState before = State();
        Run(kImageControlApply, row.id, row.params.get());
        EXPECT_EQ(State(), before) << row.name;
        EXPECT_EQ(StepsDone(), 0) << row.name;
    };
    expectNoChange(EditRow("no selection", kClassCropOper));

    SelectRect(picture, {30, 40, 130, 100});
    ASSERT_TRUE(Apply(kClassNegativeOper)); // leaves a floating layer
    // expectNoChange wants a count of 0 steps, so the step of the negative has to go first.
    Send(picture, kPictureClearHistory);
    expectNoChange(EditRow("to nothing", kClassResizeOper, ResizeOperParams{{0, 400, 300, 300, 0}, 72, 72}));
    expectNoChange(EditRow("from nothing", kClassResizeOper, ResizeOperParams{{9, 9, 300, 0, 0}, 72, 72}));
    expectNoChange(EditRow("no canvas", kClassCanvasSizeOper, CanvasGrowth{-200, 0, -200, 0}));
    // The two growths cancel out and the width would stay 400, so the new size alone does not show
    // that this cannot be done.
    expectNoChange(EditRow("far away", kClassCanvasSizeOper, CanvasGrowth{INT32_MAX, 0, -INT32_MAX, 0}));

    AddTestLayer(picture, NewTestLayer({0, 0, 9, 9}, Plain(7), kPixel8));
    expectNoChange(EditRow("a layer is grey", kClassGrayOper));
    Send(picture, kPictureSetDepth, kPixel16);
    expectNoChange(EditRow("16 bits in two layers", kClassCropOper));
}

TEST_F(Geometry, ACancelAtTheSecondLayerLeavesTheFirst) {
    AddTestLayer(picture, NewTestLayer({0, 0, 400, 300}));
    const PictureState before = State();
    int percent = 0;
    // A progress message only stores the percentage. The poll cancels once that reaches 50, which
    // with two layers of equal size is about when the first is done.
    answer = [&](uint32_t code, intptr_t a, intptr_t) {
        percent = code == kNotifyProgress ? static_cast<int>(a) : percent;
        return code == kNotifyProgressPoll && percent >= 50;
    };
    Apply(kClassFlipOper, FlipOperParams{1, 1});
    EXPECT_GE(percent, 50);
    EXPECT_EQ(State(), before);
}

TEST_F(Geometry, TheResolutionIsSetOnlyWhenGivenAndIsUndone) {
    Send(picture, kPictureSetResolutionX, 72);
    const intptr_t down = Send(picture, kPictureGetResolutionY);
    // 400/400 and 300/300 keep the size, so only the resolution is in play. One negative value
    // makes both stay, and the 300 is not taken.
    Apply(kClassResizeOper, ResizeOperParams{{400, 400, 300, 300, 0}, 300, -1});
    EXPECT_EQ(Send(picture, kPictureGetResolutionX), 72);
    Apply(kClassResizeOper, ResizeOperParams{{400, 400, 300, 300, 0}, 300, 200});
    Undo();
    EXPECT_EQ(Send(picture, kPictureGetResolutionX), 72);
    EXPECT_EQ(Send(picture, kPictureGetResolutionY), down);
    Redo();
    EXPECT_EQ(Send(picture, kPictureGetResolutionX), 300);
    EXPECT_EQ(Send(picture, kPictureGetResolutionY), 200);
}

TEST_F(Geometry, WithRecordingOffThePictureIsOnlyMarked) {
    Send(picture, kPictureSetRecordsUndo, 0);
    Apply(kClassGrayOper);
    EXPECT_EQ(Send(picture, kPictureGetDepth), kPixel8);
    EXPECT_TRUE(Send(picture, kPictureIsModified));
    EXPECT_EQ(StepsDone(), 0);
}

} // namespace
