#include "raw/core/retouch/spots.h"

#include "raw/core/retouch/full_image.h"
#include "raw/core/retouch/healing.h"

namespace raw {
namespace {

constexpr int32_t kSmallestRadius = 2; // in the view
// Pixels of the view by which a point and its source, which is two radii further, may move when they are
// halved.
constexpr int32_t kRoundingRoom = 4;

Rect ReachOf(const SpotPoint& point) {
    const Rect box = BoxOf(point);
    return point.source == kIspChoose ? box.Grown(2 * point.radius) : box.With(SourceBoxOf(point));
}

// A spot is solved in the view and, at another scale, in the thumbnail.
void KeepLatestPatches(const RecordEdits& edits, std::list<SolvedPatch>& solved, Size picture) {
    constexpr size_t kScales = 2;
    const size_t most = kScales * (edits.spotPoints.size() + edits.healingPoints.size());
    size_t count = 0, pixels = 0;
    solved.remove_if([&](const SolvedPatch& patch) {
        return ++count > most || (pixels += patch.patched.size()) > PixelCount(picture);
    });
}

} // namespace

bool AutoPickHealingSource(RawImageInfo& info, AbortCallback abort, SpotPoint& point) {
    if (abort.WantsStop())
        throw CodedError(kIspAborted);
    if (point.x < 0 || point.x >= info.width || point.y < 0 || point.y >= info.height || point.radius < 1)
        return false;
    VisibleImage image;
    const RawContext& context = *info.context;
    // The eight candidates, whose pixels may be twice as wide or high as the picture's.
    const int32_t stretch = std::max(context.pixelAspectX, context.pixelAspectY);
    const Rect read = ReachOf({point.x, point.y, (point.radius + 1) * stretch, kIspChoose});
    GetFinishedImage(info, abort, read, image);
    point.source = FindSpotSource(
        image, {point.x / context.fullAspectX, point.y / context.fullAspectY, point.radius, 0});
    return true;
}

void SpotHealingStage(RawImageInfo& info, const RecordValues& record, RecordEdits& edits,
                      std::list<SolvedPatch>& solved, PixelBlock image) {
    const ViewPlacement view = PlacementOf(record, image);
    const auto heal = [&](SpotPoint& point) {
        if (record.recordAbort.WantsStop())
            throw CodedError(kIspAborted);
        // A point that can have no source is passed over.
        if (point.source == kIspChoose && !AutoPickHealingSource(info, record.recordAbort, point))
            return;
        const SpotPoint seen = {(point.x >> view.shift) - view.rect.left,
                                (point.y >> view.shift) - view.rect.top, point.radius >> view.shift,
                                point.source};
        if (seen.radius < kSmallestRadius)
            return;
        HealSpot(image.View(), seen, solved, record.recordAbort);
        KeepLatestPatches(edits, solved, SizeOf(info));
    };
    KeepLatestPatches(edits, solved, SizeOf(info));
    for (auto* list : {&edits.spotPoints, &edits.healingPoints})
        for (auto& entry : *list)
            heal(entry.point);
}

// Backwards, for a point reads what the points before it have left.
Rect WidenedForSpots(const RecordEdits& edits, int32_t viewShift, Rect rect) {
    const int32_t room = (kHealBorder + kRoundingRoom) << viewShift;
    for (const auto* list : {&edits.healingPoints, &edits.spotPoints})
        for (auto entry = list->rbegin(); entry != list->rend(); ++entry)
            if (!BoxOf(entry->point).Grown(room).Within(rect).IsEmpty())
                rect = rect.With(ReachOf(entry->point).Grown(room));
    return rect;
}

} // namespace raw
