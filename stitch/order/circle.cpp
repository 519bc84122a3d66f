#include "stitch/order/circle.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <tuple>
#include <utility>

namespace {

// In widths of a picture. The widest lenses see two fifths of the circle.
constexpr double kShortestCircle = 2.5;
constexpr double kUsualStep = 0.5; // where nothing is known
// Two pictures that are shifted by less share enough for keypoints to find it.
constexpr double kCertainShift = 0.6;
constexpr double kTolerance = 0.25;
// A picture is superfluous between two that share so much: each more would leave less of the height, since of
// three that show the same the last gives way.
constexpr double kShortWayPast = 0.3;
// So is one that lies so near to another, when the way past it is not too long. Of the usual step.
constexpr double kShortStep = 0.33, kLongStep = 1.25;

} // namespace

Circle::Circle(OverlapWitness& witness, std::vector<int> row) : witness_(witness), row_(std::move(row)) {
    const int count = int(row_.size());
    places_.assign(count, 0);
    for (int i = 1; i < count; ++i)
        places_[i] = places_[i - 1] + witness.ShiftTo(row_[i - 1], row_[i]).value_or(kUsualStep);
    // The first picture may be the one without anything to recognise.
    for (int start = 0; start < std::min(count, 2); ++start)
        for (int end = start + 1; end < count; ++end) {
            const double way = places_[end] - places_[start];
            if (way < kShortestCircle - 1)
                continue;
            const std::optional<double> shift = witness.ShiftTo(row_[end], row_[start]);
            if (shift && way + *shift >= kShortestCircle && IsConfirmed(way + *shift, end, start)) {
                length_ = way + *shift;
                return;
            }
        }
}

// Whether the other pictures that the same length brings together agree.
bool Circle::IsConfirmed(double length, int end, int start) const {
    int asked = 0, agreed = 0;
    for (int late = 1; late < int(row_.size()); ++late)
        for (int early = 0; early < late; ++early) {
            const double expected = places_[early] + length - places_[late];
            if (std::abs(expected) > kCertainShift || (late == end && early == start))
                continue;
            const std::optional<double> found = witness_.ShiftTo(row_[late], row_[early]);
            ++asked;
            agreed += found && std::abs(*found - expected) < kTolerance;
        }
    return agreed > 0 && 2 * agreed >= asked;
}

void Circle::Close() {
    length_ = places_.back() - places_.front() +
              std::max(witness_.ShiftTo(row_.back(), row_.front()).value_or(kUsualStep), 0.0);
}

bool Circle::IsInOrder() const {
    for (size_t i = 1; i < places_.size(); ++i)
        if (places_[i] < places_[i - 1] - kRedundantShift)
            return false;
    return true;
}

int Circle::Surplus() const {
    const double end = places_.front() + length_ - kRedundantShift;
    return int(std::ranges::count_if(places_, [&](double place) { return place > end; }));
}

void Circle::Sort() {
    std::vector<std::pair<double, int>> directions;
    for (size_t i = 0; i < row_.size(); ++i) {
        const double place = std::fmod(places_[i] - places_.front(), length_);
        directions.emplace_back(place < 0 ? place + length_ : place, row_[i]);
    }
    std::ranges::stable_sort(directions, {}, &std::pair<double, int>::first);
    for (size_t i = 0; i < row_.size(); ++i)
        std::tie(places_[i], row_[i]) = directions[i];
}

int Circle::PutSurplusLast() {
    const int count = int(row_.size()) - Surplus();
    std::vector<double> steps;
    for (int i = 1; i < count; ++i)
        steps.push_back(places_[i] - places_[i - 1]);
    std::ranges::nth_element(steps, steps.begin() + steps.size() / 2);
    const double usual = steps[steps.size() / 2];
    std::vector<int> kept{row_[0]}, surplus;
    double last = places_[0];
    for (int i = 1; i < count; ++i) {
        const double next = i + 1 < count ? places_[i + 1] : places_[0] + length_;
        const double wayPast = next - last, step = std::min(places_[i] - last, next - places_[i]);
        const bool isSuperfluous =
            wayPast < kShortWayPast || (wayPast < kLongStep * usual && step < kShortStep * usual);
        (isSuperfluous ? surplus : kept).push_back(row_[i]);
        last = isSuperfluous ? last : places_[i];
    }
    surplus.insert(surplus.end(), row_.begin() + count, row_.end());
    row_ = std::move(kept);
    row_.insert(row_.end(), surplus.begin(), surplus.end());
    return int(surplus.size());
}

void LeaveOutSurplus(StitchSession& session, ProgressBand band) {
    OverlapWitness witness(session, ChooseKeypointLevel(session));
    const std::vector<int> row = AllPictures(session);
    witness.Look(row, band);
    const Circle circle(witness, row);
    if (circle.IsClosed() && circle.IsInOrder())
        for (int i = circle.Surplus(); i > 0; --i)
            session.grid.Drop(session.grid.count - 1);
}
