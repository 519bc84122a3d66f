// Private: the parents of all tools and of all operations.
#pragma once

#include "viewpane/tool_calls.h"

namespace viewpane {

// Knows the control that it is attached to.
class ToolBase : public ZelClass<ToolBase, kClassTool, kClassElement> {
public:
    ToolBase() = default;
    ToolBase(const ToolBase& other);

    Word Handle(const Call& call);

private:
    ElementLink control_;
    ZelView* view_ = nullptr; // the control's
};

// Applies itself, and does nothing.
struct OperBase : ZelClass<OperBase, kClassOper, kClassElement> {
    Word Handle(const Call& call);
};

} // namespace viewpane
