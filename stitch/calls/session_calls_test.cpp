/*
 * Checks the exported calls without loading or aligning a picture. Each test makes its session,
 * through MosCreateStitch or on the stack, and fills in by hand the fields that the calls read.
 * Then it compares what comes back with a table or a list of expected answers.
 */
#include "stitch/calls/stitch_calls.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <span>

namespace {

TEST(SessionCalls, TheLayoutDecidesOnCameraAndCanvas) {
    constexpr int kTurn = 1000;
    const struct {
        int layout, option, model, projection, fullTurn;
    } cases[] = {
        {kLayoutRow, kModelOptionRotation, kModelRotationEstimated, kProjectionCylinder, kTurn},
        {kLayoutColumn, kModelOptionRotation, kModelRotationEstimated, kProjectionCylinder, 0},
        {kLayoutTiles, kModelOptionGiven, kModelRotationGiven, kProjectionSphere, kTurn},
        {kLayoutTiles, kModelOptionPlanar, kModelPlanar, kProjectionPlanar, 0},
        {kLayoutRing, kModelOptionPlanar, kModelRotationEstimated, kProjectionCylinder, kTurn},
    };
    for (const auto& c : cases) {
        const StitchCallbacks callbacks{};
        StitchSession* stitch = MosCreateStitch(c.layout, 0, c.option, &callbacks);
        ASSERT_TRUE(stitch);
        EXPECT_EQ(stitch->camera.model, c.model);
        EXPECT_EQ(stitch->projection, c.projection);
        // No composition has run, so the circumference is set by hand. The column and the planar
        // tiles must still answer 0, and the ring gets a cylinder although it asked for planar.
        stitch->circumference = kTurn;
        EXPECT_EQ(MosGetFullTurn(stitch), c.fullTurn);
        MosReleaseStitch(stitch);
    }
}

TEST(SessionCalls, NoStitchOfWhatTheListDoesNotHold) {
    StitchSession session;
    // With three entries, reference column 3 lies inside a grid of four columns but past the last
    // entry. Reference 0 passes that check, and then MosAutoStitch refuses four pictures out of
    // three.
    session.grid.entries.resize(3);
    session.grid.entries[0].isReference = true;
    const struct {
        int32_t columns, rows;
        int32_t reference[2];
        int32_t error;
    } cases[] = {
        {0, 1, {-1, 0}, kStitchNoReference}, {2, 1, {2, 0}, kStitchNoReference},
        {2, 1, {0, 1}, kStitchNoReference},  {2, 1, {0, -1}, kStitchNoReference},
        {4, 1, {3, 0}, kStitchNoReference},  {4, 1, {0, 0}, kStitchNoPicture},
    };
    // Has to be there: without a place for the result the call returns kStitchNoMemory before it
    // looks at the grid.
    void* result = nullptr;
    for (auto [columns, rows, reference, error] : cases)
        EXPECT_EQ(MosAutoStitchBySpecifiedBrightness(&session, 0, reference, &columns, &rows, nullptr,
                                                     &result, nullptr, nullptr, nullptr, nullptr, nullptr),
                  error)
            << columns << " " << reference[0] << " " << reference[1];
    // The product of -1 and -1 is 1, which three entries could fill, so each side must be checked
    // by itself.
    for (int32_t columns : {0, -1}) {
        int32_t rows = columns;
        EXPECT_EQ(MosAutoStitchBySpecifiedBrightness(&session, 0, nullptr, &columns, &rows, nullptr, &result,
                                                     nullptr, nullptr, nullptr, nullptr, nullptr),
                  kStitchNoPicture);
    }
    EXPECT_FALSE(session.grid.entries[0].isReference) << "the last call named none";
}

TEST(SessionCalls, AGridTellsWhereItsPicturesAndItsRowsOverlap) {
    StitchSession session;
    session.grid.mode = kLayoutTiles;
    session.grid.entries.resize(4);
    session.grid.Reshape(2, 2);
    session.canvas = {10, 20, 290, 180};
    const RECT places[] = {{10, 20, 110, 100}, {90, 20, 190, 100}, {10, 80, 110, 180}, {200, 80, 290, 180}};
    for (int i = 0; i < 4; i++)
        session.grid.entries[i].composed.placed = places[i];
    session.grid.entries[0].composed.row = {10, 20, 190, 100};
    session.grid.entries[2].composed.row = {10, 80, 290, 180};
    RECT* overlaps = nullptr;
    int32_t count = 0;
    GiveResults(session, {.overlaps = &overlaps, .overlapCount = &count}, true);
    // First the pairs side by side, then the first pictures of the two rows, then the rows
    // themselves. Pictures 0 and 1 share {90, 20, 110, 100}, which becomes {80, 0, 100, 80} once
    // the canvas corner (10, 20) is taken off. Pictures 2 and 3 don't touch, and keep an empty
    // place in the list.
    const RECT expected[] = {{80, 0, 100, 80}, {}, {0, 60, 100, 80}, {0, 60, 180, 80}};
    EXPECT_TRUE(std::ranges::equal(std::span(overlaps, count), expected, AreEqual));
}

TEST(SessionCalls, TheFirstDoubtfulPairIsTheUpperLeftOne) {
    struct Link {
        int picture;
        bool toRight;
    };
    const struct {
        std::vector<Link> doubtful;
        std::pair<int, int> named;
    } cases[] = {
        // Two rows of two; the last one is the upper one.
        {{{0, true}, {2, true}}, {2, 3}},
        {{{0, true}, {0, false}}, {2, 0}},
        {{{0, false}, {1, false}}, {2, 0}},
        {{}, {-1, -1}},
    };
    for (const auto& c : cases) {
        StitchSession session;
        session.grid.mode = kLayoutTiles;
        session.grid.entries.resize(4);
        session.grid.Reshape(2, 2);
        for (const Link& link : c.doubtful)
            session.grid.entries[link.picture].Link(link.toRight).fits = false;
        // Without a doubtful pair the call must leave both numbers alone, so the last case expects
        // -1 twice.
        int32_t first = -1, second = -1;
        EXPECT_EQ(MosGetDoubtfulPair(&session, &first, &second), !c.doubtful.empty());
        EXPECT_EQ(std::pair(first, second), c.named);
    }
}

} // namespace
