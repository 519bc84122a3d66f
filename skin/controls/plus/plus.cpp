// Start and stop of the second module of controls. The program loads it as a module.
#include "skin/controls/plus/plus.h"

#include "platform/windows/window_classes.h"

namespace {

// Whoever adds a class to this library adds it here.
ClassList<> classes;

// Registered by the controls when they first need them.
constexpr const WCHAR* kWindowClasses[] = {u"ComboTxtFocusWnd", u"MenuMgr"};

} // namespace

int Zel0InitCommonET() {
    return classes.Start(0);
}

int Zel0UninitCommonET() {
    const int starts = classes.Stop();
    if (starts == 0)
        for (const WCHAR* name : kWindowClasses)
            UnregisterClassW(name, nullptr);
    return starts;
}

int Zel0Init(intptr_t module) {
    classes.Start(module);
    return 1;
}

int Zel0Uninit() {
    return Zel0UninitCommonET();
}
