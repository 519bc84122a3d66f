// Turns picture files themselves.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

// Whether a file can be made in it.
bool IsFolderWritable(std::u16string_view folder);

enum class RotateFault { None, FolderNotWritable, Missing, ReadOnly, Unsupported, Unreadable, NotSaved };

// Anticlockwise by 90, 180 or 270 degrees from how the picture is seen. After a fault the file is untouched.
// Any thread may call.
RotateFault RotatePictureFile(std::u16string_view path, int32_t angle);

struct RotateRefusal {
    std::u16string path;
    RotateFault fault;
};

// Tells the user why files were not rotated: once for all that have the same fault.
void ShowRotateErrors(std::vector<RotateRefusal> refusals);
