// Shared libraries loaded while the program runs, and where they lie.
#pragma once

#include "platform/export.h"
#include "platform/types.h"

using PlatformFunction = void (*)();

// Counted. Any ending serves, but only an absolute path is ever searched on the disk. The bare names of
// system modules, such as "user32.dll", give the platform itself.
EXPORTED_C HMODULE LoadLibraryW(const WCHAR* path);
EXPORTED_C HMODULE LoadLibraryA(const char* path);
EXPORTED_C BOOL FreeLibrary(HMODULE module);
EXPORTED_C PlatformFunction GetProcAddress(HMODULE module, const char* name);

constexpr DWORD GET_MODULE_HANDLE_EX_FLAG_UNCHANGED_REFCOUNT = 2;
constexpr DWORD GET_MODULE_HANDLE_EX_FLAG_FROM_ADDRESS = 4;

// The module in which an address lies: a library finds itself by the address of one of its functions. Only
// this way of asking is supported, and the module's count stays.
EXPORTED_C BOOL GetModuleHandleExW(DWORD flags, const void* address, HMODULE* module);
// The full path of a module; of the program for null. Answers the length, or the size when the path is cut.
EXPORTED_C DWORD GetModuleFileNameW(HMODULE module, WCHAR* path, DWORD size);
