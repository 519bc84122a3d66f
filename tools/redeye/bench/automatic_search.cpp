// The automatic search of 24 megapixels. The counter "decodes" tells how many times as long as libjpeg needs
// to decode the same picture it takes.
#include "tools/redeye/test_scenes.h"

#include <benchmark/benchmark.h>

#include <chrono>
#include <cstdio>

#include <jpeglib.h>

using namespace redeye;

namespace {

// The steady clock can't be set back, so a difference of two readings is never negative. The work
// runs once, and its result, if it has one, is dropped.
template <class Work>
double SecondsOf(Work work) {
    const auto start = std::chrono::steady_clock::now();
    work();
    return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
}

// Compresses the picture and times reading it back, into the same pixels.
double DecodingTime(const RgbPicture& picture) {
    // Serves both the compressor and the decompressor, so it has to outlive them. The standard
    // handler ends the program on a fatal error, which is why no call below is checked.
    jpeg_error_mgr errors;
    jpeg_compress_struct out{};
    out.err = jpeg_std_error(&errors);
    jpeg_create_compress(&out);
    // With a null pointer and size 0, libjpeg allocates the buffer with malloc and enlarges it as
    // needed. It belongs to the caller, hence the free at the end.
    unsigned char* file = nullptr;
    unsigned long size = 0;
    jpeg_mem_dest(&out, &file, &size);
    out.image_width = picture.width;
    out.image_height = picture.height;
    out.input_components = 3;
    // The same channel order as in memory, so rows go in and out without a copy.
    out.in_color_space = JCS_EXT_BGR;
    jpeg_set_defaults(&out);
    jpeg_set_quality(&out, 92, TRUE);
    jpeg_start_compress(&out, TRUE);
    for (int y = 0; y < picture.height; ++y) {
        JSAMPROW row = picture.Bytes(0, y);
        jpeg_write_scanlines(&out, &row, 1);
    }
    jpeg_finish_compress(&out);
    jpeg_destroy_compress(&out);

    const double seconds = SecondsOf([&] {
        jpeg_decompress_struct in{};
        in.err = &errors;
        jpeg_create_decompress(&in);
        jpeg_mem_src(&in, file, size);
        jpeg_read_header(&in, TRUE);
        in.out_color_space = JCS_EXT_BGR;
        jpeg_start_decompress(&in);
        for (int y = 0; y < picture.height; ++y) {
            JSAMPROW row = picture.Bytes(0, y);
            jpeg_read_scanlines(&in, &row, 1);
        }
        jpeg_destroy_decompress(&in);
    });
    std::free(file);
    return seconds;
}

void AutomaticSearch(benchmark::State& state) {
    Dice dice(1);
    Scene scene(6000, 4000, {120, 110, 100});
    const DrawnFace face(scene, dice, 0.7, 25);
    const RgbPicture picture = scene.Photograph(dice);
    // Decoding writes over the pixels, so the search below sees the picture after a lossy round
    // trip.
    const double decoding = DecodingTime(picture);
    RedEyeResult eyes[kMostEyes];
    // The shortest run counts, as the one least disturbed by other work.
    double best = 1e9;
    for (auto _ : state)
        best = std::min(best, SecondsOf([&] {
                            state.counters["eyes"] =
                                RedEyeDetectAll(picture.first, kBlueFirst, picture.width, picture.height,
                                                3 * picture.width, eyes, kMostEyes);
                        }));
    state.counters["decodes"] = best / decoding;
}
BENCHMARK(AutomaticSearch)->Unit(benchmark::kMillisecond)->UseRealTime()->Iterations(5);

} // namespace
