/*
 * Tests the tables by themselves and the estimate that fills them. The first tests set defaults
 * and scale them directly on a NoiseConfig. The others go through the public functions with a
 * handle, then read the handle's block either as bytes or as a NoiseConfig. The estimates run on
 * synthetic pictures whose noise is known, and they are held to ranges, not to exact amplitudes.
 */
#include "denoise/noise/noise_config.h"

#include "denoise/test_picture.h"

#include <gtest/gtest.h>

#include <array>

using namespace denoise;

namespace {

using Bytes = std::array<uint8_t, kNoiseConfigSize>;

// A copy, because the pointer leads to the handle's own block, which later calls may change.
Bytes BytesOf(DenoiseHandle* handle) {
    Bytes bytes;
    memcpy(bytes.data(), NRX_AccessNoiseConfig(handle), bytes.size());
    return bytes;
}

} // namespace

TEST(NoiseConfig, DefaultTables) {
    NoiseConfig config;
    config.SetDefault();
    for (int c = 0; c < 3; ++c) {
        ASSERT_EQ(config.TableCount(c), 4);
        const uint8_t* finest = config.Table(c, 0).amplitudes;
        EXPECT_EQ(finest[0], 73);
        // Places between the samples at 48 and 64 show that the curve itself is right, not only
        // the samples it goes through.
        EXPECT_EQ(finest[59], 112);
        EXPECT_EQ(finest[60], 113);
        EXPECT_EQ(finest[255], 29);
        EXPECT_EQ(*std::max_element(finest, finest + 256), 113);
        const uint8_t* coarsest = config.Table(c, 3).amplitudes;
        // Halfway between the samples at 96 and 112 the curve is at 8.5, which rounds up to 9. One
        // step further it is below that.
        EXPECT_EQ(coarsest[104], 9);
        EXPECT_EQ(coarsest[105], 8);
    }
}

TEST(NoiseConfig, ScalingRoundsAndSaturates) {
    // In turn: nothing is lifted by a gain above 256, stays nothing at 256, is rounded, is held at
    // 255 where 500 would come out, and is wiped out by a gain of 0.
    const struct {
        uint8_t before;
        int32_t gain;
        uint8_t after;
    } cases[] = {{0, 307, 1}, {0, 256, 0}, {200, 307, 240}, {250, 512, 255}, {100, 0, 0}};
    for (const auto& scaled : cases) {
        NoiseConfig config;
        config.SetDefault();
        config.Amplitudes(1, 2)[9] = scaled.before;
        // One gain for each of the four tables. Only table 2 is looked at, so the others are left
        // at 256.
        const int32_t gains[] = {256, 256, scaled.gain, 256};
        config.Scale(1, gains);
        EXPECT_EQ(config.Table(1, 2).amplitudes[9], scaled.after);
    }
}

TEST(NoiseConfig, IsKeptAndLoadedByHosts) {
    const Handle first = MakeHandle(), second = MakeHandle();
    const TestPicture picture = NoisyPicture(10, 200, 200, 8);
    ASSERT_EQ(NRX_NoiseConfigFromImage(first.get(), &picture.image), 0);
    // Taken before anything is damaged, and the measure for all that follows.
    const Bytes kept = BytesOf(first.get());
    ASSERT_EQ(NRX_NoiseConfigFromMemory(second.get(), kept.data()), 0);
    EXPECT_EQ(BytesOf(second.get()), kept);

    // Offsets are computed anew; anything else that is damaged is refused and changes nothing.
    for (const int word : {0, 1, 2, 3, 5, 7, 8, 9, 10}) {
        SCOPED_TRACE(word);
        Bytes damaged = kept;
        // Words 0 and 1 are the header, 2 to 7 the offset and count of each channel, and 8 to 10
        // the first table's length, shift and offset. The value written is larger than any count,
        // length or shift that is accepted.
        memset(&damaged[4 * word], 0x77, 4);
        const bool isOffset = word == 0 || word == 2 || word == 10;
        EXPECT_EQ(NRX_NoiseConfigFromMemory(second.get(), damaged.data()), isOffset ? 0 : kDenoiseBadRecord);
        // Holds in both cases: a wrong offset is replaced by the computed one, and a refused block
        // leaves the former one in place.
        EXPECT_EQ(BytesOf(second.get()), kept);
    }

    // A picture with full colour needs a table more for it.
    TestPicture full = NoisyPicture(4, 64, 64, 8);
    // The block was made from a picture with subsampled colour and so has three tables for each
    // colour channel.
    EXPECT_EQ(NRX_Denoise(second.get(), &full.image, &full.image, nullptr, nullptr), kDenoiseBadRecord);
    EXPECT_EQ(NRX_NoiseConfigFromMemory(nullptr, kept.data()), kDenoiseBadRecord);
    EXPECT_EQ(NRX_AccessNoiseConfig(nullptr), nullptr);
}

TEST(NoiseEstimate, GrowsWithTheNoise) {
    // Below any amplitude, so that even 0 for the picture without noise counts as growth.
    int previous = -1;
    for (const double sigma : {0.0, 4.0, 8.0}) {
        const Handle handle = MakeHandle();
        const TestPicture picture = NoisyPicture(6, 640, 480, sigma);
        ASSERT_EQ(NRX_NoiseConfigFromImage(handle.get(), &picture.image), 0);
        const auto* config = static_cast<const NoiseConfig*>(NRX_AccessNoiseConfig(handle.get()));
        EXPECT_EQ(config->Table(0, 3).shift, 3);
        const int amplitude = config->Table(0, 0).amplitudes[kDark];
        EXPECT_GT(amplitude, previous);
        previous = amplitude;
    }
    // The finest level holds a good part of the variance of the luminance noise.
    EXPECT_GT(previous, 10);
    // The last sigma is 8, a variance of 64, so the bounds are about a sixth and five eighths of
    // it.
    EXPECT_LT(previous, 40);
}

TEST(NoiseEstimate, ASmallFlatPictureHasNone) {
    // Being one colour throughout, it looks like border from every side, but a border wider than a
    // sixth isn't cut off. The whole picture is therefore measured.
    TestPicture picture(kDenoiseYCbCr444, 48, 14);
    memset(picture.image.pixels, 128, picture.Bytes());
    const Handle handle = MakeHandle();
    ASSERT_EQ(NRX_NoiseConfigFromImage(handle.get(), &picture.image), 0);
    const auto* config = static_cast<const NoiseConfig*>(NRX_AccessNoiseConfig(handle.get()));
    EXPECT_EQ(config->Table(0, 0).amplitudes[128], 0);
}

// Lays a strong texture under noise of a known strength. The gravel leaves the lowest 32 rows
// quiet, while the rock covers every row but in grains of 4 by 4 pixels. The noise has a variance
// of 36, and the estimate must lie between 7 and 36, far below the texture's 144 or 900.
TEST(NoiseEstimate, TellsTextureFromNoise) {
    constexpr int kWidth = 512, kHeight = 512, kSigma = 6;
    const struct {
        const char* texture;
        int grain, sigma, rows;
        bool inColour;
    } cases[] = {{"gravel nearly everywhere", 1, 2 * kSigma, kHeight * 15 / 16, false},
                 {"rock everywhere", 4, 5 * kSigma, kHeight, true}};
    for (const auto& textured : cases) {
        SCOPED_TRACE(textured.texture);
        TestPicture picture(kDenoiseYCbCr444, kWidth, kHeight);
        // A fixed seed gives the same picture in every run.
        std::mt19937 random(3);
        std::normal_distribution<double> normal;
        std::vector<double> grains(kWidth * kHeight);
        for (double& grain : grains)
            grain = textured.sigma * normal(random);
        for (int y = 0; y < kHeight; ++y) {
            auto* row = static_cast<uint8_t*>(picture.image.pixels) + y * picture.image.stride;
            for (int x = 0; x < kWidth; ++x) {
                // One value for each square of pixels: with a grain of 4, column 9 of row 5 takes
                // number 1 * 512 + 2 = 514.
                const double grain =
                    y < textured.rows ? grains[y / textured.grain * kWidth + x / textured.grain] : 0;
                // Limited before the conversion, as a strong grain can leave the range of a byte.
                row[3 * x] =
                    static_cast<uint8_t>(std::clamp(128 + grain + kSigma * normal(random), 0.0, 255.0));
                // The colour gets noise but no grain, so there the two can be told apart.
                for (int c = 1; c < 3; ++c)
                    row[3 * x + c] =
                        static_cast<uint8_t>(128 + (textured.inColour ? kSigma * normal(random) : 0));
            }
        }
        const Handle handle = MakeHandle();
        ASSERT_EQ(NRX_NoiseConfigFromImage(handle.get(), &picture.image), 0);
        const auto* config = static_cast<const NoiseConfig*>(NRX_AccessNoiseConfig(handle.get()));
        const int amplitude = config->Table(0, 0).amplitudes[128];
        EXPECT_GT(amplitude, kSigma * kSigma / 5);
        EXPECT_LT(amplitude, kSigma * kSigma);
    }
}

// Bright places lose part of their noise at white. Here 255 is four sigmas above the mean, so
// little is cut off, and the amplitude at 235 must exceed about a third of the variance of 25.
TEST(NoiseEstimate, WorksOnSnow) {
    TestPicture picture(kDenoiseYCbCr444, 256, 256);
    std::mt19937 random(3);
    std::normal_distribution<double> noise(235, 5);
    // Counts bytes across rows, so luminance is at every third byte only if the stride is a
    // multiple of 3.
    for (int i = 0; i < 256 * picture.image.stride; ++i)
        static_cast<uint8_t*>(picture.image.pixels)[i] =
            i % 3 ? 128 : static_cast<uint8_t>(std::min(noise(random), 255.0));
    const Handle handle = MakeHandle();
    ASSERT_EQ(NRX_NoiseConfigFromImage(handle.get(), &picture.image), 0);
    const auto* config = static_cast<const NoiseConfig*>(NRX_AccessNoiseConfig(handle.get()));
    EXPECT_GT(config->Table(0, 0).amplitudes[235], 8);
}
