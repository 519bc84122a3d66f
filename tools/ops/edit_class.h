// Private: operations that edit the picture themselves and record their own step.
#pragma once

#include "tools/base/tool_class.h"
#include "tools/ops/operations.h"

namespace tools {

// ---- The forms of their functions: with or without parameters, with or without an answer

template <class Result, class... Params>
Word CallEdit(Result (*function)(const Site&, const Params&...), const Site& site, const void* parameters) {
    if (sizeof...(Params) > 0 && !parameters)
        return 0;
    if constexpr (std::is_void_v<Result>) {
        function(site, *static_cast<const Params*>(parameters)...);
        return 0;
    } else {
        return Word(function(site, *static_cast<const Params*>(parameters)...));
    }
}

// The class that calls such a function when it is applied to a control with a picture. The others are its
// answers to kOperWorksOnSelection and kOperPreview.
template <uint32_t id, auto function, bool worksOnSelection = false, bool acceptsPreview = true>
struct EditClass : OperClass<EditClass<id, function, worksOnSelection, acceptsPreview>, id> {
    Word Answer(const Call& call) {
        switch (call.message) {
        case kOperPreview:
            return acceptsPreview;
        case kOperApply: {
            // No step would take back what the tool list did for a preview, such as turning text into pixels.
            Send(call.A(kOperApply), kImageControlEndPreview);
            const Site site = Site::OfControl(call.A(kOperApply));
            return site ? CallEdit(function, site, call.B(kOperApply)) : Word();
        }
        case kOperWorksOnSelection:
            return worksOnSelection;
        }
        return call.Base();
    }
};

} // namespace tools
