// The module of the base class: a thing with a title that holds other things.
#include "outside/zelbase/test_modules/messages.h"

#include <string>
#include <vector>

namespace {

struct Thing : ZelClass<Thing, Tag("thng")> {
    std::string title;
    std::vector<OwnObject> things;
    // Not counted: the holder already owns this thing, and a reference back would keep both alive
    // for good.
    ZelObject holder = nullptr;

    void OnCopy(ZelObject) {
        // The member copy brought over the source's holder, which does not hold this copy. The
        // things were already copied by OwnObject and now learn their new holder.
        holder = nullptr;
        for (const OwnObject& thing : things)
            Send(thing, kHeldBy, self);
    }

    void OnDestroy() {
        // Others may still keep a thing, and its holder would then point to an object that is
        // gone.
        for (const OwnObject& thing : things)
            Send(thing, kHeldBy, nullptr);
    }

    Word Handle(const Call& call) {
        switch (call.message) {
        case kGetTitle:
            return call.Answer(kGetTitle, title.c_str());
        case kSetTitle:
            title = call.A(kSetTitle);
            return 1;
        case kPutOn:
            things.push_back(ObjectRef::Keep(call.A(kPutOn)));
            return Send(call.A(kPutOn), kHeldBy, self);
        case kCount: {
            // Each thing counts itself, so an empty one answers 1.
            int32_t count = 1;
            for (const OwnObject& thing : things)
                count += Send(thing, kCount);
            return count;
        }
        case kHeldBy:
            holder = call.A(kHeldBy);
            return 1;
        case kWhoHolds:
            return holder;
        }
        return call.Base();
    }
};

ClassList<Thing> classes;

} // namespace

EXPORTED_C int Zel0Init(intptr_t module) {
    classes.Start(module);
    return 1;
}

EXPORTED_C void Zel0Uninit() {
    classes.Stop();
}
