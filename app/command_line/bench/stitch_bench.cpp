// Whole stitches of the sample pictures, measured against libjpeg: the counter "decodes" tells how many times
// as long as decoding the same files in the same run the stitch took. What the host spends on loading doesn't
// count, but in the large row. When $PICTURES is set, photographs of every layout are looked for there
// instead.
#include "app/command_line/picture_files.h"
#include "platform/kernel/test_folder.h"
#include "platform/system/memory.h"
#include "stitch/stitch.h"

#include <benchmark/benchmark.h>

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <memory>
#include <string>
#include <vector>

#include <jpeglib.h>

namespace {

using Clock = std::chrono::steady_clock;

double SecondsSince(Clock::time_point start) {
    return std::chrono::duration<double>(Clock::now() - start).count();
}

// One set of pictures and the layout to stitch it in. The grid counts columns first: 3, 2 is three
// columns in two rows, and the files then start with the three pictures of the lower row.
struct Album {
    const char* name;
    int layout, columns, rows;
    std::vector<const char*> files; // the bottom row first
};

const std::vector<Album> kSample = {
    {"row", kLayoutRow, 5, 1, {"lake-1", "lake-2", "lake-3", "lake-4", "lake-5"}},
};
const std::vector<Album> kPhotographs = {
    {"row", kLayoutRow, 5, 1, {"row-1", "row-2", "row-3", "row-4", "row-5"}},
    {"tile", kLayoutTiles, 3, 2, {"tile-4", "tile-5", "tile-6", "tile-1", "tile-2", "tile-3"}},
    {"ring",
     kLayoutRing,
     12,
     1,
     {"ring-01", "ring-02", "ring-03", "ring-04", "ring-05", "ring-06", "ring-07", "ring-08", "ring-09",
      "ring-10", "ring-11", "ring-12"}},
    {"column", kLayoutColumn, 1, 4, {"column-4", "column-3", "column-2", "column-1"}},
};

const char* const photographs = std::getenv("PICTURES");
// The list follows from photographs, and registered reads the list, so these three must stay in
// this order: within one file, such variables are initialised from top to bottom.
const std::vector<Album>& albums = photographs ? kPhotographs : kSample;

std::string PathOf(const char* file) {
    return std::string(photographs ? photographs : SAMPLE) + "/" + file + ".jpg";
}

double loading; // seconds that the host spent since the last reset

StitchCallbacks Callbacks() {
    StitchCallbacks callbacks{};
    callbacks.progress = [](int32_t, int32_t*, void*) {};
    // A lambda without captures is what a plain function pointer takes, so the time goes to the
    // global loading. The path is narrowed unit by unit, the reverse of how StitchAlbum widened
    // it.
    callbacks.loadImage = [](const char16_t* path, void** picture, void*) -> int32_t {
        const Clock::time_point start = Clock::now();
        *picture = LoadPicture(std::string(path, path + std::char_traits<char16_t>::length(path)));
        loading += SecondsSince(start);
        return *picture ? 0 : kStitchFailed;
    };
    callbacks.releaseImage = [](void** picture, void*) {
        GlobalFree(*picture);
        *picture = nullptr;
    };
    return callbacks;
}

// Into one row: fresh pages for a whole picture can cost more than decoding it, and would flatter the stitch.
void Decode(const std::string& path) {
    const std::unique_ptr<FILE, int (*)(FILE*)> file(std::fopen(path.c_str(), "rb"), std::fclose);
    jpeg_decompress_struct jpeg{};
    jpeg_error_mgr errors;
    jpeg.err = jpeg_std_error(&errors);
    jpeg_create_decompress(&jpeg);
    jpeg_stdio_src(&jpeg, file.get());
    jpeg_read_header(&jpeg, TRUE);
    jpeg.out_color_space = JCS_EXT_BGR;
    jpeg_start_decompress(&jpeg);
    // Three bytes a pixel, as the BGR order above gives: a row 4000 pixels wide takes 12000 bytes.
    // Each call below overwrites it and moves output_scanline on, which ends the loop.
    std::vector<uint8_t> pixels(size_t{jpeg.output_width} * 3);
    for (uint8_t* row = pixels.data(); jpeg.output_scanline < jpeg.output_height;)
        jpeg_read_scanlines(&jpeg, &row, 1);
    jpeg_destroy_decompress(&jpeg);
}

// The fastest of five rounds counts, since whatever else the machine does can only lengthen a
// round. The stitches are judged by their best run too.
double DecodingTime(const std::vector<std::string>& paths) {
    double best = 1e9;
    for (int i = 0; i < 5; ++i) {
        const Clock::time_point start = Clock::now();
        for (const std::string& path : paths)
            Decode(path);
        best = std::min(best, SecondsSince(start));
    }
    return best;
}

void StitchAlbum(benchmark::State& state, const Album& album) {
    // Each path has a slot of 260 units in one array: the second starts at unit 260. The array
    // begins as zeros, so a path of at most 259 leaves its own end mark, and a longer one is
    // refused below.
    constexpr size_t kPathUnits = 260;
    std::vector<char16_t> paths(album.files.size() * kPathUnits);
    std::vector<ImageSize> sizes;
    std::vector<std::string> files;
    for (size_t i = 0; i < album.files.size(); ++i) {
        const std::string path = PathOf(album.files[i]);
        const auto size = ReadPictureSize(path);
        if (!size || path.size() >= kPathUnits)
            return state.SkipWithError(("no photograph at " + path).c_str());
        files.push_back(path);
        sizes.push_back({size->cx, size->cy});
        std::copy(path.begin(), path.end(), &paths[i * kPathUnits]);
    }
    const double decoding = DecodingTime(files);
    double best = 1e9;
    for (auto _ : state) {
        // Reset in every round, as the callback only adds to it. If 3 s pass and loading took 0.5
        // of them, 2.5 s count.
        loading = 0;
        const Clock::time_point start = Clock::now();
        const StitchCallbacks callbacks = Callbacks();
        StitchSession* stitch = MosCreateStitch(album.layout, 0, kModelOptionRotation, &callbacks);
        int32_t error = MosLoadImages(stitch, int(sizes.size()), paths.data(), sizes.data());
        int32_t columns = album.columns, rows = album.rows;
        void* result = nullptr;
        if (error == 0)
            error = MosAutoStitch(stitch, 0xFFFFFF, &columns, &rows, nullptr, &result, nullptr, nullptr,
                                  nullptr, nullptr, nullptr);
        const double seconds = SecondsSince(start) - loading;
        // Released after the clock was read, so clearing up isn't counted, and before the error is
        // looked at, so a failed round releases its session too.
        MosReleaseStitch(stitch);
        if (error != 0)
            return state.SkipWithError("the stitch failed");
        state.SetIterationTime(seconds);
        best = std::min(best, seconds);
    }
    state.counters["decodes"] = best / decoding;
}

// The row at 24 megapixels a picture, from files to the saved JPEG, by the program itself.
void StitchLargeRow(benchmark::State& state) {
    const TestFolder folder;
    std::string files;
    std::vector<std::string> paths;
    // Both lists begin with a row, which the --row below counts on.
    for (const char* file : albums[0].files) {
        paths.push_back(folder.File(std::string(file) + ".jpg"));
        files += " " + paths.back();
        // -resize keeps the proportions, so the size is a frame to fit into: a 4:3 picture comes
        // to about 5657 x 4243, or 24 million pixels.
        if (!RunCommand("convert '" + PathOf(file) + "' -resize 5657x4243 -quality 92 " + paths.back()))
            return state.SkipWithError("no photographs, or no ImageMagick to enlarge them");
    }
    const double decoding = DecodingTime(paths);
    double best = 1e9;
    for (auto _ : state) {
        const Clock::time_point start = Clock::now();
        // The clock covers the whole process, its start, loading and saving included. Each round
        // writes to the same panorama.
        if (!RunCommand("'" STITCH_HOST "' --row --output " + folder.File("panorama.jpg") + files +
                        " >/dev/null"))
            return state.SkipWithError("the stitch failed");
        best = std::min(best, SecondsSince(start));
    }
    state.counters["decodes"] = best / decoding;
}

// Runs before main, so the benchmarks are known by then. StitchAlbum reports its own seconds,
// hence the manual time.
const bool registered = [] {
    benchmark::RegisterBenchmark("large row", StitchLargeRow)
        ->UseRealTime()
        ->Unit(benchmark::kMillisecond)
        ->Iterations(3);
    for (const Album& album : albums)
        benchmark::RegisterBenchmark(album.name, StitchAlbum, album)
            ->UseManualTime()
            ->Unit(benchmark::kMillisecond)
            ->MinTime(2);
    return true;
}();

} // namespace
