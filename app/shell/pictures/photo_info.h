// What a picture file says about its camera and its shot.
#pragma once

#include "outside/zelbase/zelbase.h"

#include <string>
#include <string_view>

enum class WhiteBalance { Unknown, Automatic, Manual };

// Texts are empty where the file says nothing.
struct PhotoInfo {
    std::u16string make, model;
    std::u16string iso;
    WhiteBalance whiteBalance = WhiteBalance::Unknown;
    std::u16string exposure; // in seconds: "1/250"
    std::u16string aperture; // "F/2.8"
    std::u16string captureDate;
    int64_t captureTime = 0;       // seconds since 1970; the file's own time when it has no capture date
    int32_t width = 0, height = 0; // of the upright picture
    double focalLength = -1;       // millimetres
    uint32_t orientation = 0;      // 1 to 8, as EXIF counts them
};

// Any thread may call. Without a path the capture time may stay 0.
PhotoInfo ReadPhotoInfo(ZelObject picture, std::u16string_view path = {});
bool ReadPhotoInfoFromFile(std::u16string_view path, PhotoInfo& info);

// Seconds since 1970; 0 when there is no such file.
int64_t FileModificationTime(std::u16string_view path);

// "2026-12-26 09:41:00", in local time.
std::u16string DateText(int64_t time);
