// Private to raw/. The library's own baseline JPEG codec: it reads the previews inside RAW files and saves
// developed pictures. It keeps no state and throws nothing; any number of threads may call it.
//
// Pictures here have three bytes a pixel (blue, green, red) and their bottom row first.
#pragma once

#include "raw/core/context/buffer.h"

#include <cstddef>
#include <cstdint>

namespace raw {

enum JpegStatus : int32_t {
    kJpegOk = 0,
    kJpegBadArgument = 1,
    kJpegNoMemory = 2, // to decode
    kJpegCannotOpen = 3,
    kJpegFailed = 8, // damaged or unsupported data, a failed write, a refused EXIF value
};

// What a saved file says of its shot. Dates read "YYYY:MM:DD HH:MM:SS".
struct JpegExifInfo {
    int32_t width, height; // 1 to 65,535
    char make[64];
    int32_t makeLength; // with the NUL
    char model[72];
    int32_t modelLength; // with the NUL
    double exposureTime; // seconds
    double fNumber;
    int32_t exposureProgram, isoSpeed;
    char captureDate[20], digitizingDate[20], fileDate[20];
    double shutterSpeedValue, apertureValue, exposureBias, maxApertureValue; // APEX
    int32_t meteringMode, flash;
    double focalLength;       // millimetres
    const uint8_t* thumbnail; // or null
    int32_t thumbnailWidth, thumbnailHeight, thumbnailStride;
};

// The bytes in a row of a decoded picture: padded with zeros to a multiple of 4.
constexpr size_t JpegRowStride(int32_t width) {
    return (static_cast<size_t>(width) * 3 + 3) / 4 * 4;
}

// Decodes a YCbCr stream of one scan. When `width` and `height` both come in other than 0 they are the least
// size wanted, and the picture is shrunk by 2, 4 or 8 as far as its whole MCUs still cover that. They go out
// as the picture's size. What a cut stream lacks is mid-grey. A failure changes none of the three results.
// `wasCut`, if given, tells of a cut stream. Pictures that are developed further want to be decoded exactly:
// the quick way is half a level too dark.
JpegStatus DecodeJpegToBgr(const uint8_t* data, size_t size, Buffer<uint8_t>* pixels, int32_t* width,
                           int32_t* height, bool* wasCut = nullptr, bool exactly = false);

// Creates or truncates the file and saves the picture at quality 100 with full chroma and an EXIF block.
// A failure leaves the file as far as it was written.
JpegStatus WriteJpegFromTemplate(const uint8_t* pixels, int32_t width, int32_t height, int32_t stride,
                                 const JpegExifInfo* exifInfo, const char* path);

} // namespace raw
