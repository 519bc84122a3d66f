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

} // namespace
