// Files that hold named streams, as a small file system of their own: the thumbnail caches of picture
// folders.
#pragma once

#include "platform/export.h"
#include "platform/types.h"

// Null when there is no such file or it is none of this kind. Closed with CloseHandle.
EXPORTED_C HANDLE OpenCompoundFile(const WCHAR* path);
// A whole stream of the top level, its name compared without regard to case, in a block that the caller frees
// with GlobalFree. Null when it is missing or damaged.
EXPORTED_C HANDLE ReadCompoundStream(HANDLE file, const WCHAR* name);
