// Fits a transform to the points of every pair.
#include "platform/parallel.h"
#include "stitch/align/alignment.h"
#include "stitch/align/transforms.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace {

// The neighbour must lie on its own side, or show the same again, and not behind the camera.
bool IsPlausible(const Matrix3d& m, const GridPair& pair, double focal) {
    const double nearlyNothing =
        kRedundantShift * pair.Along(pair.picture->width, pair.picture->height) / focal;
    return m.m00 + m.m11 + m.m22 >= 1 && pair.Along(m.m02, m.m12) <= nearlyNothing;
}

// Half a picture further on.
Matrix3d DefaultRotation(const GridPair& pair, double focal) {
    const int side = std::min(pair.Along(pair.picture->width, pair.picture->height),
                              pair.Along(pair.neighbour->width, pair.neighbour->height));
    const double angle = std::min(side * 0.5 / focal, std::numbers::pi / 6);
    return Matrix3d::FromAxisAngle(pair.Along(Vector3d{0, -1, 0}, {1, 0, 0}), angle);
}

} // namespace

void FitLinkTransforms(StitchSession& session, int level) {
    const double focal = session.camera.focalLength;
    const std::vector<GridPair> pairs = session.grid.Pairs();
    ParallelFor(int(pairs.size()), [&](int i) {
        const GridPair& pair = pairs[i];
        NeighbourLink& link = pair.Link();
        if (link.points.empty())
            return;
        link.transform = session.IsPlanar()
                             ? FitPlanarRigid(link.points)
                             : FitRotation(link.points, PictureCentre(*pair.picture, level),
                                           PictureCentre(*pair.neighbour, level), focal / (1 << level));
        if (!session.IsPlanar() && !IsPlausible(link.transform, pair, focal))
            link.transform = DefaultRotation(pair, focal);
    });
}
