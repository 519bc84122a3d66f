// Folders and drives: listing, making, removing. A drive is a mounted file system; the only root is "/".
#pragma once

#include "platform/export.h"
#include "platform/kernel/files.h"
#include "platform/types.h"

// Steps of 100 ns since the start of 1601, UTC.
struct FILETIME {
    DWORD dwLowDateTime, dwHighDateTime;
};

struct WIN32_FIND_DATAW {
    DWORD dwFileAttributes;
    FILETIME ftCreationTime, ftLastAccessTime, ftLastWriteTime;
    DWORD nFileSizeHigh, nFileSizeLow;
    DWORD dwReserved0, dwReserved1;
    WCHAR cFileName[MAX_PATH];
    WCHAR cAlternateFileName[14];
};

struct WIN32_FIND_DATAA {
    DWORD dwFileAttributes;
    FILETIME ftCreationTime, ftLastAccessTime, ftLastWriteTime;
    DWORD nFileSizeHigh, nFileSizeLow;
    DWORD dwReserved0, dwReserved1;
    char cFileName[MAX_PATH];
    char cAlternateFileName[14];
};

// Entries come sorted by name, "." and ".." first when the pattern takes them. In the pattern's last
// component "*" stands for any characters and "?" for one; "*.*" takes every name, and endings match without
// regard to case. INVALID_HANDLE_VALUE when nothing matches.
EXPORTED_C HANDLE FindFirstFileW(const WCHAR* pattern, WIN32_FIND_DATAW* found);
EXPORTED_C BOOL FindNextFileW(HANDLE search, WIN32_FIND_DATAW* found);
EXPORTED_C HANDLE FindFirstFileA(const char* pattern, WIN32_FIND_DATAA* found);
EXPORTED_C BOOL FindNextFileA(HANDLE search, WIN32_FIND_DATAA* found);
EXPORTED_C BOOL FindClose(HANDLE search);

// ERROR_ALREADY_EXISTS when something of that name is there.
EXPORTED_C BOOL CreateDirectoryW(const WCHAR* path, void* security);
EXPORTED_C BOOL RemoveDirectoryW(const WCHAR* path); // only an empty one

constexpr UINT DRIVE_UNKNOWN = 0;
constexpr UINT DRIVE_NO_ROOT_DIR = 1;
constexpr UINT DRIVE_REMOVABLE = 2;
constexpr UINT DRIVE_FIXED = 3;
constexpr UINT DRIVE_REMOTE = 4;
constexpr UINT DRIVE_CDROM = 5;
constexpr UINT DRIVE_RAMDISK = 6;

// "/", a zero and a second zero. Answers the length without the last zero.
EXPORTED_C DWORD GetLogicalDriveStringsW(DWORD size, WCHAR* buffer);
// What kind of disk a folder lies on.
EXPORTED_C UINT GetDriveTypeW(const WCHAR* path);
