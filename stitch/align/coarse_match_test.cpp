// Small pictures that lie to each other in a known way.
#include "stitch/align/coarse_match.h"

#include "stitch/painted_world.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstdlib>
#include <numbers>
#include <random>
#include <set>

namespace {

constexpr int kWidth = 80, kHeight = 54;

// Calls `look` row by row from the left, each time with a pointer to the three bytes it has to
// fill. That order is fixed, which lets a look that draws random numbers give the same picture on
// every run.
template <class Look>
CImage Draw(Look look, int width = kWidth, int height = kHeight) {
    CImage picture;
    picture.Create(width, height);
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x)
            look(x, y, picture.Row(y) + 3 * x);
    return picture;
}

// A piece of a painted wall, by a camera that leans.
CImage Piece(double left, double top, double degrees = 0, double gain = 1) {
    // Painted once and shared by all pieces, so equal places look equal in any two of them.
    static const PaintedWorld world;
    const double c = std::cos(degrees * std::numbers::pi / 180),
                 s = std::sin(degrees * std::numbers::pi / 180);
    // The turn is about the picture's middle, (39.5, 26.5), so that `left` and `top` keep their
    // meaning for a leaning piece. One pixel is two units of the wall. Without a turn column 40 of
    // a piece at 0 looks at 2 * 40.5 = 81, and so does column 0 of a piece at 40.
    return Draw([&](int x, int y, uint8_t* pixel) {
        const double u = x - (kWidth - 1) / 2.0, v = y - (kHeight - 1) / 2.0;
        world.LookAtWall(2 * (left + kWidth / 2 + c * u + s * v), 2 * (top + kHeight / 2 + c * v - s * u),
                         pixel);
        // The product is cut and not clamped, so the gain must not exceed 1.
        for (int i = 0; i < 3; ++i)
            pixel[i] = uint8_t(pixel[i] * gain);
    });
}

// Posts before a bare wall.
CImage Posts(const std::set<int>& posts) {
    return Draw([&](int x, int y, uint8_t* pixel) {
        // A post is two columns wide: 8 darkens columns 8 and 9. The 16 upper rows stay bare in
        // every picture.
        std::fill_n(pixel, 3, y > 15 && (posts.contains(x) || posts.contains(x - 1)) ? 40 : 150);
    });
}

} // namespace

TEST(CoarseMatch, FindsHowANeighbourLies) {
    // The first picture lies at 0, 0, so the place where the neighbour is cut out is also the
    // offset to be found. The gain dims both pictures alike.
    const struct {
        const char* name;
        int dx, dy;
        double degrees, gain;
        bool toRight;
        double score;
    } cases[] = {{"beside", 40, 2, 0, 1, true, 2.547},
                 {"nearly on top", 3, -2, 0, 1, true, 2.539},
                 {"far", 60, 0, 0, 1, true, 2.523},
                 {"too low", 36, 9, 0, 1, true, 2.555},
                 {"above", -3, 30, 0, 1, false, 2.555},
                 {"far above", 2, 44, 0, 1, false, 2.566},
                 {"beside and above", 9, 27, 0, 1, false, 2.563},
                 {"dim", 35, 1, 0, 0.5, true, 2.215},
                 {"turned", 30, 2, 5, 1, true, 1.043},
                 {"turned back", 30, 2, -5, 1, true, 1.574},
                 {"above and turned", 2, 20, 4, 1, false, 1.586}};
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        const CoarseMatch found =
            MatchCoarsely(ContrastMap(Piece(0, 0, 0, c.gain)),
                          ContrastMap(Piece(c.dx, c.dy, c.degrees, c.gain)), c.toRight, false);
        // Unturned pictures must be found to the pixel. Turned ones may be one pixel off each way,
        // and five degrees may come out as anything from three to seven.
        EXPECT_NEAR(found.dx, c.dx, c.degrees == 0 ? 0 : 1);
        EXPECT_NEAR(found.dy, c.dy, c.degrees == 0 ? 0 : 1);
        EXPECT_NEAR(found.angle * 180 / std::numbers::pi, c.degrees, 2);
        // Holds the score itself in place, so that a change in the scoring shows even where the
        // offset is still right.
        EXPECT_NEAR(found.score, c.score, 0.01);
    }
}

TEST(CoarseMatch, TakesNoPlaceAtTheEdgeForOneBeyondIt) {
    const ContrastMap picture(Piece(0, 0));
    // The true place lies one step past the search. An answer of 10 or -10 would only be the spot
    // nearest to it, so it must not come back.
    for (const int side : {-11, 11}) { // ten are searched
        EXPECT_LT(std::abs(MatchCoarsely(picture, ContrastMap(Piece(40, side)), true, false).dy), 10);
        EXPECT_LT(std::abs(MatchCoarsely(picture, ContrastMap(Piece(side, 27)), false, false).dx), 10);
    }
}

TEST(CoarseMatch, WhatOnlyOnePictureShowsCountsAgainstAPlace) {
    // Two posts fit when the neighbour lies far to the right. Five would fit near the left, but others not.
    const CImage picture = Posts({8, 19, 33, 44, 55, 66}),
                 neighbour = Posts({5, 16, 30, 35, 41, 46, 52, 57, 68, 74});
    const CoarseMatch found = MatchCoarsely(ContrastMap(picture), ContrastMap(neighbour), true, false);
    // At 50 the neighbour's posts 5 and 16 fall on 55 and 66, and the others lie outside. At 3 the
    // posts 5, 16, 30, 41 and 52 would fit, but 35 and 46, among others, would stand before bare
    // wall.
    EXPECT_EQ(found.dx, 50);
}

TEST(CoarseMatch, PrefersAWideOverlapThatLooksAlikeToANarrowOneThatLooksTheSame) {
    // The neighbour begins with what the picture ends with, but goes on otherwise.
    constexpr int kStep = 20, kSame = 9;
    // At 20 the overlap is 60 columns wide; at 71 it is only the nine columns that were copied.
    const CImage picture = Piece(0, 0), alike = Piece(kStep, 0);
    const struct {
        int noiseInSame, noise; // levels
        bool isPlanar;
        int dx;
    } cases[] = {{0, 6, false, kStep}, {0, 6, true, kWidth - kSame}, {1, 0, true, kStep}};
    // Noise of 6 in the wide overlap is forgiven unless the originals are planar. With noise of 1
    // in the narrow one, and none in the wide one, planar originals take the wide one too.
    for (const auto& c : cases) {
        std::minstd_rand random(3);
        const CImage neighbour = Draw([&](int x, int y, uint8_t* pixel) {
            const bool isSame = x < kSame;
            // Noise of 6 moves a level by -6 to 6. Noise of 0 still draws a number, but the
            // remainder by 1 is 0 and the level stays.
            const int noise = isSame ? c.noiseInSame : c.noise;
            const uint8_t* seen = isSame ? picture.Row(y) + 3 * (kWidth - kSame + x) : alike.Row(y) + 3 * x;
            for (int i = 0; i < 3; ++i)
                pixel[i] = uint8_t(std::clamp(seen[i] + int(random() % (2 * noise + 1)) - noise, 0, 255));
        });
        const CoarseMatch found =
            MatchCoarsely(ContrastMap(picture), ContrastMap(neighbour), true, c.isPlanar);
        EXPECT_NEAR(found.dx, c.dx, 1);
    }
}

TEST(CoarseMatch, WhatStandsInTheSamePlaceOfBothPicturesIsNoOverlap) {
    // At the right place the neighbour's columns 0 to 29 lie on the picture's 50 to 79. Above row
    // 42 they show the logo, so only the rows below it can agree, while at offset 0 the logos
    // would cover each other exactly.
    constexpr int kStep = 50, kLogo = 42;
    const CImage logo = Piece(300, 0);
    const auto stamped = [&](const CImage& picture) {
        return ContrastMap(Draw([&](int x, int y, uint8_t* pixel) {
            std::copy_n((x < kLogo && y < kLogo ? logo : picture).Row(y) + 3 * x, 3, pixel);
        }));
    };
    EXPECT_EQ(MatchCoarsely(stamped(Piece(0, 0)), stamped(Piece(kStep, 2)), true, false).dx, kStep);
}

TEST(CoarseMatch, FindsLongPicturesFartherOutOfLine) {
    // A stray of 14 is more than the ten searched for the small pictures above, so the reach has
    // to grow with the long side.
    constexpr int kLong = 160, kShort = 30, kStray = 14;
    const PaintedWorld world;
    for (const bool toRight : {true, false}) {
        const auto seenFrom = [&](int left, int top) {
            const auto look = [&](int x, int y, uint8_t* pixel) {
                world.LookAtWall(2 * (left + x), 2 * (top + y), pixel);
            };
            return ContrastMap(toRight ? Draw(look, kShort, kLong) : Draw(look, kLong, kShort));
        };
        const int dx = toRight ? 12 : kStray, dy = toRight ? kStray : 12;
        const CoarseMatch found = MatchCoarsely(seenFrom(0, 0), seenFrom(dx, dy), toRight, false);
        EXPECT_EQ(found.dx, dx);
        EXPECT_EQ(found.dy, dy);
    }
}
