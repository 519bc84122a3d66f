#include "app/workflow/thumbnails/picture_entry.h"

#include "app/shell/base/paths.h"
#include "app/shell/base/strings.h"
#include "platform/kernel/folders.h"
#include "platform/system/text.h"

#include <algorithm>
#include <tuple>

int64_t FileStamp(std::u16string_view path) {
    std::error_code ignored;
    return std::filesystem::last_write_time(ToHostPath(path), ignored).time_since_epoch().count();
}

// Opening one may wait for ever.
static bool IsPipeOrDevice(std::u16string_view path) {
    std::error_code ignored;
    return std::filesystem::is_other(ToHostPath(path), ignored);
}

FolderListing ListPictureFolder(std::u16string_view folder) {
    FolderListing listing;
    WIN32_FIND_DATAW found;
    const HANDLE search =
        folder.empty() ? INVALID_HANDLE_VALUE : FindFirstFileW(JoinPath(folder, u"*.*").c_str(), &found);
    if (search == INVALID_HANDLE_VALUE)
        return listing;
    do {
        const std::u16string path = JoinPath(folder, found.cFileName);
        if (!(found.dwFileAttributes & FILE_ATTRIBUTE_DIRECTORY) && path.size() < MAX_PATH &&
            IsSupportedPictureExtension(FindExtension(path)) && !IsPipeOrDevice(path))
            listing.emplace(path, FileStamp(path));
    } while (FindNextFileW(search, &found));
    FindClose(search);
    return listing;
}

void SortPictureEntries(std::vector<PictureEntry>& entries) {
    std::ranges::sort(entries, {}, [](const PictureEntry& entry) {
        return std::tie(entry.info.captureTime != 0 ? entry.info.captureTime : entry.fileTime, entry.path);
    });
}
