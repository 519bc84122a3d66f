#include "app/workflow/thumbnails/picture_entry.h"

#include "app/shell/base/paths.h"
#include "app/shell/base/strings.h"
#include "app/shell/dialogs/long_work.h"
#include "platform/system/text.h"

#include <algorithm>
#include <sys/stat.h>
#include <tuple>

namespace {

int64_t StampOf(const struct stat& status) {
    return status.st_mtim.tv_sec * kStampsPerSecond + status.st_mtim.tv_nsec;
}

// It looks only at what is named like a picture: any folder in it may lead to a silent disk.
FolderListing ReadListing(const std::u16string& folder) {
    FolderListing listing;
    std::error_code error;
    for (std::filesystem::directory_iterator at(ToHostPath(folder), error), end; !error && at != end;
         at.increment(error)) {
        const std::u16string path = JoinPath(folder, FromHostPath(at->path().filename()));
        if (path.size() >= MAX_PATH || !IsSupportedPictureExtension(FindExtension(path)))
            continue;
        struct stat status = {};
        const bool isThere = stat(at->path().c_str(), &status) == 0;
        if (!isThere || S_ISREG(status.st_mode)) // a pipe may wait for ever
            listing.emplace(path, StampOf(status));
    }
    if (error && listing.empty())
        throw std::system_error(error);
    return listing;
}

} // namespace

int64_t FileStamp(std::u16string_view path) {
    struct stat status;
    return stat(ToHostPath(path).c_str(), &status) == 0 ? StampOf(status) : 0;
}

std::optional<FolderListing> ListPictureFolder(std::u16string_view folder) {
    constexpr std::chrono::hours kUntilCancelled(24);
    const std::u16string path(folder);
    if (path.empty())
        return FolderListing();
    return RunErrand(path, LongWork(kStringLoading).ForErrand(kUntilCancelled), ReadListing, path);
}

void SortPictureEntries(std::vector<PictureEntry>& entries) {
    std::ranges::sort(entries, {}, [](const PictureEntry& entry) {
        return std::tie(entry.info.captureTime != 0 ? entry.info.captureTime : entry.fileTime, entry.path);
    });
}
