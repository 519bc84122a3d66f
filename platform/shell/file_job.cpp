// Nothing here follows a link, be it a source or in the way. A file appears under its name whole or not at
// all, and one that moves to another disk is removed only when its copy is on that disk.
#include "platform/shell/file_job.h"

#include "platform/kernel/file_private.h"
#include "platform/kernel/file_replacement.h"
#include "platform/kernel/mounts.h"
#include "platform/kernel/unfinished_files.h"

#include <algorithm>
#include <fcntl.h>
#include <optional>
#include <sys/stat.h>
#include <unistd.h>
#include <vector>

namespace {

namespace fs = std::filesystem;
using Path = FileJob::Path;
using Failure = FileJob::Failure;

void Require(bool succeeded, const Path& path) {
    if (!succeeded)
        throw Failure{path, errno};
}

void Require(const std::error_code& error, const Path& path) {
    if (error)
        throw Failure{path, error.value()};
}

std::optional<struct stat> StatusOf(const Path& path) {
    struct stat status;
    return lstat(path.c_str(), &status) == 0 ? std::optional(status) : std::nullopt;
}

bool AreSame(const std::optional<struct stat>& a, const std::optional<struct stat>& b) {
    return a && b && a->st_dev == b->st_dev && a->st_ino == b->st_ino;
}

bool LiesIn(const Path& path, const struct stat& folder) {
    return AreSame(StatusOf(path), folder) ||
           (path.has_relative_path() && LiesIn(path.parent_path(), folder));
}

// Whether the one is a link to the other, which would be lost if the link took its place.
bool LeadsTo(const Path& link, const Path& file) {
    struct stat behind;
    return stat(link.c_str(), &behind) == 0 && AreSame(behind, StatusOf(file));
}

std::vector<Path> NamesIn(const Path& folder) {
    std::vector<Path> names;
    std::error_code error;
    for (fs::directory_iterator at(folder, error), end; !error && at != end; at.increment(error))
        names.push_back(at->path().filename());
    Require(error, folder);
    std::ranges::sort(names);
    return names;
}

// Cards and network disks may refuse these; the copy is good without them.
void CopyModeAndTimes(const struct stat& status, const Path& target) {
    if (!S_ISLNK(status.st_mode))
        chmod(target.c_str(), status.st_mode & ACCESSPERMS);
    const timespec times[] = {status.st_atim, status.st_mtim};
    utimensat(AT_FDCWD, target.c_str(), times, AT_SYMLINK_NOFOLLOW);
}

bool PutOnDisk(const Path& path) {
    const int file = open(path.c_str(), O_RDONLY | O_CLOEXEC);
    if (file < 0)
        return false;
    const int error = FlushToDisk(file) == 0 ? 0 : errno;
    close(file);
    errno = error;
    return !error;
}

bool Rename(const Path& from, const Path& to, bool replaces) {
    return replaces ? RenameReplacing(from, to) : RenameToNewName(from, to);
}

// A hidden name beside the target. What is still under it in the end is removed.
struct Unfinished {
    explicit Unfinished(const Path& target)
        : path(FreeName(target.parent_path() / (".copy-" + std::to_string(getpid())), true)) {
        NoteUnfinishedFile(path);
    }
    ~Unfinished() { unlink(path.c_str()); }
    const Path path;
};

// Before a file is given up for its copy. Another program may have written to it since it was `before`; and a
// network folder that is mounted twice looks like two disks, so that the copy would take the file's place and
// then be removed as the file.
void RequireSafeToRemove(const Path& source, const struct stat& before, const Path& copy) {
    if (StatusOf(source.parent_path() / copy.filename()))
        throw Failure{source, EEXIST};
    const auto now = StatusOf(source);
    if (!now || now->st_size != before.st_size || now->st_mtim.tv_sec != before.st_mtim.tv_sec ||
        now->st_mtim.tv_nsec != before.st_mtim.tv_nsec)
        throw Failure{source, ETXTBSY};
}

} // namespace

bool FileJob::IsAllowed(ShellText question, const Path& path) {
    const Reply reply = ask_(question, path);
    if (reply == Reply::kCancel)
        throw Failure{path, ECANCELED};
    leftOut_ |= reply == Reply::kNo;
    return reply == Reply::kYes;
}

// False when its disk can't name it, as cards can't "12:30.jpg". All else goes on its way without it.
bool FileJob::HasName(bool isNamed, const Path& source) {
    if (isNamed)
        return true;
    Require(errno == EINVAL || errno == ENAMETOOLONG, source);
    leftOut_ = true;
    if (!unnameable_)
        unnameable_ = {source, errno};
    return false;
}

void FileJob::Report(const Path& path, uint64_t bytes) const {
    if (!progress_(path, bytes))
        throw Failure{path, ECANCELED};
}

// What can't be read counts as nothing; the work itself will say so.
uint64_t FileJob::BytesIn(const Path& path) const {
    const auto status = StatusOf(path);
    if (!status || !S_ISDIR(status->st_mode))
        return status && S_ISREG(status->st_mode) ? status->st_size : 0;
    uint64_t bytes = 0;
    std::error_code error;
    for (fs::directory_iterator at(path, error), end; !error && at != end; at.increment(error)) {
        Report(path);
        bytes += BytesIn(at->path());
    }
    return bytes;
}

uint64_t FileJob::BytesToCopy(const Path& source, const Path& folder) const {
    const auto from = StatusOf(source), to = StatusOf(folder / ".");
    const bool isOneDisk = from && to && from->st_dev == to->st_dev && !LieOnTwoShares(source, folder / ".");
    return moves_ && isOneDisk ? 0 : BytesIn(source);
}

void FileJob::PutInto(const Path& source, const Path& folder) {
    const auto status = StatusOf(source);
    Require(status.has_value(), source);
    std::error_code error;
    const Path place = fs::canonical(folder, error);
    Require(error, source);
    if (LiesIn(place, *status))
        throw Failure{source, EDEADLK};
    const Path target = place / source.filename();
    if (moves_ && fs::equivalent(source.parent_path(), place, error))
        return;
    // "a/a" would be merged into the folder that it lies in.
    const auto inTheWay = StatusOf(target);
    if (!renames_ && inTheWay && LiesIn(fs::canonical(source.parent_path(), error), *inTheWay))
        throw Failure{source, EEXIST};
    Put(source, renames_ ? FreeName(target, S_ISDIR(status->st_mode)) : target);
}

void FileJob::Put(const Path& source, const Path& target) {
    Report(source);
    const auto status = StatusOf(source);
    Require(status.has_value(), source);
    const bool isFolder = S_ISDIR(status->st_mode);
    const auto inTheWay = StatusOf(target);
    if (inTheWay) {
        if (isFolder != S_ISDIR(inTheWay->st_mode) || LeadsTo(source, target))
            throw Failure{source, EEXIST};
        if (!IsAllowed(isFolder ? ShellText::kAskMerge : ShellText::kAskReplace, target))
            return;
    }
    if (moves_ && !(isFolder && inTheWay)) {
        if (Rename(source, target, inTheWay.has_value()))
            return;
        Require(errno == EXDEV, source);
    }
    if (isFolder)
        PutFolder(source, target, inTheWay.has_value());
    else
        PutFile(source, target, inTheWay.has_value());
}

void FileJob::PutFolder(const Path& source, const Path& target, bool merges) {
    if (moves_ && HoldsMount(source)) // the other disk would be emptied too
        throw Failure{source, EBUSY};
    const auto status = StatusOf(source);
    const std::vector<Path> names = NamesIn(source);
    if (!HasName(merges || mkdir(target.c_str(), S_IRWXU) == 0, source))
        return;
    Require(merges || !moves_ || PutOnDisk(target.parent_path()), source);
    for (const Path& name : names)
        Put(source / name, target / name);
    if (!merges && status)
        CopyModeAndTimes(*status, target);
    Require(!moves_ || rmdir(source.c_str()) == 0 || (leftOut_ && errno == ENOTEMPTY), source);
}

// A copy that `mustLast` goes to the disk piece by piece: at its end, a slow card would take it all at once,
// with no way to cancel. Answers how many there were.
uint64_t FileJob::CopyBytes(const Path& source, const Path& target, bool mustLast) const {
    constexpr size_t kBytesAtOnce = 1 << 20, kBytesUntilOnDisk = 8 << 20;
    const FileObject from(open(source.c_str(), O_RDONLY | O_NOFOLLOW | O_CLOEXEC));
    Require(from.descriptor >= 0, source);
    const FileObject to(open(target.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, S_IRUSR | S_IWUSR));
    Require(to.descriptor >= 0, source);
    std::string piece(kBytesAtOnce, '\0');
    size_t waiting = 0;
    uint64_t copied = 0;
    struct stat status;
    Require(fstat(from.descriptor, &status) == 0, source);
    while (const ssize_t bytes = CopyPiece(from.descriptor, to.descriptor, piece)) {
        Require(bytes > 0, source);
        waiting += size_t(bytes);
        copied += uint64_t(bytes);
        if (mustLast && waiting >= kBytesUntilOnDisk) {
            Require(FlushToDisk(to.descriptor) == 0, source);
            waiting = 0;
        }
        Report(source, uint64_t(bytes));
    }
    if (copied < uint64_t(status.st_size)) // the end is where the connection to a share broke
        throw Failure{source, EIO};
    TakeExtendedAttributes(target, source);
    Require(!mustLast || FlushToDisk(to.descriptor) == 0, source);
    Require(close(dup(to.descriptor)) == 0, source); // where a network disk says that it is full
    return copied;
}

void FileJob::PutFile(const Path& source, const Path& target, bool replaces) {
    const auto status = StatusOf(source);
    Require(status.has_value(), source);
    const Unfinished copy(target);
    const bool isLink = S_ISLNK(status->st_mode), mustLast = moves_ || replaces;
    std::error_code error;
    if (isLink)
        fs::copy_symlink(source, copy.path, error);
    else if (S_ISREG(status->st_mode)) // some disks send it only once it is closed
        Require(HasArrived(copy.path, CopyBytes(source, copy.path, mustLast)), source);
    else
        throw Failure{source, ENOTSUP};
    Require(error, source);
    if (moves_)
        RequireSafeToRemove(source, *status, copy.path);
    CopyModeAndTimes(*status, copy.path);
    Report(source); // the disk may have been silent, and the user may have given it up
    if (!HasName(Rename(copy.path, target, replaces), source))
        return;
    Require(!moves_ || (PutOnDisk(target.parent_path()) && unlink(source.c_str()) == 0), source);
}
