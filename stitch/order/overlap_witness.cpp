#include "stitch/order/overlap_witness.h"

#include "platform/parallel.h"

#include <algorithm>
#include <atomic>
#include <cmath>
#include <memory>
#include <numeric>
#include <thread>
#include <utility>

namespace {

constexpr int kKeypointSide = 512; // pixels
constexpr int kPicturesAtOnce = 32;
// Dust and date stamps stay in their place in all pictures. The same view again shares at least every so
// many-th keypoint.
constexpr size_t kSameViewShare = 10;

} // namespace

int ChooseKeypointLevel(StitchSession& session) {
    const auto& entries = session.grid.entries;
    const auto smallest = std::min_element(
        entries.begin(), entries.begin() + session.grid.count, [](const ImageEntry& a, const ImageEntry& b) {
            return int64_t{a.width} * a.height < int64_t{b.width} * b.height;
        });
    int level = 0;
    while (std::max(smallest->width, smallest->height) >> level >= kKeypointSide)
        ++level;
    return session.keypointLevel = std::clamp(level, session.finestLevel, session.coarsestLevel);
}

void OverlapWitness::Look(ProgressBand band) {
    const int count = session_.grid.count;
    pictures_.assign(count, nullptr);
    const std::thread::id caller = std::this_thread::get_id();
    std::atomic<int> percents = 0; // of all pictures together
    std::atomic<bool> isCancelled = false;
    for (int first = 0; first < count; first += kPicturesAtOnce) {
        const int batch = std::min(kPicturesAtOnce, count - first);
        for (int i = first; i < first + batch; ++i) {
            ImageEntry& entry = session_.grid.entries[i];
            if (const auto known = entry.keypoints.find(level_); known != entry.keypoints.end()) {
                pictures_[i] = known->second;
                continue;
            }
            LevelPicture picture(session_, entry, level_);
            pictures_[i] = std::make_shared<SiftContext>(*picture);
        }
        const auto detect = [&](int i) {
            if (session_.grid.entries[first + i].keypoints.contains(level_))
                return;
            int own = 0;
            pictures_[first + i]->Detect(0, 100, [&](int percent) {
                if (percent > own) {
                    percents += percent - std::exchange(own, percent);
                    if (std::this_thread::get_id() == caller && !TellHost(band.At(percents, 100 * count)))
                        isCancelled = true;
                }
                if (isCancelled)
                    throw CodedError(kStitchCancelled);
            });
        };
        ParallelFor(batch, detect);
        for (int i = first; i < first + batch; ++i)
            session_.grid.entries[i].keypoints[level_] = pictures_[i];
        percents = 100 * (first + batch); // a search ends without reporting its last step
        band.Report(first + batch, count);
    }
}

const std::vector<Lookalike>& OverlapWitness::LookalikesOf(int first, int second) {
    const auto found = lookalikes_.find({first, second});
    if (found != lookalikes_.end())
        return found->second;
    Lookalikes both = FindLookalikes(*pictures_[first], *pictures_[second]);
    lookalikes_[{second, first}] = std::move(both.ofA);
    return lookalikes_[{first, second}] = std::move(both.ofB);
}

const OverlapWitness::Step& OverlapWitness::StepTo(int first, int second, Side side) {
    const auto [known, isNew] = steps_.try_emplace({first, second, side});
    Step& step = known->second;
    if (!isNew)
        return step;
    const SiftContext &a = *pictures_[first], &b = *pictures_[second];
    const std::vector<Lookalike>& found = LookalikesOf(first, second);
    const auto isInSamePlace = [&](float dx, float dy) { return IsSamePlace(dx, dy, a.Width(), a.Height()); };
    const auto inSamePlace = std::ranges::count_if(found, [&](const Lookalike& match) {
        return isInSamePlace(match.a->x - match.b->x, match.a->y - match.b->y);
    });
    const bool isSameView = size_t(inSamePlace) * kSameViewShare > b.Keypoints().size();
    const std::vector<KeypointPair> pairs = AgreeingPairs(found, [&](float dx, float dy) {
        if (isInSamePlace(dx, dy))
            return isSameView;
        const double x = double(dx) / a.Width(), y = double(dy) / a.Height();
        const double along = side == kBelow ? y : x, stray = std::abs(side == kBelow ? x : y);
        // Where two show nearly the same, neither side is wrong.
        return side == kAnywhere || IsSamePlace(dx / 2, dy / 2, a.Width(), a.Height()) || along >= stray;
    });
    step.witnesses = pairs.size();
    for (const KeypointPair& pair : pairs) {
        step.shift.x += double(pair.xA - pair.xB) / a.Width() / double(pairs.size());
        step.shift.y += double(pair.yA - pair.yB) / a.Height() / double(pairs.size());
    }
    return step;
}

bool OverlapWitness::AreNeighbours(int first, int second, bool toRight) {
    return StepTo(first, second, toRight ? kToRight : kBelow).witnesses > 0;
}

std::optional<double> OverlapWitness::ShiftTo(int first, int second) {
    const Step& step = StepTo(first, second, kAnywhere);
    return step.witnesses > 0 ? std::optional(step.shift.x) : std::nullopt;
}

// Two pictures that share little may only be known by what one of them finds in the other.
OverlapWitness::Step OverlapWitness::StepBetween(int first, int second) {
    if (const Step& step = StepTo(first, second, kAnywhere); step.witnesses > 0)
        return step;
    const Step& back = StepTo(second, first, kAnywhere);
    return {back.witnesses, {-back.shift.x, -back.shift.y}};
}

// Each picture joins those placed before it by the strongest of its links, so that a chance likeness counts
// for nothing, and a circle is cut where its pictures share least.
void OverlapWitness::FindPlaces(int percent) {
    const int count = int(pictures_.size());
    std::vector<PlanePoint> places(count);
    std::vector<size_t> strongest(count);
    std::vector<int> waiting(count);
    std::iota(waiting.begin(), waiting.end(), 0);
    places_.clear();
    for (auto next = waiting.begin(); next != waiting.end();) {
        const int last = *next;
        waiting.erase(next);
        for (const int picture : waiting)
            if (const Step step = StepBetween(last, picture); step.witnesses > strongest[picture]) {
                strongest[picture] = step.witnesses;
                places[picture] = {places[last].x + step.shift.x, places[last].y + step.shift.y};
            }
        ReportProgress(percent);
        next = std::ranges::max_element(waiting, {}, [&](int picture) { return strongest[picture]; });
        if (next != waiting.end() && strongest[*next] == 0)
            return;
    }
    places_ = std::move(places);
}

Arrangement OverlapWitness::LineUp(int columns) {
    const int count = int(places_.size());
    Arrangement found{.slots = {}, .columns = columns, .rows = count / columns};
    std::vector<int> pictures(count);
    std::iota(pictures.begin(), pictures.end(), 0);
    std::ranges::stable_sort(pictures, {}, [&](int picture) { return places_[picture].y; });
    for (auto line = pictures.begin(); line != pictures.end(); line += columns)
        std::ranges::stable_sort(line, line + columns, {}, [&](int picture) { return places_[picture].x; });
    for (const int picture : pictures)
        found.slots.push_back({.picture = picture});
    if (found.Found())
        found.meanCost = Judge(found).doubt * kNoArrangement;
    return found;
}

OverlapWitness::Verdict OverlapWitness::Judge(const Arrangement& arrangement) {
    const std::vector<OrderSlot>& slots = arrangement.slots;
    const int count = int(slots.size()), columns = arrangement.columns;
    std::vector<int> group(count); // of the places that hang together
    std::iota(group.begin(), group.end(), 0);
    int links = 0, confirmed = 0;
    const auto judge = [&](int place, int next, bool toRight) {
        ++links;
        if (!AreNeighbours(slots[place].picture, slots[next].picture, toRight))
            return;
        ++confirmed;
        std::ranges::replace(group, int{group[next]}, int{group[place]});
    };
    for (int place = 0; place < count; ++place) {
        if ((place + 1) % columns != 0)
            judge(place, place + 1, true);
        if (place + columns < count)
            judge(place, place + columns, false);
    }
    return {links > 0 ? 1 - double(confirmed) / links : 1,
            count > 0 && std::ranges::count(group, group[0]) == count};
}
