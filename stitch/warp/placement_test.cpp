// Circles of known cameras, some of whose pairs lie wrong.
#include "stitch/warp/placement.h"

#include "stitch/align/alignment.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <numbers>
#include <set>
#include <string>

namespace {

constexpr int kPictures = 10, kWidth = 600, kHeight = 400;
constexpr double kFocalLength = 500, kDegree = std::numbers::pi / 180;

// Each picture is 36 degrees further on. The neighbours in wrong pairs lie a fifth of the height too high,
// all others by the drift, and the second pair by the rise.
void MakeRing(StitchSession& session, const std::set<int>& wrong, const std::set<int>& doubtful,
              int drift = 0, int rise = 0) {
    session.grid.mode = kLayoutRing;
    session.grid.Reshape(kPictures, 1);
    session.grid.count = kPictures;
    session.grid.entries.resize(kPictures);
    session.camera.focalLength = kFocalLength * 1.05;
    session.coarsestLevel = session.finestLevel = 0;
    const Matrix3d step = Matrix3d::FromAxisAngle({0, -1, 0}, 2 * std::numbers::pi / kPictures);
    for (int i = 0; i < kPictures; ++i) {
        ImageEntry& entry = session.grid.entries[i];
        entry.width = kWidth;
        entry.height = kHeight;
        entry.right.fits = !doubtful.contains(i);
        for (int y = 20; y < kHeight; y += 60)
            for (int x = 20; x < 200; x += 60) {
                const Vector3d ray =
                    step * Vector3d{x - (kWidth - 1) / 2.0, y - (kHeight - 1) / 2.0, -kFocalLength};
                const double scale = -kFocalLength / ray.z;
                entry.right.points.push_back({int(std::lround(ray.x * scale + (kWidth - 1) / 2.0)),
                                              int(std::lround(ray.y * scale + (kHeight - 1) / 2.0)) +
                                                  (wrong.contains(i) ? kHeight / 5 : drift) +
                                                  (i == 1 ? rise : 0),
                                              x, y});
            }
    }
    FitLinkTransforms(session, 0);
}

// By how much two neighbours are placed otherwise than their points say, in radians.
double Bend(const ImageEntry& picture, const ImageEntry& neighbour) {
    const Matrix3d off =
        picture.right.transform.Transposed() * picture.placement.Transposed() * neighbour.placement;
    return std::acos(std::clamp((off.m00 + off.m11 + off.m22 - 1) / 2, -1.0, 1.0));
}

} // namespace

TEST(Placement, ADoubtfulPairBendsNoOther) {
    const struct {
        const char* name;
        std::set<int> wrong, doubtful;
        int rise = 0;
    } cases[] = {
        {"none", {}, {}},
        {"the last one", {9}, {9}},
        {"one in the middle", {4}, {4}},
        {"two, and one that is right", {3, 9}, {3, 6, 9}},
        {"both of one picture", {5, 6}, {5, 6}},
        {"one, in a circle that misses its beginning", {4}, {4}, 20},
        {"two in such a circle", {4, 7}, {4, 7}, 20},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        StitchSession session;
        MakeRing(session, c.wrong, c.doubtful, 0, c.rise);
        const LoopClosure loop = PlacePictures(session, 0);
        EXPECT_NEAR(session.camera.focalLength, kFocalLength, 2);
        EXPECT_LT(loop.angle, 0.5 * kDegree);
        for (const ImageEntry& entry : session.grid.entries)
            EXPECT_GT(entry.placement.m11, std::cos((c.rise > 0 ? 3 : 0.5) * kDegree)) << "leans";
        // The gaps take all that the others miss.
        for (int i = 0; i < kPictures; ++i) {
            const ImageEntry &here = session.grid.entries[i],
                             &next = session.grid.entries[(i + 1) % kPictures];
            EXPECT_LT(c.wrong.contains(i) ? 0 : Bend(here, next), (c.wrong.empty() ? 0.3 : 0.05) * kDegree)
                << i;
        }
    }
}

TEST(Placement, ADoubtfulPairThatLiesWellCounts) {
    for (const int drift : {0, 8}) { // 9 degrees in all
        SCOPED_TRACE(drift);
        StitchSession sure, doubtful;
        MakeRing(sure, {}, {}, drift);
        MakeRing(doubtful, {}, {0, 9}, drift);
        EXPECT_EQ(PlacePictures(sure, 0).angle, PlacePictures(doubtful, 0).angle);
        EXPECT_EQ(sure.camera.focalLength, doubtful.camera.focalLength);
    }
}

TEST(Placement, ACircleStandsUprightOnceWhatItMissesIsSpread) {
    StitchSession session;
    MakeRing(session, {}, {}, 0, 30); // 3.4 degrees
    const LoopClosure loop = PlacePictures(session, 0);
    Vector3d up;
    for (int i = 0; i < kPictures; ++i)
        up = up + Matrix3d::FromAxisAngle(loop.axis, loop.angle * i / kPictures) *
                      session.grid.entries[i].placement.Column(1);
    EXPECT_GT(Normalize(up).y, std::cos(0.1 * kDegree));
}
