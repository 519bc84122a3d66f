// The exported functions that suggest points of a pair for the user to correct, and find a moved point again.
#include "stitch/align/alignment.h"
#include "stitch/align/transforms.h"

#include <algorithm>
#include <array>
#include <climits>
#include <cmath>
#include <optional>
#include <utility>

namespace {

constexpr int kBorder = 32; // pixels of the alignment level that stay clear of the edge
constexpr int kFar = 65535;

// The whole number that lies farthest from the mean of three: the largest, or the smallest when that is
// farther.
int Outermost(int a, int b, int c) {
    const int mean = (a + b + c) / 3;
    const auto [low, high] = std::minmax({a, b, c});
    return mean - low > high - mean ? low : high;
}

int CityDistance(const LinkPoint& a, int x, int y) {
    return std::abs(a.x - x) + std::abs(a.y - y);
}

class PointChooser {
public:
    PointChooser(StitchSession& session, ImageEntry& here, ImageEntry& there, bool toRight)
        : session_(session), here_(here), there_(there), link_(here.Link(toRight)), points_(link_.points),
          toRight_(toRight) {}

    // Three points that span as wide a triangle as there is.
    std::array<int, 3> Three() const {
        int xMost = 0, xLeast = 0, yMost = 0, yLeast = 0;
        int largestX = 0, smallestX = kFar, largestY = 0, smallestY = kFar;
        for (int i = 0; i < points_.count; i++) {
            const LinkPoint& p = points_.points[i];
            if (!IsEligible(p))
                continue;
            if (p.x > largestX)
                largestX = p.x, xMost = i;
            if (p.x < smallestX)
                smallestX = p.x, xLeast = i;
            if (p.y > largestY)
                largestY = p.y, yMost = i;
            if (p.y < smallestY)
                smallestY = p.y, yLeast = i;
        }
        std::array<int, 3> chosen =
            toRight_ ? std::array{yMost, xMost, yLeast} : std::array{xMost, yMost, xLeast};
        auto& [a, b, c] = chosen;
        if (a == b && a == c) {
            a = Other(chosen);
            c = Other(chosen);
        }
        if (a == b || a == c || b == c || IsFlat(a, b, c))
            ReplaceOne(chosen);
        return chosen;
    }

    std::array<LinkPoint, 5> Five() const {
        std::array<LinkPoint, 5> five;
        if (points_.count <= 5) {
            std::copy(points_.begin(), points_.end(), five.begin());
            for (int i = points_.count; i < 5; i++)
                five[i] = Made(five, i);
            return five;
        }
        const auto [a, b, c] = Three();
        const LinkPoint *all = points_.points, &p = all[a], &q = all[b], &r = all[c];
        const int cornerX = Outermost(p.x, q.x, r.x), cornerY = Outermost(p.y, q.y, r.y);
        int fourth = -1, nearest = kFar;
        for (int i = 0; i < points_.count; i++) {
            const int distance = CityDistance(all[i], cornerX, cornerY);
            if (i != a && i != b && i != c && distance < nearest)
                nearest = distance, fourth = i;
        }
        fourth = std::max(fourth, 0);
        const LinkPoint& s = all[fourth];
        const int middleX = (p.x + q.x + r.x + s.x) / 4, middleY = (p.y + q.y + r.y + s.y) / 4;
        int fifth = -1, earlier = -1;
        nearest = INT_MAX;
        for (int i = 0; i < points_.count; i++) {
            const int distance = CityDistance(all[i], middleX, middleY);
            if (i != a && i != b && i != c && i != fourth && distance < nearest)
                nearest = distance, earlier = std::exchange(fifth, i);
        }
        if (earlier >= 0 && CityDistance(all[earlier], s.x, s.y) > CityDistance(all[fifth], s.x, s.y))
            fifth = earlier;
        return {p, q, r, s, all[fifth]};
    }

private:
    bool IsEligible(const LinkPoint& p) const {
        if (toRight_)
            return p.y >= kBorder && p.neighbourY >= kBorder;
        return p.x <= (here_.width >> session_.finestLevel) - kBorder &&
               p.neighbourX <= (there_.width >> session_.finestLevel) - kBorder;
    }

    // Whether three points lie on a line, or nearly so.
    bool IsFlat(int a, int b, int c) const {
        const auto at = [&](int i) { return POINT{points_.points[i].x, points_.points[i].y}; };
        return PointsDegenerate({at(a), at(b), at(c)});
    }

    int Other(const std::array<int, 3>& chosen) const {
        for (int i = 0; i < points_.count; i++)
            if (std::find(chosen.begin(), chosen.end(), i) == chosen.end())
                return i;
        return chosen[0];
    }

    // Puts a point off the line of the others in the place of one that adds nothing.
    void ReplaceOne(std::array<int, 3>& chosen) const {
        auto& [a, b, c] = chosen;
        int found = -1;
        for (int i = 0; i < points_.count; i++) {
            if (i == a || i == b || i == c)
                continue;
            found = i;
            if (!IsFlat(a, c, i))
                break;
        }
        if (found >= 0)
            (a != c ? b : a != b ? c : a) = found;
    }

    // A point in place of one that the pair lacks: opposite the first three, then in the middle of four. Its
    // place in this picture follows from how the pictures lie.
    LinkPoint Made(const std::array<LinkPoint, 5>& known, int count) const {
        const auto& [p, q, r, s, last] = known;
        const POINT there = count == 3
                                ? POINT{Outermost(p.neighbourX, q.neighbourX, r.neighbourX),
                                        Outermost(p.neighbourY, q.neighbourY, r.neighbourY)}
                                : POINT{(p.neighbourX + q.neighbourX + r.neighbourX + s.neighbourX) >> 2,
                                        (p.neighbourY + q.neighbourY + r.neighbourY + s.neighbourY) >> 2};
        const int level = session_.finestLevel;
        POINT here;
        if (session_.IsPlanar()) {
            const Vector3d mapped = link_.transform * Vector3d{double(there.x), double(there.y), 1};
            here = {static_cast<LONG>(mapped.x), static_cast<LONG>(mapped.y)};
        } else {
            here = ProjectThroughRotation(link_.transform, session_.camera.focalLength / (1 << level), there,
                                          PictureCentre(here_, level), PictureCentre(there_, level));
        }
        const RECT& r0 = link_.overlapHere;
        const int left = r0.left >> level, top = r0.top >> level;
        return {std::clamp<int>(here.x, left, std::max(((r0.right) >> level) - 1, left)),
                std::clamp<int>(here.y, top, std::max(((r0.bottom) >> level) - 1, top)), there.x, there.y};
    }

    StitchSession& session_;
    const ImageEntry &here_, &there_;
    const NeighbourLink& link_;
    const LinkPointList& points_;
    const bool toRight_;
};

// The chooser of a pair that has points to choose from.
std::optional<PointChooser> ChooserOf(StitchSession& session, int column, int row, bool toRight) {
    ImageEntry* here = session.grid.GetItem(column, row);
    ImageEntry* there = session.grid.Neighbour(column, row, toRight);
    if (!here || !there || here->Link(toRight).points.count < 3)
        return std::nullopt;
    return PointChooser(session, *here, *there, toRight);
}

void WriteFullSize(const LinkPoint& point, int level, int32_t*& out) {
    for (int32_t value : {point.x, point.y, point.neighbourX, point.neighbourY})
        *out++ = value * (1 << level);
}

} // namespace

int32_t MosGetBestPoints(StitchSession* stitch, int32_t column, int32_t row, int32_t toRight,
                         MatchPointSet* points) {
    if (!stitch || !points)
        return kStitchNoMemory;
    const auto chooser = ChooserOf(*stitch, column, row, toRight != 0);
    if (!chooser)
        return kStitchNoPicture;
    const LinkPointList& all = stitch->grid.GetItem(column, row)->Link(toRight != 0).points;
    int32_t* out = points->values;
    for (int index : all.count == 3 ? std::array{0, 1, 2} : chooser->Three())
        WriteFullSize(all.points[index], stitch->finestLevel, out);
    return kStitchDone;
}

int32_t MosGetBestPointsEx(StitchSession* stitch, int32_t column, int32_t row, int32_t toRight,
                           int32_t* points, int32_t* count) {
    if (!stitch || !points || !count)
        return kStitchNoMemory;
    const auto chooser = ChooserOf(*stitch, column, row, toRight != 0);
    if (!chooser)
        return kStitchNoPicture;
    for (const LinkPoint& point : chooser->Five())
        WriteFullSize(point, stitch->finestLevel, points);
    *count = 5;
    return kStitchDone;
}

int32_t MosAutoMatch(StitchSession* stitch, int32_t column, int32_t row, int32_t toRight, double viewScale,
                     const POINT* inNeighbour, POINT* inPicture) {
    if (!stitch || !inNeighbour || !inPicture)
        return kStitchNoPicture;
    constexpr double kScreenPixels = 32, kWidest = 100;
    const double radius = viewScale > 0 ? std::min(kScreenPixels / viewScale, kWidest) : kWidest;
    return Guarded([&] {
        AutoMatchPoint(*stitch, column, row, toRight != 0, static_cast<int>(radius), *inNeighbour,
                       *inPicture);
    });
}
