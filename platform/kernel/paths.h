// Taking paths apart and putting them together, as text. Buffers that grow hold MAX_PATH units.
#pragma once

#include "platform/export.h"
#include "platform/types.h"

EXPORTED_C BOOL PathFileExistsW(const WCHAR* path);
EXPORTED_C BOOL PathIsDirectoryW(const WCHAR* path);

// Exactly one separator between both; "." and ".." are folded. 0 when the result would not fit, and then
// nothing changes.
EXPORTED_C BOOL PathAppendW(WCHAR* path, const WCHAR* more);
// An absolute name wins over the folder. Null when the result would not fit.
EXPORTED_C WCHAR* PathCombineW(WCHAR* result, const WCHAR* folder, const WCHAR* name);
// These two answer the place of the final zero; the first answers null when the buffer is full.
EXPORTED_C WCHAR* PathAddBackslashW(WCHAR* path);
EXPORTED_C WCHAR* PathRemoveBackslashW(WCHAR* path); // never the root's
EXPORTED_C BOOL PathRemoveFileSpecW(WCHAR* path);    // the last component; 1 when something was cut
EXPORTED_C WCHAR* PathFindFileNameW(const WCHAR* path);
EXPORTED_C WCHAR* PathFindExtensionW(const WCHAR* path); // the last dot of the last component, or the end
EXPORTED_C void PathRemoveExtensionW(WCHAR* path);

EXPORTED_C BOOL PathIsRootW(const WCHAR* path);
EXPORTED_C BOOL PathIsUNCW(const WCHAR* path); // never
EXPORTED_C BOOL PathIsSameRootW(const WCHAR* a, const WCHAR* b);
// A plain name: not empty, no separator, not "." or "..".
EXPORTED_C BOOL PathIsFileSpecW(const WCHAR* path);
// The number of the mounted file system; -1 when there is none.
EXPORTED_C int PathGetDriveNumberW(const WCHAR* path);
// The length of the whole components that both begin with, copied when there is a buffer.
EXPORTED_C int PathCommonPrefixW(const WCHAR* a, const WCHAR* b, WCHAR* prefix);
// Removes these characters at both ends; 1 when something was removed.
EXPORTED_C BOOL StrTrimW(WCHAR* text, const WCHAR* characters);
