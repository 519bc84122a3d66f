/*
 * Answers for a gap in a container: its length, its id and its owner, which a parent sets by
 * message and MoveNode later uses as the place to take it from. Messages it does not know go to
 * the base class.
 */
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
        const uint32_t tag = call.A(kLoadProperty);
        ZelObject file = call.B(kLoadProperty);
        if (tag != Tag("x") && tag != Tag("ptid"))
            return Send(file, kFileSkip);
        int32_t value = 0;
        const bool read = Send(file, kFileReadInteger, 0, &value);
        // Only the length is scaled to the screen; the id is kept as read. When reading fails,
        // both fields stay unchanged and the caller gets false.
        if (read)
            (tag == Tag("x") ? length : id) = tag == Tag("x") ? Scaled(value) : value;
        return read;
    }
    }
    return call.Base();
}
