#include "platform/system/modules.h"

#include "platform/errors.h"
#include "platform/system/text.h"

#include <algorithm>
#include <climits>
#include <cstdlib>
#include <dlfcn.h>
#include <link.h>
#include <string>

namespace {

// The modules of the system whose functions the platform has.
constexpr std::u16string_view kSystemModules[] = {u"user32.dll",  u"gdi32.dll", u"kernel32.dll",
                                                  u"shell32.dll", u"ole32.dll", u"comctl32.dll"};

const link_map* MapOf(const void* address) {
    Dl_info info;
    void* map = nullptr;
    return dladdr1(address, &info, &map, RTLD_DL_LINKMAP) ? static_cast<const link_map*>(map) : nullptr;
}

// Counts once more. The program itself has no name.
HMODULE Reopen(const link_map* map) {
    return map ? dlopen(*map->l_name ? map->l_name : nullptr, RTLD_LAZY | RTLD_NOLOAD) : nullptr;
}

} // namespace

HMODULE LoadLibraryW(const WCHAR* path) {
    const std::u16string_view name = path ? path : u"";
    HMODULE module = nullptr;
    if (name.starts_with(u'/'))
        module = dlopen(ToHostPath(name).c_str(), RTLD_NOW | RTLD_LOCAL);
    else if (std::any_of(std::begin(kSystemModules), std::end(kSystemModules),
                         [&](std::u16string_view known) { return SameIgnoringCase(name, known); }))
        module = Reopen(MapOf(reinterpret_cast<const void*>(&LoadLibraryW)));
    if (!module)
        SetLastError(ERROR_MOD_NOT_FOUND);
    return module;
}

HMODULE LoadLibraryA(const char* path) {
    return LoadLibraryW(FromHostPath(path ? path : "").c_str());
}

BOOL FreeLibrary(HMODULE module) {
    return module && dlclose(module) == 0;
}

PlatformFunction GetProcAddress(HMODULE module, const char* name) {
    void* address = module && name ? dlsym(module, name) : nullptr;
    // The loader also searches what the module calls. Every module exports the same names: one that lacks a
    // function must not answer with a neighbour's.
    link_map* own = nullptr;
    if (!address || dlinfo(module, RTLD_DI_LINKMAP, &own) != 0 || MapOf(address) != own) {
        SetLastError(ERROR_PROC_NOT_FOUND);
        return nullptr;
    }
    return reinterpret_cast<PlatformFunction>(address);
}

BOOL GetModuleHandleExW(DWORD flags, const void* address, HMODULE* module) {
    *module = flags & GET_MODULE_HANDLE_EX_FLAG_FROM_ADDRESS ? Reopen(MapOf(address)) : nullptr;
    if (!*module) {
        SetLastError(ERROR_MOD_NOT_FOUND);
        return FALSE;
    }
    dlclose(*module); // its address stays the same as long as it is loaded
    return TRUE;
}

DWORD GetModuleFileNameW(HMODULE module, WCHAR* path, DWORD size) {
    link_map* map = nullptr;
    if (module && dlinfo(module, RTLD_DI_LINKMAP, &map) != 0) {
        SetLastError(ERROR_INVALID_HANDLE);
        return 0;
    }
    char full[PATH_MAX];
    if (size == 0 || !realpath(map && *map->l_name ? map->l_name : "/proc/self/exe", full))
        return 0;
    const std::u16string text = FromHostPath(full);
    if (CopyText(path, size, text))
        return static_cast<DWORD>(text.size());
    SetLastError(ERROR_INSUFFICIENT_BUFFER);
    return size;
}
