/*
 * Decides how a layer gets onto a target at a zoom and leaves the pixels to the blending and
 * scaling functions. DrawLayer sends layers with an outline mask to DrawVectorMasked; for others
 * it chooses between the result of an effect, the layer as it is and a reduced level from
 * PickSource. What zoom is then left is done by DrawSmoothly or by picking single pixels in
 * DrawLayerInto. The floating layer follows last and so lies on top. Effect results are kept in
 * the layer together with their remaining zoom until DropEffect removes them.
 */
#include "imaging/render/layer_drawing.h"

#include "imaging/document/masks.h"
#include "imaging/document/picture.h"
#include "imaging/render/layer_blending.h"
#include "imaging/render/transforms.h"
#include "imaging/render/zoom_levels.h"

namespace {

// The pixels that a layer touches at a zoom.
RECT ShownRect(const RECT& rect, ZoomFactor zoom) {
    // With the zoom turned round, ToSource rounds outwards and keeps pixels that are covered in
    // part. At 1/2, columns 3 to 5 give 1 to 3, where ToTarget would give 2 to 3.
    return ToSource(rect, {zoom.denominator, zoom.numerator});
}

bool UsesLevels(const CLayer& layer) {
    const auto picture = Find<CPicture>(layer.picture);
    return picture && picture->showsLevels;
}

bool WantsSmoothEffects(const CLayer& layer) {
    int32_t isWanted = 0;
    if (const auto picture = Find<CPicture>(layer.picture))
        picture->GetProperty(kPictureSmoothEffects, &isWanted, sizeof(isWanted));
    return isWanted != 0;
}

// The best level for a zoom that can be had, ready for an area of the target. Changes the zoom to what is
// left to do.
CLayer& PickSource(CLayer& layer, const RECT& drawn, ZoomFactor& zoom) {
    // Tries the chosen level first and then larger ones. If none can be prepared, the layer itself
    // is returned and the zoom stays as it was.
    const ZoomFactor whole = zoom;
    for (int32_t k = ChooseLevel(whole).level; k > 0; --k) {
        // Level k is already reduced by 2 to the power k: at a zoom of 1/5, level 2 leaves 4/5 to
        // do.
        const ZoomFactor rest{whole.numerator << k, whole.denominator};
        RECT needed = ToSource(drawn, rest);
        zelRectInflate(&needed, 1, 1);
        if (CZoomLevel* level = PrepareLevel(layer, k, needed)) {
            zoom = rest;
            return *level;
        }
    }
    return layer;
}

// One step is drawn at a time: bitmaps straight into the target, others through a scaled copy.
void DrawSmoothly(CLayer& source, CLayer& target, const RECT& drawn, ZoomFactor zoom) {
    const LayerSource all = SourceOf(source);
    // The direct way has no place for opacity or masks, and a target with a mask needs the
    // coverage that DrawSourceInto collects.
    if (source.isBitmap && all.opacity == 255 && !all.masks.mask && !all.masks.extra && !target.Mask()) {
        ScaleIntoLayer(target, source, drawn, zoom);
        return;
    }
    // The scaling is already done, so the copy is drawn at 1/1, through its own mask in place of
    // the layer's two.
    if (auto copy = ScaledCopy(source, drawn, zoom))
        DrawSourceInto(target, {*copy, {copy->Mask(), nullptr}, all.opacity, all.palette}, drawn, {1, 1});
}

// ---- Effects

// A layer of its own with the pixels of a part, and one mask for all that hides it.
Owned<CLayer> CropCopy(CLayer& layer, const RECT& part) {
    auto copy = layer.Clone(false);
    if (!copy)
        return nullptr;
    copy->rect = part;
    const CDataLayer& data = copy->EnsureData();
    for (int32_t cell = 0; cell < data.CellCount(); ++cell) {
        auto block = CBlock::MakeFor(data.CellRect(cell), copy->bitsPerPixel);
        // The block's place goes from the copy's coordinates to the picture's and on to those of
        // the layer, as the two layers have different corners.
        layer.ReadStoredPixels(block->data, layer.ToLayer(copy->ToPicture(block->rect)), block->stride);
        copy->AddBlock(std::move(block));
    }
    const LayerSource source = SourceOf(layer);
    copy->opacity = source.opacity;
    if (!source.masks.mask && !source.masks.extra)
        return copy;
    auto mask = CLayer::Make(part);
    mask->bitsPerPixel = kPixel8;
    // With equal block sizes the cells of the copy serve for the mask too.
    mask->blockWidth = copy->blockWidth;
    mask->blockHeight = copy->blockHeight;
    for (int32_t cell = 0; cell < data.CellCount(); ++cell) {
        auto block = CBlock::MakeFor(data.CellRect(cell), kPixel8);
        ReadCoverage(source.masks, mask->ToPicture(block->rect), block->data, block->stride);
        mask->AddBlock(std::move(block));
    }
    // The copy takes over the mask through its handle, so the local owner must let go of it.
    copy->mask = mask.release()->Handle();
    return copy;
}

// Stores a new result in the layer, or returns false and leaves the earlier one alone. DrawLayer
// uses a stored result with the zoom kept beside it, whatever zoom it is asked for, so a change of
// zoom needs DropEffect first.
bool ComputeEffect(CLayer& layer, const CLayer& target, ZoomFactor zoom) {
    const LayerEffect& effect = *layer.effect;
    if (!effect.apply)
        return false;
    ZelLayer* result;
    ZoomFactor left = zoom;
    // The effect gets a copy of what the whole target shows, possibly from a reduced level, and
    // `left` becomes the zoom still to be done. Otherwise it works on the full layer and the whole
    // zoom remains.
    if (effect.visiblePartOnly) {
        CLayer& source = UsesLevels(layer) ? PickSource(layer, target.rect, left) : layer;
        const RECT part = Intersect(ToSource(target.rect, left), source.rect);
        auto copy = IsEmpty(part) ? nullptr : CropCopy(source, part);
        if (!copy)
            return false;
        result = effect.apply(copy->Handle(), effect.context);
        // An effect may hand back the layer it was given. The copy then lives on as the result and
        // must not be destroyed here.
        if (result == copy->Handle())
            copy.release();
    } else {
        result = effect.apply(layer.Handle(), effect.context);
        // The layer must not become its own effect layer, since DropEffect would then destroy it.
        if (result == layer.Handle())
            return false;
    }
    if (!Find<CLayer>(result))
        return false;
    DestroyObject(std::exchange(layer.effectLayer, result));
    layer.effectZoom = left;
    return true;
}

void DrawFloating(CLayer& layer, CLayer& target, const RECT& area, ZoomFactor zoom, int32_t quality) {
    if (CLayer* floating = layer.Floating())
        DrawLayer(*floating, target, &area, zoom, quality);
}

} // namespace

bool DrawLayer(CLayer& layer, CLayer& target, const RECT* rect, ZoomFactor zoom, int32_t quality) {
    if (zoom.numerator <= 0 || zoom.denominator <= 0)
        return false;
    if (layer.IsVectorMasked())
        return DrawVectorMasked(layer, target, rect, zoom);
    const RECT area = Intersect(rect ? *rect : target.rect, target.rect);
    const bool isOverlay = IsOverlay(layer);
    // An overlay's mask can reach beyond the layer, so its area is not cut down to the layer's
    // rectangle.
    const RECT drawn = isOverlay ? area : Intersect(ShownRect(layer.rect, zoom), area);
    if (!IsEmpty(drawn)) {
        const bool hasEffect =
            layer.effect && (Find<CLayer>(layer.effectLayer) || ComputeEffect(layer, target, zoom));
        const LayerMasks masks = MasksOf(layer);
        if (hasEffect) {
            CLayer& shown = *Find<CLayer>(layer.effectLayer);
            const ZoomFactor rest = layer.effectZoom;
            if (quality != 0 && rest.numerator != rest.denominator && WantsSmoothEffects(layer))
                DrawSmoothly(shown, target, drawn, rest);
            else
                DrawLayerInto(target, shown, drawn, rest);
        } else if (isOverlay || !layer.IsWhole() || (masks.mask && !masks.mask->IsWhole())) {
            // Missing blocks cannot be told from black ones once they are scaled. This is judged by all of
            // the layer, since its parts must look the same whichever are drawn together.
            DrawLayerInto(target, layer, drawn, zoom);
        } else {
            ZoomFactor rest = zoom;
            CLayer& source = UsesLevels(layer) ? PickSource(layer, drawn, rest) : layer;
            // Indexed pixels are numbers of palette entries, and a mean of two numbers is not a
            // mix of their colours.
            if (quality != 0 && rest.numerator != rest.denominator &&
                layer.KindOfPalette() != PaletteKind::Indexed)
                DrawSmoothly(source, target, drawn, rest);
            else
                DrawLayerInto(target, source, drawn, rest);
        }
    }
    // Stands outside the test above because the floating layer may show where this one does not.
    DrawFloating(layer, target, area, zoom, quality);
    return true;
}

bool DrawVectorMasked(CLayer& layer, CLayer& target, const RECT* rect, ZoomFactor zoom) {
    CLayer* mask = layer.Mask();
    // Without an outline nothing is drawn, and the caller learns of it by false.
    if (!mask || !RunsOf(*mask))
        return false;
    const RECT area = rect ? *rect : target.rect;
    DrawLayerInto(target, layer, area, zoom);
    DrawFloating(layer, target, area, zoom, 0);
    return true;
}

void DropEffect(CLayer& layer) {
    // The handle is cleared before the object goes, so the layer does not point to a destroyed
    // one.
    DestroyObject(std::exchange(layer.effectLayer, nullptr));
    if (CLayer* floating = layer.Floating())
        DropEffect(*floating);
}
