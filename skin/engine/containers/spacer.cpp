#include "skin/engine/containers/spacer.h"

#include "skin/engine/base/configuration.h"
#include "skin/engine/element_calls.h"

Word Spacer::Handle(const Call& call) {
    switch (call.message) {
    case kElementMove:
    case kNodeMove:
        return MoveNode(self, owner, call.A(kElementMove), call.B(kElementMove));
    case kElementPassParent:
    case kNodeSetParent:
        owner = call.B(kElementPassParent);
        return 0;
    case kElementGetLayoutKind:
        return kLayoutSpacer;
    case kSpacerGetLength:
        return length;
    case kSpacerSetLength:
        length = call.A(kSpacerSetLength);
        return 0;
    case kNodeFindId:
        return call.A(kNodeFindId) == id ? self : nullptr;
    case kLoadProperty: {
        if (call.A(kLoadProperty) != Tag("x") && call.A(kLoadProperty) != Tag("ptid"))
            return Send(call.B(kLoadProperty), kFileSkip);
        int32_t value = 0;
        Word read = Send(call.B(kLoadProperty), kFileReadInteger, 0, &value);
        if (read)
            (call.A(kLoadProperty) == Tag("x") ? length : id) =
                call.A(kLoadProperty) == Tag("x") ? Scaled(value) : value;
        return read;
    }
    }
    return call.Base();
}
