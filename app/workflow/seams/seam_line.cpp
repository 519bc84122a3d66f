/*
 * Keeps the user's points on a seam in order and turns each edit into the order that the engine
 * needs to follow. CanInsert() and CanMoveSelected() check a position; Insert() and MoveSelected()
 * do not, so the check has to come first. An edit changes the points at once and answers with the
 * moved point and its two neighbours in the engine's coordinates. The course on the screen changes
 * only when SetPath() is given the engine's new path.
 */
#include "app/workflow/seams/seam_line.h"

#include "platform/rects.h"

#include <algorithm>

namespace {

constexpr int32_t kEdgeMargin = 5;
constexpr int32_t kHeadWords = 2; // of a path: its length, and where it begins
constexpr uint16_t kNoSeamHere = 0xFFFF;
constexpr int32_t kNone = -1;

} // namespace

// The engine counts from the overlap's lower left corner, and its paths run backwards.
void SeamLine::SetPath(const uint16_t* path) {
    course_.clear();
    for (int32_t word = kHeadWords; path && word < path[0]; word++) {
        const int32_t along = path[1] - (word - kHeadWords), across = path[word];
        const POINT point = runsDown_ ? POINT{across, along} : POINT{along, across};
        if (across != kNoSeamHere)
            course_.push_back({overlap_.left + point.x, overlap_.bottom - 1 - point.y});
    }
}

bool SeamLine::RunsThrough(POINT point) const {
    return std::ranges::any_of(course_, [&](POINT at) { return at.x == point.x && at.y == point.y; });
}

std::vector<POINT> SeamLine::PointsFrom(const SeamLine& before) const {
    const auto shift = [](int32_t first, int32_t last, int32_t newFirst, int32_t newLast) {
        // How far the middle has moved: from 100 to 200 before and 130 to 232 now, it is 31. Where
        // sizes differ, a point thus keeps its distance from the middle, and the limits below
        // bring it back inside.
        return (newFirst + newLast - first - last) / 2;
    };
    const RECT old = before.overlap_, inside = Inflated(overlap_, -kEdgeMargin, -kEdgeMargin);
    std::vector<POINT> points = before.edits_.points;
    for (POINT& point : points) {
        point.x += shift(old.left, old.right, overlap_.left, overlap_.right);
        point.y += shift(old.top, old.bottom, overlap_.top, overlap_.bottom);
        point = {std::max(std::min(point.x, inside.right - 1), inside.left),
                 std::max(std::min(point.y, inside.bottom - 1), inside.top)};
    }
    return points;
}

// The index behind all points that are not further along, so one level with the new point stays
// before it. The search relies on the points being sorted, which Fits() preserves.
int32_t SeamLine::PlaceFor(POINT point) const {
    const auto along = [this](POINT each) { return Along(each); };
    return static_cast<int32_t>(std::ranges::upper_bound(edits_.points, Along(point), {}, along) -
                                edits_.points.begin());
}

const POINT* SeamLine::PointAt(int32_t index) const {
    return index >= 0 && index < std::ssize(edits_.points) ? &edits_.points[index] : nullptr;
}

bool SeamLine::Fits(const POINT* before, POINT point, const POINT* after) const {
    const auto leadsOn = [this](POINT from, POINT to) {
        // Strictly less, so the seam has to advance by at least one pixel and no point can pass
        // its neighbour. From 100, 50 to the right, 120, 31 fits with 19 against 20, but 120, 30
        // does not.
        return std::abs(Across(to) - Across(from)) < Along(to) - Along(from);
    };
    return Contains(Inflated(overlap_, -kEdgeMargin, -kEdgeMargin), point) &&
           (!before || leadsOn(*before, point)) && (!after || leadsOn(point, *after));
}

bool SeamLine::CanInsert(POINT point) const {
    const int32_t place = PlaceFor(point);
    return Fits(PointAt(place - 1), point, PointAt(place));
}

bool SeamLine::CanMoveSelected(POINT point) const {
    const int32_t selected = edits_.selected;
    return PointAt(selected) && Fits(PointAt(selected - 1), point, PointAt(selected + 1));
}

SeamEdit SeamLine::EditThrough(int32_t before, int32_t through, int32_t after) const {
    const auto inOverlap = [this](int32_t index) {
        const POINT* point = PointAt(index);
        return point ? POINT{point->x - overlap_.left, overlap_.bottom - 1 - point->y} : POINT{kNone, kNone};
    };
    // The engine's first anchor is the left or the lower one.
    const POINT point = inOverlap(through), first = inOverlap(runsDown_ ? after : before),
                last = inOverlap(runsDown_ ? before : after);
    return {point.x, point.y, first.x, first.y, last.x, last.y};
}

SeamEdit SeamLine::Insert(POINT point) {
    edits_.selected = PlaceFor(point);
    edits_.points.insert(edits_.points.begin() + edits_.selected, point);
    return MoveSelected(point);
}

SeamEdit SeamLine::MoveSelected(POINT point) {
    const int32_t selected = edits_.selected;
    edits_.points.at(selected) = point;
    return EditThrough(selected - 1, selected, selected + 1);
}

// The stretch that has lost its point is searched anew from one of its ends, which is also an anchor.
SeamEdit SeamLine::RemoveSelected() {
    const int32_t removed = edits_.selected;
    edits_.points.erase(edits_.points.begin() + removed);
    // The next point has moved up to this index. Behind the last one the previous point is
    // selected instead, and when none is left the index becomes -1, which yields the same order as
    // RemoveAll().
    edits_.selected = PointAt(removed) ? removed : removed - 1;
    return EditThrough(removed - 1, edits_.selected, removed);
}

SeamEdit SeamLine::RemoveAll() {
    edits_ = {};
    return EditThrough(kNone, kNone, kNone);
}
