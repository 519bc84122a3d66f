/*
 * Answers where one of the user's folders lies, by turning its number into a standard location of
 * Qt and tidying the path found there. An errand then looks for the folder, or makes it on
 * request, and an errand without an answer counts as a yes. The path reaches the caller only after
 * that; on failure the buffer is emptied instead.
 */
#include "platform/shell/special_folders.h"

#include "platform/errand.h"
#include "platform/system/text.h"

#include <QDir>
#include <QStandardPaths>

#include <optional>

static std::optional<QStandardPaths::StandardLocation> LocationOf(int folder) {
    switch (folder) {
    case CSIDL_DESKTOP:
    case CSIDL_DESKTOPDIRECTORY:
        return QStandardPaths::DesktopLocation;
    case CSIDL_PERSONAL:
        return QStandardPaths::DocumentsLocation;
    case CSIDL_APPDATA:
        return QStandardPaths::GenericConfigLocation;
    case CSIDL_LOCAL_APPDATA:
        return QStandardPaths::GenericDataLocation;
    case CSIDL_MYPICTURES:
        return QStandardPaths::PicturesLocation;
    case CSIDL_PROFILE:
        return QStandardPaths::HomeLocation;
    default:
        return std::nullopt;
    }
}

static bool IsThere(const QString& folder, bool create) {
    return create ? QDir().mkpath(folder) : QDir(folder).exists();
}

// On a silent disk it may be there.
BOOL SHGetSpecialFolderPathW(HWND, WCHAR* path, int folder, BOOL create) {
    if (!path)
        return FALSE;
    const auto location = LocationOf(folder);
    const QString found = location ? QDir::cleanPath(QStandardPaths::writableLocation(*location)) : QString();
    // An unknown number leaves the path empty, which fails at the slash, before any errand is run.
    const bool exists =
        found.startsWith('/') &&
        RunErrand(found.toStdU16String(), {kGlance}, IsThere, found, create != FALSE).value_or(true);
    if (exists && CopyText(path, MAX_PATH, found.toStdU16String()))
        return TRUE;
    path[0] = 0;
    return FALSE;
}
