// Hearing of changes in folders, whoever makes them. The host can't watch a whole tree, so a listener names
// each folder that it shows. All of it belongs to the thread of the windows.
#pragma once

#include "platform/shell/item_lists.h"

#include <string>
#include <vector>

// Of files. The second list is the new name.
constexpr LONG SHCNE_RENAMEITEM = 0x00000001;
constexpr LONG SHCNE_CREATE = 0x00000002;
constexpr LONG SHCNE_DELETE = 0x00000004;
constexpr LONG SHCNE_UPDATEITEM = 0x00002000; // it was written and closed
// Of folders.
constexpr LONG SHCNE_MKDIR = 0x00000008;
constexpr LONG SHCNE_RMDIR = 0x00000010;
constexpr LONG SHCNE_RENAMEFOLDER = 0x00020000;
constexpr LONG SHCNE_UPDATEDIR = 0x00001000; // anything in it or below it may have changed
// Only when a program announces them; the host's mounting arrives as SHCNE_UPDATEDIR.
constexpr LONG SHCNE_MEDIAINSERTED = 0x00000020;
constexpr LONG SHCNE_MEDIAREMOVED = 0x00000040;
constexpr LONG SHCNE_DRIVEREMOVED = 0x00000080;
constexpr LONG SHCNE_DRIVEADD = 0x00000100;
constexpr LONG SHCNE_NETSHARE = 0x00000200;
constexpr LONG SHCNE_NETUNSHARE = 0x00000400;
constexpr LONG SHCNE_ALLEVENTS = 0x7FFFFFFF;

// From then on the window gets the message for each of these events: wParam points to two absolute lists,
// which live during the message; lParam is the event. Answers the number of the registration, or 0.
EXPORTED_C DWORD SHChangeNotifyRegister(HWND window, LONG events, UINT message);
EXPORTED_C BOOL SHChangeNotifyDeregister(DWORD registration);

// Adds what lies directly in a folder to a registration, or takes it away; counted for each path. FALSE when
// the folder can't be read or the host allows no more watches: that call needs no counterpart.
EXPORTED_C BOOL SHChangeNotifyWatch(DWORD registration, const WCHAR* folder, BOOL on);

// Adds many at once, which asks their disks only once. Answers the same for each.
EXPORTED std::vector<BOOL> WatchFolders(DWORD registration, const std::vector<std::u16string>& folders);

constexpr UINT SHCNF_IDLIST = 0;

// Tells all registrations of this program, later.
EXPORTED_C void SHChangeNotify(LONG event, UINT flags, const ITEMIDLIST* first, const ITEMIDLIST* second);
