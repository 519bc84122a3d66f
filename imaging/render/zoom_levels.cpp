/*
 * Keeps smaller copies of a layer, each half the size of the one before, and brings them up to
 * date only where they are asked for. ChooseLevel picks a copy for a zoom, and PrepareLevel makes
 * it and refreshes the wanted part, for the layer's masks as well. A change to the layer only
 * marks areas as pending; Refresh later redraws them from the next larger copy, which it refreshes
 * first. MasksOf merely looks up the masks' copies, so PrepareLevel has to come before it.
 */
#include "imaging/render/zoom_levels.h"

#include "imaging/document/masks.h"
#include "imaging/document/picture.h"

#include <algorithm>

namespace {

// Rounded outwards, so that a pixel covered only in part is kept: at level 2, a left edge of -7
// becomes -2 and a right edge of 90 becomes 23.
RECT ReducedRect(const RECT& rect, int32_t level) {
    const int64_t size = int64_t{1} << level;
    return {
        static_cast<int32_t>(DivideDown(rect.left, size)), static_cast<int32_t>(DivideDown(rect.top, size)),
        static_cast<int32_t>(DivideUp(rect.right, size)), static_cast<int32_t>(DivideUp(rect.bottom, size))};
}

CZoomLevel* LevelOf(CLayer& layer, int32_t level) {
    auto made = level >= 1 && level <= kLevelCount ? Find<CZoomLevel>(layer.levels[level - 1]) : nullptr;
    return made && made->IsOf(layer, level) ? made : nullptr; // callers get their handles, and may end them
}

CZoomLevel* EnsureLevel(CLayer& layer, int32_t level) {
    if (CZoomLevel* there = LevelOf(layer, level))
        return there;
    auto made = MakeObject<CZoomLevel>(layer, level);
    made->palette = CopyHeapBlock(layer.palette);
    if (layer.palette && !made->palette)
        return nullptr;
    // An outline needs no pixels. The rectangle and the shift are both divided, while the turn
    // stays: p / 2 * T + d / 2 is half of p * T + d.
    if (layer.contentKind == kContentOutline && layer.outline) {
        TransformMatrix reduced = *layer.outline;
        reduced.m[6] /= 1 << level;
        reduced.m[7] /= 1 << level;
        made->contentKind = kContentOutline;
        SetOutline(*made, reduced, ReducedRect(OutlinedRect(layer), level));
    }
    CZoomLevel* fresh = made.release();
    layer.levels[level - 1] = fresh->Handle();
    return fresh;
}

// Indexes into a palette have no mean.
bool HasPalette(const CLayer& layer) {
    const auto picture = Find<CPicture>(layer.picture);
    return layer.palette || (picture && picture->palette);
}

// Takes over what changed in the given parts, which are in the level's picture coordinates.
void Refresh(CZoomLevel& level, CLayer& source, const std::vector<RECT>& parts) {
    // Collects the cells with pending areas inside the parts, refreshes the larger copy below
    // them, draws, and only then clears the marks. When the larger copy cannot be made the marks
    // stay, so a later call tries again.
    CDataLayer& data = level.EnsureData();
    std::vector<int32_t> cells;
    for (const RECT& part : parts)
        data.ForCellsOf(level.ToLayer(part), [&](int32_t cell) {
            if (!IsEmpty(Intersect(data.Pending(cell), level.ToLayer(part))))
                cells.push_back(cell);
        });
    std::sort(cells.begin(), cells.end());
    // Parts may overlap and meet the same cell, which should be drawn once.
    cells.erase(std::unique(cells.begin(), cells.end()), cells.end());
    if (cells.empty())
        return;

    std::vector<RECT> changed, needed;
    for (int32_t cell : cells) {
        // All that is pending in the cell is taken, even outside the wanted part, because its mark
        // is cleared as a whole.
        const RECT pending = level.ToPicture(data.Pending(cell));
        changed.push_back(pending);
        needed.push_back({2 * pending.left, 2 * pending.top, 2 * pending.right, 2 * pending.bottom});
    }
    CLayer* larger = &source;
    if (level.Level() > 1) {
        CZoomLevel* next = EnsureLevel(source, level.Level() - 1);
        if (!next)
            return;
        // Goes down to level 1, which reads the source itself. The larger copy must be current
        // before it is halved, or old pixels would be passed on.
        Refresh(*next, source, needed);
        larger = next;
    }
    for (const RECT& part : changed)
        data.EnsureBlocks(level.ToLayer(part), -1);
    if (HasPalette(source))
        for (const RECT& part : changed)
            DrawSourceInto(level, PixelsOf(*larger), part, {1, 2});
    else
        HalveLayerInto(level, *larger, changed);
    for (int32_t cell : cells)
        data.ClearPending(cell);
}

} // namespace

// The source is held by its handle, so a copy can outlive it; MasksOf therefore checks that it is
// still there.
CZoomLevel::CZoomLevel(CLayer& source, int32_t level)
    : CLayer(ReducedRect(source.rect, level)), source_(source.Handle()), level_(level) {
    bitsPerPixel = source.bitsPerPixel;
    opacity = source.opacity;
}

// The level is the largest one that is not smaller than the zoom asks for. For 1/9, 8 <= 9 but 16
// > 9, so it is level 3 with a remaining zoom of 8/9, if there are that many levels. Above 1/2 the
// layer itself is used.
LevelChoice ChooseLevel(ZoomFactor zoom) {
    const int64_t n = zoom.numerator, d = zoom.denominator;
    if (n <= 0 || d < 2 * n)
        return {0, zoom};
    int32_t level = 0;
    while (level < kLevelCount && n << (level + 1) <= d)
        ++level;
    return {level, {static_cast<int32_t>(n << level), zoom.denominator}};
}

CZoomLevel* PrepareLevel(CLayer& layer, int32_t level, const RECT& rect) {
    if (level < 1 || level > kLevelCount)
        return nullptr;
    CZoomLevel* made = EnsureLevel(layer, level);
    if (!made)
        return nullptr;
    if (made->contentKind != kContentOutline)
        Refresh(*made, layer, {Intersect(rect, made->rect)});
    // The masks need the same level and area, as the layer's copy is drawn through them.
    for (CLayer* mask : {layer.Mask(), layer.ExtraMask()})
        if (mask && !PrepareLevel(*mask, level, rect))
            return nullptr;
    // Copied on each call, since the layer's opacity may have changed after the level was made.
    made->opacity = layer.opacity;
    return made;
}

LayerMasks MasksOf(CLayer& layer) {
    const auto level = dynamic_cast<CZoomLevel*>(&layer);
    CLayer* source = level ? level->Source() : &layer;
    if (!source)
        return {};
    if (!level)
        return {layer.Mask(), layer.ExtraMask()};
    const auto reduced = [&](CLayer* mask) { return mask ? LevelOf(*mask, level->Level()) : nullptr; };
    return {reduced(source->Mask()), reduced(source->ExtraMask())};
}

void DropZoomLevels(CLayer& layer) {
    // Looked up through LevelOf, so a handle that no longer belongs to this layer is not
    // destroyed.
    for (int32_t level = 1; level <= kLevelCount; ++level)
        DestroyObject(LevelOf(layer, level));
    layer.levels.fill(nullptr);
    if (CLayer* mask = layer.Mask())
        DropZoomLevels(*mask);
}

// Levels not yet made need no mark. One changed column, 5 to 6, marks column 2 to 3 at level 1.
void MarkZoomLevelsPending(CLayer& layer, const RECT& pictureRect) {
    for (int32_t level = 1; level <= kLevelCount; ++level) {
        CZoomLevel* made = LevelOf(layer, level);
        if (made && made->Data())
            made->Data()->MarkPending(made->ToLayer(Intersect(ReducedRect(pictureRect, level), made->rect)));
    }
}

ZelLayer* zelGetlayerZCache(ZelLayer* layer, int32_t width) {
    return AnswerOr<ZelLayer*>(nullptr, [&]() -> ZelLayer* {
        auto found = Find<CLayer>(layer);
        if (!found || width <= 0 || WidthOf(found->rect) <= 0)
            return nullptr;
        // For a layer 1000 wide and a width of 200 this is level 2, 250 wide. More than half the
        // width gives level 0, for which PrepareLevel returns null.
        const int32_t level = ChooseLevel({width, WidthOf(found->rect)}).level;
        const CZoomLevel* made = PrepareLevel(*found, level, ReducedRect(found->rect, level));
        return made ? made->Handle() : nullptr;
    });
}
