/*
 * Drives the parameter setters through the public calls and some internal ones, then compares the
 * stored record values and the dirty flags with what is expected. The tests share a fixture that
 * supplies an open picture of 4000 by 3000, its context and its records. Raised() returns the
 * flags gathered since it was last called and clears them, so a bare call to it marks the start of
 * a measurement. Later steps within a test often build on values left by earlier ones, so their
 * order matters.
 */
#include "denoise/denoise.h"
#include "raw/core/context/effective_values.h"
#include "raw/core/parameters/regions.h"
#include "raw/core/parameters/tone.h"
#include "raw/test_picture.h"

#include <cmath>
#include <cstring>

namespace raw {
namespace {

using Parameters = PictureTest;
using Values = RecordValues;
using Pair = std::pair<int32_t, int32_t>;

TEST_F(Parameters, SingleValuesKeepTheirLimitsAndRaiseTheirFlagsOnce) {
    constexpr uint32_t kLens = kRawEditDirty | kGroupsDirty, kHue = kHueSatDirty | kFinishDirty;
    // Each row fills either `integer` or `fraction` and leaves the other null. The getter is
    // optional, and rows without one are read straight from the record.
    const struct {
        int32_t (*set)(RawImageInfo*, int32_t);
        int32_t Values::*integer;
        float Values::*fraction;
        int32_t low, high;
        uint32_t flags;
        int32_t (*get)(RawImageInfo*, int32_t*) = nullptr;
    } cases[] = {
        {ispSetParamHue, &Values::hue, nullptr, -180, 180, kHue, ispGetParamHue},
        {ispSetParamSaturation, &Values::saturation, nullptr, -100, 100, kHue, ispGetParamSaturation},
        {ispSetParamSharpness, &Values::sharpness, nullptr, 0, 100, kFromDetailDirty, ispGetParamSharpness},
        {ispSetParamUsmStrength, &Values::usmStrength, nullptr, 0, 100, kFromDetailDirty},
        {ispSetParamUsmThreshold, &Values::usmThreshold, nullptr, 0, 100, kFromDetailDirty},
        {ispSetParamChromRed, nullptr, &Values::chromRed, -100, 100, kLens},
        {ispSetParamChromBlue, nullptr, &Values::chromBlue, -100, 100, kLens},
        {ispSetParamVignettingAmount, nullptr, &Values::vignettingAmount, -100, 100, kGroupsDirty},
        {ispSetParamVignettingMidpoint, nullptr, &Values::vignettingMidpoint, 0, 100, kGroupsDirty},
        {ispSetParamDistortionRate, nullptr, &Values::distortionRate, -100, 100, kLens},
        {ispSetParamDistortionCenter, nullptr, &Values::distortionCenter, -100, 100, kLens},
        {ispSetParamPersVert, nullptr, &Values::persVert, -100, 100, kLens},
        {ispSetParamPersHori, nullptr, &Values::persHori, -100, 100, kLens},
    };
    // An info without a context stands for a picture that is not open, which the setters must
    // refuse just as they refuse null.
    RawImageInfo closed{};
    for (const auto& c : cases) {
        SCOPED_TRACE(&c - cases);
        // Prefers the public getter, so that rows having one test the way out as well as the way
        // in.
        const auto read = [&]() -> int32_t {
            int32_t value = 0;
            if (c.get && c.get(&info, &value) == kIspOk)
                return value;
            // A fraction such as 0.29f times 100 may land just beside 29, so it is rounded rather
            // than cut.
            return c.integer ? Record().*c.integer : std::lround(Record().*c.fraction * 100);
        };
        EXPECT_EQ(c.set(nullptr, 1), kIspBadArgument);
        EXPECT_EQ(c.set(&closed, 1), kIspBadArgument);
        // The extreme integers show that limiting happens without overflow, before the loop walks
        // through the allowed range.
        c.set(&info, INT32_MIN);
        EXPECT_EQ(read(), c.low);
        c.set(&info, INT32_MAX);
        EXPECT_EQ(read(), c.high);
        Raised();
        // The record holds the upper limit here, so even the first value is a change and must
        // raise the flags. The second call with the same value must raise none.
        for (int32_t value = c.low; value <= c.high; ++value) {
            ASSERT_EQ(c.set(&info, value), kIspOk);
            ASSERT_EQ(Raised(), c.flags);
            ASSERT_EQ(read(), value);
            c.set(&info, value);
            ASSERT_EQ(Raised(), 0u);
        }
    }
}

TEST_F(Parameters, ToneValuesReadBackAsTheyWereGiven) {
    ParamRecord& r = Record();
    for (int32_t value = -110; value <= 110; ++value) {
        // The second pass repeats the values of the first, and the Raised() at its start drops the
        // first pass's flags. What is left shows whether a repeated value still counts as a
        // change.
        for (int32_t again = 0; again < 2; ++again) {
            Raised();
            SetManualShadows(r, value);
            SetManualBrightness(r, value);
            SetManualContrast(r, value);
        }
        // Repeating is quiet only where all three setters accept the value unchanged. With -50,
        // brightness and contrast are within their limits but shadows are not, so flags are raised
        // again.
        EXPECT_EQ(Raised() == 0, value >= 0 && value <= 100);
        EXPECT_EQ(ExportedShadows(r.shadows), std::clamp(value, 0, 100));
        EXPECT_EQ(ExportedBrightness(r.brightness), std::clamp(value, -100, 100));
        EXPECT_EQ(ExportedContrast(r.contrast), std::clamp(value, -100, 100));
    }
    // Exposure is given in stops and stops at 4, which makes the gain 2 to the power of 4, or 16.
    SetManualExposure(r, 5);
    EXPECT_EQ(r.exposureGain, 16);
    SetManualExposure(r, -0.333f);
    // The exported exposure has two decimals, so -0.333 reads back as -0.33.
    EXPECT_FLOAT_EQ(ExportedExposure(r.exposureGain), -0.33f);
    Raised();
    // The exposure is the one already stored, but setting it by hand also ends automatic exposure,
    // and that alone counts as a change.
    r.autoExposure = true;
    SetManualExposure(r, -0.333f);
    EXPECT_EQ(Raised(), kExposureChanged);
    EXPECT_FALSE(r.autoExposure);
}

TEST_F(Parameters, CompoundValuesKeepTheirLimits) {
    ParamRecord& r = Record();
    Raised();
    // The white level 300 is limited to 255 and the gamma 12 to 9.99. kIspGreen selects entry 2 of
    // the three level arrays.
    ispSetParamLevel(&info, 10, 300, 12, kIspGreen);
    EXPECT_EQ(std::tuple(r.levelBlack[2], r.levelWhite[2], r.levelGamma[2]), std::tuple(10, 255, 9.99f));
    EXPECT_EQ(Raised(), kLevelsDirty | kFinishDirty);
    ispSetParamLinearAdjust(&info, -5, 200);
    EXPECT_EQ(Pair(r.linearLow, r.linearHigh), Pair(0, 200));
    EXPECT_EQ(Raised(), kToneChanged);
    ispSetParamDelight(&info, 200, 0, 99, 1);
    EXPECT_EQ(r.delightState, (DelightParams{100, 10, 48, 128}));
    EXPECT_EQ(Raised(), kGroupsDirty);
    ispSetParamDPPHueSaturation(&info, 0, 150);
    EXPECT_EQ(Raised(), kFinishDirty);
    // The hue -31 stops at -30. This call must raise kHueSatDirty as well, which the one before
    // did not.
    ispSetParamDPPHueSaturation(&info, -31, 100);
    EXPECT_EQ(Pair(r.dppHue, r.dppSaturation), Pair(-30, 100));
    EXPECT_EQ(Raised(), kHueSatDirty | kFinishDirty);
    // The first two values are limited to 100 and -100. The last three do not ascend as given, and
    // 25, 50 and 75 are stored for them.
    const HighlightsShadowsParam curve = {500, -500, 1, 2, 60, 50, 70};
    ispSetParamHighlightsShadows(&info, &curve);
    EXPECT_EQ(r.highlightsShadows, (HighlightsShadowsParam{100, -100, 1, 2, 25, 50, 75}));
    EXPECT_EQ(Raised(), kHighlightsShadowsDirty | kCurveDirty | kGroupsDirty);
    ispSetParamMonoMixRGB(&info, 1, 2, 3, 4, kIspMonoSepia);
    EXPECT_EQ(Pair(r.monoMixRGB[3], r.monoMix), Pair(4, 2));
    EXPECT_EQ(Raised(), kFinishDirty);
    // The flags are read once after three calls, so the expected value is the union of what the
    // three raise.
    ispSetParamUsmRadius(&info, 9);
    ispSetParamDeblooming(&info, 1);
    ispSetParamRotation(&info, 200);
    EXPECT_EQ(std::tuple(r.usmRadius, r.deblooming, r.rotation), std::tuple(5, 1, 180));
    EXPECT_EQ(Raised(), kRawEditDirty | kGroupsDirty);
    // The same rotation setter must now raise kSourceDirty too, because it looks at this switch.
    ispSetParamRotationExt(1);
    ispSetParamRotation(&info, -3);
    EXPECT_TRUE(Raised() & kSourceDirty);

    ColorAdjustment given{}, read{};
    // A single changed entry must mark a single hue: entry 20 belongs to hue 4, and the other
    // seven stay unmarked.
    given[20] = -7;
    ispSetParamColorAdjustment(&info, given.data());
    ispGetParamColorAdjustment(&info, read.data());
    EXPECT_EQ(read, given);
    EXPECT_EQ(r.colorAdjustHueDirty, (std::array<bool, 8>{0, 0, 0, 0, 1}));
    EXPECT_EQ(Raised(), kFinishDirty);

    ispSetParamWorkColorSpace(&info, kIspProPhotoRgb);
    EXPECT_EQ(Raised(), kGroupsDirty);
    ispSetParamOutputColorSpace(&info, kIspAdobeRgb);
    EXPECT_EQ(Raised(), kFinishDirty);
    // Decoding follows the working space and encoding the output space: ProPhoto RGB has a gamma
    // of 1.8, Adobe RGB one of 2.2.
    EXPECT_TRUE(r.colorSpaceState.decode == &SdkTables::gamma18Decode14);
    EXPECT_TRUE(r.colorSpaceState.encode == &SdkTables::gamma22Encode14);
    EXPECT_EQ(ispSetParamOutputColorSpace(&info, kIspHostColorSpace), kIspOk);
}

TEST_F(Parameters, BadArgumentsChangeNothing) {
    // Clears what opening the picture has raised, so that the last check sees only flags from the
    // refused calls.
    Raised();
    // Serves as a valid target for results, so that those calls fail because of their other
    // arguments and not for a null pointer.
    int32_t a = 0;
    const int32_t results[] = {ispSetParamLevel(&info, 0, 9, 1, 4),
                               ispSetParamLevel(&info, 0, 9, NAN, 0),
                               ispSetParamLinearAdjust(&info, 300, 200),
                               ispSetParamRotation(&info, NAN),
                               ispSetParamWorkColorSpace(&info, 6),
                               ispSetParamOutputColorSpace(&info, 7),
                               ispSetParamTemperatureTint(&info, 9, 0, 0),
                               ispGetParamTemperatureTint(&info, -1, &a, &a),
                               ispSetParamColorMode(&info, -1),
                               ispSetParamColorAdjustment(&info, nullptr),
                               ispGetParamHue(&info, nullptr),
                               ispSetRectRegionThumb(&info, 5, 5, 0, 9),
                               ispSetParamShowCrop(&info, 0, 9, 9, 0, &a, &a),
                               ispCalRectRegion(1, 0, 0, 9, &a, &a),
                               ispSetParamDefault(nullptr),
                               ispSetConvertWorkSpaceFunction8(nullptr, nullptr, nullptr),
                               ispCloneParamInfo(&info, 3, 7),
                               ispCloneParamInfo(nullptr, 0, 1),
                               ispCloneRawImageInfo(&info, &info),
                               ispSetParamGlobalSetting(nullptr)};
    // Taken by reference because the address gives the position in the array, which is printed
    // when a result is wrong.
    for (const int32_t& result : results)
        EXPECT_EQ(result, kIspBadArgument) << &result - results;
    EXPECT_EQ(Raised(), 0u);
}

TEST_F(Parameters, EffectiveValuesMoveFromTheCamerasBase) {
    // The move is the base's percentage of the room left up to 100, counted from the value's size.
    // From -50 the room is 50, a fifth of it is 10, and the result is -40. From 1 it is 99, and 33
    // percent of that is cut to 32.
    EXPECT_EQ(MoveTowardLimit(-50, 20), -40);
    EXPECT_EQ(MoveTowardLimit(50, 20), 60);
    EXPECT_EQ(MoveTowardLimit(1, 33), 33);
    const CameraCorrectParam bases = {1, 20, 0.5f, 20, 10, 30, {40}};
    ispSetCameraCorrectParam(&info, &bases);
    ParamRecord& r = Record();
    r.sharpness = 50;
    r.fillLight = -1;
    r.contrast = 1.25f;
    // The sharpness base of 30 takes 50 up by 30 percent of the remaining 50, which gives 65.
    EXPECT_EQ(GetEffectiveSharpness(r), 65);
    EXPECT_EQ(GetEffectiveSaturation(r), 20);
    EXPECT_EQ(GetEffectiveColorAdjustment(r)[0], 40);
    EXPECT_FLOAT_EQ(GetEffectiveFillLight(r), -0.75f);
    // Contrast has its limit at 1.5, so from 1.25 a base of 20 adds a fifth of 0.25. At 0.5,
    // checked below, no room is left and the value stays.
    EXPECT_FLOAT_EQ(GetEffectiveContrast(r), 1.3f);
    // The base exposure of one stop doubles the gain.
    EXPECT_FLOAT_EQ(GetExposureGain(Context(), r), 2);
    EXPECT_FLOAT_EQ(GetEffectiveBrightness(Context(), r), 0.1f);
    r.contrast = 0.5f;
    EXPECT_FLOAT_EQ(GetEffectiveContrast(r), 0.5f);
}

TEST_F(Parameters, NoiseStartsOverOnlyWhenSwitchedOnOrOff) {
    Pair levels;
    Raised();
    // Both strengths are limited to 0 to 100. Noise reduction goes from off to on here, which puts
    // the raw edit stage out of date.
    ispSetParamNoise(&info, 150, -3);
    ispGetParamNoise(&info, &levels.first, &levels.second);
    EXPECT_EQ(levels, Pair(100, 0));
    EXPECT_EQ(Raised(), kRawEditDirty | kGroupsDirty);
    // One strength above zero keeps noise reduction on, so only the stages from detail onward are
    // raised. With all three at zero, the next call switches it off and raises the raw edit stage
    // again.
    ispSetParamLGNoise(&info, 0, 0, 20);
    EXPECT_EQ(Raised(), kFromDetailDirty);
    ispSetParamLGNoise(&info, 0, 0, 0);
    EXPECT_EQ(Raised(), kRawEditDirty | kGroupsDirty);
    ispSetNoiseMethods(&info, 2);
    EXPECT_EQ(Pair(Record().noiseMethod, Raised()), Pair(2, kFromDetailDirty));

    Open("Maker", "Model", 1600);
    const int32_t found[] = {40, 70};
    ispSetParamAutoDenoise(&info, found);
    EXPECT_EQ(Pair(Record().noiseLuminance, Record().noiseChroma), Pair(27, 0));
}

TEST_F(Parameters, ANoiseTableReachesTheRecordsThatWaitForIt) {
    // Copies the bytes behind the record's handle, so a table read earlier can be compared after
    // the handle's own has changed.
    const auto config = [&](int32_t index) {
        return std::string(
            static_cast<char*>(NRX_AccessNoiseConfig(Context().Record(index).denoiseHandle.get())),
            kIspNoiseTableSize);
    };
    std::vector<uint8_t> pixels(128 * 128 * 3);
    // Multiplying by a large odd constant scatters the values over 100 to 129. The picture looks
    // noisy yet is the same in each run.
    for (size_t i = 0; i < pixels.size(); ++i)
        pixels[i] = static_cast<uint8_t>(100 + (i * i * 2654435761u >> 20) % 30);
    DenoiseImage image{128, 128, kDenoiseYCbCr444, 128 * 3, {pixels.data()}, 0, 0, {}};
    const std::string standard = config(0);
    // Record 3 only serves to make a valid table from the noisy picture. If it equalled the
    // standard one, the comparisons below would prove nothing, hence the assertion.
    ASSERT_EQ(NRX_NoiseConfigFromImage(Context().Record(3).denoiseHandle.get(), &image), 0);
    const std::string table = config(3);
    ASSERT_TRUE(table != standard);

    EXPECT_EQ(ispSetNoiseEstimateMethods(&info, 1), kIspOk);
    ispSetParamCurrentIndex(&info, 1);
    // The two start with values other than null and zero, so the check below proves that the
    // getter wrote to them.
    const void* kept = &info;
    int32_t size = 1;
    // A table of the wrong size is ignored with success, while one of the right size with unusable
    // content is an error. Neither may be kept.
    EXPECT_EQ(ispSetNoiseEstimateTable(&info, table.data(), 4095), kIspOk);
    EXPECT_EQ(ispSetNoiseEstimateTable(&info, std::string(4096, '\xff').data(), 4096), kIspBadArgument);
    ispGetNoiseEstimateTable(&info, &kept, &size);
    EXPECT_TRUE(!kept && size == 0);

    EXPECT_EQ(ispSetNoiseEstimateTable(&info, table.data(), 4096), kIspOk);
    ispGetNoiseEstimateTable(&info, &kept, &size);
    EXPECT_TRUE(size == 4096 && std::memcmp(kept, table.data(), 4096) == 0);
    // Record 0 was current when the method was set, and record 1 is current when the table
    // arrives. Both receive it, but record 2 has been neither and keeps the standard table.
    EXPECT_TRUE(config(0) == table && config(1) == table && config(2) == standard);
    EXPECT_EQ(ispCloneParamInfo(&info, 0, 2), kIspOk);
    ispSetParamDefaultForIndex(&info, 0);
    // Resetting record 0 must not touch record 2, so the clone has to hold a table of its own.
    EXPECT_TRUE(config(2) == table && config(0) == standard);
}

TEST_F(Parameters, TheViewIsHalvedAsOftenAsItsSizeAllows) {
    Size size = {1000, 1000};
    Raised();
    // The width 4000 allows two halvings to 1000, the height 3000 only one before falling below
    // 1000. The larger count wins, and the height becomes 750.
    ispSetParamViewWindows(&info, &size.width, &size.height);
    EXPECT_EQ(size, (Size{1000, 750}));
    EXPECT_EQ(Pair(Record().viewShift, Raised()), Pair(2, kViewDirty | kGroupsDirty));
    ispSetParamViewWindows(&info, &size.width, &size.height);
    EXPECT_EQ(Raised(), 0u);

    // The crop is fitted to the earlier request of 1000 by 750, which gives one halving. The left
    // edge moves from 101 to 102, so 1999 columns remain, and half of them is 999.
    ispSetParamShowCrop(&info, 101, 2101, -5, 1500, &size.width, &size.height);
    EXPECT_EQ(size, (Size{999, 750}));
    EXPECT_EQ(Record().region, (Rect{102, 2101, 0, 1500}));
    EXPECT_TRUE(Record().showCrop && Record().regionPartial);
    ispSetParamShowCrop(&info, 0, 4000, 0, 3000, nullptr, nullptr);
    EXPECT_TRUE(!Record().showCrop && Record().regionPartial);

    size = {4, 4};
    // The height 8 allows one halving to 4. The left edge 3 is then aligned to 4, and the 6
    // columns left become 3.
    ispCalRectRegion(3, 10, 0, 8, &size.width, &size.height);
    EXPECT_EQ(size, (Size{3, 4}));
    // This width does not fit in 32 bits and must be computed in 64.
    EXPECT_EQ(ispCalRectRegion(INT32_MIN, INT32_MAX, 0, 1, &size.width, &size.height), kIspOk);
}

TEST_F(Parameters, RegionsStayInsideTheFrame) {
    // Each pair holds the region asked for and the one stored. The thumbnail's region keeps the
    // numbers as they were asked.
    const std::pair<Rect, Rect> cases[] = {{{-20, 5000, 10, 20}, {0, 4000, 10, 20}},
                                           {{4100, 4200, -9, -1}, {3999, 4000, 0, 1}}};
    for (const auto& [asked, stored] : cases) {
        ApplyRegion(info, Record(), asked, nullptr);
        EXPECT_EQ(Record().region, stored);
        EXPECT_EQ(Record().thumbRegion, asked);
    }
    Raised();
    SetConvertRegion(info, Record(), {0, 9000, 0, 9000});
    EXPECT_EQ(Pair(Record().regionPartial, Raised()), Pair(false, kSourceDirty | kGroupsDirty));
    SetConvertRegion(info, Record(), {0, 4000, 0, 3000});
    EXPECT_EQ(Raised(), 0u);

    const uint8_t settings[] = {1, 0, 1};
    ispSetParamGlobalSetting(settings);
    ispSetParamDefault(&info);
    // The diagonal is 5000, so the side margins of 500 are rounded up to 504, and 4000 plus twice
    // 504 makes 5008.
    EXPECT_EQ(ViewFrame(info), (Size{5008, 5008}));
    const Rect picture = {504, 4504, 1000, 4000};
    ApplyRegion(info, Record(), picture, nullptr);
    // The picture's own place on the canvas counts as whole at full size, but as partial once a
    // smaller view is requested, as below.
    EXPECT_FALSE(Record().regionPartial);
    Size size = {1000, 750};
    ApplyRegion(info, Record(), picture, &size);
    EXPECT_TRUE(Record().regionPartial);
}

TEST_F(Parameters, CallbacksBelongToThePictureOrToOneRecord) {
    const IspAbortProc answer = [](void* user) { return *static_cast<int32_t*>(user); };
    const IspProgressProc note = [](int32_t value, void* user) {
        return *static_cast<int32_t*>(user) = value;
    };
    const IspConvertHook hook = [](const void*, int32_t, int32_t, int32_t, void*, int32_t, void*) {
        return 0;
    };
    int32_t value = 2;
    const auto check = [&](auto function, auto get, bool ofRecord) {
        // Record 0 comes last so that it is current again when the next setter runs. For a
        // callback of one record, record 1 must not find it.
        for (const int32_t index : {1, 0}) {
            ispSetParamCurrentIndex(&info, index);
            decltype(function) found = nullptr;
            void* user = nullptr;
            EXPECT_EQ(get(&info, &found, &user), kIspOk);
            EXPECT_EQ(found == function && user == &value, index == 0 || !ofRecord);
        }
    };
    ispSetAbortFunction(&info, answer, &value);
    check(answer, ispGetAbortFunction, false);
    ispSetAbortFunctionForParam(&info, answer, &value);
    check(answer, ispGetAbortFunctionForParam, true);
    ispSetProcessFunction(&info, note, 0, 9, &value);
    check(note, ispGetProcessFunction, false);
    ispSetProcessFunctionForParam(&info, note, 20, 60, &value);
    check(note, ispGetProcessFunctionForParam, true);
    ispSetConvertWorkSpaceFunction8(&info, hook, &value);
    check(hook, ispGetConvertWorkSpaceFunction8, false);
    ispSetConvertWorkSpaceFunctionTiff16(&info, hook, &value);
    check(hook, ispGetConvertWorkSpaceFunctionTiff16, false);
    ispSetConvertColorSpaceFunction8(&info, hook, &value);
    check(hook, ispGetConvertColorSpaceFunction8, true);
    ispSetConvertColorSpaceFunctionTiff16(&info, hook, &value);
    check(hook, ispGetConvertColorSpaceFunctionTiff16, true);

    // The callback returns 2 here, which does not stop the work; only the 1 set below does.
    EXPECT_FALSE(Context().abort.WantsStop());
    value = 1;
    EXPECT_TRUE(Context().abort.WantsStop());
    // The record's progress runs from 20 to 60, so one third of it is 20 plus 13, cut to 33.
    Record().recordProgress.Report(1, 3);
    EXPECT_EQ(value, 33);
}

} // namespace
} // namespace raw
