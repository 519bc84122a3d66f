#include "skin/controls/values/alias.h"

void Alias::OnCreate() {
    name = ObjectRef::New(kClassNode);
    target = ObjectRef::New(kClassNode);
}

Word Alias::Handle(const Call& call) {
    switch (call.message) {
    case kElementMove:
    case kNodeMove:
        return MoveNode(self, parent, call.a, call.b);
    case kNodeGetParent:
        return parent;
    case kNodeGetName:
    case kNodeSetName:
    case kNodeCompareName:
        return Send(name, call.message, call.a, call.b);
    case kAliasGetTarget:
        return Send(target, kNodeGetName, call.a, call.b);
    case kAliasSetTarget:
        return Send(target, kNodeSetName, call.a, call.b);
    case kNodeSetParent: {
        const ZelObject old = std::exchange(parent, call.b);
        Send(self, kNodeRelationChanged, parent ? kRelationGotParent : kRelationLostParent,
             parent ? parent : old);
        Send(old, kNodeRelationChanged, kRelationLostChild, self);
        Send(parent, kNodeRelationChanged, kRelationGotChild, self);
        return 0;
    }
    case kAliasResolve: {
        ZelObject top = nullptr;
        for (ZelObject at = parent; at; at = Send(at, kNodeGetParent))
            top = at;
        char wanted[32] = {};
        Send(target, kNodeGetName, sizeof(wanted), wanted);
        return *wanted ? Send(top, kNodeFind, 1, wanted) : Word();
    }
    case kLoadProperty:
        if (call.a == Tag("name"))
            return LoadName(name, call.b);
        if (call.a == Tag("nori"))
            return LoadName(target, call.b);
        Send(call.b, kFileSkip);
        return 1;
    }
    return call.Base();
}

Word Alias::LoadName(ZelObject holder, ZelObject file) {
    char text[32] = {};
    const Word read = Send(file, kFileReadText, sizeof(text), text);
    if (read)
        Send(holder, kNodeSetName, 0, text);
    return read;
}
