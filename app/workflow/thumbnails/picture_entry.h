// The picture files of a folder.
#pragma once

#include "app/shell/pictures/photo_info.h"

#include <map>
#include <optional>
#include <vector>

struct PictureEntry {
    std::u16string path;
    int64_t fileTime = 0; // seconds since 1970
    PhotoInfo info;
};

// A picture on its way to another page.
struct ChosenPicture {
    PictureEntry entry;
    ObjectRef thumbnail;
};

struct ListedFile {
    int64_t stamp = 0;   // its FileStamp
    bool isLink = false; // which may lead to another disk
    bool operator==(const ListedFile&) const = default;
};
// By the paths of the picture files.
using FolderListing = std::map<std::u16string, ListedFile>;
// Throws a system_error when the folder can't be opened. While its disk is slow to answer the windows are
// kept alive, and the user may give it up; then nothing. `before`: the last listing, for links to disks that
// are silent now, and with the hidden files that the user has named.
std::optional<FolderListing> ListPictureFolder(std::u16string_view folder, const FolderListing& before = {});
// Differs once the file has changed; 0 for none. By kStampsPerSecond it is when the file was written, in
// seconds since 1970.
int64_t FileStamp(std::u16string_view path);
constexpr int64_t kStampsPerSecond = 1'000'000'000;

// By capture time, or by file time where there is none; then by name.
void SortPictureEntries(std::vector<PictureEntry>& entries);
