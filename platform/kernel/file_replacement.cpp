#include "platform/kernel/file_replacement.h"

#include "platform/errand.h"
#include "platform/kernel/file_private.h"
#include "platform/kernel/mounts.h"
#include "platform/kernel/unfinished_files.h"
#include "platform/system/text.h"

#include <algorithm>
#include <atomic>
#include <cerrno>
#include <cstdio>
#include <cstring>
#include <fcntl.h>
#include <linux/limits.h>
#include <optional>
#include <sys/stat.h>
#include <sys/xattr.h>
#include <thread>
#include <unistd.h>

using namespace std::chrono_literals;

namespace {

std::filesystem::path FreshNameBeside(const std::filesystem::path& target) {
    static std::atomic<unsigned> count;
    char name[64];
    struct timespec now;
    clock_gettime(CLOCK_REALTIME, &now);
    std::snprintf(name, sizeof name, ".%lx%lx-%x-%x.tmp", long(now.tv_sec), long(now.tv_nsec),
                  unsigned(getpid()), count++);
    return target.parent_path() / name;
}

// The same file under another case of its name, as cards formatted by cameras know it.
bool DiffersOnlyInCase(const std::filesystem::path& from, const std::filesystem::path& to) {
    struct stat a, b;
    return from != to && SameIgnoringCase(FromHostPath(from), FromHostPath(to)) &&
           lstat(from.c_str(), &a) == 0 && lstat(to.c_str(), &b) == 0 && a.st_dev == b.st_dev &&
           a.st_ino == b.st_ino && a.st_nlink == 1;
}

// Asked right before a file gets its name: who sent the errand may have told the user that it failed.
bool IsStillWanted() {
    if (IsGivenUp())
        errno = ECANCELED;
    return !IsGivenUp();
}

// As the disk itself says, since the system may answer from memory. Nothing on an error.
std::optional<uint64_t> SizeOnDisk(const std::filesystem::path& path) {
    struct statx status;
    if (statx(AT_FDCWD, path.c_str(), AT_SYMLINK_NOFOLLOW | AT_STATX_FORCE_SYNC, STATX_SIZE, &status) != 0)
        return std::nullopt;
    return status.stx_size;
}

constexpr int kTries = 5; // where the connection broke, the next call makes a new one

std::optional<bool> IsOnDisk(const std::filesystem::path& path) {
    for (int i = 0; i < kTries; i++) {
        if (SizeOnDisk(path))
            return true;
        if (errno == ENOENT)
            return false;
        std::this_thread::sleep_for(std::chrono::milliseconds(200));
    }
    return std::nullopt;
}

std::filesystem::path ShareOf(const std::filesystem::path& path) {
    std::error_code error;
    const std::filesystem::path folder = std::filesystem::absolute(path, error).parent_path();
    return OpenedShareOf(std::filesystem::weakly_canonical(folder, error) / path.filename());
}

// Samba and sftp shares delete a file before another gets its name, which may fail then. So the old one steps
// aside under a name that its owner would find, comes back on a failure, and goes last.
bool ReplaceOnShare(const std::filesystem::path& from, const std::filesystem::path& to) {
    const std::filesystem::path aside = FreeName(to, false);
    if (aside == to || !SizeOnDisk(from)) // the disk is gone, or the new one
        return false;
    if (!RenameToNewName(to, aside) || !RenameToNewName(from, to)) {
        const int error = errno;
        // It may have been done, and only the answer got lost.
        if (IsOnDisk(aside) != true || IsOnDisk(from) != false || IsOnDisk(to) != true) {
            for (int i = 0; i < kTries && IsOnDisk(to) == false; i++)
                rename(aside.c_str(), to.c_str());
            errno = error;
            return false;
        }
    }
    // As long as a program has it open, some servers still list it: nobody shall take it for a photograph.
    std::filesystem::path last = FreshNameBeside(to);
    if (!RenameToNewName(aside, last) && IsOnDisk(aside) != false)
        last = aside;
    if (unlink(last.c_str()) != 0 && IsOnDisk(last) == true)
        unlink(last.c_str());
    return true;
}

} // namespace

std::filesystem::path BehindLinks(const std::filesystem::path& path) {
    constexpr int kMostLinks = 40; // as many as the kernel follows
    std::error_code error;
    std::filesystem::path real = path;
    for (int i = 0; i < kMostLinks && std::filesystem::is_symlink(real, error); i++)
        real = real.parent_path() / std::filesystem::read_symlink(real, error);
    return real;
}

void TakeExtendedAttributes(const std::filesystem::path& fresh, const std::filesystem::path& old) {
    std::string names(XATTR_LIST_MAX, '\0'), value;
    names.resize(size_t(std::max<ssize_t>(listxattr(old.c_str(), names.data(), names.size()), 0)));
    for (size_t at = 0; at < names.size(); at = names.find('\0', at) + 1) {
        const char* const name = names.c_str() + at;
        const std::string_view space(name, std::strcspn(name, "."));
        if (space == "security" || space == "trusted") // these speak of the old content
            continue;
        value.resize(XATTR_SIZE_MAX);
        const ssize_t size = getxattr(old.c_str(), name, value.data(), value.size());
        if (size >= 0) // not every disk takes them
            setxattr(fresh.c_str(), name, value.data(), size_t(size), XATTR_CREATE);
    }
}

bool TakePermissions(const std::filesystem::path& fresh, const std::filesystem::path& old) {
    struct stat status;
    return stat(old.c_str(), &status) != 0 || chmod(fresh.c_str(), status.st_mode & 07777) == 0 ||
           errno == EPERM || IsUnknownToDisk();
}

FileReplacement::FileReplacement(const std::filesystem::path& target)
    : target_(BehindLinks(target)), fresh_(FreshNameBeside(target_)) {
    NoteUnfinishedFile(fresh_);
}

FileReplacement::~FileReplacement() {
    if (!committed_)
        unlink(fresh_.c_str());
}

bool FileReplacement::Write(std::string_view bytes) {
    const int file = open(fresh_.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0666);
    if (!Succeeded(file))
        return false;
    TakeExtendedAttributes(fresh_, target_);
    const bool good = TakePermissions(fresh_, target_) && WriteAll(file, bytes) && FlushToDisk(file) == 0;
    if (!good)
        SetLastErrorFromHost(errno);
    return Succeeded(close(file)) && good && Succeeded(HasArrived(fresh_, bytes.size()) ? 0 : -1);
}

bool FileReplacement::Settle() {
    const int file = OpenAgain(fresh_);
    if (!Succeeded(file))
        return false;
    TakeExtendedAttributes(fresh_, target_);
    const bool good = Succeeded(TakePermissions(fresh_, target_) ? FlushToDisk(file) : -1);
    return Succeeded(close(file)) && good;
}

bool FileReplacement::Commit(bool failIfExists) {
    committed_ = failIfExists ? RenameToNewName(fresh_, target_) : RenameOver(fresh_, target_);
    return Succeeded(committed_ ? 0 : -1);
}

bool WriteAll(int file, std::string_view bytes) {
    while (!bytes.empty()) {
        const ssize_t written = write(file, bytes.data(), bytes.size());
        if (written > 0)
            bytes.remove_prefix(size_t(written));
        else if (written == 0 || errno != EINTR)
            return false;
    }
    return true;
}

int OpenAgain(const std::filesystem::path& path) {
    struct stat status;
    return stat(path.c_str(), &status) == 0 ? open(path.c_str(), O_RDONLY | O_CLOEXEC) : -1;
}

ssize_t CopyPiece(int from, int to, std::string& piece) {
    ssize_t length;
    do
        length = read(from, piece.data(), piece.size());
    while (length < 0 && errno == EINTR);
    return length <= 0 || WriteAll(to, {piece.data(), size_t(length)}) ? length : -1;
}

bool IsUnknownToDisk() {
    return errno == EOPNOTSUPP || errno == EINVAL || errno == ENOSYS;
}

int FlushToDisk(int file) {
    return fsync(file) == 0 || IsUnknownToDisk() ? 0 : -1;
}

// Shares that a file manager opened send a file a moment after it was closed, and tell the length that was
// written until they begin. To open it waits until all is sent, or fails as long as the server has nothing.
static void WaitUntilSent(const std::filesystem::path& path) {
    int file;
    for (auto pause = 10ms; (file = open(path.c_str(), O_RDONLY | O_CLOEXEC)) < 0 && errno == ENOENT &&
                            SizeOnDisk(path) && pause < 10s && !IsGivenUp();
         pause *= 2)
        std::this_thread::sleep_for(pause);
    if (file >= 0)
        close(file);
}

bool HasArrived(const std::filesystem::path& path, uint64_t bytes) {
    struct statx status; // of what a link leads to: callers name any file
    const auto isWhole = [&] {
        const bool isThere =
            statx(AT_FDCWD, path.c_str(), AT_STATX_FORCE_SYNC, STATX_TYPE | STATX_SIZE, &status) == 0;
        if (isThere && (!S_ISREG(status.stx_mode) || status.stx_size == bytes))
            return true;
        if (isThere || errno == ENOENT)
            errno = ENOSPC;
        return false;
    };
    if (!isWhole())
        return false;
    if (S_ISREG(status.stx_mode))
        WaitUntilSent(path);
    // It counts as open for another moment, and some servers tell no length meanwhile.
    for (auto pause = 10ms; !isWhole(); pause *= 2) {
        if (pause > 500ms)
            return false;
        std::this_thread::sleep_for(pause);
    }
    return true;
}

std::filesystem::path NumberedName(const std::filesystem::path& path, int number, bool isFolder) {
    if (number == 1)
        return path;
    const std::string mark = " (" + std::to_string(number) + ")";
    if (isFolder)
        return path.native() + mark;
    std::string stem = path.stem();
    const std::string ending = mark + path.extension().native();
    char fitting[NAME_MAX + 1]; // on most disks
    if (path.filename().native().size() <= NAME_MAX && ending.size() < NAME_MAX)
        stem.resize(CopyText(fitting, sizeof fitting - ending.size(), stem));
    return path.parent_path() / (stem + ending);
}

std::filesystem::path FreeName(const std::filesystem::path& wanted, bool isFolder, int number) {
    struct stat status;
    for (;; number++)
        if (std::filesystem::path name = NumberedName(wanted, number, isFolder);
            lstat(name.c_str(), &status) != 0)
            return name;
}

bool LieOnTwoShares(const std::filesystem::path& a, const std::filesystem::path& b) {
    const std::filesystem::path share = ShareOf(a);
    return !share.empty() && share != ShareOf(b);
}

static bool GiveFreeName(const std::filesystem::path& from, const std::filesystem::path& to);

// Other disks may delete a file before another gets its name, too. When that failed, the new one takes the
// name after all, or else the next free one, since its owner removes it now.
static bool TakeFreedName(const std::filesystem::path& from, const std::filesystem::path& to) {
    const int error = errno;
    const bool isFree = IsOnDisk(to) == false, isDone = isFree && GiveFreeName(from, to);
    if (isFree && !isDone)
        GiveFreeName(from, FreeName(to, false, 2));
    errno = error;
    return isDone;
}

// Who reads a file on a mounted Samba share from another computer may forbid it another name, but not that a
// new one takes its place. That one has a name meanwhile that its owner would find: should the old one go
// first and the disk then refuse everything, it stays there.
static bool ReplaceWhileRead(const std::filesystem::path& from, const std::filesystem::path& to) {
    const std::filesystem::path next = FreeName(to, false, 2);
    struct stat before, old;
    if (lstat(to.c_str(), &before) != 0 || !RenameToNewName(from, next))
        return false;
    if (rename(next.c_str(), to.c_str()) == 0)
        return true;
    const int error = errno;
    // What was deleted is still listed while a program has it open, but with a link less.
    const bool isThere =
        IsOnDisk(to) == true && lstat(to.c_str(), &old) == 0 && old.st_nlink >= before.st_nlink;
    // It may have been done, and only the answer got lost.
    const bool isDone = isThere ? IsOnDisk(next) == false : GiveFreeName(next, to);
    if (isThere && !isDone)
        GiveFreeName(next, from);
    errno = error;
    return isDone;
}

bool RenameReplacing(const std::filesystem::path& from, const std::filesystem::path& to) {
    const std::filesystem::path share = ShareOf(to);
    if (!share.empty() && share != ShareOf(from)) {
        errno = EXDEV;
        return false;
    }
    // WebDAV servers replace a file at once, by themselves. The file manager calls them "dav:host=...".
    const std::string name = share.filename();
    const bool isWebDav = name.starts_with("dav") && name.find(':') != name.npos;
    const bool deletesFirst = !share.empty() && !isWebDav;
    struct stat there;
    const bool isFile = lstat(to.c_str(), &there) == 0 && !S_ISDIR(there.st_mode);
    // An empty file only keeps a name.
    if (isFile && deletesFirst && SizeOnDisk(to) != 0) // the file manager's shares are no mounts of their own
        return ReplaceOnShare(from, to) ||
               (errno == EBUSY && HoldsMount(share) && ReplaceWhileRead(from, to));
    return rename(from.c_str(), to.c_str()) == 0 || (isFile && TakeFreedName(from, to));
}

bool RenameOver(const std::filesystem::path& from, const std::filesystem::path& to) {
    struct stat there;
    if (lstat(to.c_str(), &there) == 0 && !S_ISREG(there.st_mode) && !S_ISLNK(there.st_mode) &&
        !S_ISDIR(there.st_mode)) {
        errno = EACCES;
        return false;
    }
    return IsStillWanted() && RenameReplacing(from, to);
}

bool RenameToNewName(const std::filesystem::path& from, const std::filesystem::path& to) {
    if (!IsStillWanted())
        return false;
    if (LieOnTwoShares(from, to)) {
        errno = EXDEV;
        return false;
    }
    return GiveFreeName(from, to);
}

static bool GiveFreeName(const std::filesystem::path& from, const std::filesystem::path& to) {
    if (renameat2(AT_FDCWD, from.c_str(), AT_FDCWD, to.c_str(), RENAME_NOREPLACE) == 0)
        return true;
    if (errno == EEXIST && DiffersOnlyInCase(from, to))
        return rename(from.c_str(), to.c_str()) == 0;
    if (!IsUnknownToDisk())
        return false;
    // Not every file system knows the flag. A link refuses an existing name in one step; folders and disks
    // without links leave only the look before.
    if (link(from.c_str(), to.c_str()) == 0)
        return unlink(from.c_str()) == 0;
    if (errno == EEXIST)
        return false;
    struct stat there;
    if (lstat(to.c_str(), &there) == 0) {
        errno = EEXIST;
        return false;
    }
    return rename(from.c_str(), to.c_str()) == 0;
}
