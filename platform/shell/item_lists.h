// Item id lists: how the shell names what it shows. A list is a row of ids, each beginning with its own size
// in 16 bits, and ends with a size of 0. An absolute list leads from the desktop, whose own list is empty, to
// an item. Lists that are handed out belong to the caller, who frees them with ILFree.
#pragma once

#include "platform/export.h"
#include "platform/types.h"

struct ITEMIDLIST;

// With the final size.
EXPORTED_C UINT ILGetSize(const ITEMIDLIST* list);
EXPORTED_C ITEMIDLIST* ILClone(const ITEMIDLIST* list);
EXPORTED_C ITEMIDLIST* ILCombine(const ITEMIDLIST* first, const ITEMIDLIST* second);
// Inside the list.
EXPORTED_C const ITEMIDLIST* ILFindLastID(const ITEMIDLIST* list);
EXPORTED_C void ILFree(ITEMIDLIST* list);

// Writes MAX_PATH units at most. FALSE, and an empty text, for an item that is no file or folder, and for a
// path that is longer.
EXPORTED_C BOOL SHGetPathFromIDListW(const ITEMIDLIST* list, WCHAR* path);
// The absolute list of an absolute path, whether or not something is there; null for any other text.
EXPORTED_C ITEMIDLIST* SHSimpleIDListFromPath(const WCHAR* path);
