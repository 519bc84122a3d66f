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

constexpr int kCoarseEnd = 20, kMatchingEnd = 80; // percent
constexpr int kSmallOverlap = 13;                 // pixels of the coarsest level

// In every block of 2 x 2 pictures the two ways to the far corner must agree; if they don't, the weaker link
// of the weaker way follows the others.
void RepairLoops(ImageGrid& grid) {
    const auto place = [](NeighbourLink& link) -> LinkPoint& { return link.points.points[0]; };
    for (int row = 1; row < grid.rows; ++row)
        for (int column = 1; column < grid.columns; ++column) {
            ImageEntry* corner = grid.GetItem(column - 1, row - 1);
            ImageEntry* beside = grid.GetItem(column, row - 1);
            ImageEntry* below = grid.GetItem(column - 1, row);
            if (!corner || !beside || !below || !grid.GetItem(column, row))
                continue;
            struct Way {
                NeighbourLink &first, &second;
            };
            const Way ways[] = {{corner->right, beside->lower}, {corner->lower, below->right}};
            const auto end = [&](const Way& way) {
                return POINT{place(way.first).x + place(way.second).x,
                             place(way.first).y + place(way.second).y};
            };
            const POINT ends[] = {end(ways[0]), end(ways[1])};
            if (std::abs(ends[0].x - ends[1].x) <= 4 && std::abs(ends[0].y - ends[1].y) <= 4)
                continue;
            const auto score = [](const Way& way) { return way.first.coarseScore + way.second.coarseScore; };
            const int weaker = score(ways[1]) < score(ways[0]) ? 1 : 0;
            const Way& way = ways[weaker];
            const POINT& wanted = ends[1 - weaker];
            const bool firstIsWeaker = way.second.coarseScore > way.first.coarseScore;
            LinkPoint& wrong = place(firstIsWeaker ? way.first : way.second);
            const LinkPoint& kept = place(firstIsWeaker ? way.second : way.first);
            wrong.x = wanted.x - kept.x;
            wrong.y = wanted.y - kept.y;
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
    std::vector<GridPair> pairs = session.grid.Pairs();
    std::vector<ContrastMap> maps;
    for (ImageEntry& entry : session.grid.entries) {
        if (int(maps.size()) == session.grid.count)
            break;
        maps.emplace_back(*LevelPicture(session, entry, level));
    }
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
        link.points.count = 0;
        link.points.Add({found.dx, found.dy, 0, 0});
        link.coarseAngle = found.angle;
        link.coarseScore = found.score;
        small[i] = pair.Along(picture.Width() - found.dx, picture.Height() - found.dy) <= kSmallOverlap;
    };
    ParallelFor(int(pairs.size()), {0, kCoarseEnd}, match);
    if (session.grid.mode == kLayoutRing && !pairs.empty() && ClosesBadly(pairs)) {
        LeaveOutSurplus(session, {kCoarseEnd, kCoarseEnd});
        if (session.grid.count < int(pairs.size())) {
            pairs = session.grid.Pairs();
            small.resize(pairs.size());
            match(int(pairs.size()) - 1);
        }
    }
    if (session.grid.mode == kLayoutTiles)
        RepairLoops(session.grid);

    const bool beginFiner = level > session.finestLevel && std::count(small.begin(), small.end(), true) > 0;
    if (beginFiner)
        for (const GridPair& pair : pairs) {
            pair.Link().points.points[0].x *= 2;
            pair.Link().points.points[0].y *= 2;
        }
    ReportProgress(kCoarseEnd);
    return level - beginFiner;
}

} // namespace

void AlignPictures(StitchSession& session) {
    ReportProgress(0);
    const int first = MatchCoarsestLevel(session), last = session.finestLevel;

    const auto fitModel = [&](int level) {
        if (session.camera.model == kModelRotationEstimated)
            session.camera.focalLength = EstimateFocalLength(session, level);
        FitLinkTransforms(session, level);
    };

    // Each level takes three times as long as the one before.
    int shares = 0, share = 1;
    for (int level = first; level >= last; --level, share *= 3)
        shares += share;
    const float step = float(kMatchingEnd - kCoarseEnd) / float(shares);
    float reached = kCoarseEnd;
    share = 1;
    for (int level = first; level >= last; --level, share *= 3) {
        const int start = int(reached);
        reached += float(share) * step;
        const ProgressBand band{start, int(reached)};
        level == first ? MatchFirstLevel(session, level, band) : MatchFineLevel(session, level, band);
        fitModel(level);
        if (level < first && MatchAroundLoops(session, level, band.end))
            fitModel(level);
    }

    for (ImageEntry& entry : session.grid.entries)
        entry.keypoints.clear();
    JudgeLinks(session);
    EqualizeExposure(session, false);
    ReportProgress(100);
}

void AutoMatchPoint(StitchSession& session, int column, int row, bool toRight, int radius,
                    const POINT& inNeighbour, POINT& inPicture) {
    ImageEntry* entry = session.grid.GetItem(column, row);
    ImageEntry* neighbour = session.grid.Neighbour(column, row, toRight);
    if (!entry || !neighbour)
        throw CodedError(kStitchNoPicture);
    LevelPicture picture(session, *entry, 0), other(session, *neighbour, 0);
    if (other->Width() < kBlockSide || other->Height() < kBlockSide)
        return;
    const POINT centre{std::clamp(inNeighbour.x, 4, other->Width() - 4),
                       std::clamp(inNeighbour.y, 4, other->Height() - 4)};
    const RECT whole{0, 0, picture->Width() - 1, picture->Height() - 1};
    const RECT around{-radius - 4, -radius - 4, radius + 5, radius + 5};
    POINT found{std::clamp(inPicture.x, -1000000, 1000000), std::clamp(inPicture.y, -1000000, 1000000)};
    const RECT area = Intersect(whole, Moved(around, found.x, found.y));
    if (MatchBlock(*other, centre, *picture, area, !session.IsPlanar(), found) > kReliableMatch)
        inPicture = found;
}
