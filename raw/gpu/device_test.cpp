// Every test does the same to two pictures, of which one is the device's, and wants the same bytes of both.
#include "platform/gpu/cuda.h"
#include "raw/core/context/context.h"
#include "raw/core/context/switches.h"
#include "raw/raw.h"
#include "raw/test_dng.h"

#include <gtest/gtest.h>

namespace raw {
namespace {

using Bytes = std::vector<uint8_t>;
using Info = RawImageInfo*;

// Ramps into white, dark patches, fine texture and some stuck samples, in 12 bits.
uint16_t Scene(int32_t x, int32_t y, int32_t plane) {
    // The stuck samples: (133, 6) gives 931 + 78 = 1009 and so is white whatever surrounds it.
    if ((x * 7 + y * 13) % 1009 == 0)
        return 4095;
    // The sum reaches 4699 + 189 = 4888, so the brightest parts clip at 4095. In blocks of 37 by
    // 29 pixels whose block numbers add up to a multiple of 3, the shift by 3 leaves at most 611.
    // Each plane has slopes of its own, 7 and 19 for plane 0 but 17 and 7 for plane 2, which gives
    // the picture colour.
    const int32_t ramp = (x * (7 + 5 * plane) + y * (19 - 6 * plane)) % 4700 + (x * y * 31 + plane * x) % 190;
    return static_cast<uint16_t>(std::min(ramp >> ((x / 37 + y / 29) % 3 == 0 ? 3 : 0), 4095));
}

// The order matters: kinds up to kThreeColors are opened from a DNG file, the later ones are
// handed over as pixels by Load.
enum class Kind { kMosaic, kThreeColors, kHost8, kHost16, kHostParts };

// Owns one open picture. The destructor disposes of `info` before the file bytes go, so the bytes
// outlive whatever was opened from them.
class Picture {
public:
    Picture(Kind kind, Size size, bool onDevice, const char* make = "Maker") : size_(size) {
        // UpdateGpuEnable reads this switch, so it holds the wanted value through opening and the
        // setting of defaults. It is then on again for the next picture.
        switches.enableCuda = onDevice;
        EXPECT_EQ(kind <= Kind::kThreeColors ? OpenFile(kind, make) : Load(kind, 0), kIspOk);
        EXPECT_EQ(ispSetParamDefault(&info), kIspOk);
        switches.enableCuda = true;
    }
    ~Picture() { ispDisposeRawImage(&info); }

    // Can be called again on an open picture to give it new pixels. `offset` moves the scene
    // sideways, so that they differ from the old ones.
    int32_t Load(Kind kind, int32_t offset) {
        // Rows are padded to a multiple of 4 samples: a width of 161 needs 483 and gets 484.
        const int32_t width = size_.width, height = size_.height, rowSamples = (width * 3 + 3) / 4 * 4;
        std::vector<uint16_t> words(rowSamples * height);
        Bytes bytes(words.size());
        for (size_t i = 0; i < words.size(); ++i) {
            // Times 16 widens 12 bits to 16, so white becomes 65520, and its upper byte, which the
            // 8-bit kinds use, is 255.
            words[i] = Scene(i % rowSamples / 3 + offset, i / rowSamples, i % rowSamples % 3) * 16;
            bytes[i] = words[i] >> 8;
        }
        if (kind == Kind::kHost8)
            return ispSetBGR24Image(&info, bytes.data(), width, height, 0);
        if (kind == Kind::kHost16)
            return ispSetTiff48Image(&info, words.data(), width, height, rowSamples * 2, 1);
        return ispSetBGR24SubImage(&info, bytes.data(), width, height, 3, 5, width - 9, height - 5,
                                   rowSamples, 1);
    }

    bool UsesDevice() const { return info.context->useGpu; }

    RawImageInfo info{};

private:
    // Orientation 6 turns the picture by a quarter, so the file is written with its sides swapped.
    // For 161 by 110 the file is 116 by 165 with a crop of 110 by 161 at (2, 1), and the opened
    // picture is 161 by 110 again. The spare rows and columns make the crop origin matter.
    int32_t OpenFile(Kind kind, const char* make) {
        dng::TestDng file;
        file.size = {size_.height + 6, size_.width + 4};
        file.planes = kind == Kind::kMosaic ? 1 : 3;
        file.sample = [&](int32_t x, int32_t y, int32_t plane) {
            // For a mosaic, x % 2 + y % 2 gives plane 0 where both are even, 2 where both are odd
            // and 1 at the two places between, which is a Bayer pattern.
            return Scene(x, y, file.planes == 1 ? x % 2 + y % 2 : plane);
        };
        file.tags = {{dng::Tag::kMake, dng::TextField(make)},
                     {dng::Tag::kOrientation, {dng::kShort, {6}}},
                     {dng::Tag::kDefaultCropOrigin, {dng::kLong, {2, 1}}},
                     {dng::Tag::kDefaultCropSize, {dng::kLong, {double(size_.height), double(size_.width)}}},
                     {dng::Tag::kAsShotNeutral, {dng::kSignedRational, {0.6, 1, 0.8}}}};
        file_ = file.Write();
        const int32_t status = IspQueryImageInfo(file_.data(), file_.size(), &info);
        return status ? status : IspQueryImageData(&info);
    }

    Size size_;
    Bytes file_;
};

// ---- The ways to get pixels. Each appends them.

using Road = int32_t (*)(Info, Bytes&);

void Append(Bytes& bytes, const void* data, size_t count) {
    bytes.insert(bytes.end(), static_cast<const uint8_t*>(data), static_cast<const uint8_t*>(data) + count);
}

// Takes width * 3 bytes of each row and leaves out the padding, which therefore may differ between
// the two pictures. Nothing is appended when the conversion fails.
int32_t Convert(Info info, Bytes& bytes) {
    uint8_t* picture = nullptr;
    int32_t width = 0, height = 0, stride = 0;
    const int32_t status = ispConvertImageByParam(info, 0, &picture, &width, &height, &stride);
    for (int32_t y = 0; status == kIspOk && y < height; ++y)
        Append(bytes, picture + y * stride, width * 3);
    return status;
}

// Sets the region and the size to fit it in before converting. With shift 1, the region 21 to 150
// by 10 to 101 asks for 129 >> 1 = 64 by 91 >> 1 = 45. The size that counts in the end is the one
// Convert gets back.
int32_t View(Info info, Bytes& bytes, Rect rect, int32_t shift) {
    int32_t width = rect.Width() >> shift, height = rect.Height() >> shift;
    ispSetRectRegion(info, rect.left, rect.right, rect.top, rect.bottom, &width, &height);
    return Convert(info, bytes);
}

// Besides the finished picture it takes the pixel at (70, 60) from every stage, so a difference
// that later stages would hide still shows. Pictures must be larger than that point.
int32_t Whole(Info info, Bytes& bytes) {
    const int32_t status = View(info, bytes, SizeOf(*info).Whole(), 0);
    for (int32_t stage = kIspStageSensor; status == kIspOk && stage <= kIspStageFinished; ++stage) {
        uint16_t pixel[3];
        if (ispGetImageInfo(info, pixel, pixel + 1, pixel + 2, 70, 60, stage) == kIspOutOfMemory)
            return kIspOutOfMemory;
        Append(bytes, pixel, sizeof pixel);
    }
    return status;
}

int32_t HalfView(Info info, Bytes& bytes) {
    return View(info, bytes, SizeOf(*info).Whole(), 1);
}

int32_t HalfRegion(Info info, Bytes& bytes) {
    return View(info, bytes, {21, 150, 10, 101}, 1);
}

// A flipped picture is developed in tiles, however small.
int32_t Tiles(Info info, Bytes& bytes) {
    // The flip is undone before the status is returned, also after a failure, because the next
    // road uses the same picture.
    ispFlipImage(info, kIspFlipMirror);
    const int32_t status = View(info, bytes, SizeOf(*info).Whole(), 0);
    ispFlipImage(info, kIspFlipNone);
    return status;
}

// The columns 33 to 113 and the rows 41 to 91 make 80 by 50 pixels, just what the buffer holds
// without padding.
int32_t Rectangle(Info info, Bytes& bytes) {
    Bytes pixels(80 * 3 * 50);
    const int32_t status = ispConvertRectImage(info, pixels.data(), 80 * 3, 33, 113, 41, 91);
    Append(bytes, pixels.data(), pixels.size());
    return status;
}

// The stride counts bytes, so it is halved to step a uint16_t pointer, and a row of three samples
// of two bytes is width * 6. The picture is freed only after its rows have been copied.
int32_t SixteenBits(Info info, Bytes& bytes) {
    uint16_t* picture = nullptr;
    int32_t width = 0, height = 0, stride = 0;
    const int32_t status = ispGetTiffImageByParam(info, 0, &picture, &width, &height, &stride);
    for (int32_t y = 0; status == kIspOk && y < height; ++y)
        Append(bytes, picture + y * stride / 2, width * 6);
    ispFreeTiffImage(info);
    return status;
}

// A template, so that each size is a plain function that fits Road. Unlike Convert it takes whole
// padded rows: at a width of 161 that is 484 bytes, and the one byte of padding must agree too.
// Both histograms are compared as well.
template <int32_t kSide>
int32_t Refresh(Info info, Bytes& bytes) {
    uint32_t histograms[2][256];
    uint8_t* picture = nullptr;
    int32_t width = kSide, height = kSide;
    float low = 0, high = 0;
    ispSetRectRegionThumb(info, 0, 10000, 0, 10000);
    const int32_t status = ispGetRefreshThumbImage2(info, histograms[0], &picture, &width, &height,
                                                    histograms[1], 0, &low, &high);
    if (status == kIspOk) {
        Append(bytes, picture, (width * 3 + 3) / 4 * 4 * height);
        Append(bytes, histograms, sizeof histograms);
    }
    return status;
}

// The roads run one after another on the same picture, so each starts from what the one before has
// left. A failure names a road by its place here, counted from 0: road 5 is Tiles.
constexpr Road kRoads[] = {HalfRegion, Rectangle, Refresh<40>, HalfView,
                           Whole,      Tiles,     SixteenBits, Refresh<900>};

// ---- The parameters, a stage or two at a time

struct Change {
    // Shown with a failure of EachStageAgreesWithItsTwin.
    const char* name;
    void (*apply)(Info);
};

// Spreads the amounts between -60 and 59, starting with -60, -23 and 14, and leaves the last two
// of every eight at zero, so neutral entries are covered as well.
void SetColorAdjustment(Info info) {
    int32_t values[kIspColorAdjustmentCount];
    for (int32_t k = 0; k < kIspColorAdjustmentCount; ++k)
        values[k] = k % 8 > 5 ? 0 : k * 37 % 120 - 60;
    ispSetParamColorAdjustment(info, values);
}

void SetGraduatedFilter(Info info) {
    const GraduatedAdjustParam filter = {60, 60, 90, 20, -0.7f, 10, 20, 30, 15, 20, 0, 0, {}};
    ispSetParamGraduatedAdjustParam(info, &filter);
}

void SetStyleAndSpot(Info info) {
    const PictureStyleEntry style = {100, 120, 120, 25, 30, -20, 0, 0, 0, 0};
    ispSetParamPictureStyle(info, &style);
    const SpotPoint spot = {70, 60, 6, kIspChoose};
    ispSetParamSpotPoint(info, &spot, 1);
}

constexpr HighlightsShadowsParam kCurve = {-30, 20, 25, -10, 25, 50, 75};

// The changes add up, and each must alter the finished picture that the ones before it have left.
// Exposure goes up and then down because the device is told whether the gain darkens. The
// cancelling hues of 20 and -20 leave only a saturation to apply, and the entry after them sets a
// hue that remains. Grey and sepia share their weights, so that only the mode differs.
constexpr Change kDeviceChanges[] = {
    {"white balance", [](Info i) { ispSetParamTemperatureTint(i, kIspWbCustom, 4300, 25); }},
    {"more exposure", [](Info i) { ispSetParamExposure(i, 0.7f, 0); }},
    {"less exposure", [](Info i) { ispSetParamExposure(i, -0.4f, 0); }},
    {"brightness", [](Info i) { ispSetParamBrightness(i, 0, 1), ispSetParamShadows(i, 12, 0); }},
    {"fill light", [](Info i) { ispSetParamFillLight(i, 0.6f); }},
    {"recovery", [](Info i) { ispSetParamHighLightAndShadow(i, 40, 30); }},
    {"red boost",
     [](Info i) { i->context->nikonRedBoost = true, ispSetParamWorkColorSpace(i, kIspAdobeRgb); }},
    {"vignetting", [](Info i) { ispSetParamVignettingAmount(i, 60); }},
    {"aberration", [](Info i) { ispSetParamChromRed(i, 70), ispSetParamChromBlue(i, -40); }},
    {"deblooming", [](Info i) { ispSetParamDeblooming(i, 1); }},
    {"distortion", [](Info i) { ispSetParamDistortionRate(i, -45), ispSetParamDistortionCenter(i, 20); }},
    {"perspective", [](Info i) { ispSetParamPersVert(i, 30), ispSetParamPersHori(i, -20); }},
    {"rotation", [](Info i) { ispSetParamRotation(i, 4.5f); }},
    {"sharpness", [](Info i) { ispSetParamSharpness(i, 70); }},
    {"unsharp mask",
     [](Info i) {
         ispSetParamUsmStrength(i, 20), ispSetParamUsmThreshold(i, 5), ispSetParamUsmRadius(i, 3.5f);
     }},
    {"hues that cancel", [](Info i) { ispSetParamHue(i, 20), ispSetParamDPPHueSaturation(i, -20, 25); }},
    {"hue", [](Info i) { ispSetParamHue(i, 50), ispSetParamSaturation(i, 30); }},
    {"colour adjustment", SetColorAdjustment},
    {"levels", [](Info i) { ispSetParamContrast(i, 30, 0), ispSetParamLevel(i, 10, 240, 1.2f, kIspRed); }},
    {"parametric curve", [](Info i) { ispSetParamHighlightsShadows(i, &kCurve); }},
    {"grey", [](Info i) { ispSetParamMonoMixRGB(i, 10, 40, -20, 30, kIspMonoGray); }},
    {"sepia", [](Info i) { ispSetParamMonoMixRGB(i, 10, 40, -20, 30, kIspMonoSepia); }},
};

// The order matters: the test of failing allocations takes the first three. Delight comes twice
// with different strengths, so that its second turn, after the noise, changes the picture again.
constexpr Change kHostChanges[] = {
    {"graduated filter", SetGraduatedFilter},
    {"style and spot", SetStyleAndSpot},
    {"Delight", [](Info i) { ispSetParamDelight(i, 60, 75, 32, 1); }},
    {"noise", [](Info i) { ispSetParamNoise(i, 30, 40); }},
    {"Delight", [](Info i) { ispSetParamDelight(i, 80, 75, 32, 1); }},
};

void ApplyAll(std::span<const Change> changes, Info info) {
    for (const Change& change : changes)
        change.apply(info);
}

// Three samples for each of 161 or 531 pixels are no multiple of 4, so rows of either size need
// padding.
constexpr Size kSmall = {161, 110}, kTwoTiles = {531, 262};

// The device must be there before ispStartSDK, which sets up the shared tables on it. At the end
// the SDK is finished first, and only then must no block be left on the device. Pictures are
// locals of the tests, so they are gone by that time. The switches are shared by the whole
// program, hence they are reset for the next test.
class Device : public testing::Test {
protected:
    Device() {
        device::SetDeviceForTests(true);
        // Reading the last error clears it, so one left by an earlier test cannot fail
        // ExpectAgreement.
        device::cudaGetLastError();
        ispStartSDK();
        switches.isFilllight = true;
    }
    ~Device() override {
        ispFinishSDK();
        EXPECT_EQ(device::DeviceUseForTests().liveBlocks, 0u);
        device::SetDeviceForTests(false);
        switches = {};
    }

    static Bytes Take(Road road, Picture& picture) {
        Bytes bytes;
        EXPECT_EQ(road(&picture.info, bytes), kIspOk);
        return bytes;
    }

    // Comparing inside EXPECT_TRUE makes a failure name the road instead of printing both
    // pictures. `road` must stay a reference into `roads`, since its address gives the index.
    static void ExpectAgreement(Picture& processor, Picture& device, std::span<const Road> roads = kRoads) {
        for (const Road& road : roads)
            EXPECT_TRUE(Take(road, device) == Take(road, processor)) << "road " << &road - roads.data();
        // Equal bytes alone would also come from a device picture that had quietly fallen back to
        // the processor.
        EXPECT_TRUE(device.UsesDevice() && !processor.UsesDevice());
        EXPECT_EQ(device::cudaGetLastError(), device::cudaSuccess);
    }

    // Puts a clone in the place of each original, so that the destructor of Picture disposes of
    // the clone. The switch is set for each picture before it is cloned, and the loop ends with it
    // on.
    static void ExpectAgreementOfCopies(Picture& processor, Picture& device) {
        for (Picture* picture : {&processor, &device}) {
            switches.enableCuda = picture == &device;
            RawImageInfo copy{};
            ASSERT_EQ(ispCloneRawImageInfo(&copy, &picture->info), kIspOk);
            ispDisposeRawImage(&picture->info);
            picture->info = copy;
            ispSetParamFillLight(&picture->info, 0.5f);
            ispSetParamMonoMixRGB(&picture->info, 0, 0, 0, 0, kIspMonoGray);
            ispSetParamDeblooming(&picture->info, 1);
        }
        ExpectAgreement(processor, device, std::array{HalfView, Rectangle});
    }
};

TEST_F(Device, IsUsedOnlyWhereItMayBe) {
    int32_t present = 0;
    ispSetParamEnableCuda(0);
    EXPECT_EQ(ispGetCudaEnable(&present), kIspOk);
    // The switch is off here, yet the device is still reported as present.
    EXPECT_EQ(present, 1);
    EXPECT_EQ(ispGetCudaEnable(nullptr), kIspBadArgument);
    EXPECT_FALSE(Picture(Kind::kMosaic, kSmall, true, "FUJIFILM").UsesDevice());

    // Switched off and on again in the middle of a picture's life.
    Picture picture(Kind::kMosaic, kSmall, true);
    // These pixels are the measure for both rounds: first without the device, then with it again,
    // the picture must come out the same.
    const Bytes first = Take(HalfView, picture);
    for (uint8_t on : {0, 1}) {
        ispSetParamEnableCuda(on);
        ispSetParamDefault(&picture.info);
        EXPECT_TRUE(Take(HalfView, picture) == first);
        EXPECT_EQ(picture.UsesDevice(), on);
    }

    // Without a device, the query says so and a picture that asks for one does without.
    device::SetDeviceForTests(false);
    ispGetCudaEnable(&present);
    EXPECT_EQ(present, 0);
    EXPECT_FALSE(Picture(Kind::kHost8, kSmall, true).UsesDevice());
}

TEST_F(Device, EachStageAgreesWithItsTwin) {
    Picture processor(Kind::kMosaic, kSmall, false), device(Kind::kMosaic, kSmall, true);
    Bytes before = Take(Whole, processor);
    EXPECT_TRUE(Take(Whole, device) == before);
    for (std::span<const Change> changes : {std::span<const Change>(kDeviceChanges), {kHostChanges}})
        for (const Change& change : changes) {
            SCOPED_TRACE(change.name);
            change.apply(&processor.info);
            change.apply(&device.info);
            ExpectAgreement(processor, device, std::array{Whole, Refresh<900>});
            // Compares the new picture with the one before the change and keeps the new one for
            // the next round. A change without effect fails here, as agreement on it would prove
            // nothing.
            EXPECT_FALSE(std::exchange(before, Take(Whole, processor)) == before);
        }
}

// Every kind takes all roads three times: untouched, with the device changes, and with the host
// changes on top. Only then are the pictures replaced by their clones.
TEST_F(Device, AllRoadsAgreeForAllKindsOfPicture) {
    for (Kind kind : {Kind::kMosaic, Kind::kThreeColors, Kind::kHost8, Kind::kHost16, Kind::kHostParts}) {
        SCOPED_TRACE(int(kind));
        const char* make = kind == Kind::kThreeColors ? "Panasonic" : "Maker";
        const Size size = kind == Kind::kMosaic || kind == Kind::kHost8 ? kTwoTiles : kSmall;
        Picture processor(kind, size, false, make), device(kind, size, true, make);
        ExpectAgreement(processor, device);
        for (std::span<const Change> changes : {std::span<const Change>(kDeviceChanges), {kHostChanges}}) {
            ApplyAll(changes, &processor.info);
            ApplyAll(changes, &device.info);
            ExpectAgreement(processor, device);
        }
        // A copy has the gain plane on the host alone.
        ExpectAgreementOfCopies(processor, device);
    }
    // A new kernel needs a kind, a road or a change here that reaches it, or it is listed as
    // unused.
    EXPECT_EQ(device::DeviceUseForTests().unusedKernels, std::vector<std::string>());
}

TEST_F(Device, GoesOnAfterAnAbortAnywhere) {
    Picture processor(Kind::kMosaic, kSmall, false), device(Kind::kMosaic, kSmall, true);
    SetStyleAndSpot(&processor.info);
    SetStyleAndSpot(&device.info);
    const Bytes wanted = Take(Tiles, processor);
    // Each round allows one more call before the abort. If Tiles asks three times, the rounds 0, 1
    // and 2 stop at the first, second and third question. Round 3 ends with `left` at 0 and no
    // abort, and round 4 leaves 1 over, which ends the loop.
    for (int32_t calls = 0, left = 0; left <= 0; ++calls) {
        left = calls;
        // Only the step from 0 to -1 stops the work. Later questions go on to -2 and beyond and
        // are answered with no.
        const auto stopOnce = [](void* count) -> int32_t { return --*static_cast<int32_t*>(count) == -1; };
        ispSetAbortFunctionForParam(&device.info, stopOnce, &left);
        Bytes bytes;
        const int32_t status = Tiles(&device.info, bytes);
        EXPECT_EQ(status, left < 0 ? kIspAborted : kIspOk);
        // Taken away before the picture is developed again, for that run must reach its end, and
        // `left` lives only as long as the loop.
        ispSetAbortFunctionForParam(&device.info, nullptr, nullptr);
        EXPECT_TRUE(Take(Tiles, device) == wanted) << calls;
    }
}

// The two switches must be set before the pictures are opened; the fixture resets them. Agreement
// is checked on the plain canvas first, then with all device changes and the warnings.
TEST_F(Device, AgreesOnTheRotationCanvasWithWarnings) {
    switches.rotationExt = true;
    switches.isScale = false;
    Picture processor(Kind::kMosaic, kSmall, false, "Panasonic"),
        device(Kind::kMosaic, kSmall, true, "Panasonic");
    ExpectAgreement(processor, device);
    for (Picture* picture : {&processor, &device}) {
        ApplyAll(kDeviceChanges, &picture->info);
        ispSetParamExposureWarning(&picture->info, 1, 1);
    }
    ExpectAgreement(processor, device);
}

// The scene moves by 17 pixels with each load, so old pixels kept on the device would show as a
// difference. The first kind comes back last, which covers the way from parts to a whole picture.
TEST_F(Device, NewPixelsOfTheHostReachIt) {
    Picture processor(Kind::kHost8, kSmall, false), device(Kind::kHost8, kSmall, true);
    int32_t offset = 0;
    for (Kind kind : {Kind::kHost16, Kind::kHostParts, Kind::kHost8}) {
        offset += 17;
        for (Picture* picture : {&processor, &device}) {
            ispSetParamFillLight(&picture->info, offset / 100.0f);
            ASSERT_EQ(picture->Load(kind, offset), kIspOk);
        }
        ExpectAgreement(processor, device, std::array{HalfView, Rectangle});
    }
}

// Each allocation in turn is the first to fail, alone or with all after it. A call then gives the right
// pixels or kIspOutOfMemory, and the next one the right pixels.
TEST_F(Device, ALackOfItsMemoryEndsOnTheProcessor) {
    // Gives the pixels of both roads, whatever fails on the way. A failed road must report the
    // lack of memory and leave the device, and its second try must succeed. Only one result for
    // each road enters `all`, so the outcome can be compared with an undisturbed run.
    const auto develop = [](Kind kind, bool onDevice, std::span<const Change> hostChanges) {
        Picture picture(kind, {120, 100}, onDevice);
        ApplyAll(kDeviceChanges, &picture.info);
        ApplyAll(hostChanges, &picture.info);
        Bytes all;
        for (Road road : {Tiles, Refresh<900>}) {
            Bytes bytes;
            const int32_t status = road(&picture.info, bytes);
            if (status != kIspOk) {
                EXPECT_EQ(status, kIspOutOfMemory);
                EXPECT_FALSE(picture.UsesDevice());
                bytes = Take(road, picture);
            }
            Append(all, bytes.data(), bytes.size());
        }
        return all;
    };
    for (Kind kind : {Kind::kMosaic, Kind::kHost8}) {
        const auto hostChanges = std::span(kHostChanges).first(kind == Kind::kHost8 ? 3 : 0);
        const Bytes wanted = develop(kind, false, hostChanges);
        // Ends with the first run that makes no more than `skipped` allocations, as none of them
        // fails then.
        for (int64_t skipped = 0;; ++skipped) {
            // Even numbers fail everything from that point on, odd ones a single allocation: 4
            // fails the fifth and all after it, 5 only the sixth.
            device::FailAllocationsForTests(skipped, skipped % 2 ? 1 : INT64_MAX);
            ASSERT_TRUE(develop(kind, true, hostChanges) == wanted) << int(kind) << ", " << skipped;
            const device::DeviceUse use = device::DeviceUseForTests();
            ASSERT_EQ(use.liveBlocks, 1u) << "the shared tables";
            if (use.failedAllocations == 0)
                break;
        }
    }
}

// The fixture has already started the SDK, so it is finished and started again with its first
// allocation failing. Later allocations succeed, so it is the missing tables that keep the picture
// on the processor.
TEST_F(Device, IsLeftAloneWithoutTheSharedTables) {
    ispFinishSDK();
    device::FailAllocationsForTests(0, 1);
    ispStartSDK();
    Picture processor(Kind::kHost8, kSmall, false), device(Kind::kHost8, kSmall, true);
    EXPECT_TRUE(Take(Whole, device) == Take(Whole, processor));
    EXPECT_FALSE(device.UsesDevice());
}

} // namespace
} // namespace raw
