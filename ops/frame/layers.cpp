/*
 * Makes and changes layers and masks and moves pixels between layers and buffers, with failed
 * engine calls turned into exceptions. New layers are held by an OwnedLayer from the start, so an
 * exception half-way frees them. Pixels enter a layer either by WritePixels or as a whole cell, by
 * filling a FreeBlock and inserting it.
 */
#include "ops/frame/layers.h"

#include "platform/numbers.h"

namespace ops {

int64_t AreaOf(ZelLayer* layer) {
    const RECT bounds = BoundsOf(layer);
    // The bounds start at 0, so right and bottom are width and height. The product needs 64 bits:
    // 70000 x 70000 is 4,900,000,000.
    return int64_t{bounds.right} * bounds.bottom;
}

bool IsGreyLayer(ZelLayer* layer) {
    // The palette is looked up in the layer's picture, not in the layer's own palette property.
    return DepthOf(layer) == kPixel8 && !PropertyOf(PropertyOf(layer, kLayerPicture), kPicturePalette);
}

void MoveLayer(ZelLayer* layer, int64_t left, int64_t top) {
    const RECT bounds = BoundsOf(layer);
    // Checked in 64 bits before anything is set: a left of 2,147,483,600 with a width of 100 is
    // refused and does not wrap.
    Expect(std::in_range<int32_t>(left) && std::in_range<int32_t>(left + bounds.right) &&
           std::in_range<int32_t>(top) && std::in_range<int32_t>(top + bounds.bottom));
    Expect(SetPropertyOf(layer, kLayerRect,
                         Moved(bounds, static_cast<int32_t>(left), static_cast<int32_t>(top))));
}

void DropTextContent(ZelLayer* layer) {
    if (PropertyOf(layer, kLayerContentKind) != kContentText)
        return;
    Expect(SetPropertyOf(layer, kLayerContentKind, kContentRaster));
    Expect(SetPropertyOf(layer, kLayerTextRecord, TextLayerRecord{}));
}

void DropPalette(ZelLayer* layer) {
    const auto palette = PropertyOf(layer, kLayerPalette);
    // The layer lets go of the handle before it is freed. If that fails, the exception leaves the
    // palette with the layer.
    Expect(SetPropertyOf(layer, kLayerPalette, HANDLE{}));
    zelHeapFree(nullptr, palette);
}

// ---- New layers

OwnedLayer EmptyLike(ZelLayer* source) {
    OwnedLayer layer = Made(zelCloneLayer(source, 0, nullptr));
    if (PropertyOf(layer, kLayerContentKind) == kContentOutline) // it would ignore its pixels
        Expect(SetPropertyOf(layer, kLayerContentKind, kContentRaster));
    return layer;
}

OwnedLayer EmptyLike(ZelLayer* source, const RECT& rect) {
    OwnedLayer layer = EmptyLike(source);
    Expect(SetPropertyOf(layer, kLayerRect, rect));
    return layer;
}

OwnedLayer CopyOf(ZelLayer* source) {
    OwnedLayer copy = Made(zelCloneLayer(source, 1, nullptr));
    CopyMask(source, copy);
    return copy;
}

// ---- Masks

void AttachMask(ZelLayer* layer, OwnedLayer mask) {
    zelLayerAttachMask(layer, mask);
    // Success is judged by whether the layer now has this mask. Until then the OwnedLayer keeps
    // it, so a failure frees it; the release comes last because the layer owns it from there on.
    Expect(MaskOf(layer) == mask);
    mask.release();
}

void CopyMask(ZelLayer* source, ZelLayer* layer) {
    if (ZelLayer* mask = MaskOf(source))
        AttachMask(layer, Made(zelCloneLayer(mask, 1, nullptr)));
}

ZelLayer* AttachEmptyMask(ZelLayer* layer) {
    AttachMask(layer, Made(NewMaskFor(layer)));
    return MaskOf(layer);
}

static OwnedLayer RasterisedMaskOf(ZelLayer* layer) {
    const OwnedLayer carrier = EmptyLike(layer);
    CopyMask(layer, carrier);
    Expect(zelLayerRaster(carrier) == 0 && PropertyOf(MaskOf(carrier), kLayerContentKind) == kContentRaster);
    return Made(zelCloneLayer(MaskOf(carrier), 1, nullptr));
}

OwnedLayer CoverageOf(ZelLayer* layer) {
    ZelLayer* mask = MaskOf(layer);
    if (!mask)
        return {};
    if (PropertyOf(mask, kLayerContentKind) == kContentOutline)
        return RasterisedMaskOf(layer);
    OwnedLayer coverage = Made(zelCloneLayer(mask, 1, nullptr));
    const RECT bounds = BoundsOf(coverage);
    const SIZE cell = BlockSizeOf(coverage);
    // Visits the cells by their corners, at 0 and 64 for a width of 100 and cells of 64. Only the
    // copy is filled, so the layer's own mask keeps its empty cells.
    for (int32_t y = 0; y < bounds.bottom; y += cell.cy)
        for (int32_t x = 0; x < bounds.right; x += cell.cx)
            if (!HasBlockAt(coverage, {x, y}))
                Expect(FillPixels(coverage, RectAt({x, y}, cell), HasBlockAt(layer, {x, y}) ? 255 : 0));
    return coverage;
}

// ---- Pixels

void ReadPixels(ZelLayer* layer, const Pixels& target) {
    Expect(::ReadPixels(layer, target.rect, target.data, target.stride));
}

void WritePixels(ZelLayer* layer, const Pixels& source) {
    Expect(::WritePixels(layer, source.rect, source.data, source.stride));
}

FreeBlock::FreeBlock(const RECT& rect, int32_t bitsPerPixel, bool padsRows) {
    const int32_t pixelSize = PixelSizeOf(bitsPerPixel);
    // Without padding, five pixels of 24 bits take a stride of 15 bytes.
    const int32_t stride = padsRows ? RowStride(WidthOf(rect), 8 * pixelSize) : WidthOf(rect) * pixelSize;
    constexpr int32_t kSpare = 10; // filters of callers read a little beyond the last pixel
    block_.reset(zelCreateBlock(int64_t{stride} * HeightOf(rect) + kSpare, kBlockTopDown, nullptr));
    Expect(block_ && block_->data);
    // The block was created from a byte count alone, so its geometry has to be entered here before
    // View or the engine can use it.
    block_->rect = rect;
    block_->bitsPerPixel = bitsPerPixel;
    block_->stride = stride;
}

Pixels FreeBlock::View() const {
    return block_ ? Pixels{block_->data, block_->rect, PixelSizeOf(block_->bitsPerPixel), block_->stride}
                  : Pixels{};
}

void FreeBlock::InsertInto(ZelLayer* layer) {
    if (!block_)
        return;
    int32_t error = 0;
    // The block that the insertion hands back is destroyed at once. The new one stays in block_
    // until the error has been checked, so a failure still frees it. Afterwards this object is
    // empty, and a second call does nothing.
    zelDestroyBlock(zelInsertBlock(block_.get(), layer, &error));
    Expect(error == 0);
    zelUnlockBlock(block_.release(), 1);
}

} // namespace ops
