// A selection lifted off its layer, so that it can be moved before it is put down again.
#include "imaging/document/masks.h"
#include "imaging/render/stack_drawing.h"

namespace {

// Nothing is drawn where a layer has no block. The coverage is that of a part of the layer, row by row.
void UncoverEmptyCells(const CLayer& layer, const RECT& part, std::vector<uint8_t>& coverage) {
    // A layer without data has no blocks at all, so the whole part is transparent.
    const CDataLayer* data = layer.Data();
    if (!data) {
        std::ranges::fill(coverage, 0);
        return;
    }
    data->ForCellsOf(part, [&](int32_t cell) {
        if (data->BlockAt(cell))
            return;
        // The buffer starts at the part's corner, so the cell is moved there: with part.left =
        // 250, an empty cell that begins at 256 is cleared from index 6 of each row.
        const RECT empty = Moved(Intersect(data->CellRect(cell), part), -part.left, -part.top);
        for (int32_t y = empty.top; y < empty.bottom; ++y)
            std::fill_n(&coverage[static_cast<size_t>(y) * WidthOf(part) + empty.left], WidthOf(empty), 0);
    });
}

// What a selection holds of a layer: its pixels, with a mask that says which of them are selected.
Owned<CLayer> LiftSelected(CLayer& layer, CLayer& selection) {
    const RECT area = selection.rect;
    // Both start as copies of the layer, so they share its block size. With the same rectangle as
    // well, their cells match one to one, which the loop below relies on.
    auto lifted = layer.Clone(false), mask = layer.Clone(false);
    if (!lifted || !mask || IsEmpty(area))
        return nullptr;
    // The mask holds coverage and needs no palette. The pointer is cleared along with the memory
    // so that it is not freed again with the mask.
    zelHeapFree(nullptr, std::exchange(mask->palette, nullptr));
    // The rectangle has to be set before EnsureData, as the cells are laid out for it.
    lifted->rect = mask->rect = area;
    mask->bitsPerPixel = kPixel8;
    mask->opacity = 255;
    lifted->contentKind = mask->contentKind = kContentRaster;
    CLayer* ownMask = layer.Mask();

    const CDataLayer& data = lifted->EnsureData();
    for (int32_t cell = 0; cell < data.CellCount(); ++cell) {
        auto pixels = CBlock::MakeFor(data.CellRect(cell), layer.bitsPerPixel);
        auto coverage = CBlock::MakeFor(pixels->rect, kPixel8);
        const RECT place = lifted->ToPicture(pixels->rect);
        // The selection may reach beyond the layer. Pixels that the read below doesn't supply stay
        // 255 instead of undefined.
        pixels->FillRect(pixels->rect, 0xFFFFFFFF);
        layer.ReadStoredPixels(pixels->data, layer.ToLayer(place), pixels->stride);

        // Inside the layer only. A mask that the layer has is kept where it is selected.
        const RECT inside = Intersect(place, layer.rect);
        if (!IsEmpty(inside)) {
            const int32_t width = WidthOf(inside), height = HeightOf(inside);
            std::vector<uint8_t> selected(static_cast<size_t>(width) * height), kept(selected.size());
            selection.ReadPixels(selected.data(), selection.ToLayer(inside), width);
            if (ownMask) {
                ReadCoverage({ownMask, nullptr}, inside, kept.data(), width);
                // Where the layer has a mask, the selection merely decides yes or no: 128 over a
                // mask of 200 gives 200, and 0 gives 0. Without a mask the selection's own value
                // of 128 stays.
                for (size_t i = 0; i < selected.size(); ++i)
                    selected[i] = selected[i] ? kept[i] : 0;
            }
            // This comes after the layer's mask is applied, because a cell without a block shows
            // nothing even where that mask says 255.
            UncoverEmptyCells(layer, layer.ToLayer(inside), selected);
            coverage->WriteRect(lifted->ToLayer(inside), selected.data(), width);
        }
        lifted->AddBlock(std::move(pixels));
        mask->AddBlock(std::move(coverage));
    }
    // Ownership of the mask passes to the lifted layer once all blocks are in place. Until then
    // both are freed on any early exit.
    lifted->mask = mask.release()->Handle();
    return lifted;
}

Owned<CLayer> LiftAll(CLayer& layer) {
    auto lifted = layer.Clone(true);
    if (CLayer* mask = lifted ? layer.Mask() : nullptr) {
        auto copy = mask->Clone(true);
        // A copy without its mask would show what the layer hides, so the whole lift fails
        // instead.
        if (!copy)
            return nullptr;
        lifted->mask = copy.release()->Handle();
    }
    return lifted;
}

// Gives a layer its pixels back unless the work on them is kept. Until then both share what didn't change.
class PixelsBefore {
public:
    explicit PixelsBefore(CLayer& layer) : layer_(layer), data_(layer.EnsureData().Clone()) {
        data_->users.reserve(1); // they come back without memory, too
    }
    // Runs on every way out of the scope, including an exception. It must not throw itself, as
    // that would end the program; hence the memory reserved in the constructor.
    ~PixelsBefore() {
        if (!data_)
            return;
        layer_.UseData(data_.release());
        // How far the work got is unknown here, so the whole layer is reported as changed.
        layer_.Notify(kNoticePixels, &layer_.rect);
    }
    // To be called after the last write. With no saved data left, the destructor does nothing.
    void Forget() { data_.reset(); }

private:
    CLayer& layer_;
    Owned<CDataLayer> data_;
};

// Hides what is selected. The layer gets a mask for it when it has none, and stays as it was on failure.
int32_t Cut(CLayer& layer, CLayer* selection) {
    if (!selection || selection->bitsPerPixel != kPixel8)
        return 0;
    if (layer.IsVectorMasked())
        zelLayerRaster(layer.Handle());
    // A new mask belongs to this function until it is complete, so a failure frees it and the
    // layer still has none.
    Owned<CLayer> fresh;
    if (!layer.Mask()) {
        fresh = CLayer::Make(layer.rect);
        fresh->bitsPerPixel = kPixel8;
        fresh->blockWidth = layer.blockWidth;
        fresh->blockHeight = layer.blockHeight;
        // 255 everywhere hides nothing, so attaching the mask changes just what is cut below.
        // Format and block size have to be set before the first pixels are written.
        fresh->FillPixels(fresh->Bounds(), 255);
    }
    CLayer& mask = fresh ? *fresh : *layer.Mask();
    // This can only concern a mask the layer already had; a new one was made with 8 bits above.
    if (mask.bitsPerPixel != kPixel8)
        return kImagingLock;
    const RECT area = Intersect(selection->rect, mask.rect);
    if (selection->Data() && !IsEmpty(area)) {
        // An exception halfway through the cells would leave the mask partly cut. This puts the
        // old pixels back unless all cells were done.
        PixelsBefore before(mask);
        selection->Data()->ForCellsOf(selection->ToLayer(area), [&](int32_t cell) {
            const RECT part = Intersect(selection->ToPicture(selection->Data()->CellRect(cell)), area);
            const int32_t width = WidthOf(part), height = HeightOf(part);
            std::vector<uint8_t> selected(static_cast<size_t>(width) * height),
                coverage(selected.size(), 255);
            selection->ReadPixels(selected.data(), selection->ToLayer(part), width);
            mask.ReadPixels(coverage.data(), mask.ToLayer(part), width);
            // Any value above 0 hides the pixel completely, even 1; the cut has no soft edge.
            // Elsewhere the mask keeps what it had.
            for (size_t i = 0; i < selected.size(); ++i)
                if (selected[i])
                    coverage[i] = 0;
            mask.WritePixels(coverage.data(), mask.ToLayer(part), width);
        });
        before.Forget();
    }
    // The layer takes the mask over after the drawing has succeeded. The reference stays valid,
    // since the object itself doesn't move. The notice follows, when the mask is already part of
    // the layer.
    if (fresh)
        AttachMask(layer, fresh.release());
    mask.Notify(kNoticePixels, &selection->rect);
    // This is also the answer when the selection and the mask have nothing in common.
    return 1;
}

} // namespace

ZelLayer* zelCreateFloatLayer(ZelLayer* layer, ZelLayer* selection, int32_t keepSource, int32_t* error) {
    int32_t code = kImagingArgument;
    ZelLayer* result = AnswerOrError(&code, [&]() -> ZelLayer* {
        auto found = Find<CLayer>(layer);
        if (!found)
            return nullptr;
        // The code follows the progress: an unknown layer is an argument error, what fails after
        // this point is a float error, and 0 is set just before the result is returned.
        code = kImagingFloat;
        auto selected = Find<CLayer>(selection);
        // No selection means the whole layer, but a handle that leads to no layer is a failure.
        if (selection && (!selected || selected->bitsPerPixel != kPixel8))
            return nullptr;
        auto lifted = selected ? LiftSelected(*found, *selected) : LiftAll(*found);
        // Lifting has to come before cutting: it reads the layer's mask, in which the cut sets the
        // selected places to 0. A cut that answers 0, as without a selection, is no failure.
        if (!lifted || (!keepSource && Cut(*found, selected) < 0))
            return nullptr;
        code = 0;
        return lifted.release()->Handle();
    });
    if (error)
        *error = result || code == kImagingArgument ? code : kImagingFloat;
    return result;
}

int32_t zelCutLayer(ZelLayer* layer, ZelLayer* selection) {
    return Answer({kImagingFailed, kImagingFailed}, [&]() -> int32_t {
        auto found = Find<CLayer>(layer);
        return found ? Cut(*found, Find<CLayer>(selection)) : kImagingArgument;
    });
}

int32_t zelLayerAttachFloat(ZelLayer* layer, ZelLayer* floating) {
    return Answer([&] {
        auto found = Find<CLayer>(layer);
        auto attached = Find<CLayer>(floating);
        // A null handle detaches. IsPartOf prevents a ring, such as a layer attached to the one
        // that floats on it.
        if (!found || (floating && !attached) || (attached && IsPartOf(*attached, *found)))
            return 0;
        // The old place is reported before the handle is replaced, while its rectangle can still
        // be reached. The old floating layer is not destroyed here.
        if (const CLayer* old = found->Floating())
            found->Notify(kNoticePixels, &old->rect);
        found->floating = floating;
        if (attached) {
            attached->SetPicture(found->picture);
            found->Notify(kNoticePixels, &attached->rect);
        }
        return 0;
    });
}

ZelLayer* zelLayerGetFloat(ZelLayer* layer, int32_t*) {
    auto found = Find<CLayer>(layer);
    const CLayer* floating = found ? found->Floating() : nullptr;
    return floating ? floating->Handle() : nullptr;
}

int32_t zelFindLayerWithFloat(ZelPicture* picture) {
    auto found = Find<CPicture>(picture);
    // Positions count from 1, which leaves 0 free for "none". The lowest one is returned.
    for (int32_t position = 1; found && position <= found->LayerCount(); ++position)
        if (const CLayer* layer = found->Layer(position); layer && layer->Floating())
            return position;
    return 0;
}

Owned<CLayer> MergeFloating(CLayer& layer) {
    CLayer* floating = layer.Floating();
    if (!floating || !Find<CPicture>(layer.picture))
        throw CodedError(kImagingArgument);
    const RECT area = Unite(layer.rect, floating->rect);
    // The result can do without transparency just when the layer alone fills the whole area: same
    // rectangle, no masks and no gaps.
    const bool isCovered = AreEqual(area, layer.rect) && !layer.mask && !layer.extraMask && layer.IsWhole();
    auto merged = EmptyMerge(layer, area, floating->bitsPerPixel, !isCovered);
    if (!merged)
        return nullptr;
    merged->EnsureBlocks(area, -1);
    // The order matters: the floating layer is drawn over the layer.
    for (CLayer* part : {&layer, floating}) {
        LayerSource source = SourceOf(*part);
        // Opacity applied here and again on the merged layer would count twice: 128 of 255 would
        // come out as about 64.
        source.opacity = 255; // the merged layer has it
        DrawSourceInto(*merged, source, area, {1, 1});
    }
    merged->opacity = layer.opacity;
    merged->isVisible = layer.isVisible;
    return merged;
}

ZelLayer* zelDiscardFloatLayer(ZelLayer* layer, int32_t* error) {
    return AnswerOrError(error, [&]() -> ZelLayer* {
        auto found = Find<CLayer>(layer);
        if (!found)
            throw CodedError(kImagingArgument);
        auto merged = MergeFloating(*found);
        if (!merged)
            return nullptr;
        // The host's element goes over to the new layer.
        HANDLE element = nullptr, none = nullptr;
        // The element moves after the merge has succeeded, so a failed one leaves it where it was.
        // It is cleared in the old layer so that the two don't both refer to it.
        if (found->GetProperty(kLayerElement, &element, sizeof(element))) {
            merged->SetProperty(kLayerElement, &element, sizeof(element));
            found->SetProperty(kLayerElement, &none, sizeof(none));
        }
        // The old layer keeps its place in the picture; exchanging the two is up to the caller.
        return merged.release()->Handle();
    });
}
