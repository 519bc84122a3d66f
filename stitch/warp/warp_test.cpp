#include "stitch/warp/warp.h"

#include <gtest/gtest.h>

#include <numbers>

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
