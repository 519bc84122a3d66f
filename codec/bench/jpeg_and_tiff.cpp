// Reading and writing through the zelIO functions beside the same work done by libjpeg and libtiff alone,
// with the same settings and the same file. "Library" and "Ours" should differ by less than a tenth.
#include "codec/test_pictures.h"

#include <benchmark/benchmark.h>

#include <functional>

#include <jpeglib.h>
#include <tiffio.h>

namespace {

// 3000 rows make 93 full batches of 32 and a last one of 24, which is why the row loops cut their
// count with std::min.
constexpr int kWidth = 4000, kHeight = 3000, kBatch = 32;

// A scene with some noise, as photographs have.
const Picture& Scene() {
    static const Picture scene = [] {
        Picture picture = MakePicture(kWidth, kHeight);
        uint32_t seed = 1;
        for (uint8_t& level : picture.pixels) {
            // The fixed seed gives the same noise on each run. Bits 16 to 19 shift a level by -8
            // to 7: the first seed becomes 2745024, those bits hold 9, and the first byte goes up
            // by 1. The clamp keeps the sum from wrapping at 0 and 255.
            seed = seed * 214013 + 2531011;
            level = static_cast<uint8_t>(std::clamp(level + int(seed >> 16 & 15) - 8, 0, 255));
        }
        return picture;
    }();
    return scene;
}

class Files {
public:
    // The option number doubles as the file name: 5 is written to 5.tif, where Tiff(5) finds it
    // again.
    Files() {
        for (int compression : {0, 5, 6})
            Write(Tiff(compression), kFormatTiff, compression);
        Write(Jpeg(), kFormatJpeg, 90);
    }
    std::string Tiff(int compression) const { return folder_.File(std::to_string(compression) + ".tif"); }
    std::string Jpeg() const { return folder_.File("a.jpg"); }
    std::string Out() const { return folder_.File("out"); }

private:
    void Write(const std::string& path, int format, int option) {
        ZelIOStream* stream =
            zelIOCreateStdStream(std::u16string(path.begin(), path.end()).c_str(), kStreamCreate);
        const int32_t options[] = {0, option, 0};
        WritePicture(nullptr, *stream, Scene(), format, options);
        zelIODestroyStdStream(stream);
    }
    TestFolder folder_;
};

// The first call encodes and writes four files, so it has to happen outside any timed loop.
const Files& All() {
    static const Files files;
    return files;
}

// Holds the largest picture read, 36,000,000 bytes, and 64 more. The read functions share and
// overwrite it, so they can't run in parallel.
std::vector<uint8_t>& Pixels() {
    static std::vector<uint8_t> pixels(size_t{kWidth} * kHeight * 3 + 64);
    return pixels;
}

// ---- Ours

void ReadOurs(const std::string& path, int asked = 0) {
    ZelIOStream* stream =
        zelIOCreateStdStream(std::u16string(path.begin(), path.end()).c_str(), kStreamReadOnly);
    ImageInfo info{};
    info.size = sizeof info;
    // 0 stands for the full size. Opening the image has to put the real size into info, because
    // the row loop and the row step below are taken from it.
    info.width = info.height = asked;
    RowFormat rows{};
    rows.size = sizeof rows;
    ZelIOImage* image = zelIOOpenImage(nullptr, stream, &info, 0, nullptr);
    zelIOStartReadImage(image, &rows);
    for (int y = 0; y < info.height; y += kBatch) {
        uint8_t* plane = &Pixels()[size_t(y) * info.width * 3];
        zelIOReadRows(image, std::min(kBatch, info.height - y), &plane, info.width * 3);
    }
    zelIOCloseImage(image);
    zelIODestroyStdStream(stream);
}

void WriteOurs(int format, int option) {
    const std::string path = All().Out();
    ZelIOStream* stream =
        zelIOCreateStdStream(std::u16string(path.begin(), path.end()).c_str(), kStreamCreate);
    const int32_t options[] = {0, option, 0};
    const ImageCreateInfo create = CreateInfoOf(Scene(), format, options);
    ZelIOImage* image = zelIOCreateImage(nullptr, stream, &create, nullptr, nullptr);
    zelIOStartWriteImage(image);
    for (int y = 0; y < kHeight; y += kBatch) {
        // The cast only satisfies the parameter type. Scene() is a shared constant, and a row
        // changed here would alter the input of later runs.
        auto* plane = const_cast<uint8_t*>(&Scene().pixels[size_t(y) * kWidth * 3]);
        zelIOWriteRows(image, std::min(kBatch, kHeight - y), &plane, kWidth * 3);
    }
    zelIOCloseImage(image);
    zelIODestroyStdStream(stream);
}

// ---- The libraries

void ReadJpegLibrary(int divisor) {
    FILE* file = std::fopen(All().Jpeg().c_str(), "rb");
    jpeg_decompress_struct jpeg{};
    jpeg_error_mgr errors;
    jpeg.err = jpeg_std_error(&errors);
    jpeg_create_decompress(&jpeg);
    jpeg_stdio_src(&jpeg, file);
    jpeg_read_header(&jpeg, TRUE);
    // jpeg_read_header fills in defaults, so these settings have to follow it, and they must
    // precede jpeg_start_decompress, which fixes the output size. With a divisor of 8 that size is
    // 500 x 375.
    jpeg.out_color_space = JCS_EXT_BGR;
    jpeg.do_fancy_upsampling = FALSE;
    jpeg.scale_num = 1;
    jpeg.scale_denom = divisor;
    jpeg_start_decompress(&jpeg);
    while (jpeg.output_scanline < jpeg.output_height) {
        JSAMPROW row = &Pixels()[size_t{jpeg.output_scanline} * jpeg.output_width * 3];
        jpeg_read_scanlines(&jpeg, &row, 1);
    }
    jpeg_finish_decompress(&jpeg);
    jpeg_destroy_decompress(&jpeg);
    std::fclose(file);
}

void WriteJpegLibrary() {
    FILE* file = std::fopen(All().Out().c_str(), "wb");
    jpeg_compress_struct jpeg{};
    jpeg_error_mgr errors;
    jpeg.err = jpeg_std_error(&errors);
    jpeg_create_compress(&jpeg);
    jpeg_stdio_dest(&jpeg, file);
    jpeg.image_width = kWidth;
    jpeg.image_height = kHeight;
    jpeg.input_components = 3;
    jpeg.in_color_space = JCS_EXT_BGR;
    jpeg_set_defaults(&jpeg);
    // jpeg_set_defaults would overwrite the sampling and the quality, so both come after it. By
    // default colour is halved across and down; a vertical factor of 1 for brightness leaves it
    // halved across only.
    jpeg.comp_info[0].v_samp_factor = 1;
    jpeg_set_quality(&jpeg, 90, TRUE);
    jpeg_start_compress(&jpeg, TRUE);
    while (jpeg.next_scanline < jpeg.image_height) {
        auto* row = const_cast<JSAMPROW>(&Scene().pixels[size_t{jpeg.next_scanline} * kWidth * 3]);
        jpeg_write_scanlines(&jpeg, &row, 1);
    }
    jpeg_finish_compress(&jpeg);
    jpeg_destroy_compress(&jpeg);
    std::fclose(file);
}

// Here the number is the one in the file name, not a libtiff constant as in WriteTiffLibrary.
void ReadTiffLibrary(int compression) {
    TIFF* tiff = TIFFOpen(All().Tiff(compression).c_str(), "r");
    for (int y = 0; y < kHeight; y++)
        TIFFReadScanline(tiff, &Pixels()[size_t(y) * kWidth * 3], y, 0);
    TIFFClose(tiff);
}

void WriteTiffLibrary(int compression) {
    TIFF* tiff = TIFFOpen(All().Out().c_str(), "w");
    TIFFSetField(tiff, TIFFTAG_IMAGEWIDTH, kWidth);
    TIFFSetField(tiff, TIFFTAG_IMAGELENGTH, kHeight);
    TIFFSetField(tiff, TIFFTAG_SAMPLESPERPIXEL, 3);
    TIFFSetField(tiff, TIFFTAG_BITSPERSAMPLE, 8);
    TIFFSetField(tiff, TIFFTAG_PHOTOMETRIC, PHOTOMETRIC_RGB);
    TIFFSetField(tiff, TIFFTAG_PLANARCONFIG, PLANARCONFIG_CONTIG);
    TIFFSetField(tiff, TIFFTAG_COMPRESSION, compression);
    // 3000 rows make 187 full strips and a last one of 8 rows. The tags have to be set before the
    // first scanline is written.
    TIFFSetField(tiff, TIFFTAG_ROWSPERSTRIP, 16);
    for (int y = 0; y < kHeight; y++)
        TIFFWriteScanline(tiff, const_cast<uint8_t*>(&Scene().pixels[size_t(y) * kWidth * 3]), y, 0);
    TIFFClose(tiff);
}

// The files, the scene and the buffer are made before the loop, which keeps their cost out of the
// measured time.
template <class Work>
void Measure(benchmark::State& state, Work work) {
    All();
    Pixels();
    for (auto _ : state)
        work();
}

void Add(const std::string& name, const std::function<void()>& library, const std::function<void()>& ours) {
    for (const auto& [who, work] : {std::pair("Library", library), std::pair("Ours", ours)}) {
        // The lambda needs its own copy of work, as the pair it comes from is gone when the
        // benchmark runs.
        benchmark::RegisterBenchmark((name + "/" + who).c_str(), [work = work](benchmark::State& state) {
            Measure(state, work);
        })->Unit(benchmark::kMillisecond);
    }
}

// Initialising this constant registers the benchmarks as a side effect. All() is called inside the
// lambdas, so registering alone writes no files.
const bool added = [] {
    Add(
        "JpegRead", [] { ReadJpegLibrary(1); }, [] { ReadOurs(All().Jpeg()); });
    // Both sides ask for the same size: 4000 / 8 is 500.
    Add(
        "JpegReadReduced", [] { ReadJpegLibrary(8); }, [] { ReadOurs(All().Jpeg(), 500); });
    Add(
        "JpegWrite", [] { WriteJpegLibrary(); }, [] { WriteOurs(kFormatJpeg, 90); });
    // Two numbers are needed because the numberings clash: 5 selects Deflate as a zelIO option but
    // is COMPRESSION_LZW in libtiff.
    for (const auto& [name, option, compression] : {std::tuple("", 0, COMPRESSION_NONE),
                                                    {"Deflate", 5, COMPRESSION_ADOBE_DEFLATE},
                                                    {"Lzw", 6, COMPRESSION_LZW}}) {
        const std::string tiff = std::string("Tiff") + name;
        Add(
            tiff + "Read", [option = option] { ReadTiffLibrary(option); },
            [option = option] { ReadOurs(All().Tiff(option)); });
        Add(
            tiff + "Write", [compression = compression] { WriteTiffLibrary(compression); },
            [option = option] { WriteOurs(kFormatTiff, option); });
    }
    return true;
}();

// No pixel is read for it.
void InfoOfAThousandFiles(benchmark::State& state) {
    const std::string path = All().Jpeg();
    const std::u16string wide(path.begin(), path.end());
    PlugTable* plugs = zelIOLoadPlugs();
    for (auto _ : state) {
        // With 1000 files an iteration, the reported milliseconds equal the microseconds spent on
        // one file.
        for (int i = 0; i < 1000; i++) {
            ZelIOStream* stream = zelIOCreateStdStream(wide.c_str(), kStreamReadOnly);
            ImageInfo info{};
            info.size = sizeof info;
            info.request = kRequestSizeOnly;
            zelIOCloseImage(zelIOOpenImage(plugs, stream, &info, 0, nullptr));
            zelIODestroyStdStream(stream);
        }
    }
    zelIOUnloadPlugs(plugs);
}
BENCHMARK(InfoOfAThousandFiles)->Unit(benchmark::kMillisecond);

} // namespace
