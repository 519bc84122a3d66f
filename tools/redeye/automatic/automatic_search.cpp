/*
 * Finds eyes in two passes over one copy of the picture. The first rearranges the copy into a
 * half-size view, collects red regions there and fits an eye to each: large ones in the view,
 * small ones on full-size pixels gathered back from the rearranged rows. Overlapping fits are
 * thinned out and the rest written in full-size coordinates. The second pass asks the classifier
 * about each candidate and needs the copy back in its normal order, so the first must have ended
 * by then.
 */
#include "tools/redeye/automatic/automatic_search.h"

#include "tools/redeye/automatic/eye_fitter.h"
#include "tools/redeye/classifier/classifier.h"

#include <cstring>

namespace redeye {
namespace {

constexpr int kLargestSmallRegion = 32;

// While this lives, the even rows of the copy have their even pixels first and their odd ones behind them. So
// the even pixels of the even rows are a picture of half the size, without any more memory.
class HalvedCopy {
public:
    HalvedCopy(void* workArea, const YccPicture& copy)
        : view{{copy.first, copy.width / 2, copy.height / 2, 2 * copy.stride}}, copy_(copy),
          workArea_(workArea) {
        Rearrange(true);
    }
    ~HalvedCopy() { Rearrange(false); }

    // Odd rows were never rearranged and are read straight, even ones through PlaceOf. The window
    // must stay within twice the view's size: the last column of an odd width and the last row of
    // an odd height are left as they were.
    void CopyFullResWindow(const Box& window, uint8_t* to) const {
        ForBox(window, [&](int x, int y) {
            std::memcpy(std::exchange(to, to + 3), copy_.Bytes(y & 1 ? x : PlaceOf(x), y), 3);
        });
    }

    const YccPicture view;

private:
    // With a view 5 wide, columns 0, 1, 2, 3 go to 0, 5, 1, 6.
    int PlaceOf(int x) const { return x / 2 + (x & 1) * view.width; }

    // The room for a row is the same when it is put back, so that can't fail.
    void Rearrange(bool halves) const {
        const StackTable<uint8_t> before(workArea_, 6 * view.width);
        for (int y = 0; y < view.height; ++y) {
            uint8_t* row = view.Bytes(0, y);
            std::memcpy(before.data(), row, before.size());
            for (int x = 0; x < 2 * view.width; ++x)
                std::memcpy(row + 3 * (halves ? PlaceOf(x) : x), &before[3 * (halves ? x : PlaceOf(x))], 3);
        }
    }

    const YccPicture copy_;
    void* const workArea_;
};

std::optional<EyeRecord> FitLargeEye(const YccPicture& view, const RedRegion& region, int side, int extent,
                                     uint8_t* levels) {
    // The window reaches one and a half sides from the box's centre but at most 127, so that it
    // doesn't outgrow the 255 a side that `levels` has room for.
    const Box box = region.Bounds();
    std::optional<EyeRecord> record =
        FitEye(view, view.Around(box.CenterX(), box.CenterY(), std::min(3 * side >> 1, kLargestWindow / 2)),
               box, region, extent, levels);
    if (record)
        record->eye = {2 * record->eye.x, 2 * record->eye.y, 2 * record->eye.radius};
    return record;
}

// At full size.
std::optional<EyeRecord> FitSmallEye(void* heap, const HalvedCopy& copy, const RedRegion& region, int side,
                                     int extent, uint8_t* levels) {
    const Box box = region.Bounds(), full{0, 0, 2 * copy.view.width - 1, 2 * copy.view.height - 1};
    const Box wide = Box::Around(2 * box.CenterX(), 2 * box.CenterY(), 3 * side).Within(full);
    // Starts on an even pixel and ends on an odd one: 5 to 20 becomes 6 to 19.
    const Box window{(wide.left + 1) & ~1, (wide.top + 1) & ~1, (wide.right & ~1) - 1,
                     (wide.bottom & ~1) - 1};
    auto* bytes =
        window.Area() > 0 ? static_cast<uint8_t*>(BlockHeapAlloc(heap, 3 * window.Area())) : nullptr;
    // Without room for its window only this eye is lost; the search goes on.
    if (!bytes)
        return std::nullopt;
    copy.CopyFullResWindow(window, bytes);
    const YccPicture part{{bytes, window.Width(), window.Height(), 3 * window.Width()}};
    const Box scaled{2 * box.left - window.left, 2 * box.top - window.top, 2 * box.right - window.left,
                     2 * box.bottom - window.top};
    std::optional<EyeRecord> record = FitEye(part, part.Bounds(), scaled, region, extent, levels);
    BlockHeapFree(heap, bytes);
    if (record)
        record->eye = {record->eye.x + window.left, record->eye.y + window.top, record->eye.radius};
    return record;
}

template <class Test>
void Suppress(std::span<EyeRecord> records, Test covers) {
    // A suppressed record no longer suppresses others, so the order of the records counts.
    for (const EyeRecord& one : records)
        for (EyeRecord& other : records)
            if (!one.isSuppressed && &other != &one &&
                covers(one, other, int64_t{SquaredLength(one.eye.x - other.eye.x, one.eye.y - other.eye.y)}))
                other.isSuppressed = true;
}

// Of eyes that lie on each other, the redder one stays, then the larger one.
int KeepBest(std::span<EyeRecord> records, std::span<Eye> eyes) {
    for (size_t i = 0; i < records.size(); ++i)
        for (EyeRecord& later : records.subspan(i + 1))
            if (later.Contrast() > records[i].Contrast())
                std::swap(records[i], later);
    Suppress(records, [](const EyeRecord& one, const EyeRecord& other, int64_t squaredDistance) {
        return squaredDistance < one.eye.radius * one.eye.radius && other.insideLevel < one.insideLevel;
    });
    Suppress(records, [](const EyeRecord& one, const EyeRecord& other, int64_t squaredDistance) {
        // Radii 20 and 10 differ by 10, so the smaller goes when the centres are at most 12 apart.
        // With equal radii the centres must be the same, and the earlier record stays.
        const int larger = one.eye.radius - other.eye.radius;
        return larger >= 0 && larger * larger * 144 >= squaredDistance * 100;
    });
    size_t count = 0;
    for (const EyeRecord& record : records)
        if (!record.isSuppressed && count < eyes.size())
            eyes[count++] = record.eye;
    return static_cast<int>(count);
}

int FindEyeCandidates(void* workArea, const YccPicture& copy, std::span<Eye> eyes) {
    // Must be made before `room`, which takes all that is left of the work area, and destroyed
    // after it: both rearrangements need room for a row.
    const HalvedCopy halved(workArea, copy);
    const StackTable<uint8_t> room(workArea, WorkAreaRoom(workArea));
    void* const heap = room.data();
    BlockHeapInit(heap, static_cast<int>(room.size()));

    const RedRegions regions = FindRedRegions(heap, halved.view);
    const HeapTable<uint8_t> levels(heap, kLargestWindow * kLargestWindow);
    const HeapTable<EyeRecord> records(heap, regions.count);
    const int extent = ExtentLimit(std::max(halved.view.width, halved.view.height), 15);
    size_t count = 0;
    for (const RedRegion& region : regions.table.first(regions.count)) {
        // A tiny region counts as 4 wide below, which gives its full-size window a reach of 12.
        const int side = std::max(region.Bounds().Width(), region.Bounds().Height());
        const std::optional<EyeRecord> record =
            side > kLargestSmallRegion
                ? FitLargeEye(halved.view, region, side, extent, levels.data())
                : FitSmallEye(heap, halved, region, std::max(side, 4), extent, levels.data());
        if (record)
            records[count++] = *record;
    }
    return KeepBest(records.first(count), eyes);
}

} // namespace

int AutoDetectEyes(void* workArea, const YccPicture& copy, std::span<Eye> eyes) {
    int count = 0;
    // Kept eyes move to the front in place; `count` never passes the candidate being read.
    for (Eye& candidate : eyes.first(FindEyeCandidates(workArea, copy, eyes)))
        if (VerifyEyeRegion(workArea, copy, candidate))
            eyes[count++] = candidate;
    return count;
}

} // namespace redeye
