// All tools and operations in any order, undone to the start and redone to the end.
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
    HANDLE lettering = Send(AddTestLayer(stack, NewTestLayer({30, 20, 100, 60})), kLayerGetHandle);
    const HeapBlock text(8);
    TextLayerRecord record = {};
    record.text = text.Handle();
    SetPropertyOf(lettering, kLayerContentKind, kContentText);
    SetPropertyOf(lettering, kLayerTextRecord, record);
    Send(stack, kPictureSetCurrentIndex, 2);
    Send(stack, kPictureSetUndoCapacity, 10 * kMoves);
    return stack;
}

TEST_F(RandomSequence, IsUndoneAndRedoneStepByStep) {
    OpenView(400, 300);
    for (int seed = 0; seed < kSequences; seed++) {
        random.seed(seed);
        Send(control, kImageControlSetPicture);
        Show(NewStack());
        std::map<int, PictureState> states = {{0, State()}};
        const auto isAsNoted = [&] {
            const auto noted = states.try_emplace(StepsDone(), State()).first;
            EXPECT_EQ(State(), noted->second) << "sequence " << seed << ", step " << StepsDone();
            return !HasFailure();
        };
        for (int i = 0; i < kMoves; i++) {
            const size_t move = random() % Moves().size();
            random() % kSelectEvery == 0 ? SelectSomething(*this) : Moves()[move](*this);
            ASSERT_TRUE(isAsNoted()) << "move " << move << " changed the picture without a step";
        }
        const int steps = StepsDone();
        EXPECT_GT(steps, kMoves / 4);
        while (Undo())
            ASSERT_TRUE(isAsNoted());
        EXPECT_FALSE(Send(picture, kPictureIsModified));
        while (Redo())
            ASSERT_TRUE(isAsNoted());
        EXPECT_EQ(StepsDone(), steps);
    }
}

} // namespace
