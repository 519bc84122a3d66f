// Private: what stands behind the handle of a file, and the attributes of what the disk
// holds.
#pragma once

#include "platform/kernel/kernel_objects.h"

#include <filesystem>
#include <string>
#include <string_view>
#include <sys/stat.h>
#include <unistd.h>

struct FileObject : KernelObject {
    explicit FileObject(int opened) : descriptor(opened) {}
    ~FileObject() override {
        if (descriptor >= 0) // else errno still tells why
            close(descriptor);
    }
    const int descriptor;
};

// False when not all of it could be written; errno tells why.
bool WriteAll(int file, std::string_view bytes);
// Moves the next bytes, as many as the piece holds, and answers how many these were: 0 at the end, -1 on an
// error. The system's own ways to copy don't work on every disk.
ssize_t CopyPiece(int from, int to, std::string& piece);

// Opens a file that was just closed. Some disks send it only then, and can't open it meanwhile; whoever asks
// about it waits.
int OpenAgain(const std::filesystem::path& path);

// Whether errno says only that the disk has no such thing: cards and shares may know no permissions, flushing
// or flags. Files are good without them.
bool IsUnknownToDisk();
// Like fsync, but 0 on a disk that doesn't know it.
int FlushToDisk(int file);

DWORD AttributesOf(std::string_view name, const struct stat& status);
