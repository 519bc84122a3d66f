/*
 * Chooses a folder for temporary files and makes names in it, behind the GetTempPath and
 * GetTempFileName calls. TemporaryFolder starts from TMPDIR or /tmp, lets FolderOnDisk swap a
 * place in memory for /var/tmp, and goes into a private subfolder unless the place is the user's
 * own. The A and W calls share their templates and differ in the unit that lengths are counted in.
 */
#include "platform/kernel/temporary_files.h"

#include "platform/errors.h"
#include "platform/kernel/files.h"
#include "platform/kernel/kernel_objects.h"
#include "platform/system/text.h"

#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <linux/magic.h>
#include <sys/stat.h>
#include <sys/vfs.h>
#include <unistd.h>

namespace {

bool TakesFilesOnDisk(const char* folder) {
    struct statfs system;
    return statfs(folder, &system) == 0 && system.f_type != TMPFS_MAGIC && system.f_type != RAMFS_MAGIC &&
           access(folder, W_OK) == 0;
}

// A neighbour may have put a link or a folder of theirs in its place.
bool IsOurs(const std::string& folder) {
    struct stat status;
    // lstat looks at a link itself, so a link fails the folder test even when it leads to a folder
    // of ours.
    if (lstat(folder.c_str(), &status) != 0 || !S_ISDIR(status.st_mode) || status.st_uid != geteuid())
        return false;
    if (status.st_mode & 0077)
        chmod(folder.c_str(), 0700); // some disks know no permissions
    return true;
}

// In a place where others may write: a folder that they can't enter.
std::string PrivateFolderIn(const std::string& place) {
    constexpr int kMostTries = 100;
    const std::string wanted = place + "/seamweave-" + std::to_string(geteuid());
    for (int number = 1; number <= kMostTries; number++) {
        const std::string folder = number == 1 ? wanted : wanted + "-" + std::to_string(number);
        // mkdir fails when the name is taken; a folder left by an earlier run is then used again
        // if it is ours. User 1000 gets "seamweave-1000", then "seamweave-1000-2" and so on up to
        // "-100".
        if (mkdir(folder.c_str(), 0700) == 0 || IsOurs(folder))
            return folder;
    }
    return place;
}

std::string TemporaryFolder() {
    const char* wanted = std::getenv("TMPDIR");
    struct stat status;
    const bool isThere = wanted && *wanted == '/' && stat(wanted, &status) == 0 && S_ISDIR(status.st_mode);
    std::string folder = FolderOnDisk(isThere ? wanted : "/tmp");
    // The status read above describes TMPDIR, so it says nothing once FolderOnDisk has answered
    // another folder.
    const bool isSafe =
        isThere && folder == wanted && status.st_uid == geteuid() && !(status.st_mode & (S_IWGRP | S_IWOTH));
    if (!isSafe)
        folder = PrivateFolderIn(folder);
    if (folder.back() != '/')
        folder += '/';
    return folder;
}

constexpr char kEnding[] = ".tmp";
constexpr size_t kPrefixLength = 3;

// The path has to fit into the caller's buffer in the caller's own units: in UTF-8 a name of another script
// is two or three times as long.
template <class Unit, class Convert>
UINT MakeFile(std::string path, std::string_view prefix, UINT number, Unit* out, Convert toUnits) {
    if (path.empty() || !out) {
        SetLastError(ERROR_INVALID_PARAMETER);
        return 0;
    }
    if (path.back() != '/')
        path += '/';
    path += prefix.substr(0, kPrefixLength);
    if (number) {
        char digits[16];
        // Only the low 16 bits reach the name: 0x12345 gives "2345".
        std::snprintf(digits, sizeof digits, "%X", number & 0xFFFF);
        path += digits;
    } else {
        path += "XXXXXX";
    }
    path += kEnding;
    // The limit leaves room for the closing zero. It is checked before the file is made, so a path
    // that doesn't fit leaves no file behind; mkstemps then changes the six letters but not the
    // length.
    if (toUnits(path).size() >= size_t{MAX_PATH}) {
        SetLastError(ERROR_INSUFFICIENT_BUFFER);
        return 0;
    }
    if (number == 0) {
        const int file = mkstemps(path.data(), std::strlen(kEnding));
        if (!Succeeded(file))
            return 0;
        close(file);
    }
    CopyText(out, MAX_PATH, toUnits(path));
    // A given number comes back whole, and no file was made for it.
    return number ? number : 1;
}

template <class Unit>
DWORD Answer(std::basic_string_view<Unit> text, Unit* buffer, DWORD size) {
    // "/var/tmp/" has 9 units: a size of 9 answers 10 and writes nothing, a size of 10 answers 9.
    if (text.size() >= size || !buffer)
        return static_cast<DWORD>(text.size() + 1);
    text.copy(buffer, text.size());
    buffer[text.size()] = 0;
    return static_cast<DWORD>(text.size());
}

} // namespace

std::string FolderOnDisk(const std::string& folder) {
    constexpr char kLasting[] = "/var/tmp";
    return !TakesFilesOnDisk(folder.c_str()) && TakesFilesOnDisk(kLasting) ? kLasting : folder;
}

DWORD GetTempPathA(DWORD size, char* buffer) {
    return Answer<char>(TemporaryFolder(), buffer, size);
}

DWORD GetTempPathW(DWORD size, WCHAR* buffer) {
    return Answer<char16_t>(FromHostPath(TemporaryFolder()), buffer, size);
}

UINT GetTempFileNameA(const char* folder, const char* prefix, UINT number, char* out) {
    return MakeFile<char>(folder ? folder : "", prefix ? prefix : "", number, out, std::identity());
}

UINT GetTempFileNameW(const WCHAR* folder, const WCHAR* prefix, UINT number, WCHAR* out) {
    return MakeFile<char16_t>(ToHostPath(folder ? folder : u""), ToUtf8(prefix ? prefix : u""), number, out,
                              [](const std::string& path) { return FromHostPath(path); });
}
