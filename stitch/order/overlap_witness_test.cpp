#include "stitch/order/overlap_witness.h"
#include "stitch/photographed_world.h"

#include <gtest/gtest.h>

TEST(OverlapWitness, RefutesARowTheOtherWayRound) {
    // Those below still hold all four together.
    PhotographedWorld world({{"a", 0, 0}, {"b", 18, 0}, {"c", 0, 22}, {"d", 18, 22}});
    const StitchCallbacks callbacks = world.Callbacks();
    StitchSession* stitch = MosCreateStitch(kLayoutRow, 0, kModelOptionRotation, &callbacks);
    ASSERT_EQ(MosLoadImages(stitch, world.Count(), world.Paths(), world.Sizes()), 0);
    OverlapWitness witness(*stitch, ChooseKeypointLevel(*stitch));
    ASSERT_EQ(witness.Look({0, 100}), 0);
    const auto confirms = [&](std::vector<int> pictures) {
        Arrangement arrangement{.slots = {}, .columns = 2, .rows = 2};
        for (const int picture : pictures)
            arrangement.slots.push_back({.picture = picture});
        return witness.Confirms(arrangement, false);
    };
    EXPECT_TRUE(confirms({0, 1, 2, 3}));
    EXPECT_FALSE(confirms({0, 1, 3, 2}));
    MosReleaseStitch(stitch);
}
