// One pair at one level, of which is known how it lies.
#include "stitch/align/pair_matcher.h"

#include "stitch/align/alignment.h"
#include "stitch/align/keypoints.h"
#include "stitch/painted_world.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <climits>
#include <cmath>
#include <cstdlib>
#include <string>
#include <utility>
#include <vector>

namespace {

// Pixels of this level; at level 0 the same picture is 240 by 200. That is why sizes and overlaps
// are doubled below while places and points are not.
constexpr int kLevel = 1, kWidth = 120, kHeight = 100; // of the pictures at that level
constexpr int kCoarsest = kLevel + 5;
// A shift of 70 pixels is a turn of 70 / 4000 = 0.0175, whose tangent differs from it by less than
// a hundredth of a pixel at this length. The tests can therefore state rotations in pixels.
constexpr double kFocalLength = 4000; // so long that a turn is a shift

// Pieces of a wall that is painted up to a height, by the places of their first pixels.
struct Neighbours {
    StitchSession session;

    // Places count in pixels of kLevel, and so does the painted height, which is measured from the
    // top of the wall and not of each picture. One picture is made for each place, in order, so
    // that neighbours in the grid are neighbours in the list.
    Neighbours(int layout, bool isPlanar, const std::vector<POINT>& places, int painted = INT_MAX,
               int width = kWidth) {
        // The camera's length belongs to full size: 8000 there is 4000 at kLevel, the length with
        // which TransformOf turns shifts into angles.
        session.camera = {isPlanar ? kModelPlanar : kModelRotationGiven, kFocalLength * (1 << kLevel)};
        session.coarsestLevel = kCoarsest; // far from the levels at which all is searched
        session.finestLevel = 0;
        session.largestWidth = session.largestHeight = width << kLevel;
        session.grid.mode = layout;
        session.grid.count = int(places.size());
        session.grid.Reshape(session.grid.count, 1);
        for (const POINT& place : places) {
            CImage picture = Photograph(place, width, painted);
            ImageEntry& entry = session.grid.entries.emplace_back();
            // The entry is already in the list, so the first gets "a", the next "b". Tests read
            // these letters back to see which pictures are left.
            entry.path = char16_t(u'a' + session.grid.entries.size() - 1);
            entry.width = width << kLevel;
            entry.height = kHeight << kLevel;
            // Slots 0 to 6 exist, but just kLevel gets pixels. A test that works at another level
            // has to move or add what it needs.
            entry.levels.resize(kCoarsest + 1);
            // Detach hands the pixels to the entry; otherwise the local picture would free them at
            // the end of the loop's turn.
            entry.levels[kLevel] = BlockOwner(picture.Detach());
        }
    }
    // The second lies so far to the right or above.
    Neighbours(bool toRight, bool isPlanar, const POINT& shift, int painted = INT_MAX)
        : Neighbours(toRight ? kLayoutRow : kLayoutColumn, isPlanar, std::vector{POINT{}, shift}, painted) {}

    // Smaller ones are those of further levels.
    static CImage Photograph(const POINT& place, int width, int painted, int times = 1) {
        // One world for all pictures: where two places overlap, both show the same paint, so the
        // true shift is known exactly.
        static const PaintedWorld world;
        // The wall is measured in full-size pixels. With times = 1 a step in the picture is 2 of
        // them, with times = 2 it is 4, while the place is doubled in both cases. Pixel x of a
        // half-size picture thus looks where pixel 2x of the larger one does.
        const int scale = times << kLevel;
        CImage picture;
        picture.Create(width / times, kHeight / times);
        // Rows below the paint stay this even grey and give the search nothing to hold on to.
        picture.FillColor(0x808080);
        for (int y = 0; y < picture.Height() && times * y + place.y < painted; ++y)
            for (int x = 0; x < picture.Width(); ++x)
                world.LookAtWall(scale * x + 2 * place.x, scale * y + 2 * place.y, picture.Row(y) + 3 * x);
        return picture;
    }

    // Looked up anew at each call, so after pictures have gone it is the link between the two that
    // are now first.
    NeighbourLink& Link() { return session.grid.Pairs()[0].Link(); }
};

// That of a neighbour which lies so far to the right and above.
Matrix3d TransformOf(bool isPlanar, int x, int y) {
    // A flat transform holds a shift in pixels, which is half as large at the level before: 70
    // becomes 35. A rotation has no pixels and is the same at every level.
    if (isPlanar) // of the level before
        return {1, 0, x / 2.0, 0, 1, y / 2.0, 0, 0, 1};
    return Matrix3d::FromAxisAngle({0, -1, 0}, x / kFocalLength) *
           Matrix3d::FromAxisAngle({1, 0, 0}, y / kFocalLength);
}

// A point is right if its place in the first picture minus that in the neighbour is the shift,
// give or take a pixel: 74, 10 and 4, 10 fit a shift of 70, 0.
int CountRight(const NeighbourLink& link, const POINT& shift) {
    return int(std::ranges::count_if(link.points, [&](const LinkPoint& p) {
        return std::abs(p.x - p.neighbourX - shift.x) <= 1 && std::abs(p.y - p.neighbourY - shift.y) <= 1;
    }));
}

} // namespace

TEST(PairMatcher, LooksForEachPointAroundThePlaceOfTheLevelBefore) {
    const struct {
        const char* name;
        bool isFirst, isPlanar;
        // Added to the true x, in columns too. Each pair of rows encloses the reach of one search:
        // a picture's point is still found 1 off and no longer 4 off at the first level, 13 and 19
        // at a finer one.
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
            link.syntheticPoints = link.pointsAgree = true; // as the last stitch left it
            const int x = shift.x + c.off, y = shift.y;
            if (c.isFirst) {
                // The coarse search leaves one point, already in pixels of this level: the
                // neighbour's corner 0, 0 lies at x, y in the first picture.
                link.points = {{x, y, 0, 0}};
                MatchFirstLevel(pair.session, kLevel, {});
            } else {
                // The part of the second picture that the first also shows, in full-size pixels.
                // At a shift of 70 these are its left 50 columns, hence 100; the small shift
                // across is left out.
                link.overlapThere = toRight ? RECT{0, 0, 2 * (kWidth - shift.x), 2 * kHeight}
                                            : RECT{0, 0, 2 * kWidth, 2 * (kHeight - shift.y)};
                link.transform = TransformOf(c.isPlanar, x, y);
                if (c.isPlanar) // of which nothing is searched in other places
                    pair.session.coarsestLevel = pair.session.finestLevel = kLevel;
                MatchFineLevel(pair.session, kLevel, {});
            }
            // All points have to be right or none: some right ones among wrong ones fail both
            // kinds of case.
            EXPECT_EQ(CountRight(link, shift), c.isFound ? std::ssize(link.points) : 0);
            EXPECT_FALSE(link.syntheticPoints);
            // Agreement has to be cleared at the first level; for finer levels nothing is asked of
            // it here.
            EXPECT_FALSE(c.isFirst && link.pointsAgree);
        }
}

TEST(PairMatcher, BareWallsLieWhereSmallerPicturesPutThem) {
    constexpr double kTurn = 0.08;
    for (const bool toRight : {true, false}) {
        // Beside, 5 painted rows leave two to the second picture, which begins at 3. Above, 60
        // painted rows leave five to the one that begins at 55.
        const POINT shift = toRight ? POINT{70, 3} : POINT{-2, 55};
        // The second shows so little above the bare wall that it has only a point or two.
        Neighbours pair(toRight, true, shift, toRight ? 5 : shift.y + 5);
        NeighbourLink& link = pair.Link();
        link.points = {{shift.x, shift.y, 0, 0}};
        link.coarseAngle = kTurn;
        MatchFirstLevel(pair.session, kLevel, {});
        EXPECT_TRUE(link.syntheticPoints);
        // One point can give a shift but no turn. Three made-up ones carry both, so the fit below
        // can return the coarse angle.
        EXPECT_EQ(link.points.size(), 3);
        // Matching leaves points; the transform checked below comes from this fit.
        FitLinkTransforms(pair.session, kLevel);
        // About the picture's middle.
        const Vector3d middle = link.transform * Vector3d{kWidth / 2.0, kHeight / 2.0, 1};
        EXPECT_NEAR(middle.x, kWidth / 2.0 + shift.x, 2);
        EXPECT_NEAR(middle.y, kHeight / 2.0 + shift.y, 2);
        EXPECT_NEAR(link.transform.m01, kTurn, 0.03);
    }
}

TEST(PairMatcher, TheFewPointsOfABareLevelDoNotReplaceManyOfTheLevelBefore) {
    // Ten new points replace 14 old ones but give way to 16. Sixteen new ones stand even against
    // 40, so the old number alone doesn't decide.
    const struct {
        int painted, found, before;
        bool isKept;
    } cases[] = {{17, 10, 14, false}, {17, 10, 16, true}, {23, 16, 40, false}};
    for (const auto& c : cases) {
        SCOPED_TRACE(c.before);
        Neighbours pair(true, false, {70, 0}, c.painted);
        NeighbourLink& link = pair.Link();
        link.overlapThere = {0, 0, 2 * (kWidth - 70), 2 * kHeight};
        link.transform = Matrix3d::FromAxisAngle({0, -1, 0}, 70 / kFocalLength);
        // Points of the level before, at half the size: 37 - 2 = 35 is half of the shift of 70, so
        // they are right and worth keeping.
        link.points.assign(c.before, {37, 5, 2, 5});
        MatchFineLevel(pair.session, kLevel, {});
        EXPECT_EQ(link.points.size(), c.isKept ? c.before : c.found);
        // Points that are kept must be doubled to fit this level, or they would claim a shift of
        // 35.
        EXPECT_EQ(link.points[0] == (LinkPoint{74, 10, 4, 10}), c.isKept);
    }
}

TEST(PairMatcher, BlocksFindANeighbourWhereverItOverlaps) {
    // Besides plain steps there are neighbours almost on top of each other, as at -3, 2, and ones
    // shifted far both ways, as at 60, -32.
    const struct {
        bool toRight;
        POINT shift;
    } cases[] = {{true, {80, 3}},   {true, {-3, 2}},  {true, {60, 32}},  {true, {60, -32}},
                 {false, {-2, 70}}, {false, {2, -4}}, {false, {40, 50}}, {false, {-40, 50}}};
    for (const auto& [toRight, shift] : cases) {
        SCOPED_TRACE(testing::Message() << shift.x << ", " << shift.y);
        Neighbours pair(toRight, false, shift);
        // This near to the coarsest level the search isn't bound to the predicted place, which is
        // up to 50 pixels off along the row here.
        pair.session.coarsestLevel = kLevel + 2;
        pair.session.largestWidth = int(kFocalLength) << kLevel;
        pair.Link().overlapThere = {0, 0, 100, 100};
        pair.Link().transform = TransformOf(false, toRight ? 30 : 0, toRight ? 0 : 30); // wrong
        MatchFineLevel(pair.session, kLevel, {});
        // Asks for at least 15 right points and, unlike the other tests, allows wrong ones beside
        // them.
        EXPECT_GT(CountRight(pair.Link(), shift), 14);
    }
}

TEST(PairMatcher, KeypointsFindANeighbourAnywhereButOnItsWrongSide) {
    const struct {
        POINT shift;
        bool isFound;
    } cases[] = {{{70, 3}, true},
                 {{5, -40}, true},
                 {{-5, 40}, true},
                 {{-30, 5}, false},
                 {{3, -2}, false}}; // dust and dates stay in their place as well
    for (const auto& [shift, isFound] : cases) {
        SCOPED_TRACE(shift.x);
        Neighbours pair(true, false, shift);
        pair.session.coarsestLevel = kLevel + 3;
        NeighbourLink& link = pair.Link();
        link.overlapThere = {0, 0, 100, 2 * kHeight};
        link.transform = TransformOf(false, 30, 0); // wrong
        MatchFineLevel(pair.session, kLevel, {});
        // A place found afresh has real points, not made-up ones, and may not yet pass as agreed
        // upon.
        EXPECT_FALSE(isFound && (link.pointsAgree || link.syntheticPoints));
        EXPECT_EQ(CountRight(link, shift), isFound ? std::ssize(link.points) : 0);
        // The overlaps hold the shift in full-size pixels: 70 gives 140 - 0, and -5 gives 0 - 10.
        // Where nothing is found, they must not point to the true place by accident.
        const int next = link.overlapHere.left - link.overlapThere.left; // where the next level looks
        EXPECT_EQ(std::abs(next - 2 * shift.x) <= 2, isFound);
    }
}

TEST(PairMatcher, KeypointsOfSmallerPicturesConfirmNoWrongPlace) {
    constexpr int kWide = 400;
    const POINT shift{100, 0};
    for (const POINT& wrong : {POINT{60, 0}, {100, -40}}) {
        SCOPED_TRACE(wrong.x);
        Neighbours pair(kLayoutRow, false, {{0, 0}, shift}, INT_MAX, kWide);
        pair.session.coarsestLevel = kLevel + 3;
        for (ImageEntry& entry : pair.session.grid.entries) {
            const POINT place = entry.path == u"a" ? POINT{} : shift;
            // Half as large again, 200 by 50, of the same piece of wall, so its keypoints match
            // the larger picture's at half their places.
            const auto smaller =
                std::make_shared<SiftContext>(Neighbours::Photograph(place, kWide, INT_MAX, 2));
            smaller->Detect();
            entry.keypoints[kLevel + 1] = smaller;
        }
        // Overlap and transform tell the same wrong story, so neither gives the other away.
        pair.Link().overlapThere = {0, 0, 2 * (kWide - wrong.x), 2 * kHeight};
        pair.Link().transform = TransformOf(false, wrong.x, wrong.y);
        MatchFineLevel(pair.session, kLevel, {});
        EXPECT_EQ(CountRight(pair.Link(), shift), std::ssize(pair.Link().points));
    }
}

TEST(PairMatcher, InLargePicturesKeypointsAreFoundOnBothSidesWhereFewBlocksAgree) {
    for (const bool wereSure : {false, true}) { // of the wrong place
        SCOPED_TRACE(wereSure);
        // The middle picture lies 3 lower than both others, so the second pair's shift is 70, -3.
        Neighbours row(kLayoutRow, false, {{0, 0}, {70, 3}, {140, 0}});
        row.session.coarsestLevel = kLevel + 4;
        const std::vector<GridPair> pairs = row.session.grid.Pairs();
        for (const GridPair& pair : pairs) {
            NeighbourLink& link = pair.Link();
            // These 40 points support the wrong transform: 20 - 5 = 15 at the level before is 30
            // here. With wereSure they also claim to agree, and the search must still get away
            // from them.
            link.points.assign(40, {20, 5, 5, 5});
            link.pointsAgree = wereSure;
            link.overlapThere = {0, 0, 100, 2 * kHeight};
            link.transform = TransformOf(false, 30, 0);
        }
        MatchFineLevel(row.session, kLevel, {});
        for (const GridPair& pair : pairs) {
            const NeighbourLink& link = pair.Link();
            // The address tells the first pair from the second, so the loop has to go by
            // reference.
            EXPECT_EQ(CountRight(link, {70, &pair == &pairs[0] ? 3 : -3}), std::ssize(link.points));
        }
    }
}

TEST(PairMatcher, InLargePicturesKeypointsAreFoundBeyondTheMiddleWhereOneHalfShowsNone) {
    // The first picture is painted down to row 57, eight rows into its lower half. The second
    // begins at 30, so of the 28 painted rows they share, 20 lie above the first one's middle.
    constexpr int kWide = 400, kPainted = 58; // of which the lower half of the first picture shows little
    const POINT shift{0, 30};
    Neighbours pair(kLayoutColumn, false, {{0, 0}, shift}, kPainted, kWide);
    pair.session.coarsestLevel = kLevel + 4;
    // At the wrong shift of 70 the first picture's share would begin at row 70, where the wall is
    // bare.
    pair.Link().overlapThere = {0, 0, 2 * kWide, 2 * (kHeight - 70)};
    pair.Link().transform = TransformOf(false, 0, 70); // wrong
    MatchFineLevel(pair.session, kLevel, {});
    EXPECT_EQ(CountRight(pair.Link(), shift), std::ssize(pair.Link().points));
}

TEST(PairMatcher, OfPicturesThatShowTheSameOneStaysInALine) {
    constexpr int kSide = 200, kOff = 10;
    // In the first case b and c lie 8 and 18 from a and go, while d at 48 stays. The last three
    // cases have equally small steps but lose nothing, because of their layout, their model or
    // their level.
    const struct {
        const char* name;
        int layout;
        bool isPlanar;
        int coarsestLevel;
        std::vector<int> places;
        std::string left;
    } cases[] = {{"at the beginning", kLayoutRow, false, kCoarsest, {0, 8, 18, 48, 148}, "ade"},
                 {"at the end", kLayoutRow, false, kCoarsest, {0, 100, 200, 208}, "abc"},
                 {"a grid", kLayoutTiles, false, kCoarsest, {0, 8, 18}, "abc"},
                 {"a circle, whose first picture stays", kLayoutRing, false, kCoarsest, {0, 100, -4}, "ab"},
                 {"flat originals", kLayoutRow, true, kCoarsest, {0, 8, 18}, "abc"},
                 {"pictures that are still too small", kLayoutRow, false, kLevel + 1, {0, 8, 18}, "abc"}};
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        std::vector<POINT> places;
        for (const int x : c.places)
            places.push_back({x, 0});
        Neighbours line(c.layout, c.isPlanar, places, INT_MAX, kSide);
        line.session.coarsestLevel = c.coarsestLevel;
        std::vector<ImageEntry>& entries = line.session.grid.entries;
        // At the end of the row and in the circle this very picture goes, so the mark must pass to
        // the one before.
        entries.back().isReference = true;
        const std::vector<GridPair> pairs = line.session.grid.Pairs();
        for (size_t i = 0; i < pairs.size(); ++i) {
            // The remainder serves the circle, whose last pair leads back to the first picture:
            // from -4 to 0 is a step of 4.
            const int step = std::abs(c.places[(i + 1) % places.size()] - c.places[i]);
            pairs[i].Link().overlapThere = {0, 0, 2 * (kSide - step), 2 * kHeight};
            // Rotations start 10 pixels off, so a step of 8 is predicted as 18. That is within
            // reach of the search, which has to correct it.
            pairs[i].Link().transform = TransformOf(c.isPlanar, step + (c.isPlanar ? 0 : kOff), 0);
        }
        MatchFineLevel(line.session, kLevel, {});
        std::string left;
        for (int i = 0; i < line.session.grid.count; ++i)
            left += char(entries[i].path[0]);
        // Stops here if it fails, since the lines below use the letters as indices.
        ASSERT_EQ(left, c.left);
        EXPECT_TRUE(entries[left.size() - 1].isReference) << "the one before stands in for the last";
        // Those beside the gap are neighbours now.
        const NeighbourLink& link = line.Link();
        // In the first case a and d had no link before the call, so they must have been matched
        // within it. As a lies at 0, the shift is simply d's place, 48.
        EXPECT_EQ(CountRight(link, places[left[1] - 'a']), std::ssize(link.points));
    }
}

TEST(PairMatcher, StrangersThatWereOnceMatchedInOnePlaceStayInALine) {
    Neighbours line(kLayoutRow, false, {{0, 0}, {3000, 0}, {6000, 0}});
    for (const GridPair& pair : line.session.grid.Pairs()) {
        pair.Link().overlapThere = {0, 0, 2 * kWidth - 10, 2 * kHeight};
        pair.Link().overlapHere = {10, 0, 2 * kWidth, 2 * kHeight};
        // Points, overlaps and transform all speak for two pictures nearly on top of each other;
        // just the pixels, 3000 apart on the wall, speak against it.
        pair.Link().points.assign(40, {10, 5, 5, 5});
        pair.Link().pointsAgree = true; // by chance
        pair.Link().transform = TransformOf(false, 5, 0);
    }
    MatchFineLevel(line.session, kLevel, {});
    EXPECT_EQ(line.session.grid.count, 3);
}

TEST(PairMatcher, OfTwoInAColumnThatShowTheSameTheCroppedOneGoes) {
    for (const int cropped : {0, 1}) {
        Neighbours column(kLayoutColumn, false, {{0, 0}, {0, 4}, {0, 54}});
        std::vector<ImageEntry>& entries = column.session.grid.entries;
        // Changes the stated height, not the pixels, so both still match equally well and the
        // height has to decide which one goes.
        entries[cropped].height -= 10;
        for (const GridPair& pair : column.session.grid.Pairs()) {
            // Links are told apart by address: the first pair is 4 apart, the second 54 - 4 = 50.
            const int step = &pair.Link() == &column.Link() ? 4 : 50;
            pair.Link().overlapThere = {0, 0, 2 * kWidth, 2 * (kHeight - step)};
            pair.Link().transform = TransformOf(false, 0, step);
        }
        MatchFineLevel(column.session, kLevel, {});
        EXPECT_EQ(column.session.grid.count, 2);
        EXPECT_EQ(entries[0].path, cropped == 0 ? u"b" : u"a");
    }
}

TEST(PairMatcher, AFewPointsTakeNoPictureOfABareWallOut) {
    constexpr int kStep = 8, kPainted = 12;
    Neighbours line(kLayoutRow, false, {{0, 0}, {kStep, 0}, {2 * kStep, 0}}, kPainted);
    for (const GridPair& pair : line.session.grid.Pairs()) {
        pair.Link().overlapThere = {0, 0, 2 * (kWidth - kStep), 2 * kHeight};
        pair.Link().transform = TransformOf(false, kStep, 0);
    }
    MatchFineLevel(line.session, kLevel, {});
    // The points do agree on a step of 8, so it isn't doubt about the place that keeps all three
    // pictures, but how little supports it.
    EXPECT_TRUE(line.Link().pointsAgree);
    EXPECT_EQ(line.session.grid.count, 3);
}

TEST(PairMatcher, APointThatIsSetByHandMovesToWhatItShowsNearby) {
    const struct {
        const char* name;
        // A point in the second picture, where the hand put its partner in the first, and where
        // that belongs: 30 + 70, 50 + 3. The hand is 8 pixels off in the first case and 13 in the
        // second. In the corner the result fits 4, 4 instead of 0, 0.
        POINT there, here, shown;
        bool isFound;
    } cases[] = {{"near", {30, 50}, {92, 50}, {100, 53}, true},
                 {"too far", {30, 50}, {87, 50}, {100, 53}, false},
                 {"in the corner", {0, 0}, {72, 5}, {74, 7}, true}}; // whose block is the nearest whole one
    for (const auto& [name, there, here, shown, isFound] : cases) {
        SCOPED_TRACE(name);
        Neighbours pair(true, false, {70, 3});
        // Makes the small pictures those of full size, so the points count in their pixels without
        // doubling.
        for (ImageEntry& entry : pair.session.grid.entries)
            std::swap(entry.levels[0], entry.levels[kLevel]);
        // A copy, because the call writes the place it finds into it.
        POINT point = here;
        AutoMatchPoint(pair.session, pair.session.grid.Pairs()[0], 8, there, point);
        EXPECT_EQ(point.x == shown.x && point.y == shown.y, isFound);
    }
}
