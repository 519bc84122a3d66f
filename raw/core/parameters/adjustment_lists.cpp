// The lists of brush adjustments and graduated filters. A change builds all that is new before it replaces
// anything.
#include "raw/core/local/effects.h"
#include "raw/core/local/masks.h"
#include "raw/core/parameters/lists.h"
#include "raw/raw.h"

#include <optional>
#include <span>

using namespace raw;

namespace {

// The automatic tone is measured behind the local exposures.
constexpr uint32_t kAdjustmentChanged = kAutoToneDirty | kGroupsDirty;
constexpr int64_t kLargestBrush = 8192; // with its soft edge; a dab of it takes 270 MB

std::span<const LocalStroke> StrokesOf(const LocalAdjustParam& param) {
    return {param.strokes, size_t(param.strokeCount)};
}

// The count and the pointer are checked before StrokesOf, where a count of -1 would turn into a
// huge size. No strokes at all are fine, and a stroke without points may have null coordinates.
bool IsUsable(const LocalAdjustParam* param) {
    if (!param || std::isnan(param->exposure) || param->strokeCount < 0 ||
        (param->strokeCount > 0 && !param->strokes))
        return false;
    return std::ranges::all_of(StrokesOf(*param), [](const LocalStroke& stroke) {
        return (stroke.pointCount == 0 || (stroke.pointCount > 0 && stroke.xs && stroke.ys)) &&
               OuterRadius(stroke) <= kLargestBrush;
    });
}

bool IsUsable(const GraduatedAdjustParam* param) {
    return param && !std::isnan(param->exposure);
}

// The coordinates are copied and the caller's pointers cleared, so a stored stroke never reaches
// into the host's arrays after the call.
StoredStroke Stored(const LocalStroke& stroke) {
    StoredStroke stored = {
        stroke, {stroke.xs, stroke.xs + stroke.pointCount}, {stroke.ys, stroke.ys + stroke.pointCount}};
    stored.values.xs = stored.values.ys = nullptr;
    return stored;
}

// The sample point does not count: it is no part of the stroke's mask.
bool StrokeEqual(const StoredStroke& a, const StoredStroke& b) {
    const auto shape = [](const LocalStroke& stroke) {
        return std::array{stroke.erase, stroke.feather, stroke.density, stroke.radius,
                          stroke.colorSelectivity};
    };
    return shape(a.values) == shape(b.values) && a.xs == b.xs && a.ys == b.ys;
}

template <typename Adjustment, typename Param>
std::optional<EffectTables> ChangedTables(const Adjustment& adjustment, const Param& param) {
    // An empty result tells the caller to keep the tables it has, which saves building them when
    // the effects would give the same ones.
    if (LocalEffects(param).HasSameTables(LocalEffects(adjustment.values)))
        return std::nullopt;
    return BuildEffectTables(LocalEffects(param));
}

// While a host paints, it changes or adds one stroke at a time, and the others keep their masks. Gives the
// box of the masks that were built.
Rect UpdateBrush(Size picture, LocalAdjust& brush, const LocalAdjustParam& param) {
    std::optional<EffectTables> tables = ChangedTables(brush, param);
    const size_t count = param.strokeCount, before = brush.strokes.size();
    // Strokes are compared by index, and only if the count is unchanged or one higher. With 5
    // stored strokes, 5 or 6 new ones are compared with them; 4 or 8 make this 0, and every mask
    // is built anew.
    const size_t comparable = count == before || count == before + 1 ? before : 0;
    std::vector<StoredStroke> strokes;
    std::vector<StrokeMask> masks(count);
    std::vector<size_t> kept;
    Rect built;
    for (size_t i = 0; i < count; ++i) {
        strokes.push_back(Stored(param.strokes[i]));
        if (i < comparable && StrokeEqual(strokes[i], brush.strokes[i])) {
            kept.push_back(i);
        } else {
            masks[i] = BuildStrokeMask(picture, strokes[i]);
            built = built.With(masks[i].bounds);
        }
    }

    // Kept masks are moved only now that all building is done. Moved inside the loop above, they
    // would be lost to the brush if a later mask threw an exception.
    for (size_t i : kept)
        masks[i] = std::move(brush.tables.masks[i]);
    brush.strokes = std::move(strokes);
    brush.tables.masks = std::move(masks);
    // The cast assigns only the EffectTables part, so the masks stored just above stay in place.
    if (tables)
        static_cast<EffectTables&>(brush.tables) = std::move(*tables);
    brush.values = param;
    brush.values.strokes = nullptr;
    return built;
}

// Without a direction the line stays as it is. Gives the box of a new one's mask.
Rect UpdateFilter(Size picture, GraduatedAdjust& filter, const GraduatedAdjustParam& param) {
    std::optional<EffectTables> tables = ChangedTables(filter, param);
    // One differing coordinate is enough: (10, 10) to (10, 50) has a direction, two equal points
    // have none. A filter appended without one keeps the line it was constructed with.
    const bool hasDirection = param.x0 != param.x1 || param.y0 != param.y1;
    if (hasDirection)
        filter.line = {param.x0, param.y0, param.x1, param.y1};
    if (tables)
        filter.tables = std::move(*tables);
    filter.values = param;
    // The whole picture is given even if the new line equals the old one, because the two are not
    // compared.
    return hasDirection ? picture.Whole() : Rect{};
}

template <typename Adjustment, typename Param, typename Update>
int32_t Append(const RawImageInfo* info, std::vector<Adjustment> RecordEdits::*member, const Param* param,
               Update update) {
    return ChangeList(info, kAdjustmentChanged, [&](ParamRecord& record) {
        std::vector<Adjustment>& list = *record.edits.*member;
        if (!IsUsable(param) || list.size() >= kMaxAdjustments)
            throw CodedError(kIspBadArgument);
        // Built outside the list and added last, so a failed update leaves the list as it was. A
        // new brush has no strokes to compare with, so all its masks are built.
        Adjustment adjustment;
        update(SizeOf(*info), adjustment, *param);
        list.push_back(std::move(adjustment));
    });
}

// The order is left, right, top, bottom. A caller that passes null is told nothing.
void Tell(Rect rect, int32_t* sides) {
    if (sides)
        std::ranges::copy(std::array{rect.left, rect.right, rect.top, rect.bottom}, sides);
}

} // namespace

int32_t ispSetParamLocalAdjustParam(RawImageInfo* info, const LocalAdjustParam* param) {
    return Append(info, &RecordEdits::localAdjusts, param, UpdateBrush);
}

int32_t ispSetParamUpdateLocalAdjustParam(RawImageInfo* info, const LocalAdjustParam* param, int32_t* changed,
                                          int32_t index) {
    return ChangeList(info, kAdjustmentChanged, [&](ParamRecord& record) {
        if (!IsUsable(param) || !IsIndexOf(record.edits->localAdjusts, index))
            throw CodedError(kIspBadArgument);
        LocalAdjust& brush = record.edits->localAdjusts[index];
        // The copy lets the brush keep its stored sample point, whatever the caller passes. It is
        // shallow: the strokes still belong to the caller until UpdateBrush stores its own.
        LocalAdjustParam values = *param;
        values.sampleX = brush.values.sampleX;
        values.sampleY = brush.values.sampleY;
        const Rect built = UpdateBrush(SizeOf(*info), brush, values);
        // If only the effects changed, no mask is built and the box is empty. The caller then
        // still gets four numbers, made from the picture's width and height.
        Tell(built.IsEmpty() ? Rect{info->width, 0, info->height, 0} : built, changed);
    });
}

int32_t ispSetParamRemoveLocalAdjustParam(RawImageInfo* info) {
    return RemoveLast(info, &RecordEdits::localAdjusts, kAdjustmentChanged);
}

int32_t ispSetParamGraduatedAdjustParam(RawImageInfo* info, const GraduatedAdjustParam* param) {
    return Append(info, &RecordEdits::graduatedAdjusts, param, UpdateFilter);
}

int32_t ispSetParamUpdateGraduatedAdjustParam(RawImageInfo* info, const GraduatedAdjustParam* param,
                                              int32_t* changed, int32_t index) {
    return ChangeList(info, kAdjustmentChanged, [&](ParamRecord& record) {
        if (!IsUsable(param) || !IsIndexOf(record.edits->graduatedAdjusts, index))
            throw CodedError(kIspBadArgument);
        GraduatedAdjust& filter = record.edits->graduatedAdjusts[index];
        // Unlike the brush update, this writes nothing to the caller's array when the box is
        // empty, so after a change without a direction the array holds what it held before.
        if (const Rect built = UpdateFilter(SizeOf(*info), filter, *param); !built.IsEmpty())
            Tell(built, changed);
    });
}

int32_t ispSetParamRemoveGraduatedAdjustParam(RawImageInfo* info) {
    return RemoveLast(info, &RecordEdits::graduatedAdjusts, kAdjustmentChanged);
}
