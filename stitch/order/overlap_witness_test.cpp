#include "stitch/order/overlap_witness.h"
#include "stitch/photographed_world.h"

#include <gtest/gtest.h>

#include <tuple>

TEST(OverlapWitness, LinesPicturesUpWhereKeypointsPutThem) {
    const struct {
        std::vector<Photograph> photographs;
        int columns;
        std::string order;
        int doubtful = 0;
    } cases[] = {
        {{{"c", 64, 22}, {"b", 32, 0}, {"f", 0, 22}, {"a", 0, 1}, {"e", 33, 23}, {"d", 65, 0}}, 3, "abdfec"},
        // The second picture shows almost what the first does.
        {{{"a", 62, -1}, {"f", 4, 0}, {"b", 0, 0}, {"d", 92, 9}, {"c", 33, 0}, {"e", 120, 0}}, 6, "bfcade"},
        // So does this one, a little higher.
        {{{"d", 62, -1}, {"b", 2, 6}, {"a", 0, 0}, {"e", 92, 9}, {"c", 33, 0}, {"f", 120, 0}}, 6, "abcdef"},
        // A full circle is cut where its pictures share least.
        {{{.name = "c", .yaw = 0, .pitch = 0, .zoom = 0.6},
          {.name = "b", .yaw = 57, .pitch = 0, .zoom = 0.6},
          {.name = "d", .yaw = 114, .pitch = 0, .zoom = 0.6},
          {.name = "e", .yaw = 171, .pitch = 0, .zoom = 0.6},
          {.name = "a", .yaw = 228, .pitch = 0, .zoom = 0.6},
          {.name = "f", .yaw = 292, .pitch = 0, .zoom = 0.6}},
         6,
         "cbdeaf"},
        // Where two show nearly the same, it doesn't matter to which side one lies. These end what is nearly.
        {{{"b", 8, 3}, {"a", 0, 0}}, 1, "ab"},
        {{{"b", 14, 3}, {"a", 0, 0}}, 1, "ab", 1},
        {{{"b", 3, 11}, {"a", 0, 0}}, 2, "ab", 1},
        // They share so little that only one of them finds it in the other.
        {{{"b", 31, 0}, {.name = "a", .yaw = 0, .pitch = 0, .bareRight = 125}}, 2, "ab"},
        {{{"b", 0, 23}, {.name = "a", .yaw = 0, .pitch = 0, .bareRight = 288}}, 1, "ab"},
        // They share nothing but the date that the camera printed.
        {{{.name = "b", .yaw = 150, .pitch = 0, .date = 150},
          {.name = "a", .yaw = 0, .pitch = 0, .date = 150}},
         2,
         "ab",
         1},
        // One of them was cropped, so that it is printed elsewhere. Their other thousands speak against it.
        {{{.name = "b", .yaw = 150, .pitch = 0, .width = 510, .height = 510, .date = 30},
          {.name = "a", .yaw = 0, .pitch = 0, .width = 440, .height = 510, .date = 30}},
         2,
         "ab",
         1},
        // A picture is missing: the parts follow each other as the files do, also from right to left, or
        // downwards.
        {{{"d", 120, 0}, {"b", 31, 0}, {"e", 150, 0}, {"a", 0, 0}}, 4, "abde", 1},
        {{{"b", 120, 0}, {"d", 31, 0}, {"a", 150, 0}, {"e", 0, 0}}, 4, "edba", 1},
        {{{"d", 0, 23}, {"b", 0, -23}, {"e", 0, 46}, {"a", 0, -46}}, 1, "abde", 1},
    };
    for (const auto& c : cases) {
        PhotographedWorld world(c.photographs);
        const StitchCallbacks callbacks = world.Callbacks();
        StitchSession* stitch = MosCreateStitch(kLayoutRow, 0, kModelOptionRotation, &callbacks);
        ASSERT_EQ(MosLoadImages(stitch, world.Count(), world.Paths(), world.Sizes()), 0);
        OverlapWitness witness(*stitch, ChooseKeypointLevel(*stitch));
        witness.Look(AllPictures(*stitch), {0, 100});
        world.reports.clear();
        witness.FindPlaces({50, 100});
        EXPECT_LT(world.reports.front(), world.reports.back()); // it takes long with many
        const Arrangement found = witness.LineUp(c.columns);
        std::string order;
        for (const int picture : found.pictures)
            order += c.photographs[picture].name;
        EXPECT_EQ(order, c.order);
        EXPECT_EQ(found.links - found.confirmed, c.doubtful);
        MosReleaseStitch(stitch);
    }
}

TEST(OverlapWitness, LooksWhereTheSmallestPictureIsSmallEnough) {
    StitchSession session;
    session.grid.entries.resize(session.grid.count = 2);
    session.grid.entries[0].width = session.grid.entries[0].height = 4000;
    session.grid.entries[1].width = 1000;
    session.grid.entries[1].height = 2000;
    for (const auto& [finest, coarsest, level] : {std::tuple(0, 5, 2), {3, 5, 3}, {0, 1, 1}}) {
        session.finestLevel = finest;
        session.coarsestLevel = coarsest;
        EXPECT_EQ(ChooseKeypointLevel(session), level);
    }
}

TEST(OverlapWitness, LooksAtEachPictureOnce) {
    PhotographedWorld world({{"a", 0, 0}, {"b", 18, 0}});
    const StitchCallbacks callbacks = world.Callbacks();
    StitchSession* stitch = MosCreateStitch(kLayoutRow, 0, kModelOptionRotation, &callbacks);
    ASSERT_EQ(MosLoadImages(stitch, world.Count(), world.Paths(), world.Sizes()), 0);
    const int level = ChooseKeypointLevel(*stitch);
    OverlapWitness(*stitch, level).Look(AllPictures(*stitch), {0, 100});
    std::vector<ImageEntry>& entries = stitch->grid.entries;
    const auto found = entries[0].keypoints.at(level);
    SwapEntries(entries[0], entries[1]);
    OverlapWitness again(*stitch, level);
    again.Look(AllPictures(*stitch), {0, 100});
    EXPECT_EQ(entries[1].keypoints.at(level), found);
    EXPECT_LT(again.ShiftTo(0, 1).value(), 0);
    MosReleaseStitch(stitch);
}

TEST(OverlapWitness, SaysTheSameInWhateverOrderPicturesCome) {
    const std::vector<Photograph> photographs = {{"a", 0, 0}, {"b", 31, 0}};
    double shifts[2];
    for (const int first : {0, 1}) {
        PhotographedWorld world({photographs[first], photographs[1 - first]});
        const StitchCallbacks callbacks = world.Callbacks();
        StitchSession* stitch = MosCreateStitch(kLayoutRow, 0, kModelOptionRotation, &callbacks);
        ASSERT_EQ(MosLoadImages(stitch, world.Count(), world.Paths(), world.Sizes()), 0);
        OverlapWitness witness(*stitch, ChooseKeypointLevel(*stitch));
        witness.Look(AllPictures(*stitch), {0, 100});
        shifts[first] = witness.ShiftTo(first, 1 - first).value();
        MosReleaseStitch(stitch);
    }
    EXPECT_NEAR(shifts[0], shifts[1], 1e-9);
}

TEST(OverlapWitness, KnowsTheNeighboursOfWhatWasCropped) {
    // All that is left of them: the upper part, the middle, and the upper part of what shows almost the same.
    PhotographedWorld world({{"a", 0, 0},
                             {.name = "b", .yaw = 15, .pitch = 14, .height = 160},
                             {.name = "c", .yaw = 15, .pitch = 0, .height = 120},
                             {.name = "d", .yaw = 3, .pitch = 14, .height = 160}});
    const StitchCallbacks callbacks = world.Callbacks();
    StitchSession* stitch = MosCreateStitch(kLayoutRow, 0, kModelOptionRotation, &callbacks);
    ASSERT_EQ(MosLoadImages(stitch, world.Count(), world.Paths(), world.Sizes()), 0);
    OverlapWitness witness(*stitch, ChooseKeypointLevel(*stitch));
    witness.Look(AllPictures(*stitch), {0, 100});
    for (const int cropped : {1, 2, 3}) {
        EXPECT_TRUE(witness.AreNeighbours(0, cropped, true)) << cropped;
        EXPECT_EQ(witness.AreNeighbours(cropped, 0, true), cropped == 3) << cropped;
    }
    MosReleaseStitch(stitch);
}
