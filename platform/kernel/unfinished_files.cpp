#include "platform/kernel/unfinished_files.h"

#include "platform/background_threads.h"
#include "platform/errand.h"
#include "platform/kernel/file_private.h"
#include "platform/kernel/files.h"
#include "platform/kernel/mounts.h"
#include "platform/system/text.h"

#include <atomic>
#include <cstdlib>
#include <ctime>
#include <fcntl.h>
#include <string>
#include <sys/file.h>
#include <tuple>

namespace {

using Path = std::filesystem::path;

// Each list begins so. It holds absolute paths, each with a zero at its end. Two slashes stand where a disk
// was mounted.
constexpr char kListName[] = "unfinished-";

std::string MarkMount(const Path& path) {
    const Path mount = MountOf(path);
    return (mount / "").native() + '/' + path.lexically_relative(mount).native();
}

// A list is locked as long as its process lives.
int OpenNewList(const Path& folder) {
    for (;;) {
        std::string name = folder / (std::string(kListName) + "XXXXXX");
        const int file = mkostemp(name.data(), O_APPEND | O_CLOEXEC);
        struct stat status;
        if (file < 0 || flock(file, LOCK_EX) != 0 || fstat(file, &status) != 0 || status.st_nlink > 0)
            return file;
        close(file); // somebody took it for one that is left over
    }
}

std::string ReadWhole(int file) {
    std::string text;
    char piece[4096];
    for (ssize_t length; (length = read(file, piece, sizeof piece)) > 0;)
        text.append(piece, static_cast<size_t>(length));
    return text;
}

// False when it may still be there, on a card that was taken out or a share that isn't open.
bool RemoveLeftover(const Path& path) {
    struct stat status;
    if (lstat(path.parent_path().c_str(), &status) != 0)
        return errno == ENOENT && MarkMount(path) == path.native() &&
               lstat(MountOf(path).c_str(), &status) == 0; // gone from a disk that is there
    if (lstat(path.c_str(), &status) == 0 && S_ISREG(status.st_mode))
        unlink(path.c_str());
    return true;
}

void RemoveLeftoversOf(const Path& list) {
    constexpr time_t kLongestWait = 90 * 24 * 3600; // seconds
    const FileObject file(open(list.c_str(), O_RDONLY | O_NOFOLLOW | O_CLOEXEC));
    struct stat status;
    if (file.descriptor < 0 || flock(file.descriptor, LOCK_EX | LOCK_NB) != 0 ||
        fstat(file.descriptor, &status) != 0 || status.st_uid != geteuid()) // nobody else says what to delete
        return;
    bool isDone = true;
    const std::string paths = ReadWhole(file.descriptor);
    for (size_t at = 0, end; (end = paths.find('\0', at)) != paths.npos; at = end + 1) {
        const Path path = paths.substr(at, end - at);
        isDone &= RunErrand(FromHostPath(path), {}, RemoveLeftover, path).value_or(false);
    }
    if (isDone || time(nullptr) - status.st_mtime > kLongestWait)
        unlink(list.c_str());
}

} // namespace

Path CacheFolder() {
    const char* cache = std::getenv("XDG_CACHE_HOME");
    const char* home = std::getenv("HOME");
    char temporary[MAX_PATH] = {};
    const bool hasCache = cache && *cache == '/', hasHome = home && *home == '/';
    if (!hasCache && !hasHome)
        GetTempPathA(MAX_PATH, temporary);
    const Path base = hasCache ? Path(cache) : hasHome ? Path(home) / ".cache" : Path(temporary);
    return base / "seamweave";
}

// Without a lock: a forked process would wait for ever for a thread of its parent that held it.
void NoteUnfinishedFile(const Path& path) {
    static std::atomic<int> list = -1;
    std::error_code error;
    if (list < 0) {
        RemoveUnfinishedFiles();
        std::filesystem::create_directories(CacheFolder(), error);
        const int made = OpenNewList(CacheFolder());
        if (int none = -1; !list.compare_exchange_strong(none, made))
            close(made); // another thread was first
    }
    if (list >= 0)
        WriteAll(list, MarkMount(std::filesystem::absolute(path, error)) + '\0');
}

void RemoveUnfinishedFiles() {
    const auto remove = [cache = CacheFolder()] {
        std::error_code error;
        for (std::filesystem::directory_iterator at(cache, error), end; !error && at != end;
             at.increment(error))
            if (at->path().filename().native().starts_with(kListName))
                RemoveLeftoversOf(at->path());
    };
    std::ignore = StartBackgroundThread(remove);
}
