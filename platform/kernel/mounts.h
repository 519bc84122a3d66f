// The file systems that are mounted, from the host's table: none of them is touched to find out. A disk on
// another machine, or one that a program serves, may not answer, and then holds up whoever looks at it.
#pragma once

#include "platform/export.h"

#include <chrono>
#include <filesystem>
#include <functional>
#include <string>
#include <vector>

struct Mount {
    std::string folder, type;
};

// In the order in which they were mounted.
std::vector<Mount> Mounts();

// Whether one is mounted on the folder itself or below it. A link holds nothing.
bool HoldsMount(const std::filesystem::path& path);

enum class DiskAnswers { kAtOnce, kFromAfar, kNotNow };

// Of the disks that the way to the path leads over, through links too. One that is far away is asked for a
// sign of life on another thread, and gets a moment for it. The disk that the home folder lies on counts as
// near, since nothing works without it.
EXPORTED DiskAnswers AnswersAt(const std::filesystem::path& path);
// Somebody has just had an answer from there.
void HeardFrom(const std::filesystem::path& path);
// The same question for a folder that somebody wants to see now: a disk may first have to wake up.
EXPORTED bool IsInReach(const std::filesystem::path& path);
