#include "stitch/warp/placement.h"

#include "stitch/align/alignment.h"
#include "stitch/align/transforms.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <optional>

// Points and axes are named by the sign of y, which grows with the stored row.

namespace {

struct Corners {
    Vector3d upper, lower;
};

Corners LeftCorners(const ImageEntry& entry, double focal) {
    const double x = (1 - entry.width) / 2.0, y = (entry.height - 1) / 2.0;
    return {{x, y, -focal}, {x, -y, -focal}};
}

// The frame with the given up axis in which a point lies in the plane of azimuth 0.
Matrix3d UpBasis(const Vector3d& up, const Vector3d& point) {
    const Vector3d side = Normalize(Cross(point, up));
    return Matrix3d::FromColumns(side, up, Normalize(Cross(side, up)));
}

// Turns the up axis upright and the left edge of the first picture to azimuth 0.
Matrix3d LevelToUp(const Vector3d& up, const Corners& corners) {
    const Matrix3d byUpper = UpBasis(up, corners.upper);
    return (Dot(byUpper.Column(0), corners.lower) > 0 ? byUpper : UpBasis(up, corners.lower)).Transposed();
}

class PlacementSolver {
public:
    explicit PlacementSolver(StitchSession& session)
        : session_(session), grid_(session.grid), planar_(session.IsPlanar()) {}

    void Row() {
        Chain();
        if (planar_ || pictures_.empty())
            return;
        for (ImageEntry* picture : pictures_)
            picture->placement.ClampEntries(planar_);
        std::vector<Matrix3d> turns;
        for (size_t i = 1; i < pictures_.size(); i++)
            turns.push_back(pictures_[i]->placement);
        // The picture in the middle stays level.
        const Vector3d side = pictures_[pictures_.size() / 2]->placement.Column(0);
        Apply(LevelToUp(MainAxis(turns, side, {0, 1, 0}), FirstCorners()));
    }

    void Column() {
        Chain();
        if (planar_ || pictures_.empty())
            return;
        Vector3d axis;
        for (ImageEntry* picture : pictures_) {
            picture->placement.ClampEntries(planar_);
            if (picture->placement.m00 > 0)
                axis = axis + picture->placement.Column(0);
        }
        LevelColumn(Normalize(axis));
        TiltColumn();
    }

    void Grid() {
        const std::vector<GridCell> order = grid_.VisitOrder();
        for (const GridCell& cell : order)
            pictures_.push_back(grid_.GetItem(cell.column, cell.row));
        if (pictures_.empty())
            return;
        for (ImageEntry* picture : pictures_)
            picture->placement = Matrix3d::Identity();
        for (size_t i = 1; i < order.size(); i++) {
            const auto [column, row] = order[i];
            if (const ImageEntry* left = Listed(column - 1, row))
                pictures_[i]->placement = left->placement * left->right.transform;
            else if (const ImageEntry* above = Listed(column, row - 1))
                pictures_[i]->placement = above->placement * above->lower.transform;
        }
        if (planar_)
            return;
        for (int pass = 0; pass < 50; pass++)
            for (size_t i = 1; i < order.size(); i++)
                Relax(*pictures_[i], order[i]);
        LevelGrid(GridAxis());
    }

    LoopClosure Ring(int level) {
        // A doubtful pair would bend all others, so it is left out. So many points that agree are right,
        // unless they lay their pictures askew.
        constexpr int kEnoughPoints = 15;
        for (const GridPair& pair : grid_.Pairs())
            if (const NeighbourLink& link = pair.Link();
                !link.fits && (link.points.size() < kEnoughPoints || !LeansAsUsual(link.transform)))
                leftOut_.push_back(&link);
        if (std::ssize(leftOut_) >= grid_.columns)
            leftOut_.clear();
        CloseLoop(level);
        Chain();
        if (pictures_.empty())
            throw CodedError(kStitchFailed);
        Matrix3d left = (pictures_.back()->placement * Step(pictures_.back()->right)).Transposed();
        left.ClampEntries(false);
        const std::optional<AxisAngle> turn = left.ToAxisAngle();
        if (!turn)
            throw CodedError(kStitchFailed);
        if (!leftOut_.empty())
            SpreadOverGaps(*turn);
        const double missed = leftOut_.empty() ? turn->angle : 0;
        const Matrix3d level0 = LevelToUp(MeanUp({turn->axis, missed}), FirstCorners());
        Apply(level0);
        return {level0 * turn->axis, missed};
    }

private:
    Corners FirstCorners() const { return LeftCorners(*pictures_.front(), session_.camera.focalLength); }

    // The pictures of a row, a column or a ring, each placed through the one before.
    void Chain() {
        const bool down = grid_.mode == kLayoutColumn;
        pictures_.clear();
        Matrix3d placement = Matrix3d::Identity();
        for (int i = 0; i < (down ? grid_.rows : grid_.columns); i++) {
            ImageEntry* picture = down ? grid_.GetItem(0, i) : grid_.GetItem(i, 0);
            if (!picture)
                break;
            picture->placement = placement;
            placement = placement * Step(picture->Link(!down));
            pictures_.push_back(picture);
        }
    }

    void Apply(const Matrix3d& turn) {
        for (ImageEntry* picture : pictures_) {
            picture->placement = turn * picture->placement;
            picture->placement.ClampEntries(planar_);
        }
    }

    // The axis that the camera turned about most, at right angles to `side`; near `expected`, or that itself.
    static Vector3d MainAxis(const std::vector<Matrix3d>& turns, const Vector3d& side,
                             const Vector3d& expected) {
        constexpr double kFarthest = 0.7; // cosine
        const auto upright = [&](const Vector3d& axis) { return Dot(axis, expected) < 0 ? -axis : axis; };
        Matrix3d scatter;
        for (const Matrix3d& rotation : turns) {
            const auto turn = rotation.ToAxisAngle();
            if (!turn)
                continue;
            const Vector3d a = upright(turn->axis);
            scatter = scatter + Matrix3d{a.x * a.x, a.x * a.y, a.x * a.z, a.y * a.x, a.y * a.y,
                                         a.y * a.z, a.z * a.x, a.z * a.y, a.z * a.z};
        }
        const auto [x, y, z, none] = MainDirection({{{scatter.m00, scatter.m01, scatter.m02},
                                                     {scatter.m10, scatter.m11, scatter.m12},
                                                     {scatter.m20, scatter.m21, scatter.m22}}});
        const Vector3d most{x, y, z};
        const Vector3d axis = upright(Normalize(most - side * Dot(side, most)));
        return Dot(axis, expected) >= kFarthest ? axis : expected; // without any turn it is no number
    }

    // The camera turns about the vertical within each row. What is up in the pictures themselves leans with
    // the camera, and a horizon levelled by it would be an arch; it serves only where the grid shows a
    // ceiling or the ground.
    Vector3d GridAxis() {
        std::vector<Matrix3d> turns;
        for (int row = 0; row < grid_.rows; row++)
            for (int column = 1; column < grid_.columns; column++) {
                const ImageEntry *first = Listed(0, row), *picture = Listed(column, row);
                if (first && picture)
                    turns.push_back(picture->placement * first->placement.Transposed());
            }
        // On average the pictures are level.
        Vector3d side;
        for (const ImageEntry* picture : pictures_)
            side = side + picture->placement.Column(0);
        return MainAxis(turns, Normalize(side), MeanUp());
    }

    // Of the pictures as the canvas will turn them, which spreads over a circle what it misses.
    Vector3d MeanUp(const AxisAngle& missed = {}) const {
        Vector3d up;
        for (size_t i = 0; i < pictures_.size(); i++) {
            const Matrix3d& placement = pictures_[i]->placement;
            const double share = double(i) / double(pictures_.size());
            if (placement.m11 > 0)
                up = up + Matrix3d::FromAxisAngle(missed.axis, share * missed.angle) * placement.Column(1);
        }
        return Normalize(up);
    }

    // Lays the axis of the column along x, with the middle of the column at azimuth 0.
    void LevelColumn(const Vector3d& axis) {
        const double focal = session_.camera.focalLength;
        const Vector3d first = FirstCorners().lower;
        const Vector3d last = pictures_.back()->placement * LeftCorners(*pictures_.back(), focal).upper;
        const Vector3d middle = Normalize(first) + Normalize(last);
        const Vector3d back = Normalize(axis * Dot(middle, axis) - middle);
        const Matrix3d turn = Matrix3d::FromColumns(axis, Cross(back, axis), back).Transposed();
        for (ImageEntry* picture : pictures_)
            picture->placement = turn * picture->placement;
    }

    void TiltColumn() {
        const Corners corners = FirstCorners();
        double lowest = 0;
        for (const ImageEntry* picture : pictures_)
            for (const Vector3d& corner : {corners.upper, corners.lower}) {
                const Vector3d v = picture->placement * corner;
                lowest = std::min(lowest, v.y / std::hypot(v.y, v.z));
            }
        const double e = std::sqrt(1 - lowest * lowest);
        Apply({1, 0, 0, 0, e, -lowest, 0, lowest, e});
    }

    ImageEntry* Listed(int column, int row) {
        ImageEntry* entry = grid_.GetItem(column, row);
        return std::find(pictures_.begin(), pictures_.end(), entry) != pictures_.end() ? entry : nullptr;
    }

    // Settles a picture between what its neighbours say of it.
    void Relax(ImageEntry& picture, const GridCell& cell) {
        Matrix3d sum;
        bool any = false;
        auto predict = [&](int column, int row, auto transform) {
            if (const ImageEntry* neighbour = Listed(column, row)) {
                sum = sum + neighbour->placement * transform(*neighbour);
                any = true;
            }
        };
        predict(cell.column - 1, cell.row, [](const ImageEntry& left) { return left.right.transform; });
        predict(cell.column, cell.row - 1, [](const ImageEntry& above) { return above.lower.transform; });
        predict(cell.column + 1, cell.row,
                [&](const ImageEntry&) { return picture.right.transform.Transposed(); });
        predict(cell.column, cell.row + 1,
                [&](const ImageEntry&) { return picture.lower.transform.Transposed(); });
        if (!any)
            return;
        sum.Orthonormalize();
        picture.placement = sum;
    }

    // Upright, with no left corner of the first column before azimuth 0.
    void LevelGrid(const Vector3d& up) {
        Matrix3d turn = Matrix3d::Identity();
        for (int row = 0; row < grid_.rows; row++) {
            const ImageEntry* picture = grid_.GetItem(0, row);
            if (!picture)
                continue;
            const Corners corners = LeftCorners(*picture, session_.camera.focalLength);
            for (const Vector3d& corner : {corners.upper, corners.lower}) {
                const Vector3d v = picture->placement * corner;
                if (Dot({turn.m00, turn.m01, turn.m02}, v) < 0)
                    turn = UpBasis(up, v).Transposed();
            }
        }
        Apply(turn);
    }

    bool IsLeftOut(const NeighbourLink& link) const {
        return std::ranges::find(leftOut_, &link) != leftOut_.end();
    }

    // From a picture to the next one: a usual step where the link is left out.
    Matrix3d Step(const NeighbourLink& link) { return IsLeftOut(link) ? UsualStep() : link.transform; }

    Matrix3d UsualStep() {
        Matrix3d sum;
        for (const GridPair& pair : grid_.Pairs())
            if (pair.Link().fits)
                sum = sum + pair.Link().transform;
        sum.Orthonormalize();
        return sum;
    }

    // Closes a ring where links are left out, and moves no other pair.
    void SpreadOverGaps(const AxisAngle& turn) {
        int gaps = 0;
        for (ImageEntry* picture : pictures_) {
            picture->placement =
                Matrix3d::FromAxisAngle(turn.axis, turn.angle * gaps / double(leftOut_.size())) *
                picture->placement;
            gaps += IsLeftOut(picture->right);
        }
    }

    // Whether two pictures lean to each other hardly more than sure neighbours do.
    bool LeansAsUsual(const Matrix3d& step) {
        const double mostLean = std::cos(6 * std::numbers::pi / 180);
        return Dot(step.Column(1), UsualStep().Column(1)) >= mostLean;
    }

    // By how much the links miss a full turn, with its sign.
    double LoopError() {
        Matrix3d product = Matrix3d::Identity();
        for (int i = 0; i < grid_.columns; i++)
            if (const ImageEntry* picture = grid_.GetItem(i, 0))
                product = product * Step(picture->right);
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
    const bool planar_;
    std::vector<ImageEntry*> pictures_;
    std::vector<const NeighbourLink*> leftOut_; // of a ring
};

} // namespace

LoopClosure PlacePictures(StitchSession& session, int level) {
    PlacementSolver solver(session);
    switch (session.grid.mode) {
    case kLayoutRing:
        return solver.Ring(level);
    case kLayoutColumn:
        solver.Column();
        break;
    case kLayoutTiles:
        solver.Grid();
        break;
    default:
        solver.Row();
    }
    return {};
}
