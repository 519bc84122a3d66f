// Modules, and the folder in which the program looks for them.
#include "outside/zelsys/zelsys.h"

#include "platform/system/modules.h"

ZelUnit zelUnitOpen(const char16_t* path) {
    return static_cast<ZelUnit>(path ? LoadLibraryW(path) : nullptr);
}

void* zelUnitProc(ZelUnit unit, const char* name) {
    return unit ? reinterpret_cast<void*>(GetProcAddress(unit, name)) : nullptr;
}

void zelUnitClose(ZelUnit unit) {
    if (unit)
        FreeLibrary(unit);
}

// The program and its libraries lie in one folder. This library's own place also holds when another program
// uses it. The current folder would let anybody's files be loaded.
int zelGetWorkDirectory(int, char16_t* folder) {
    HMODULE here = nullptr;
    GetModuleHandleExW(GET_MODULE_HANDLE_EX_FLAG_FROM_ADDRESS | GET_MODULE_HANDLE_EX_FLAG_UNCHANGED_REFCOUNT,
                       reinterpret_cast<const void*>(&zelGetWorkDirectory), &here);
    DWORD length = GetModuleFileNameW(here, folder, MAX_PATH);
    if (length == 0 || length >= MAX_PATH)
        return 0;
    while (length && folder[length - 1] != u'/')
        length--;
    folder[length] = 0;
    return length > 0;
}
