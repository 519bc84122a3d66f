/*
 * Checks the region functions through their handles, as a caller would. The tests cover combining,
 * open edges, round corners and fill rules, by looking at kinds, bounding boxes, single points and
 * the exported rectangles. Each test frees the regions it creates with DeleteObject.
 */
#include "platform/drawing/drawing_objects.h"
#include "platform/drawing/regions.h"

#include <gtest/gtest.h>

#include <cstring>
#include <vector>

// The squares overlap in 5 to 10, so RGN_DIFF leaves an L, which is complex though its box is the
// full 0 to 10. One target serves all modes, as each call replaces its pixels.
TEST(Regions, CombineToTheExpectedKindAndBox) {
    const struct {
        int mode, kind;
        RECT box;
    } cases[] = {{RGN_AND, SIMPLEREGION, {5, 5, 10, 10}},
                 {RGN_OR, COMPLEXREGION, {0, 0, 15, 15}},
                 {RGN_XOR, COMPLEXREGION, {0, 0, 15, 15}},
                 {RGN_DIFF, COMPLEXREGION, {0, 0, 10, 10}},
                 {RGN_COPY, SIMPLEREGION, {0, 0, 10, 10}}};
    const HRGN a = CreateRectRgn(10, 10, 0, 0); // corners in any order
    const HRGN b = CreateRectRgn(5, 5, 15, 15);
    const HRGN target = CreateRectRgn(0, 0, 0, 0);
    RECT box;
    EXPECT_EQ(GetRgnBox(target, &box), NULLREGION);
    for (const auto& expected : cases) {
        EXPECT_EQ(CombineRgn(target, a, b, expected.mode), expected.kind);
        EXPECT_EQ(GetRgnBox(target, &box), expected.kind);
        EXPECT_EQ(std::memcmp(&box, &expected.box, sizeof box), 0) << "mode " << expected.mode;
    }
    // Here a is the target and both sources at once; this empties it, so it comes after the loop.
    EXPECT_EQ(CombineRgn(a, a, a, RGN_XOR), NULLREGION);
    DeleteObject(target);
    EXPECT_EQ(CombineRgn(target, a, b, RGN_OR), ERROR) << "a freed region is refused";
    DeleteObject(a);
    DeleteObject(b);
}

TEST(Regions, LeaveTheRightAndBottomEdgesOut) {
    const HRGN region = CreateRectRgn(2, 2, 4, 4);
    EXPECT_TRUE(PtInRegion(region, 2, 2));
    EXPECT_FALSE(PtInRegion(region, 4, 3));
    // The first rectangle starts at x = 4, just past the last column 3; the move by 2 brings the
    // region to columns 4 and 5.
    const RECT beside{4, 2, 6, 4}, overlapping{3, 3, 9, 9};
    EXPECT_FALSE(RectInRegion(region, &beside));
    EXPECT_TRUE(RectInRegion(region, &overlapping));
    OffsetRgn(region, 2, 0);
    EXPECT_TRUE(RectInRegion(region, &beside));
    DeleteObject(region);
}

TEST(Regions, RoundCornersAreTheSameOnAllSides) {
    const HRGN region = CreateRoundRectRgn(0, 0, 21, 13, 8, 8); // for a window of 20 x 12
    for (int y = 0; y < 12; ++y) {
        for (int x = 0; x < 20; ++x) {
            EXPECT_EQ(PtInRegion(region, x, y), PtInRegion(region, 19 - x, y));
            EXPECT_EQ(PtInRegion(region, x, y), PtInRegion(region, x, 11 - y));
        }
    }
    EXPECT_FALSE(PtInRegion(region, 0, 0));
    EXPECT_TRUE(PtInRegion(region, 19, 6));

    // The first call gives the size, the second fills the buffer.
    std::vector<char> buffer(GetRegionData(region, 0, nullptr));
    auto* data = reinterpret_cast<RGNDATA*>(buffer.data());
    ASSERT_EQ(GetRegionData(region, static_cast<DWORD>(buffer.size()), data), buffer.size());
    int pixels = 0;
    for (DWORD i = 0; i < data->rdh.nCount; ++i) {
        RECT part;
        std::memcpy(&part, data->Buffer + i * sizeof part, sizeof part);
        pixels += (part.right - part.left) * (part.bottom - part.top);
    }
    // With corners of 8 x 8 the two outermost rows lose 2 and 1 pixels at either end, which makes
    // 3 a corner.
    EXPECT_EQ(pixels, 20 * 12 - 4 * 3);
    DeleteObject(region);
}

TEST(Regions, PolygonsFillByTheirRule) {
    // Goes round the square twice, so the winding number inside is 2 or -2, while the odd-even
    // spans are empty.
    const POINT twice[] = {{0, 0}, {10, 0}, {10, 10}, {0, 10}, {0, 0}, {10, 0}, {10, 10}, {0, 10}};
    const HRGN alternate = CreatePolygonRgn(twice, 8, ALTERNATE),
               winding = CreatePolygonRgn(twice, 8, WINDING);
    RECT box;
    EXPECT_EQ(GetRgnBox(alternate, &box), NULLREGION);
    EXPECT_EQ(GetRgnBox(winding, &box), SIMPLEREGION);
    EXPECT_EQ(box.right, 10);
    EXPECT_EQ(box.bottom, 10);
    DeleteObject(alternate);
    DeleteObject(winding);
}
