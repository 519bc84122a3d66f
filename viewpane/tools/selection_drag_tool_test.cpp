/*
 * Drives the drag tool with presses, moves and releases in a view of the same size as the picture,
 * and by direct calls. The checks are on the composed pixels, the rectangles of selection and
 * layers, and the history, so that each drag is judged by what it shows and by what undo gives
 * back.
 */
#include "viewpane/test_view.h"

namespace {

using testing::FieldsAre;

class DragTest : public ViewTest {
protected:
    DragTest() {
        OpenView(100, 80);
        Show(NewTestPicture(100, 80));
        tool = UseTool(kClassSelectionDragTool);
        SetParams({.picksLayer = 0, .moves = 1});
    }

    void SetParams(SelectionDragParams params) { Send(tool, kToolSetParams, 0, &params); }
    // Goes halfway across first and then to the end, so that one drag is made of several moves.
    // The release is at the last point.
    void DragBy(POINT from, int dx, int dy) {
        Press(from.x, from.y), Drag(from.x + dx / 2, from.y), Drag(from.x + dx, from.y + dy);
        Release(from.x + dx, from.y + dy);
    }
    RECT Selected() { return RectOfLayer(Send(picture, kPictureGetSelection)); }
    int Steps() { return Send(picture, kPictureGetAction); }

    ZelObject tool;
};

TEST_F(DragTest, DragsOfOneSelectionMakeOneStep) {
    SelectRect(picture, {10, 10, 30, 30});
    const auto before = ComposedPixels(picture);
    DragBy({15, 15}, 30, 10);
    // Starts where the first drag put the point 15,15, namely at 15 + 30, 15 + 10.
    DragBy({45, 25}, 10, 20);
    // The corner 10,10 has moved by 30,10 and then by 10,20, which makes 50,40.
    EXPECT_EQ(Screen().At(50, 40), PlaceColor(10, 10));
    EXPECT_EQ(Screen().At(15, 15), kGround); // the hole
    EXPECT_THAT(Selected(), FieldsAre(50, 40, 70, 60));
    EXPECT_EQ(Steps(), 1);

    const auto after = ComposedPixels(picture);
    Send(picture, kPictureUndo);
    EXPECT_TRUE(ComposedPixels(picture) == before);
    EXPECT_THAT(Selected(), FieldsAre(10, 10, 30, 30));
    Send(picture, kPictureRedo);
    EXPECT_TRUE(ComposedPixels(picture) == after);

    Send(picture, kPictureSetModified, 0); // as saving does
    // The same selection once more, but after the mark was cleared it must not join the earlier
    // step: undo has to be able to come back to the saved state.
    DragBy({55, 45}, 4, 4);
    EXPECT_EQ(Steps(), 2);
    EXPECT_TRUE(Send(picture, kPictureIsModified));
}

TEST_F(DragTest, CopyingLeavesOneCopyAfterTheOther) {
    SelectRect(picture, {10, 10, 30, 30});
    const auto before = ComposedPixels(picture);
    const POINT right = {30, 0};
    // The 0 means not to cut, so the pixels stay where they were as well.
    Send(tool, kToolApply, 0, &right);
    Send(tool, kToolApply, 0, &right);
    // The source at 10 and the copies at 10 + 30 and 40 + 30.
    for (int x : {10, 40, 70})
        EXPECT_EQ(ComposedPixel(picture, x, 10), PlaceColor(10, 10));
    const auto after = ComposedPixels(picture);
    Send(picture, kPictureUndo), Send(picture, kPictureUndo);
    EXPECT_TRUE(ComposedPixels(picture) == before);
    Send(picture, kPictureRedo), Send(picture, kPictureRedo);
    EXPECT_TRUE(ComposedPixels(picture) == after);
}

TEST_F(DragTest, PicksTheTopmostLayerAndTakesLinkedOnesAlong) {
    const ZelObject linked = AddTestLayer(picture, NewTestLayer({60, 60, 70, 70}));
    const ZelObject picked = AddTestLayer(picture, NewTestLayer({10, 10, 30, 30}));
    const ZelObject clear = AddTestLayer(picture, NewTestLayer({0, 0, 50, 50}));
    // This layer is the topmost at 15,15, but its mask is all 0 there, so the pick must go through
    // it to the one below.
    Send(clear, kLayerSetMask, NewTestLayer({0, 0, 50, 50}, Plain(0), kPixel8).Release());
    Send(linked, kLayerSetLinked, 1);
    Send(picture, kPictureSetCurrentIndex, 1);
    SetParams({.picksLayer = 1, .moves = 1});

    DragBy({15, 15}, 6, 8);
    EXPECT_THAT(RectOfLayer(picked), FieldsAre(16, 18, 36, 38));
    EXPECT_THAT(RectOfLayer(linked), FieldsAre(66, 68, 76, 78));
    EXPECT_THAT(RectOfLayer(clear), FieldsAre(0, 0, 50, 50));
    // The layers count from 1: the picture's own, linked, picked, clear. The pick makes 3 the
    // current one, and undo must bring back 1.
    EXPECT_EQ(Send(picture, kPictureGetCurrentIndex), 3);
    Send(picture, kPictureUndo);
    EXPECT_THAT(RectOfLayer(linked), FieldsAre(60, 60, 70, 70));
    EXPECT_EQ(Send(picture, kPictureGetCurrentIndex), 1);
}

TEST_F(DragTest, ADragThatComesBackOrIsGivenUpChangesNothing) {
    SelectRect(picture, {10, 10, 30, 30});
    const auto before = ComposedPixels(picture);
    // The first drag returns to its start before the release. The second is broken off by the
    // deactivation, and the moves after that must find no drag to go on with.
    Press(15, 15), Drag(50, 50), Drag(15, 15), Release(15, 15);
    Press(15, 15), Drag(50, 50);
    Send(control, kElementInput, Input::kDeactivated);
    Drag(60, 60), Release(60, 60);
    EXPECT_TRUE(ComposedPixels(picture) == before);
    EXPECT_FALSE(Send(Send(picture, kPictureGetLayer, 1), kLayerGetFloat));
    EXPECT_THAT(Selected(), FieldsAre(10, 10, 30, 30));
    EXPECT_EQ(Steps(), 0);

    // A picture of 48 bits is refused at the press.
    Send(picture, kPictureSetDepth, kPixel48);
    const POINT point = {15, 15};
    EXPECT_EQ(Send(tool, kToolPointerDown, control, &point), 0);
}

} // namespace
