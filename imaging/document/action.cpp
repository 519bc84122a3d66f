/*
 * Keeps lists of undoable steps and walks them back and forth. A cursor parts the children of a
 * list into done ones before it and undone ones after it. Inserting drops the undone ones, while
 * undo and redo step one child, its own children first, and then move the cursor. Beside the
 * cursor, a sequence id names the state that a history is in, with 0 for the saved one. Dropping
 * an action only tells its callback; destroying it is left to the maker.
 */
#include "imaging/document/action.h"

#include "imaging/document/picture.h"

#include <algorithm>

namespace {

// The list lets go of an action: of its children first, then its maker hears of it.
void DropAction(ZelAction* handle);

// Children before the cursor stay done.
ZelAction* TakeChild(CAction& list, size_t index) {
    ZelAction* child = list.children[index];
    list.children.erase(list.children.begin() + index);
    // With two of three steps done, taking out the first leaves the cursor at 1, still behind the
    // same step.
    if (index < size_t(list.cursor))
        --list.cursor;
    if (auto action = Find<CAction>(child))
        action->list = nullptr;
    return child;
}

// From the last child down to a position. Each is taken out first, so that whoever hears of it finds a list
// without it.
void DropChildrenFrom(ZelAction* list, size_t first) {
    for (;;) {
        auto action = Find<CAction>(list);
        if (!action || action->children.size() <= first)
            return;
        DropAction(TakeChild(*action, action->children.size() - 1));
    }
}

void DropAction(ZelAction* handle) {
    DropChildrenFrom(handle, 0);
    auto action = Find<CAction>(handle);
    if (action && action->description.callback)
        action->description.callback(handle, action->description.id, kActionDropped, action->user);
}

// Searches the whole tree below the list. InsertAction asks whether the new child already contains
// the list, since that would close a ring and make the recursion here and in StepAction endless.
bool Holds(ZelAction* list, ZelAction* child) {
    auto action = Find<CAction>(list);
    return action && (list == child || std::any_of(action->children.begin(), action->children.end(),
                                                   [child](ZelAction* held) { return Holds(held, child); }));
}

// Moves the cursor without calling anybody; the state of the list then.
int32_t Seek(CAction& list, int32_t offset) {
    // The sum has 64 bits, so a large offset cannot overflow. The answer is 2 at the end, 1 at the
    // start and 0 in between: with three children and the cursor at 1, an offset of 2 gives 2. An
    // empty list or a target outside it fails and leaves the cursor alone.
    auto count = static_cast<int64_t>(list.children.size()), target = int64_t{list.cursor} + offset;
    if (count == 0 || target > count || target < 0)
        return kImagingFailed;
    list.cursor = static_cast<int32_t>(target);
    return target == count ? 2 : target == 0 ? 1 : 0;
}

// The child that an operation takes next; null when there is none.
ZelAction* NextChild(const CAction& list, int32_t operation) {
    // At cursor 0 an undo wraps around to the largest size_t, which the next line turns into null.
    size_t index = operation == kActionUndo ? list.cursor - size_t{1} : size_t(list.cursor);
    return index < list.children.size() ? list.children[index] : nullptr;
}

// Moves the cursor over a child that was stepped, unless the child ended in its own callback.
void MoveOver(CAction& list, ZelAction* child, int32_t operation) {
    // Searched by handle, since callbacks may have moved the child. When it is gone, TakeChild has
    // already seen to the cursor: an undone child lay before it and lowered it, a redone one lay
    // right at it and did not.
    auto place = std::find(list.children.begin(), list.children.end(), child);
    if (place != list.children.end())
        list.cursor = static_cast<int32_t>(place - list.children.begin()) + (operation == kActionRedo);
}

// All children in turn, then the action itself. 0 when it is done.
int32_t StepAction(ZelAction* handle, int32_t operation) {
    for (;;) {
        auto action = Find<CAction>(handle);
        if (!action)
            return 0; // a child's callback ended it
        // MoveOver shifts the cursor after each child, so the next turn finds the next one: undo
        // goes from the last to the first, redo the other way.
        ZelAction* child = NextChild(*action, operation);
        if (!child) {
            const ActionDesc& description = action->description;
            return description.callback
                       ? description.callback(handle, description.id, operation, action->user)
                       : Seek(*action, 0);
        }
        StepAction(child, operation);
        if (auto present = Find<CAction>(handle))
            MoveOver(*present, child, operation);
    }
}

int32_t StepHistory(ZelPicture* pictureHandle, int32_t operation) {
    auto picture = Find<CPicture>(pictureHandle);
    if (!picture)
        return 0;
    ZelAction* handle = picture->history;
    if (!handle)
        return kImagingFailed;
    auto history = Find<CAction>(handle);
    if (!history)
        return kImagingHistory;
    ZelAction* next = NextChild(*history, operation);
    if (!next)
        return kImagingFailed;
    auto step = Find<CAction>(next);
    if (!step)
        return Seek(*history, 0);

    // Worked out before the callback, which may end the step. A redo leads to the step's own id,
    // an undo to the one before it: undoing the step with id 3 gives 2. Undoing a step that keeps
    // the modified state leaves the history's id as it is.
    int32_t sequenceId = step->sequenceId;
    if (operation == kActionUndo && step->description.kind != kActionKeepsModified)
        --sequenceId;
    else if (operation == kActionUndo)
        sequenceId = history->sequenceId;
    int32_t result = StepAction(next, operation);
    history = Find<CAction>(handle);
    if (!history)
        return kImagingHistory;
    if (result == 0)
        MoveOver(*history, next, operation);
    history->sequenceId = sequenceId;
    return Seek(*history, 0);
}

int32_t ReadChild(const CAction& list, int32_t offset, ActionDesc* description, ZelAction** child) {
    // Positions count from 1, so offset 0 means the last step done and offset 1 the next to redo.
    // A child that no longer exists still gives its position, but nothing is written to the two
    // outputs.
    int64_t position = int64_t{list.cursor} + offset;
    if (position < 1 || position > static_cast<int64_t>(list.children.size()))
        return 0;
    ZelAction* handle = list.children[position - 1];
    if (auto action = Find<CAction>(handle)) {
        if (description)
            *description = action->description;
        if (child)
            *child = handle;
    }
    return static_cast<int32_t>(position);
}

} // namespace

CAction::CAction(const ActionDesc* given, void* user) : CObjectOf(kObjectAction), user(user) {
    if (given)
        description = *given;
}

CAction::~CAction() {
    DropChildrenFrom(Handle(), 0);
    auto holder = Find<CAction>(list);
    if (!holder)
        return;
    // Leaves the list that holds it, so that no dead handle stays there and the cursor follows.
    auto place = std::find(holder->children.begin(), holder->children.end(), Handle());
    if (place != holder->children.end())
        TakeChild(*holder, place - holder->children.begin());
}

int32_t InsertAction(ZelAction* handle, ZelAction* child) {
    auto list = Find<CAction>(handle), added = Find<CAction>(child);
    if (!list || !added)
        return 0;
    if (added->list || Holds(child, handle)) // in a list already, or around this one
        return kImagingArgument;
    if (list->capacity <= 0)
        return kImagingFailed;

    int32_t before = list->cursor;
    // A negative id means that the saved state lies among the undone steps, which are about to go.
    // Numbering the done ones anew keeps their undo from reaching 0: ids -2 and -1 become 2 and 3,
    // the history gets 3, and undoing both ends at 1.
    if (list->sequenceId < 0) {
        int32_t id = 1;
        for (int32_t i = 0; i < list->cursor; ++i)
            if (auto done = Find<CAction>(list->children[i])) {
                id += done->description.kind != kActionKeepsModified;
                done->sequenceId = id;
            }
        list->sequenceId = id;
    }
    // With as many steps done as the list takes, the oldest makes room. Otherwise the undone ones
    // go, since they cannot be redone on top of a new step.
    if (list->cursor == list->capacity)
        DropAction(TakeChild(*list, 0));
    else
        DropChildrenFrom(handle, list->cursor);

    list = Find<CAction>(handle);
    added = Find<CAction>(child);
    if (!list || !added)
        return before;
    list->children.push_back(child);
    added->list = handle;
    list->cursor = static_cast<int32_t>(list->children.size());
    if (added->description.kind != kActionKeepsModified)
        ++list->sequenceId;
    added->sequenceId = list->sequenceId;
    return before;
}

void SetActionCapacity(ZelAction* handle, int32_t capacity) {
    auto list = Find<CAction>(handle);
    if (!list)
        return;
    list->capacity = std::max(capacity, 0);
    // Undone steps too far ahead go first, then the oldest. With five steps, one of them done, and
    // a capacity of 2, steps 5 and 4 go, then step 1, which leaves 2 and 3 to redo.
    DropChildrenFrom(handle, size_t(list->cursor) + list->capacity);
    while ((list = Find<CAction>(handle)) && static_cast<int32_t>(list->children.size()) > list->capacity)
        DropAction(TakeChild(*list, 0));
}

void MarkHistorySaved(CAction& history) {
    history.sequenceId = 0;
    auto countsAt = [&](int32_t index) {
        auto action = Find<CAction>(history.children[index]);
        return action && action->description.kind != kActionKeepsModified;
    };
    auto setAt = [&](int32_t index, int32_t id) {
        if (auto action = Find<CAction>(history.children[index]))
            action->sequenceId = id;
    };
    // Goes backwards from the cursor, so three done steps get -2, -1 and 0. A step that keeps the
    // modified state shares its id with the one before it.
    int32_t id = 0;
    for (int32_t i = history.cursor - 1; i >= 0; --i) {
        setAt(i, id);
        id -= countsAt(i);
    }
    // Undone steps count upwards from the saved state: two of them get 1 and 2.
    id = 0;
    for (int32_t i = history.cursor; i < static_cast<int32_t>(history.children.size()); ++i) {
        id += countsAt(i);
        setAt(i, id);
    }
}

// ---- Exports

ZelAction* zelCreateAction(const ActionDesc* description, void* user, int32_t* error) {
    return AnswerOrError(
        error, [&]() -> ZelAction* { return MakeObject<CAction>(description, user).release()->Handle(); });
}

int32_t zelDestroyAction(ZelAction* action) {
    return Answer([&] {
        DestroyObject(Find<CAction>(action));
        return 0;
    });
}

int32_t zelInsertAction2Action(ZelAction* parent, ZelAction* child) {
    return Answer([&] { return InsertAction(parent, child); });
}

int32_t zelInsertAction2Picture(ZelPicture* picture, ZelAction* action) {
    return Answer([&] {
        auto found = Find<CPicture>(picture);
        if (!found || !Find<CAction>(action))
            return 0;
        // The history is made with the first step. It starts with the modified flag as its id, so
        // a picture that was changed before does not count as saved.
        if (!found->history) {
            auto history = MakeObject<CAction>(nullptr, nullptr);
            history->sequenceId = found->modifiedFlag;
            history->capacity = std::max(found->undoCapacity, 0);
            found->history = history.release()->Handle();
        }
        return InsertAction(found->history, action);
    });
}

int32_t zelGetAction(ZelAction* action, int32_t offset, ActionDesc* description, ZelAction** child) {
    return Answer([&] {
        auto found = Find<CAction>(action);
        return found ? ReadChild(*found, offset, description, child) : 0;
    });
}

int32_t zelGetPictureAction(ZelPicture* picture, int32_t offset, ActionDesc* description, ZelAction** child) {
    return Answer([&]() -> int32_t {
        auto found = Find<CPicture>(picture);
        if (!found || !found->history)
            return 0;
        auto history = Find<CAction>(found->history);
        return history ? ReadChild(*history, offset, description, child) : int32_t{kImagingHistory};
    });
}

int32_t zelUndoAction(ZelPicture* picture) {
    return Answer([&] { return StepHistory(picture, kActionUndo); });
}

int32_t zelRedoAction(ZelPicture* picture) {
    return Answer([&] { return StepHistory(picture, kActionRedo); });
}

int32_t zelSeekAction(ZelEngineObject* object, int32_t offset) {
    return Answer([&] {
        auto picture = FindAs<CPicture>(object);
        if (picture && !picture->history)
            return int32_t{kImagingFailed};
        auto list = picture ? Find<CAction>(picture->history) : FindAs<CAction>(object);
        return list ? Seek(*list, offset) : picture ? int32_t{kImagingHistory} : 0;
    });
}

int32_t zelRemoveAction(ZelEngineObject* object) {
    return Answer([&] {
        // The picture lets go of its history before the history is destroyed, so callbacks find
        // the picture without one. Of an action only the children are dropped, and it stays
        // itself.
        if (auto picture = FindAs<CPicture>(object))
            DestroyObject(std::exchange(picture->history, nullptr));
        else if (auto list = FindAs<CAction>(object))
            DropChildrenFrom(list->Handle(), 0);
        return 0;
    });
}
