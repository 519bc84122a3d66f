/*
 * Puts the layers of a picture together from position 1 upwards, so that later ones lie on top.
 * Compose draws the shown layers into a destination that its caller has prepared: Merge makes a
 * white layer modelled on the current one, while zelGetPictureBits lends the caller's block to a
 * passing layer. Both drop what effects made once the drawing is done, so that the next drawing
 * asks the effects again.
 */
#include "imaging/render/stack_drawing.h"

#include "imaging/document/masks.h"
#include "imaging/render/layer_drawing.h"

// Positions count from 1, the list from 0. An entry that says shown or hidden wins over the
// layer's own switch; a null list, or one that is too short, leaves it to the layer.
bool IsShown(const CLayer& layer, int32_t position, const std::vector<int32_t>* visibility) {
    const size_t index = position - 1;
    const int32_t shown = visibility && index < visibility->size() ? (*visibility)[index] : kAsTheLayer;
    return shown == kLayerShown || (shown != kLayerHidden && layer.isVisible);
}

// The area is in the destination's zoomed coordinates. A layer that cannot be drawn does not stop
// the ones above it, as DrawLayer's answer is not looked at.
void Compose(CPicture& picture, CLayer& destination, const RECT& area, ZoomFactor zoom,
             const std::vector<int32_t>* visibility, int32_t firstPosition, int32_t options) {
    for (int32_t position = std::max(firstPosition, 1); position <= picture.LayerCount(); ++position) {
        CLayer* layer = picture.Layer(position);
        if (layer && IsShown(*layer, position, visibility))
            DrawLayer(*layer, destination, &area, zoom, options);
    }
}

Owned<CLayer> EmptyMerge(const CLayer& like, const RECT& area, int32_t bitsPerPixel, bool withMask) {
    auto merged = like.Clone(false);
    if (!merged)
        return nullptr;
    // The opacity of `like` goes into its own drawing already and would count twice if the result
    // kept it.
    merged->opacity = 255;
    merged->bitsPerPixel = bitsPerPixel;
    merged->SetProperty(kLayerRect, &area, sizeof(area)); // raises where no layer may be that large
    merged->isVisible = 1;
    merged->contentKind = kContentRaster;
    if (bitsPerPixel > kPixel16) // the palette was for another format
        zelHeapFree(nullptr, std::exchange(merged->palette, nullptr));
    merged->FillPixels(merged->Bounds(), 0xFFFFFF);
    if (withMask) {
        // Cloned once the rectangle is set, so that the mask lies exactly over the merged layer.
        auto mask = merged->Clone(false);
        if (!mask)
            return nullptr;
        mask->bitsPerPixel = kPixel8;
        zelHeapFree(nullptr, std::exchange(mask->palette, nullptr));
        merged->mask = mask.release()->Handle();
    }
    return merged;
}

void DropEffects(const CPicture& picture) {
    for (int32_t position = 1; position <= picture.LayerCount(); ++position)
        if (CLayer* layer = picture.Layer(position))
            DropEffect(*layer);
}

namespace {

// Whether visible layers that let nothing through cover an area together.
bool IsCovered(const CPicture& picture, const RECT& area) {
    // Cuts the rectangle of each solid layer out of the area; nothing left means covered. Layers
    // over columns 0 to 50 and 50 to 100 cover 100 columns together though neither does alone.
    ZelRegion rest = zelRgnCreateRect(&area);
    for (int32_t position = 1; position <= picture.LayerCount() && !zelRgnIsEmpty(rest); ++position) {
        const CLayer* layer = picture.Layer(position);
        // Passing over a layer costs at most a mask that was not needed, while counting one that
        // lets something through would lose transparency.
        if (!layer || !layer->isVisible || layer->opacity != 255 || layer->mask || layer->extraMask ||
            layer->contentKind == kContentOutline || !layer->IsWhole())
            continue;
        ZelRegion covered = zelRgnCreateRect(&layer->rect);
        zelRgnSubtract(&rest, &covered);
        zelRgnDelete(&covered);
    }
    const bool isCovered = zelRgnIsEmpty(rest) != 0;
    zelRgnDelete(&rest);
    return isCovered;
}

Owned<CLayer> Merge(CPicture& picture, ZoomFactor zoom, const BlockRecord* background, const RECT& area,
                    int32_t options) {
    const int64_t n = zoom.numerator, d = zoom.denominator;
    // Edges are rounded inwards, so that no result pixel reaches beyond the area: at 1/4, columns
    // 3 to 102 become 1 to 25. The products are 64-bit because 32 bits could overflow.
    const auto up = [&](int32_t value) { return static_cast<int32_t>((n * value + d - 1) / d); };
    const auto down = [&](int32_t value) { return static_cast<int32_t>(n * value / d); };
    const RECT zoomed{up(area.left), up(area.top), down(area.right), down(area.bottom)};
    if (IsEmpty(area) || IsEmpty(zoomed))
        return nullptr;
    int32_t current = 0;
    picture.GetProperty(kPictureCurrentLayer, &current, sizeof(current));
    const CLayer* like = picture.Layer(current);
    const bool isTransparent = !background && !IsCovered(picture, area);
    auto merged = like ? EmptyMerge(*like, zoomed, picture.bitsPerPixel, isTransparent) : nullptr;
    if (!merged)
        return nullptr;
    // Comes before the layers, so that it lies beneath them.
    if (background)
        TileBlockOverLayer(*merged, &zoomed, *background);
    merged->EnsureBlocks(zoomed, -1);
    Compose(picture, *merged, zoomed, zoom, nullptr, 1, options);
    DropEffects(picture);
    return merged;
}

} // namespace

ZelLayer* zelMergeLayers(ZelPicture* picture, int32_t numerator, int32_t denominator,
                         const BlockRecord* background, const RECT* area, int32_t options, int32_t* error) {
    return AnswerOrError(error, [&]() -> ZelLayer* {
        auto found = Find<CPicture>(picture);
        if (!found || numerator <= 0 || denominator <= 0)
            return nullptr;
        const RECT whole{0, 0, found->width, found->height};
        auto merged = Merge(*found, {numerator, denominator}, background, area ? *area : whole, options);
        return merged ? merged.release()->Handle() : nullptr;
    });
}

int32_t zelGetPictureBits(BlockRecord* block, ZelPicture* picture, int32_t left, int32_t top, int32_t right,
                          int32_t bottom, int32_t) {
    return Answer([&] {
        auto found = Find<CPicture>(picture);
        CBlock* target = CBlock::Of(block);
        const RECT area{left, top, right, bottom};
        // Nothing to draw is no error, and it is answered before the block is looked at.
        if (!found || IsEmpty(area))
            return 0;
        // A block that already has an owner cannot be lent to the layer below.
        if (!target || target->owner)
            throw CodedError(kImagingArgument);
        auto layer = CLayer::Make(area);
        layer->bitsPerPixel = target->bitsPerPixel;
        layer->blockWidth = WidthOf(area);
        layer->blockHeight = HeightOf(area);

        // The block is the layer's only one for as long as it takes.
        const RECT oldRect = std::exchange(target->rect, layer->Bounds());
        // Held only on loan: the block is the caller's, so every way out has to release it and not
        // free it. If InsertBlock fails before taking it, `lent` still has it; otherwise it is
        // taken back from the layer.
        Owned<CBlock> lent(target);
        try {
            layer->InsertBlock(std::move(lent));
            Compose(*found, *layer, area, {1, 1}, nullptr, 1, 0);
        } catch (...) {
            (lent ? lent : lent = layer->Data()->Take(0)).release();
            target->rect = oldRect;
            throw;
        }
        DropEffects(*found);
        // Has to happen before the layer goes, which would free the block with it. After success
        // the block's rectangle is its place in the picture, not the old one.
        layer->Data()->Take(0).release();
        target->rect = area;
        return 0;
    });
}
