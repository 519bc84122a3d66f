/*
 * Runs the converters on tiny pictures whose bytes can be checked by hand. Reading goes through a
 * helper that converts a single pixel and compares it with a table of expected bytes. Writing
 * splits a padded layer of two by two pixels into planes, adds the mask, and then tries layouts
 * that pass through, are copied or are refused.
 */
#include "imaging/pixels/row_converters.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <vector>

namespace {

using Bytes = std::vector<uint8_t>;

// One pixel of a file, or nothing when the two do not fit.
Bytes Convert(int32_t model, int32_t bits, std::vector<Bytes> planes, int32_t layerBits,
              bool keepsPalette = false) {
    ImageInfo info{};
    info.colorModel = model;
    info.bits = bits;
    info.paletteCount = 2;
    // Entry 1 is pure blue; entry 0 stays black, as does everything from 2 on.
    info.palette[1] = {255, 0, 0, 0};
    RowFormat format{};
    format.rect = {0, 0, 1, 1};
    uint8_t* rows[8] = {};
    for (size_t i = 0; i < planes.size(); ++i)
        rows[i] = planes[i].data();
    // Room for one pixel of the widest format, 48 bits.
    uint8_t output[6];
    const uint8_t* pixel = ConvertFileRows(output, rows, layerBits, keepsPalette, info, format, 1);
    // The result may point into `planes`, so it is copied while that argument is still alive. An
    // empty result stands for null.
    return pixel ? Bytes(pixel, pixel + layerBits / 8) : Bytes{};
}

TEST(RowConverters, PixelsOfEveryKindOfFile) {
    // The high bytes of `wide` come second: 11, 12 and 13.
    const Bytes bgr{1, 2, 3}, wide{1, 11, 2, 12, 3, 13};
    const std::vector<Bytes> planes{{10}, {20}, {30}}, widePlanes{{1, 10}, {2, 20}, {3, 30}};
    // Expected greys follow GreyOf: blue 10, green 20, red 30 add up to 1435240, which is 21 after
    // the shift by 16, and pure blue gives 28.
    struct {
        int32_t model, bits;
        std::vector<Bytes> planes;
        int32_t layerBits;
        Bytes expected;
    } const cases[] = {
        {kColorPlanar, 8, planes, 24, {30, 20, 10}},
        {kColorPlanar, 8, planes, 48, {30, 30, 20, 20, 10, 10}},
        {kColorPlanar, 16, widePlanes, 24, {30, 20, 10}},
        {kColorPlanar, 16, widePlanes, 48, {3, 30, 2, 20, 1, 10}},
        {kColorPlanar, 24, {bgr}, 24, {3, 2, 1}},
        {kColorPlanar, 32, {{1, 2, 3, 4}}, 48, {3, 3, 2, 2, 1, 1}},
        {kColorPlanar, 8, planes, 8, {}},
        {kColorPlanar, 48, {wide}, 24, {}},
        {kColorRgb, 8, planes, 24, {10, 20, 30}},
        {kColorRgb, 16, widePlanes, 48, {1, 10, 2, 20, 3, 30}},
        {kColorRgb, 24, {{10, 20, 30}}, 8, {21}},
        {kColorRgb, 24, {bgr}, 24, bgr},
        {kColorRgb, 24, {bgr}, 48, {1, 1, 2, 2, 3, 3}},
        {kColorRgb, 32, {{1, 2, 3, 4}}, 24, bgr},
        {kColorRgb, 48, {wide}, 24, {11, 12, 13}},
        {kColorRgb, 48, {wide}, 48, wide},
        {kColorRgb, 48, {wide}, 8, {}},
        {kColorCmyk, 8, {{10}, {20}, {30}, {255}}, 24, {30, 20, 10}},
        {kColorCmyk, 8, {{10}, {20}, {30}, {0}}, 24, {0, 0, 0}},
        {kColorCmyk, 8, {{10}, {20}, {30}, {0}}, 48, {}},
        {kColorPalette, 8, {{1}}, 8, {28}},
        {kColorPalette, 8, {{1}}, 24, {255, 0, 0}},
        {kColorPalette, 8, {{1}}, 48, {255, 255, 0, 0, 0, 0}},
        {kColorPalette, 8, {{9}}, 24, {0, 0, 0}},
        {kColorPalette, 8, {{1}}, 16, {}},
        {kColorGrey, 8, {{7}}, 8, {7}},
        {kColorGrey, 8, {{7}}, 16, {7, 7}},
        {kColorGrey, 8, {{7}}, 24, {7, 7, 7}},
        {kColorGrey, 8, {{7}}, 48, {7, 7, 7, 7, 7, 7}},
        {kColorGrey, 16, {{0x34, 0x12}}, 8, {0x12}},
        {kColorGrey, 16, {{0x34, 0x12}}, 24, {0x12, 0x12, 0x12}},
        {kColorGrey, 16, {{0x34, 0x12}}, 48, {0x34, 0x12, 0x34, 0x12, 0x34, 0x12}},
        {3, 8, planes, 24, {}},
    };
    for (const auto& [model, bits, files, layerBits, expected] : cases)
        EXPECT_EQ(Convert(model, bits, files, layerBits), expected)
            << model << ", " << bits << " to " << layerBits;
    // With the palette kept, index 9 comes through although the palette has only two entries.
    EXPECT_EQ(Convert(kColorPalette, 8, {{9}}, 8, true), Bytes{9});
}

TEST(RowConverters, LayersSplitIntoPlanesWithTheirMask) {
    // Two rows of two pixels, 8 bytes apart: 6 bytes of colour, then 2 of padding.
    Bytes pixels{1, 2, 3, 4, 5, 6, 0, 0, 7, 8, 9, 10, 11, 12}, mask{50, 51, 52, 53};
    uint8_t* source[] = {pixels.data()};
    Bytes planes[4];
    uint8_t* rows[8] = {};
    for (int i = 0; i < 4; ++i) {
        // With 3 bytes from row to row, two rows of two samples need 3 + 2 = 5 bytes. The byte
        // between them must stay 0.
        planes[i].resize(5);
        rows[i] = planes[i].data();
    }
    const FilePlanes planar{rows, 4, 3, kColorPlanar, 8};
    ASSERT_EQ(SplitLayerRows(2, 2, source, 24, 8, planar), rows);
    StoreMaskRows(2, 2, mask.data(), 2, planar);
    // Plane 0 holds red, the third byte of each pixel.
    EXPECT_EQ(planes[0], (Bytes{3, 6, 0, 9, 12}));
    EXPECT_EQ(planes[2], (Bytes{1, 4, 0, 7, 10}));
    EXPECT_EQ(planes[3], (Bytes{50, 51, 0, 52, 53}));

    const FilePlanes interleaved{rows, 1, 8, kColorRgb, 24}, grey{rows, 2, 3, kColorGrey, 8};
    EXPECT_EQ(SplitLayerRows(2, 2, source, 24, 8, interleaved), source);
    // The rows are 6 bytes apart here but the file wants 8, and interleaved rows are not copied to
    // fit.
    EXPECT_EQ(SplitLayerRows(2, 2, source, 24, 6, interleaved), nullptr);
    EXPECT_EQ(SplitLayerRows(1, 2, source, 16, 2, grey), nullptr);
    EXPECT_EQ(SplitLayerRows(2, 2, source, 8, 8, grey), rows);
    // The first two bytes of each source row, now 3 bytes apart.
    EXPECT_EQ(planes[0], (Bytes{1, 2, 0, 7, 8}));
}

} // namespace
