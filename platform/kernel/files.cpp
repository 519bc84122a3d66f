// A file is a descriptor behind a handle; its position is the descriptor's own.
#include "platform/kernel/files.h"

#include "platform/kernel/file_private.h"
#include "platform/kernel/file_replacement.h"
#include "platform/system/text.h"

#include <algorithm>
#include <cerrno>
#include <fcntl.h>
#include <optional>

namespace {

// Not blocking, or a pipe among the pictures would stop the program. It means nothing to a file.
constexpr int kAlways = O_CLOEXEC | O_NOCTTY | O_NONBLOCK;

int Open(const std::filesystem::path& path, int flags) {
    return open(path.c_str(), flags | kAlways, 0666);
}

// Opens the file that is there, or makes it, and tells which; two processes never make the same one.
int OpenOrCreate(const std::filesystem::path& path, int flags, bool& existed) {
    // Exclusive creation comes first, so the kernel decides who made the file. EEXIST means that
    // it was there, and a plain open follows. When that one answers ENOENT and the name is gone as
    // well, the next round may create it.
    for (;;) {
        int file = Open(path, flags | O_CREAT | O_EXCL);
        existed = file < 0 && errno == EEXIST;
        if (!existed)
            return file;
        file = Open(path, flags);
        struct stat link;
        // It may have gone in between. A link to nothing stays, though, and nothing is made behind it.
        if (file >= 0 || errno != ENOENT || lstat(path.c_str(), &link) == 0)
            return file;
    }
}

// Moves all bytes; false on an error, with what was moved until then in `moved`.
template <class Step>
bool MoveAll(size_t bytes, DWORD* moved, Step step) {
    // `last` starts at 1 to enter the loop, and a step that was interrupted sets it back to 1 to
    // be repeated. A step that moves 0 bytes ends the loop as a success: 8 bytes asked of a file
    // with 2 left take one read of 2 and one of 0, and `moved` becomes 2.
    size_t done = 0;
    ssize_t last = 1;
    while (done < bytes && last > 0) {
        last = step(done, bytes - done);
        if (last > 0)
            done += size_t(last);
        else if (last < 0 && errno == EINTR)
            last = 1;
    }
    if (moved)
        *moved = static_cast<DWORD>(done);
    return Succeeded(last < 0 ? -1 : 0);
}

// In place of the library's copy_file, which fails on disks that know no permissions.
bool CopyBytes(const std::filesystem::path& source, const std::filesystem::path& fresh) {
    // The fresh name must not exist, as O_EXCL refuses it otherwise. Permissions are taken while
    // the descriptor is already open for writing, so the copy of a read-only file can still be
    // filled.
    const FileObject from(Open(source, O_RDONLY));
    if (from.descriptor < 0)
        return false;
    std::optional<FileObject> to(std::in_place, Open(fresh, O_WRONLY | O_CREAT | O_EXCL));
    struct stat status;
    if (to->descriptor < 0 || fstat(from.descriptor, &status) != 0 || !TakePermissions(fresh, source))
        return false;
    // Folders, devices and pipes are refused here, since the size that is compared below means
    // nothing for them.
    if (!S_ISREG(status.st_mode)) {
        errno = EACCES;
        return false;
    }
    std::string piece(1 << 20, '\0');
    ssize_t moved;
    uint64_t copied = 0;
    while ((moved = CopyPiece(from.descriptor, to->descriptor, piece)) > 0)
        copied += uint64_t(moved);
    // Only a shortfall counts: a source of 3000 bytes whose reading ends after 1000 gives EIO,
    // while one that grew in the meantime passes.
    if (moved == 0 && copied < uint64_t(status.st_size)) { // the end is where the connection to a share broke
        errno = EIO;
        return false;
    }
    // Closing a duplicate makes the file system report its pending errors while the descriptor
    // itself stays open. When dup fails, close(-1) fails too and the copy counts as failed.
    if (moved < 0 || close(dup(to->descriptor)) != 0) // where a network disk says that it is full
        return false;
    to.reset(); // others take it only then
    return HasArrived(fresh, copied);
}

} // namespace

// Turns access and disposition into flags for open, then looks at what was opened, and empties an
// old file only after that. The handle is made last, so a failure on the way leaves none behind.
HANDLE CreateFileW(const WCHAR* name, DWORD access, DWORD, void*, DWORD disposition, DWORD attributes,
                   HANDLE) {
    if (!name || !*name || disposition < CREATE_NEW || disposition > TRUNCATE_EXISTING) {
        SetLastError(ERROR_INVALID_PARAMETER);
        return INVALID_HANDLE_VALUE;
    }
    const std::filesystem::path path = ToHostPath(name);
    const bool writes = access & GENERIC_WRITE;
    // Without GENERIC_WRITE the file is opened for reading, also when neither right was asked for.
    int flags = !writes ? O_RDONLY : access & GENERIC_READ ? O_RDWR : O_WRONLY;
    if (attributes & FILE_FLAG_WRITE_THROUGH)
        flags |= O_DSYNC;

    bool existed = false;
    int file = -1;
    switch (disposition) {
    case CREATE_NEW:
        file = Open(path, flags | O_CREAT | O_EXCL);
        break;
    case CREATE_ALWAYS:
    case OPEN_ALWAYS:
        file = OpenOrCreate(path, flags, existed);
        break;
    default:
        file = Open(path, flags);
    }
    if (!Succeeded(file)) {
        // A taken name under CREATE_NEW has an error of its own; ERROR_ALREADY_EXISTS goes with a
        // successful open below.
        if (errno == EEXIST)
            SetLastError(ERROR_FILE_EXISTS);
        return INVALID_HANDLE_VALUE;
    }
    // The object owns the descriptor from here, so the early returns below don't close it
    // themselves.
    auto object = std::make_shared<FileObject>(file);

    struct stat status;
    // A folder can be opened for reading, and a pipe opens without waiting because of kAlways, so
    // both get this far and have to be told by their type.
    if (fstat(file, &status) != 0 || S_ISDIR(status.st_mode) || S_ISFIFO(status.st_mode)) {
        SetLastError(ERROR_ACCESS_DENIED);
        return INVALID_HANDLE_VALUE;
    }
    // Emptying is not left to O_TRUNC in the flags, so it happens only once the type is known. A
    // descriptor that is open for reading can't be truncated, which is why the path is used then.
    // Devices are left as they are.
    const bool empties = disposition == TRUNCATE_EXISTING || (disposition == CREATE_ALWAYS && existed);
    if (empties && S_ISREG(status.st_mode) &&
        !Succeeded(writes ? ftruncate(file, 0) : truncate(path.c_str(), 0)))
        return INVALID_HANDLE_VALUE;
    const HANDLE handle = KeepObject(std::move(object));
    SetLastError(existed ? ERROR_ALREADY_EXISTS : ERROR_SUCCESS);
    return handle;
}

// The count is cleared before the handle is looked up, so a stale handle also reports 0 bytes.
BOOL ReadFile(HANDLE handle, void* buffer, DWORD bytes, DWORD* moved, void*) {
    if (moved)
        *moved = 0;
    const auto file = FindObjectOf<FileObject>(handle);
    return file && MoveAll(bytes, moved, [&](size_t done, size_t left) {
               return read(file->descriptor, static_cast<char*>(buffer) + done, left);
           });
}

// A write that takes only part of the bytes is followed by another for the rest, so success means
// that all were taken.
BOOL WriteFile(HANDLE handle, const void* buffer, DWORD bytes, DWORD* moved, void*) {
    if (moved)
        *moved = 0;
    const auto file = FindObjectOf<FileObject>(handle);
    return file && MoveAll(bytes, moved, [&](size_t done, size_t left) {
               return write(file->descriptor, static_cast<const char*>(buffer) + done, left);
           });
}

DWORD SetFilePointer(HANDLE handle, LONG distance, LONG* distanceHigh, DWORD origin) {
    const auto file = FindObjectOf<FileObject>(handle);
    if (!file)
        return INVALID_SET_FILE_POINTER;
    if (origin > FILE_END) {
        SetLastError(ERROR_INVALID_PARAMETER);
        return INVALID_SET_FILE_POINTER;
    }
    // The low word passes through uint32_t so that its sign doesn't spill into the high one: high
    // 1 and low -1 give 0x1FFFFFFFF. Without a high word, -2 stays -2.
    const int64_t offset =
        distanceHigh ? int64_t(uint64_t(uint32_t(*distanceHigh)) << 32 | uint32_t(distance)) : distance;
    // Indexed by FILE_BEGIN, FILE_CURRENT and FILE_END, hence the check of `origin` above.
    constexpr int kOrigins[] = {SEEK_SET, SEEK_CUR, SEEK_END};
    const off_t position = lseek(file->descriptor, offset, kOrigins[origin]);
    if (position < 0) {
        SetLastErrorFromHost(errno);
        return INVALID_SET_FILE_POINTER;
    }
    if (distanceHigh)
        *distanceHigh = static_cast<LONG>(position >> 32);
    SetLastError(ERROR_SUCCESS);
    return static_cast<DWORD>(position);
}

DWORD GetFileSize(HANDLE handle, DWORD* sizeHigh) {
    const auto file = FindObjectOf<FileObject>(handle);
    struct stat status;
    if (!file || !Succeeded(fstat(file->descriptor, &status)))
        return INVALID_FILE_SIZE;
    if (sizeHigh)
        *sizeHigh = static_cast<DWORD>(uint64_t(status.st_size) >> 32);
    SetLastError(ERROR_SUCCESS);
    return static_cast<DWORD>(status.st_size);
}

BOOL SetEndOfFile(HANDLE handle) {
    const auto file = FindObjectOf<FileObject>(handle);
    if (!file)
        return FALSE;
    // Asking for the current position moves nothing. The file is cut there, or grows with zeros
    // when the position lies behind its end.
    const off_t position = lseek(file->descriptor, 0, SEEK_CUR);
    return Succeeded(position < 0 ? -1 : ftruncate(file->descriptor, position));
}

BOOL FlushFileBuffers(HANDLE handle) {
    const auto file = FindObjectOf<FileObject>(handle);
    return file && Succeeded(FlushToDisk(file->descriptor));
}

// Called by owners of files that end, also where memory has run out.
BOOL DeleteFileW(const WCHAR* path) {
    // unlink takes away a link itself, not the file behind it, and refuses folders.
    return AnswerOr(FALSE, [&] { return BOOL(Succeeded(unlink(ToHostPath(path).c_str()))); });
}

BOOL MoveFileW(const WCHAR* from, const WCHAR* to) {
    // A file moved to its own name would find that name taken, so this case is answered by whether
    // the file exists.
    if (lstrcmpW(from, to) == 0)
        return GetFileAttributesW(from) != INVALID_FILE_ATTRIBUTES;
    if (RenameToNewName(ToHostPath(from), ToHostPath(to)))
        return TRUE;
    if (errno != EXDEV)
        return Succeeded(-1);
    // Another disk: a copy, and the old file goes only when that is complete.
    return CopyFileW(from, to, TRUE) && DeleteFileW(from);
}

BOOL MoveFileExW(const WCHAR* from, const WCHAR* to, DWORD flags) {
    const std::filesystem::path source = ToHostPath(from);
    // The bytes go to the disk before the rename, so that the new name doesn't stand for content
    // that a power cut could still take.
    if (flags & MOVEFILE_WRITE_THROUGH) {
        const FileObject file(OpenAgain(source));
        if (!Succeeded(FlushToDisk(file.descriptor)))
            return FALSE;
    }
    if (!(flags & MOVEFILE_REPLACE_EXISTING))
        return MoveFileW(from, to);
    // The rename aims at the file behind the links; aimed at the link, it would replace the link
    // itself.
    const std::filesystem::path target = BehindLinks(ToHostPath(to));
    struct stat old;
    if (stat(target.c_str(), &old) == 0) {
        // A rename asks for rights on the folder, not on the file, so a read-only target needs
        // this check to survive.
        if (!(old.st_mode & S_IWUSR)) {
            SetLastError(ERROR_ACCESS_DENIED);
            return FALSE;
        }
        // The source is dressed like the target before the rename, so the file has the right
        // permissions from the moment it bears the name.
        TakeExtendedAttributes(source, target);
        if (!TakePermissions(source, target))
            return Succeeded(-1);
    }
    if (RenameOver(source, target))
        return TRUE;
    if (errno != EXDEV)
        return Succeeded(-1);
    return CopyFileW(from, to, FALSE) && DeleteFileW(from);
}

BOOL CopyFileW(const WCHAR* from, const WCHAR* to, BOOL failIfExists) {
    const std::filesystem::path source = ToHostPath(from);
    const std::filesystem::path target = ToHostPath(to);
    std::error_code error;
    // The same file can have two names, through a link or a relative path. A missing target only
    // sets `error`, and the copy goes on.
    if (!failIfExists && std::filesystem::equivalent(source, target, error)) {
        SetLastError(ERROR_ACCESS_DENIED);
        return FALSE;
    }
    const DWORD there = GetFileAttributesW(to);
    if (there != INVALID_FILE_ATTRIBUTES &&
        (failIfExists || there & (FILE_ATTRIBUTE_DIRECTORY | FILE_ATTRIBUTE_READONLY))) {
        SetLastError(failIfExists ? ERROR_FILE_EXISTS : ERROR_ACCESS_DENIED);
        return FALSE;
    }
    // The bytes gather under a name of their own until Commit, and each early return below leaves
    // the target untouched.
    FileReplacement replacement(target);
    if (!Succeeded(CopyBytes(source, replacement.Path()) ? 0 : -1))
        return FALSE;
    TakeExtendedAttributes(replacement.Path(), source);
    // The time is set after the bytes, because writing would change it again. A failure here is
    // ignored: the copy is complete without it.
    const auto written = std::filesystem::last_write_time(source, error);
    if (!error)
        std::filesystem::last_write_time(replacement.Path(), written, error);
    return replacement.Commit(failIfExists);
}

DWORD GetFileAttributesW(const WCHAR* name) {
    const std::filesystem::path path = ToHostPath(name ? name : u"");
    struct stat status;
    if (!Succeeded(stat(path.c_str(), &status)))
        return INVALID_FILE_ATTRIBUTES;
    return AttributesOf(path.filename().native(), status);
}

// NORMAL stands alone, for want of anything else. A writable folder ".git" gives DIRECTORY and
// HIDDEN, 0x12; "." and ".." are not hidden.
DWORD AttributesOf(std::string_view name, const struct stat& status) {
    DWORD attributes = 0;
    if (S_ISDIR(status.st_mode))
        attributes |= FILE_ATTRIBUTE_DIRECTORY;
    if (!(status.st_mode & S_IWUSR))
        attributes |= FILE_ATTRIBUTE_READONLY;
    if (name.size() > 1 && name[0] == '.' && name != "..")
        attributes |= FILE_ATTRIBUTE_HIDDEN;
    return attributes ? attributes : FILE_ATTRIBUTE_NORMAL;
}

BOOL SetFileAttributesW(const WCHAR* name, DWORD attributes) {
    const std::filesystem::path path = ToHostPath(name ? name : u"");
    struct stat status;
    if (!Succeeded(stat(path.c_str(), &status)))
        return FALSE;
    // Read-only takes the write bit from everybody, but removing it gives it back to the owner
    // alone: 0664 becomes 0444 and then 0644.
    const mode_t mode =
        attributes & FILE_ATTRIBUTE_READONLY ? status.st_mode & ~mode_t{0222} : status.st_mode | S_IWUSR;
    // No chmod when nothing changes, so this also succeeds on disks that refuse one. The mask
    // drops the file type, which st_mode holds as well.
    return mode == status.st_mode || Succeeded(chmod(path.c_str(), mode & 07777));
}
