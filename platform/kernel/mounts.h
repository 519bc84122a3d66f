// The file systems that are mounted, from the host's table: none of them is touched to find out.
#pragma once

#include "platform/export.h"

#include <filesystem>
#include <string>
#include <vector>

struct Mount {
    std::string folder, type;
};

// In the order in which they were mounted.
EXPORTED std::vector<Mount> Mounts();

// Whether a path leads to the folder or below it, as far as the text tells.
bool IsInside(const std::filesystem::path& path, const std::filesystem::path& folder);

// The folder on which the one is mounted that holds the path, as far as the text tells. Each share that the
// file manager opens counts as a mount, though they all lie in one; it need not be open.
std::filesystem::path MountOf(const std::filesystem::path& path);

// The same when it is a share that the file manager opened, or one of Samba that the system mounts; else
// nothing.
std::filesystem::path OpenedShareOf(const std::filesystem::path& path);

// Whether one is mounted on the folder itself or below it. A link holds nothing.
bool HoldsMount(const std::filesystem::path& path);

// Whether whoever looks into that folder has a disk mounted there that isn't yet.
bool WouldMount(const std::filesystem::path& folder);
