// One pair at one level, of which is known how it lies.
#include "stitch/align/pair_matcher.h"

#include "stitch/align/alignment.h"
#include "stitch/painted_world.h"

#include <gtest/gtest.h>

#include <cmath>
#include <cstdlib>
#include <string>

namespace {

constexpr int kLevel = 1, kWidth = 120, kHeight = 100; // of the pictures at that level
constexpr double kFocalLength = 4000;                  // so long that a turn is a shift

// Pieces of a wall, or bare pictures, of which the second lies so far to the right or above.
struct Neighbours {
    StitchSession session;

    Neighbours(bool toRight, bool isPlanar, const POINT& shift, bool isBare = false) {
        session.camera = {isPlanar ? kModelPlanar : kModelRotationGiven, kFocalLength * (1 << kLevel)};
        session.coarsestLevel = 9; // far from the levels at which all is searched
        session.finestLevel = 0;
        session.largestWidth = session.largestHeight = kWidth << kLevel;
        session.grid.mode = toRight ? kLayoutRow : kLayoutColumn;
        session.grid.count = 2;
        session.grid.Reshape(2, 1);
        session.grid.entries.resize(2);
        static const PaintedWorld world;
        for (int i = 0; i < 2; ++i) {
            CImage picture;
            picture.Create(kWidth, kHeight);
            picture.FillColor(0x808080);
            for (int y = 0; y < kHeight && !isBare; ++y)
                for (int x = 0; x < kWidth; ++x)
                    world.LookAtWall(2 * (x + i * shift.x), 2 * (y + i * shift.y), picture.Row(y) + 3 * x);
            ImageEntry& entry = session.grid.entries[i];
            entry.width = kWidth << kLevel;
            entry.height = kHeight << kLevel;
            entry.levels.resize(kLevel + 1);
            entry.levels[kLevel] = BlockOwner(picture.Detach());
        }
    }
    NeighbourLink& Link() { return session.grid.Pairs()[0].Link(); }
};

} // namespace

TEST(PairMatcher, LooksForEachPointAroundThePlaceOfTheLevelBefore) {
    const struct {
        const char* name;
        bool isFirst, isPlanar;
        int off; // pixels
        bool isFound;
    } cases[] = {
        {"a flat original at first", true, true, 6, true},
        {"far off", true, true, 9, false},
        {"a picture at first", true, false, 1, true},
        {"far off", true, false, 4, false},
        {"a flat original", false, true, 6, true},
        {"far off", false, true, 10, false},
        {"a picture", false, false, 13, true},
        {"far off", false, false, 19, false},
    };
    for (const auto& c : cases)
        for (const bool toRight : {true, false}) {
            SCOPED_TRACE(std::string(c.name) + (toRight ? ", beside" : ", above"));
            const POINT shift = toRight ? POINT{70, 3} : POINT{-2, 55};
            Neighbours pair(toRight, c.isPlanar, shift);
            NeighbourLink& link = pair.Link();
            const int x = shift.x + c.off, y = shift.y;
            if (c.isFirst) {
                link.points = {{x, y, 0, 0}};
                MatchFirstLevel(pair.session, kLevel, {});
            } else {
                link.overlapThere = toRight ? RECT{0, 0, 2 * (kWidth - shift.x), 2 * kHeight}
                                            : RECT{0, 0, 2 * kWidth, 2 * (kHeight - shift.y)};
                link.transform = c.isPlanar ? Matrix3d{1, 0, x / 2.0, 0, 1, y / 2.0, 0, 0, 1}
                                            : Matrix3d::FromAxisAngle({0, -1, 0}, x / kFocalLength) *
                                                  Matrix3d::FromAxisAngle({1, 0, 0}, y / kFocalLength);
                MatchFineLevel(pair.session, kLevel, {});
            }
            int right = 0;
            for (const LinkPoint& p : link.points)
                right += std::abs(p.x - p.neighbourX - shift.x) <= 1 &&
                         std::abs(p.y - p.neighbourY - shift.y) <= 1;
            EXPECT_EQ(right, c.isFound ? std::ssize(link.points) : 0);
        }
}

TEST(PairMatcher, BareWallsLieWhereSmallerPicturesPutThem) {
    constexpr double kTurn = 0.08;
    for (const bool toRight : {true, false}) {
        const POINT shift = toRight ? POINT{70, 3} : POINT{-2, 55};
        Neighbours pair(toRight, true, shift, true);
        NeighbourLink& link = pair.Link();
        link.points = {{shift.x, shift.y, 0, 0}};
        link.coarseAngle = kTurn;
        MatchFirstLevel(pair.session, kLevel, {});
        EXPECT_TRUE(link.syntheticPoints);
        FitLinkTransforms(pair.session, kLevel);
        // About the picture's middle.
        const Vector3d middle = link.transform * Vector3d{kWidth / 2.0, kHeight / 2.0, 1};
        EXPECT_NEAR(middle.x, kWidth / 2.0 + shift.x, 2);
        EXPECT_NEAR(middle.y, kHeight / 2.0 + shift.y, 2);
        EXPECT_NEAR(link.transform.m01, kTurn, 0.03);
    }
}
