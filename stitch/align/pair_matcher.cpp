#include "stitch/align/pair_matcher.h"

#include "stitch/align/alignment.h"
#include "stitch/align/block_match.h"
#include "stitch/align/corners.h"
#include "stitch/align/keypoints.h"
#include "stitch/align/ransac.h"
#include "stitch/align/transforms.h"
#include "stitch/exposure/likeness.h"
#include "stitch/order/overlap_witness.h"
#include "stitch/session/rows.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <map>
#include <memory>
#include <numbers>
#include <set>
#include <utility>

namespace {

constexpr size_t kLeastPoints = 3;
constexpr int kFewPoints = 15;    // a pair that lies right has more
constexpr int kHardlyEnough = 17; // a pair that lies wrong may have as many, and then loses them
constexpr int kFineReach = 15;    // how far from its predicted place a block is looked for
// Below the coarsest level: the pictures show enough there to tell a right place from a wrong one, and are
// small. Before it no picture is taken out.
constexpr int kLevelsToWideSearch = 2;
// Full pictures come from the host: only so many bytes of them are held at a time.
constexpr int64_t kMaximumFullPictures = 256 << 20;
constexpr int64_t kLargestToLookAround = 2 * 240 * 240; // pixels

RECT Scaled(const RECT& r, int level) {
    const int scale = 1 << level;
    return {r.left / scale, r.top / scale, r.right / scale, r.bottom / scale};
}

RECT WholePicture(const ImageEntry& entry) {
    return {0, 0, entry.width - 1, entry.height - 1};
}

void SetOverlaps(const GridPair& pair, int dx, int dy) {
    const RECT picture = WholePicture(*pair.picture), neighbour = WholePicture(*pair.neighbour);
    pair.Link().overlapHere = Intersect(picture, Moved(neighbour, dx, dy));
    pair.Link().overlapThere = Intersect(neighbour, Moved(picture, -dx, -dy));
}

// Where the overlaps put the neighbour's first pixel.
POINT ShiftOf(const NeighbourLink& link) {
    return {link.overlapHere.left - link.overlapThere.left, link.overlapHere.top - link.overlapThere.top};
}

int CountTruePoints(const NeighbourLink& link) {
    return link.syntheticPoints ? 0 : int(link.points.size());
}

bool HasFewPoints(const NeighbourLink& link) {
    return CountTruePoints(link) < kFewPoints;
}

// Puts the overlaps where the link's points say, which are of this level.
void UpdateOverlaps(const GridPair& pair, int level) {
    const std::vector<LinkPoint>& points = pair.Link().points;
    int64_t sumX = 0, sumY = 0;
    for (const LinkPoint& p : points) {
        sumX += int64_t{p.x} - p.neighbourX;
        sumY += int64_t{p.y} - p.neighbourY;
    }
    const int64_t count = std::ssize(points);
    const POINT mean = ToPixel(double(sumX / count * (1 << level)), double(sumY / count * (1 << level)));
    SetOverlaps(pair, mean.x, mean.y);
}

// How far a neighbour that is shifted by so many pixels of the level lies on its side: in pictures.
double StepOf(const GridPair& pair, int level, double dx, double dy) {
    return pair.Along(dx / (pair.picture->width >> level), dy / (pair.picture->height >> level));
}

// One pair at one level, with both pictures at hand. It changes nothing but the pair's own link, so that
// pairs can be matched side by side.
class PairMatcher {
public:
    PairMatcher(const StitchSession& session, const GridPair& pair, const CImage& a, const CImage& b,
                int level)
        : session_(session), pair_(pair), link_(pair.Link()), a_(a), b_(b), level_(level),
          focal_(session.camera.focalLength / (1 << level)), planar_(session.IsPlanar()),
          centreA_(PictureCentre(*pair.picture, level)), centreB_(PictureCentre(*pair.neighbour, level)) {}

    // Matches the pair where the coarse search put it.
    void MatchFirst() {
        link_.pointsAgree = false;
        const POINT shift{link_.points[0].x, link_.points[0].y};
        SetOverlaps(pair_, shift.x * (1 << level_), shift.y * (1 << level_));
        const double c = std::cos(link_.coarseAngle), s = std::sin(link_.coarseAngle);
        const double centreX = a_.Width() / 2.0, centreY = a_.Height() / 2.0;
        const auto predict = [&](const POINT& p) {
            const double x = p.x - centreX, y = p.y - centreY;
            return ToPixel(centreX + c * x + s * y + shift.x, centreY - s * x + c * y + shift.y);
        };
        const RECT area = Scaled(link_.overlapThere, level_);
        const int reach = planar_ ? 11 : 5;
        MatchCorners(Inflated(area, -2, -2), predict, {-reach, -reach, reach, reach});
        if (link_.points.size() < kLeastPoints)
            MakePoints(area, predict);
    }

    // Matches the pair where the link's transform puts it. Gives how many points it found, right or wrong.
    int MatchFine() {
        RECT area = link_.overlapThere;
        area.right -= pair_.Along(WidthOf(area) / 10, 0);
        area.bottom -= pair_.Along(0, HeightOf(area) / 10);
        area = Scaled(area, level_);
        Matrix3d transform = link_.transform;
        if (planar_) // its shift is that of the level before, half as large
            transform.m02 *= 2, transform.m12 *= 2;
        const auto predict = [&](const POINT& p) { return Place(transform, p); };
        const int reach = (planar_ ? 7 : kFineReach) + 4;
        MatchCorners({area.left + 4, area.top + 4, area.right - 3, area.bottom - 3}, predict,
                     {-reach, -reach, reach + 1, reach + 1});
        const int found = int(link_.points.size());
        if (!LeaveOutFalseMatches())
            MakePoints(area, predict);
        UpdateOverlaps(pair_, level_);
        return found;
    }

    // For a pair that the coarse search misplaced, as it does with rocks or leaves, with pictures that were
    // taken twice, and with those that look far up or down and so stand at an angle to each other: matches it
    // from many places, and keeps the one that explains the most points. A wrong place explains few.
    void MatchWidely() {
        const NeighbourLink narrow = link_;
        NeighbourLink best = link_;
        const double fullFocal = std::max(session_.largestWidth, session_.largestHeight);
        focal_ = fullFocal / (1 << level_);
        const int side = pair_.Along(pair_.picture->width, pair_.picture->height);
        const int otherSide = pair_.Across(pair_.picture->width, pair_.picture->height);
        const auto turn = [&](const Vector3d& axis, int shift) {
            return Matrix3d::FromAxisAngle(axis, 2 * std::atan(shift / 2.0 / fullFocal));
        };
        constexpr std::pair<int, int> kWays[] = {{0, 0}, {-20, 0}, {20, 0}, {-40, 0}, {40, 0}, {0, -1},
                                                 {0, 1}, {0, -2},  {0, 2},  {0, -3},  {0, 3}};
        for (const auto& [degrees, ninths] : kWays) {
            if (!HasFewPoints(best) || (degrees != 0 && !pair_.toRight))
                continue;
            const double tilt = degrees * std::numbers::pi / 180;
            const Vector3d sideways{0, -std::cos(tilt), std::sin(tilt)}, upwards{1, 0, 0};
            const int stray = otherSide * ninths / 9;
            // A picture taken twice lies on its twin, not beside it.
            for (int tenths = 8; tenths >= (ninths == 0 ? 0 : 2); --tenths) {
                const int shift = side * tenths / 10;
                SetOverlaps(pair_, pair_.Along(shift, stray), pair_.Across(shift, stray));
                link_.transform = turn(pair_.Along(sideways, upwards), shift) *
                                  turn(pair_.Across(sideways, upwards), stray);
                MatchFine();
                if (CountTruePoints(link_) > CountTruePoints(best))
                    best = link_;
            }
        }
        link_ = HasFewPoints(best) ? narrow : best;
    }

    // For a pair that doesn't look alike where it lies: moves it to the place around where it clearly does.
    void LookAround() {
        constexpr double kFarthestAlong = 0.35, kFarthestAcross = 0.04; // of the picture's sides
        constexpr double kSureLikeness = 0.6; // strangers don't reach it, wherever they are laid
        constexpr int kStep = 2;              // pixels
        const Matrix3d before = link_.transform;
        const int along = int(kFarthestAlong * pair_.Along(a_.Width(), a_.Height())),
                  across = int(kFarthestAcross * pair_.Across(a_.Width(), a_.Height()));
        // How it leans was told by false points.
        const double sideways = std::atan2(-before.m02, before.m22), upwards = std::asin(-before.m12);
        Matrix3d best = before;
        double most = 0;
        for (int u = -along; u <= along; u += kStep)
            for (int v = -across; v <= across; v += kStep) {
                link_.transform = Matrix3d::FromAxisAngle(kSideways, sideways + pair_.Along(u, v) / focal_) *
                                  Matrix3d::FromAxisAngle(kUpwards, upwards + pair_.Across(u, v) / focal_);
                if (const double likeness = MedianLikeness(session_, pair_, a_, b_, level_);
                    likeness > most) {
                    most = likeness;
                    best = link_.transform;
                }
            }
        link_.transform = best;
        link_.fits = Settle(kStep, MedianLikeness) >= kSureLikeness;
        if (!link_.fits)
            link_.transform = before;
    }

    // Turns the neighbour about all axes, by less and less, while that makes the two more alike. Gives how
    // alike they are then.
    double Settle(double pixels, decltype(Likeness) measure) {
        double most = measure(session_, pair_, a_, b_, level_);
        for (; pixels >= 0.5; pixels /= 2)
            for (bool hasMoved = true; hasMoved;) {
                hasMoved = false;
                for (const Vector3d& axis : {kSideways, kUpwards, Vector3d{0, 0, 1}})
                    for (const double way : {-pixels, pixels}) {
                        const Matrix3d before = link_.transform;
                        link_.transform = Matrix3d::FromAxisAngle(axis, way / focal_) * before;
                        const double likeness = measure(session_, pair_, a_, b_, level_);
                        hasMoved |= likeness > most;
                        if (likeness > most)
                            most = likeness;
                        else
                            link_.transform = before;
                    }
            }
        return most;
    }

    // Gives the link points of the finest level that its transform joins.
    void TakePoints() {
        constexpr int kRows = 6, kColumns = 50;
        const int level = session_.finestLevel;
        const RECT whole{0, 0, pair_.picture->width >> level, pair_.picture->height >> level};
        const int width = pair_.neighbour->width >> level, height = pair_.neighbour->height >> level;
        std::vector<LinkPoint> found;
        for (int row = 0; row < kRows; ++row)
            for (int column = 0; column < kColumns; ++column) {
                const POINT there{(2 * column + 1) * width / (2 * kColumns),
                                  (2 * row + 1) * height / (2 * kRows)};
                if (const POINT here = PlaceInPicture(session_, pair_, level, there); Contains(whole, here))
                    found.push_back({here.x, here.y, there.x, there.y});
            }
        if (found.empty())
            return;
        link_.syntheticPoints = false;
        link_.points.clear();
        const size_t count = std::min<size_t>(found.size(), kMaximumLinkPoints);
        for (size_t i = 0; i < count; ++i)
            link_.points.push_back(found[i * found.size() / count]);
        UpdateOverlaps(pair_, level);
    }

private:
    static constexpr Vector3d kSideways{0, -1, 0}, kUpwards{1, 0, 0};

    // Looks for each corner in an area of the neighbour near the place where it is expected here.
    template <class Predict>
    void MatchCorners(const RECT& area, Predict predict, const RECT& around) {
        link_.syntheticPoints = false;
        link_.points.clear();
        for (const POINT& corner : FindCorners(b_, area, kMaximumLinkPoints)) {
            POINT found = predict(corner);
            if (MatchBlock(b_, corner, a_, around, !planar_, found))
                link_.points.push_back({found.x, found.y, corner.x, corner.y});
        }
    }

    // Where a transform puts a point of the neighbour.
    POINT Place(const Matrix3d& m, const POINT& p) const {
        return planar_ ? ToPixel(m.m00 * p.x + m.m01 * p.y + m.m02, m.m10 * p.x + m.m11 * p.y + m.m12)
                       : ProjectThroughRotation(m, focal_, p, centreA_, centreB_);
    }

    bool LeaveOutFalseMatches() {
        Matrix3d model;
        const auto fit = [&](const std::vector<LinkPoint>& sample) {
            if (AreInLine(sample[0], sample[1], sample[2]))
                return false;
            model = planar_ ? FitPlanarRigid(sample) : FitRotation(sample, centreA_, centreB_, focal_);
            return true;
        };
        const auto agrees = [&](const LinkPoint& p) {
            return planar_ ? AreNear(Place(model, {p.neighbourX, p.neighbourY}), {p.x, p.y})
                           : AgreeThroughRotation(p, model, focal_, centreA_, centreB_);
        };
        KeepAgreeing(link_.points, 2003, 0.99, fit, agrees);
        return link_.pointsAgree = !link_.points.empty();
    }

    // Three points where nothing could be matched.
    template <class Predict>
    void MakePoints(const RECT& area, Predict predict) {
        link_.syntheticPoints = true;
        link_.points.clear();
        for (const auto& [along, across] : {std::pair(2, 2), {4, 3}, {2, 4}}) { // sixths
            const POINT there{area.left + WidthOf(area) * pair_.Along(along, across) / 6,
                              area.top + HeightOf(area) * pair_.Across(along, across) / 6};
            const POINT here = predict(there);
            link_.points.push_back({here.x, here.y, there.x, there.y});
        }
    }

    const StitchSession& session_;
    const GridPair& pair_;
    NeighbourLink& link_;
    const CImage &a_, &b_;
    int level_;
    double focal_;
    bool planar_;
    PlanePoint centreA_, centreB_;
};

using HeldPictures = std::map<ImageEntry*, LevelPicture>;

// Matches pairs side by side; the host is only called from here. Gives the pictures that it still holds.
template <class Match>
HeldPictures MatchPairs(StitchSession& session, const std::vector<GridPair>& pairs, int level,
                        ProgressBand band, Match match) {
    HeldPictures held;
    const int total = int(pairs.size());
    for (int begin = 0, end; begin < total; begin = end) {
        std::set<ImageEntry*> needed;
        int64_t bytes = 0;
        for (end = begin; end < total && (level > 0 || bytes <= kMaximumFullPictures); ++end)
            for (ImageEntry* entry : {pairs[end].picture, pairs[end].neighbour})
                if (needed.insert(entry).second)
                    bytes += int64_t{entry->width} * entry->height * 3;
        std::erase_if(held, [&](const auto& picture) { return !needed.contains(picture.first); });
        for (ImageEntry* entry : needed)
            held.try_emplace(entry, session, *entry, level);
        const auto work = [&](int i) {
            const GridPair& pair = pairs[begin + i];
            PairMatcher matcher(session, pair, *held.at(pair.picture), *held.at(pair.neighbour), level);
            match(matcher, begin + i);
        };
        ParallelFor(end - begin, {band.At(begin, total), band.At(end, total)}, work);
    }
    return held;
}

// Where walls are bare, each finer level finds fewer points, and the last few would decide alone. Then those
// of the level before serve better.
void KeepIfRicher(const NeighbourLink& before, NeighbourLink& link) {
    const int count = CountTruePoints(link);
    if (count >= kFewPoints || 3 * count >= 2 * CountTruePoints(before))
        return;
    link = before;
    for (LinkPoint& p : link.points)
        p = {2 * p.x, 2 * p.y, 2 * p.neighbourX, 2 * p.neighbourY};
}

// Where a picture may show what the other one of the pair does: so many eighths of it towards the other.
RECT SideOf(const GridPair& pair, const ImageEntry& entry, int level, int eighths) {
    const int width = entry.width >> level, height = entry.height >> level;
    const RECT side =
        pair.Along(RECT{0, 0, width * eighths / 8, height}, RECT{0, 0, width, height * eighths / 8});
    return &entry == pair.picture ? Moved(side, width - side.right, height - side.bottom) : side;
}

std::vector<KeypointPair> MatchKeypoints(const GridPair& pair, int level) {
    const SiftContext &a = *pair.picture->keypoints.at(level), &b = *pair.neighbour->keypoints.at(level);
    const auto mayLie = [&](float dx, float dy) {
        // Dust and date stamps stay in their place.
        return !IsSamePlace(dx, dy, a.Width(), a.Height()) && StepOf(pair, level, dx, dy) > -kRedundantShift;
    };
    return SiftMatchContexts(a, b, mayLie);
}

// How many of them lie about where the link puts them.
int64_t CountInReach(const StitchSession& session, const GridPair& pair, int level,
                     const std::vector<KeypointPair>& found, int reach = kFineReach) {
    return std::ranges::count_if(found, [&](const KeypointPair& p) {
        const POINT expected = PlaceInPicture(session, pair, level, {p.xB, p.yB});
        return std::abs(expected.x - p.xA) <= reach && std::abs(expected.y - p.yA) <= reach;
    });
}

// Whether keypoints of smaller pictures, which the search for the order has found, already say that the pair
// lies right.
bool IsConfirmed(const StitchSession& session, const GridPair& pair, int level) {
    for (const auto& [smaller, keypoints] : pair.picture->keypoints)
        if (smaller > level && pair.neighbour->keypoints.contains(smaller)) {
            const std::vector<KeypointPair> found = MatchKeypoints(pair, smaller);
            const int reach = kFineReach >> (smaller - level);
            return !found.empty() &&
                   5 * CountInReach(session, pair, smaller, found, reach) >= 4 * std::ssize(found);
        }
    return false;
}

// Woods and rocks offer a fair number of blocks at a wrong place too, and dim or hazy pictures hardly any at
// the right one. Keypoints mind neither: they become the link's points, unless it has true ones from the same
// place. Gives whether there are any.
bool MatchByKeypoints(const StitchSession& session, const GridPair& pair, int level) {
    const std::vector<KeypointPair> found = MatchKeypoints(pair, level);
    NeighbourLink& link = pair.Link();
    if (found.empty() ||
        (!link.syntheticPoints && 2 * CountInReach(session, pair, level, found) > std::ssize(found)))
        return !found.empty();
    link.syntheticPoints = link.pointsAgree = false;
    link.points.clear();
    const int count = std::min(int(found.size()), kMaximumLinkPoints);
    for (int i = 0; i < count; ++i) {
        const KeypointPair& p = found[i * found.size() / count];
        link.points.push_back({p.xA, p.yA, p.xB, p.yB});
    }
    UpdateOverlaps(pair, level);
    return true;
}

// Whether one of the two pictures shows nothing that its neighbours don't. Points alone can't tell: two
// strangers may have as many.
bool IsOneRedundant(StitchSession& session, const GridPair& pair, int level) {
    const POINT shift = ShiftOf(pair.Link());
    if (HasFewPoints(pair.Link()) || StepOf(pair, 0, shift.x, shift.y) >= kRedundantShift)
        return false;
    FitLinkTransforms(session, level);
    JudgeLinks(session, {pair});
    return pair.Link().fits;
}

// Takes the picture at `place` out of its line, and joins the two beside it.
void RemovePicture(StitchSession& session, int place, int level) {
    ImageGrid& grid = session.grid;
    std::vector<GridPair> pairs = grid.Pairs();
    const bool isAtEnd = grid.mode != kLayoutRing && (place == 0 || place == int(pairs.size()));
    if (isAtEnd) {
        grid.Drop(place, place > 0 ? place - 1 : 1);
        return;
    }
    const int before = place > 0 ? place - 1 : int(pairs.size()) - 1;
    const NeighbourLink one = pairs[before].Link(), two = pairs[place].Link();
    grid.Drop(place, before);
    pairs = grid.Pairs();
    const GridPair& pair = place > 0 ? pairs[before] : pairs.back();
    SetOverlaps(pair, ShiftOf(one).x + ShiftOf(two).x, ShiftOf(one).y + ShiftOf(two).y);
    pair.Link().transform = one.transform * two.transform;
    LevelPicture a(session, *pair.picture, level), b(session, *pair.neighbour, level);
    PairMatcher(session, pair, *a, *b, level).MatchFine();
}

// Small pictures confirm most pairs, which then ask no more, and cost little. The search for the order may
// have looked there.
void ConfirmBySmallerPictures(StitchSession& session, const std::vector<GridPair>& pairs, int level,
                              ProgressBand band, std::vector<char>& asksKeypoints) {
    std::set<int> asking;
    for (size_t i = 0; i < pairs.size(); ++i)
        for (const ImageEntry* entry : {pairs[i].picture, pairs[i].neighbour})
            if (asksKeypoints[i])
                asking.insert(int(entry - session.grid.entries.data()));
    OverlapWitness(session, std::max(ChooseKeypointLevel(session), level))
        .Look({asking.begin(), asking.end()}, {band.end, band.end});
    ParallelFor(int(pairs.size()), [&](int i) {
        asksKeypoints[i] = asksKeypoints[i] && !IsConfirmed(session, pairs[i], level);
    });
}

// Keypoints are looked for once in each picture, on all cores, unless the search for the order has done so.
// In large pictures half of one mostly will do; neighbours that share more may show nothing there.
void MatchRestByKeypoints(StitchSession& session, const std::vector<GridPair>& pairs, int level, bool isLarge,
                          ProgressBand band, std::vector<char> asksKeypoints) {
    for (const int eighths : {4, 5}) {
        std::map<ImageEntry*, RECT> regions;
        for (size_t i = 0; i < pairs.size(); ++i)
            for (ImageEntry* entry : {pairs[i].picture, pairs[i].neighbour})
                if (asksKeypoints[i] && !entry->keypoints.contains(level))
                    regions[entry] = isLarge ? Unite(regions[entry], SideOf(pairs[i], *entry, level, eighths))
                                             : RECT{0, 0, INT_MAX, INT_MAX};
        for (const auto& [entry, region] : regions) {
            ReportProgress(band.end);
            LevelPicture picture(session, *entry, level);
            const auto found = std::make_shared<SiftContext>(*picture, region, isLarge ? 2 : 1);
            found->Detect();
            entry->keypoints[level] = found;
        }
        ParallelFor(int(pairs.size()), [&](int i) {
            const GridPair& pair = pairs[i];
            asksKeypoints[i] = asksKeypoints[i] && !MatchByKeypoints(session, pair, level) && isLarge &&
                               HasFewPoints(pair.Link());
        });
        for (size_t i = 0; i < pairs.size(); ++i)
            for (ImageEntry* entry : {pairs[i].picture, pairs[i].neighbour})
                if (asksKeypoints[i])
                    entry->keypoints.erase(level);
    }
}

void RemoveRedundantPictures(StitchSession& session, int level, HeldPictures& held) {
    ImageGrid& grid = session.grid;
    // Pair i joins the pictures i and i + 1 of the line.
    for (int i = 0; i < int(grid.Pairs().size()) && grid.count > 2;) {
        const GridPair pair = grid.Pairs()[i];
        const bool closesRing = pair.neighbour == &grid.entries[0];
        const int wider = pair.Along(pair.picture->width - pair.neighbour->width,
                                     pair.picture->height - pair.neighbour->height);
        // The one that was cropped; of two alike the second, but never for the first of a ring.
        const bool isFirst = wider < 0 || (wider == 0 && closesRing);
        const int place = (i + !isFirst) % grid.count;
        if (IsOneRedundant(session, pair, level)) {
            held.clear(); // it knows them by their places, which change
            RemovePicture(session, place, level);
            i = std::max(place - 1, 0);
        } else {
            ++i;
        }
    }
}

} // namespace

void MatchFirstLevel(StitchSession& session, int level, ProgressBand band) {
    MatchPairs(session, session.grid.Pairs(), level, band,
               [](PairMatcher& matcher, int) { matcher.MatchFirst(); });
}

void MatchFineLevel(StitchSession& session, int level, ProgressBand band) {
    const int wideLevel = std::max(session.coarsestLevel - kLevelsToWideSearch, session.finestLevel);
    const int keypointLevel = std::max(wideLevel - 1, session.finestLevel); // large enough for them
    const std::vector<GridPair> pairs = session.grid.Pairs();
    std::vector<char> asksKeypoints(pairs.size());
    const auto match = [&](PairMatcher& matcher, int i) {
        NeighbourLink& link = pairs[i].Link();
        const NeighbourLink before = link;
        const int found = matcher.MatchFine();
        if (level == wideLevel && !session.IsPlanar())
            matcher.MatchWidely();
        // Keypoints that took the place of blocks are looked for again in the larger picture.
        const int count = CountTruePoints(link),
                  most = std::max(count, before.pointsAgree ? CountTruePoints(before) : 0);
        // The next window of a front takes many blocks, but not all. Larger pictures show narrow overlaps and
        // fine detail, but cost more.
        const bool isDoubtful = level == keypointLevel ? most < kFewPoints || 4 * count < 3 * found
                                                       : level == keypointLevel - 1 &&
                                                             (most < kHardlyEnough || 2 * count < found);
        asksKeypoints[i] = isDoubtful && !session.IsPlanar() && !IsConfirmed(session, pairs[i], level);
        KeepIfRicher(before, link);
    };
    HeldPictures held = MatchPairs(session, pairs, level, band, match);

    if (level == keypointLevel)
        ConfirmBySmallerPictures(session, pairs, level, band, asksKeypoints);
    MatchRestByKeypoints(session, pairs, level, level < keypointLevel, band, asksKeypoints);
    if (session.grid.mode != kLayoutTiles && !session.IsPlanar() && level <= wideLevel)
        RemoveRedundantPictures(session, level, held);
}

void LookAroundDoubtful(StitchSession& session, ProgressBand band) {
    std::vector<GridPair> pairs = session.grid.Pairs();
    std::erase_if(pairs, [](const GridPair& pair) { return pair.Link().Joins(); });
    if (session.IsPlanar())
        return;
    int level = std::max(session.coarsestLevel - 2, session.finestLevel);
    // The smallest picture decides how many levels there are; a far larger one would take minutes there.
    for (const GridPair& pair : pairs)
        for (const ImageEntry* entry : {pair.picture, pair.neighbour})
            while (int64_t{entry->width >> level} * (entry->height >> level) > kLargestToLookAround)
                ++level;
    MatchPairs(session, pairs, level, band, [](PairMatcher& matcher, int) { matcher.LookAround(); });
    // A narrow overlap shows only in larger pictures how it lies.
    std::erase_if(pairs, [](const GridPair& pair) { return !pair.Link().fits; });
    MatchPairs(session, pairs, std::max(level - 1, session.finestLevel), band, [](PairMatcher& matcher, int) {
        matcher.Settle(2, Likeness);
        matcher.TakePoints();
    });
}
