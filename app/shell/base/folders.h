// The folders of the program and of its user, and free names in them. Failures answer an empty text.
#pragma once

#include "platform/errand.h"

#include <string>
#include <string_view>
#include <vector>

// These end with a separator.
const std::u16string& GetProgramFolder();
// Where the settings and the cache lie. Made when missing, like the cache.
std::u16string GetUserDataFolder();
std::u16string GetCacheFolder();
// Language/<subFolder>/<language> beside the program, or the English one when that is missing.
std::u16string GetLanguageFolder(std::u16string_view subFolder);

// These do not. `id` is a CSIDL_... of the platform.
std::u16string GetSpecialFolder(int id, bool create);
std::u16string GetMyDocumentsFolder(bool create = true);
std::u16string GetMyPicturesFolder(bool create = true);

// Of files and folders, sorted, without a look at them. For the program's own folders, and for errands to
// others.
std::vector<std::u16string> NamesInFolder(const std::u16string& folder);

// "Result.BMP" gives the first free one of Result1.BMP, Result2.BMP, ... in the cache folder.
std::u16string MakeUniqueCacheFileName(std::u16string_view name);
// The first of "<folder><name> 1", "<folder><name> 2", ... that no file has with any extension. The folder
// ends with a separator and must exist. When its disk doesn't answer it is the first of them.
std::u16string MakeUniqueOutputName(std::u16string_view folder, std::u16string_view name,
                                    const Patience& patience = {});

// Removes the working copies that a run left behind which did not end in order. Those of a program that still
// runs stay, and so do this one's from now on.
void DeleteStaleCacheFiles();
