/*
 * Takes noisy pictures apart into pyramids and puts them together again, and expects the very same
 * samples. Each tile gets its own set, is imported, decomposed, rebuilt and exported, so import
 * and export are tested along with the two pyramid steps. A second test feeds in a constant
 * picture and a third calls the mirroring directly on one row.
 */
#include "denoise/image/pyramid.h"

#include "denoise/image/tile_transfer.h"
#include "denoise/test_picture.h"

#include <gtest/gtest.h>

using namespace denoise;

TEST(Pyramid, RebuildsWhatItTookApart) {
    for (const int32_t format : {4, 6, 10, 13}) {
        SCOPED_TRACE(format);
        const TestPicture picture = NoisyPicture(format, 200, 150, 5);
        const ImageView view = ViewOf(picture.image);
        TestPicture copy(format, 200, 150);
        for (int top = 0; top < 150; top += 64) {
            // The last tiles start at 192 and 128 and reach beyond the picture, which ends at 200
            // and 150.
            for (int left = 0; left < 200; left += 64) {
                PyramidSet set(nullptr, view, view.format->type, {left, top, left + 64, top + 64}, 64, 8,
                               {4, format == 4 || format == 6 ? 4 : 3});
                ImportTile(view, set);
                for (ChannelPyramid& channel : set.channels) {
                    Decompose(channel);
                    // The coarsest level keeps its low pass, so rebuilding starts one level above
                    // it and goes finer, each level using the one just rebuilt.
                    for (int i = channel.levels - 2; i >= 0; --i)
                        ReconstructLevel(channel, i);
                }
                ExportTile(set, ViewOf(copy.image));
            }
        }
        for (int y = 0; y < 150; ++y) {
            for (int x = 0; x < 200; ++x) {
                for (int c = 0; c < 3; ++c)
                    ASSERT_EQ(copy.At(x, y, c), picture.At(x, y, c)) << x << ", " << y;
            }
        }
    }
}

TEST(Pyramid, KeepsAConstant) {
    const TestPicture picture = NoisyPicture(4, 64, 64, 0);
    const ImageView view = ViewOf(picture.image);
    PyramidSet set(nullptr, view, SampleType::kU8, {0, 0, 64, 64}, 64, 8, {4, 4});
    ImportTile(view, set);
    Decompose(set.channels[1]);
    // Taking the margins off the coordinates makes the loops cover the margins as well as the
    // inner region.
    for (const Plane& plane : {set.channels[1].lowPass[3], set.channels[1].detail[0]}) {
        for (int y = 0; y < plane.height; ++y) {
            for (int x = 0; x < plane.width; ++x)
                ASSERT_EQ(*plane.Inner<uint8_t>(x - plane.margins.left, y - plane.margins.top),
                          plane.type == SampleType::kU8 ? 128 : 0);
        }
    }
}

TEST(Planes, MirrorBackAndForthInSmallPictures) {
    uint8_t samples[16] = {0, 0, 0, 0, 0, 1, 2, 3};
    Plane plane;
    plane.data = samples;
    plane.width = plane.stride = 16;
    plane.height = 1;
    // Three samples from column 5 on have to fill five places before them and eight behind. The
    // edge sample isn't doubled, so the pattern repeats every four.
    MirrorExtend(plane, {5, 0, 8, 1});
    const uint8_t expected[] = {2, 1, 2, 3, 2, 1, 2, 3, 2, 1, 2, 3, 2, 1, 2, 3};
    EXPECT_EQ(memcmp(samples, expected, 16), 0);
}
