// Fits a transform to the points of every pair.
#include "platform/parallel.h"
#include "stitch/align/alignment.h"
#include "stitch/align/transforms.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace {

constexpr double kSyntheticResidual = 10;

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

void FitRotation(const GridPair& pair, double fullFocal, int level) {
    NeighbourLink& link = pair.Link();
    const double focal = fullFocal / (1 << level);
    const PlanePoint centreA = PictureCentre(*pair.picture, level);
    const PlanePoint centreB = PictureCentre(*pair.neighbour, level);
    std::vector<Vector3d> a, b;
    for (const LinkPoint& p : link.points) {
        a.push_back(Normalize({p.x - centreA.x, p.y - centreA.y, -focal}));
        b.push_back(Normalize({p.neighbourX - centreB.x, p.neighbourY - centreB.y, -focal}));
    }
    if (!FitRotationRobust(a, b, link.transform) || !IsPlausible(link.transform, pair, fullFocal))
        link.transform = DefaultRotation(pair, fullFocal);
    double sum = 0;
    for (size_t i = 0; i < a.size(); ++i) {
        const Vector3d error = a[i] - link.transform * b[i];
        sum += Dot(error, error);
    }
    link.residual = sum / double(a.size());
}

void FitPlanar(const GridPair& pair) {
    NeighbourLink& link = pair.Link();
    std::vector<PointPair> pairs;
    for (const LinkPoint& p : link.points)
        pairs.push_back({{p.x, p.y}, {p.neighbourX, p.neighbourY}});
    FitPlanarRigid(pairs, link.transform, &link.residual);
}

} // namespace

void FitLinkTransforms(StitchSession& session, int level) {
    const std::vector<GridPair> pairs = session.grid.Pairs();
    ParallelFor(int(pairs.size()), [&](int i) {
        NeighbourLink& link = pairs[i].Link();
        if (link.points.count == 0)
            return;
        if (session.IsPlanar())
            FitPlanar(pairs[i]);
        else
            FitRotation(pairs[i], session.camera.focalLength, level);
        if (link.syntheticPoints)
            link.residual = kSyntheticResidual;
    });
}
