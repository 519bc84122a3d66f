// Files: opening, reading, writing, attributes, temporary files, and files mapped into memory. Paths are the
// host's own. A handle belongs to a table, so a stale one is refused; any thread may use it.
#pragma once

#include "platform/export.h"
#include "platform/types.h"

inline const HANDLE INVALID_HANDLE_VALUE = reinterpret_cast<HANDLE>(intptr_t{-1});
constexpr DWORD INVALID_FILE_SIZE = 0xFFFFFFFF;
constexpr DWORD INVALID_SET_FILE_POINTER = 0xFFFFFFFF;
constexpr DWORD INVALID_FILE_ATTRIBUTES = 0xFFFFFFFF;

constexpr DWORD GENERIC_READ = 0x80000000;
constexpr DWORD GENERIC_WRITE = 0x40000000;
constexpr DWORD FILE_SHARE_READ = 1;
constexpr DWORD FILE_SHARE_WRITE = 2;

constexpr DWORD CREATE_NEW = 1;
constexpr DWORD CREATE_ALWAYS = 2;
constexpr DWORD OPEN_EXISTING = 3;
constexpr DWORD OPEN_ALWAYS = 4;
constexpr DWORD TRUNCATE_EXISTING = 5;

constexpr DWORD FILE_ATTRIBUTE_READONLY = 0x01; // the owner may not write
constexpr DWORD FILE_ATTRIBUTE_HIDDEN = 0x02;   // the name starts with a dot
constexpr DWORD FILE_ATTRIBUTE_DIRECTORY = 0x10;
constexpr DWORD FILE_ATTRIBUTE_NORMAL = 0x80;
constexpr DWORD FILE_FLAG_WRITE_THROUGH = 0x80000000;

constexpr DWORD FILE_BEGIN = 0;
constexpr DWORD FILE_CURRENT = 1;
constexpr DWORD FILE_END = 2;

// INVALID_HANDLE_VALUE on failure. CREATE_ALWAYS and OPEN_ALWAYS leave ERROR_ALREADY_EXISTS exactly when the
// file was there before. Share modes are accepted and not enforced.
EXPORTED_C HANDLE CreateFileW(const WCHAR* path, DWORD access, DWORD share, void* security, DWORD disposition,
                              DWORD attributes, HANDLE like);
// Files, threads, events, mutexes, semaphores and mappings alike.
EXPORTED_C BOOL CloseHandle(HANDLE handle);

// The end of a file is a success that moves 0 bytes.
EXPORTED_C BOOL ReadFile(HANDLE file, void* buffer, DWORD bytes, DWORD* moved, void* overlapped);
EXPORTED_C BOOL WriteFile(HANDLE file, const void* buffer, DWORD bytes, DWORD* moved, void* overlapped);
// The high word may be left out; then the distance is the signed low word. 0xFFFFFFFF is an error only when
// the last error says so.
EXPORTED_C DWORD SetFilePointer(HANDLE file, LONG distance, LONG* distanceHigh, DWORD origin);
EXPORTED_C DWORD GetFileSize(HANDLE file, DWORD* sizeHigh);
EXPORTED_C BOOL SetEndOfFile(HANDLE file);
EXPORTED_C BOOL FlushFileBuffers(HANDLE file);

EXPORTED_C BOOL DeleteFileW(const WCHAR* path);
// Fails when the target exists. Files also move to another disk.
EXPORTED_C BOOL MoveFileW(const WCHAR* from, const WCHAR* to);
constexpr DWORD MOVEFILE_REPLACE_EXISTING = 1;
constexpr DWORD MOVEFILE_WRITE_THROUGH = 8;
// The first flag lets the file take the place of another, in one step and with the other's permissions; the
// second has its bytes on the disk before.
EXPORTED_C BOOL MoveFileExW(const WCHAR* from, const WCHAR* to, DWORD flags);
// The target appears whole or not at all.
EXPORTED_C BOOL CopyFileW(const WCHAR* from, const WCHAR* to, BOOL failIfExists);
EXPORTED_C DWORD GetFileAttributesW(const WCHAR* path);
// Only "read-only" can be set and removed.
EXPORTED_C BOOL SetFileAttributesW(const WCHAR* path, DWORD attributes);

// The user's own folder for temporary files, with a separator at its end. Answers the length; when the buffer
// is too short, the size that is needed.
EXPORTED_C DWORD GetTempPathW(DWORD size, WCHAR* buffer);
EXPORTED_C DWORD GetTempPathA(DWORD size, char* buffer);
// Makes an empty file with a new name that only the user can read. `out` holds MAX_PATH units. A number other
// than 0 is put into the name as it is, and no file is made. Answers the number, 0 on failure.
EXPORTED_C UINT GetTempFileNameW(const WCHAR* folder, const WCHAR* prefix, UINT number, WCHAR* out);
EXPORTED_C UINT GetTempFileNameA(const char* folder, const char* prefix, UINT number, char* out);

constexpr DWORD PAGE_READONLY = 0x02;
constexpr DWORD PAGE_READWRITE = 0x04;
constexpr DWORD PAGE_WRITECOPY = 0x08;
constexpr DWORD FILE_MAP_COPY = 0x01;
constexpr DWORD FILE_MAP_WRITE = 0x02;
constexpr DWORD FILE_MAP_READ = 0x04;
constexpr DWORD FILE_MAP_ALL_ACCESS = 0xF001F;

// A size of 0 means the whole file and fails for an empty one. INVALID_HANDLE_VALUE as file gives zeroed
// memory. Null on failure. Names are not supported.
EXPORTED_C HANDLE CreateFileMappingW(HANDLE file, void* security, DWORD protection, DWORD sizeHigh,
                                     DWORD sizeLow, const WCHAR* name);
EXPORTED_C HANDLE CreateFileMappingA(HANDLE file, void* security, DWORD protection, DWORD sizeHigh,
                                     DWORD sizeLow, const char* name);
// 0 bytes: from the offset to the end. The offset is a multiple of 65536. The view outlives the mapping.
EXPORTED_C void* MapViewOfFile(HANDLE mapping, DWORD access, DWORD offsetHigh, DWORD offsetLow, size_t bytes);
EXPORTED_C BOOL UnmapViewOfFile(const void* address);
