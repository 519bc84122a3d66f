// PNG through the image interface against libpng called directly, for the same picture; and what it costs to
// ask a file for its size.
#include "codec/test_pictures.h"

#include <benchmark/benchmark.h>
#include <png.h>

namespace {

PlugTable* Plugs() {
    // Loaded once and kept to the end of the run, so loading plug files is not repeated for each
    // benchmark.
    static PlugTable* table = zelIOLoadPlugs();
    return table;
}

// 3 megapixels with the grain of a photograph.
const Picture& Scene() {
    static const Picture scene = [] {
        Picture picture;
        picture.width = 2000;
        // 1504 is 47 times 32 and 188 times 8, so both batch sizes used below divide the height
        // without a rest.
        picture.height = 1504;
        // A fixed start gives the same noise, and so the same picture, on each run.
        uint32_t state = 1;
        for (int y = 0; y < picture.height; y++) {
            for (int x = 0; x < picture.width * 3; x++) {
                state = state * 1664525 + 1013904223;
                // A slope with two random bits on top. x counts bytes, so the sum is at most 99 +
                // 75 + 3 = 177 and never wraps in a byte.
                picture.pixels.push_back(static_cast<uint8_t>(x / 60 + y / 20 + (state >> 30)));
            }
        }
        return picture;
    }();
    return scene;
}

// Encoded once, so that both readers decode the very same bytes.
const std::vector<uint8_t>& File() {
    static const std::vector<uint8_t> file = [] {
        BytesStream stream;
        WritePicture(Plugs(), stream, Scene(), kFormatPng);
        return stream.bytes;
    }();
    return file;
}

void ReadByLibpng(benchmark::State& state) {
    std::vector<uint8_t> pixels(Scene().pixels.size());
    for (auto _ : state) {
        BytesStream stream(File());
        // No error handlers are given and no jump target is set, so an error in libpng ends the
        // whole run.
        png_structp png = png_create_read_struct(PNG_LIBPNG_VER_STRING, nullptr, nullptr, nullptr);
        png_infop info = png_create_info_struct(png);
        // libpng asks for bytes through this callback; the stream comes back out of the pointer
        // that was handed over with it.
        png_set_read_fn(png, &stream, [](png_structp self, png_bytep to, size_t count) {
            auto* from = static_cast<ZelIOStream*>(png_get_io_ptr(self));
            from->read(from, to, static_cast<uint32_t>(count));
        });
        png_read_info(png, info);
        // Gives blue first, the order of the scene's pixels. It must stand before
        // png_read_update_info, which settles the layout of the rows.
        png_set_bgr(png);
        png_read_update_info(png, info);
        for (int y = 0; y < Scene().height; y++)
            png_read_row(png, &pixels[y * Scene().RowBytes()], nullptr);
        // Making and freeing the structures belongs to each turn, as opening and closing the image
        // does in ReadByZelIO.
        png_destroy_read_struct(&png, &info, nullptr);
    }
}

void ReadByZelIO(benchmark::State& state) {
    std::vector<uint8_t> pixels(Scene().pixels.size());
    for (auto _ : state) {
        BytesStream stream(File(), u"a.png");
        ImageInfo info{};
        info.size = sizeof info;
        RowFormat rows{};
        rows.size = sizeof rows;
        ZelIOImage* image = zelIOOpenImage(Plugs(), &stream, &info, kFormatAny, nullptr);
        zelIOStartReadImage(image, &rows);
        // Asks for 32 rows a call, while the libpng loop goes row by row. The minimum would cut a
        // last batch that is not full.
        for (int y = 0; y < info.height; y += 32) {
            uint8_t* plane = &pixels[y * Scene().RowBytes()];
            zelIOReadRows(image, std::min(32, info.height - y), &plane,
                          static_cast<int32_t>(Scene().RowBytes()));
        }
        zelIOCloseImage(image);
    }
}

void WriteByLibpng(benchmark::State& state) {
    for (auto _ : state) {
        BytesStream stream;
        png_structp png = png_create_write_struct(PNG_LIBPNG_VER_STRING, nullptr, nullptr, nullptr);
        png_infop info = png_create_info_struct(png);
        png_set_write_fn(
            png, &stream,
            [](png_structp self, png_bytep from, size_t count) {
                auto* to = static_cast<ZelIOStream*>(png_get_io_ptr(self));
                to->write(to, from, static_cast<uint32_t>(count));
            },
            nullptr);
        png_set_IHDR(png, info, Scene().width, Scene().height, 8, PNG_COLOR_TYPE_RGB, PNG_INTERLACE_NONE,
                     PNG_COMPRESSION_TYPE_DEFAULT, PNG_FILTER_TYPE_DEFAULT);
        png_write_info(png, info);
        // The header already says RGB; this just tells libpng that the rows handed to it have blue
        // first.
        png_set_bgr(png);
        for (int y = 0; y < Scene().height; y++)
            png_write_row(png, &Scene().pixels[y * Scene().RowBytes()]);
        png_write_end(png, info);
        png_destroy_write_struct(&png, &info);
    }
}

void WriteByZelIO(benchmark::State& state) {
    // The row pointers for zelIOWriteRows are not const and the shared scene is, so this works on
    // a copy, made outside the timed loop.
    std::vector<uint8_t> pixels = Scene().pixels;
    for (auto _ : state) {
        BytesStream stream;
        const ImageCreateInfo create = CreateInfoOf(Scene(), kFormatPng);
        ZelIOImage* image = zelIOCreateImage(Plugs(), &stream, &create, nullptr, nullptr);
        zelIOStartWriteImage(image);
        // Always hands over 8 rows, which is right only while the height is a multiple of 8.
        for (int y = 0; y < Scene().height; y += 8) {
            uint8_t* plane = &pixels[y * Scene().RowBytes()];
            zelIOWriteRows(image, 8, &plane, static_cast<int32_t>(Scene().RowBytes()));
        }
        zelIOCloseImage(image);
    }
}

void AskForTheSize(benchmark::State& state) {
    // One stream serves all turns, so the time is that of opening and closing alone.
    BytesStream stream(File(), u"a.png");
    for (auto _ : state) {
        ImageInfo info{};
        info.size = sizeof info;
        info.request = kRequestSizeOnly;
        zelIOCloseImage(zelIOOpenImage(Plugs(), &stream, &info, kFormatAny, nullptr));
    }
}

// Registered in pairs, so that the times of libpng and zelIO stand next to each other in the
// report.
BENCHMARK(ReadByLibpng)->Unit(benchmark::kMillisecond);
BENCHMARK(ReadByZelIO)->Unit(benchmark::kMillisecond);
BENCHMARK(WriteByLibpng)->Unit(benchmark::kMillisecond);
BENCHMARK(WriteByZelIO)->Unit(benchmark::kMillisecond);
BENCHMARK(AskForTheSize)->Unit(benchmark::kMicrosecond);

} // namespace
