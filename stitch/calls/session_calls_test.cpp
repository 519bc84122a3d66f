#include "stitch/session/session.h"

#include <gtest/gtest.h>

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
        stitch->circumference = kTurn;
        EXPECT_EQ(MosGetFullTurn(stitch), c.fullTurn);
        MosReleaseStitch(stitch);
    }
}

TEST(SessionCalls, NoStitchOfWhatTheListDoesNotHold) {
    StitchSession session;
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
    void* result = nullptr;
    for (auto [columns, rows, reference, error] : cases)
        EXPECT_EQ(MosAutoStitchBySpecifiedBrightness(&session, 0, reference, &columns, &rows, nullptr,
                                                     &result, nullptr, nullptr, nullptr, nullptr, nullptr),
                  error)
            << columns << " " << reference[0] << " " << reference[1];
    for (int32_t columns : {0, -1}) {
        int32_t rows = columns;
        EXPECT_EQ(MosAutoStitchBySpecifiedBrightness(&session, 0, nullptr, &columns, &rows, nullptr, &result,
                                                     nullptr, nullptr, nullptr, nullptr, nullptr),
                  kStitchNoPicture);
    }
    EXPECT_FALSE(session.grid.entries[0].isReference) << "the last call named none";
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
        int32_t first = -1, second = -1;
        EXPECT_EQ(MosGetDoubtfulPair(&session, &first, &second), !c.doubtful.empty());
        EXPECT_EQ(std::pair(first, second), c.named);
    }
}

} // namespace
