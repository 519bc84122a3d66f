#include "stitch/align/alignment.h"

#include "stitch/align/block_match.h"
#include "stitch/align/coarse_match.h"
#include "stitch/align/pair_matcher.h"
#include "stitch/exposure/exposure.h"
#include "stitch/exposure/likeness.h"
#include "stitch/order/circle.h"
#include "stitch/session/rows.h"

#include <algorithm>
#include <cstdlib>

namespace {

constexpr int kCoarseEnd = 20; // percent
constexpr ProgressBand kMatching{kCoarseEnd, 80};
constexpr int kSmallOverlap = 13; // pixels of the coarsest level

// In every block of 2 x 2 pictures the two ways to the far corner must agree; if they don't, the weaker link
// of the weaker way follows the others.
void RepairLoops(ImageGrid& grid) {
    struct Way {
        NeighbourLink *first, *second;

        double Score() const { return first->coarseScore + second->coarseScore; }
        POINT End() const {
            const LinkPoint &a = first->points[0], &b = second->points[0];
            return {a.x + b.x, a.y + b.y};
        }
    };
    for (int row = 1; row < grid.rows; ++row)
        for (int column = 1; column < grid.columns; ++column) {
            ImageEntry* corner = grid.GetItem(column - 1, row - 1);
            ImageEntry* beside = grid.GetItem(column, row - 1);
            ImageEntry* below = grid.GetItem(column - 1, row);
            if (!corner || !beside || !below || !grid.GetItem(column, row))
                continue;
            Way weak{&corner->right, &beside->lower}, strong{&corner->lower, &below->right};
            if (strong.Score() < weak.Score())
                std::swap(weak, strong);
            const int dx = strong.End().x - weak.End().x, dy = strong.End().y - weak.End().y;
            if (std::abs(dx) <= 4 && std::abs(dy) <= 4)
                continue;
            const bool isFirstWeaker = weak.first->coarseScore < weak.second->coarseScore;
            LinkPoint& wrong = (isFirstWeaker ? weak.first : weak.second)->points[0];
            wrong.x += dx;
            wrong.y += dy;
        }
}

// The last picture of a circle that goes too far finds the first one nowhere on its right.
bool ClosesBadly(const std::vector<GridPair>& pairs) {
    double sum = 0;
    for (const GridPair& pair : pairs)
        sum += pair.Link().coarseScore;
    return 2 * pairs.back().Link().coarseScore < sum / double(pairs.size());
}

// Gives every pair one point: where the neighbour's first pixel lies. When an overlap is so small that the
// level hardly shows it, the next finer one is to begin; the points are then already its own. Gives the level
// that begins.
int MatchCoarsestLevel(StitchSession& session) {
    const int level = session.coarsestLevel;
    const std::vector<GridPair> pairs = session.grid.Pairs();
    std::vector<ContrastMap> maps;
    for (int i = 0; i < session.grid.count; ++i)
        maps.emplace_back(*LevelPicture(session, session.grid.entries[i], level));
    const auto mapOf = [&](const ImageEntry* entry) -> const ContrastMap& {
        return maps[entry - session.grid.entries.data()];
    };

    std::vector<char> small(pairs.size());
    const auto match = [&](int i) {
        const GridPair& pair = pairs[i];
        const ContrastMap& picture = mapOf(pair.picture);
        const CoarseMatch found =
            MatchCoarsely(picture, mapOf(pair.neighbour), pair.toRight, session.IsPlanar());
        NeighbourLink& link = pair.Link();
        link.points = {{found.dx, found.dy, 0, 0}};
        link.coarseAngle = found.angle;
        link.coarseScore = found.score;
        small[i] = pair.Along(picture.Width() - found.dx, picture.Height() - found.dy) <= kSmallOverlap;
    };
    ParallelFor(int(pairs.size()), {0, kCoarseEnd}, match);
    if (session.grid.mode == kLayoutRing && !pairs.empty() && ClosesBadly(pairs)) {
        // The new last one is looked for where the next one was, which shows the beginning again.
        LeaveOutSurplus(session, {kCoarseEnd, kCoarseEnd});
        small.resize(session.grid.count);
    }
    if (session.grid.mode == kLayoutTiles)
        RepairLoops(session.grid);

    const bool beginFiner = level > session.finestLevel && std::ranges::count(small, true) > 0;
    if (beginFiner)
        for (const GridPair& pair : pairs) {
            pair.Link().points[0].x *= 2;
            pair.Link().points[0].y *= 2;
        }
    ReportProgress(kCoarseEnd);
    return level - beginFiner;
}

void MatchAllLevels(StitchSession& session) {
    const int first = MatchCoarsestLevel(session), last = session.finestLevel;

    // Each level takes three times as long as the one before.
    int shares = 0, done = 0;
    for (int level = first; level >= last; --level)
        shares = 3 * shares + 1;
    for (int level = first; level >= last; --level) {
        const int start = done;
        done = 3 * done + 1;
        const ProgressBand band{kMatching.At(start, shares), kMatching.At(done, shares)};
        level == first ? MatchFirstLevel(session, level, band) : MatchFineLevel(session, level, band);
        EstimateFocalLength(session, level);
        FitLinkTransforms(session, level);
    }
}

} // namespace

void AlignPictures(StitchSession& session) {
    ReportProgress(0);
    {
        // Some are those of one side of a picture, which wouldn't do for a stitch in another order.
        const struct Keypoints {
            ImageGrid& grid;
            ~Keypoints() {
                for (ImageEntry& entry : grid.entries)
                    entry.keypoints.clear();
            }
        } keypoints{session.grid};
        MatchAllLevels(session);
    }
    JudgeLinks(session, session.grid.Pairs());
    LookAroundDoubtful(session, {kMatching.end, kMatching.end});
    EqualizeExposure(session, false);
    ReportProgress(100);
}

void AutoMatchPoint(StitchSession& session, const GridPair& pair, int radius, const POINT& inNeighbour,
                    POINT& inPicture) {
    LevelPicture picture(session, *pair.picture, 0), other(session, *pair.neighbour, 0);
    if (other->Width() < kBlockSide || other->Height() < kBlockSide)
        return;
    const POINT centre{std::clamp(inNeighbour.x, 4, other->Width() - 4),
                       std::clamp(inNeighbour.y, 4, other->Height() - 4)};
    const RECT around{-radius - 4, -radius - 4, radius + 5, radius + 5};
    POINT found{std::clamp(inPicture.x, -1000000, 1000000), std::clamp(inPicture.y, -1000000, 1000000)};
    if (MatchBlock(*other, centre, *picture, around, !session.IsPlanar(), found))
        inPicture = found;
}
