// Files that are still being written, under a name of their own beside their target. A program that is killed
// leaves them there, as large as a picture. So each process keeps a list of its files on the disk, and the
// next one removes what is left of those whose process is gone.
#pragma once

#include "platform/export.h"

#include <filesystem>

// Before the file is made. Nothing has to be said when it is renamed or deleted.
EXPORTED void NoteUnfinishedFile(const std::filesystem::path& path);
// Nobody waits for it, since some may lie on a silent disk. Without a thread it is left for the next time.
EXPORTED void RemoveUnfinishedFiles();

// For what can be made again: "$XDG_CACHE_HOME/seamweave". It need not exist.
std::filesystem::path CacheFolder();
