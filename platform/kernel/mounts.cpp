/*
 * Answers questions about mounts by comparing paths with the system's table, read anew each time.
 * HolderOf finds the innermost mount around a path, and MountOf and OpenedShareOf pick from its
 * answer. HoldsMount also resolves links, and WouldMount asks the folder itself for its type.
 */
#include "platform/kernel/mounts.h"

#include <algorithm>
#include <climits>
#include <cstdio>
#include <fcntl.h>
#include <memory>
#include <mntent.h>
#include <sys/vfs.h>
#include <unistd.h>

using Path = std::filesystem::path;

bool IsInside(const Path& path, const Path& folder) {
    // Compares whole components, so "/a/bc" isn't inside "/a/b".
    return std::mismatch(folder.begin(), folder.end(), path.begin(), path.end()).first == folder.end();
}

std::vector<Mount> Mounts() {
    std::vector<Mount> mounts;
    const std::unique_ptr<FILE, int (*)(FILE*)> table(setmntent("/proc/self/mounts", "re"), endmntent);
    mntent mount;
    char texts[2 * PATH_MAX];
    while (table && getmntent_r(table.get(), &mount, texts, sizeof texts))
        mounts.push_back({mount.mnt_dir, mount.mnt_type});
    return mounts;
}

// The mount that holds a path, with the folder that counts as such.
static Mount HolderOf(const Path& path) {
    Mount holder{"/", ""};
    // An equal folder counts as inside, so of several mounts on one folder the last in the table
    // wins.
    for (const Mount& mount : Mounts())
        if (IsInside(path, mount.folder) && IsInside(mount.folder, holder.folder)) {
            holder = mount;
            // The share is the first component below the mount: for "/m/s/x" on "/m" the folder is
            // "/m/s".
            if (mount.type == "fuse.gvfsd-fuse")
                holder.folder = Path(mount.folder) / *path.lexically_relative(mount.folder).begin();
        }
    return holder;
}

Path MountOf(const Path& path) {
    return HolderOf(path).folder;
}

Path OpenedShareOf(const Path& path) {
    constexpr std::string_view kTypes[] = {"fuse.gvfsd-fuse", "fuse.kio-fuse", "cifs", "smb3"};
    const Mount holder = HolderOf(path);
    return std::ranges::count(kTypes, holder.type) ? holder.folder : "";
}

bool HoldsMount(const Path& path) {
    std::error_code error;
    // Only the parent is resolved, so a link at the end stays itself.
    const Path whole = std::filesystem::canonical(path.parent_path(), error) / path.filename();
    return std::ranges::any_of(Mounts(), [&](const Mount& mount) { return IsInside(mount.folder, whole); });
}

bool WouldMount(const Path& folder) {
    constexpr decltype(statfs::f_type) kAutomount = 0x0187;
    const int place = open(folder.c_str(), O_PATH | O_CLOEXEC); // doesn't mount it
    struct statfs system = {};
    // If the folder can't be opened, place is -1 and fstatfs fails, which gives false.
    const bool wouldMount = fstatfs(place, &system) == 0 && system.f_type == kAutomount;
    if (place >= 0)
        close(place);
    return wouldMount;
}
