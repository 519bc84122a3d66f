// What holds for every operation class, as a host drives it. The rows come from the files that test the
// families: see test_operation_rows.h.
#include "tools/ops/test_operation_rows.h"

namespace {

std::vector<uint32_t> PixelsOf(const Picture& screen) {
    constexpr SIZE size = EveryOperationClass::kView;
    std::vector<uint32_t> pixels;
    for (int y = 0; y < size.cy; y++)
        for (int x = 0; x < size.cx; x++)
            pixels.push_back(screen.At(x, y));
    return pixels;
}

TEST_P(EveryOperationClass, APreviewShowsAndLeavesNothingBehind) {
    bool hasShown = false; // a shadow shows only around a part
    // First without a selection, unless the class needs one, then with one.
    for (bool isSelected : {GetParam().needsSelection, true}) {
        // A slanted edge, so that the selection differs from its bounding rectangle.
        const auto triangle = [](int x, int y) { return x > 3 * y ? 255 : 0; };
        if (isSelected)
            Zel0Release(
                Send(picture, kPictureSetSelection, NewTestLayer(kSelected, triangle, kPixel8).Release()));
        Send(control, kImageControlRedraw);
        const PictureState before = State();
        const auto shown = PixelsOf(Screen());

        // The second start comes while the first preview is still on; ending once must clear both.
        Preview();
        Preview();
        hasShown |= PixelsOf(Screen()) != shown;
        Send(control, kImageControlEndPreview);
        Send(control, kImageControlRedraw);

        // Compared inside EXPECT_TRUE, so that a failure does not print the pixels of a whole
        // screen.
        EXPECT_TRUE(PixelsOf(Screen()) == shown);
        EXPECT_EQ(State(), before);
        EXPECT_EQ(StepsDone() + TimesHeard(kNotifyProgress) + Send(picture, kPictureIsModified), 0);
    }
    EXPECT_EQ(hasShown, GetParam().previews);
}

TEST_P(EveryOperationClass, IsAppliedAndUndone) {
    const PictureState before = State();
    const auto shown = PixelsOf(Screen());
    std::vector<uint32_t> expected;
    // The row's function runs directly on the layer, and its result goes into an equal picture, so
    // that both sides are composed in the same way.
    if (GetParam().expected) {
        const ObjectRef other = NewTestPicture(300, 120, PhotoColor);
        LooseLayer result(GetParam().expected(LayerAt(1)));
        ASSERT_TRUE(SwapLayerAt(Send(other, kPictureGetHandle), 1, result));
        expected = ComposedPixels(other);
    }

    // This preview is not ended before the operation is applied, which must work from the real
    // pixels and not from the previewed ones.
    Preview();
    EXPECT_TRUE(ApplyRow());

    EXPECT_TRUE(expected.empty() || ComposedPixels(picture) == expected);
    EXPECT_FALSE(PropertyOf(LayerAt(1), kLayerEffect));
    EXPECT_EQ(StepsDone(), 1);
    ExpectOneStepSince(before);
    Apply(kClassUndoOper);
    EXPECT_TRUE(PixelsOf(Screen()) == shown);
}

TEST_P(EveryOperationClass, IsUndoneWithASelectionAndAFloatingLayerElsewhere) {
    AddTestLayer(picture, NewTestLayer({-20, 10, 120, 80}));
    SelectRect(picture, kSelected);
    // The floating part comes from layer 2, while layer 1 is made the current one for the
    // operation.
    LooseLayer lifted =
        WithSelectionLifted(LayerAt(2), zelGetSelection(Send(picture, kPictureGetHandle), nullptr), false);
    ASSERT_TRUE(SwapLayerAt(Send(picture, kPictureGetHandle), 2, lifted));
    Send(picture, kPictureSetCurrentIndex, 1);
    const ZelObject element = Send(picture, kPictureGetLayer, 1);
    const PictureState before = State();

    EXPECT_TRUE(ApplyRow());

    ExpectOneStepSince(before);
    // The object taken before the operation must still stand for layer 1, even if the layer's
    // handle was exchanged.
    EXPECT_EQ(Send(element, kLayerGetHandle), LayerAt(1));
}

TEST_P(EveryOperationClass, ChangesNothingWhenCancelled) {
    const PictureState before = State();
    CancelWhenAsked();
    const bool isDone = ApplyRow();
    if (TimesHeard(kNotifyProgressPoll) == 0)
        return; // too quick to ask
    // A cancelled filter answers 0; the other classes answer 1 all the same.
    EXPECT_EQ(isDone, !IsFilter());
    EXPECT_EQ(State(), before);
    EXPECT_EQ(StepsDone() + Send(picture, kPictureIsModified), 0);
}

TEST_P(EveryOperationClass, WorksWithoutAHistory) {
    Send(picture, kPictureSetUndoCapacity, 0);
    const PictureState before = State();
    EXPECT_TRUE(ApplyRow());
    EXPECT_NE(State(), before);
    EXPECT_FALSE(Undo());
    const bool changesOnlySelection = GetParam().id == kClassSelectSmoothOper ||
                                      GetParam().id == kClassSelectExpandOper ||
                                      GetParam().id == kClassSelectBorderOper;
    // Tests both directions: a change of the selection alone must not mark the picture as
    // modified, and any other change must.
    EXPECT_EQ(Send(picture, kPictureIsModified) == 0, changesOnlySelection);
}

TEST_P(EveryOperationClass, BearsWhatIsMissing) {
    const PictureState before = State();
    if (GetParam().params) {
        Run(kImageControlStartPreview, GetParam().id, nullptr);
        Run(kImageControlApply, GetParam().id, nullptr);
    }
    // The copy is in no control and so has no picture to work on: its apply must answer 0.
    const ObjectRef loose = ObjectRef::New(GetParam().id), copy = ObjectRef::Take(Zel0CopyObject(loose));
    ASSERT_TRUE(copy);
    Send(copy, kOperPreview, 0, GetParam().params.get());
    EXPECT_EQ(Send(copy, kOperApply, 0, GetParam().params.get()), 0);
    EXPECT_EQ(State(), before);

    // With its one layer gone, the picture must still bear the calls: filters fail, the others
    // answer 1.
    Zel0Release(Send(picture, kPictureRemoveLayer, 1));
    Preview();
    EXPECT_EQ(ApplyRow(), !IsFilter());
    Send(control, kImageControlSetPicture);
    // Without a picture the call only has to return, so its answer is not looked at.
    ApplyRow();
}

} // namespace
