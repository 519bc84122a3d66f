// Files and folders by their references.
#include "port/file_references.h"

#include "platform/errors.h"
#include "platform/kernel/files.h"

namespace {

// The path for a call of the platform; null when there is none or it is too long.
const char16_t* PathOf(const ZelFSRef* reference) {
    // The pointer belongs to the reference and is good only while that is held.
    return reference && FitsPathBuffer(reference->path) ? reference->path.c_str() : nullptr;
}

// Shared by opening and creating, which differ only in the disposition. Failure is
// INVALID_HANDLE_VALUE, not null.
HANDLE Open(const ZelFSRef* file, int32_t flags, DWORD disposition) {
    const char16_t* path = PathOf(file);
    if (!path)
        return INVALID_HANDLE_VALUE;
    const DWORD access =
        (flags & kZelFileRead ? GENERIC_READ : 0) | (flags & kZelFileWrite ? GENERIC_WRITE : 0);
    return CreateFileW(path, access, FILE_SHARE_READ, nullptr, disposition, FILE_ATTRIBUTE_NORMAL, nullptr);
}

int32_t Moved(BOOL succeeded, DWORD bytes, int32_t* done) {
    if (done)
        *done = int32_t(bytes);
    // Moving no bytes counts as failure, so a read at the end of the file answers 0 although the
    // platform call succeeded.
    return succeeded && bytes > 0;
}

bool MovePointer(HANDLE file, int64_t distance, DWORD origin, int64_t& position) {
    // The low half of a valid position may equal the platform's error value, so only the last
    // error tells them apart. It is cleared first, or an older error would be taken for one of
    // this call.
    SetLastError(ERROR_SUCCESS);
    // The distance travels as two halves: -4 becomes high -1 and low 0xFFFFFFFC.
    LONG high = LONG(distance >> 32);
    const DWORD low = SetFilePointer(file, LONG(uint32_t(distance)), &high, origin);
    position = int64_t(high) << 32 | low;
    return GetLastError() == ERROR_SUCCESS;
}

void StoreWords(int64_t value, int32_t* words) {
    if (!words)
        return;
    // Low word first: a value of 3 * 2^32 is stored as 0 and 3.
    words[0] = int32_t(uint32_t(value));
    words[1] = int32_t(value >> 32);
}

// Moves the file to a name in the folder, which may be any name that the disk takes.
int32_t MoveInto(const ZelFSRef* file, const ZelFSRef* folder, const char16_t* name) {
    ZelFSRef* target = ReferenceBelow(folder, name);
    const char16_t *from = PathOf(file), *to = PathOf(target);
    // The target is null when its path cannot be folded and PathOf refuses one that is too long;
    // both end here as 0. MoveFileW fails when the target exists.
    const int32_t result = from && to && MoveFileW(from, to);
    Zel0FSRRelease(target);
    return result;
}

} // namespace

int32_t Zel0FSRIsExist(const ZelFSRef* reference) {
    const char16_t* path = PathOf(reference);
    return path && GetFileAttributesW(path) != INVALID_FILE_ATTRIBUTES;
}

HANDLE ZelFileOpenExt(const ZelFSRef* file, int32_t flags) {
    return Open(file, flags, OPEN_EXISTING);
}

HANDLE ZelFileCreateExt(const ZelFSRef* file, int32_t flags) {
    // The first flag that matches wins, so create-new beats create-always. Without any of the
    // three an existing file makes the call fail; kZelFileEmpty in turn needs a file that exists.
    const DWORD disposition = flags & kZelFileCreateNew      ? CREATE_NEW
                              : flags & kZelFileCreateAlways ? CREATE_ALWAYS
                              : flags & kZelFileEmpty        ? TRUNCATE_EXISTING
                                                             : CREATE_NEW;
    return Open(file, flags, disposition);
}

int32_t ZelFileReadExt(HANDLE file, void* buffer, int32_t bytes, int32_t* done) {
    DWORD moved = 0;
    const BOOL succeeded = ReadFile(file, buffer, DWORD(bytes), &moved, nullptr);
    return Moved(succeeded, moved, done);
}

int32_t ZelFileWriteExt(HANDLE file, const void* buffer, int32_t bytes, int32_t* done) {
    DWORD moved = 0;
    const BOOL succeeded = WriteFile(file, buffer, DWORD(bytes), &moved, nullptr);
    return Moved(succeeded, moved, done);
}

int32_t ZelFileSetPointerExt(HANDLE file, uint32_t low, int32_t high, int32_t* position, int32_t origin) {
    int64_t reached;
    const bool moved = MovePointer(file, int64_t(high) << 32 | low, DWORD(origin), reached);
    StoreWords(reached, position);
    return moved;
}

int32_t ZelFileGetPointerExt(HANDLE file, int32_t* position) {
    // Moving by nothing from the current place reports the position without changing it.
    return ZelFileSetPointerExt(file, 0, 0, position, FILE_CURRENT);
}

int32_t ZelFileGetFileSizeExt(HANDLE file, int32_t* size) {
    // As in MovePointer, the low half alone cannot tell an error from a size.
    SetLastError(ERROR_SUCCESS);
    DWORD high = 0;
    const DWORD low = GetFileSize(file, &high);
    StoreWords(int64_t(high) << 32 | low, size);
    return GetLastError() == ERROR_SUCCESS;
}

// The platform cuts or extends a file at its pointer, so the pointer is moved to the new size, the
// end is set there, and the pointer is put back.
int32_t ZelFileSetFileSizeExt(HANDLE file, uint32_t low, int32_t high) {
    int64_t before, end, after;
    if (!MovePointer(file, 0, FILE_CURRENT, before) ||
        !MovePointer(file, int64_t(high) << 32 | low, FILE_BEGIN, end))
        return 0;
    const bool resized = SetEndOfFile(file);
    // With the position at 10, a new size of 30 returns to 10 and a size of 5 goes to 5. The move
    // comes first in the condition, so that the position is restored even when resizing failed.
    return MovePointer(file, resized && before > end ? end : before, FILE_BEGIN, after) && resized;
}

int32_t ZelFileCloseExt(HANDLE file) {
    return CloseHandle(file);
}

int32_t ZelFileDeleteExt(const ZelFSRef* file) {
    const char16_t* path = PathOf(file);
    return path && DeleteFileW(path);
}

int32_t ZelFolderCreateExt(const ZelFSRef* folder) {
    if (!PathOf(folder))
        return 0;
    return AnswerOr(0, [&] {
        std::u16string path = folder->path;
        // One trailing separator is dropped, so "new/" creates "new". The root and a path ending
        // in two separators stay as they are.
        if (path.size() > 1 && path.ends_with(u'/') && !path.ends_with(u"//"))
            path.pop_back();
        return CreateDirectoryW(path.c_str(), nullptr);
    });
}

int32_t ZelFolderDeleteExt(const ZelFSRef* folder) {
    const char16_t* path = PathOf(folder);
    return path && RemoveDirectoryW(path);
}

int32_t ZelFileMoveFileExt(const ZelFSRef* file, const ZelFSRef* folder) {
    char16_t name[MAX_PATH];
    // The name cannot be cut here, since a path that is accepted is itself shorter than MAX_PATH.
    // A null file is refused by this call too.
    if (!folder || !Zel0FSRGetLastPathComponent(file, name, MAX_PATH))
        return 0;
    return AnswerOr(0, [&] { return MoveInto(file, folder, name); });
}

int32_t ZelFileRenameExt(const ZelFSRef* file, const char16_t* name) {
    // The file stays in its folder, so a path without one, such as "a", cannot be renamed.
    ZelFSRef* folder = name ? Zel0FSRRemoveLastPathComponent(file, nullptr, 0) : nullptr;
    if (!folder)
        return 0;
    const int32_t result = AnswerOr(0, [&] { return MoveInto(file, folder, name); });
    // The parent reference was made for this call and is given back whether or not the move
    // worked.
    Zel0FSRRelease(folder);
    return result;
}

int32_t ZelCopyFile(const char16_t* from, const char16_t* to, int32_t failIfExists) {
    return CopyFileW(from, to, failIfExists);
}
