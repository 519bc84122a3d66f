// Private: an action of the engine as an object. It passes the engine's calls on to whoever created it.
#pragma once

#include "viewpane/viewpane.h"

#include <vector>

namespace viewpane {

// Answers the questions for the steps in a picture or an action. It keeps the elements that it has to make
// for actions without one; those actions stay their creators'.
class ActionFinder {
public:
    using Getter = int32_t (*)(HANDLE list, int32_t offset, ActionDesc* description, HANDLE* action);

    ActionFinder() = default;
    ActionFinder(const ActionFinder&) = delete;
    ~ActionFinder();

    int32_t Find(Getter get, HANDLE list, int32_t offset, ActionQuery* query);

private:
    std::vector<ObjectRef> made_;
};

class ActionElement : public ZelClass<ActionElement, kClassAction, kClassElement> {
public:
    ActionElement() = default;
    // A copy gets an action of its own, in no list and without children, with the same data and callback.
    // That hears of each that was inserted, so inserting a copy is for a creator whose data can be shared.
    // An element that is only bound to somebody else's action can't be copied.
    ActionElement(const ActionElement& original);

    void OnCopy(ZelObject) { Bind(action_); }
    void OnDestroy();
    Word Handle(const Call& call);

private:
    static int32_t Forward(HANDLE action, intptr_t data, int32_t operation, void* element);

    HANDLE NewAction(const ActionDescriptor& descriptor);
    bool Create(intptr_t creatorWord, const ActionDescriptor& descriptor);
    void Bind(HANDLE action);
    bool Insert(int32_t (*insert)(HANDLE list, HANDLE action), HANDLE list);

    HANDLE action_ = nullptr;
    bool isCreator_ = false; // of action_
    ActionDescriptor descriptor_ = {};
    intptr_t creatorWord_ = 0;
    ActionFinder children_;
};

} // namespace viewpane
