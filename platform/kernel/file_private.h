// Private: what stands behind the handle of a file, and the attributes of what the disk
// holds.
#pragma once

#include "platform/kernel/kernel_objects.h"

#include <string_view>
#include <sys/stat.h>
#include <unistd.h>

struct FileObject : KernelObject {
    explicit FileObject(int opened) : descriptor(opened) {}
    ~FileObject() override { close(descriptor); }
    const int descriptor;
};

// False when not all of it could be written; errno tells why.
bool WriteAll(int file, std::string_view bytes);

DWORD AttributesOf(std::string_view name, const struct stat& status);
