// The lists of spots, healing points, red eyes and picture-style entries.
#include "raw/core/parameters/lists.h"
#include "raw/core/retouch/red_eyes.h"
#include "raw/core/retouch/spots.h"
#include "raw/raw.h"

using namespace raw;

namespace {

constexpr uint32_t kSpotsChanged = kRawEditDirty | kGroupsDirty;
// Twice the largest picture. Within it, no sum of places and radii overflows.
constexpr Range kPlausible = {-(1 << 17), 1 << 17};

template <typename Point>
bool IsPlausible(const Point& point) {
    return kPlausible.Holds(point.x) && kPlausible.Holds(point.y) && kPlausible.Holds(point.radius);
}

} // namespace

// Replaces the whole list, unlike the healing and red-eye setters, which append one point. A count
// of zero empties it, and `points` may then be null.
int32_t ispSetParamSpotPoint(RawImageInfo* info, const SpotPoint* points, int32_t count) {
    // The order matters: a negative count is refused before it is converted to an unsigned type,
    // and the points are read only once count and pointer are known to fit.
    if (count < 0 || size_t(count) > kMaxSpots || (count > 0 && !points) ||
        !std::all_of(points, points + count, IsPlausible<SpotPoint>))
        return kIspBadArgument;
    return ChangeList(info, kSpotsChanged, [&](ParamRecord& record) {
        // Built apart and moved in at the end, so running out of memory leaves the old list, as
        // ChangeList demands.
        std::vector<MarkedPoint<SpotPoint>> list;
        for (int32_t i = 0; i < count; ++i)
            list.push_back({points[i]});
        record.edits->spotPoints = std::move(list);
    });
}

// Removes all spots at once, while the other removers take away a single entry. With no record or
// no spots it is a bad argument.
int32_t ispSetParamRemoveSpotPoint(RawImageInfo* info) {
    const ParamRecord* record = GetCurrentRecord(info);
    return record && !record->edits->spotPoints.empty() ? ispSetParamSpotPoint(info, nullptr, 0)
                                                        : kIspBadArgument;
}

// The point is not const because a source chosen here is written into the caller's copy before it
// is stored.
int32_t ispSetParamHealingPoint(RawImageInfo* info, HealingPoint* point) {
    return ChangeList(info, kSpotsChanged, [&](ParamRecord& record) {
        if (!point || !IsPlausible(*point) || record.edits->healingPoints.size() >= kMaxHealingPoints)
            throw CodedError(kIspBadArgument);
        // If no source can be chosen now, the next development tries again.
        if (point->source == kIspChoose)
            Guarded([&] { AutoPickHealingSource(*info, record.recordAbort, *point); });
        record.edits->healingPoints.push_back({*point});
    });
}

int32_t ispSetParamRemoveHealingPoint(RawImageInfo* info) {
    return RemoveLast(info, &RecordEdits::healingPoints, kSpotsChanged);
}

// Raises only kFinishDirty, so unlike a change of spots it leaves the raw edit stage valid.
int32_t ispSetParamRedEyePoint(RawImageInfo* info, RedEyePoint* point) {
    return ChangeList(info, kFinishDirty, [&](ParamRecord& record) {
        if (!point || !IsPlausible(*point))
            throw CodedError(kIspBadArgument);
        // A point outside the last result is stored as it is.
        if (point->refine == kIspChoose)
            FillRedEyePoint(*info->context, record, *point);
        record.edits->redEyePoints.push_back({*point});
    });
}

int32_t ispSetParamRemoveRedEyePoint(RawImageInfo* info) {
    return RemoveLast(info, &RecordEdits::redEyePoints, kFinishDirty);
}

int32_t ispSetParamPictureStyle(RawImageInfo* info, const PictureStyleEntry* entry) {
    return ChangeList(info, kGroupsDirty, [&](ParamRecord& record) {
        if (!entry || record.edits->pictureStyles.size() >= kMaxPictureStyles)
            throw CodedError(kIspBadArgument);
        record.edits->pictureStyles.push_back(*entry);
    });
}

// Replaces an existing entry only; an index equal to the size is refused and does not append.
int32_t ispSetParamUpdatePictureStyle(RawImageInfo* info, const PictureStyleEntry* entry, int32_t index) {
    return ChangeList(info, kGroupsDirty, [&](ParamRecord& record) {
        if (!entry || !IsIndexOf(record.edits->pictureStyles, index))
            throw CodedError(kIspBadArgument);
        record.edits->pictureStyles[index] = *entry;
    });
}

int32_t ispSetParamRemovePictureStyle(RawImageInfo* info, int32_t index) {
    return ChangeList(info, kRawEditDirty | kGroupsDirty, [&](ParamRecord& record) {
        auto& styles = record.edits->pictureStyles;
        // A negative index must be caught here, because as an unsigned number it would be huge and
        // remove the last entry.
        if (styles.empty() || index < 0)
            throw CodedError(kIspBadArgument);
        // An index past the end means the last entry: with three styles, index 9 removes number 2.
        styles.erase(styles.begin() + std::min<size_t>(index, styles.size() - 1));
    });
}
