// A region grows beyond its runs, a row at a time, over pixels that continue it. What keeps growing is no
// pupil.
#include "tools/redeye/automatic/red_regions.h"

namespace redeye {
namespace {

struct Segment {
    int first, last;
};

// The outermost row of a region on one side.
struct Front {
    static constexpr int kMostSegments = 32;
    int y = 0, count = 0;
    Segment segments[kMostSegments];

    // Segments must come from left to right, since only the last one is checked for contact. Those
    // beyond the 32nd are dropped.
    void Add(Segment segment) {
        if (count > 0 && segments[count - 1].last + 1 == segment.first)
            segments[count - 1].last = segment.last;
        else if (count < kMostSegments)
            segments[count++] = segment;
    }
    // The -1 of an empty front lets a segment begin at column 0 or grow into it.
    int End() const { return count > 0 ? segments[count - 1].last : -1; }
};

// Holds the state that both fronts share: the box, the pixel count and the sum of levels. Take
// adds a pixel to the sums as it accepts it, so none may be offered again after that.
class RegionGrowth {
public:
    RegionGrowth(const YccPicture& view, int extent, const RedRegion& region)
        : box(region.Bounds()), pixels(region.pixels), mean(region.meanLevel), view_(view), extent_(extent),
          sum_(mean * pixels) {}

    // False when nothing in the next row continues the front.
    bool GrowRowSegments(Front& front, int step) {
        Front next;
        next.y = front.y + step;
        const auto follows = [&](int x) { return Take(x, next.y, view_.YccAt(x, front.y)); };
        for (const Segment& segment : std::span(front.segments, front.count)) {
            for (int x = segment.first; x <= segment.last; ++x) {
                // The comparison must come first: a pixel that sideways growth has already taken
                // would otherwise be counted twice by follows.
                if (x <= next.End() || !follows(x))
                    continue;
                Segment grown{x, x};
                while (grown.last < segment.last && follows(grown.last + 1))
                    ++grown.last;
                // A pixel unlike the one in the front row can still continue its neighbour in this
                // row. If 11 and 12 follow but 10 and 13 do not, those two get their chance here.
                GrowSegmentSideways(grown, next.y, next.End());
                next.Add(grown);
                x = grown.last;
            }
        }
        // Nothing was taken in this case and the front stays where it is, so the same row can be
        // tried again with a later mean.
        if (next.count == 0)
            return false;
        box = box.With({next.segments[0].first, next.y, next.End(), next.y});
        front = next;
        return true;
    }

    void UpdateMean() { mean = sum_ / pixels; }
    bool IsWithinLimit() const { return box.Width() < extent_ && box.Height() < extent_; }

    Box box;
    int pixels, mean;

private:
    bool Take(int x, int y, Ycc neighbour) {
        if (!Continues(view_.YccAt(x, y), neighbour, mean))
            return false;
        sum_ += view_.LevelAt(x, y);
        ++pixels;
        return true;
    }

    void GrowSegmentSideways(Segment& segment, int y, int previousEnd) {
        const auto isShort = [&] { return segment.last - segment.first + 1 < extent_; };
        while (isShort() && segment.first - 1 > previousEnd &&
               Take(segment.first - 1, y, view_.YccAt(segment.first, y)))
            --segment.first;
        while (isShort() && segment.last + 1 < view_.width &&
               Take(segment.last + 1, y, view_.YccAt(segment.last, y)))
            ++segment.last;
    }

    const YccPicture& view_;
    const int extent_;
    int sum_;
};

Front FrontOf(const RunStore& store, int number, int y) {
    Front front;
    front.y = y;
    for (const RedRun& run : store.Of(y))
        if (run.link == number)
            front.Add({run.first, run.Last()});
    return front;
}

} // namespace

// The region receives its grown bounds, pixels and mean even when the result is false.
bool GrowRegionRows(const YccPicture& view, const RunStore& store, int extent, int largestArea,
                    RedRegion& region) {
    RegionGrowth growth(view, extent, region);
    Front top = FrontOf(store, region.number, region.top),
          bottom = FrontOf(store, region.number, region.bottom);
    // Both fronts advance against the same mean, which changes only between rounds. One front that
    // still grows keeps the other trying.
    for (bool grew = true; grew && growth.IsWithinLimit(); growth.UpdateMean()) {
        grew = top.y > 0 && growth.GrowRowSegments(top, -1);
        // The |= evaluates its right side whatever the upper front did, so both sides get their
        // turn. The picture's last row is not entered.
        grew |= bottom.y < view.height - 2 && growth.GrowRowSegments(bottom, 1);
    }
    region.SetBounds(growth.box);
    region.pixels = growth.pixels;
    region.meanLevel = static_cast<int16_t>(growth.mean);
    const int width = growth.box.Width(), height = growth.box.Height(), difference = std::abs(width - height);
    // Small regions may be slimmer than 1 : 3, large ones must be closer to square: 4 by 14 passes
    // with a difference of 10, 30 by 52 fails with 22.
    const bool isRound =
        ((3 * height >= width && 3 * width >= height) || difference <= 12) && difference <= 20;
    // The limit is asked again because the last round may have crossed it, and that is what marks
    // endless growth.
    return growth.IsWithinLimit() && region.pixels >= 2 && region.pixels <= largestArea && isRound;
}

} // namespace redeye
