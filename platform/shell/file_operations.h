// Copying, moving and deleting files and whole folders as a file manager does: with questions and error
// messages to the user, and a progress dialog when it takes long; messages are handled while any of these is
// open. A link is copied, moved and deleted as a link; nothing is done to what it leads to.
#pragma once

#include "platform/export.h"
#include "platform/types.h"

constexpr UINT FO_MOVE = 1;
constexpr UINT FO_COPY = 2;
constexpr UINT FO_DELETE = 3;

constexpr WORD FOF_RENAMEONCOLLISION = 0x0008; // "name (2)" instead of the question
constexpr WORD FOF_NOCONFIRMATION = 0x0010;    // deletes without asking; nothing is ever replaced unasked
constexpr WORD FOF_ALLOWUNDO = 0x0040;         // deletes into the desktop's trash
constexpr WORD FOF_NOERRORUI = 0x0400;

struct SHFILEOPSTRUCTW {
    HWND hwnd; // owner of the questions
    UINT wFunc;
    const WCHAR* pFrom; // absolute paths, each with its zero, and one more zero
    const WCHAR* pTo;   // the folder that they go into
    WORD fFlags;
    BOOL fAnyOperationsAborted; // out: the user refused something, or cancelled
    void* hNameMappings;
    const WCHAR* lpszProgressTitle;
};

// 0, or the error that ended it. What was not moved stays where it was, and no file is left half copied.
EXPORTED_C int SHFileOperationW(SHFILEOPSTRUCTW* operation);

// Whether this is a folder in which the desktop keeps deleted files.
EXPORTED_C BOOL PathIsTrashW(const WCHAR* path);
