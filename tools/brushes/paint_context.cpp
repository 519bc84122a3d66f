/*
 * Gives a stroke its layer, applies its changes and keeps what undo needs. The first Change runs
 * Prepare, which puts a step into the history and, where the layer cannot take paint, has Replace
 * swap in a copy. From then on tiles are saved before paint reaches them, and Original lays them
 * over the present layer. The StrokeRecord is shared with the history step, which is how IsIntact
 * learns of an undo.
 */
#include "tools/brushes/paint_context.h"

#include "tools/base/blend_tables.h"
#include "tools/base/picture_edit.h"

namespace tools::brushes {

// Exchange swaps instead of restoring, so the same call serves undo and redo. wasUndone is not
// cleared again: even after a redo the stroke cannot go on.
struct PaintContext::StrokeRecord {
    void Exchange(ZelPicture* picture) {
        wasUndone = true;
        if (replaced)
            place.Swap(picture, replaced);
        else if (saved)
            saved->Swap(place.In(picture));
    }

    LayerPlace place;
    // One of these two.
    std::shared_ptr<SavedBlockList> saved;
    LooseLayer replaced;
    bool wasUndone = false;
};

// The initializers lean on the order of the fields in the class: place_ needs picture_, layer_
// needs place_, and reach_ needs layer_.
PaintContext::PaintContext(const Site& site, uint32_t toolClass, StrokeNeeds needs)
    : element_(ObjectRef::Keep(site.element)), picture_(site.picture), toolClass_(toolClass),
      place_(UppermostAt(picture_, site.CurrentIndex())),
      isCoverageLocked_(PropertyOf(site.CurrentLayer(), kLayerCoverageLock) != 0), needs_(needs),
      layer_(place_.In(picture_)), reach_(RectOf(layer_)) {
    control_ = site.control;
    if (needs.growsLayer && !isCoverageLocked_ && zelFindLayerWithFloat(picture_) == 0)
        reach_ = Unite(reach_, site.PictureRect());
}

bool PaintContext::IsIntact() const {
    // Before the first change there is no record, and the layer may still be smaller than the
    // reach; afterwards the two must agree.
    return Site::OfControl(control_).picture == picture_ && place_.In(picture_) == layer_ &&
           !(record_ && (record_->wasUndone || !AreEqual(RectOf(layer_), reach_)));
}

void PaintContext::CutToSelection(Patch& mask) const {
    ZelLayer* selection = zelGetSelection(picture_, nullptr);
    if (!selection)
        return;
    const Patch selected = ReadPatch(selection, mask.rect);
    std::ranges::transform(mask.bytes, selected.bytes, mask.bytes.begin(),
                           [](int32_t value, int32_t share) { return value * share / kFullLevel; });
}

LayerPatch PaintContext::Original(const RECT& rect) const {
    LayerPatch patch = ReadLayerPatch(layer_, rect);
    if (saved_)
        saved_->Overlay(patch);
    return patch;
}

void PaintContext::Change(const RECT& rect, const std::function<void(LayerPatch& live)>& paint) {
    if (!saved_)
        Prepare();
    // Writing would make a missing block black, and one of the mask transparent.
    ForCells(reach_, kTileSize, rect, [&](const RECT& tile) {
        if (!MissingBlocks(layer_, tile).empty() || !MissingBlocks(MaskOf(layer_), tile).empty())
            Replace(CopyLayerToRect(layer_, reach_));
    });
    // This comes after a possible Replace, since the tiles must be those of the layer that is
    // written, and before paint touches them.
    saved_->Save(layer_, rect);

    const LayerPatch before = ReadLayerPatch(layer_, rect);
    LayerPatch live = before;
    paint(live);
    changed_ = Unite(changed_, rect);
    // A plane that `paint` left alone is not written, so with unchanged alpha the layer needs no
    // mask.
    if (live.pixels.bytes != before.pixels.bytes)
        live.pixels.WriteTo(layer_);
    if (live.alpha.bytes != before.alpha.bytes)
        live.alpha.WriteTo(MaskOf(layer_));
}

void PaintContext::ShowChanges() {
    if (IsEmpty(changed_))
        return;
    // Zooming blends neighbours, and rounds.
    const RECT inPicture = Inflated(std::exchange(changed_, {}), 1, 1);
    const RECT inView = Inflated(Site::OfControl(control_).ToView(inPicture), 1, 1);
    Send(control_, kImageControlInvalidate, 0, &inView);
}

// ---- Before the first change

void PaintContext::Prepare() {
    // This can throw, so it comes before the history is touched.
    LooseLayer copy = PaintableCopy();
    auto saved = std::make_shared<SavedBlockList>(copy ? copy : layer_);
    record_ = std::make_shared<StrokeRecord>(StrokeRecord{place_, saved, nullptr});
    saved_ = saved;

    PictureEdit edit(Site::OfControl(control_));
    edit.Add([record = record_](ZelPicture* picture) { record->Exchange(picture); });
    edit.Record(toolClass_, {.isAlwaysRecorded = needs_.isAlwaysRecorded, .redraws = true});
    // Replace uses record_ and saved_, so both have to be set by now.
    if (copy)
        Replace(std::move(copy));
}

// Null when the layer itself will do.
LooseLayer PaintContext::PaintableCopy() const {
    ZelLayer* mask = MaskOf(layer_);
    const bool grows = !AreEqual(RectOf(layer_), reach_);
    const bool lacksMask = needs_.needsMask && !isCoverageLocked_ && !mask;
    if (!HasOutlineMask(layer_) && !grows && !lacksMask && !IsTextLayer(layer_))
        return nullptr;

    LooseLayer copy = CloneWithPixelMask(layer_);
    TurnTextIntoPixels(copy);
    if (copy && grows)
        copy = CopyLayerToRect(copy, reach_, nullptr, kWhite);
    else if (lacksMask && !AttachNewMask(copy, kOpaque))
        copy.reset();
    if (!copy)
        throw std::bad_alloc();
    return copy;
}

// The copy has what was painted so far, and the first layer that leaves is kept without it.
void PaintContext::Replace(LooseLayer copy) {
    // Swap leaves the outgoing layer in `copy`, so the incoming one is noted first.
    ZelLayer* coming = copy;
    if (!place_.Swap(picture_, copy))
        throw std::bad_alloc();
    layer_ = coming;
    // On a second exchange in one stroke the record already has the original layer, and the one in
    // between goes with `copy`.
    if (record_->replaced)
        return;
    record_->replaced = std::move(copy);
    // Undo now exchanges layers, but saved_ keeps the list alive for Original and for the tiles
    // restored next.
    record_->saved = nullptr;
    saved_->Restore(record_->replaced);
}

} // namespace tools::brushes
