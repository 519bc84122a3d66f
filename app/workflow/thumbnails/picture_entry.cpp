#include "app/workflow/thumbnails/picture_entry.h"

#include "app/shell/base/paths.h"
#include "app/shell/base/strings.h"
#include "app/shell/dialogs/long_work.h"
#include "platform/kernel/folders.h"
#include "platform/system/text.h"

#include <algorithm>
#include <sys/stat.h>
#include <tuple>

namespace {

int64_t StampOf(const struct stat& status) {
    return status.st_mtim.tv_sec * kStampsPerSecond + status.st_mtim.tv_nsec;
}

FolderListing ReadListing(const std::u16string& folder) {
    FolderListing listing;
    WIN32_FIND_DATAW found;
    const HANDLE search = FindFirstFileW(JoinPath(folder, u"*.*").c_str(), &found);
    if (search == INVALID_HANDLE_VALUE)
        return listing;
    do {
        const std::u16string path = JoinPath(folder, found.cFileName);
        struct stat status = {};
        if (!(found.dwFileAttributes & FILE_ATTRIBUTE_DIRECTORY) && path.size() < MAX_PATH &&
            IsSupportedPictureExtension(FindExtension(path)) &&
            (stat(ToHostPath(path).c_str(), &status) != 0 ||
             S_ISREG(status.st_mode))) // a pipe may wait for ever
            listing.emplace(path, StampOf(status));
    } while (FindNextFileW(search, &found));
    FindClose(search);
    return listing;
}

} // namespace

int64_t FileStamp(std::u16string_view path) {
    struct stat status;
    return stat(ToHostPath(path).c_str(), &status) == 0 ? StampOf(status) : 0;
}

FolderListing ListPictureFolder(std::u16string_view folder) {
    constexpr std::chrono::hours kUntilCancelled(24);
    const std::u16string path(folder);
    if (path.empty())
        return {};
    return RunErrand(path, LongWork(kStringLoading, true).ForErrand(kUntilCancelled), ReadListing, path)
        .value_or(FolderListing());
}

void SortPictureEntries(std::vector<PictureEntry>& entries) {
    std::ranges::sort(entries, {}, [](const PictureEntry& entry) {
        return std::tie(entry.info.captureTime != 0 ? entry.info.captureTime : entry.fileTime, entry.path);
    });
}
