// Private: the parent of the structs that are classes of this module. Where ZelClass wants Handle, they have
//
//     Word Answer(const Call& call);
//
// and what is raised in there ends as the answer 0.
#pragma once

#include "platform/errors.h"
#include "tools/base/module_classes.h"
#include "tools/base/picture_edit.h"
#include "tools/tool_classes.h"

namespace tools {

template <class Part, uint32_t id, uint32_t parent = kClassTool>
struct ToolClass : ZelClass<Part, id, parent> {
    Word Handle(const Call& call) {
        return AnswerOr(Word(), [&] { return static_cast<Part*>(this)->Answer(call); });
    }
};

template <class Part, uint32_t id>
using OperClass = ToolClass<Part, id, kClassOper>;

// A member that a copy of the object does not take over, such as a running gesture. `Member` is a class.
template <class Member>
struct NotCopied : Member {
    NotCopied() = default;
    NotCopied(const NotCopied&) : Member() {}
    using Member::operator=;
};

} // namespace tools
