/*
 * Looks a cursor up by number and puts it on the pointer, and on a window's class if one is given.
 */
#include "app/shell/base/cursors.h"

#include "platform/system/modules.h"
#include "platform/windows/window_classes.h"

static HMODULE ProgramModule() {
    HMODULE module = nullptr;
    // Finds the module by this function's own address, and adds no reference that would have to be
    // released.
    GetModuleHandleExW(GET_MODULE_HANDLE_EX_FLAG_FROM_ADDRESS | GET_MODULE_HANDLE_EX_FLAG_UNCHANGED_REFCOUNT,
                       reinterpret_cast<const void*>(&ProgramModule), &module);
    return module;
}

HCURSOR LoadAppCursor(int id) {
    const HCURSOR desktops = LoadCursorW(nullptr, id);
    return desktops ? desktops : LoadCursorW(ProgramModule(), id);
}

void SetAppCursor(int id, HWND window) {
    const HCURSOR cursor = LoadAppCursor(id);
    if (!cursor) // would hide the pointer
        return;
    if (window)
        SetClassLongW(window, GCL_HCURSOR, reinterpret_cast<intptr_t>(cursor));
    SetCursor(cursor);
}
