/*
 * Turns lines into crossings of samples by stepping edges in whole numbers. Start resets the state
 * for a clip box, then Add cuts each line to it and queues the rest under the first row of units
 * it meets. Each NextRow call moves the edges queued there to the active ones and steps them
 * through four sub-rows, leaving crossings in the cells and the fill counts of the left border in
 * counts_.
 */
#include "drw/scan/rasteriser.h"

#include <cmath>
#include <utility>

namespace {

int32_t ToQuarters(double value) {
    return static_cast<int32_t>(4 * value);
}

} // namespace

Rasteriser::Rasteriser(int32_t width, int32_t height)
    : cells_(width), firstInRow_(size_t(height) + 2, -1), borderDeltas_(4 * (size_t(height) + 2)) {}

void Rasteriser::Start(const DrawClipRecord& clip) {
    // NextRow empties the lists and border deltas as it reads them, so only a run that broke off
    // needs this refill.
    if (!isClean_) {
        std::fill(firstInRow_.begin(), firstInRow_.end(), -1);
        std::fill(borderDeltas_.begin(), borderDeltas_.end(), 0);
        cells_.Clear();
    }
    isClean_ = false;
    box_ = clip.inner;
    floor_ = box_.ymax + 1;
    std::fill(std::begin(counts_), std::end(counts_), 0);
    endRow_ = static_cast<int32_t>(std::ceil(box_.ymax));
    row_ = endRow_;
    lastWaitingRow_ = -1;
    waiting_.clear();
    active_.clear();
}

void Rasteriser::Add(const ShapeLine& line) {
    DrawPoint top = WithinReason(line.from), bottom = WithinReason(line.to);
    int32_t delta = line.weight;
    if (top.y > bottom.y) {
        std::swap(top, bottom);
        delta = -delta;
    }
    const bool isInside = top.y >= box_.ymin && bottom.y <= floor_ && top.x >= box_.xmin &&
                          top.x <= box_.xmax && bottom.x >= box_.xmin && bottom.x <= box_.xmax;
    if (!isInside && !Clip(top, bottom, delta))
        return;

    const int32_t x = ToQuarters(top.x), y = ToQuarters(top.y);
    const int32_t width = ToQuarters(bottom.x) - x, end = ToQuarters(bottom.y);
    const int32_t height = end - y, row = y >> 2;
    // A line that stays within one sub-row crosses no samples: 1.3 to 1.45 runs from quarter 5 to
    // 5.
    if (height <= 0 || row >= endRow_)
        return;
    // Division rounds toward zero, but crossings must round down. Width -7 over height 4 gives -1
    // and -3, corrected to step -2 and remainder 1.
    int32_t step = width / height, remainder = width % height;
    if (remainder < 0) {
        step--;
        remainder += height;
    }
    waiting_.push_back({{x, step, remainder, 0, height, y, end, delta}, firstInRow_[row]});
    firstInRow_[row] = static_cast<int32_t>(waiting_.size()) - 1;
    row_ = std::min(row_, row);
    lastWaitingRow_ = std::max(lastWaitingRow_, row);
}

// Cuts a line to the box. What lies left of it counts only where it crosses the border. False when nothing is
// left.
bool Rasteriser::Clip(DrawPoint& top, DrawPoint& bottom, int32_t delta) {
    if (top.y >= floor_)
        return false;

    const DrawPoint start = top;
    const double dx = bottom.x - top.x, dy = bottom.y - top.y;
    const auto yAt = [&](double x) { return start.y + (x - start.x) * dy / dx; };
    const auto xAt = [&](double y) {
        return std::clamp(start.x + (y - start.y) * dx / dy, box_.xmin, box_.xmax);
    };
    // For closed shapes, the count at the left border changes only where a line crosses it. A line
    // that comes in from the left going down was counted above that point and no longer is below
    // it, hence -delta.
    if (top.x < box_.xmin || bottom.x < box_.xmin) {
        if (top.x < box_.xmin && bottom.x < box_.xmin)
            return false;
        const double y = yAt(box_.xmin);
        CrossLeftBorder(y, top.x < box_.xmin ? -delta : delta);
        (top.x < box_.xmin ? top : bottom) = {box_.xmin, y};
    }
    if (top.x > box_.xmax || bottom.x > box_.xmax) {
        if (top.x >= box_.xmax && bottom.x >= box_.xmax)
            return false;
        (top.x > box_.xmax ? top : bottom) = {box_.xmax, yAt(box_.xmax)};
    }
    // Lines above the box may go only now, since their crossing of the left border still counts
    // for the rows below.
    if (top.y >= floor_ || bottom.y <= box_.ymin)
        return false;
    if (top.y < box_.ymin)
        top = {xAt(box_.ymin), box_.ymin};
    if (bottom.y > floor_)
        bottom = {xAt(floor_), floor_};
    return true;
}

void Rasteriser::CrossLeftBorder(double y, int32_t delta) {
    if (y >= box_.ymax)
        return;
    const int32_t subRow = ToQuarters(std::max(y, box_.ymin));
    borderDeltas_[subRow] += delta;
    row_ = std::min(row_, subRow >> 2);
    lastWaitingRow_ = std::max(lastWaitingRow_, subRow >> 2);
}

bool Rasteriser::NextRow(bool isOutline) {
    // A count that is not zero at the left border keeps the rows coming even without edges, as
    // when a shape covers the whole box.
    if (row_ >= endRow_ || (row_ > lastWaitingRow_ && active_.empty() && counts_[3] == 0))
        return false;
    int32_t count = counts_[3];
    for (int32_t subRow = 0; subRow < 4; subRow++) {
        count += std::exchange(borderDeltas_[4 * row_ + subRow], 0);
        counts_[subRow] = count;
    }
    for (int32_t i = std::exchange(firstInRow_[row_], -1); i >= 0; i = waiting_[i].next)
        active_.push_back(waiting_[i].edge);
    // Must come before Step, which takes 4 * row_ as the end of the current row.
    row_++;

    size_t kept = 0;
    for (Edge& edge : active_) {
        Step(edge, isOutline);
        if (edge.y < edge.end)
            active_[kept++] = edge;
    }
    active_.resize(kept);
    return true;
}

void Rasteriser::Step(Edge& edge, bool isOutline) {
    const int32_t end = std::min(edge.end, 4 * row_);
    const int32_t first = edge.x >> 2;
    int32_t x = edge.x, error = edge.error, unit = first;
    cells_.Touch(first);
    for (int32_t y = edge.y; y < end; y++) {
        if (x >> 2 != unit) {
            unit = x >> 2;
            cells_.Touch(unit);
        }
        cells_.Count(x, y & 3, edge.delta);
        x += edge.step;
        error += edge.remainder;
        // Error and remainder are both below the height, so one carry is enough. Width 5 over
        // height 3 gives x 0, 1, 3 and ends at 5.
        const bool isPast = error >= edge.height;
        x += isPast;
        error -= isPast ? edge.height : 0;
    }
    edge.x = x;
    edge.error = error;
    edge.y = end;
    // A flat edge can jump over units, whose sub-rows then differ in count. OutlineRule does not
    // compare counts, so untouched units there could pass as interior.
    if (isOutline && std::abs(unit - first) > 1)
        cells_.TouchRange(std::min(first, unit), std::max(first, unit));
}
