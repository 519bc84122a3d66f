// Pictures as the engine takes and gives them, from and to JPEG files.
#pragma once

#include "platform/types.h"

#include <optional>
#include <string>

constexpr int kLargestJpegSide = 65500;

struct PictureSize {
    int width, height;
};

// None when the file is no JPEG picture.
std::optional<PictureSize> ReadJpegSize(const std::string& path);

// A packed 24-bit bitmap in a block of the platform, the bottom row first; null when it can't be read.
HANDLE LoadJpeg(const std::string& path);

// Saves a part of such a bitmap, with rows counted from the bottom. The file is complete or not there at all.
bool SaveJpeg(const std::string& path, HANDLE picture, const RECT& part);
