#include "stitch/order/circle.h"
#include "stitch/photographed_world.h"

#include <gtest/gtest.h>

#include <numeric>

TEST(Circle, IsClosedByWhatSeveralPairsShareTogether) {
    for (const int count : {14, 18}) { // of 18 all round
        std::vector<Photograph> photographs;
        for (int i = 0; i < count; ++i) // the first two are too dark to share much with any other
            photographs.push_back({.name = std::to_string(i),
                                   .yaw = i * 20.0,
                                   .pitch = 0,
                                   .height = 70,
                                   .gain = i < 2 ? 0.18 : 1});
        PhotographedWorld world(photographs);
        const StitchCallbacks callbacks = world.Callbacks();
        StitchSession* stitch = MosCreateStitch(kLayoutRow, 0, kModelOptionRotation, &callbacks);
        ASSERT_EQ(MosLoadImages(stitch, world.Count(), world.Paths(), world.Sizes()), 0);
        OverlapWitness witness(*stitch, ChooseKeypointLevel(*stitch));
        witness.Look({0, 100});
        std::vector<int> row(count);
        std::iota(row.begin(), row.end(), 0);
        EXPECT_EQ(Circle(witness, row).IsClosed(), count == 18);
        MosReleaseStitch(stitch);
    }
}
