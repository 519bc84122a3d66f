// The file systems that are mounted, from the host's table: none of them is touched to find out. A disk on
// another machine, or one that a program serves, may not answer, and then holds up whoever looks at it.
#pragma once

#include "platform/export.h"

#include <filesystem>
#include <string>
#include <vector>

struct Mount {
    std::string folder, type;
};

// In the order in which they were mounted.
std::vector<Mount> Mounts();

// Whether one is mounted on the folder itself or below it. A link holds nothing.
bool HoldsMount(const std::filesystem::path& path);

// Whether whoever looks into that folder has a disk mounted there that isn't yet.
bool WouldMount(const std::filesystem::path& folder);

enum class DiskAnswers { kAtOnce, kFromAfar, kNotNow };

// Of the disks that the way to the path leads over, through links too. One that is far away is asked for a
// sign of life and gets a moment for it; more when somebody wants to see what is there, since it may first
// have to wake up. The disk that the home folder lies on counts as near: nothing works without it.
EXPORTED DiskAnswers AnswersAt(const std::filesystem::path& path, bool isWanted = false);
