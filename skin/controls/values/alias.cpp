#include "skin/controls/values/alias.h"

void Alias::OnCreate() {
    name = ObjectRef::New(kClassNode);
    target = ObjectRef::New(kClassNode);
}

Word Alias::Handle(const Call& call) {
    switch (call.message) {
    case kElementMove:
    case kNodeMove:
        return MoveNode(self, parent, call.A(kNodeMove), call.B(kNodeMove));
    case kNodeGetParent:
        return parent;
    case kNodeGetName:
    case kNodeSetName:
    case kNodeCompareName:
        return Send(name, call.message, call.a, call.b);
    case kAliasGetTarget:
        return Send(target, kNodeGetName, call.A(kAliasGetTarget), call.B(kAliasGetTarget));
    case kAliasSetTarget:
        Send(target, kNodeSetName, 0, call.B(kAliasSetTarget));
        return 0;
    case kNodeSetParent: {
        const ZelObject old = std::exchange(parent, call.B(kNodeSetParent));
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
        return *wanted ? Send(top, kNodeFind, 1, wanted) : nullptr;
    }
    case kLoadProperty:
        if (call.A(kLoadProperty) == Tag("name"))
            return LoadName(name, call.B(kLoadProperty));
        if (call.A(kLoadProperty) == Tag("nori"))
            return LoadName(target, call.B(kLoadProperty));
        Send(call.B(kLoadProperty), kFileSkip);
        return 1;
    }
    return call.Base();
}

bool Alias::LoadName(ZelObject holder, ZelObject file) {
    char text[32] = {};
    const bool read = Send(file, kFileReadText, sizeof(text), text);
    if (read)
        Send(holder, kNodeSetName, 0, text);
    return read;
}
