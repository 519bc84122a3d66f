// The user's folders, where the desktop's settings (XDG) put them.
#pragma once

#include "platform/export.h"
#include "platform/types.h"

constexpr int CSIDL_DESKTOP = 0;
constexpr int CSIDL_PERSONAL = 5; // documents
constexpr int CSIDL_DESKTOPDIRECTORY = 16;
constexpr int CSIDL_APPDATA = 26;       // configuration
constexpr int CSIDL_LOCAL_APPDATA = 28; // data
constexpr int CSIDL_MYPICTURES = 39;
constexpr int CSIDL_PROFILE = 40; // home

// These are items of the shell without a path.
constexpr int CSIDL_INTERNET = 1;
constexpr int CSIDL_CONTROLS = 3;
constexpr int CSIDL_BITBUCKET = 10;
constexpr int CSIDL_DRIVES = 17;
constexpr int CSIDL_NETWORK = 18;
constexpr int CSIDL_NETHOOD = 19;

// `path` holds MAX_PATH units and gets no separator at its end. FALSE, and an empty path, for a folder that
// does not exist and is not made.
EXPORTED_C BOOL SHGetSpecialFolderPathW(HWND owner, WCHAR* path, int folder, BOOL create);
