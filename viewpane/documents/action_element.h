// Private: an action of the engine as an object. It passes the engine's calls on to whoever created it.
#pragma once

#include "viewpane/viewpane.h"

#include <vector>

namespace viewpane {

// Answers the questions for the steps in a picture or an action. It keeps the elements that it has to make
// for actions without one; those actions stay their creators'.
class ActionFinder {
public:
    ActionFinder() = default;
    ActionFinder(const ActionFinder&) = delete;
    ~ActionFinder();

    template <class List>
    int32_t Find(int32_t (*get)(List*, int32_t, ActionDesc*, ZelAction**), List* list, int32_t offset,
                 ActionQuery* query) {
        ActionDesc description = {};
        ZelAction* action = nullptr;
        const int32_t result = get(list, offset, &description, &action);
        if (action && query)
            *query = {description, ElementOf(action)};
        return result;
    }

private:
    ZelObject ElementOf(ZelAction* action);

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
    static int32_t Forward(ZelAction* action, intptr_t data, int32_t operation, void* element);

    ZelAction* NewAction(const ActionDescriptor& descriptor);
    bool Create(intptr_t creatorWord, const ActionDescriptor& descriptor);
    void Bind(ZelAction* action);
    template <class List>
    bool Insert(int32_t (*insert)(List* list, ZelAction* action), List* list);

    ZelAction* action_ = nullptr;
    bool isCreator_ = false; // of action_
    ActionDescriptor descriptor_ = {};
    intptr_t creatorWord_ = 0;
    ActionFinder children_;
};

} // namespace viewpane
