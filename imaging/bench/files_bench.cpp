// Opening and saving a photograph of 100 megapixels, held against the plug's own time.
#include "imaging/imaging.h"

#include <benchmark/benchmark.h>

#include <cmath>
#include <memory>
#include <vector>

namespace {

constexpr int32_t kWidth = 12000, kHeight = 8400;
constexpr char16_t kFile[] = u"/tmp/imaging-bench.jpg";

// Soft shapes under fine grain, as cameras see them.
ZelPicture* Photograph() {
    ZelPicture* picture = zelCreatePicture(nullptr);
    ZelLayer* layer = zelCreateLayer(0, 0, kWidth, kHeight, nullptr);
    std::vector<uint8_t> row(size_t{kWidth} * 3);
    uint32_t grain = 1;
    for (int32_t y = 0; y < kHeight; ++y) {
        for (int32_t x = 0; x < kWidth; ++x)
            for (int32_t channel = 0; channel < 3; ++channel) {
                // Wraps modulo 2^32. Only the top four bits are used below, since the low bits of
                // such a generator repeat after a short time. They add 0 to 15 to a value between
                // 60 and 180, so the sum stays within a byte.
                grain = grain * 1664525 + 1013904223;
                row[3 * x + channel] = static_cast<uint8_t>(
                    120 + 60 * std::sin(x * 0.01f + channel) * std::cos(y * 0.013f) + (grain >> 28));
            }
        zelSetLayerBits(row.data(), layer, 0, y, kWidth, y + 1, kWidth * 3, 0);
    }
    zelSetPictureProperty(picture, kPictureWidth, &kWidth, 4, 0);
    zelSetPictureProperty(picture, kPictureHeight, &kHeight, 4, 0);
    zelInsertLayer(picture, layer, 1);
    return picture;
}

// The lambda runs once: it sets up the heap, ahead of the layer, and writes kFile. The benchmarks
// here share the picture, so none may destroy it.
ZelPicture* SavedPhotograph() {
    static ZelPicture* picture = [] {
        zelInitRunHeap(zelHeapCreate(uint64_t{3} << 30));
        ZelPicture* made = Photograph();
        ExportOptions options{};
        options.format = kFormatJpeg;
        zelExportImage(nullptr, kFile, made, &options);
        return made;
    }();
    return picture;
}

// Into memory for the whole picture, or always over the same few rows.
void OnlyDecode(benchmark::State& state) {
    // Called for its side effect, as the file has to exist before the loop opens it.
    SavedPhotograph();
    const bool isWhole = state.range(0) != 0;
    constexpr size_t kStep = size_t{kWidth} * 3;
    for (auto _ : state) {
        // new[] leaves the bytes unset, whereas a vector would clear up to 302,400,064 of them
        // within the measured time.
        const std::unique_ptr<uint8_t[]> rows(new uint8_t[kStep * (isWhole ? kHeight : 32) + 64]);
        ZelIOStream* stream = zelIOCreateStdStream(kFile, kStreamReadOnly);
        ImageInfo info{};
        info.size = sizeof(info);
        RowFormat format{};
        format.size = sizeof(format);
        int32_t error = 0;
        ZelIOImage* image = zelIOOpenImage(nullptr, stream, &info, kFormatJpeg, &error);
        zelIOStartReadImage(image, &format);
        // `read` starts at 1 only to enter the loop; an answer of 0 or less ends it. With 32 rows
        // a call, 262 calls yield 8384 rows and one more the last 16.
        for (int32_t done = 0, read = 1; done < kHeight && read > 0; done += read) {
            uint8_t* planes[8] = {rows.get() + (isWhole ? kStep * done : 0)};
            read = zelIOReadRows(image, 32, planes, kStep);
        }
        // The image goes first, as it was opened on the stream.
        zelIOCloseImage(image);
        zelIODestroyStdStream(stream);
    }
}
BENCHMARK(OnlyDecode)->ArgName("whole")->Arg(0)->Arg(1)->Unit(benchmark::kMillisecond);

void OpenPicture(benchmark::State& state) {
    SavedPhotograph();
    ImportOptions options{};
    options.size = sizeof(options);
    options.flags = kImport24;
    options.bitmap = static_cast<int32_t>(state.range(0));
    for (auto _ : state) {
        ZelPicture* picture = zelCreatePicture(nullptr);
        // Any answer but 0 marks the run as failed, so that the time of a failed import is not
        // reported as a result.
        if (zelImportToPicture(nullptr, picture, kFile, &options) != 0)
            state.SkipWithError("not opened");
        zelDestroyPicture(picture);
    }
}
BENCHMARK(OpenPicture)->ArgName("bitmap")->Arg(0)->Arg(1)->Unit(benchmark::kMillisecond);

void SavePicture(benchmark::State& state) {
    ZelPicture* picture = SavedPhotograph();
    ExportOptions options{};
    options.format = static_cast<int32_t>(state.range(0));
    for (auto _ : state)
        if (zelExportImage(nullptr, u"/tmp/imaging-bench.out", picture, &options) != 0)
            state.SkipWithError("not saved");
    // Outside the loop, so deleting is not timed. The output has a path of its own, since kFile
    // must stay for the opening benchmarks.
    zelFileDelete(u"/tmp/imaging-bench.out");
}
BENCHMARK(SavePicture)->ArgName("format")->Arg(kFormatJpeg)->Arg(kFormatBmp)->Unit(benchmark::kMillisecond);

} // namespace
