#include "stitch/order/circle.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace {

// In widths of a picture. The widest lenses see two fifths of the circle.
constexpr double kShortestCircle = 2.5;
constexpr double kUsualStep = 0.5; // where nothing is known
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
    // Part of the way round may look like the beginning by chance: the strongest likeness counts.
    size_t strongest = 0;
    for (int end = 1; end < count; ++end) {
        const auto [witnesses, shift] = witness.StepBetween(row_[end], row_[0]);
        const double length = places_[end] + shift.x;
        if (witnesses > strongest && shift.x > 0 && length >= kShortestCircle && IsConfirmed(length, end)) {
            strongest = witnesses;
            length_ = length;
        }
    }
}

// Whether the other pictures that the same length brings together agree.
bool Circle::IsConfirmed(double length, int end) const {
    int asked = 0, agreed = 0;
    for (int late = 1; late < int(row_.size()); ++late)
        for (int early = 0; early < late; ++early) {
            const double expected = places_[early] + length - places_[late];
            if (std::abs(expected) > kUsualStep || (late == end && early == 0))
                continue;
            ++asked;
            agreed += witness_.ShiftTo(row_[late], row_[early]).has_value();
        }
    return asked == 1 || 2 * agreed >= asked; // a single one counts no more than the likeness itself
}

bool Circle::Close() {
    const double length = places_.back() + witness_.ShiftTo(row_.back(), row_.front()).value_or(kUsualStep);
    length_ = length >= kShortestCircle ? length : 0;
    return IsClosed();
}

int Circle::Surplus() const {
    const double end = length_ - kRedundantShift;
    const auto isWithin = [&](double place) { return place <= end; };
    return int(std::find_if(places_.rbegin(), places_.rend(), isWithin) - places_.rbegin());
}

int Circle::PutSurplusLast() {
    const int count = int(row_.size()) - Surplus();
    std::vector<double> steps;
    for (int i = 1; i < count; ++i)
        steps.push_back(places_[i] - places_[i - 1]);
    std::ranges::nth_element(steps, steps.begin() + steps.size() / 2);
    const double usual = steps[steps.size() / 2];
    std::vector<int> kept{row_[0]}, surplus;
    double last = 0;
    for (int i = 1; i < count; ++i) {
        const double next = i + 1 < count ? places_[i + 1] : length_;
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
    if (const Circle circle(witness, row); circle.IsClosed())
        for (int i = circle.Surplus(); i > 0; --i)
            session.grid.Drop(session.grid.count - 1);
}
