// The picture files of a folder.
#pragma once

#include "app/shell/pictures/photo_info.h"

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

// In the order in which they were taken. Empty when there is no such folder.
std::vector<PictureEntry> ScanPictureFolder(std::u16string_view folder);

// By capture time, or by file time where there is none; then by name.
void SortPictureEntries(std::vector<PictureEntry>& entries);
