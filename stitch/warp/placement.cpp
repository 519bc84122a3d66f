#include "stitch/warp/placement.h"

#include "stitch/align/alignment.h"
#include "stitch/align/transforms.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <optional>
#include <span>

// Points and axes are named by the sign of y, which grows with the stored row.

namespace {

// The frame with the given up axis in which a point lies in the plane of azimuth 0.
Matrix3d UpBasis(const Vector3d& up, const Vector3d& point) {
    const Vector3d side = Normalize(Cross(point, up));
    return Matrix3d::FromColumns(side, up, Normalize(Cross(side, up)));
}

class PlacementSolver {
public:
    explicit PlacementSolver(StitchSession& session)
        : session_(session), grid_(session.grid), pictures_(grid_.entries.data(), grid_.Placed()) {}

    void Place() {
        Chain();
        if (session_.IsPlanar())
            return;
        if (grid_.mode == kLayoutColumn) {
            // The axis of the turn lies along x, and the lower left corner at azimuth 0.
            const Vector3d axis = MeanAxis(0), up = Normalize(Cross(axis, LeftCorner(-1)));
            Apply(Matrix3d::FromColumns(axis, up, Cross(axis, up)).Transposed());
            return;
        }
        if (grid_.mode == kLayoutTiles)
            Relax();
        Apply(LevelToUp(TurningAxis()));
    }

    LoopClosure Ring(int level) {
        // A doubtful pair would bend all others, so it is left out, unless all are doubtful.
        for (const ImageEntry& picture : pictures_)
            gaps_ += !picture.right.Joins();
        gaps_ %= grid_.columns;
        CloseLoop(level);
        Chain();
        const ImageEntry& last = pictures_.back();
        const std::optional<AxisAngle> turn = (last.placement * Step(last.right)).Transposed().ToAxisAngle();
        if (!turn)
            throw CodedError(kStitchFailed);
        SpreadOverGaps(*turn);
        const double missed = gaps_ > 0 ? 0 : turn->angle;
        const Matrix3d upright = LevelToUp(MeanAxis(1, {turn->axis, missed}));
        Apply(upright);
        return {upright * turn->axis, missed};
    }

private:
    // Each picture through the one before.
    void Chain() {
        for (int i = 0; i < std::ssize(pictures_); i++) {
            const int before = grid_.Before(i);
            pictures_[i].placement = before < 0 ? Matrix3d::Identity()
                                                : pictures_[before].placement *
                                                      Step(pictures_[before].Link(i % grid_.columns != 0));
        }
    }

    // Settles the pictures of a grid between what their neighbours say of them.
    void Relax() {
        const std::vector<GridPair> pairs = grid_.Pairs();
        for (int pass = 0; pass < 50; pass++)
            for (ImageEntry& picture : pictures_.subspan(1)) {
                Matrix3d sum;
                for (const GridPair& pair : pairs) {
                    if (pair.neighbour == &picture)
                        sum = sum + pair.picture->placement * pair.Link().transform;
                    if (pair.picture == &picture)
                        sum = sum + pair.neighbour->placement * pair.Link().transform.Transposed();
                }
                sum.Orthonormalize();
                picture.placement = sum;
            }
    }

    void Apply(const Matrix3d& turn) {
        for (ImageEntry& picture : pictures_)
            picture.placement = turn * picture.placement;
    }

    // Of the first picture, the upper one (1) or the lower one (-1).
    Vector3d LeftCorner(int upper) const {
        const ImageEntry& first = pictures_.front();
        return {(1 - first.width) / 2.0, upper * (first.height - 1) / 2.0, -session_.camera.focalLength};
    }

    // Turns the up axis upright and the left edge of the first picture to azimuth 0.
    Matrix3d LevelToUp(const Vector3d& up) const {
        const Matrix3d byUpper = UpBasis(up, LeftCorner(1));
        return (Dot(byUpper.Column(0), LeftCorner(-1)) > 0 ? byUpper : UpBasis(up, LeftCorner(-1)))
            .Transposed();
    }

    // The axis that the camera turned about most, within each row. What is up in the pictures themselves
    // leans with the camera, and a horizon levelled by it would be an arch; it serves only where the pictures
    // show a ceiling or the ground.
    Vector3d TurningAxis() const {
        constexpr double kFarthest = 0.7; // cosine
        const Vector3d up = MeanAxis(1);
        SymmetricMatrix scatter{};
        Vector3d side;
        for (int i = 0; i < std::ssize(pictures_); i++) {
            const int column = i % grid_.columns;
            const Matrix3d& placement = pictures_[i].placement;
            side = side + placement.Column(0);
            const auto turn = (placement * pictures_[i - column].placement.Transposed()).ToAxisAngle();
            if (column == 0 || !turn)
                continue;
            const double axis[] = {turn->axis.x, turn->axis.y, turn->axis.z};
            for (int a = 0; a < 3; a++)
                for (int b = 0; b < 3; b++)
                    scatter[a][b] += axis[a] * axis[b];
        }
        const auto [x, y, z, none] = MainDirection(scatter);
        const Vector3d most{x, y, z};
        // Level on average: what lies beside the middle of the view can't tell how that leans.
        side = Normalize(side - most * Dot(side, most));
        double lean = 0, weight = 0;
        for (const ImageEntry& picture : pictures_) {
            const Vector3d right = picture.placement.Column(0);
            lean += Dot(right, most) * Dot(right, side);
            weight += Dot(right, side) * Dot(right, side);
        }
        Vector3d axis = Normalize(most - side * (lean / weight));
        if (Dot(axis, up) < 0)
            axis = -axis;
        return Dot(axis, up) >= kFarthest ? axis : up; // without any turn it is no number
    }

    // What is to the right (0) or up (1) in the pictures, as the canvas will turn them: it spreads over a
    // circle what that misses.
    Vector3d MeanAxis(int index, const AxisAngle& missed = {}) const {
        Vector3d sum;
        for (size_t i = 0; i < pictures_.size(); i++) {
            const double share = double(i) / double(pictures_.size());
            sum = sum + Matrix3d::FromAxisAngle(missed.axis, share * missed.angle) *
                            pictures_[i].placement.Column(index);
        }
        return Normalize(sum);
    }

    bool IsLeftOut(const NeighbourLink& link) const { return gaps_ > 0 && !link.Joins(); }

    // From a picture to the next one: a usual step where the link is left out.
    Matrix3d Step(const NeighbourLink& link) const {
        if (!IsLeftOut(link))
            return link.transform;
        Matrix3d sum;
        for (const ImageEntry& picture : pictures_)
            if (!IsLeftOut(picture.right))
                sum = sum + picture.right.transform;
        sum.Orthonormalize();
        return sum;
    }

    // Closes a ring where links are left out, and moves no other pair.
    void SpreadOverGaps(const AxisAngle& turn) {
        int passed = 0;
        for (ImageEntry& picture : pictures_) {
            if (passed > 0)
                picture.placement =
                    Matrix3d::FromAxisAngle(turn.axis, turn.angle * passed / gaps_) * picture.placement;
            passed += IsLeftOut(picture.right);
        }
    }

    // By how much the links miss a full turn, with its sign.
    double LoopError() {
        Matrix3d product = Matrix3d::Identity();
        for (const ImageEntry& picture : pictures_)
            product = product * Step(picture.right);
        return std::clamp(product.m02, -1.0, 1.0);
    }

    void CloseLoop(int level) {
        double& focal = session_.camera.focalLength;
        const double error = LoopError();
        double low = focal, high = focal;
        if (error > 0)
            low = (1 - std::asin(error) / std::numbers::pi) * focal;
        else
            high = (1 + std::asin(-error) / std::numbers::pi) * focal;
        for (int i = 0; i < 20; i++) {
            focal = (low + high) / 2;
            FitLinkTransforms(session_, level);
            (LoopError() > 0 ? high : low) = focal;
        }
        focal = (low + high) / 2;
    }

    StitchSession& session_;
    ImageGrid& grid_;
    const std::span<ImageEntry> pictures_;
    int gaps_ = 0; // in a ring, where links are left out
};

} // namespace

LoopClosure PlacePictures(StitchSession& session, int level) {
    PlacementSolver solver(session);
    if (session.grid.mode == kLayoutRing)
        return solver.Ring(level);
    solver.Place();
    return {};
}
