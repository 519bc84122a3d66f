// Pictures without an order, through the exported call.
#include "stitch/stitched_world.h"

#include <gtest/gtest.h>

namespace {

// What one call gave back. It holds counts and the crop but no pointers, because the session is
// already released when a test reads it. A layout of -1 means that the call wrote none.
struct Outcome {
    int32_t code = -100, layout = -1, columns = 0, rows = 0, overlaps = 0, seams = 0;
    RECT crop{};
};

// Makes a session for one call and releases it again. Whatever test comes through here also checks
// that there is a result exactly when the code is 0 and that no block is left, even after a
// refusal or a cancel.
Outcome StitchUnordered(PhotographedWorld& world) {
    Outcome o;
    const StitchCallbacks callbacks = world.Callbacks();
    StitchSession* stitch = MosCreateStitch(kLayoutRow, 0, kModelOptionRotation, &callbacks);
    void* result = nullptr;
    RECT* overlaps;
    uint16_t** seams;
    // All pictures go in as a single row and the grid that was found comes out: six go in as 6 x 1
    // and can come back as 3 x 2.
    o.columns = world.Count();
    o.rows = 1;
    o.code = MosAutoStyleStitch(stitch, 0xFFFFFF, world.Sizes(), &o.columns, &o.rows, world.Paths(),
                                &o.layout, &result, &o.crop, &overlaps, &o.overlaps, &seams, &o.seams);
    EXPECT_EQ(result != nullptr, o.code == 0);
    MosReleaseStitch(stitch);
    EXPECT_EQ(PhotographedWorld::blocks, 0);
    return o;
}

// As a host with one bar counts them: a 0 after anything else begins the next one.
int RunsOfProgress(const std::vector<int>& reports) {
    // The first run has no step down to 0 before it, so it is counted in advance.
    int runs = 1;
    for (size_t i = 1; i < reports.size(); ++i) {
        // For 0 0 50 100 0 40 this adds one, at the 0 that follows 100, which makes two runs. The
        // second 0 adds nothing, as no progress came before it.
        runs += reports[i] == 0 && reports[i - 1] > 0;
        EXPECT_TRUE(reports[i] == 0 || reports[i] >= reports[i - 1]) << reports[i - 1] << " " << reports[i];
    }
    return runs;
}

TEST(UnorderedStitch, FindsTheLayout) {
    std::vector<Photograph> ring, wideRing;
    // 3 and 10 have no common factor, so each of the ten numbers turns up once. The name tells the
    // place: "2" lies at 72 degrees.
    for (int i = 0; i < 10; ++i) // shuffled: 0, 3, 6, 9, 2 ..
        ring.push_back({std::to_string(i * 3 % 10), i * 3 % 10 * 36.0, 0});
    // The same with seven, as 0 3 6 2 5 1 4, in wider steps of about 51.4 degrees.
    for (int i = 0; i < 7; ++i)
        wideRing.push_back({std::to_string(i * 3 % 7), i * 3 % 7 * 360.0 / 7, 0, 480, 320});
    // The numbers after a name are degrees, sideways and then up. The names are given out of
    // order, and the last member lists them as they have to be sorted.
    const struct {
        std::vector<Photograph> photographs;
        int layout, columns, rows;
        const char* order;
    } cases[] = {
        {{{"c", 60, 1}, {"a", 0, 0}, {"d", 92, -1}, {"b", 31, -1}}, kLayoutRow, 4, 1, "a b c d"},
        // Rows are counted upwards.
        {{{"c", 1, 44}, {"a", 0, 0}, {"d", -1, 65}, {"b", 0, 23}}, kLayoutColumn, 1, 4, "a b c d"},
        {{{"f", 64, 22}, {"b", 32, 0}, {"d", 0, 22}, {"a", 0, 1}, {"e", 33, 23}, {"c", 65, 0}},
         kLayoutTiles,
         3,
         2,
         "a b c d e f"},
        // The upper row stands half a picture to the right.
        {{{"d", 50.5, 12.2}, {"b", 33, 0}, {"c", 12, 16}, {"a", 0, 0}}, kLayoutTiles, 2, 2, "a b c d"},
        {ring, kLayoutRing, 10, 1, "0 1 2 3 4 5 6 7 8 9"},
        {wideRing, kLayoutRing, 7, 1, "0 1 2 3 4 5 6"},
        // Only the larger pictures tell that the last one leads back to the first.
        {{{"a", 0, 0, 640, 200},
          {"b", 60, 0, 640, 200},
          {"c", 120, 0, 640, 200},
          {"d", 180, 0, 640, 200},
          {"e", 240, 0, 640, 200},
          {.name = "f", .yaw = 313, .pitch = 0, .width = 640, .height = 200, .bareRight = 248}},
         kLayoutRing,
         6,
         1,
         "a b c d e f"},
    };
    // Each case has a world of its own, so the reports counted at the end come from one call.
    for (const auto& expected : cases) {
        PhotographedWorld world(expected.photographs);
        const Outcome found = StitchUnordered(world);
        EXPECT_EQ(found.code, 0) << expected.order;
        EXPECT_EQ(found.layout, expected.layout) << expected.order;
        EXPECT_EQ(found.columns, expected.columns) << expected.order;
        EXPECT_EQ(found.rows, expected.rows) << expected.order;
        // A ring may begin anywhere.
        const std::string twice = std::string(expected.order) + " " + expected.order;
        // A ring that begins at 3 reads "3 4 .. 9 0 1 2", which is part of the order written
        // twice. One that runs backwards is not.
        EXPECT_NE(twice.find(world.Names()), twice.npos) << world.Names();
        EXPECT_GT(found.crop.right - found.crop.left, 200) << expected.order;
        EXPECT_GT(found.overlaps, 0);
        EXPECT_GT(found.seams, 0);
        // The bar fills four times, whatever the layout.
        EXPECT_EQ(RunsOfProgress(world.reports), 4) << expected.order;
    }
}

TEST(UnorderedStitch, RefusesPicturesThatDoNotOverlap) {
    // With 150 degrees between them the two have nothing in common.
    PhotographedWorld unrelated({{"a", 0, 0}, {"b", 150, 0}});
    EXPECT_EQ(StitchUnordered(unrelated).code, kStitchNoArrangement);
    // The bar is filled even when the call fails.
    EXPECT_EQ(unrelated.reports.back(), 100);
    // Here a, b and c would make a row, but x and y are strangers to it. A single stranger is let
    // in and named as a doubtful pair, as a later test shows.
    PhotographedWorld two({{"c", 60, 1}, {"a", 0, 0}, {"x", 200, 0}, {"b", 31, -1}, {"y", 250, 40}});
    EXPECT_EQ(StitchUnordered(two).code, kStitchNoArrangement) << "two don't belong to the others";
}

TEST(UnorderedStitch, FindsARowWhosePicturesAreOutOfLine) {
    // The middle picture is 13 degrees off the line of its neighbours. That must not turn the row
    // into tiles.
    PhotographedWorld world({{"c", 62, 0}, {"a", 0, 0}, {"b", 31, -13}});
    const Outcome found = StitchUnordered(world);
    EXPECT_EQ(found.code, 0);
    EXPECT_EQ(found.layout, kLayoutRow);
    EXPECT_EQ(world.Names(), "a b c");
    EXPECT_EQ(RunsOfProgress(world.reports), 4);
}

TEST(UnorderedStitch, DoesNotJoinTheBareEndsOfARow) {
    // The outer ends of a and d are bare, so nothing in them shows that they don't belong
    // together. Were they joined to a ring, it could begin at another picture than a.
    PhotographedWorld world({{.name = "d", .yaw = 93, .pitch = -13, .bareRight = 120},
                             {"b", 31, 0},
                             {.name = "a", .yaw = 0, .pitch = 0, .bareLeft = 120},
                             {"c", 62, -13}});
    EXPECT_EQ(StitchUnordered(world).code, 0);
    // Seven characters are four names and the spaces between them.
    EXPECT_EQ(world.Names().substr(0, 7), "a b c d");
}

TEST(UnorderedStitch, AcceptsAPictureTakenManyTimes) {
    for (const int times : {2, 7}) {
        std::vector<Photograph> same;
        // The places differ by 4 degrees at most, and the seventh picture falls exactly on the
        // first: 6 % 3 and 6 % 2 are both 0.
        for (int i = 0; i < times; ++i)
            same.push_back({std::to_string(i), i % 3 * 2.0, i % 2 * 2.0, 500, 400});
        PhotographedWorld world(same);
        EXPECT_EQ(StitchUnordered(world).code, 0) << times;
    }
}

TEST(UnorderedStitch, FillsAGridWithoutTheCopyOfAPicture) {
    // Five pictures don't fill a grid of two columns and two rows, so one has to go. Whether that
    // is b or its copy is left open.
    PhotographedWorld world({{"d", 33, 22}, {"b", 32, 0}, {"copy", 32, 0}, {"a", 0, 1}, {"c", 0, 22}});
    const Outcome found = StitchUnordered(world);
    EXPECT_EQ(found.code, 0);
    EXPECT_EQ(found.layout, kLayoutTiles);
    EXPECT_EQ(found.columns, 2);
    EXPECT_EQ(found.rows, 2);
}

TEST(UnorderedStitch, NamesAPairThatCannotBeLaidTogether) {
    const struct {
        std::vector<Photograph> photographs;
        std::pair<int, int> doubt;
    } cases[] = {
        // The same lens, but the last picture was saved at half the size.
        {{{.name = "a", .yaw = 0, .pitch = 0, .width = 640, .height = 480, .zoom = 2},
          {.name = "b", .yaw = 30, .pitch = 0, .width = 640, .height = 480, .zoom = 2},
          {.name = "c", .yaw = 60, .pitch = 0}},
         {1, 2}},
        // One that doesn't belong to the others comes last.
        {{{"b", 31, -1}, {"a", 0, 0}, {"stranger", 200, 0}, {"c", 60, 1}}, {2, 3}},
        // A narrow overlap in other light fits.
        {{{"a", 0, 0}, {.name = "b", .yaw = 50, .pitch = 0, .gain = 0.6}}, {-1, -1}},
    };
    for (const auto& expected : cases) {
        PhotographedWorld world(expected.photographs);
        const StitchCallbacks callbacks = world.Callbacks();
        StitchSession* stitch = MosCreateStitch(kLayoutRow, 0, kModelOptionRotation, &callbacks);
        // Both start at -1, which is also what is expected when there is no doubt.
        int32_t columns = world.Count(), rows = 1, first = -1, second = -1;
        void* result = nullptr;
        // The call succeeds although a pair doesn't fit; only the question after it tells. The
        // outputs that aren't wanted may be null.
        EXPECT_EQ(MosAutoStyleStitch(stitch, 0, world.Sizes(), &columns, &rows, world.Paths(), nullptr,
                                     &result, nullptr, nullptr, nullptr, nullptr, nullptr),
                  0);
        // The answer is kept in the session, so it has to be asked for before the release.
        MosGetDoubtfulPair(stitch, &first, &second);
        EXPECT_EQ(std::pair(first, second), expected.doubt);
        MosReleaseStitch(stitch);
    }
}

TEST(UnorderedStitch, ClosesARowThatGoesOnBeyondItsFirstPicture) {
    for (const int surplus : {1, 2}) {
        std::vector<Photograph> row;
        // The steps are 367 / 9, about 40.8 degrees. Picture 9 thus lies 7 degrees beyond picture
        // 0 and 8 higher, and picture 10 lies 7 beyond picture 1. Nine are enough for the ring.
        for (int i = 0; i < 9 + surplus; ++i)
            row.push_back({std::to_string(i), i * 367.0 / 9, i == 9 ? 8.0 : 0.0});
        PhotographedWorld world(row);
        const Outcome found = StitchUnordered(world);
        EXPECT_EQ(found.code, 0);
        EXPECT_EQ(found.layout, kLayoutRing);
        EXPECT_EQ(found.columns, 9);
    }
    // Of two that lie close together one is left out, and no other.
    std::vector<Photograph> circle = {{"x", 84, 0}};
    // Picture 2 stands at 80 degrees, only 4 from x.
    for (int i = 0; i < 9; ++i)
        circle.push_back({std::to_string(i), i * 40.0, 0});
    PhotographedWorld world(circle);
    EXPECT_EQ(StitchUnordered(world).columns, 9);
    // Nine names of one character and eight spaces make 17.
    const std::string left = world.Names().substr(0, 17);
    // True when exactly one of the two is missing. As nine of the ten names are there, no other
    // can be.
    EXPECT_NE(left.find('x') == left.npos, left.find('2') == left.npos) << left;
}

TEST(UnorderedStitch, KeepsFlatOriginalsFlat) {
    const StitchedWorld stitched(
        {{"a", 0, 0, 320, 240, true}, {"b", 200, 5, 320, 240, true}, {"c", 410, -4, 320, 240, true}},
        kLayoutRow, kModelOptionPlanar, 3, 1);
    // A copy, taken before the second stitch replaces the picture.
    const std::vector<uint8_t> ordered = stitched.Pixels();
    std::vector<char16_t> paths = {u'c', 0};
    // Each path has a slot of kPathUnits, and the zeros that fill up the slots end the paths. The
    // order is now c a b.
    paths.resize(3 * kPathUnits);
    paths[kPathUnits] = u'a';
    paths[2 * kPathUnits] = u'b';
    int32_t columns = 3, rows = 1, layout = -1;
    void* result = nullptr;
    // Nothing stays of an earlier stitch.
    stitched.stitch->background = 0;
    // Both values are wrong on purpose: the call brings its own background and has to find the row
    // by itself.
    stitched.stitch->grid.mode = kLayoutTiles;
    // The sizes are still in the order a b c, which makes no difference as all three are equal.
    EXPECT_EQ(MosAutoStyleStitch(stitched.stitch, 0xFFFFFF, stitched.world.Sizes(), &columns, &rows,
                                 paths.data(), &layout, &result, nullptr, nullptr, nullptr, nullptr, nullptr),
              0);
    EXPECT_EQ(layout, kLayoutRow);
    EXPECT_EQ(stitched.Pixels(), ordered);
}

TEST(UnorderedStitch, StopsAtEveryStage) {
    // How many reports there are depends on the cores. In the end the cancel comes with the last one or not
    // at all.
    for (int at = 1;; at += 6) {
        PhotographedWorld world({{"b", 33, 0}, {"a", 0, 0}, {"c", 64, 0}});
        world.cancelAt = at;
        const Outcome found = StitchUnordered(world);
        if (found.code == 0) {
            // A call that got past the report at which it was to stop should not have succeeded.
            EXPECT_LE(int(world.reports.size()), at);
            break;
        }
        EXPECT_EQ(found.code, kStitchCancelled) << at;
    }
}

TEST(UnorderedStitch, RefusesWhatItCannotUse) {
    StitchSession session;
    void* result = nullptr;
    char16_t path[260] = {};
    const ImageSize size{1, 1};
    // The same variable serves as columns and rows. A side of 1 << 16 gives 2^32 cells, a product
    // that doesn't fit into 32 bits.
    for (auto [stitch, side] :
         {std::pair<StitchSession*, int32_t>{nullptr, 1}, {&session, 0}, {&session, 1 << 16}})
        EXPECT_EQ(MosAutoStyleStitch(stitch, 0, &size, &side, &side, path, nullptr, &result, nullptr, nullptr,
                                     nullptr, nullptr, nullptr),
                  kStitchNoPicture)
            << side;
    PhotographedWorld none({});
    EXPECT_EQ(StitchUnordered(none).code, kStitchNoPicture);
}

} // namespace
