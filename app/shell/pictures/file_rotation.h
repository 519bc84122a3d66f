// Turns picture files themselves.
#pragma once

#include "platform/errand.h"

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

// Whether a file can be made in it; nothing when its disk doesn't answer.
std::optional<bool> IsFolderWritable(std::u16string_view folder, const Patience& patience = {});

enum class RotateFault {
    None,
    FolderNotWritable,
    Missing,
    ReadOnly,
    Unsupported,
    Unreadable,
    NotSaved,
    DiskIsSilent
};

// Anticlockwise by 90, 180 or 270 degrees from how the picture is seen. After a fault the file is untouched.
// For errands.
RotateFault RotatePictureFile(const std::u16string& path, int32_t angle);

struct RotateRefusal {
    std::u16string path;
    RotateFault fault;
};

// Tells the user why files were not rotated: once for all that have the same fault.
void ShowRotateErrors(std::vector<RotateRefusal> refusals);
