// The exported functions that suggest points of a pair for the user to correct, and find a moved point again.
#include "stitch/align/alignment.h"
#include "stitch/align/transforms.h"

#include <algorithm>
#include <climits>
#include <cmath>
#include <utility>

namespace {

using Points = std::vector<LinkPoint>;

constexpr int kBorder = 32; // pixels of the alignment level that stay clear of the edge

// The whole number that lies farthest from the mean of three: the largest, or the smallest when that is
// farther.
int Outermost(int a, int b, int c) {
    const int mean = (a + b + c) / 3;
    const auto [low, high] = std::minmax({a, b, c});
    return mean - low > high - mean ? low : high;
}

int CityDistance(const LinkPoint& a, const LinkPoint& b) {
    return std::abs(a.x - b.x) + std::abs(a.y - b.y);
}

class PointChooser {
public:
    PointChooser(StitchSession& session, const GridPair& pair)
        : session_(session), pair_(pair), link_(pair.Link()), all_(link_.points) {
        if (all_.size() < 3)
            throw CodedError(kStitchNoPicture);
    }

    // They span as wide a triangle as there is.
    Points Three() const {
        if (all_.size() == 3)
            return all_;
        Points chosen = pair_.toRight ? Points{Farthest(0, 1), Farthest(1, 0), Farthest(0, -1)}
                                      : Points{Farthest(1, 0), Farthest(0, 1), Farthest(-1, 0)};
        LinkPoint &a = chosen[0], &b = chosen[1], &c = chosen[2];
        if (a == b && a == c)
            for (const LinkPoint& p : all_) // the first two others take their places
                if (c == b && !std::ranges::count(chosen, p))
                    (a == b ? a : c) = p;
        if (AreInLine(a, b, c)) // as two that are the same
            (a != c ? b : a != b ? c : a) = Other(chosen);
        return chosen;
    }

    // The fourth lies opposite the first three, the fifth in the middle. A pair with fewer gets points made.
    Points Five() const {
        Points five = all_.size() > 5 ? Three() : all_;
        while (five.size() < 5) {
            const auto wanted = [&](int32_t LinkPoint::*value) {
                const int a = five[0].*value, b = five[1].*value, c = five[2].*value;
                return five.size() == 3 ? Outermost(a, b, c) : (a + b + c + five[3].*value) / 4;
            };
            const LinkPoint place{wanted(&LinkPoint::x), wanted(&LinkPoint::y),
                                  wanted(&LinkPoint::neighbourX), wanted(&LinkPoint::neighbourY)};
            five.push_back(all_.size() > 5 ? Nearest(place, five)
                                           : Made({place.neighbourX, place.neighbourY}));
        }
        return five;
    }

private:
    // In a direction, of those clear of the edge.
    LinkPoint Farthest(int dx, int dy) const {
        const int level = session_.finestLevel;
        const int right = (pair_.picture->width >> level) - kBorder;
        const int neighbourRight = (pair_.neighbour->width >> level) - kBorder;
        LinkPoint farthest = all_[0];
        int reached = INT_MIN;
        for (const LinkPoint& p : all_)
            if ((pair_.toRight ? p.y >= kBorder && p.neighbourY >= kBorder
                               : p.x <= right && p.neighbourX <= neighbourRight) &&
                p.x * dx + p.y * dy > reached) {
                reached = p.x * dx + p.y * dy;
                farthest = p;
            }
        return farthest;
    }

    // One that wasn't chosen; off the line of the first and the last if there is any.
    LinkPoint Other(const Points& chosen) const {
        LinkPoint other = chosen[0];
        for (const LinkPoint& p : all_)
            if (!std::ranges::count(chosen, p)) {
                other = p;
                if (!AreInLine(chosen[0], chosen[2], p))
                    break;
            }
        return other;
    }

    // Of the last two that were each nearer than all before them, the fifth is the one farther from the
    // fourth.
    LinkPoint Nearest(const LinkPoint& place, const Points& chosen) const {
        LinkPoint nearest{}, before{};
        int distance = INT_MAX, found = 0;
        for (const LinkPoint& p : all_)
            if (CityDistance(p, place) < distance && !std::ranges::count(chosen, p)) {
                distance = CityDistance(p, place);
                before = std::exchange(nearest, p);
                found++;
            }
        const LinkPoint& last = chosen.back();
        const bool takesBefore =
            chosen.size() == 4 && found > 1 && CityDistance(before, last) > CityDistance(nearest, last);
        return takesBefore ? before : nearest;
    }

    // Its place in this picture follows from how the pictures lie.
    LinkPoint Made(const POINT& there) const {
        const int level = session_.finestLevel;
        const POINT here = PlaceInPicture(session_, pair_, level, there);
        const RECT& shared = link_.overlapHere;
        const int left = shared.left >> level, top = shared.top >> level;
        return {std::clamp<int>(here.x, left, std::max((shared.right >> level) - 1, left)),
                std::clamp<int>(here.y, top, std::max((shared.bottom >> level) - 1, top)), there.x, there.y};
    }

    const StitchSession& session_;
    const GridPair pair_;
    const NeighbourLink& link_;
    const Points& all_;
};

void WriteFullSize(const Points& points, int level, int32_t* out) {
    for (const LinkPoint& point : points)
        for (const int32_t value : {point.x, point.y, point.neighbourX, point.neighbourY})
            *out++ = value * (1 << level);
}

} // namespace

int32_t MosGetBestPoints(StitchSession* stitch, int32_t column, int32_t row, int32_t toRight,
                         MatchPointSet* points) {
    if (!stitch || !points)
        return kStitchNoMemory;
    return Guarded([&] {
        const PointChooser chooser(*stitch, stitch->grid.PairAt(column, row, toRight != 0));
        WriteFullSize(chooser.Three(), stitch->finestLevel, points->values);
    });
}

int32_t MosGetBestPointsEx(StitchSession* stitch, int32_t column, int32_t row, int32_t toRight,
                           int32_t* points, int32_t* count) {
    if (!stitch || !points || !count)
        return kStitchNoMemory;
    return Guarded([&] {
        const PointChooser chooser(*stitch, stitch->grid.PairAt(column, row, toRight != 0));
        WriteFullSize(chooser.Five(), stitch->finestLevel, points);
        *count = 5;
    });
}

int32_t MosAutoMatch(StitchSession* stitch, int32_t column, int32_t row, int32_t toRight, double viewScale,
                     const POINT* inNeighbour, POINT* inPicture) {
    if (!stitch || !inNeighbour || !inPicture)
        return kStitchNoPicture;
    constexpr double kScreenPixels = 32, kWidest = 100;
    const double radius = viewScale > 0 ? std::min(kScreenPixels / viewScale, kWidest) : kWidest;
    return Guarded([&] {
        AutoMatchPoint(*stitch, stitch->grid.PairAt(column, row, toRight != 0), static_cast<int>(radius),
                       *inNeighbour, *inPicture);
    });
}
