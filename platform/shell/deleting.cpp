// Deleting a folder with all that lies in it.
#include "platform/errand.h"
#include "platform/shell/shell_private.h"

#include <cerrno>
#include <dirent.h>
#include <fcntl.h>
#include <unistd.h>

namespace {

using Path = std::filesystem::path;
using Progress = std::function<bool(const Path& path, uint64_t bytes)>;

int Delete(int parent, const char* name, const Path& path, const Progress& progress);

// It is held open meanwhile, so that a link that takes its place leads nowhere else.
int Empty(int folder, const Path& path, const Progress& progress) {
    // The stream takes over the descriptor, so closedir closes it and Delete needn't.
    const std::unique_ptr<DIR, int (*)(DIR*)> open(fdopendir(folder), closedir);
    std::vector<std::string> names;
    // Read to the end first, as deleting during readdir could upset which entries it yields.
    while (const dirent* entry = open ? readdir(open.get()) : nullptr)
        if (const std::string_view name = entry->d_name; name != "." && name != "..")
            names.emplace_back(name);
    // ENOENT means that somebody else has already removed the entry.
    for (const std::string& name : names)
        if (const int error = Delete(folder, name.c_str(), path / name, progress); error && error != ENOENT)
            return error;
    return 0;
}

int Delete(int parent, const char* name, const Path& path, const Progress& progress) {
    if (!progress(path, 0) || IsGivenUp())
        return ECANCELED;
    // Takes a link itself away, not what it leads to. A folder refuses with EISDIR or EPERM.
    if (unlinkat(parent, name, 0) == 0)
        return 0;
    if (errno != EISDIR && errno != EPERM)
        return errno;
    const int folder = openat(parent, name, O_RDONLY | O_DIRECTORY | O_NOFOLLOW | O_CLOEXEC);
    // A folder that can't be opened may still be empty, so no error yet: the removal below decides
    // and gives the errno.
    const int error = folder < 0 ? 0 : Empty(folder, path, progress);
    return error ? error : unlinkat(parent, name, AT_REMOVEDIR) == 0 ? 0 : errno;
}

} // namespace

int DeleteForGood(const Path& path, const Progress& progress) {
    return Delete(AT_FDCWD, path.c_str(), path, progress);
}
