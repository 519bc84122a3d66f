#include "skin/engine/containers/spacer.h"

#include "skin/engine/base/configuration.h"
#include "skin/engine/element_calls.h"

Word Spacer::Handle(const Call& call) {
    switch (call.message) {
    case kElementMove:
    case kNodeMove:
        return MoveNode(self, owner, call.a, call.b);
    case kElementPassParent:
    case kNodeSetParent:
        owner = call.b;
        return 0;
    case kElementGetLayoutKind:
        return kLayoutSpacer;
    case kSpacerGetLength:
        return length;
    case kSpacerSetLength:
        length = static_cast<int32_t>(call.a);
        return 0;
    case kNodeFindId:
        return call.a == id ? self : nullptr;
    case kLoadProperty: {
        if (call.a != Tag("x") && call.a != Tag("ptid"))
            return Send(call.b, kFileSkip);
        int32_t value = 0;
        Word read = Send(call.b, kFileReadInteger, 0, &value);
        if (read)
            (call.a == Tag("x") ? length : id) = call.a == Tag("x") ? Scaled(value) : value;
        return read;
    }
    }
    return call.Base();
}
