/*
 * Checks on made-up photographs, given by the angles they were taken at, when a row counts as a
 * full circle and which pictures it can spare. JudgeRow takes each row through a real session and
 * a witness to a Circle, which the test then judges. The rows differ in spacing, in bare parts and
 * in what follows the end of the circle.
 */
#include "stitch/order/circle.h"
#include "stitch/photographed_world.h"

#include <gtest/gtest.h>

namespace {

// The row of photographs as it stands, and whether it leads round.
template <class Judge>
void JudgeRow(const std::vector<Photograph>& photographs, Judge judge) {
    PhotographedWorld world(photographs);
    const StitchCallbacks callbacks = world.Callbacks();
    StitchSession* stitch = MosCreateStitch(kLayoutRow, 0, kModelOptionRotation, &callbacks);
    // This assertion only works in a function that returns nothing, so the tests pass their checks
    // in as a callback. On failure the callback isn't run.
    ASSERT_EQ(MosLoadImages(stitch, world.Count(), world.Paths(), world.Sizes()), 0);
    OverlapWitness witness(*stitch, ChooseKeypointLevel(*stitch));
    // The circle asks the witness about pairs as soon as it is constructed, so the witness must
    // have looked at all pictures before.
    witness.Look(AllPictures(*stitch), {0, 100});
    Circle circle(witness, AllPictures(*stitch));
    judge(circle);
    MosReleaseStitch(stitch);
}

} // namespace

TEST(Circle, LeavesOutPicturesThatOthersMakeSuperfluous) {
    // Roughly in degrees, the third case has a usual step of 30. The way past 54 is 60 - 30 = 30,
    // below 1.25 * 30, and its shorter step of 6 is below 0.33 * 30, so it goes. In the fifth case
    // 18 has a way past of 36, but steps of 18, and stays.
    const struct {
        const char* name;
        std::vector<double> yaws;
        std::vector<int> order; // what is left out comes last
        int surplus;
    } cases[] = {
        {"one between two that share nearly everything",
         {0, 8, 16, 39, 62, 85, 108, 131},
         {0, 2, 3, 4, 5, 6, 7, 1},
         1},
        {"one of three that lie close together",
         {0, 6, 13, 32, 55, 78, 101, 124},
         {0, 2, 3, 4, 5, 6, 7, 1},
         1},
        {"one that lies near to another", {0, 30, 54, 60, 90, 120}, {0, 1, 3, 4, 5, 2}, 1},
        {"one that is needed, though it lies near to another",
         {0, 6, 50, 80, 110, 140},
         {0, 1, 2, 3, 4, 5},
         0},
        {"one half way between two that are nearer than usual",
         {0, 18, 36, 66, 96, 126},
         {0, 1, 2, 3, 4, 5},
         0},
        {"two that show the first again, but nothing leads there",
         {0, 35, 70, 105, 140, 4, 8},
         {0, 1, 2, 3, 4, 5, 6},
         2},
        {"one that shows the first again, after which the row goes on",
         {0, 30, 60, 90, 120, 358, 150, 180},
         {0, 1, 2, 3, 4, 5, 6, 7},
         0},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        std::vector<Photograph> photographs;
        for (const double yaw : c.yaws)
            photographs.push_back({std::string(1, char('a' + photographs.size())), yaw, 0});
        JudgeRow(photographs, [&](Circle& circle) {
            EXPECT_FALSE(circle.IsClosed());
            // No end was found, so the circle still has no length, and PutSurplusLast measures
            // against it. Close supplies one from the last picture to the first.
            circle.Close();
            EXPECT_EQ(circle.PutSurplusLast(), c.surplus);
            EXPECT_EQ(circle.Pictures(), c.order);
        });
    }
}

TEST(Circle, EndsWhereItIsMostLikeItsBeginning) {
    // The sixth and the seventh look a little like the first two.
    const std::vector<Photograph> photographs = {
        {"a", 0, 0},   {"b", 37, 0},  {"c", 74, 0},
        {"d", 111, 0}, {"e", 148, 0}, {.name = "f", .yaw = 340, .pitch = 0, .bareRight = 120},
        {"g", 10, 0},  {"h", 295, 0}, {"i", 325, 0}};
    // The picture f lies 20 degrees before the first and i 35, but the bare side of f leaves it
    // less to share. The first lies to the left of g, and an end needs it on the right.
    JudgeRow(photographs, [](Circle& circle) {
        EXPECT_TRUE(circle.IsClosed());
        EXPECT_EQ(circle.Surplus(), 0);
    });
}

TEST(Circle, APictureAfterItsEndDoesNotLengthenIt) {
    // It shows a wall, and a little of what the first one shows.
    std::vector<Photograph> photographs;
    for (int yaw = 0; yaw < 360; yaw += 30)
        photographs.push_back({std::string(1, char('a' + photographs.size())), double(yaw), 0});
    // Twelve pictures from 0 to 330 make the circle; this thirteenth is the one counted as
    // surplus.
    photographs.push_back({.name = "z", .yaw = 348, .pitch = 0, .bareLeft = 220});
    JudgeRow(photographs, [](Circle& circle) {
        EXPECT_TRUE(circle.IsClosed());
        EXPECT_EQ(circle.Surplus(), 1);
    });
}

TEST(Circle, KeepsItsLastPictureWhenTheOneBeforeLiesBeyondIt) {
    std::vector<Photograph> photographs;
    for (int yaw = 0; yaw < 340; yaw += 20)
        photographs.push_back({std::string(1, char('a' + photographs.size())), double(yaw), 0});
    photographs.push_back({"y", 365, 0});
    photographs.push_back({"z", 340, 0});
    JudgeRow(photographs, [](Circle& circle) {
        EXPECT_TRUE(circle.IsClosed());
        // Surplus counts from the end and stops at the first picture within the circle. That is z
        // at 340, so y, 5 degrees past the first, isn't counted.
        EXPECT_EQ(circle.Surplus(), 0);
    });
}

TEST(Circle, ClosesWhereItsLastPictureShowsABareWall) {
    std::vector<Photograph> photographs;
    for (int yaw = 0; yaw < 360; yaw += 20)
        photographs.push_back({std::string(1, char('a' + photographs.size())), double(yaw), 0});
    photographs.back().bareRight = 250;
    // The constructor tries each picture as the end, so closing doesn't depend on the last one
    // alone.
    JudgeRow(photographs, [](Circle& circle) {
        EXPECT_TRUE(circle.IsClosed());
        EXPECT_EQ(circle.Surplus(), 0);
    });
}

TEST(Circle, KeepsThePictureBesideACroppedOne) {
    std::vector<Photograph> photographs;
    for (int yaw = 0; yaw < 360; yaw += 30)
        photographs.push_back({std::string(1, char('a' + photographs.size())), double(yaw), 0, 480, 160});
    photographs[0].yaw = 15; // what is left of it begins where the second one does
    photographs[0].width = 255;
    JudgeRow(photographs, [](Circle& circle) {
        EXPECT_TRUE(circle.IsClosed());
        // Zero also means that the order is unchanged, as nothing was moved to the end.
        EXPECT_EQ(circle.PutSurplusLast(), 0);
    });
}

TEST(Circle, IsLongerThanAFewPictures) {
    // The last one lies to the left of the first.
    JudgeRow({{"a", 0, 0}, {"b", 30, 0}, {"c", 60, 0}, {"d", 345, 0}}, [](Circle& circle) {
        EXPECT_FALSE(circle.IsClosed());
        // Close takes the last picture's link to the first for granted, but still refuses a length
        // under 2.5 widths.
        EXPECT_FALSE(circle.Close());
    });
}

TEST(Circle, ALikenessThatMostOthersContradictClosesNone) {
    // The last one shows a little of the first two, and a wall where the next ones should be.
    std::vector<Photograph> photographs;
    for (const double yaw : {0, 8, 24, 26, 50, 75, 100, 125, 150})
        photographs.push_back({std::string(1, char('a' + photographs.size())), yaw, 0});
    photographs.push_back({.name = "z", .yaw = -1, .pitch = 0, .bareRight = 180});
    // Of several other pairs that the length would bring together, at least half must agree: 2 of
    // 5 are too few, since 4 is less than 5.
    JudgeRow(photographs, [](Circle& circle) { EXPECT_FALSE(circle.IsClosed()); });
}
