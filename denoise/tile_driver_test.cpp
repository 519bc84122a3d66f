/*
 * Tests how tiles are sized, how they join, and how they see pixels that are already overwritten.
 * The first test checks the sizes chosen for given pictures and processors. The second denoises a
 * picture once whole and once in tiles and compares the two at the seams. The third destroys each
 * tile after reading it and checks that later tiles still get the original surroundings.
 */
#include "denoise/tile_driver.h"

#include "denoise/image/original_pixels.h"
#include "denoise/image/tile_transfer.h"
#include "denoise/test_picture.h"
#include "denoise/tile_pipeline.h"

#include <gtest/gtest.h>

#include <vector>

using namespace denoise;

namespace {

// Every level of every channel is filtered, as by denoiser type 0.
Settings StrongSettings() {
    // A reduction of 204 of 256 removes about four fifths, and a gain of 307 amplifies detail by
    // about 1.2.
    GroupSettings group = {4, {256, 256, 256, 256}, {204, 204, 204, 204}, {307, 307, 307, 256}, {}};
    std::fill_n(group.mode, kScales, uint8_t(0x10));
    return {group, group};
}

// Averages the luminance difference over a strip of `columns` in every 64. The divisor fits only
// if the width is a multiple of 64 and the strip stays within its 64 columns.
double Difference(const TestPicture& a, const TestPicture& b, int firstColumn, int columns) {
    double sum = 0;
    for (int y = 0; y < a.image.height; ++y) {
        for (int x = firstColumn; x < a.image.width; x += 64) {
            for (int i = 0; i < columns; ++i)
                sum += std::abs(a.At(x + i, y) - b.At(x + i, y));
        }
    }
    return sum / (columns * (a.image.width / 64) * a.image.height);
}

} // namespace

TEST(Tiles, FitTheCaches) {
    const Settings settings = StrongSettings();
    const auto size = [&](Size image, int processors, int32_t format) {
        const Size tile = ChooseTileSize(image, processors, *FindFormat(format), settings);
        return std::pair(tile.width, tile.height);
    };
    // The height is divided by 4 to 25 and rounded up to 64; the width of 100 is rounded up to
    // 128.
    EXPECT_EQ(size({100, 100}, 4, 4), std::pair(128, 64));
    // However many processors there are, a tile has its smallest size.
    EXPECT_EQ(size({6000, 4000}, 64, 6), std::pair(64, 64));
    EXPECT_EQ(size({1, 100000}, 64, 6), std::pair(64, 64));
}

TEST(Tiles, LeaveNoBorders) {
    const TestPicture noisy = NoisyPicture(6, 512, 256, 8);
    const Settings settings = StrongSettings();
    NoiseConfig config;
    config.SetDefault();
    TestPicture whole = noisy, tiled = noisy;
    const ImageView source = ViewOf(noisy.image);
    // A single tile over the whole picture has no inner borders and serves as the reference.
    DenoiseTile(nullptr, source, ViewOf(whole.image), {0, 0, 512, 256}, config, settings);
    for (int top = 0; top < 256; top += 64) {
        for (int left = 0; left < 512; left += 64)
            DenoiseTile(nullptr, source, ViewOf(tiled.image), {left, top, left + 64, top + 64}, config,
                        settings);
    }
    // Columns 0 to 7 and 56 to 63 of each tile lie on the two sides of a vertical seam.
    EXPECT_LT(Difference(whole, tiled, 0, 8), 0.05);
    EXPECT_LT(Difference(whole, tiled, 56, 8), 0.05);
}

TEST(OriginalPixels, AreKeptAsLongAsTheyAreNeeded) {
    for (const int32_t format : {6, 10, 12}) {
        for (const Size size : {Size{900, 300}, {300, 900}}) {
            SCOPED_TRACE(testing::Message() << format << ": " << size.width << " x " << size.height);
            const TestPicture original = NoisyPicture(format, size.width, size.height, 20);
            TestPicture picture = original;
            const TileGrid grid = {size, {64, 64}, 64};
            // With room for one line of tiles.
            std::vector<uint8_t> memory(192 * 304 * 6 + 1000);
            OriginalPixels kept(PoolInit(memory.data(), memory.size()), ViewOf(picture.image), grid);
            const ImageView source = ViewOf(original.image);
            int tile = 0;
            while (tile < grid.Count()) {
                const int end = tile + kept.Prepare(tile);
                for (int i = tile; i < end; ++i) {
                    PyramidSet before(nullptr, source, source.format->type, grid.Tile(i), 64, 8, {1, 1});
                    PyramidSet now(nullptr, source, source.format->type, grid.Tile(i), 64, 8, {1, 1});
                    ImportTile(source, before);
                    ImportTile(kept.Pixels(), now);
                    for (int c = 0; c < 3; ++c) {
                        const Plane& plane = now.channels[c].lowPass[0];
                        const uint8_t* expected = before.channels[c].lowPass[0].data;
                        const size_t sampleBytes = BytesPerSample(plane.type);
                        for (int y = 0; y < plane.height; ++y) {
                            const size_t row = sampleBytes * y * plane.stride;
                            // Only the samples in use are compared, context included, not the rest
                            // of the stride.
                            ASSERT_EQ(memcmp(plane.data + row, expected + row, sampleBytes * plane.width), 0)
                                << "tile " << i << ", row " << y << ", channel " << c;
                        }
                        // Zeros go into the picture through ExportTile, so a later tile that read
                        // them instead of the kept originals would fail the comparison.
                        memset(plane.data, 0, sampleBytes * plane.stride * plane.height);
                    }
                    ExportTile(now, ViewOf(picture.image));
                }
                tile = end;
            }
        }
    }
}
