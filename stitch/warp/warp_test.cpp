#include "stitch/warp/warp.h"

#include <gtest/gtest.h>

#include <iterator>
#include <numbers>
#include <numeric>

TEST(Warp, AWideLensShowsNothingOfWhatIsBehindIt) {
    // It looks up by half a right angle, and sees the zenith and the horizon.
    constexpr int kSide = 400;
    StitchSession session;
    session.projection = kProjectionSphere;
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
    ASSERT_GT(WidthOf(place), 0.9 * layout.circumference);
    const int up = int(layout.radius * 0.1) - place.top;
    EXPECT_TRUE(tile.mask.Get(-place.left, up));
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
            entry.placement.m02 = i % session.grid.columns * kStep + (mode == kLayoutColumn ? i * kOff : 0);
            entry.placement.m12 = i / session.grid.columns * kStep + (mode == kLayoutRow ? i * kOff : 0);
            for (auto& table : entry.exposure)
                std::iota(std::begin(table), std::end(table), 0);
            CImage picture;
            picture.Create(kSide, kSide);
            picture.FillColor(i * 80 * 0x010101);
            entry.levels.emplace_back(picture.Detach());
        }
        const CanvasLayout layout = LayOutCanvas(session, 0, {});
        Layer canvas(layout.canvas, 0);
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
                EXPECT_TRUE(isCovered(end - 1));
                EXPECT_FALSE(isCovered(end + 4));
            }
        EXPECT_EQ(shown(middle - kHalfBand - 2, 100), 0);
        EXPECT_NEAR(shown(middle, 100), 40, 5);
        EXPECT_EQ(shown(middle + kHalfBand + 3, 100), 80);
        if (mode != kLayoutTiles) { // beside its neighbour it doesn't fade
            EXPECT_EQ(shown(middle - kHalfBand + 2, kSide + kOff / 2), 80);
        } else {
            EXPECT_EQ(*canvas.Pixel(100, middle - kHalfBand - 2), 0);
            EXPECT_NEAR(*canvas.Pixel(100, middle), 80, 10);
            EXPECT_EQ(*canvas.Pixel(100, middle + kHalfBand + 3), 160);
        }
    }
}
