/*
 * Draws synthetic pictures with known placements and grey levels, then compares single pixels and
 * mask bits with figures worked out by hand. Each test fills a StitchSession, has LayOutCanvas
 * derive the canvas from it and only then warps, since the layout rests on the placements and
 * sizes. The sphere test gets a tile of its own from WarpPicture; the flat tests hand WarpPlanar a
 * canvas, on which later pictures blend with those already there.
 */
#include "stitch/warp/warp.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <iterator>
#include <numbers>
#include <numeric>

TEST(Warp, AWideLensShowsNothingOfWhatIsBehindIt) {
    // It looks up by half a right angle, and sees the zenith and the horizon.
    constexpr int kSide = 400;
    StitchSession session;
    session.projection = kProjectionSphere;
    // Half the angle of view is atan(200 / 140), about 55 degrees. Tilted up by 45, the picture
    // reaches from 10 degrees below the horizon to 10 beyond the zenith.
    session.camera.focalLength = 0.35 * kSide;
    session.grid.mode = kLayoutTiles;
    session.grid.count = session.grid.columns = session.grid.rows = 1;
    session.grid.entries.resize(1);
    ImageEntry& entry = session.grid.entries[0];
    entry.width = entry.height = kSide;
    entry.placement = Matrix3d::FromAxisAngle({1, 0, 0}, std::numbers::pi / 4);
    CImage picture;
    picture.Create(kSide, kSide);
    const CanvasLayout layout = LayOutCanvas(session, 0, {});
    const Layer tile = WarpPicture(session, layout, entry, picture, {});
    const RECT& place = tile.Place();
    // A picture that holds the zenith meets every direction around it, so its tile has to go
    // nearly all the way round.
    ASSERT_GT(WidthOf(place), 0.9 * layout.circumference);
    const int up = int(layout.radius * 0.1) - place.top;
    EXPECT_TRUE(tile.mask.Get(-place.left, up));
    // The tile's left edge is about half a turn away, behind the camera. Dividing by depth sends a
    // direction and its opposite to the same spot of the picture, so unless the sign of the depth
    // counts, the front would appear here again.
    EXPECT_FALSE(tile.mask.Get(0, up));
}

TEST(Warp, FlatPicturesFadeOverTheirLeftAndLowerNeighbours) {
    constexpr int kSide = 400, kStep = 300, kHalfBand = 10, kOff = 20;
    for (const int mode : {kLayoutRow, kLayoutColumn, kLayoutTiles}) {
        SCOPED_TRACE(mode);
        StitchSession session;
        session.camera.model = kModelPlanar;
        session.projection = kProjectionPlanar;
        session.grid.mode = mode;
        session.grid.Reshape(2, mode == kLayoutTiles ? 2 : 1);
        session.grid.count = session.grid.columns * session.grid.rows;
        session.grid.entries.resize(session.grid.count);
        for (int i = 0; i < session.grid.count; ++i) {
            ImageEntry& entry = session.grid.entries[i];
            entry.width = entry.height = kSide;
            entry.placement = Matrix3d::Identity();
            // The second picture starts at 300 and the first ends at 400, so they share 100
            // pixels. In a single row or column the second is also pushed sideways by 20, which
            // leaves a strip that it alone covers.
            entry.placement.m02 = i % session.grid.columns * kStep + (mode == kLayoutColumn ? i * kOff : 0);
            entry.placement.m12 = i / session.grid.columns * kStep + (mode == kLayoutRow ? i * kOff : 0);
            // Identity tables, so that the greys reach the canvas unchanged.
            for (auto& table : entry.exposure)
                std::iota(std::begin(table), std::end(table), 0);
            CImage picture;
            picture.Create(kSide, kSide);
            // Greys of 30, 100, 170 and 240, equal in all channels, so that reading one byte of a
            // pixel is enough.
            picture.FillColor((30 + i * 70) * 0x010101);
            entry.levels.emplace_back(picture.Detach());
        }
        const CanvasLayout layout = LayOutCanvas(session, 0, {});
        Layer canvas(layout.canvas, 0);
        // The seam is at 350, halfway through the overlap, and the fade takes 340 to 360.
        const int middle = (kStep + kSide) / 2;
        const bool goesRight = mode != kLayoutColumn;
        const auto shown = [&](int along, int across) {
            return int(*(goesRight ? canvas.Pixel(along, across) : canvas.Pixel(across, along)));
        };
        for (int row = 0; row < session.grid.rows; ++row)
            for (int column = 0; column < session.grid.columns; ++column) {
                WarpPlanar(session, layout, {column, row}, canvas, {});
                if (column + row > 0)
                    continue;
                // Of a grid more is drawn, since the corner has to be covered.
                const int end = middle + (mode == kLayoutTiles ? 4 : 1) * kHalfBand;
                const auto isCovered = [&](int at) {
                    return goesRight ? canvas.mask.Get(at - canvas.Place().left, 100)
                                     : canvas.mask.Get(100, at - canvas.Place().top);
                };
                // With only the first picture drawn, coverage ends near 360 in a row or column and
                // near 390 in a grid; a few pixels of slack are left.
                EXPECT_TRUE(isCovered(end - 1));
                EXPECT_FALSE(isCovered(end + 4));
            }
        EXPECT_EQ(shown(middle - kHalfBand - 2, 100), 30);
        // Halfway through the fade both weigh the same: (30 + 100) / 2 = 65.
        EXPECT_NEAR(shown(middle, 100), 65, 5);
        EXPECT_EQ(shown(middle + kHalfBand + 3, 100), 100);
        if (mode != kLayoutTiles) { // beside its neighbour it doesn't fade
            // 342 is inside the fade, but 410 across is past the first picture's edge at 400, so
            // the second shows at full strength.
            EXPECT_EQ(shown(middle - kHalfBand + 2, kSide + kOff / 2), 100);
        } else {
            EXPECT_EQ(*canvas.Pixel(100, middle - kHalfBand - 2), 30);
            // The picture below has 170, and (30 + 170) / 2 = 100.
            EXPECT_NEAR(*canvas.Pixel(100, middle), 100, 10);
            EXPECT_EQ(*canvas.Pixel(100, middle + kHalfBand + 3), 170);
        }
    }
}

TEST(Warp, AFlatPictureMayBeTurnedAndReduced) {
    constexpr int kWidth = 400, kHeight = 200;
    StitchSession session;
    session.camera.model = kModelPlanar;
    session.projection = kProjectionPlanar;
    session.grid.mode = kLayoutRow;
    session.grid.Reshape(1, 1);
    session.grid.count = 1;
    session.grid.entries.resize(1);
    ImageEntry& entry = session.grid.entries[0];
    entry.width = kWidth;
    entry.height = kHeight;
    for (auto& table : entry.exposure)
        std::iota(std::begin(table), std::end(table), 0);
    const double cosine = 0.5 * std::cos(0.5), sine = 0.5 * std::sin(0.5);
    entry.placement = {cosine, -sine, 70, sine, cosine, 30, 0, 0, 1};
    CImage picture; // of which one corner is painted
    picture.Create(kWidth, kHeight);
    constexpr uint8_t kPaint[] = {200, 100, 50};
    for (int y = 100; y < kHeight; ++y)
        for (int x = 300; x < kWidth; ++x)
            std::ranges::copy(kPaint, picture.Row(y) + 3 * x);
    entry.levels.emplace_back(picture.Detach());
    const CanvasLayout layout = LayOutCanvas(session, 0, {});
    const auto placeOf = [&](int x, int y) { return entry.placement * Vector3d{double(x), double(y), 1}; };
    // Each side of the canvas is touched by another corner of the turned picture. The left one
    // comes from (0, 200): 70 - 0.24 * 200 is about 22.
    EXPECT_NEAR(layout.canvas.left, placeOf(0, kHeight).x, 2);
    EXPECT_NEAR(layout.canvas.top, placeOf(0, 0).y, 2);
    EXPECT_NEAR(layout.canvas.right, placeOf(kWidth, 0).x, 2);
    EXPECT_NEAR(layout.canvas.bottom, placeOf(kWidth, kHeight).y, 2);
    Layer canvas(layout.canvas, 0);
    WarpPlanar(session, layout, {0, 0}, canvas, {});
    // Ten source pixels from an edge are five on the canvas, far enough for smoothing not to mix
    // in the other colour.
    for (const int x : {10, 290, 310, 390})
        for (const int y : {10, 90, 110, 190}) {
            const int column = int(placeOf(x, y).x), row = int(placeOf(x, y).y);
            // A black pixel doesn't prove that anything was drawn there, so the mask is asked as
            // well.
            EXPECT_TRUE(canvas.mask.Get(column - layout.canvas.left, row - layout.canvas.top))
                << x << ", " << y;
            for (int c = 0; c < 3; ++c)
                EXPECT_EQ(canvas.Pixel(column, row)[c], x > 300 && y > 100 ? kPaint[c] : 0) << x << ", " << y;
        }
}
