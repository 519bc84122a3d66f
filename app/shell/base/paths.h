// Paths as text, and whether something lies there.
#pragma once

#include "platform/errand.h"

#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

// The name with its extension.
std::u16string FileNameOfPath(std::u16string_view path);
// All before the name, with the last separator; empty for a bare name.
std::u16string FolderOfPath(std::u16string_view path);
// From the last dot of the name on; empty when it has none.
std::u16string FindExtension(std::u16string_view path);
std::u16string WithoutExtension(std::u16string_view path);
// For a message: as many as leave it room for its own text.
std::u16string NamesOfFiles(std::span<const std::u16string> paths);

// These two leave an empty folder empty.
std::u16string AddTrailingBackslash(std::u16string_view folder);
std::u16string JoinPath(std::u16string_view folder, std::u16string_view name);

// Makes every folder of an absolute path that is missing.
bool CreateFolderPath(std::u16string_view path);
// With `searchBelow` a file of that name in any folder below its own counts too. Links are not followed. On a
// disk that doesn't answer nothing exists.
bool PathExistsDeep(std::u16string_view path, bool searchBelow = false);
// Those that are not there; nothing when their disk doesn't answer.
std::optional<std::vector<std::u16string>> MissingFiles(const std::vector<std::u16string>& paths,
                                                        const Patience& patience = {});
// Whether all of them are there.
std::optional<bool> PathsExist(const std::vector<std::u16string>& paths, const Patience& patience = {});
