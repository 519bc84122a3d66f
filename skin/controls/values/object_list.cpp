#include "skin/controls/values/object_list.h"

#include <algorithm>

Word ObjectList::Handle(const Call& call) {
    switch (call.message) {
    case kObjectsInsert:
        return Insert(call.A(kObjectsInsert), call.B(kObjectsInsert));
    case kObjectsAppend:
        return Insert(-1, call.B(kObjectsAppend));
    case kObjectsPrepend:
        return Insert(0, call.B(kObjectsPrepend));
    case kObjectsDropLast:
        if (!objects.empty())
            objects.pop_back();
        return 0;
    case kObjectsDropFirst:
        if (!objects.empty())
            objects.erase(objects.begin());
        return 0;
    case kObjectsIsEmpty:
        return objects.empty();
    case kObjectsCount:
        return objects.size();
    case kObjectsFirst:
        return objects.empty() ? nullptr : objects.front().Get();
    case kObjectsLast:
        return objects.empty() ? nullptr : objects.back().Get();
    case kObjectsRemove:
        if (const auto found = std::ranges::find(objects, call.B(kObjectsRemove), &ObjectRef::Get);
            found != objects.end())
            objects.erase(found);
        return 0;
    case kObjectsClear:
        objects.clear();
        return 0;
    case kObjectsGet: {
        const intptr_t index = call.A(kObjectsGet);
        return index >= 0 && index < std::ssize(objects) ? objects[static_cast<size_t>(index)].Get()
                                                         : nullptr;
    }
    }
    return call.Base();
}

// Answers the new count after appending, else the place.
int32_t ObjectList::Insert(intptr_t index, ZelObject object) {
    const int32_t count = static_cast<int32_t>(objects.size());
    if (!object || index < -1 || index > count)
        return -1;
    const bool appends = index == -1 || index == count;
    objects.insert(appends ? objects.end() : objects.begin() + index, ObjectRef::Keep(object));
    return appends ? count + 1 : index;
}
