/*
 * Turns the points of a stroke into dabs at a set spacing, counted in sixteenths of a pixel, and
 * keeps them in a list until the brush takes them.
 */
#include "tools/brushes/dabs.h"

#include "platform/numbers.h"

#include <algorithm>
#include <cmath>

namespace tools::brushes {
namespace {

constexpr int32_t kFractionBits = 4;
constexpr int32_t kFarthest = 1 << 20; // far outside any picture, and its sixteenths do not overflow

Dab WithinReach(Dab dab) {
    return {{std::clamp(dab.at.x, -kFarthest, kFarthest), std::clamp(dab.at.y, -kFarthest, kFarthest)},
            dab.pressure};
}

POINT InSixteenths(POINT point) {
    return {point.x << kFractionBits, point.y << kFractionBits};
}

} // namespace

DabList::DabList(Dab first, int32_t spacing)
    : lastPoint_(WithinReach(first)), lastDab_(InSixteenths(lastPoint_.at)),
      spacing_(std::ldexp(std::max(spacing, 1), kFractionBits)) {
    RepeatLastPoint();
}

void DabList::PlaceDabs(Dab point) {
    const POINT before = std::exchange(lastPoint_, WithinReach(point)).at;
    // A repeated point places nothing here; RepeatLastPoint adds a dab for a stroke that stands
    // still.
    if (before.x == lastPoint_.at.x && before.y == lastPoint_.at.y)
        return;
    const POINT from = lastDab_, to = InSixteenths(lastPoint_.at);
    const double dx = to.x - from.x, dy = to.y - from.y;
    const double length = std::sqrt(dx * dx + dy * dy) + carried_;
    const int32_t count = ToInt(length / spacing_);
    double along = spacing_ - carried_;
    for (int32_t i = 0; i < count; i++, along += spacing_) {
        lastDab_ = {from.x + ToInt(along * (dx / length) + 0.5), from.y + ToInt(along * (dy / length) + 0.5)};
        // The shift rounds down, so 200 sixteenths land in pixel 12 and -1 in pixel -1. All dabs
        // on the way get the pressure of the new point.
        pending_.push_back({{lastDab_.x >> kFractionBits, lastDab_.y >> kFractionBits}, point.pressure});
    }
    carried_ = length - count * spacing_;
}

} // namespace tools::brushes
