/*
 * Checks which points of a pair are suggested for correction, and how many a correction accepts.
 * The pairs are built by hand in a session, without any pictures, so the expected points follow
 * from the coordinates alone. The exported calls read the links of the grid, choose three or five
 * points and write them in full size, four values to a point. The order of the known points
 * matters, since it decides between equals and which of the near ones is taken.
 */
#include "stitch/session/session.h"

#include <gtest/gtest.h>

namespace {

// Two flat pictures of 1000 x 800, the second 400 pixels to the right.
struct Pair {
    StitchSession session;

    explicit Pair(const std::vector<POINT>& points) {
        session.camera.model = kModelPlanar;
        // At level 0 the points are already in full size, so they come back with the numbers given
        // here.
        session.finestLevel = 0;
        session.grid.entries.resize(2);
        session.grid.Reshape(2, 1);
        // Refers into the entries, so these have to have their final number before.
        NeighbourLink& link = session.grid.entries[0].right;
        for (const POINT& p : points)
            link.points.push_back({p.x, p.y, p.x - 400, p.y});
        // Leads from the second picture to the first by adding 400 to x. A point that has to be
        // made is chosen in the second and gets its place in the first through this.
        link.transform = {1, 0, 400, 0, 1, 0, 0, 0, 1};
        // Made points are held inside this part of the first picture.
        link.overlapHere = {400, 0, 1000, 800};
    }
};

// Of the four values of a point the last two are its place in the neighbour, which is left out
// here.
std::vector<std::pair<int, int>> InPicture(const int32_t* values, int count) {
    std::vector<std::pair<int, int>> points;
    for (int i = 0; i < count; i++)
        points.emplace_back(values[4 * i], values[4 * i + 1]);
    return points;
}

TEST(BestPoints, LieFarApart) {
    using Places = std::vector<std::pair<int, int>>;
    // In the first case the fourth point is sought near (900, 700), the corner opposite the three,
    // and (880, 690) is 30 away. The fifth is sought near the mean, (702, 432). There (700, 430)
    // is nearest, but (500, 10), found before it, is farther from the fourth and wins. The edge
    // matters only for the first three.
    const struct {
        std::vector<POINT> known;
        Places three, five;
    } cases[] = {
        // The first is too near the edge. The last one is nearer to the middle, but also to the fourth.
        {{{500, 10}, {510, 40}, {900, 300}, {520, 700}, {880, 690}, {700, 430}},
         {{520, 700}, {900, 300}, {510, 40}},
         {{520, 700}, {900, 300}, {510, 40}, {880, 690}, {500, 10}}},
        // Here the one nearest to the middle is also farther from the fourth, or found first.
        {{{520, 700}, {900, 300}, {510, 40}, {880, 690}, {800, 520}, {650, 350}},
         {{520, 700}, {900, 300}, {510, 40}},
         {{520, 700}, {900, 300}, {510, 40}, {880, 690}, {650, 350}}},
        {{{650, 350}, {520, 700}, {900, 300}, {510, 40}, {880, 690}, {800, 520}},
         {{520, 700}, {900, 300}, {510, 40}},
         {{520, 700}, {900, 300}, {510, 40}, {880, 690}, {650, 350}}},
        // One off the line of the others, and one that is made.
        {{{500, 40}, {600, 340}, {700, 640}, {650, 300}},
         {{700, 640}, {650, 300}, {500, 40}},
         {{500, 40}, {600, 340}, {700, 640}, {650, 300}, {612, 330}}},
        {{{900, 300}, {520, 700}, {510, 40}},
         {{900, 300}, {520, 700}, {510, 40}},
         {{900, 300}, {520, 700}, {510, 40}, {900, 700}, {707, 435}}},
    };
    // With five known points or fewer, the five begin with these in their own order, not with the
    // chosen three. In the last case the mean of the neighbour's x is 1230 / 4 = 307, which gives
    // 707 here.
    for (const auto& [known, three, five] : cases) {
        Pair pair(known);
        MatchPointSet points;
        ASSERT_EQ(MosGetBestPoints(&pair.session, 0, 0, 1, &points), 0);
        EXPECT_EQ(InPicture(points.values, 3), three);
        // Room for five points of four values.
        int32_t values[20], count = 0;
        ASSERT_EQ(MosGetBestPointsEx(&pair.session, 0, 0, 1, values, &count), 0);
        EXPECT_EQ(InPicture(values, count), five);
    }
    // Two points span no triangle, so the call fails before it chooses any.
    Pair tooFew({{500, 40}, {600, 340}});
    MatchPointSet points;
    EXPECT_EQ(MosGetBestPoints(&tooFew.session, 0, 0, 1, &points), kStitchNoPicture);
}

TEST(BestPoints, SpanATriangleWhereOneIsTheFarthestInTwoWays) {
    // A point that is farthest in two directions would be chosen twice. One that wasn't chosen
    // takes the place of the double, if possible one off the line of the others.
    const struct {
        const char* name;
        std::vector<POINT> known;
        std::vector<std::pair<int, int>> three;
    } cases[] = {
        {"the only one clear of the edge",
         {{600, 5}, {700, 300}, {800, 5}, {700, 5}},
         {{600, 5}, {700, 300}, {800, 5}}},
        {"uppermost and rightmost",
         {{500, 40}, {550, 350}, {900, 700}, {520, 300}},
         {{900, 700}, {550, 350}, {500, 40}}},
        {"lowest and rightmost",
         {{500, 700}, {550, 350}, {900, 40}, {520, 300}},
         {{500, 700}, {550, 350}, {900, 40}}},
        {"uppermost and lowest",
         {{500, 300}, {900, 300}, {600, 300}, {550, 5}},
         {{500, 300}, {900, 300}, {550, 5}}},
        {"none, but they are nearly in line",
         {{500, 100}, {501, 400}, {500, 700}, {450, 300}},
         {{500, 700}, {450, 300}, {500, 100}}},
    };
    for (const auto& [name, known, three] : cases) {
        SCOPED_TRACE(name);
        Pair pair(known);
        MatchPointSet points;
        ASSERT_EQ(MosGetBestPoints(&pair.session, 0, 0, 1, &points), 0);
        EXPECT_EQ(InPicture(points.values, 3), three);
    }
}

TEST(BestPoints, OfPicturesSideBySideKeepAwayFromTheirLowerSides) {
    Pair pair({{520, 700}, {900, 300}, {510, 40}});
    // With y at 20 and 35 both would beat (510, 40) as the uppermost. The first is too near the
    // edge in this picture, the second, at 10, in the neighbour; either is enough to rule a point
    // out.
    for (const LinkPoint& p : {LinkPoint{600, 20, 200, 90}, {620, 35, 220, 10}})
        pair.session.grid.entries[0].right.points.push_back(p);
    MatchPointSet points;
    ASSERT_EQ(MosGetBestPoints(&pair.session, 0, 0, 1, &points), 0);
    EXPECT_EQ(InPicture(points.values, 3),
              (std::vector<std::pair<int, int>>{{520, 700}, {900, 300}, {510, 40}}));
}

TEST(BestPoints, OfPicturesOneAboveTheOtherKeepAwayFromTheirRightSides) {
    Pair pair({});
    StitchSession& session = pair.session;
    session.grid.mode = kLayoutColumn;
    session.grid.Reshape(1, 2);
    // Points are now in half size, so the widths of 2000 and 1800 leave x up to 968 and 868 once
    // the border of 32 is taken off.
    session.finestLevel = 1;
    session.grid.entries[0].width = 2000;
    session.grid.entries[1].width = 1800;
    // (880, 520) is beyond 868 in the neighbour and drops out, so (850, 450) is the rightmost and
    // comes back doubled as (1700, 900). The left side has no such limit: x = 20 is accepted.
    for (const POINT& p : {POINT{880, 520}, {850, 450}, {500, 780}, {20, 600}})
        session.grid.entries[0].lower.points.push_back({p.x, p.y, p.x, p.y - 400});
    // Beyond 968 in the upper entry of the link, though well inside the other.
    session.grid.entries[0].lower.points.push_back({980, 500, 700, 100});
    MatchPointSet points;
    ASSERT_EQ(MosGetBestPoints(&session, 0, 0, 0, &points), 0);
    EXPECT_EQ(InPicture(points.values, 3),
              (std::vector<std::pair<int, int>>{{1700, 900}, {1000, 1560}, {40, 1200}}));
}

TEST(BestPoints, ACorrectionTakesFromThreeToForty) {
    Pair pair({});
    // Two places for each of 41 points, one more than is accepted.
    std::vector<POINT> pairs(82);
    void* result = nullptr;
    // Only what is taken is looked for, and the second picture has no neighbour.
    for (const auto& [count, code] :
         {std::pair(2, kStitchFailed), {3, kStitchNoPicture}, {40, kStitchNoPicture}, {41, kStitchFailed}})
        EXPECT_EQ(MosFineTuneEx(&pair.session, pairs.data(), count, 1, 0, 1, &result, nullptr, nullptr,
                                nullptr, nullptr, nullptr),
                  code)
            << count;
    StitchSession empty;
    pairs[0].x = 200;
    // A session without pictures has no level to scale by. It is refused before the points are
    // scaled in place, so the caller's numbers stay as they were.
    EXPECT_EQ(
        MosFineTuneEx(&empty, pairs.data(), 3, 0, 0, 1, &result, nullptr, nullptr, nullptr, nullptr, nullptr),
        kStitchNoPicture);
    EXPECT_EQ(pairs[0].x, 200);
}

} // namespace
