/*
 * Checks the denoiser through its exported functions, on pictures made in memory. The usual path
 * is to build a noisy picture, copy it so that the output has the same size and format, make a
 * handle, denoise, and measure both pictures. Quality is judged by deviations, column means or the
 * squared error against a known ramp; sameness between separate and in-place runs, threads and
 * memory sources is judged byte for byte. Other tests cover error codes, tuner defaults and
 * limits, progress and stopping. The recorded progress reports are global, so a run that looks at
 * them has to start with an empty list.
 */
#include "denoise/denoise.h"

#include "denoise/test_picture.h"

#include <gmock/gmock.h>

#include <functional>
#include <thread>
#include <vector>

using namespace denoise;
using testing::Each;
using testing::ElementsAre;

namespace {

// Standard deviation of one channel in one pass: the root of the mean square less the squared
// mean. Samples 10 and 14 give 148 - 144 = 4, and so 2. Right and bottom lie outside the area, and
// an empty area would divide by zero.
double Deviation(const TestPicture& picture, const Rect& area, int channel = 0) {
    double sum = 0, squares = 0;
    for (int y = area.top; y < area.bottom; ++y) {
        for (int x = area.left; x < area.right; ++x) {
            const double value = picture.At(x, y, channel);
            sum += value;
            squares += value * value;
        }
    }
    const double count = double(area.right - area.left) * (area.bottom - area.top);
    return std::sqrt(squares / count - sum / count * (sum / count));
}

// Average of channel 0 over a half-open area. The tests use it on areas one column wide, where 140
// rows average the noise away and leave the height of an edge.
double Mean(const TestPicture& picture, const Rect& area) {
    double sum = 0;
    for (int y = area.top; y < area.bottom; ++y) {
        for (int x = area.left; x < area.right; ++x)
            sum += picture.At(x, y);
    }
    return sum / (double(area.right - area.left) * (area.bottom - area.top));
}

// Global, since the callback's user pointer already carries the stop limit. It needs no lock, as
// the callback runs on the thread of the test.
std::vector<int32_t> percents;

// Answers 0 to go on, or 7 when the number of reports reaches the one stopAfter points to; null
// never stops. The 7 is positive, so it can't be mistaken for a negative error code when it comes
// back as the result.
int32_t NoteProgress(int32_t percent, int32_t, void* stopAfter) {
    percents.push_back(percent);
    return stopAfter && percents.size() == *static_cast<size_t*>(stopAfter) ? 7 : 0;
}

} // namespace

TEST(Denoise, NoiseFallsAndEdgesStay) {
    for (const int32_t format : {4, 6, 10}) {
        for (int type = 0; type <= 7; ++type) {
            SCOPED_TRACE(testing::Message() << "format " << format << ", type " << type);
            const TestPicture noisy = NoisyPicture(format, 384, 256, 8);
            TestPicture clean = noisy;
            const Handle handle = MakeHandle();
            NRX_SetDenoiserType(handle.get(), type);
            ASSERT_EQ(NRX_Denoise(handle.get(), &noisy.image, &clean.image, nullptr, nullptr), 0);
            const Rect flat = {20, 20, 160, 160};
            // The limits are ratios to the noisy picture, which lets one test serve 8-bit and
            // 16-bit formats. Channel 1 is measured too, because luminance and chrominance are
            // tuned separately.
            EXPECT_LT(Deviation(clean, flat), Deviation(noisy, flat) / 3);
            EXPECT_LT(Deviation(clean, flat, 1), Deviation(noisy, flat, 1) / 3);
            // From the column beside the edge to its other side.
            const double height = Mean(clean, {193, 20, 194, 160}) - Mean(clean, {190, 20, 191, 160});
            // Smoothing across the edge would bring columns 190 and 193 closer together; at most a
            // tenth of the height may go.
            EXPECT_GT(height, 0.9 * (kBright - kDark));
            // The opposite demand: this area must keep a deviation of 18, so a filter that merely
            // smooths everything passes the noise check and fails here.
            EXPECT_GT(Deviation(clean, {200, 200, 360, 250}), 0.9 * 20);
        }
    }
}

TEST(Denoise, EveryTunerLevelKeepsEdges) {
    // Numbered like the selectors of NRX_SetTunerLevel, so the order matters.
    enum { kBoost, kNoise, kReduction };
    // The limits follow the tuners: boost 0 may leave 0.3 of the noise but boost 100 as much as
    // 0.6, and reduction 100 may leave only 0.2. Each case makes a new handle, so the tuners it
    // doesn't name keep their initial levels.
    const struct {
        int32_t selector, level;
        double left; // of the noise's deviation
    } cases[] = {{kBoost, 0, 0.3},   {kBoost, 100, 0.6},     {kNoise, 30, 0.7},
                 {kNoise, 100, 0.3}, {kReduction, 40, 0.75}, {kReduction, 100, 0.2}};
    const TestPicture noisy = NoisyPicture(6, 384, 256, 8);
    for (const int32_t type : {0, 2}) {
        for (const auto& tuner : cases) {
            SCOPED_TRACE(testing::Message()
                         << "type " << type << ", " << tuner.selector << " " << tuner.level);
            TestPicture clean = noisy;
            const Handle handle = MakeHandle();
            NRX_SetDenoiserType(handle.get(), type);
            for (const int32_t group : {0, 1})
                NRX_SetTunerLevel(handle.get(), tuner.level, group, tuner.selector);
            ASSERT_EQ(NRX_Denoise(handle.get(), &noisy.image, &clean.image, nullptr, nullptr), 0);
            const Rect flat = {20, 20, 160, 160};
            EXPECT_LT(Deviation(clean, flat), tuner.left * Deviation(noisy, flat));
            const double height = Mean(clean, {193, 20, 194, 160}) - Mean(clean, {190, 20, 191, 160});
            EXPECT_GT(height, 0.9 * (kBright - kDark));
            EXPECT_GT(Deviation(clean, {200, 200, 360, 250}), 0.9 * 20);
        }
    }
}

// One result goes to separate memory; then four threads denoise copies in place, each with its own
// handle, and must match it exactly. Equal pictures on one machine are cut into equal tiles, so
// comparing bytes is fair.
TEST(Denoise, InPlaceAgainAndBesideOthersGivesTheSameBytes) {
    const TestPicture noisy = NoisyPicture(6, 700, 330, 10);
    const Handle handle = MakeHandle();
    TestPicture expected = noisy;
    ASSERT_EQ(NRX_Denoise(handle.get(), &noisy.image, &expected.image, nullptr, nullptr), 0);

    std::vector<std::thread> callers;
    // Not a vector of bool, whose entries share bytes: threads that write neighbouring ones would
    // race. The vector mustn't grow while the threads hold references to its elements.
    std::vector<int> same(4);
    for (int& result : same) {
        callers.emplace_back([&] {
            const Handle own = MakeHandle();
            TestPicture picture = noisy;
            result = NRX_Denoise(own.get(), &picture.image, &picture.image, nullptr, nullptr) == 0 &&
                     picture == expected;
        });
    }
    for (std::thread& caller : callers)
        caller.join();
    EXPECT_THAT(same, Each(1));
}

TEST(Denoise, EveryFormatAndSmallSizes) {
    for (const int32_t format : {1, 2, 4, 6, 7, 8, 9, 10, 12, 13}) {
        // In 2 x 2 a 4:2:0 picture has a single Cb and Cr, and 262 is no multiple of 8 or 64, so
        // blocks and tiles don't come out even. All sizes are even because subsampled formats
        // refuse odd ones.
        for (const Size size : {Size{2, 2}, {16, 2}, {8, 130}, {262, 70}}) {
            SCOPED_TRACE(testing::Message() << format << ": " << size.width << " x " << size.height);
            const TestPicture noisy = NoisyPicture(format, size.width, size.height, 6);
            TestPicture separate = noisy, inPlace = noisy;
            const Handle handle = MakeHandle();
            EXPECT_EQ(NRX_Denoise(handle.get(), &noisy.image, &separate.image, nullptr, nullptr), 0);
            EXPECT_EQ(NRX_Denoise(handle.get(), &inPlace.image, &inPlace.image, nullptr, nullptr), 0);
            // If a tile read samples that another tile had already replaced, the in-place result
            // would differ.
            EXPECT_TRUE(separate == inPlace);
        }
    }
}

TEST(Denoise, WorksWithinAPool) {
    for (const int32_t format : {4, 6, 9, 10}) {
        SCOPED_TRACE(format);
        const TestPicture noisy = NoisyPicture(format, 600, 400, 8);
        std::vector<uint8_t> memory(34'680'000);
        DenoisePool* pool = PoolInit(memory.data(), memory.size());
        {
            // The inner scope releases both handles before the pool is examined. A handle still
            // open would keep a part of the pool, and the allocation of nearly all of it would
            // fail.
            const Handle inPool = MakeHandle(pool), onHeap = MakeHandle();
            TestPicture first = noisy, second = noisy;
            EXPECT_EQ(NRX_Denoise(inPool.get(), &first.image, &first.image, nullptr, nullptr), 0);
            EXPECT_EQ(NRX_Denoise(onHeap.get(), &second.image, &second.image, nullptr, nullptr), 0);
            EXPECT_TRUE(first == second);
        }
        // Everything came back: the pool is one free block again.
        EXPECT_NE(PoolBlockAlloc(pool, memory.size() - 32), nullptr);
    }
    std::vector<uint8_t> memory(100'000);
    // The handle itself still fits into this pool: a null handle would give kDenoiseBadRecord. The
    // shortage has to appear during the work and come back as a code.
    const Handle handle = MakeHandle(PoolInit(memory.data(), memory.size()));
    TestPicture picture = NoisyPicture(4, 600, 400, 8);
    EXPECT_EQ(NRX_Denoise(handle.get(), &picture.image, &picture.image, nullptr, nullptr),
              kDenoiseOutOfMemory);
}

TEST(Denoise, NeedsNoRoomForAllProcessors) {
    const TestPicture noisy = NoisyPicture(4, 600, 400, 8);
    TestPicture expected = noisy, picture = noisy;
    // Little more than the 720,000 bytes of the picture's own samples, 600 x 400 x 3. The run in
    // the pool must get by with that and still give the heap's bytes.
    std::vector<uint8_t> memory(900'000);
    const Handle onHeap = MakeHandle(), inPool = MakeHandle(PoolInit(memory.data(), memory.size()));
    // With a configuration set, nothing is estimated from the picture, so only the filtering has
    // to fit into the pool.
    for (DenoiseHandle* handle : {onHeap.get(), inPool.get()})
        NRX_SetDefaultNoiseConfig(handle);
    EXPECT_EQ(NRX_Denoise(onHeap.get(), &expected.image, &expected.image, nullptr, nullptr), 0);
    EXPECT_EQ(NRX_Denoise(inPool.get(), &picture.image, &picture.image, nullptr, nullptr), 0);
    EXPECT_TRUE(picture == expected);
}

TEST(Denoise, StrongNoiseFalls) {
    for (const double sigma : {20.0, 30.0, 40.0}) {
        // Noise of the luminance alone.
        TestPicture noisy(kDenoiseYCbCr444, 384, 256);
        std::mt19937 random(5);
        std::normal_distribution<double> noise(128, sigma);
        auto* samples = static_cast<uint8_t*>(noisy.image.pixels);
        // Every third byte is luminance, the others stay at the neutral 128. Clamping comes before
        // the cast, since converting a double outside the range of uint8_t is undefined.
        for (size_t i = 0; i < noisy.Bytes(); ++i)
            samples[i] = i % 3 ? 128 : static_cast<uint8_t>(std::clamp(noise(random), 0.0, 255.0));
        TestPicture clean = noisy;
        ASSERT_EQ(NRX_Denoise(MakeHandle().get(), &noisy.image, &clean.image, nullptr, nullptr), 0);
        const Rect all = {0, 0, 384, 256};
        EXPECT_LT(Deviation(clean, all), Deviation(noisy, all) / 2) << sigma;
    }
}

// As where it leaves the range of the samples and is cut off.
TEST(Denoise, StrongNoiseFallsThoughSomePlacesHaveLess) {
    constexpr int kWidth = 384, kHeight = 256, kQuietRows = 64;
    TestPicture noisy(kDenoiseYCbCr444, kWidth, kHeight);
    std::mt19937 random(5);
    std::normal_distribution<double> noise(0, 40);
    auto* samples = static_cast<uint8_t*>(noisy.image.pixels);
    // A ramp over the columns from 0 to 383 * 2 / 3 = 255, so the noise is cut off near both ends.
    const auto level = [](int pixel) { return pixel % kWidth * 2 / 3; };
    for (int i = 0; i < kWidth * kHeight; ++i) {
        // The first 64 rows get a deviation of 10, the others 40. An estimate taken from the quiet
        // rows alone would leave the strong noise standing.
        const double share = i / kWidth < kQuietRows ? 0.25 : 1;
        samples[3 * i] = static_cast<uint8_t>(std::clamp(level(i) + share * noise(random), 0.0, 255.0));
        samples[3 * i + 1] = samples[3 * i + 2] = 128;
    }
    TestPicture clean = noisy;
    ASSERT_EQ(NRX_Denoise(MakeHandle().get(), &noisy.image, &clean.image, nullptr, nullptr), 0);
    // Measured against the ramp, because a deviation would count the ramp itself as noise. The
    // errors are squared, so a limit of 0.6 means about 0.77 of the amplitude.
    const auto error = [&](const TestPicture& picture) {
        double sum = 0;
        for (int i = 0; i < kWidth * kHeight; ++i)
            sum += std::pow(static_cast<const uint8_t*>(picture.image.pixels)[3 * i] - level(i), 2);
        return sum;
    };
    EXPECT_LT(error(clean), error(noisy) * 0.6);
}

TEST(Denoise, StrongNoiseFallsBesidePlainAreas) {
    constexpr int kWidth = 384, kHeight = 256;
    // Compares the distance to the nearest border with the width, which is captured by value
    // because the inner lambda outlives the call.
    const auto isInFrame = [](int width) {
        return [=](int x, int y) { return std::min({x, y, kWidth - 1 - x, kHeight - 1 - y}) < width; };
    };
    const struct {
        const char* name;
        std::function<bool(int x, int y)> isPlain;
        unsigned levels = 1; // of which it has all
    } cases[] = {{"a thin frame", isInFrame(5)},
                 {"a frame", isInFrame(40)},
                 {"a scan's frame", isInFrame(40), 5},
                 {"a caption", [](int, int y) { return y < 40; }},
                 {"labels", [](int x, int y) { return x % 64 > 40 && y % 64 > 20; }, 3},
                 {"a sky", [](int x, int y) { return y < 30 + 29 * std::sin(x * 0.05); }}};
    for (const auto& [name, isPlain, levels] : cases) {
        TestPicture noisy(kDenoiseYCbCr444, kWidth, kHeight), clean = noisy;
        std::mt19937 random(5);
        std::normal_distribution<double> noise(0, 40);
        auto* samples = static_cast<uint8_t*>(noisy.image.pixels);
        memset(samples, 128, noisy.Bytes());
        for (int y = 0; y < kHeight; ++y) {
            // With one level, random() % 1 is 0 and the place is a constant 128; five levels give
            // 128 to 132. Elsewhere the brightness is the row number plus noise.
            for (int x = 0; x < kWidth; ++x)
                samples[3 * (y * kWidth + x)] = static_cast<uint8_t>(
                    isPlain(x, y) ? 128 + random() % levels : std::clamp(y + noise(random), 0.0, 255.0));
        }
        ASSERT_EQ(NRX_Denoise(MakeHandle().get(), &noisy.image, &clean.image, nullptr, nullptr), 0);
        // The levels change from row to row.
        const Rect row = {50, kHeight / 2, kWidth - 50, kHeight / 2 + 1};
        // Row 128 is clear of plain places in every case: it is measured from 50 pixels inside
        // where frames end at 40, caption and sky end above row 60, and labels need y % 64 above
        // 20, which is 0 here.
        EXPECT_LT(Deviation(clean, row), Deviation(noisy, row) * 0.6) << name;
    }
}

TEST(Denoise, ReportsProgressAndStops) {
    const Handle handle = MakeHandle();
    NRX_SetDefaultNoiseConfig(handle.get());
    const int processors = static_cast<int>(std::thread::hardware_concurrency());
    TestPicture picture = NoisyPicture(6, 128 * processors, 128, 8);
    percents.clear();
    EXPECT_EQ(NRX_Denoise(handle.get(), &picture.image, &picture.image, NoteProgress, nullptr), 0);
    ASSERT_GE(percents.size(), 2u);
    EXPECT_TRUE(std::is_sorted(percents.begin(), percents.end()));
    EXPECT_EQ(percents.back(), 100);

    percents.clear();
    size_t stopAfter = 1;
    EXPECT_EQ(NRX_Denoise(handle.get(), &picture.image, &picture.image, NoteProgress, &stopAfter), 7);
    // A stopped run still ends with a report of 100. The callback answers 0 to it, as two reports
    // no longer equal stopAfter, but the earlier 7 stays the result.
    EXPECT_THAT(percents, ElementsAre(testing::Lt(100), 100));
}

TEST(Denoise, AnswersBadCallsWithTheirCode) {
    const Handle handle = MakeHandle();
    TestPicture picture = NoisyPicture(6, 64, 64, 8), other = NoisyPicture(6, 64, 62, 8);
    const TestPicture before = picture;
    DenoiseImage* image = &picture.image;
    // For NRX_Denoise a missing handle is a bad record; the tuner functions answer
    // kDenoiseNoHandle instead.
    EXPECT_EQ(NRX_Denoise(nullptr, image, image, nullptr, nullptr), kDenoiseBadRecord);
    EXPECT_EQ(NRX_Denoise(handle.get(), nullptr, image, nullptr, nullptr), kDenoiseBadRecord);
    EXPECT_EQ(NRX_Denoise(handle.get(), &other.image, image, nullptr, nullptr), kDenoiseBadRecord);
    DenoiseImage odd = TestPicture(10, 64, 64).image;
    odd.height = 63;
    EXPECT_EQ(NRX_Denoise(handle.get(), &odd, &odd, nullptr, nullptr), kDenoiseOddSize);
    EXPECT_EQ(NRX_NoiseConfigFromImage(handle.get(), &odd), kDenoiseOddSize);
    DenoiseImage unknown = *image;
    unknown.format = 3;
    EXPECT_EQ(NRX_Denoise(handle.get(), &unknown, &unknown, nullptr, nullptr), kDenoiseBadFormat);
    // This comes last because the handle keeps the type, and later calls would fail on it.
    NRX_SetDenoiserType(handle.get(), 16);
    EXPECT_EQ(NRX_Denoise(handle.get(), image, image, nullptr, nullptr), kDenoiseBadFilter);
    EXPECT_TRUE(picture == before);
}

TEST(Denoise, TunerLevels) {
    const Handle handle = MakeHandle();
    EXPECT_EQ(NRX_AccessNoiseConfig(handle.get()), nullptr);
    // The setter answers the previous value, which shows that a new handle starts with type 2.
    EXPECT_EQ(NRX_SetDenoiserType(handle.get(), 0), 2);
    // The last row asks for selector 3, which doesn't exist: it must answer 0 each time and store
    // nothing. An initial level of 0 therefore marks that row in the checks below.
    const struct {
        int32_t group, selector, initial;
    } levels[] = {{0, 0, 20}, {0, 1, 50}, {0, 2, 80}, {1, 0, 20}, {1, 1, 50}, {1, 2, 90}, {0, 3, 0}};
    for (const auto& level : levels) {
        EXPECT_EQ(NRX_SetTunerLevel(handle.get(), 33, level.group, level.selector), level.initial);
        EXPECT_EQ(NRX_SetTunerLevel(handle.get(), 33, level.group, level.selector), level.initial ? 33 : 0);
        EXPECT_EQ(NRX_InchingTunerLevel(handle.get(), 5, level.group, 3, level.selector), 0);
        EXPECT_EQ(NRX_InchingTunerLevel(handle.get(), 5, level.group, 3, level.selector),
                  level.initial ? 5 : 0);
        EXPECT_EQ(NRX_InchingTunerLevel(handle.get(), 5, level.group, 4, level.selector), 0);
    }
    EXPECT_EQ(NRX_SetTunerLevel(nullptr, 33, 0, 0), kDenoiseNoHandle);
    // The selector is judged before the handle, so an unknown one gives 0 even without a handle.
    EXPECT_EQ(NRX_SetTunerLevel(nullptr, 33, 0, 3), 0);

    // No reduction leaves the samples as they are, but for the boosted detail.
    TestPicture picture = NoisyPicture(6, 100, 100, 8);
    const TestPicture before = picture;
    // Clears the levels of 33 and 5 that the checks above left in the handle. The noise level may
    // stay, since with no reduction it changes nothing.
    for (const int32_t group : {0, 1}) {
        for (int scale = 0; scale < 4; ++scale) {
            for (int selector = 0; selector < 3; ++selector)
                NRX_InchingTunerLevel(handle.get(), 0, group, scale, selector);
        }
        NRX_SetTunerLevel(handle.get(), 0, group, 0);
        NRX_SetTunerLevel(handle.get(), 0, group, 2);
    }
    EXPECT_EQ(NRX_Denoise(handle.get(), &picture.image, &picture.image, nullptr, nullptr), 0);
    EXPECT_TRUE(picture == before);

    // Levels far outside their range do no harm.
    for (const int32_t level : {INT32_MIN, INT32_MAX}) {
        // Only the result code is checked here. INT32_MIN has no positive counterpart, so it would
        // expose careless arithmetic with levels.
        for (const int32_t selector : {0, 1, 2})
            NRX_SetTunerLevel(handle.get(), level, 0, selector);
        EXPECT_EQ(NRX_Denoise(handle.get(), &picture.image, &picture.image, nullptr, nullptr), 0);
    }
}
