#include "stitch/order/overlap_witness.h"

#include "platform/parallel.h"

#include <algorithm>
#include <atomic>
#include <cmath>
#include <limits>
#include <memory>
#include <numeric>
#include <span>
#include <thread>
#include <utility>

namespace {

constexpr int kKeypointSide = 512; // pixels
constexpr int kPicturesAtOnce = 32;
// Dust and date stamps stay in their place in all pictures. The same view again shares at least every so
// many-th keypoint.
constexpr size_t kSameViewShare = 10;
// Of thousands, a few agree by chance. Neighbours have at least every so many-th in common.
constexpr size_t kNeighbourShare = 300;
// How far neighbours may lie to the side, in heights or widths, when they are judged loosely. Side by side in
// a grid it is less than its rows may lie apart.
constexpr double kMostInRow = 0.35, kMostInGridRow = 0.15, kMostBetweenRows = 0.5;

} // namespace

int ChooseKeypointLevel(const StitchSession& session) {
    const auto& entries = session.grid.entries;
    const auto smallest = std::min_element(
        entries.begin(), entries.begin() + session.grid.count, [](const ImageEntry& a, const ImageEntry& b) {
            return int64_t{a.width} * a.height < int64_t{b.width} * b.height;
        });
    int level = 0;
    while (std::max(smallest->width, smallest->height) >> level >= kKeypointSide)
        ++level;
    return std::clamp(level, session.finestLevel, session.coarsestLevel);
}

std::vector<int> AllPictures(const StitchSession& session) {
    std::vector<int> pictures(session.grid.count);
    std::iota(pictures.begin(), pictures.end(), 0);
    return pictures;
}

void OverlapWitness::Look(const std::vector<int>& pictures, ProgressBand band) {
    std::vector<ImageEntry>& entries = session_.grid.entries;
    pictures_.resize(session_.grid.count);
    std::vector<int> unknown;
    for (const int picture : pictures)
        if (const auto known = entries[picture].keypoints.find(level_);
            known != entries[picture].keypoints.end())
            pictures_[picture] = known->second;
        else
            unknown.push_back(picture);
    const int count = int(unknown.size());
    const std::thread::id caller = std::this_thread::get_id();
    std::atomic<int> percents = 0; // of all pictures together
    std::atomic<bool> isCancelled = false;
    for (int first = 0; first < count; first += kPicturesAtOnce) {
        const std::span batch = std::span(unknown).subspan(first, std::min(kPicturesAtOnce, count - first));
        for (const int picture : batch)
            pictures_[picture] =
                std::make_shared<SiftContext>(*LevelPicture(session_, entries[picture], level_));
        ParallelFor(int(batch.size()), [&](int i) {
            int own = 0;
            pictures_[batch[i]]->Detect([&](int percent) {
                if (percent > own) {
                    percents += percent - std::exchange(own, percent);
                    if (std::this_thread::get_id() == caller && !TellHost(band.At(percents, 100 * count)))
                        isCancelled = true;
                }
                if (isCancelled)
                    throw CodedError(kStitchCancelled);
            });
        });
        for (const int picture : batch)
            entries[picture].keypoints[level_] = pictures_[picture];
        percents = 100 * (first + int(batch.size())); // a search ends without reporting its last step
        band.Report(percents, 100 * count);
    }
}

// Where B lies, seen from A, by what was found of it there.
static OverlapWitness::Step FindStep(const SiftContext& a, const SiftContext& b,
                                     const std::vector<Lookalike>& found) {
    const int width = a.Width(), height = a.Height();
    const auto inSamePlace = std::ranges::count_if(found, [&](const Lookalike& match) {
        return IsSamePlace(match.a->x - match.b->x, match.a->y - match.b->y, width, height);
    });
    const bool isSameView = size_t(inSamePlace) * kSameViewShare > b.Keypoints().size();
    const std::vector<KeypointPair> pairs = AgreeingPairs(
        found, [&](float dx, float dy) { return isSameView || !IsSamePlace(dx, dy, width, height); }, true);
    if (pairs.size() * kNeighbourShare < std::min(a.Keypoints().size(), b.Keypoints().size()))
        return {};
    const double widths = a.Width() + b.Width(), heights = a.Height() + b.Height();
    OverlapWitness::Step step{pairs.size(),
                              {(b.Width() - a.Width()) / widths, (b.Height() - a.Height()) / heights}};
    for (const KeypointPair& pair : pairs) {
        step.shift.x += 2 * double(pair.xA - pair.xB) / widths / double(pairs.size());
        step.shift.y += 2 * double(pair.yA - pair.yB) / heights / double(pairs.size());
    }
    return step;
}

OverlapWitness::Step OverlapWitness::StepBetween(int first, int second) {
    const auto [known, isNew] = steps_.try_emplace(std::minmax(first, second));
    Step& step = known->second;
    if (isNew) {
        const SiftContext &a = *pictures_[known->first.first], &b = *pictures_[known->first.second];
        const Lookalikes found = FindLookalikes(a, b);
        // Two pictures that share little may only be known by what one of them finds in the other.
        const Step there = FindStep(a, b, found.ofB), back = FindStep(b, a, found.ofA).Back();
        step = there.witnesses >= back.witnesses ? there : back;
    }
    return first < second ? step : step.Back();
}

bool OverlapWitness::AreNeighbours(int first, int second, bool toRight, std::optional<double> mostStray) {
    constexpr double kSteepest = 1.1; // the rows of a grid may be staggered by half a picture
    const auto [witnesses, shift] = StepBetween(first, second);
    const SiftContext &a = *pictures_[first], &b = *pictures_[second];
    const double side = toRight ? a.Height() : a.Width(), other = toRight ? b.Height() : b.Width();
    // What was cropped moves the centre, but not the picture.
    const double cropped = std::abs(side - other) / (side + other);
    const double along = toRight ? shift.x : shift.y,
                 stray = std::max(std::abs(toRight ? shift.y : shift.x) - cropped, 0.0);
    const bool isOnThatSide =
        mostStray ? stray <= *mostStray && along > -kRedundantShift : stray <= kSteepest * along;
    // Where two show nearly the same, neither side is wrong.
    return witnesses > 0 && (isOnThatSide || IsSamePlace(along / 2, stray / 2, 1, 1));
}

std::optional<double> OverlapWitness::ShiftTo(int first, int second) {
    const Step step = StepBetween(first, second);
    return step.witnesses > 0 ? std::optional(step.shift.x) : std::nullopt;
}

// Each picture joins those placed before it by the strongest of its links, so that a chance likeness counts
// for nothing, and a circle is cut where its pictures share least. What none of them joins lies far beyond:
// the parts follow each other as the photographer took them, which the files' names tell.
void OverlapWitness::FindPlaces(ProgressBand band) {
    constexpr double kFarBeyond = 1000;
    const int count = int(pictures_.size());
    places_.assign(count, {});
    std::vector<size_t> strongest(count);
    std::vector<int> waiting = AllPictures(session_);
    std::ranges::sort(waiting, {}, [&](int picture) { return session_.grid.entries[picture].path; });
    double course = 0;
    for (int i = 1; i < count; ++i) {
        const PlanePoint shift = StepBetween(waiting[i - 1], waiting[i]).shift;
        course += shift.x + shift.y;
    }
    const double farBeyond = std::copysign(kFarBeyond, course);
    double beyond = 0;
    for (auto next = waiting.begin(); next != waiting.end();) {
        const int last = *next;
        waiting.erase(next);
        if (strongest[last] == 0) {
            places_[last] = {beyond, beyond};
            beyond += farBeyond;
        }
        for (const int picture : waiting)
            if (const Step step = StepBetween(last, picture); step.witnesses > strongest[picture]) {
                strongest[picture] = step.witnesses;
                places_[picture] = {places_[last].x + step.shift.x, places_[last].y + step.shift.y};
            }
        band.Report(count - int(waiting.size()), count);
        next = std::ranges::max_element(waiting, {}, [&](int picture) { return strongest[picture]; });
    }
}

void OverlapWitness::Follow(std::vector<int>& pictures) const {
    const auto left = [&](int picture) { return places_[picture].x; };
    std::iter_swap(pictures.begin(), std::ranges::min_element(pictures, {}, left));
    for (auto next = pictures.begin() + 1; next != pictures.end(); ++next) {
        const int last = *(next - 1);
        const auto distance = [&](int picture) {
            return std::hypot((places_[picture].x - places_[last].x) * pictures_[last]->Width(),
                              (places_[picture].y - places_[last].y) * pictures_[last]->Height());
        };
        std::iter_swap(next, std::ranges::min_element(next, pictures.end(), {}, distance));
    }
}

bool OverlapWitness::LieClearly(const std::vector<int>& pictures, int columns) const {
    constexpr double kLeastLength = 2; // of a row, for each that it goes up or down
    const auto extent = [&](auto first, auto last, double PlanePoint::*side) {
        const auto [least, most] = std::ranges::minmax(std::ranges::subrange(first, last), {},
                                                       [&](int picture) { return places_[picture].*side; });
        return std::pair(places_[least].*side, places_[most].*side);
    };
    double end = -std::numeric_limits<double>::infinity(), height = 0; // of the line before
    for (auto line = pictures.begin(); line != pictures.end(); line += columns) {
        const auto [top, bottom] = extent(line, line + columns, &PlanePoint::y);
        if (top - end < std::max(bottom - top, height))
            return false;
        end = bottom;
        height = bottom - top;
    }
    const auto [left, right] = extent(pictures.begin(), pictures.end(), &PlanePoint::x);
    return columns < int(pictures.size()) || right - left >= kLeastLength * height;
}

Arrangement OverlapWitness::LineUp(std::vector<int> pictures, int columns, bool isLoose) {
    if (isLoose && columns == int(pictures.size())) {
        Follow(pictures); // some may lie above each other
    } else {
        std::ranges::stable_sort(pictures, {}, [&](int picture) { return places_[picture].y; });
        for (auto line = pictures.begin(); line != pictures.end(); line += columns)
            std::ranges::stable_sort(line, line + columns, {},
                                     [&](int picture) { return places_[picture].x; });
    }
    if (isLoose && columns > 1 && !LieClearly(pictures, columns))
        return {std::move(pictures), columns};
    return Judge({std::move(pictures), columns}, isLoose);
}

Arrangement OverlapWitness::Judge(Arrangement arrangement, bool isLoose) {
    const std::vector<int>& pictures = arrangement.pictures;
    const int count = int(pictures.size()), columns = arrangement.columns;
    std::vector<int> group(count); // of the places that hang together
    std::iota(group.begin(), group.end(), 0);
    arrangement.links = arrangement.confirmed = arrangement.elsewhere = arrangement.backward = 0;
    PlanePoint way; // from the first picture of a row to the last
    const auto judge = [&](int place, int next, bool toRight) {
        ++arrangement.links;
        const Step step = StepBetween(pictures[place], pictures[next]);
        std::optional<double> mostStray;
        if (isLoose && columns > 1)
            mostStray = columns == count ? kMostInRow : toRight ? kMostInGridRow : kMostBetweenRows;
        if (!AreNeighbours(pictures[place], pictures[next], toRight, mostStray)) {
            arrangement.elsewhere += step.witnesses > 0;
            return;
        }
        ++arrangement.confirmed;
        way = {way.x + step.shift.x, way.y + step.shift.y};
        arrangement.backward += (toRight ? step.shift.x : step.shift.y) < 0;
        std::ranges::replace(group, int{group[next]}, int{group[place]});
    };
    for (int place = 0; place < count; ++place) {
        if ((place + 1) % columns != 0)
            judge(place, place + 1, true);
        if (place + columns < count)
            judge(place, place + columns, false);
    }
    arrangement.holdsTogether = std::ranges::count(group, group[0]) == count;
    // Both in heights and widths and in pixels: what leads as far one way as the other stays a row.
    const SiftContext& first = *pictures_[pictures[0]];
    arrangement.isSteep = columns == count && std::abs(way.y) > std::abs(way.x) &&
                          std::abs(way.y) * first.Height() > std::abs(way.x) * first.Width();
    return arrangement;
}
