/*
 * Keeps the objects behind handles in one table for the whole process and turns errno into last
 * errors. KeepObject puts an object in, FindObject shares it, and ForgetObject takes it out and
 * then tells it through Closed. The table's lock is shared for finding and exclusive for changes.
 */
#include "platform/kernel/kernel_objects.h"

#include "platform/kernel/files.h"
#include "platform/locks.h"

#include <cerrno>
#include <unordered_map>

namespace {

struct Table {
    SharedMutex lock;
    std::unordered_map<uintptr_t, std::shared_ptr<KernelObject>> objects GUARDED_BY(lock);
    uintptr_t last GUARDED_BY(lock) = 0;
};

// Never destroyed: threads may still run while the process ends.
Table& TheTable() {
    static Table& table = *new Table;
    return table;
}

} // namespace

HANDLE KeepObject(std::shared_ptr<KernelObject> object) {
    Table& table = TheTable();
    const Guard guard(table.lock);
    // The first handle is 4 and the next 8, so a null handle finds nothing.
    table.last += 4;
    table.objects.emplace(table.last, std::move(object));
    return reinterpret_cast<HANDLE>(table.last);
}

std::shared_ptr<KernelObject> FindObject(HANDLE handle) {
    Table& table = TheTable();
    const SharedGuard guard(table.lock);
    const auto found = table.objects.find(reinterpret_cast<uintptr_t>(handle));
    // The pointer is copied under the lock, so a close at the same moment can't destroy the object
    // first.
    return found == table.objects.end() ? nullptr : found->second;
}

bool ForgetObject(HANDLE handle) {
    std::shared_ptr<KernelObject> object; // its end may take time: not under the lock
    {
        Table& table = TheTable();
        const Guard guard(table.lock);
        const auto found = table.objects.find(reinterpret_cast<uintptr_t>(handle));
        if (found == table.objects.end())
            return false;
        object = std::move(found->second);
        table.objects.erase(found);
    }
    // Only the thread that took the object out of the table gets here; a second close of the same
    // handle has already failed above.
    object->Closed();
    return true;
}

BOOL CloseHandle(HANDLE handle) {
    if (ForgetObject(handle))
        return TRUE;
    SetLastError(ERROR_INVALID_HANDLE);
    return FALSE;
}

void SetLastErrorFromHost(int error) {
    switch (error) {
    case 0:
        return SetLastError(ERROR_SUCCESS);
    case ENOENT:
        return SetLastError(ERROR_FILE_NOT_FOUND);
    case ENOTDIR:
    case ELOOP:
    case ENAMETOOLONG:
        return SetLastError(ERROR_PATH_NOT_FOUND);
    case EBADF:
        return SetLastError(ERROR_INVALID_HANDLE);
    case ENOMEM:
        return SetLastError(ERROR_NOT_ENOUGH_MEMORY);
    case EINVAL:
        return SetLastError(ERROR_INVALID_PARAMETER);
    case ENOSPC:
    case EDQUOT:
    case EFBIG:
        return SetLastError(ERROR_DISK_FULL);
    case ENOTEMPTY:
        return SetLastError(ERROR_DIR_NOT_EMPTY);
    case EEXIST:
        return SetLastError(ERROR_ALREADY_EXISTS);
    case EIO:
        return SetLastError(ERROR_GEN_FAILURE);
    // EACCES and EPERM come here, as does whatever has no case of its own.
    default:
        return SetLastError(ERROR_ACCESS_DENIED);
    }
}

bool Succeeded(int result) {
    // errno must still be that of the host's call, so nothing may come between. Success leaves the
    // last error as it was.
    if (result < 0)
        SetLastErrorFromHost(errno);
    return result >= 0;
}
