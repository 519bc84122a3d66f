// Pictures as the engine takes and gives them, from and to every kind of picture file that the system knows.
#pragma once

#include "imaging/imaging.h"

#include <functional>
#include <optional>
#include <string>

// Pictures are turned upright when their file says how the camera was held; so is their size.

// None when no picture can be read from the file.
std::optional<SIZE> ReadPictureSize(const std::string& path);

// Whether a JPEG file stops before its picture does, as after a copy that broke off.
bool IsCutOff(const std::string& path);

// A packed 24-bit bitmap in a block of the platform, the bottom row first; null when it can't be read. What
// is transparent becomes white.
HANDLE LoadPicture(const std::string& path);

// Whether its whole path has more units than the libraries take.
bool HasLongPath(const std::string& path);

// Why no panorama can be saved there, or null.
const char* WhyNotForSaving(const std::string& path);

// "panorama.jpg" in a folder, or what comes next where that is taken. An empty file keeps others from it.
std::string TakeFreeName(const std::string& folder);

// Whether the format that the file's ending names has no room for such a side.
bool IsTooLongFor(const std::string& path, int32_t side);

// Saves a part of such a bitmap, with rows counted from the bottom, in the format that the file's ending
// names. The file is complete or as it was before. 0, or an ImagingError.
// `whenCopied` is called as soon as the picture is no longer needed.
int32_t SavePicture(const std::string& path, HANDLE picture, const RECT& part, CancelFunction cancel,
                    const std::function<void()>& whenCopied = nullptr);
