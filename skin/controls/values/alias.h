// Private: an alias lies among the children of a node and stands for another element of the tree.
#pragma once

#include "skin/controls/controls.h"
#include "skin/engine/element_calls.h"

struct Alias : ZelClass<Alias, kClassAlias> {
    // Plain nodes that only hold the two names, by the rules for names.
    OwnObject name, target;
    ZelObject parent = nullptr;

    Alias() = default;
    Alias(const Alias& other) : ZelClass(other), name(other.name), target(other.target) {}
    void OnCreate();

    Word Handle(const Call& call);

private:
    bool LoadName(ZelObject holder, ZelObject file);
};
