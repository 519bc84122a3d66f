#include "app/workflow/thumbnails/picture_entry.h"

#include "app/shell/base/paths.h"
#include "app/shell/base/strings.h"
#include "platform/kernel/folders.h"
#include "platform/parallel.h"

#include <algorithm>
#include <tuple>

std::vector<PictureEntry> ScanPictureFolder(std::u16string_view folder) {
    std::vector<PictureEntry> entries;
    WIN32_FIND_DATAW found;
    const HANDLE search =
        folder.empty() ? INVALID_HANDLE_VALUE : FindFirstFileW(JoinPath(folder, u"*.*").c_str(), &found);
    if (search == INVALID_HANDLE_VALUE)
        return entries;
    do {
        std::u16string path = JoinPath(folder, found.cFileName);
        if (!(found.dwFileAttributes & FILE_ATTRIBUTE_DIRECTORY) && path.size() < MAX_PATH &&
            IsSupportedPictureExtension(FindExtension(path)))
            entries.emplace_back().path = std::move(path);
    } while (FindNextFileW(search, &found));
    FindClose(search);

    ParallelFor(static_cast<int>(entries.size()), [&](int i) {
        entries[i].fileTime = FileModificationTime(entries[i].path);
        ReadPhotoInfoFromFile(entries[i].path, entries[i].info);
    });
    SortPictureEntries(entries);
    return entries;
}

void SortPictureEntries(std::vector<PictureEntry>& entries) {
    std::ranges::sort(entries, {}, [](const PictureEntry& entry) {
        return std::tie(entry.info.captureTime != 0 ? entry.info.captureTime : entry.fileTime, entry.path);
    });
}
