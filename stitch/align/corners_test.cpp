/*
 * Checks where corners are found, how many and in which order, on pictures whose corners are
 * known. `Drawing` paints rectangles on an even ground and passes its picture to `FindCorners`;
 * `ExpectNearCorner` then accepts a point within two pixels of any corner of a rectangle.
 */
#include "stitch/align/corners.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstdlib>
#include <vector>

namespace {

// Grey ground with rectangles on it.
class Drawing {
public:
    Drawing(int width, int height) {
        picture_.Create(width, height);
        // The factor puts the same level into all three channels.
        picture_.FillColor(kGround * 0x010101);
    }
    // Brighter than the ground by so much.
    void Add(const RECT& place, int contrast) {
        // Right and bottom are not painted, whereas they belong to the area given to
        // `FindCorners`. The contrast may be 155 at most, or the byte overflows.
        for (int y = place.top; y < place.bottom; ++y)
            std::fill_n(picture_.Row(y) + 3 * place.left, 3 * (place.right - place.left),
                        uint8_t(kGround + contrast));
    }
    // The default area reaches past the picture on all sides and is cut to it.
    std::vector<POINT> Corners(const RECT& wanted = {-9, -9, 999, 999}, int most = 40) const {
        return FindCorners(picture_, wanted, most);
    }

private:
    static constexpr int kGround = 100;
    CImage picture_;
};

void ExpectNearCorner(const POINT& found, const RECT& patch) {
    // The last painted column is right - 1, hence the 1: for a right of 100, column 99 is at
    // distance 0.
    EXPECT_LE(std::min(std::abs(found.x - patch.left), std::abs(found.x - patch.right + 1)), 2);
    EXPECT_LE(std::min(std::abs(found.y - patch.top), std::abs(found.y - patch.bottom + 1)), 2);
}

} // namespace

TEST(Corners, LieWhereEdgesMeetAndTheStrongestComeFirst) {
    const struct {
        RECT place;
        int contrast;
    } patches[] = {
        {{70, 35, 100, 75}, 150}, {{20, 40, 50, 60}, 40}, {{20, 10, 50, 25}, 13}}; // the last is too faint
    Drawing drawing(120, 90);
    for (const auto& [place, contrast] : patches)
        drawing.Add(place, contrast);
    const std::vector<POINT> found = drawing.Corners();
    // Four for each of the first two; a contrast of 13 is less than a tenth of 150.
    ASSERT_EQ(found.size(), 8);
    for (int i = 0; i < 8; ++i)
        ExpectNearCorner(found[i], patches[i / 4].place);
}

TEST(Corners, OfAPartLieInTheWholePicture) {
    Drawing drawing(120, 90);
    drawing.Add({10, 5, 40, 25}, 120);
    drawing.Add({70, 40, 100, 70}, 60);
    // The stronger rectangle lies outside the area, so it neither appears nor raises the
    // threshold.
    const std::vector<POINT> found = drawing.Corners({60, 30, 999, 999}, 3);
    ASSERT_EQ(found.size(), 3);
    for (const POINT& corner : found)
        ExpectNearCorner(corner, {70, 40, 100, 70});
}

TEST(Corners, AreSpreadBeyondAStrongPattern) {
    // Sixteen squares have 64 corners, which with the large rectangle's four stay within the 80
    // kept. Thirty-six have 144, and these equally strong ones push the fainter four out.
    for (const int cells : {4, 6}) { // where more stand out, fainter ones don't count
        SCOPED_TRACE(cells);
        Drawing drawing(600, 400);
        for (int y = 0; y < cells; ++y)
            for (int x = 0; x < cells; ++x)
                drawing.Add({40 + 16 * x, 40 + 16 * y, 48 + 16 * x, 48 + 16 * y}, 120);
        drawing.Add({400, 200, 500, 300}, 60);
        const std::vector<POINT> found = drawing.Corners();
        EXPECT_EQ(std::ranges::count_if(found, [](const POINT& p) { return p.x > 300; }), cells == 4 ? 4 : 0);
    }
}

TEST(Corners, OfTwoThatNearlyTouchOneIsLeft) {
    // In so small a picture corners must be more than 4 pixels apart. The strip is seven columns
    // wide, so one corner is left at its top and one at its bottom.
    Drawing drawing(60, 40);
    drawing.Add({25, 10, 32, 30}, 120);
    EXPECT_EQ(drawing.Corners().size(), 2);
}

TEST(Corners, ASlantingEdgeHasNone) {
    Drawing drawing(120, 90);
    // The edge runs on to the top and bottom of the picture, so it has no end that could count.
    for (int y = 0; y < 90; ++y)
        drawing.Add({0, y, 15 + y, y + 1}, 120);
    EXPECT_TRUE(drawing.Corners().empty());
}
