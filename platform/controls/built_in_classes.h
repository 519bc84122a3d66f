// Private to the platform: the window classes that nobody has to register.
#pragma once

#include "platform/windows/window_classes.h"

#include <span>

struct BuiltInClass {
    const WCHAR* name;
    WNDPROC procedure;
    UINT style;
};

std::span<const BuiltInClass> BuiltInClasses();

LRESULT EditProcedure(HWND window, UINT message, WPARAM wParam, LPARAM lParam);
LRESULT TreeViewProcedure(HWND window, UINT message, WPARAM wParam, LPARAM lParam);
