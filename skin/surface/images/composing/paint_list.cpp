/*
 * Draws image sets over each other, the first one lowest, either into a surface or into one
 * canvas. For a surface the area is cut at fixed tile borders. A box with two or more canvases is
 * composed in a shared scratch image and handed over in one blit, while a single canvas goes there
 * directly. LayersOf gathers the picture pairs that show, and the target is appended behind them
 * before CompositeLayers runs. MakeScratchTile must have run before a box can be composed.
 */
#include "skin/surface/images/composing/paint_list.h"

#include "outside/zelsys/zelsys.h"
#include "skin/surface/images/composing/canvas.h"
#include "skin/surface/images/composing/layer_drawing.h"
#include "skin/surface/images/image_set.h"

#include <algorithm>

namespace {

// Both the size of the scratch image and the spacing of the tile borders: a box does not cross a
// border, so it fits the image.
constexpr SIZE kTile = {1024, 768};
ObjectRef scratch;

// A canvas moved to the coordinates of what is painted.
RECT AreaOf(const Canvas& canvas, const ImageSet& set, POINT offset) {
    const POINT at = canvas.PlaceIn(set);
    const POINT start = {at.x + set.position.x + offset.x, at.y + set.position.y + offset.y};
    return {start.x, start.y, start.x + canvas.content.cx, start.y + canvas.content.cy};
}

// Hands pixels to a surface. The callback of a picture that is alone in its window.
void BlitSpan(const LayerSpan* spans, const POINT* origin, const SIZE* size, void* surface) {
    LayerSpan span = spans[0];
    std::vector<uint8_t> whole;
    // A repeating span is written out in full first. The copy dies with this call, so the surface
    // has to be done with it when Send returns.
    if (span.pixels && span.tileSize.cx) {
        const int32_t stride = RowBytes(size->cx, true);
        whole.resize(static_cast<size_t>(stride) * size->cy);
        const LayerSpan plain = {span.image, whole.data(), stride, 0, {}, {}};
        CopyPattern(plain, span, *size);
        span = plain;
    }
    const BlitRecord record = {origin, size, &span};
    Send(static_cast<ZelObject>(surface), kSurfaceBlit, 0, &record);
}

// The grid of tiles starts at the origin, whatever area is painted.
int32_t EndOfTile(int32_t start, int32_t length, int32_t end) {
    // With tiles of 1024, an area from 1000 to 1100 is cut at 1000 - 1000 + 1024 = 1024. The next
    // piece starts there and ends at 1100, since 2048 lies past the end.
    return std::min(start - Wrapped(start, length) + length, end);
}

} // namespace

void MakeScratchTile() {
    scratch = ObjectRef::New(kClassMemoryImage);
    Send(scratch, kImageSetSize, 0, &kTile);
    Send(scratch, kImageSetColor, 1);
}

void FreeScratchTile() {
    scratch.Reset();
}

Word PaintList::Handle(const Call& call) {
    const auto has = [&](intptr_t index) { return index >= 0 && static_cast<size_t>(index) < sets.size(); };
    switch (call.message) {
    case kPaintListCount:
        return sets.size();
    case kPaintListGet:
        if (const intptr_t index = call.A(kPaintListGet); has(index))
            return sets[index].Get();
        return 0;
    case kPaintListAdd:
        if (const ZelObject added = call.B(kPaintListAdd)) {
            sets.push_back(ObjectRef::Keep(added));
            return 1;
        }
        return 0;
    case kPaintListRemove: {
        const ZelObject removed = call.B(kPaintListRemove);
        const auto found = std::ranges::find(sets, removed, &ObjectRef::Get);
        if (!removed || found == sets.end())
            return 0;
        sets.erase(found);
        return 1;
    }
    case kPaintListExchange: {
        const intptr_t index = call.A(kPaintListExchange);
        const ZelObject other = call.B(kPaintListExchange);
        // On success the list takes over the caller's reference and hands back the one it held. On
        // 0 nothing changes hands, and the caller still owns what it passed.
        if (!has(index) || sets[index] == other)
            return 0;
        ObjectRef given = ObjectRef::Take(other);
        std::swap(sets[index], given);
        return given.Release();
    }
    case kPaintListPaintAll:
    case kPaintListPaint:
        if (PaintRecord* record = call.B(kPaintListPaintAll))
            Paint(call.A(kPaintListPaintAll), *record, call.message == kPaintListPaint);
        return 0;
    case kPaintListFlatten:
        if (ZelObject* slot = call.A(kPaintListFlatten))
            Flatten(slot, call.B(kPaintListFlatten));
        return 0;
    }
    return 0;
}

PaintList::Layers PaintList::LayersOf(ZelObject object, POINT offset, const RECT& area) const {
    Layers layers;
    const ImageSet* set = ImageSet::Of(object);
    if (!set || !set->isActive || !set->hasRoom)
        return layers;
    for (const OwnObject& each : set->canvases) {
        const Canvas* canvas = Canvas::Of(each);
        if (!canvas || !canvas->isActive)
            continue;
        RECT own = AreaOf(*canvas, *set, offset);
        // The corner is kept before the cut below: a layer is placed by the corner of its whole
        // canvas, even where only a part lies in the area.
        const POINT at = {own.left, own.top};
        if (!zelRectIntersect(&own, &own, &area))
            continue;
        Send(each, kPrepareDrawing);
        if (!canvas->pictures[kPlaneColor])
            continue;
        // The alpha picture goes in without a check, so that each canvas adds the same number of
        // entries and the pairs stay aligned.
        for (const OwnObject& picture : canvas->pictures)
            layers.entries.push_back({picture, at.x, at.y, kReadPixels});
        zelRectUnion(&layers.covered, &layers.covered, &own);
    }
    return layers;
}

// ---- Into a window

void PaintList::Paint(ZelObject surface, PaintRecord& record, bool onlyWhatShows) const {
    const POINT offset = {record.xOffset, record.yOffset};
    const RECT area = record.area;
    for (int32_t top = area.top, bottom; top < area.bottom; top = bottom) {
        bottom = EndOfTile(top, kTile.cy, area.bottom);
        for (int32_t left = area.left, right; left < area.right; left = right) {
            right = EndOfTile(left, kTile.cx, area.right);
            RECT box = {left, top, right, bottom};
            // The test gets the box for both of its last arguments, so it can also change what is
            // painted.
            if (!onlyWhatShows || !record.test || record.test(&record, &box, &box))
                PaintBox(surface, offset, box);
        }
    }
}

void PaintList::PaintBox(ZelObject surface, POINT offset, const RECT& box) const {
    intptr_t count = 0;
    // Counting stops at two, since only none, one and several are told apart. Canvases that are
    // switched off count too, so a box may be composed although a single one shows.
    for (size_t i = 0; i < sets.size() && count < 2; i++)
        count += Send(sets[i], kLookCanvasCount);
    if (count == 0)
        return;
    if (count == 1)
        return PaintOnly(surface, offset, box);

    ImageLock pixels(scratch, kWritePixels);
    if (!pixels)
        return;
    const SIZE size = {box.right - box.left, box.bottom - box.top};
    // The scratch image still holds whatever box was composed before this one.
    ClearSpan(pixels->pixels, pixels->stride, size, 3);
    for (const ObjectRef& set : sets) {
        Layers layers = LayersOf(set, offset, box);
        int count = static_cast<int>(layers.entries.size());
        if (!count)
            continue;
        // The target goes last, after the count is taken: StackPaint needs the number of spans
        // below it.
        layers.entries.push_back({scratch, box.left, box.top, kWritePixels});
        CompositeLayers(layers.entries, layers.covered, StackPaint, &count);
    }
    // Zero tile sizes mark the pixels as not repeating, so BlitSpan passes them on without a copy.
    // They are the locked ones, so the lock has to last until the blit.
    const LayerSpan finished = {scratch, pixels->pixels, pixels->stride, 0, {}, {}};
    const POINT origin = {box.left, box.top};
    BlitSpan(&finished, &origin, &size, surface);
}

// The picture goes to the surface as it is, without its alpha.
void PaintList::PaintOnly(ZelObject surface, POINT offset, const RECT& box) const {
    for (const ObjectRef& object : sets) {
        const ImageSet* set = ImageSet::Of(object);
        // Exactly one canvas was counted over all sets, so it is the first of the only set that
        // has any.
        if (!set || set->canvases.empty() || !Send(object, kLookIsDrawable))
            continue;
        const Canvas& canvas = *Canvas::Of(set->canvases[0]);
        Send(set->canvases[0], kPrepareDrawing);
        RECT covered = AreaOf(canvas, *set, offset);
        const LayerEntry layer = {canvas.pictures[kPlaneColor], covered.left, covered.top, kReadPixels};
        if (layer.image && zelRectIntersect(&covered, &covered, &box))
            CompositeLayers({&layer, 1}, covered, BlitSpan, surface);
    }
}

// ---- Into a canvas

void PaintList::Flatten(ZelObject* slot, const PaintRecord* record) const {
    const POINT offset = record ? POINT{record->xOffset, record->yOffset} : POINT{};
    constexpr RECT kEverywhere = {-kEndlessRun, -kEndlessRun, kEndlessRun, kEndlessRun};
    RECT area = record ? record->area : RECT{};
    if (!record)
        for (const ObjectRef& set : sets) {
            // Without a record the area is the union of what shows in all sets, looked up with
            // bounds that are meant to cut nothing off.
            const Layers layers = LayersOf(set, offset, kEverywhere);
            zelRectUnion(&area, &area, &layers.covered);
        }
    if (zelRectIsEmpty(&area))
        return;
    // A canvas that is in the slot already is drawn into. Only an empty slot gets a new one, whose
    // reference passes to the caller.
    if (!*slot)
        *slot = NewDrawnCanvas(area).Release();
    const Canvas* target = Canvas::Of(*slot);
    if (!target)
        return;
    for (const ObjectRef& set : sets) {
        Layers layers = LayersOf(set, offset, area);
        int count = static_cast<int>(layers.entries.size());
        if (!count)
            continue;
        // The target's pictures lie at its left and top insets, in the same coordinates as the
        // layers.
        for (const OwnObject& picture : target->pictures)
            layers.entries.push_back({picture, target->insets.left, target->insets.top, kWritePixels});
        CompositeLayers(layers.entries, layers.covered, StackFlatten, &count);
    }
}
