/*
 * Makes a relative name absolute if both lead to the same parent folder and the result leaves room
 * within MAX_PATH.
 */
#include "platform/kernel/lasting_path.h"

#include "platform/system/text.h"

std::u16string LastingPath(const std::u16string& path) {
    constexpr size_t kRoomForNameBeside = 20;
    const std::filesystem::path given = ToHostPath(path);
    if (given.empty() || given.is_absolute())
        return path;
    std::error_code error;
    const std::filesystem::path whole = absolute(given, error);
    const std::u16string name = FromHostPath(whole);
    // A bare name has no parent folder; the dot before it gives one. An error counts as false.
    const bool leadsThere = equivalent(whole.parent_path(), ("." / given).parent_path(), error);
    return leadsThere && name.size() + kRoomForNameBeside < MAX_PATH ? name : path;
}
