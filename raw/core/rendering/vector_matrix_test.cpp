/*
 * Sends the same noise through the vector and the plain bodies of the colour scale and the
 * working-space stage, and demands identical samples from both.
 */
#include "raw/core/rendering/color_scale.h"
#include "raw/core/rendering/work_space.h"
#include "raw/test_picture.h"

#include <random>

namespace raw {
namespace {

using VectorBodies = PictureTest;

TEST_F(VectorBodies, GiveThePixelsOfThePlainOnes) {
    GiveSamples(0x16161616, 1, 1, 1);
    BuildColorScale(Context(), Record());
    // 36503 pixels are no multiple of the batch size, so a short batch is covered too.
    constexpr Size kSize = {211, 173};
    constexpr ClipLevels kClip = {9000, 12000, 7000};
    std::vector<uint16_t> noise(PixelCount(kSize) * kSamplesPerPixel);
    std::minstd_rand random;
    // Shifts by 0 to 7 bits mix dark samples with bright ones, some above the clip levels.
    for (uint16_t& sample : noise)
        sample = static_cast<uint16_t>(random()) >> random() % 8;

    const auto develop = [&](bool vectorBodies) {
        switches.vectorBodies = vectorBodies;
        std::vector<uint16_t> scaled = noise, encoded = noise;
        const PixelBlock image = {scaled.data(), kSize};
        ScaleColors(image, image, Record().scaleMatrix, kClip);
        ColorSpaceStage(Context(), Record(), {encoded.data(), kSize});
        return std::pair(scaled, encoded);
    };
    // 10900 lies just under the largest weight accepted, 10922.
    for (const int32_t weight : {1500, 10900, 90000}) { // the last is too large for the vector body
        Record().scaleMatrix[4] = weight;
        EXPECT_TRUE(develop(true) == develop(false)) << weight;
    }
}

} // namespace
} // namespace raw
