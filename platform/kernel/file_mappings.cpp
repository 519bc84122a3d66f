// Files, and plain memory, mapped into the address space.
#include "platform/kernel/file_private.h"
#include "platform/kernel/files.h"

#include <algorithm>
#include <cerrno>
#include <fcntl.h>
#include <map>
#include <sys/mman.h>

namespace {

struct MappingObject : FileObject {
    MappingObject(int opened, uint64_t mapped, bool canWrite)
        : FileObject(opened), size(mapped), writable(canWrite) {}
    const uint64_t size;
    const bool writable;
};

// The lengths of the views, which their users don't tell when they end them.
struct Views {
    Mutex lock;
    std::map<const void*, size_t> lengths GUARDED_BY(lock);
};

Views& TheViews() {
    static Views& views = *new Views;
    return views;
}

// Takes over the descriptor: once the object holds it, each early return closes it too.
HANDLE KeepMapping(int descriptor, uint64_t size, bool writable) {
    if (!Succeeded(descriptor))
        return nullptr;
    auto mapping = std::make_shared<MappingObject>(descriptor, size, writable);
    struct stat status;
    if (!Succeeded(fstat(descriptor, &status)))
        return nullptr;
    const uint64_t there = static_cast<uint64_t>(status.st_size);
    // A writable file grows to the size asked for, as new memory does from 0 bytes; a read-only
    // one can't, so a larger size fails with EINVAL.
    if (size > there && !Succeeded(writable ? ftruncate(descriptor, off_t(size)) : (errno = EINVAL, -1)))
        return nullptr;
    SetLastError(ERROR_SUCCESS);
    return KeepObject(std::move(mapping));
}

} // namespace

HANDLE CreateFileMappingW(HANDLE handle, void*, DWORD protection, DWORD sizeHigh, DWORD sizeLow,
                          const WCHAR*) {
    uint64_t size = uint64_t{sizeHigh} << 32 | sizeLow;
    const bool writable = protection == PAGE_READWRITE;
    // Without a file the mapping is of plain memory, writable whatever the protection says. Size 0
    // doesn't get here, as there is no file to take a length from.
    if (handle == INVALID_HANDLE_VALUE && size > 0 && size <= INT64_MAX)
        return KeepMapping(memfd_create("memory", MFD_CLOEXEC), size, true);
    const auto file = FindObjectOf<FileObject>(handle);
    struct stat status;
    if (!file || !Succeeded(fstat(file->descriptor, &status)))
        return nullptr;
    // Zero asks for the whole file, so an empty file is refused below.
    if (size == 0)
        size = static_cast<uint64_t>(status.st_size);
    if (size == 0 || size > INT64_MAX) {
        SetLastError(ERROR_INVALID_PARAMETER);
        return nullptr;
    }
    // A descriptor of its own lets the mapping outlive the file's handle.
    return KeepMapping(fcntl(file->descriptor, F_DUPFD_CLOEXEC, 0), size, writable);
}

HANDLE CreateFileMappingA(HANDLE file, void* security, DWORD protection, DWORD sizeHigh, DWORD sizeLow,
                          const char*) {
    return CreateFileMappingW(file, security, protection, sizeHigh, sizeLow, nullptr);
}

void* MapViewOfFile(HANDLE handle, DWORD access, DWORD offsetHigh, DWORD offsetLow, size_t bytes) {
    const auto mapping = FindObjectOf<MappingObject>(handle);
    const uint64_t offset = uint64_t{offsetHigh} << 32 | offsetLow;
    if (!mapping)
        return nullptr;
    // Subtracting can't overflow as offset + bytes could. With size 100 and offset 90, 20 bytes
    // are refused because only 10 remain.
    if (offset >= mapping->size || bytes > mapping->size - offset) {
        SetLastError(ERROR_INVALID_PARAMETER);
        return nullptr;
    }
    const size_t length = bytes ? bytes : mapping->size - offset;
    // A copying view may be written even when the mapping is read-only: its changes stay in
    // private pages and never reach the file.
    const bool copies = access == FILE_MAP_COPY;
    const bool writes = access & FILE_MAP_WRITE;
    if (writes && !mapping->writable) {
        SetLastError(ERROR_ACCESS_DENIED);
        return nullptr;
    }
    // The offset must be a multiple of the page size, or mmap fails with EINVAL. The view stays
    // valid after the mapping's handle is closed.
    void* view = mmap(nullptr, length, copies || writes ? PROT_READ | PROT_WRITE : PROT_READ,
                      copies ? MAP_PRIVATE : MAP_SHARED, mapping->descriptor, off_t(offset));
    if (view == MAP_FAILED) {
        SetLastErrorFromHost(errno);
        return nullptr;
    }
    Views& views = TheViews();
    const Guard guard(views.lock);
    views.lengths[view] = length;
    return view;
}

BOOL UnmapViewOfFile(const void* address) {
    Views& views = TheViews();
    const Guard guard(views.lock);
    // Only the exact start of a view is found, not an address inside it.
    const auto view = views.lengths.find(address);
    if (view == views.lengths.end()) {
        SetLastError(ERROR_INVALID_PARAMETER);
        return FALSE;
    }
    // Both steps happen under the lock. Otherwise another thread could be given the same address
    // in between, and erasing would drop the length of its new view.
    munmap(const_cast<void*>(address), view->second);
    views.lengths.erase(view);
    return TRUE;
}
