/*
 * Compresses a drawn picture with libjpeg and gives it an Exif block that is put together by hand.
 * The block goes between the start of the compression and the first row, where libjpeg wants its
 * markers.
 */
#include "app/sample/camera_file.h"

#include <cstdio>
#include <jpeglib.h>
#include <stdexcept>

namespace {

constexpr int kResolution = 250;
constexpr int kQuality = 92;

// The resolution, and a second directory with the time at which the picture was taken.
std::string Exif(int hour, int second) {
    enum : uint32_t { kText = 2, kShort = 3, kLong = 4, kFraction = 5 };
    // Offsets count from the "II", six bytes into the string. A directory takes 2 bytes, 12 for
    // each entry and 4 more: 8 + 2 + 4 * 12 + 4 = 62, and 62 + 2 + 12 + 4 = 80. The fraction there
    // takes 8 bytes, so the time starts at 88. Another entry moves all that follows it.
    constexpr uint32_t kFirstDirectory = 8, kSecondDirectory = 62, kResolutionAt = 80, kTimeAt = 88,
                       kInches = 2;
    // The length is given because the text has zeros inside.
    std::string bytes("Exif\0\0II*\0", 10);
    const auto put = [&](uint32_t value, int size) {
        // The low byte goes first, as "II" announces. A short in a four-byte value field thus lies
        // in its first two bytes, where it belongs.
        for (int i = 0; i < size; i++)
            bytes += static_cast<char>(value >> 8 * i);
    };
    struct Entry {
        uint32_t tag, type, count, value;
    };
    const auto putDirectory = [&](std::initializer_list<Entry> entries) {
        put(entries.size(), 2);
        for (const Entry& entry : entries) {
            put(entry.tag, 2);
            put(entry.type, 2);
            put(entry.count, 4);
            put(entry.value, 4);
        }
        put(0, 4);
    };
    char time[32];
    // 19 characters and the closing zero, which counts too: 20.
    const uint32_t timeSize = std::sprintf(time, "2024:05:17 %02d:00:%02d", hour % 24, second % 60) + 1;
    put(kFirstDirectory, 4);
    putDirectory({{0x011A, kFraction, 1, kResolutionAt},
                  {0x011B, kFraction, 1, kResolutionAt},
                  {0x0128, kShort, 1, kInches},
                  {0x8769, kLong, 1, kSecondDirectory}});
    putDirectory({{0x9003, kText, timeSize, kTimeAt}});
    put(kResolution, 4);
    put(1, 4);
    return bytes.append(time, timeSize);
}

} // namespace

void WriteCameraFile(const std::string& path, SIZE size, std::vector<uint8_t>& pixels, int hour, int second) {
    const std::string exif = Exif(hour, second);
    FILE* file = std::fopen(path.c_str(), "wb");
    if (!file)
        throw std::runtime_error(path + " can't be written");
    jpeg_compress_struct jpeg;
    jpeg_error_mgr errors;
    jpeg.err = jpeg_std_error(&errors);
    jpeg_create_compress(&jpeg);
    jpeg_stdio_dest(&jpeg, file);
    jpeg.image_width = size.cx;
    jpeg.image_height = size.cy;
    jpeg.input_components = 3;
    jpeg.in_color_space = JCS_EXT_BGR;
    // This needs the colour space to be set already, and it resets the density, which is therefore
    // set after it.
    jpeg_set_defaults(&jpeg);
    jpeg_set_quality(&jpeg, kQuality, true);
    jpeg.density_unit = 1;
    jpeg.X_density = jpeg.Y_density = kResolution;
    jpeg_start_compress(&jpeg, true);
    jpeg_write_marker(&jpeg, JPEG_APP0 + 1, reinterpret_cast<const JOCTET*>(exif.data()), exif.size());
    for (int y = size.cy; y-- > 0;) {
        JSAMPROW row = &pixels[size_t{3} * size.cx * y];
        jpeg_write_scanlines(&jpeg, &row, 1);
    }
    jpeg_finish_compress(&jpeg);
    jpeg_destroy_compress(&jpeg);
    std::fclose(file);
}
