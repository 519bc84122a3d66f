// What the shell shows for an item: its name, its icon, and what can be done with it.
#pragma once

#include "platform/shell/item_lists.h"

constexpr DWORD SFGAO_CANCOPY = 0x00000001;
constexpr DWORD SFGAO_CANMOVE = 0x00000002;
constexpr DWORD SFGAO_CANRENAME = 0x00000010;
constexpr DWORD SFGAO_CANDELETE = 0x00000020;
constexpr DWORD SFGAO_LINK = 0x00010000;
constexpr DWORD SFGAO_FILESYSANCESTOR = 0x10000000;
constexpr DWORD SFGAO_FOLDER = 0x20000000; // also a link that leads to one
constexpr DWORD SFGAO_FILESYSTEM = 0x40000000;
constexpr DWORD SFGAO_HASSUBFOLDER = 0x80000000; // or so many files that nobody looked through them

constexpr UINT SHGFI_SMALLICON = 0x0001;
constexpr UINT SHGFI_OPENICON = 0x0002;
constexpr UINT SHGFI_PIDL = 0x0008; // the first argument is an absolute id list
constexpr UINT SHGFI_DISPLAYNAME = 0x0200;
constexpr UINT SHGFI_ATTRIBUTES = 0x0800;
constexpr UINT SHGFI_SYSICONINDEX = 0x4000;

struct SHFILEINFOW {
    HICON hIcon;
    int iIcon;
    DWORD dwAttributes; // SFGAO_...
    WCHAR szDisplayName[MAX_PATH];
    WCHAR szTypeName[80];
};

// Of a path or a list. 0 when there is no such item; with SHGFI_SYSICONINDEX the answer is the image list
// that the icon's number belongs to.
EXPORTED_C uintptr_t SHGetFileInfoW(const void* item, DWORD unused, SHFILEINFOW* info, UINT size, UINT flags);

constexpr DWORD SSF_SHOWALLOBJECTS = 0x1;

struct SHELLFLAGSTATE {
    BOOL fShowAllObjects; // hidden items too: never
};

EXPORTED_C void SHGetSettings(SHELLFLAGSTATE* settings, DWORD mask);
