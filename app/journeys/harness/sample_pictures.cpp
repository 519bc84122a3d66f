/*
 * Draws test photographs by looking into one shared painted world in given directions, and reads
 * JPEG files back as plain RGB. DrawSeries and DrawSphere fill a buffer of three bytes a pixel,
 * rows from the top, and hand it to WriteCameraFile. ReadJpeg uses libjpeg directly.
 */
#include "app/journeys/harness/sample_pictures.h"

#include "app/sample/camera_file.h"
#include "stitch/painted_world.h"

#include <cstdio>
#include <jpeglib.h>

namespace {

constexpr double kFocalLength = 500; // pixels
constexpr int kSecondsApart = 3;

const PaintedWorld& World() {
    static const PaintedWorld world;
    return world;
}

} // namespace

std::vector<std::string> DrawSeries(const Series& series, const std::string& folder, int enlargement) {
    const SIZE size = {series.size.cx * enlargement, series.size.cy * enlargement};
    const int count = series.columns * series.rows;
    std::vector<uint8_t> pixels(size_t{3} * size.cx * size.cy);
    std::vector<std::string> paths;
    for (int i = 0; i < count; i++) {
        // The directions lie evenly around 0: five columns 30 degrees apart give -60, -30, 0, 30
        // and 60.
        const double yaw = (i % series.columns - (series.columns - 1) / 2.0) * series.across;
        // i / series.columns drops the remainder and so gives the row: two rows 21 degrees apart
        // get 10.5 and -10.5.
        const double pitch = ((series.rows - 1) / 2.0 - i / series.columns) * series.down;
        World().Expose({"", yaw, pitch, size.cx, size.cy}, pixels.data(), 3 * size.cx,
                       kFocalLength * enlargement);
        // The zero keeps the names in order when sorted: of twelve, the first is 01 and the tenth
        // 10.
        const std::string number = (count >= 10 && i < 9 ? "0" : "") + std::to_string(i + 1);
        paths.push_back(folder + "/" + series.name + "-" + number + ".jpg");
        WriteCameraFile(paths.back(), size, pixels, series.hour, i * kSecondsApart);
    }
    return paths;
}

void DrawSphere(const std::string& path, SIZE size, int copies) {
    const size_t sphereRow = size_t{3} * size.cx;
    std::vector<uint8_t> pixels(sphereRow * copies * size.cy);
    for (int y = 0; y < size.cy; y++) {
        uint8_t* row = &pixels[sphereRow * copies * y];
        // Column 0 looks at -pi, the middle one at 0, and the last stops one step short of pi, so
        // a copy at its right goes on without a doubled column.
        for (int x = 0; x < size.cx; x++)
            World().Look((2.0 * x / size.cx - 1) * std::numbers::pi,
                         (1.0 * y / size.cy - 0.5) * std::numbers::pi, row + 3 * x);
        for (int copy = 1; copy < copies; copy++)
            std::copy_n(row, sphereRow, row + sphereRow * copy);
    }
    WriteCameraFile(path, {size.cx * copies, size.cy}, pixels, 0, 0);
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
    // Has to stand between the two calls: jpeg_read_header sets a default here, and
    // jpeg_start_decompress uses what it finds.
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
