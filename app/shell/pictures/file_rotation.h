// Turns picture files themselves.
#pragma once

#include <cstdint>
#include <string_view>

// Whether a file can be made in it.
bool IsFolderWritable(std::u16string_view folder);

enum class RotateFault { None, FolderNotWritable, Missing, ReadOnly, Unsupported, Unreadable, NotSaved };

// Anticlockwise by 90, 180 or 270 degrees from how the picture is seen. After a fault the file is untouched.
// Any thread may call.
RotateFault RotatePictureFile(std::u16string_view path, int32_t angle);

// Tells the user why a file was not rotated.
void ShowRotateError(std::u16string_view path, RotateFault fault);
