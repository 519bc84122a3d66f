// Private: undoable steps. A list of steps is an action too: a picture's history is one without a callback.
//
// Callbacks may end actions, the one that they are called for included, and change lists. So everything here
// goes by handles, and an object is looked up again after each call.
#pragma once

#include "imaging/objects/engine_object.h"

class CAction final : public CObjectOf<ZelAction> {
public:
    CAction(const ActionDesc* description, void* user);
    ~CAction() override;

    std::vector<ZelAction*> children; // oldest first; they belong to who made them
    ZelAction* list = nullptr;        // the one that holds this action
    int32_t capacity = 10;
    int32_t cursor = 0;     // how many children are done
    int32_t sequenceId = 0; // of a step: the history's right after it; of a history: its present state
    ActionDesc description{};
    void* user;
};

// The number of steps done before, or -1 when the list takes none.
int32_t InsertAction(ZelAction* list, ZelAction* child);

void SetActionCapacity(ZelAction* list, int32_t capacity);

// The present state counts as the saved one from now on.
void MarkHistorySaved(CAction& history);
