/*
 * Finds the folders that the program works with, picks unused numbered names in them, and clears
 * old working copies from the cache. The names are only chosen, not reserved: until the caller
 * makes the file, another call can give the same one. DeleteStaleCacheFiles also marks the cache
 * as in use, through a lock on the folder that lasts beyond the call.
 */
#include "app/shell/base/folders.h"

#include "app/shell/base/paths.h"
#include "app/shell/base/strings.h"
#include "app/shell/base/texts.h"
#include "platform/kernel/files.h"
#include "platform/kernel/paths.h"
#include "platform/shell/special_folders.h"
#include "platform/system/modules.h"
#include "platform/system/text.h"

#include <algorithm>
#include <cerrno>
#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

static std::u16string MadeFolder(const std::u16string& parent, std::u16string_view name) {
    const std::u16string folder = JoinPath(parent, name);
    return CreateFolderPath(folder) ? AddTrailingBackslash(folder) : u"";
}

// Whether the name is the beginning, a number, and the end.
static bool IsNumbered(std::u16string_view name, std::u16string_view beginning, std::u16string_view end) {
    // At least one character must be left for the number: Result12.BMP passes, Result.BMP does
    // not.
    if (name.size() <= beginning.size() + end.size() || !name.starts_with(beginning) || !name.ends_with(end))
        return false;
    return std::all_of(name.begin() + beginning.size(), name.end() - end.size(), IsDigitChar);
}

std::vector<std::u16string> NamesInFolder(const std::u16string& folder) {
    std::vector<std::u16string> names;
    std::error_code error;
    // With an error code the iterator doesn't throw: a folder that can't be read gives an empty
    // list, and an error on the way ends it early. Names that would read as more than a plain file
    // name here, such as those with a backslash, are left out.
    for (std::filesystem::directory_iterator at(ToHostPath(folder), error), end; !error && at != end;
         at.increment(error))
        if (const std::u16string name = FromHostPath(at->path().filename()); PathIsFileSpecW(name.c_str()))
            names.push_back(name);
    std::ranges::sort(names);
    return names;
}

const std::u16string& GetProgramFolder() {
    static const std::u16string folder = [] {
        char16_t path[MAX_PATH] = {};
        GetModuleFileNameW(nullptr, path, MAX_PATH);
        return FolderOfPath(path);
    }();
    return folder;
}

std::u16string GetUserDataFolder() {
    return MadeFolder(GetSpecialFolder(CSIDL_LOCAL_APPDATA, true), u"Tessarine/Seamweave");
}

std::u16string GetCacheFolder() {
    return MadeFolder(GetUserDataFolder(), u"Cache");
}

std::u16string GetLanguageFolder(std::u16string_view subFolder) {
    const std::u16string languages = JoinPath(GetProgramFolder() + u"Language", subFolder);
    const std::u16string own = JoinPath(languages, GetCurrentLanguageCode());
    // The English folder is not checked, so the path may name one that is missing.
    return AddTrailingBackslash(PathIsDirectoryW(own.c_str()) ? own : JoinPath(languages, u"en"));
}

std::u16string GetSpecialFolder(int id, bool create) {
    char16_t path[MAX_PATH];
    SHGetSpecialFolderPathW(nullptr, path, id, create);
    return path;
}

std::u16string GetMyDocumentsFolder(bool create) {
    return GetSpecialFolder(CSIDL_PERSONAL, create);
}

std::u16string GetMyPicturesFolder(bool create) {
    return GetSpecialFolder(CSIDL_MYPICTURES, create);
}

std::u16string MakeUniqueCacheFileName(std::u16string_view name) {
    const std::u16string folder = GetCacheFolder();
    if (folder.empty())
        return {};
    const std::u16string beginning = folder + WithoutExtension(FileNameOfPath(name));
    for (int number = 1;; number++) {
        const std::u16string path = beginning + NumberText(number) + FindExtension(name);
        if (!PathFileExistsW(path.c_str()))
            return path;
    }
}

std::u16string MakeUniqueOutputName(std::u16string_view folder, std::u16string_view name,
                                    const Patience& patience) {
    const std::u16string path(folder);
    const auto look = [](const std::u16string& path) {
        return PathIsDirectoryW(path.c_str()) ? std::optional(NamesInFolder(path)) : std::nullopt;
    };
    // The folder is listed once, and all numbers are tried against that list. The outer optional
    // is empty when no answer came, the inner one when the folder doesn't exist.
    const auto found = RunErrand(path, patience, look, path);
    if (found && !*found)
        return {};
    const std::vector<std::u16string> taken = found ? **found : std::vector<std::u16string>();
    for (int number = 1;; number++) {
        const std::u16string tried = std::u16string(name) + u" " + NumberText(number);
        // The dot matters: "Lake 1" is taken by "lake 1.jpg", but not by "Lake 10.jpg".
        const auto takesIt = [&](const std::u16string& other) {
            return SameIgnoringCase(other, tried) || FindNoCase(other, tried + u".") == 0;
        };
        if (std::ranges::none_of(taken, takesIt))
            return JoinPath(folder, tried);
    }
}

void DeleteStaleCacheFiles() {
    const std::u16string folder = GetCacheFolder();
    // Locked as long as this process lives. Two may work there: somebody who is logged in twice has one
    // program in each session.
    static int lock = -1;
    // A lock belongs to the opened descriptor, so one kept from an earlier call would make this
    // process look like another that is running.
    if (lock >= 0)
        close(lock);
    // Closed in programs started from here, which would otherwise keep the lock alive after this
    // one ends.
    lock = open(ToHostPath(folder).c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
    // Fails at once while any other process holds its shared lock.
    const bool isInUse = flock(lock, LOCK_EX | LOCK_NB) != 0 && errno == EWOULDBLOCK;
    for (const std::u16string& name : NamesInFolder(folder))
        if (!isInUse && (IsNumbered(name, u"Result", u".BMP") || IsNumbered(name, u"Temp", u".BMP")))
            DeleteFileW((folder + name).c_str());
    // Shared from now on: several programs can hold it together, and each of them makes another's
    // exclusive attempt fail.
    flock(lock, LOCK_SH);
}
