#include "platform/controls/built_in_classes.h"
#include "platform/windows/windows.h"

std::span<const BuiltInClass> BuiltInClasses() {
    static constexpr BuiltInClass kClasses[] = {
        {u"STATIC", DefWindowProcW, 0},
        {u"EDIT", EditProcedure, CS_DBLCLKS},
    };
    return kClasses;
}
