/*
 * Drives a picture's history through the exported calls and compares what the callbacks wrote
 * down. The fixture passes itself to each action as the user pointer, so that the callback can
 * append to its log; reading the log also empties it, and a check sees just what came since the
 * last one. A test sets a number in the fixture to make the callback of that action report a
 * failure or destroy the action while it is being stepped.
 */
#include "imaging/document/action.h"
#include "imaging/test_objects.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <map>

using testing::ElementsAre;

namespace {

// Makes actions that write down what happens to them: "u2" is the undo of action 2, "r2" its redo, "d2" its
// drop. Like the program, it destroys an action when the engine lets go of it.
class ActionTest : public testing::Test {
protected:
    ZelAction* Make(int32_t number, int32_t kind = 0) {
        ActionDesc description{number, kind, Happened, 0};
        return actions[number] = zelCreateAction(&description, this, nullptr);
    }

    int32_t Insert(int32_t number, int32_t kind = 0) {
        return zelInsertAction2Picture(picture, Make(number, kind));
    }

    static int32_t Happened(ZelAction* action, intptr_t id, int32_t operation, void* user) {
        auto test = static_cast<ActionTest*>(user);
        // The operation is an index into the letters, so this rests on drop, undo and redo being
        // 0, 1 and 2.
        test->log += "dur"[operation] + std::to_string(id) + " ";
        if (operation == kActionDropped || id == test->endsItself)
            zelDestroyAction(action);
        return id == test->fails;
    }

    std::string Log() { return std::exchange(log, {}); }
    void SetCapacity(int32_t capacity) {
        zelSetPictureProperty(picture, kPictureUndoCapacity, &capacity, sizeof(capacity), 0);
    }
    void MarkSaved() {
        int32_t no = 0;
        zelSetPictureProperty(picture, kPictureModified, &no, sizeof(no), 0);
    }
    int32_t IsModified() {
        int32_t value = -1;
        zelGetPictureProperty(picture, kPictureModified, &value, sizeof(value), nullptr);
        return value;
    }
    std::vector<int32_t> SequenceIds() {
        auto history = Find<CAction>(Find<CPicture>(picture)->history);
        // The history's own id comes first, then those of its steps from the oldest on.
        std::vector<int32_t> ids{history->sequenceId};
        for (ZelAction* child : history->children)
            ids.push_back(Find<CAction>(child)->sequenceId);
        return ids;
    }

    std::string log;
    std::map<int32_t, ZelAction*> actions;
    // The tests number their actions from 1, so 0 matches none.
    int32_t fails = 0, endsItself = 0;
    // Declared last and so destroyed first, while the log is still there for callbacks that this
    // may cause.
    HandleGuard<ZelPicture> picture = NewPicture();
};

TEST_F(ActionTest, UndoAndRedoWalkTheHistory) {
    EXPECT_EQ(zelUndoAction(picture), kImagingFailed);
    SetCapacity(10);
    for (int32_t number : {1, 2, 3})
        EXPECT_EQ(Insert(number), number - 1);
    EXPECT_EQ(zelRedoAction(picture), kImagingFailed);
    EXPECT_EQ(zelUndoAction(picture), 0);
    EXPECT_EQ(zelUndoAction(picture), 0);
    EXPECT_EQ(zelUndoAction(picture), 1);
    EXPECT_EQ(zelUndoAction(picture), kImagingFailed);
    EXPECT_EQ(zelRedoAction(picture), 0);
    EXPECT_EQ(Log(), "u3 u2 u1 r1 ");
    // Goes from 1 to 3, which is the end. The empty log below shows that seeking calls nobody.
    EXPECT_EQ(zelSeekAction(picture, 2), 2);
    EXPECT_EQ(zelSeekAction(picture, 1), kImagingFailed);
    EXPECT_EQ(zelSeekAction(picture, 0), 2);
    EXPECT_EQ(Log(), "");

    ActionDesc description{};
    ZelAction* step = nullptr;
    EXPECT_EQ(zelGetPictureAction(picture, 0, &description, &step), 3);
    EXPECT_EQ(description.id, 3);
    EXPECT_EQ(step, actions[3]);
    EXPECT_EQ(zelGetPictureAction(picture, 1, nullptr, nullptr), 0);

    EXPECT_EQ(zelRemoveAction(picture), 0);
    EXPECT_EQ(Log(), "d3 d2 d1 ");
}

TEST_F(ActionTest, AFullHistoryLetsGoOfTheOldestStep) {
    SetCapacity(3);
    for (int32_t number : {1, 2, 3, 4})
        Insert(number);
    EXPECT_EQ(Log(), "d1 ");
    zelUndoAction(picture);
    // The cursor is at 2 and the capacity is 3, so the undone step 4 goes and not the oldest one.
    Insert(5);
    EXPECT_EQ(Log(), "u4 d4 ");
    SetCapacity(1);
    EXPECT_EQ(Log(), "d2 d3 ");
    SetCapacity(0);
    ZelAction* refused = Make(6);
    EXPECT_EQ(zelInsertAction2Picture(picture, refused), kImagingFailed);
    EXPECT_EQ(Log(), "d5 ");
    zelDestroyAction(refused);
}

TEST_F(ActionTest, ThePictureKnowsItsSavedState) {
    SetCapacity(10);
    for (int32_t number : {1, 2, 3})
        Insert(number);
    EXPECT_EQ(IsModified(), 1);
    zelUndoAction(picture);
    zelUndoAction(picture);
    MarkSaved();
    // The one step done has id 0 like the history, and the two undone ones count on from there.
    EXPECT_THAT(SequenceIds(), ElementsAre(0, 0, 1, 2));
    EXPECT_EQ(IsModified(), 0);
    zelRedoAction(picture);
    EXPECT_EQ(IsModified(), 1);
    zelUndoAction(picture);
    EXPECT_EQ(IsModified(), 0);
    // Steps 2 and 3 are dropped, and the new one takes over the id 0 of the saved state.
    Insert(4, kActionKeepsModified);
    EXPECT_EQ(IsModified(), 0);
    zelUndoAction(picture);
    EXPECT_EQ(IsModified(), 0);
}

TEST_F(ActionTest, StepsBeforeTheSavedStateStayModified) {
    SetCapacity(10);
    for (int32_t number : {1, 2, 3})
        Insert(number);
    MarkSaved();
    EXPECT_THAT(SequenceIds(), ElementsAre(0, -2, -1, 0));
    zelUndoAction(picture);
    // The saved state goes with the undone step 3. The two steps left are numbered 2 and 3 and the
    // new one gets 4, so the undos below pass 3, 2 and 1 but not 0.
    Insert(4);
    EXPECT_THAT(SequenceIds(), ElementsAre(4, 2, 3, 4));
    for (int32_t id : {3, 2, 1}) {
        zelUndoAction(picture);
        EXPECT_EQ(SequenceIds()[0], id);
        EXPECT_EQ(IsModified(), 1);
    }
}

TEST_F(ActionTest, AStepThatFailsStaysDone) {
    SetCapacity(10);
    Insert(1);
    Insert(2);
    fails = 2;
    EXPECT_EQ(zelUndoAction(picture), 2);
    // The id has gone back by one although the cursor is still behind step 2.
    EXPECT_EQ(SequenceIds()[0], 1);
    EXPECT_EQ(zelGetPictureAction(picture, 0, nullptr, nullptr), 2);
}

TEST_F(ActionTest, AStepOfStepsTakesThemInOrder) {
    SetCapacity(10);
    Insert(1);
    for (int32_t number : {2, 3})
        EXPECT_EQ(zelInsertAction2Action(actions[1], Make(number)), number - 2);
    EXPECT_EQ(zelInsertAction2Action(actions[2], actions[1]), kImagingArgument) << "a step inside itself";
    EXPECT_EQ(zelInsertAction2Picture(picture, actions[1]), kImagingArgument) << "a step that is there";
    zelUndoAction(picture);
    zelRedoAction(picture);
    // Children come before the step that holds them, in falling order for undo and in rising order
    // for redo.
    EXPECT_EQ(Log(), "u3 u2 u1 r2 r3 r1 ");
    EXPECT_EQ(zelGetAction(actions[1], 0, nullptr, nullptr), 2);
    EXPECT_EQ(zelSeekAction(actions[1], -1), 0);
    zelRemoveAction(picture);
    EXPECT_EQ(Log(), "d3 d2 d1 ");
}

TEST_F(ActionTest, ActionsMayEndInTheirOwnCallbacks) {
    SetCapacity(9);
    for (int32_t number : {1, 2, 3})
        Insert(number);
    endsItself = 3;
    // Step 3 leaves the history during its own undo, which takes the cursor from 3 to 2.
    EXPECT_EQ(zelUndoAction(picture), 2) << "two steps are left, both done";
    EXPECT_EQ(zelUndoAction(picture), 0);
    endsItself = 2;
    // Step 2 ends while it is redone. Step 1 is the only one left and the cursor is behind it,
    // hence 2 for the end.
    EXPECT_EQ(zelRedoAction(picture), 2);
    Insert(4); // may lie where an ended one was
    EXPECT_EQ(Log(), "u3 u2 r2 ");
    EXPECT_EQ(zelGetPictureAction(picture, 0, nullptr, nullptr), 2);
    zelRemoveAction(picture);
    // Steps 2 and 3 had left the history when they were destroyed, so no drop is reported for
    // them.
    EXPECT_EQ(Log(), "d4 d1 ");
}

} // namespace
