// Private: a list of objects, each kept while it is in there. Copies hold the same objects.
#pragma once

#include "skin/controls/controls.h"
#include "skin/engine/element_calls.h"

#include <vector>

struct ObjectList : ZelClass<ObjectList, kClassObjectList> {
    std::vector<ObjectRef> objects;

    Word Handle(const Call& call);

private:
    int32_t Insert(intptr_t index, ZelObject object);
};
