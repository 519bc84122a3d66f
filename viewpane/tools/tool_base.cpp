/*
 * Gives tools and operations their common answers. A tool remembers the control and view it was
 * attached to; an operation that answers nothing itself counts as one that applies itself and
 * works on the selection.
 */
#include "viewpane/tools/tool_base.h"

namespace viewpane {

ToolBase::ToolBase(const ToolBase& other) : ZelClass(other), view_(other.view_) {
    control_ = static_cast<ZelObject>(other.control_);
}

Word ToolBase::Handle(const Call& call) {
    switch (call.message) {
    case kToolAttach:
        // Null is let through and detaches. An element of another class is refused, and the
        // earlier attachment stays.
        if (const ZelObject control = call.A(kToolAttach);
            control && Zel0GetType(control) != kClassImageControl)
            return 0;
        control_ = call.A(kToolAttach);
        view_ = call.B(kToolAttach);
        return 1;
    case kToolQuery:
        if (ZelObject* control = call.A(kToolQuery))
            *control = control_;
        // The link to the control becomes null when that ends, and the plain pointer to its view
        // is then no longer given out.
        if (ZelView** view = call.B(kToolQuery))
            *view = control_ ? view_ : nullptr;
        return 1;
    }
    return call.Base();
}

Word OperBase::Handle(const Call& call) {
    switch (call.message) {
    case kOperPreview:
    case kOperApply:
    case kOperAppliesItself:
    case kOperWorksOnSelection:
        return 1;
    }
    return call.Base();
}

} // namespace viewpane
