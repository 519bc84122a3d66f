// Files, folders and file references. Transfers are done at once; waiting for one only tells what it moved.
#include "outside/zelsys/file_descriptor.h"
#include "outside/zelsys/zelsys.h"

#include "platform/errors.h"
#include "platform/kernel/files.h"
#include "platform/kernel/folders.h"
#include "platform/system/text.h"
#include "port/port.h"

#include <cerrno>
#include <fcntl.h>
#include <memory>
#include <sys/stat.h>
#include <unistd.h>

struct ZelOpenFile {
    int file;
    // Bytes moved by the latest read or write, not the position in the file. zelFileWait hands it
    // out.
    size_t moved = 0;
};

namespace {

constexpr int kCreateBits = kFileCreate | 16;

int OpenFlags(int mode) {
    // Writers of pictures read back what they wrote.
    int flags = mode & kFileWrite ? O_RDWR : O_RDONLY;
    // kFileMustExist wins over the create bits: the file is then opened with its content kept.
    // Without it, either create bit makes a missing file and empties an old one.
    if ((mode & kCreateBits) && !(mode & kFileMustExist))
        flags |= O_CREAT | O_TRUNC;
    // Not blocking, or a pipe among the pictures would stop the program. It means nothing to a file.
    return flags | O_CLOEXEC | O_NOCTTY | O_NONBLOCK;
}

// Folders open too, and pipes, but neither holds a picture.
bool HoldsBytes(int file) {
    struct stat status;
    return fstat(file, &status) == 0 && !S_ISDIR(status.st_mode) && !S_ISFIFO(status.st_mode);
}

// Repeats the transfer until count bytes have moved, since read and write may do less than asked.
// The end of the file counts as success: asking for 20 bytes of a file of 8 returns 1 with moved
// at 8, so a caller that needs them all must compare zelFileWait. An error returns 0, and moved
// keeps what came before it.
template <class Transfer>
int MoveAll(ZelFile file, size_t count, Transfer transfer) {
    if (!file)
        return 0;
    file->moved = 0;
    while (file->moved < count) {
        ssize_t moved = transfer(file->moved, count - file->moved);
        if (moved < 0 && errno == EINTR)
            continue;
        if (moved <= 0)
            return moved == 0;
        file->moved += static_cast<size_t>(moved);
    }
    return 1;
}

} // namespace

ZelFile zelFileOpen(const char16_t* path, int mode) {
    if (!path)
        return nullptr;
    return AnswerOr<ZelFile>(nullptr, [&]() -> ZelFile {
        auto opened = std::make_unique<ZelOpenFile>(); // first: a file without it would stay open
        opened->file = open(ToHostPath(path).c_str(), OpenFlags(mode), 0666);
        // Asked of the open descriptor, not of the path, so the answer is about the very thing
        // that was opened.
        if (opened->file >= 0 && HoldsBytes(opened->file))
            return opened.release();
        if (opened->file >= 0)
            close(opened->file);
        return nullptr;
    });
}

ZelFile zelFileOpenRef(ZelFSRef* file, int mode) {
    ZelFileSpec path[MAX_PATH];
    return ZelFSRef2ZelFileSpec(file, path) ? zelFileOpen(path, mode) : nullptr;
}

// Ends the caller's ownership of what zelFileOpen released; the handle must not be used
// afterwards.
void zelFileClose(ZelFile file) {
    if (!file)
        return;
    close(file->file);
    delete file;
}

int zelFileRead(ZelFile file, void* buffer, size_t count) {
    return MoveAll(file, count, [&](size_t done, size_t left) {
        return read(file->file, static_cast<char*>(buffer) + done, left);
    });
}

int zelFileWrite(ZelFile file, const void* buffer, size_t count) {
    return MoveAll(file, count, [&](size_t done, size_t left) {
        return write(file->file, static_cast<const char*>(buffer) + done, left);
    });
}

int zelFileDescriptor(ZelFile file) {
    return file ? file->file : -1;
}

size_t zelFileWait(ZelFile file) {
    return file ? file->moved : 0;
}

// Origins 0, 1 and 2 are the start, the current position and the end. Others, a null file and a
// failed seek give -1; otherwise the result is the new position from the start.
int64_t zelFileSeek(ZelFile file, int64_t offset, int origin) {
    constexpr int kOrigins[] = {SEEK_SET, SEEK_CUR, SEEK_END};
    return file && origin >= 0 && origin <= 2 ? lseek(file->file, offset, kOrigins[origin]) : -1;
}

int64_t zelFileSeekEx(ZelFile file, uint32_t low, int32_t high, int origin) {
    // The low half must be widened without its sign: high 1 and low 0xFFFFFFF0 make 0x1FFFFFFF0. A
    // high of -1 with low 0xFFFFFFFC makes -4.
    return zelFileSeek(file, static_cast<int64_t>(static_cast<uint64_t>(high) << 32 | low), origin);
}

int zelFileDelete(const char16_t* path) {
    return path && DeleteFileW(path);
}

int zelFileDeleteRef(ZelFSRef* file) {
    ZelFileSpec path[MAX_PATH];
    return ZelFSRef2ZelFileSpec(file, path) && zelFileDelete(path);
}

int zelFileEnum(const char16_t* pattern, ZelFileEnumCallback callback, void* user) {
    WIN32_FIND_DATAW found;
    HANDLE search = pattern ? FindFirstFileW(pattern, &found) : INVALID_HANDLE_VALUE;
    if (search == INVALID_HANDLE_VALUE)
        return 0;
    // Only an answer of exactly 1 goes on to the next entry. Stopping early is still a success; 0
    // is returned just for a null pattern or a search that can't begin.
    while (callback(found.cFileName, found.dwFileAttributes, 0, user) == 1 && FindNextFileW(search, &found)) {
    }
    FindClose(search);
    return 1;
}

int ZelFileSpec2ZelFSRef(const ZelFileSpec* path, ZelFSRef** file) {
    *file = path ? Zel0FSRCreateAbs(path) : nullptr;
    return *file != nullptr;
}

int ZelFSRef2ZelFileSpec(ZelFSRef* file, ZelFileSpec* path) {
    // A length of 0 or less, or one above the buffer, is a failure, so path is to be used only
    // after a result of 1.
    int32_t needed = Zel0FSRToAbs(file, path, MAX_PATH);
    return needed > 0 && needed <= MAX_PATH;
}
