#include "app/journeys/harness/sample_pictures.h"

#include "stitch/painted_world.h"

#include <cstdio>
#include <jpeglib.h>
#include <stdexcept>

namespace {

constexpr double kFocalLength = 500; // pixels
constexpr int kResolution = 250;
constexpr int kQuality = 92;
constexpr int kSecondsApart = 3;

const PaintedWorld& World() {
    static const PaintedWorld world;
    return world;
}

// The resolution, and a second directory with the time at which the picture was taken.
std::string Exif(int hour, int second) {
    enum : uint32_t { kText = 2, kShort = 3, kLong = 4, kFraction = 5 };
    constexpr uint32_t kFirstDirectory = 8, kSecondDirectory = 62, kResolutionAt = 80, kTimeAt = 88,
                       kInches = 2;
    std::string bytes("Exif\0\0II*\0", 10);
    const auto put = [&](uint32_t value, int size) {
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

// The rows run upwards, blue first.
void WriteJpeg(const std::string& path, SIZE size, std::vector<uint8_t>& pixels, const std::string& exif) {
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

} // namespace

std::vector<std::string> DrawSeries(const Series& series, const std::string& folder, int enlargement) {
    const SIZE size = {series.size.cx * enlargement, series.size.cy * enlargement};
    const int count = series.columns * series.rows;
    std::vector<uint8_t> pixels(size_t{3} * size.cx * size.cy);
    std::vector<std::string> paths;
    for (int i = 0; i < count; i++) {
        const double yaw = (i % series.columns - (series.columns - 1) / 2.0) * series.across;
        const double pitch = ((series.rows - 1) / 2.0 - i / series.columns) * series.down;
        World().Expose({"", yaw, pitch, size.cx, size.cy}, pixels.data(), 3 * size.cx,
                       kFocalLength * enlargement);
        const std::string number = (count >= 10 && i < 9 ? "0" : "") + std::to_string(i + 1);
        paths.push_back(folder + "/" + series.name + "-" + number + ".jpg");
        WriteJpeg(paths.back(), size, pixels, Exif(series.hour, i * kSecondsApart));
    }
    return paths;
}

void DrawSphere(const std::string& path, SIZE size, int copies) {
    const size_t sphereRow = size_t{3} * size.cx;
    std::vector<uint8_t> pixels(sphereRow * copies * size.cy);
    for (int y = 0; y < size.cy; y++) {
        uint8_t* row = &pixels[sphereRow * copies * y];
        for (int x = 0; x < size.cx; x++)
            World().Look((2.0 * x / size.cx - 1) * std::numbers::pi,
                         (1.0 * y / size.cy - 0.5) * std::numbers::pi, row + 3 * x);
        for (int copy = 1; copy < copies; copy++)
            std::copy_n(row, sphereRow, row + sphereRow * copy);
    }
    WriteJpeg(path, {size.cx * copies, size.cy}, pixels, Exif(0, 0));
}

DecodedPicture ReadJpeg(const std::string& path) {
    DecodedPicture picture;
    FILE* file = std::fopen(path.c_str(), "rb");
    if (!file)
        return picture;
    jpeg_decompress_struct jpeg;
    jpeg_error_mgr errors;
    jpeg.err = jpeg_std_error(&errors);
    jpeg_create_decompress(&jpeg);
    jpeg_stdio_src(&jpeg, file);
    jpeg_read_header(&jpeg, true);
    jpeg.out_color_space = JCS_RGB;
    jpeg_start_decompress(&jpeg);
    picture.width = jpeg.output_width;
    picture.height = jpeg.output_height;
    picture.rgb.resize(size_t{3} * picture.width * picture.height);
    while (jpeg.output_scanline < jpeg.output_height) {
        JSAMPROW row = &picture.rgb[size_t{3} * picture.width * jpeg.output_scanline];
        jpeg_read_scanlines(&jpeg, &row, 1);
    }
    jpeg_destroy_decompress(&jpeg);
    std::fclose(file);
    return picture;
}
