// All tools and operations in any order, undone to the start and redone to the end.
#include "outside/zelsys/test_counted_heap.h"
#include "tools/base/picture_edit.h"
#include "tools/test_moves.h"

#include <map>

namespace {

constexpr int kSequences = 12;
constexpr int kMoves = 150;
constexpr int kSelectEvery = 5; // most moves drop the selection, and many need one

void SelectSomething(RandomSequence& test) {
    const POINT corner = test.Somewhere();
    const RECT rect = RectAt({corner.x / 2, corner.y / 2}, {test.Between(20, 90), test.Between(20, 90)});
    tools::PictureEdit edit(tools::Site::OfControl(test.control));
    edit.MergeFloat();
    edit.SetSelection(tools::NewFilledLayer(rect, kPixel8, tools::kOpaque));
    edit.Record(kClassMarqueeSelectTool, tools::kSelectionStep);
}

ObjectRef NewStack() {
    ObjectRef stack = NewTestPicture(270, 90);
    ZelLayer* lettering = Send(AddTestLayer(stack, NewTestLayer({30, 20, 100, 60})), kLayerGetHandle);
    const HeapBlock text(8);
    TextLayerRecord record = {};
    record.text = text.Handle();
    SetPropertyOf(lettering, kLayerContentKind, kContentText);
    SetPropertyOf(lettering, kLayerTextRecord, record);
    Send(stack, kPictureSetCurrentIndex, 2);
    Send(stack, kPictureSetUndoCapacity, 10 * kMoves);
    return stack;
}

// A base of the fixture: when the window, the picture and the tools are gone, so are their blocks.
struct LeavesNoBlocks {
    ~LeavesNoBlocks() { EXPECT_EQ(liveBlocks, before); }
    const int64_t before = liveBlocks;
};

class Sequence : LeavesNoBlocks, public RandomSequence, public testing::WithParamInterface<int> {
protected:
    // The first time at a step, it is noted.
    bool IsAsNoted() {
        const auto noted = states_.try_emplace(StepsDone(), State()).first;
        EXPECT_EQ(State(), noted->second) << "at step " << StepsDone();
        return !HasFailure();
    }

private:
    std::map<int, PictureState> states_;
};

TEST_P(Sequence, IsUndoneAndRedoneStepByStep) {
    random.seed(GetParam());
    OpenView(400, 300, GetParam() % 2 ? Drawn::kInWindow : Drawn::kBySkin); // some tools need the window
    Show(NewStack());
    ASSERT_TRUE(IsAsNoted());
    for (int i = 0; i < kMoves; i++) {
        const size_t move = random() % Moves().size();
        random() % kSelectEvery == 0 ? SelectSomething(*this) : Moves()[move](*this);
        ASSERT_TRUE(IsAsNoted()) << "move " << move << " changed the picture without a step";
    }
    const int steps = StepsDone();
    EXPECT_GT(steps, kMoves / 5);
    while (Undo())
        ASSERT_TRUE(IsAsNoted());
    EXPECT_FALSE(Send(picture, kPictureIsModified));
    while (Redo())
        ASSERT_TRUE(IsAsNoted());
    EXPECT_EQ(StepsDone(), steps);
}

INSTANTIATE_TEST_SUITE_P(Random, Sequence, testing::Range(0, kSequences));

} // namespace
