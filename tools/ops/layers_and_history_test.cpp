/*
 * Checks adding layers, setting their properties, merging them and going through the history. The
 * rows go to the shared EveryOperationClass suite and the moves to random sequences; merging is
 * done by a tool, so it has moves and tests here but no row. The LayerStack tests tell the layers
 * apart by colour, so that one composed pixel per strip shows which layer is on view there.
 */
#include "tools/ops/test_operation_rows.h"

namespace {

const std::vector<ClassRow> kRows = {
    EditRow("NewLayer", kClassNewLayerOper, COLORREF{0x336699}),
    EditRow("LayerProperties", kClassLayerPropertiesOper,
            LayerPropertiesBlock{{1, 1}, 1, {1, 99}, {1, 1}, {}, {1, u"Sky"}}),
};
INSTANTIATE_TEST_SUITE_P(Layers, EveryOperationClass, testing::ValuesIn(kRows), NameOfClassRow);

const AddMoves moves({
    [](RandomSequence& test) { test.Apply(kClassNewLayerOper, test.Between(0, 0xFFFFFF)); },
    [](RandomSequence& test) {
        // The values may lie outside what the picture has, such as layer 3 of one. Braces evaluate
        // from left to right, so the draws come in a fixed order.
        const auto any = [&](int32_t most) {
            return LayerPropertiesBlock::Setting<int32_t>{test.Between(0, 1), test.Between(0, most)};
        };
        test.Apply(kClassLayerPropertiesOper,
                   LayerPropertiesBlock{any(3), test.Between(1, 3), any(255), any(1), any(3), {}});
    },
    [](RandomSequence& test) { test.Apply(kClassMergeLayersTool, test.Between(0, 3)); },
});

// Four layers of one colour each, side by side.
class LayerStack : public ToolsTest {
protected:
    LayerStack() {
        OpenView(100, 40);
        // Layer 1 covers all 80 pixels, so its colour shows wherever a layer above it is hidden or
        // gone. Layer 2 starts at 20 * 2 - 20 = 20.
        Show(NewTestPicture(80, 20, Plain(1)));
        for (int32_t index = 2; index <= 4; index++)
            AddTestLayer(picture, NewTestLayer(RectAt({20 * index - 20, 0}, {20, 20}), Plain(index)));
    }

    int32_t Current() const { return Send(picture, kPictureGetCurrentIndex); }
    int32_t Count() const { return Send(picture, kPictureGetLayerCount); }
    bool Merge(LayerMerge mode) {
        return Send(ObjectRef::New(kClassMergeLayersTool), kToolApply, control, &mode);
    }
};

TEST_F(LayerStack, ANewLayerComesAboveTheCurrentOne) {
    Send(picture, kPictureSetCurrentIndex, 2);
    Apply(kClassNewLayerOper, COLORREF{0x336699});
    EXPECT_EQ(Current(), 3);
    // A COLORREF has red in its lowest byte, a composed pixel has blue there: 0x336699 comes back
    // as 0x996633.
    EXPECT_EQ(ComposedPixel(picture, 30, 5), 0x996633u);
    EXPECT_EQ(ComposedPixel(picture, 50, 5), 3u);
    Apply(kClassUndoOper);
    EXPECT_EQ(std::pair(Current(), Count()), std::pair(2, 4));
    Apply(kClassRedoOper);
    EXPECT_EQ(std::pair(Current(), Count()), std::pair(3, 5));

    Send(picture, kPictureSetDepth, kPixel48);
    Apply(kClassNewLayerOper, COLORREF{});
    EXPECT_EQ(Count(), 5);
}

TEST_F(LayerStack, PropertiesAreRecordedAlsoWhenRecordingIsOff) {
    Send(picture, kPictureSetRecordsUndo, 0);
    const PictureState before = State();
    // Only visible is set: layer 3 gets hidden, while the 4 and the 9 must be ignored.
    Apply(kClassLayerPropertiesOper, LayerPropertiesBlock{{0, 4}, 3, {0, 9}, {}, {1, 0}, {}});
    EXPECT_EQ(ComposedPixel(picture, 50, 5), 1u);
    EXPECT_EQ(PropertyOf(LayerAt(3), kLayerOpacity), 255);
    ExpectOneStepSince(before);
}

TEST_F(LayerStack, WithoutAHistoryUndoRedoAndTheEmptyOperationDoNothing) {
    const PictureState before = State();
    for (uint32_t operation : {kClassUndoOper, kClassRedoOper, kClassEmptyOper})
        EXPECT_TRUE(Apply(operation));
    EXPECT_EQ(State(), before);
    EXPECT_EQ(StepsDone(), 0);
}

TEST_F(LayerStack, MergingKeepsTheLookAndIsUndone) {
    SetPropertyOf(LayerAt(1), kLayerMergeMark, 1);
    SetPropertyOf(LayerAt(3), kLayerMergeMark, 1);
    // With 4 current, kMarked takes 1, 3 and 4 and puts the result above the old layer 2. Since
    // layer 1 fills the whole picture, the result covers that layer with colour 1.
    const struct {
        LayerMerge mode;
        int32_t current, count, index; // before, after, after
        uint32_t second;               // what shows where the second layer was
    } cases[] = {{LayerMerge::kAll, 3, 1, 1, 2},
                 {LayerMerge::kAllWithoutRedraw, 1, 1, 1, 2},
                 {LayerMerge::kDown, 3, 3, 2, 2},
                 {LayerMerge::kMarked, 4, 2, 2, 1}};
    for (const auto& [mode, current, count, index, second] : cases) {
        Send(picture, kPictureSetCurrentIndex, current);
        const PictureState before = State();
        // Drops what the setup and the case before have sent, so that only the merge's own redraw
        // counts.
        heard.clear();
        EXPECT_TRUE(Merge(mode));
        EXPECT_EQ(std::pair(Count(), Current()), std::pair(count, index));
        for (uint32_t place : {1, 2, 3, 4})
            EXPECT_EQ(ComposedPixel(picture, 20 * place - 10, 5), place == 2 ? second : place);
        EXPECT_TRUE(mode != LayerMerge::kDown || PropertyOf(LayerAt(index), kLayerMergeMark));
        EXPECT_EQ(TimesHeard(kNotifyViewRedrawn), mode != LayerMerge::kAllWithoutRedraw);
        ExpectOneStepSince(before);
        Undo();
    }
}

TEST_F(LayerStack, MergingNeedsTwoLayersThatShow) {
    SetPropertyOf(LayerAt(2), kLayerVisible, 0);
    SetPropertyOf(LayerAt(2), kLayerMergeMark, 1);
    // Layer 1 has none below it, layers 3 and 4 would pair only with the hidden layer 2, and 4 is
    // not a mode.
    for (auto [mode, current] : {std::pair{LayerMerge::kDown, 1}, std::pair{LayerMerge::kDown, 3},
                                 std::pair{LayerMerge::kMarked, 4}, std::pair{LayerMerge{4}, 4}}) {
        Send(picture, kPictureSetCurrentIndex, current);
        const PictureState before = State();
        EXPECT_FALSE(Merge(mode));
        EXPECT_EQ(State(), before);
    }
    // kAll counts hidden layers too. It leaves one layer, which is too few for a second merge.
    EXPECT_TRUE(Merge(LayerMerge::kAll));
    EXPECT_FALSE(Merge(LayerMerge::kAll));
}

} // namespace
