/*
 * Checks rotations, the solver and the canvas mapping against values that can be worked out by
 * hand. The mapping cases go from a pixel to the canvas and back with one radius, so an error in
 * either direction shows.
 */
#include "stitch/session/geometry.h"

#include <gtest/gtest.h>

#include <numbers>

namespace {

using std::numbers::pi;

constexpr double kRounding = 1e-9;

TEST(Geometry, OnlyASmallTurnIsACorrection) {
    const Vector3d axis = Normalize(Vector3d{1, 2, -2}), none{1, 0, 0};
    const struct {
        double turned, corrected;
        // A third of pi is over the limit and loses its angle but keeps its axis; half a turn
        // loses both.
        Vector3d axis;
    } cases[] = {{0, 0, none}, {0.5, 0.5, axis}, {pi / 3, 0, axis}, {pi, 0, none}};
    for (const auto& c : cases) {
        const std::optional<AxisAngle> turn = Matrix3d::FromAxisAngle(axis, c.turned).ToAxisAngle();
        ASSERT_TRUE(turn);
        EXPECT_NEAR(turn->angle, c.corrected, kRounding);
        EXPECT_NEAR(Dot(turn->axis, c.axis), 1, kRounding);
    }
    // The diagonal adds up to 6, which makes a cosine of 2.5. The mirror's adds up to -3, which
    // makes -2.
    EXPECT_FALSE((Matrix3d::Identity() + Matrix3d::Identity()).ToAxisAngle());
    EXPECT_FALSE((Matrix3d{-1, 0, 0, 0, -1, 0, 0, 0, -1}).ToAxisAngle()) << "a mirror";
}

TEST(Geometry, PredictionsOfOneRotationAreAveraged) {
    // Half a radian about x and half about z average to about a quarter about each: 0.25 times the
    // root of 2 is 0.35.
    Matrix3d sum = Matrix3d::FromAxisAngle({1, 0, 0}, 0.5) + Matrix3d::FromAxisAngle({0, 0, 1}, 0.5);
    sum.Orthonormalize();
    const std::optional<AxisAngle> turn = sum.ToAxisAngle();
    ASSERT_TRUE(turn);
    EXPECT_NEAR(turn->angle, 0.35, 0.01);
    EXPECT_NEAR(turn->axis.x, turn->axis.z, 0.01);
    for (int i = 0; i < 3; i++) {
        EXPECT_NEAR(Length(sum.Column(i)), 1, 1e-6);
        // Tighter than the lengths, because the closing cross products make the right angles while
        // the lengths keep what error the rounds leave.
        EXPECT_NEAR(Dot(sum.Column(i), sum.Column((i + 1) % 3)), 0, 1e-15);
    }
}

TEST(Geometry, SolvesOnlyWhatHasOneAnswer) {
    // Its determinant is 3, so there is one answer.
    const Matrix3d m{2, 0, 1, 0, 3, 0, 1, 0, 1};
    const std::optional<Vector3d> found = Solve(m, m * Vector3d{1, -2, 3});
    ASSERT_TRUE(found);
    EXPECT_NEAR(Length(*found - Vector3d{1, -2, 3}), 0, kRounding);
    // The third column is the first two added up. In doubles the volume need not be exactly 0, so
    // this needs the solver's relative limit.
    EXPECT_FALSE(Solve({0.1, 0.2, 0.3, 0.4, 0.5, 0.9, 0.7, 0.8, 1.5}, {1, 1, 1})) << "a sum of the others";
}

TEST(Geometry, APixelLandsOnTheCanvasAndComesBack) {
    constexpr double kRadius = 100, kFocal = 50;
    const struct {
        const char* name;
        bool column;
        int kind;
        Vector3d ray; // through the pixel
        // In the first case the ray is 50 from the axis and the radius is 100, so its height of 30
        // doubles to 60. The ray to the left lies an eighth of a turn before -z, which is 1.75 pi.
        PlanePoint canvas;
    } cases[] = {
        {"cylinder, ahead", false, kProjectionCylinder, {0, 30, -kFocal}, {0, 60}},
        {"cylinder, to the left",
         false,
         kProjectionCylinder,
         {-kFocal, 0, -kFocal},
         {1.75 * pi * kRadius, 0}},
        {"lying cylinder",
         true,
         kProjectionCylinder,
         {30, kFocal, -kFocal},
         {30 * std::sqrt(2), pi / 4 * kRadius}},
        {"sphere", false, kProjectionSphere, {kFocal, 0, -kFocal}, {pi / 4 * kRadius, 0}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        const ProjectionMapper mapper(c.column, c.kind);
        const PlanePoint canvas =
            mapper.ImageToPlane({c.ray.x, c.ray.y}, kFocal, Matrix3d::Identity(), kRadius);
        EXPECT_NEAR(canvas.x, c.canvas.x, 1e-6);
        EXPECT_NEAR(canvas.y, c.canvas.y, 1e-6);
        // Only directions are compared: the point on the canvas lies farther out than the pixel's
        // ray.
        EXPECT_NEAR(Dot(Normalize(mapper.PlaneToWorld(canvas, kRadius)), Normalize(c.ray)), 1, kRounding);
    }
    // What lies straight above has no azimuth, and gets one.
    const Matrix3d up = Matrix3d::FromAxisAngle({1, 0, 0}, pi / 2);
    // The turned ray runs along the standing cylinder's axis, so it is put at a quarter of a turn.
    // The sphere's pole gets azimuth 0 exactly.
    const ProjectionMapper cylinder(false, kProjectionCylinder), sphere(false, kProjectionSphere);
    EXPECT_NEAR(cylinder.ImageToPlane({0, 0}, kFocal, up, kRadius).x, pi / 2 * kRadius, kRounding);
    EXPECT_EQ(sphere.WorldToPlane({0, 1, 0}, kRadius).x, 0);
}

} // namespace
