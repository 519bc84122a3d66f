/*
 * Lists the built-in window classes in a static table, so the returned span stays valid after the
 * call.
 */
#include "platform/controls/built_in_classes.h"
#include "platform/controls/tree_view.h"
#include "platform/windows/windows.h"

std::span<const BuiltInClass> BuiltInClasses() {
    static constexpr BuiltInClass kClasses[] = {
        {u"STATIC", DefWindowProcW, 0},
        {u"EDIT", EditProcedure, CS_DBLCLKS},
        {WC_TREEVIEWW, TreeViewProcedure, CS_DBLCLKS},
    };
    return kClasses;
}
