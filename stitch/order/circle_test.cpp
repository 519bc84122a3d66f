#include "stitch/order/circle.h"
#include "stitch/photographed_world.h"

#include <gtest/gtest.h>

TEST(Circle, LeavesOutAPictureBetweenTwoThatShareNearlyEverything) {
    PhotographedWorld world(
        {{"a", 0, 0}, {"b", 8, 0}, {"c", 16, 0}, {"d", 39, 0}, {"e", 62, 0}, {"f", 85, 0}});
    const StitchCallbacks callbacks = world.Callbacks();
    StitchSession* stitch = MosCreateStitch(kLayoutRow, 0, kModelOptionRotation, &callbacks);
    ASSERT_EQ(MosLoadImages(stitch, world.Count(), world.Paths(), world.Sizes()), 0);
    OverlapWitness witness(*stitch, ChooseKeypointLevel(*stitch));
    witness.Look(AllPictures(*stitch), {0, 100});
    Circle circle(witness, {0, 1, 2, 3, 4, 5});
    circle.Close();
    EXPECT_EQ(circle.PutSurplusLast(), 1);
    EXPECT_EQ(circle.Pictures(), (std::vector<int>{0, 2, 3, 4, 5, 1}));
    MosReleaseStitch(stitch);
}
