#include "stitch/align/pair_matcher.h"

#include "stitch/align/block_match.h"
#include "stitch/align/corners.h"
#include "stitch/align/keypoints.h"
#include "stitch/align/ransac.h"
#include "stitch/align/transforms.h"
#include "stitch/session/rows.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <map>
#include <memory>
#include <numbers>
#include <optional>
#include <utility>

namespace {

constexpr int kLeastPoints = 3;
constexpr int kNarrowOverlap = 12; // too little to look for corners
constexpr int kFewPoints = 15;     // a pair that lies right has more
constexpr int kPlentyOfPoints = 24;
constexpr double kKeypointsPerPoint = 1.5;
constexpr int kFineReach = 15; // how far from its predicted place a block is looked for
// Below the coarsest level: the pictures show enough there to tell a right place from a wrong one, and are
// small. Before it no picture is taken out.
constexpr int kLevelsToWideSearch = 2;
// Full pictures come from the host: only so many bytes of them are held at a time.
constexpr int64_t kMaximumFullPictures = 256 << 20;

enum class Redundant { kNone, kPicture, kNeighbour };

POINT Cut(double x, double y) {
    return {int(std::clamp(x, -1e9, 1e9)), int(std::clamp(y, -1e9, 1e9))};
}

RECT Scaled(const RECT& r, int level) {
    const int scale = 1 << level;
    return {r.left / scale, r.top / scale, r.right / scale, r.bottom / scale};
}

RECT WholePicture(const ImageEntry& entry) {
    return {0, 0, entry.width - 1, entry.height - 1};
}

void SetOverlaps(NeighbourLink& link, const ImageEntry& picture, const ImageEntry& neighbour, int dx,
                 int dy) {
    link.overlapHere = Intersect(WholePicture(picture), Moved(WholePicture(neighbour), dx, dy));
    link.overlapThere = Intersect(WholePicture(neighbour), Moved(WholePicture(picture), -dx, -dy));
}

bool HasFewPoints(const NeighbourLink& link) {
    return link.syntheticPoints || link.points.count < kFewPoints;
}

bool HasPlentyOfPoints(const NeighbourLink& link) {
    return !link.syntheticPoints && link.points.count >= kPlentyOfPoints;
}

SiftContext KeypointsOf(const CImage& picture) {
    SiftContext found({picture.Width(), picture.Height(), picture.Stride(), picture.Row(0)});
    found.Detect(0, 0, [](int) {});
    return found;
}

// The model that relates the two pictures of a pair, for leaving out false matches.
class MatchRansac : public CRansac<PointPair> {
public:
    MatchRansac(const PlanePoint& centreA, const PlanePoint& centreB, double focal, bool planar)
        : CRansac(kLeastPoints, 2003), centreA_(centreA), centreB_(centreB), focal_(focal), planar_(planar) {}

    double Residual(const PointPair& pair) override {
        if (planar_)
            return SquaredDistance(Cut(model_.m00 * pair.b.x + model_.m01 * pair.b.y + model_.m02,
                                       model_.m10 * pair.b.x + model_.m11 * pair.b.y + model_.m12),
                                   pair.a);
        return std::max(
            SquaredDistance(ProjectThroughRotation(model_, focal_, pair.b, centreA_, centreB_), pair.a),
            SquaredDistance(ProjectThroughRotation(back_, focal_, pair.a, centreB_, centreA_), pair.b));
    }

    bool Fit(const std::vector<PointPair>& pairs) override {
        std::vector<POINT> a, b;
        for (const PointPair& pair : pairs) {
            a.push_back(pair.a);
            b.push_back(pair.b);
        }
        if (PointsDegenerate(a) || PointsDegenerate(b))
            return false;
        if (planar_)
            return FitPlanarRigid(pairs, model_);
        std::vector<Vector3d> raysA, raysB;
        for (const PointPair& pair : pairs) {
            raysA.push_back(Normalize({pair.a.x - centreA_.x, pair.a.y - centreA_.y, -focal_}));
            raysB.push_back(Normalize({pair.b.x - centreB_.x, pair.b.y - centreB_.y, -focal_}));
        }
        if (!FitRotationRobust(raysA, raysB, model_))
            return false;
        back_ = model_.Transposed();
        return true;
    }

    const Matrix3d& Model() const { return model_; }

private:
    static double SquaredDistance(const POINT& a, const POINT& b) {
        const double dx = double(a.x) - b.x, dy = double(a.y) - b.y;
        return dx * dx + dy * dy;
    }

    PlanePoint centreA_, centreB_;
    double focal_;
    bool planar_;
    Matrix3d model_, back_;
};

// One pair at one level, with both pictures at hand. It changes nothing but the pair's own link, so that
// pairs can be matched side by side.
class PairMatcher {
public:
    PairMatcher(const StitchSession& session, const GridPair& pair, const CImage& a, const CImage& b,
                int level)
        : session_(session), pair_(pair), link_(pair.Link()), a_(a), b_(b), level_(level),
          focal_(session.camera.focalLength / (1 << level)), planar_(session.IsPlanar()) {}

    void MatchFirst() {
        link_.syntheticPoints = link_.pointsAgree = false;
        const POINT shift{link_.points.points[0].x, link_.points.points[0].y};
        const int scale = 1 << level_;
        SetOverlaps(link_, *pair_.picture, *pair_.neighbour, scale * shift.x, scale * shift.y);
        RECT area = Scaled(link_.overlapThere, level_);
        const auto move = [&](const POINT& p) { return POINT{p.x + shift.x, p.y + shift.y}; };
        if (IsNarrow(area)) {
            MakePoints(area, move);
            return;
        }
        area = {area.left + 2, area.top + 2, area.right - 2, area.bottom - 2};

        const double c = std::cos(link_.coarseAngle), s = std::sin(link_.coarseAngle);
        const double centreX = a_.Width() / 2.0, centreY = a_.Height() / 2.0;
        const auto turn = [&](const POINT& p) {
            const double x = p.x - centreX, y = p.y - centreY;
            return Cut(centreX + c * x + s * y + shift.x, centreY - s * x + c * y + shift.y);
        };
        const std::vector<POINT> corners = FindCorners(b_, area, kMaximumLinkPoints);
        if (!PointsDegenerate(corners)) {
            if (planar_)
                MatchCorners(corners, move, {-11, -11, 11, 11}, true);
            else
                MatchCorners(corners, turn, {-5, -5, 5, 5}, false);
            if (FilterPairs())
                return;
        }
        MakePoints(area, turn);
    }

    // Tells whether one of the two pictures shows nothing that its neighbours don't.
    Redundant MatchFine() {
        link_.syntheticPoints = false;
        RECT area = link_.overlapThere;
        if (pair_.toRight)
            area.right -= WidthOf(area) / 10;
        else
            area.bottom -= HeightOf(area) / 10;
        area = Scaled(area, level_);

        const Matrix3d& m = link_.transform;
        const PlanePoint centreA = PictureCentre(*pair_.picture, level_);
        const PlanePoint centreB = PictureCentre(*pair_.neighbour, level_);
        const auto predict = [&](const POINT& p) {
            // The planar shift is that of the level before, half as large.
            return planar_ ? Cut(m.m00 * p.x + m.m01 * p.y + 2 * m.m02, m.m10 * p.x + m.m11 * p.y + 2 * m.m12)
                           : ProjectThroughRotation(m, focal_, p, centreA, centreB);
        };

        std::vector<POINT> corners;
        if (!IsNarrow(area)) {
            area = {area.left + 4, area.top + 4, area.right - 3, area.bottom - 3};
            corners = FindCorners(b_, area, kMaximumLinkPoints);
        }
        if (corners.size() < kLeastPoints) {
            MakePoints(area, predict);
            return UpdateOverlap();
        }
        const int reach = (planar_ ? 7 : kFineReach) + 4;
        MatchCorners(corners, predict, {-reach, -reach, reach + 1, reach + 1}, true,
                     {2, 2, a_.Width() - 2, a_.Height() - 2});
        const int found = link_.points.count;
        const bool agree = FilterPairs() && LeaveOutFalseMatches(centreA, centreB);
        mostDisagree_ = 2 * link_.points.count < found;
        if (!agree) {
            MakePoints(area, predict);
            for (LinkPoint& point : link_.points) {
                if (pair_.toRight)
                    point.x = std::min(point.x, a_.Width() - 4);
                else
                    point.y = std::min(point.y, a_.Height() - 4);
            }
        }
        return UpdateOverlap();
    }

    // For a pair that the coarse search misplaced, as it does with rocks or leaves, with pictures far out of
    // line, and with those that look far up or down and so stand at an angle to each other: matches it from
    // many places, and keeps the one that explains the most points. A wrong place explains few.
    Redundant MatchWidely() {
        const NeighbourLink narrow = link_;
        NeighbourLink best = link_;
        Redundant found = Redundant::kNone;
        const double fullFocal = std::max(session_.largestWidth, session_.largestHeight);
        focal_ = fullFocal / (1 << level_);
        const int side = pair_.toRight ? pair_.picture->width : pair_.picture->height;
        const int otherSide = pair_.toRight ? pair_.picture->height : pair_.picture->width;
        const auto angleOf = [&](int shift) { return 2 * std::atan(shift / 2.0 / fullFocal); };
        const auto tryPlace = [&](int degrees, int shift, int stray) {
            const double tilt = degrees * std::numbers::pi / 180;
            const Vector3d sideways{0, -std::cos(tilt), std::sin(tilt)}, upwards{1, 0, 0};
            const POINT at = pair_.toRight ? POINT{shift, stray} : POINT{stray, shift};
            link_.transform = Matrix3d::FromAxisAngle(sideways, angleOf(at.x)) *
                              Matrix3d::FromAxisAngle(upwards, angleOf(at.y));
            SetOverlaps(link_, *pair_.picture, *pair_.neighbour, at.x, at.y);
            const Redundant outcome = MatchFine();
            if (!link_.syntheticPoints && link_.points.count > best.points.count) {
                best = link_;
                found = outcome;
            }
        };
        const auto isSure = [&] { return best.points.count >= kPlentyOfPoints; };
        for (int degrees : {0, -10, 10, -20, 20, -30, 30, -40, 40})
            if (!isSure() && (degrees == 0 || pair_.toRight))
                for (int tenths = 8; tenths >= 3; --tenths)
                    tryPlace(degrees, side * tenths / 10, 0);
        if (!isSure()) // a picture taken twice, which the coarse search never finds: it lies on the rim of
                       // its window
            for (int tenths = 2; tenths >= 0; --tenths)
                tryPlace(0, side * tenths / 10, 0);
        for (int ninths : {-1, 1, -2, 2, -3, 3})
            if (!isSure())
                for (int tenths = 8; tenths >= 2; --tenths)
                    tryPlace(0, side * tenths / 10, otherSide * ninths / 9);
        link_ = best.points.count >= kFewPoints ? best : narrow;
        return found;
    }

    // Woods and rocks offer a fair number of blocks at a wrong place too, and dim or hazy pictures hardly any
    // at the right one. Keypoints mind neither: they become the link's points, unless it has true ones from
    // the same place. `found` is what the link has said so far.
    Redundant MatchByKeypoints(Redundant found, int leastKeypoints) {
        const auto mayLie = [&](float dx, float dy) {
            // Dust and date stamps stay in their place. A circle is often taken too far, so that its last
            // picture lies beyond the first.
            return !IsSamePlace(dx, dy, a_.Width(), a_.Height()) &&
                   MayLieAt(ClosesRing() ? std::abs(dx) : dx, dy);
        };
        const std::vector<KeypointPair> pairs = SiftMatchContexts(KeypointsOf(a_), KeypointsOf(b_), mayLie);
        const auto wasInReach = [&](const KeypointPair& p) {
            const POINT expected = ProjectThroughRotation(link_.transform, focal_, {p.xB, p.yB},
                                                          PictureCentre(*pair_.picture, level_),
                                                          PictureCentre(*pair_.neighbour, level_));
            return std::abs(expected.x - p.xA) <= kFineReach && std::abs(expected.y - p.yA) <= kFineReach;
        };
        if (pairs.empty() ||
            (!link_.syntheticPoints && 2 * std::ranges::count_if(pairs, wasInReach) > std::ssize(pairs)))
            return found;
        const NeighbourLink before = link_;
        link_.syntheticPoints = false;
        link_.points.count = 0;
        const int count = std::min(int(pairs.size()), kMaximumLinkPoints);
        for (int i = 0; i < count; ++i) {
            const KeypointPair& p = pairs[i * pairs.size() / count];
            link_.points.Add({p.xA, p.yA, p.xB, p.yB});
        }
        if (std::ssize(pairs) >= leastKeypoints)
            return UpdateOverlap();
        // The next window of a front looks the same, and a few keypoints know better: they name the place,
        // and the blocks there decide.
        MatchRansac place(PictureCentre(*pair_.picture, level_), PictureCentre(*pair_.neighbour, level_),
                          focal_, false);
        if (place.Fit(Pairs()))
            link_.transform = place.Model();
        UpdateOverlap();
        const Redundant there = MatchFine();
        if (!link_.syntheticPoints && link_.points.count > before.points.count)
            return there;
        link_ = before;
        return found;
    }

    // Whether most blocks were found somewhere, but few of them in the same place. The next window of a front
    // gives such points; in woods and on bare walls few blocks are found at all.
    bool MostDisagree() const { return mostDisagree_; }

    // Where walls are bare, each finer level finds fewer points, and the last few would decide alone. Then
    // those of the level before serve better.
    void KeepIfRicher(const NeighbourLink& before) {
        const int count = link_.syntheticPoints ? 0 : link_.points.count;
        if (before.syntheticPoints || count >= kFewPoints || 3 * count >= 2 * before.points.count)
            return;
        link_ = before;
        for (LinkPoint& p : link_.points)
            p = {2 * p.x, 2 * p.y, 2 * p.neighbourX, 2 * p.neighbourY};
    }

    void MatchFrom(const Matrix3d& transform) {
        link_.transform = transform;
        MatchFine();
    }

    // For two pictures that became neighbours when the one between them was taken out.
    Redundant MatchAgain(const POINT& shift) {
        link_.syntheticPoints = link_.pointsAgree = false;
        RECT area = Scaled(link_.overlapThere, level_);
        const auto move = [&](const POINT& p) { return POINT{p.x + shift.x, p.y + shift.y}; };
        bool matched = false;
        if (!IsNarrow(area)) {
            area = {area.left + 4, area.top + 4, area.right - 3, area.bottom - 3};
            const std::vector<POINT> corners = FindCorners(b_, area, kMaximumLinkPoints);
            if (!PointsDegenerate(corners)) {
                MatchCorners(corners, move, {-11, -11, 11, 11}, false);
                matched = FilterPairs();
            }
        }
        if (!matched)
            MakePoints(area, move);
        return UpdateOverlap();
    }

private:
    static constexpr RECT kAnywhere{-2000000000, -2000000000, 2000000000, 2000000000};

    bool ClosesRing() const {
        return session_.grid.mode == kLayoutRing && pair_.neighbour == &session_.grid.entries[0];
    }

    bool IsNarrow(const RECT& area) const {
        return (pair_.toRight ? WidthOf(area) : HeightOf(area)) <= kNarrowOverlap;
    }

    // Looks for each corner of the neighbour around the place where it is expected here.
    template <class Predict>
    void MatchCorners(const std::vector<POINT>& corners, Predict predict, const RECT& around, bool reliable,
                      const RECT& inside = kAnywhere) {
        const RECT whole{0, 0, a_.Width() - 1, a_.Height() - 1};
        link_.points.count = 0;
        for (const POINT& corner : corners) {
            POINT found = predict(corner);
            const RECT area = Intersect(whole, Moved(around, found.x, found.y));
            const double match = MatchBlock(b_, corner, a_, area, !planar_, found);
            if ((reliable ? match > kReliableMatch : match >= 0) && found.x >= inside.left &&
                found.x < inside.right && found.y >= inside.top && found.y < inside.bottom)
                link_.points.Add({found.x, found.y, corner.x, corner.y});
        }
    }

    // Whether a neighbour on this side can be shifted by so many pixels of the level.
    bool MayLieAt(double dx, double dy) const {
        const double x = dx / a_.Width(), y = dy / a_.Height();
        return (pair_.toRight ? x : y) > -kRedundantShift && std::abs(pair_.toRight ? y : x) < kFarthestStray;
    }

    // Takes out pairs that no neighbour on this side could have; false when too few are left.
    bool FilterPairs() {
        const auto wrong = [&](const LinkPoint& p) {
            return !MayLieAt(p.x - p.neighbourX, p.y - p.neighbourY);
        };
        LinkPointList& list = link_.points;
        list.count = int(std::remove_if(list.begin(), list.end(), wrong) - list.begin());
        return list.count >= kLeastPoints;
    }

    std::vector<PointPair> Pairs() const {
        std::vector<PointPair> pairs;
        for (const LinkPoint& p : link_.points)
            pairs.push_back({{p.x, p.y}, {p.neighbourX, p.neighbourY}});
        return pairs;
    }

    bool LeaveOutFalseMatches(const PlanePoint& centreA, const PlanePoint& centreB) {
        const std::vector<PointPair> pairs = Pairs();
        MatchRansac ransac(centreA, centreB, focal_, planar_);
        if (!ransac.Run(pairs, 16, 0.99, 500))
            return false;
        int kept = 0;
        for (int i = 0; i < link_.points.count; ++i)
            if (ransac.Inliers()[i])
                link_.points.points[kept++] = link_.points.points[i];
        link_.points.count = kept;
        link_.pointsAgree = true;
        return kept >= kLeastPoints;
    }

    // Three points where nothing could be matched.
    template <class Predict>
    void MakePoints(const RECT& area, Predict predict) {
        link_.syntheticPoints = true;
        const int thirdX = WidthOf(area) / 3, thirdY = HeightOf(area) / 3;
        const POINT first{area.left + thirdX, area.top + thirdY};
        const POINT second = pair_.toRight ? POINT{area.right - thirdX, area.top + HeightOf(area) / 2}
                                           : POINT{area.left + WidthOf(area) / 2, area.bottom - thirdY};
        const POINT third = pair_.toRight ? POINT{area.left + thirdX, area.bottom - thirdY}
                                          : POINT{area.right - thirdX, area.top + thirdY};
        link_.points.count = 0;
        for (const POINT& point : {first, second, third}) {
            const POINT here = predict(point);
            link_.points.Add({here.x, here.y, point.x, point.y});
        }
    }

    Redundant UpdateOverlap() {
        int64_t sumX = 0, sumY = 0;
        for (const LinkPoint& p : link_.points) {
            sumX += int64_t{p.x} - p.neighbourX;
            sumY += int64_t{p.y} - p.neighbourY;
        }
        const int scale = 1 << level_;
        const POINT mean =
            Cut(double(sumX / link_.points.count * scale), double(sumY / link_.points.count * scale));
        SetOverlaps(link_, *pair_.picture, *pair_.neighbour, mean.x, mean.y);
        const ImageGrid& grid = session_.grid;
        const double shift =
            pair_.toRight ? double(mean.x) / pair_.picture->width : double(mean.y) / pair_.picture->height;
        if (grid.mode == kLayoutTiles || grid.count <= 2 || shift >= kRedundantShift || HasFewPoints(link_))
            return Redundant::kNone;
        return ClosesRing() ? Redundant::kPicture : Redundant::kNeighbour;
    }

    const StitchSession& session_;
    const GridPair& pair_;
    NeighbourLink& link_;
    const CImage &a_, &b_;
    int level_;
    double focal_;
    bool planar_;
    bool mostDisagree_ = false;
};

// Matches all pairs side by side; the host is only called from here.
template <class Match>
void MatchPairs(StitchSession& session, const std::vector<GridPair>& pairs, int level, ProgressBand band,
                Match match) {
    std::map<ImageEntry*, std::unique_ptr<LevelPicture>> held;
    const int total = int(pairs.size());
    for (int begin = 0, end; begin < total; begin = end) {
        std::map<ImageEntry*, std::unique_ptr<LevelPicture>> needed;
        int64_t bytes = 0;
        for (end = begin; end < total; ++end) {
            if (level == 0 && end > begin && bytes > kMaximumFullPictures)
                break;
            for (ImageEntry* entry : {pairs[end].picture, pairs[end].neighbour})
                if (needed.try_emplace(entry).second)
                    bytes += int64_t{entry->width} * entry->height * 3;
        }
        for (auto& [entry, picture] : needed)
            if (const auto found = held.find(entry); found != held.end())
                picture = std::move(found->second);
        held = std::move(needed);
        for (auto& [entry, picture] : held)
            if (!picture)
                picture = std::make_unique<LevelPicture>(session, *entry, level);
        const auto work = [&](int i) {
            const GridPair& pair = pairs[begin + i];
            PairMatcher matcher(session, pair, **held.at(pair.picture), **held.at(pair.neighbour), level);
            match(matcher, begin + i);
        };
        ParallelFor(end - begin, {band.At(begin, total), band.At(end, total)}, work);
    }
}

// Takes the picture at `place` of the line out, and joins its two neighbours.
Redundant RemovePicture(StitchSession& session, int place, int level) {
    ImageGrid& grid = session.grid;
    const bool toRight = grid.mode != kLayoutColumn;
    ImageEntry& before = grid.entries[place - 1];
    ImageEntry& removed = grid.entries[place];
    const auto shift = [&](const ImageEntry& entry) {
        const NeighbourLink& link = toRight ? entry.right : entry.lower;
        return POINT{link.overlapHere.left - link.overlapThere.left,
                     link.overlapHere.top - link.overlapThere.top};
    };
    const POINT one = shift(before), two = shift(removed);
    const POINT chained{one.x + two.x, one.y + two.y};

    grid.Drop(place);

    const int column = toRight ? place - 1 : 0, row = toRight ? 0 : place - 1;
    ImageEntry* after = grid.Neighbour(column, row, toRight);
    if (!after)
        return Redundant::kNone;
    const GridPair pair{column, row, toRight, &before, after};
    SetOverlaps(pair.Link(), before, *after, chained.x, chained.y);
    LevelPicture a(session, before, level), b(session, *after, level);
    const int scale = 1 << level;
    return PairMatcher(session, pair, *a, *b, level).MatchAgain({chained.x / scale, chained.y / scale});
}

} // namespace

void MatchFirstLevel(StitchSession& session, int level, ProgressBand band) {
    MatchPairs(session, session.grid.Pairs(), level, band,
               [](PairMatcher& matcher, int) { matcher.MatchFirst(); });
}

void MatchFineLevel(StitchSession& session, int level, ProgressBand band) {
    ImageGrid& grid = session.grid;
    const int wideLevel = std::max(session.coarsestLevel - kLevelsToWideSearch, session.finestLevel);
    const int lastResortLevel = std::max(wideLevel - 1, session.finestLevel); // large enough for keypoints
    const std::vector<GridPair> pairs = grid.Pairs();
    std::vector<Redundant> found(pairs.size());
    const auto match = [&](PairMatcher& matcher, int i) {
        const NeighbourLink before = pairs[i].Link();
        found[i] = matcher.MatchFine();
        if (level == wideLevel && !session.IsPlanar() && HasFewPoints(pairs[i].Link()))
            found[i] = matcher.MatchWidely();
        const bool wasSure = before.pointsAgree && before.points.count >= kPlentyOfPoints;
        const bool isDoubtful = !wasSure && !HasPlentyOfPoints(pairs[i].Link());
        // A fair number of points may lie wrong too, but gives way only to far more keypoints.
        const int leastKeypoints =
            HasFewPoints(pairs[i].Link()) ? 1 : int(pairs[i].Link().points.count * kKeypointsPerPoint);
        const bool disagree = matcher.MostDisagree() && !HasPlentyOfPoints(pairs[i].Link());
        if (level <= wideLevel || session.IsPlanar())
            matcher.KeepIfRicher(before);
        // Narrow overlaps and fine detail have their keypoints only in larger pictures.
        const bool isLastResort =
            level == lastResortLevel
                ? isDoubtful
                : level == lastResortLevel - 1 &&
                      (disagree || (HasFewPoints(before) && HasFewPoints(pairs[i].Link())));
        if (isLastResort && !session.IsPlanar())
            found[i] = matcher.MatchByKeypoints(found[i], leastKeypoints);
    };
    MatchPairs(session, pairs, level, band, match);
    if (grid.mode == kLayoutTiles || session.IsPlanar() || level > wideLevel)
        return;

    // Pair i joins the pictures i and i + 1 of the line. A picture goes when the pair after it is reached, so
    // that both its neighbours are known.
    std::vector<char> redundant(grid.count);
    for (int i = 0; i < int(found.size()) && grid.count > 2;) {
        const int next = (i + 1) % grid.count;
        if (found[i] != Redundant::kNone)
            redundant[found[i] == Redundant::kPicture ? i : next] = true;
        if (redundant[i] && i > 0) {
            found.erase(found.begin() + i);
            redundant.erase(redundant.begin() + i);
            const Redundant joined = RemovePicture(session, i, level);
            redundant[i % grid.count] = joined == Redundant::kNeighbour;
            continue;
        }
        if (redundant[next] && next == grid.count - 1 && grid.mode != kLayoutRing)
            grid.Drop(next);
        ++i;
    }
}

bool MatchAroundLoops(StitchSession& session, int level, int percent) {
    ImageGrid& grid = session.grid;
    if (grid.mode != kLayoutTiles || session.IsPlanar())
        return false;

    // The transform of a sure link, from the neighbour to the picture or the other way.
    const auto step = [&](int column, int row, bool toRight, bool back) -> std::optional<Matrix3d> {
        ImageEntry* picture = grid.GetItem(column, row);
        if (!picture || !grid.Neighbour(column, row, toRight) || HasFewPoints(picture->Link(toRight)))
            return std::nullopt;
        const Matrix3d& transform = picture->Link(toRight).transform;
        return back ? transform.Transposed() : transform;
    };
    std::vector<GridPair> pairs;
    std::vector<Matrix3d> ways;
    for (const GridPair& pair : grid.Pairs()) {
        if (!HasFewPoints(pair.Link()))
            continue;
        const int c = pair.column, r = pair.row;
        for (const bool before : {false, true}) {
            // Across to the next or the previous line of pictures, along it, and back.
            const int side = before ? -1 : 0, line = before ? -1 : 1;
            const auto out =
                pair.toRight ? step(c, r + side, false, before) : step(c + side, r, true, before);
            const auto along =
                pair.toRight ? step(c, r + line, true, false) : step(c + line, r, false, false);
            const auto home =
                pair.toRight ? step(c + 1, r + side, false, !before) : step(c + side, r + 1, true, !before);
            if (!out || !along || !home)
                continue;
            pairs.push_back(pair);
            ways.push_back(*out * *along * *home);
            break;
        }
    }
    MatchPairs(session, pairs, level, {percent, percent},
               [&](PairMatcher& matcher, int i) { matcher.MatchFrom(ways[i]); });
    return !pairs.empty();
}
