// A lossless mosaic DNG of 24 megapixels, against the time that libjpeg needs for the same scene as a JPEG.
//
// - timesJpeg: elapsed time over libjpeg's, measured in turns. The whole picture may take 10, a view 0.5.
// - cpuTimesJpeg: the same with the processor time of all cores: what a machine with one core would see.
// - bytesPerPixel: the peak of resident memory, with the file's bytes. It may be 20.
#include "raw/raw.h"
#include "raw/test_dng.h"

#include <benchmark/benchmark.h>

#include <chrono>
#include <cstdio>
#include <fstream>
#include <functional>
#include <jpeglib.h>
#include <malloc.h>
#include <optional>

namespace {

using namespace raw;

constexpr Size kSensor = {6000, 4000};
constexpr int32_t kBits = 14, kJpegQuality = 90;
constexpr Size kFileTile = {256, 256};
// Left, right, top, bottom: 3464 x 2310 pixels, which halved are 1732 x 1155.
constexpr Rect kViewRegion = {1000, 4464, 800, 3110}; // halved, it has 2 megapixels

// Linear light, 0..1: soft shapes, edges, fine texture and grain. Planes count from red.
float Scene(int32_t x, int32_t y, int32_t plane) {
    // A triangle wave between 1 and 0: with a period of 2300 it is 1 at place 0, 0 at 1150 and
    // back to 1 at 2300.
    const auto wave = [](int32_t place, int32_t period) {
        return std::abs(place % period * 2.0f / period - 1);
    };
    // The grain is a hash of the place, not a random number, so both files and each run get the
    // same scene. Unsigned numbers may wrap around; the last shift leaves 0 to 255.
    uint32_t grain = (x * 73856093u ^ y * 19349663u) * 2654435761u;
    grain = (grain ^ grain >> 15) * 2246822519u >> 24;
    const float level = 0.15f + 0.3f * wave(x + 700 * plane, 2300) * wave(y + 300 * plane, 1700) +
                        0.2f * ((x + y / 3) / 190 % 2) + 0.12f * wave(x + y, 13) * wave(y, 900) +
                        grain / 8000.0f;
    // The parts add up to at most about 0.80, so the square stays below 0.65 and nothing clips.
    // MakeJpeg takes the root again.
    return level * level;
}

std::vector<uint8_t> MakeDng(Size tile) {
    constexpr float kNeutral[] = {0.5f, 1, 0.7f};
    dng::TestDng file;
    file.size = kSensor;
    file.bits = kBits;
    file.compression = dng::kLosslessJpeg;
    file.lossless.components = 2;
    file.tile = tile;
    file.stripRows = kSensor.height;
    file.tags[dng::Tag::kAsShotNeutral] = {dng::kSignedRational, {kNeutral, kNeutral + 3}};
    file.sample = [&](int32_t x, int32_t y, int32_t) {
        // Even row and column give 0, red; one of them odd gives 1, green; both odd give 2, blue.
        const int32_t plane = x % 2 + y % 2;
        // The neutral factors imitate a sensor's uneven response: a grey has half as much red as
        // green. The largest sample is near 10500 of 16383.
        return static_cast<uint16_t>(Scene(x, y, plane) * kNeutral[plane] * ((1 << kBits) - 1));
    };
    return file.Write();
}

// Made at the first call and then kept, so the benchmarks share one file and its reference stays
// valid.
const std::vector<uint8_t>& TiledDng() {
    static const std::vector<uint8_t> file = MakeDng(kFileTile);
    return file;
}

// With no tile size, the strip as high as the sensor takes in the whole picture.
const std::vector<uint8_t>& OneStripDng() {
    static const std::vector<uint8_t> file = MakeDng({});
    return file;
}

std::vector<uint8_t> MakeJpeg() {
    jpeg_compress_struct jpeg;
    jpeg_error_mgr errors;
    jpeg.err = jpeg_std_error(&errors);
    jpeg_create_compress(&jpeg);
    // Null and 0 make libjpeg allocate the buffer itself, which is why it is released with free
    // below.
    unsigned char* bytes = nullptr;
    unsigned long count = 0;
    jpeg_mem_dest(&jpeg, &bytes, &count);
    jpeg.image_width = kSensor.width;
    jpeg.image_height = kSensor.height;
    jpeg.input_components = kSamplesPerPixel;
    jpeg.in_color_space = JCS_RGB;
    // The defaults depend on the colour space, so that is set before; they also reset the quality,
    // so that is set after.
    jpeg_set_defaults(&jpeg);
    jpeg_set_quality(&jpeg, kJpegQuality, TRUE);
    jpeg_start_compress(&jpeg, TRUE);
    std::vector<uint8_t> row(kSensor.width * kSamplesPerPixel);
    for (int32_t y = 0; y < kSensor.height; ++y) {
        // The row interleaves the planes: i = 7 is pixel 2, plane 1.
        for (int32_t i = 0; i < std::ssize(row); ++i)
            row[i] =
                static_cast<uint8_t>(std::sqrt(Scene(i / kSamplesPerPixel, y, i % kSamplesPerPixel)) * 255);
        JSAMPROW rows[] = {row.data()};
        jpeg_write_scanlines(&jpeg, rows, 1);
    }
    jpeg_finish_compress(&jpeg);
    jpeg_destroy_compress(&jpeg);
    // The pointer and the count are final only after jpeg_finish_compress. The bytes are copied
    // before they are freed.
    std::vector<uint8_t> file(bytes, bytes + count);
    std::free(bytes);
    return file;
}

// Into one row, so that libjpeg pays for no fresh memory.
void DecodeJpeg(const std::vector<uint8_t>& file) {
    jpeg_decompress_struct jpeg;
    jpeg_error_mgr errors;
    jpeg.err = jpeg_std_error(&errors);
    jpeg_create_decompress(&jpeg);
    // libjpeg reads straight from `file`, without a copy, so it must outlive the decoding.
    jpeg_mem_src(&jpeg, file.data(), file.size());
    jpeg_read_header(&jpeg, TRUE);
    jpeg_start_decompress(&jpeg);
    // Sized for the sensor, so this decodes files of MakeJpeg and no wider ones.
    std::vector<uint8_t> row(kSensor.width * kSamplesPerPixel);
    // Reading a row advances output_scanline, which ends the loop.
    for (JSAMPROW rows[] = {row.data()}; jpeg.output_scanline < jpeg.output_height;)
        jpeg_read_scanlines(&jpeg, rows, 1);
    jpeg_destroy_decompress(&jpeg);
}

struct Times {
    double elapsed = 0, processor = 0;

    // Runs the work once, adds its times to the sums and returns the elapsed time of this run
    // alone. std::clock counts all threads of the process: eight that are busy for 10 ms add 80
    // ms.
    template <typename Work>
    double Add(Work work) {
        const auto start = std::chrono::steady_clock::now();
        const std::clock_t used = std::clock();
        work();
        processor += static_cast<double>(std::clock() - used) / CLOCKS_PER_SEC;
        const double seconds =
            std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
        elapsed += seconds;
        return seconds;
    }
};

const std::vector<uint8_t>& SceneAsJpeg() {
    static const std::vector<uint8_t> file = MakeJpeg();
    return file;
}

// In each round `prepare` runs untimed, then libjpeg, then the work, so a change in the machine's
// speed meets both sides alike. Only the work's time is reported as the iteration's, which needs
// the manual time set in Briefly.
template <typename Work>
void AgainstJpeg(
    benchmark::State& state, Work work, const std::function<void()>& prepare = [] {}) {
    // Fetched before the loop, to keep the encoding out of the measurement.
    const std::vector<uint8_t>& file = SceneAsJpeg();
    Times ours, theirs;
    for (auto _ : state) {
        prepare();
        theirs.Add([&] { DecodeJpeg(file); });
        state.SetIterationTime(ours.Add([&] {
            if (work() != kIspOk)
                state.SkipWithError("the development failed");
        }));
    }
    // A ratio of sums, not a mean of ratios: 1200 ms against 400 ms over all rounds gives 3.
    state.counters["timesJpeg"] = ours.elapsed / theirs.elapsed;
    state.counters["cpuTimesJpeg"] = ours.processor / theirs.processor;
    state.counters["jpegMs"] = 1000 * theirs.elapsed / state.iterations();
}

// `field` needs its colon, since the file is split at blanks, as in "VmRSS: 1234 kB". The kernel's
// kB is 1024 bytes. A field that is not found gives 0.
double ResidentBytes(const std::string& field) {
    std::ifstream status("/proc/self/status");
    double kilobytes = 0;
    for (std::string word; status >> word;)
        if (word == field)
            status >> kilobytes;
    return kilobytes * 1024;
}

// Stops at the first step with a status other than zero. The result is then 1, not that step's own
// code.
int32_t Open(const std::vector<uint8_t>& file, RawImageInfo& info) {
    return IspQueryImageInfo(file.data(), file.size(), &info) || IspQueryImageData(&info) ||
           ispSetParamDefault(&info);
}

void WholePicture(benchmark::State& state, const std::vector<uint8_t>& (*dng)()) {
    const std::vector<uint8_t>& file = dng();
    // Made now, so that the JPEG belongs to the memory counted before and not to the growth.
    SceneAsJpeg();
    ispStartSDK();
    // Returns free heap to the system; otherwise the work could reuse it and its growth would look
    // too small.
    malloc_trim(0);
    // The temporary stream closes at the end of the statement, so the reset is done before the
    // next line measures.
    std::ofstream("/proc/self/clear_refs") << 5; // the peak starts anew
    const double before = ResidentBytes("VmRSS:");
    AgainstJpeg(state, [&] {
        RawImageInfo info{};
        const int32_t status = Open(file, info) || ispConvertImage(&info);
        // Runs after a failure too, so no round leaves its picture in memory for the next.
        ispDisposeRawImage(&info);
        return status;
    });
    // The file was resident before the start, so its size is added to the growth. A growth of 300
    // million bytes with a file of 36 million makes 336 / 24 = 14.
    state.counters["bytesPerPixel"] = (ResidentBytes("VmHWM:") - before + file.size()) / PixelCount(kSensor);
    ispFinishSDK();
}

using Change = int32_t (*)(RawImageInfo*, int32_t);

// A picture whose view has been developed once, with default values.
struct ShownPicture {
    ShownPicture() {
        ispStartSDK();
        // Not const, because the call below takes pointers to both sides.
        Size view = Reduced(SizeOf(kViewRegion), 1);
        Open(TiledDng(), info);
        ispSetRectRegion(&info, kViewRegion.left, kViewRegion.right, kViewRegion.top, kViewRegion.bottom,
                         &view.width, &view.height);
        // This first development happens in the constructor, so the benchmarks time only what
        // follows a change.
        ispConvertImage(&info);
    }
    ~ShownPicture() {
        // The picture goes before the SDK is finished, the reverse of the constructor.
        ispDisposeRawImage(&info);
        ispFinishSDK();
    }

    // A change that fails skips the conversion, and its failure reaches AgainstJpeg as a status
    // that is not kIspOk.
    int32_t ShowAfter(Change change, int32_t value) { return change(&info, value) || ispConvertImage(&info); }

    RawImageInfo info{};
};

// The change gets 10 and 20 in turns.
void ViewAfter(benchmark::State& state, Change change) {
    ShownPicture picture;
    int32_t turn = 0;
    // The picture lives through all rounds, and the turns make each value differ from the one
    // before. Odd turns get 10.
    AgainstJpeg(state, [&] { return picture.ShowAfter(change, ++turn % 2 ? 10 : 20); });
}

// Each time it is the first change of a picture that was just opened.
void ViewAfterFirst(benchmark::State& state, Change change) {
    // Empty until the first `prepare`. emplace destroys the old picture before it builds the new
    // one, so the start and finish of the SDK stay paired, and neither is timed.
    std::optional<ShownPicture> picture;
    AgainstJpeg(
        state, [&] { return picture->ShowAfter(change, 20); }, [&] { picture.emplace(); });
}

int32_t Brighten(RawImageInfo* info, int32_t value) {
    // 10 and 20 become 0.5 and 1; Darken turns them into -0.5 and -1.
    return ispSetParamExposure(info, value / 20.0f, 0);
}
int32_t Darken(RawImageInfo* info, int32_t value) {
    return Brighten(info, -value);
}
int32_t Warm(RawImageInfo* info, int32_t value) {
    // Gives 5500 and 6000.
    return ispSetParamTemperatureTint(info, kIspWbCustom, 5000 + 50 * value, 0);
}
int32_t Denoise(RawImageInfo* info, int32_t value) {
    return ispSetParamNoise(info, value, value);
}
int32_t Straighten(RawImageInfo* info, int32_t value) {
    // Gives 1 and 2.
    return ispSetParamRotation(info, value / 10.0f);
}
int32_t AdjustColors(RawImageInfo* info, int32_t value) {
    const std::vector<int32_t> values(kIspColorAdjustmentCount, value);
    return ispSetParamColorAdjustment(info, values.data());
}
int32_t AddSpot(RawImageInfo* info, int32_t radius) {
    // The middle of the sensor, (3000, 2000), lies inside kViewRegion, so the spot is in the view
    // that is developed.
    HealingPoint point = {kSensor.width / 2, kSensor.height / 2, radius, kIspChoose};
    return ispSetParamHealingPoint(info, &point);
}
int32_t AddFilter(RawImageInfo* info, int32_t value) {
    // The braces set to zero what is not assigned below.
    GraduatedAdjustParam filter{};
    filter.x0 = kSensor.width / 2;
    filter.y0 = kSensor.height / 2;
    filter.x1 = filter.x0 + value;
    filter.exposure = -1;
    return ispSetParamGraduatedAdjustParam(info, &filter);
}

// Four rounds give ViewAfter each of its two values twice. Without manual time the library would
// also count `prepare` and libjpeg.
void Briefly(benchmark::internal::Benchmark* run) {
    run->Iterations(4)->UseManualTime()->Unit(benchmark::kMillisecond);
}

// The function is passed, not its result, so the file is made when the benchmark runs and not at
// registration.
BENCHMARK_CAPTURE(WholePicture, tiles, TiledDng)->Apply(Briefly);
BENCHMARK_CAPTURE(WholePicture, oneStrip, OneStripDng)->Apply(Briefly);
BENCHMARK_CAPTURE(ViewAfter, brighter, Brighten)->Apply(Briefly);
BENCHMARK_CAPTURE(ViewAfter, darker, Darken)->Apply(Briefly);
BENCHMARK_CAPTURE(ViewAfter, whiteBalance, Warm)->Apply(Briefly);
// Library functions that already have the form of Change are passed directly; the others need a
// wrapper.
BENCHMARK_CAPTURE(ViewAfter, vignetting, ispSetParamVignettingAmount)->Apply(Briefly);
BENCHMARK_CAPTURE(ViewAfter, distortion, ispSetParamDistortionRate)->Apply(Briefly);
BENCHMARK_CAPTURE(ViewAfter, rotation, Straighten)->Apply(Briefly);
BENCHMARK_CAPTURE(ViewAfter, noise, Denoise)->Apply(Briefly);
BENCHMARK_CAPTURE(ViewAfter, sharpness, ispSetParamSharpness)->Apply(Briefly);
BENCHMARK_CAPTURE(ViewAfter, hue, ispSetParamHue)->Apply(Briefly);
BENCHMARK_CAPTURE(ViewAfter, saturation, ispSetParamSaturation)->Apply(Briefly);
BENCHMARK_CAPTURE(ViewAfter, colorAdjustment, AdjustColors)->Apply(Briefly);
// Noise and rotation are in both groups, so the cost of a first change can be set against that of
// later ones.
BENCHMARK_CAPTURE(ViewAfterFirst, noise, Denoise)->Apply(Briefly);
BENCHMARK_CAPTURE(ViewAfterFirst, rotation, Straighten)->Apply(Briefly);
BENCHMARK_CAPTURE(ViewAfterFirst, spot, AddSpot)->Apply(Briefly);
BENCHMARK_CAPTURE(ViewAfterFirst, graduatedFilter, AddFilter)->Apply(Briefly);

} // namespace
