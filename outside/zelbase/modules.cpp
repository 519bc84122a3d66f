// Modules are shared libraries that register classes when they are loaded.
#include "platform/system/modules.h"
#include "outside/zelbase/classes.h"

#include <atomic>

namespace {
std::atomic<int> starts{0};
}

// The model itself needs no preparation; the calls only count.
int Zel0InitCore() {
    return ++starts;
}

int Zel0UninitCore() {
    return --starts;
}

HMODULE Zel0LoadModuleDllW(const char16_t* path) {
    HMODULE module = path ? LoadLibraryW(path) : nullptr;
    if (!module)
        return nullptr;
    auto start = reinterpret_cast<int (*)(intptr_t)>(GetProcAddress(module, "Zel0Init"));
    if (start && start(reinterpret_cast<intptr_t>(module)))
        return module;
    FreeLibrary(module);
    return nullptr;
}

void Zel0FreeModuleDll(HMODULE module) {
    if (!module)
        return;
    if (auto stop = reinterpret_cast<void (*)()>(GetProcAddress(module, "Zel0Uninit")))
        stop();
    // Somebody may still hold an object of it: then its code has to stay.
    if (!IsModuleInUse(reinterpret_cast<intptr_t>(module)))
        FreeLibrary(module);
}
