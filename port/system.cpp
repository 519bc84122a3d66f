// Modules, paths, searches and drives: the calls of the platform under the names of this layer.
#include "port/port.h"

#include "platform/kernel/paths.h"

#include <string_view>

// Puts platform calls for modules, paths, searches and drives behind this layer's names. Nearly
// all functions pass their arguments on unchanged and hand back the platform's result, so failure
// values are the platform's too. Only the prefix test and the root lookup work out an answer here,
// and both check for null first. No state is kept between calls.
HMODULE ZelLoadLibrary(const char16_t* path) {
    return LoadLibraryW(path);
}
PlatformFunction ZelGetProcAddress(HMODULE module, const char* name) {
    return GetProcAddress(module, name);
}
int32_t ZelFreeLibrary(HMODULE module) {
    return FreeLibrary(module);
}

int32_t ZelPathIsDirectory(const char16_t* path) {
    return PathIsDirectoryW(path);
}
int32_t ZelPathFileExists(const char16_t* path) {
    return PathFileExistsW(path);
}
// Edits the caller's buffer in place. No size is passed, so the buffer must have room for the
// joined path.
int32_t ZelPathAppend(char16_t* path, const char16_t* more) {
    return PathAppendW(path, more);
}
int32_t ZelPathRemoveFileSpec(char16_t* path) {
    return PathRemoveFileSpecW(path);
}
void ZelPathRemoveExtension(char16_t* path) {
    PathRemoveExtensionW(path);
}
char16_t* ZelPathFindExtension(const char16_t* path) {
    return PathFindExtensionW(path);
}
char16_t* ZelPathFindFileName(const char16_t* path) {
    return PathFindFileNameW(path);
}
char16_t* ZelPathAddSlash(char16_t* path) {
    return PathAddBackslashW(path);
}
char16_t* ZelPathRemoveSlash(char16_t* path) {
    return PathRemoveBackslashW(path);
}
int32_t ZelPathIsRoot(const char16_t* path) {
    return PathIsRootW(path);
}
int32_t ZelPathIsUNC(const char16_t* path) {
    return PathIsUNCW(path);
}
int32_t ZelPathIsSameRoot(const char16_t* a, const char16_t* b) {
    return PathIsSameRootW(a, b);
}
int32_t ZelPathCommonPrefix(const char16_t* a, const char16_t* b, char16_t* prefix) {
    return PathCommonPrefixW(a, b, prefix);
}

// Compares unit by unit, so case counts: "/data/ab" lies on "/data/a", but not on "/Data". An
// empty prefix matches, while a path of MAX_PATH units or more gives 0.
int32_t ZelPathIsSubOnPath(const char16_t* path, const char16_t* prefix) {
    if (!path || !prefix)
        return 0;
    const std::u16string_view text = path;
    return text.size() < MAX_PATH && text.starts_with(prefix);
}

// The text of the path is never read, only checked for null. The root buffer needs room for two
// units.
int32_t ZelGetPathDriver(const char16_t* path, char16_t* root) {
    if (!path || !root)
        return 0;
    root[0] = u'/';
    root[1] = 0;
    return 1;
}

// A failed search gives INVALID_HANDLE_VALUE, not null. A good handle ends with ZelFindClose.
HANDLE ZelFindFirstFile(const char16_t* pattern, WIN32_FIND_DATAW* found) {
    return FindFirstFileW(pattern, found);
}
int32_t ZelFindNextFile(HANDLE search, WIN32_FIND_DATAW* found) {
    return FindNextFileW(search, found);
}
int32_t ZelFindClose(HANDLE search) {
    return FindClose(search);
}

uint32_t ZelGetLogicalDriveStrings(uint32_t size, char16_t* buffer) {
    return GetLogicalDriveStringsW(size, buffer);
}
uint32_t ZelGetDriveType(const char16_t* root) {
    return GetDriveTypeW(root);
}
