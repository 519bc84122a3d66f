#include "ops/frame/layers.h"

#include "platform/numbers.h"

namespace ops {

// ---- Properties

RECT BoundsOf(ZelLayer* layer) {
    const RECT rect = RectOf(layer);
    return {0, 0, WidthOf(rect), HeightOf(rect)};
}

int64_t AreaOf(ZelLayer* layer) {
    const RECT bounds = BoundsOf(layer);
    return int64_t{bounds.right} * bounds.bottom;
}

SIZE BlockSizeOf(ZelLayer* layer) {
    const RECT bounds = BoundsOf(layer);
    return {std::clamp(Property(layer, kLayerBlockWidth), 1, std::max(bounds.right, 1)),
            std::clamp(Property(layer, kLayerBlockHeight), 1, std::max(bounds.bottom, 1))};
}

bool IsGreyLayer(ZelLayer* layer) {
    return BitsOf(layer) == kPixel8 &&
           !Property<HANDLE>(Property<ZelPicture*>(layer, kLayerPicture), kPicturePalette);
}

void MoveLayer(ZelLayer* layer, int64_t left, int64_t top) {
    const RECT bounds = BoundsOf(layer);
    Expect(std::in_range<int32_t>(left) && std::in_range<int32_t>(left + bounds.right) &&
           std::in_range<int32_t>(top) && std::in_range<int32_t>(top + bounds.bottom));
    SetProperty(layer, kLayerRect, Moved(bounds, static_cast<int32_t>(left), static_cast<int32_t>(top)));
}

void DropTextContent(ZelLayer* layer) {
    if (Property(layer, kLayerContentKind) != kContentText)
        return;
    SetProperty(layer, kLayerContentKind, kContentRaster);
    SetProperty(layer, kLayerTextRecord, TextLayerRecord{});
}

void DropPalette(ZelLayer* layer) {
    const auto palette = Property<HANDLE>(layer, kLayerPalette);
    SetProperty(layer, kLayerPalette, HANDLE{});
    zelHeapFree(nullptr, palette);
}

// ---- New layers

OwnedLayer NewLayer(const RECT& rect, int32_t bitsPerPixel) {
    OwnedLayer layer(zelCreateLayer(rect.left, rect.top, rect.right, rect.bottom, nullptr));
    SetProperty(layer, kLayerBitsPerPixel, bitsPerPixel);
    return layer;
}

OwnedLayer EmptyLike(ZelLayer* source) {
    OwnedLayer layer(zelCloneLayer(source, 0, nullptr));
    if (Property(layer, kLayerContentKind) == kContentOutline) // it would ignore its pixels
        SetProperty(layer, kLayerContentKind, kContentRaster);
    return layer;
}

OwnedLayer EmptyLike(ZelLayer* source, const RECT& rect) {
    OwnedLayer layer = EmptyLike(source);
    SetProperty(layer, kLayerRect, rect);
    return layer;
}

OwnedLayer CopyOf(ZelLayer* source) {
    OwnedLayer copy(zelCloneLayer(source, 1, nullptr));
    CopyMask(source, copy);
    return copy;
}

// ---- Masks

void AttachMask(ZelLayer* layer, OwnedLayer mask) {
    zelLayerAttachMask(layer, mask);
    Expect(MaskOf(layer) == mask);
    mask.Release();
}

void CopyMask(ZelLayer* source, ZelLayer* layer) {
    if (ZelLayer* mask = MaskOf(source))
        AttachMask(layer, OwnedLayer(zelCloneLayer(mask, 1, nullptr)));
}

OwnedLayer EmptyMaskFor(ZelLayer* layer) {
    OwnedLayer mask = NewLayer(RectOf(layer), kPixel8);
    for (int32_t id : {kLayerBlockWidth, kLayerBlockHeight})
        SetProperty(mask, id, Property(layer, id));
    return mask;
}

ZelLayer* AttachEmptyMask(ZelLayer* layer) {
    AttachMask(layer, EmptyMaskFor(layer));
    return MaskOf(layer);
}

static OwnedLayer RasterisedMaskOf(ZelLayer* layer) {
    const OwnedLayer carrier = EmptyLike(layer);
    CopyMask(layer, carrier);
    Expect(zelLayerRaster(carrier) == 0 && Property(MaskOf(carrier), kLayerContentKind) == kContentRaster);
    return OwnedLayer(zelCloneLayer(MaskOf(carrier), 1, nullptr));
}

OwnedLayer CoverageOf(ZelLayer* layer) {
    ZelLayer* mask = MaskOf(layer);
    if (!mask)
        return {};
    if (Property(mask, kLayerContentKind) == kContentOutline)
        return RasterisedMaskOf(layer);
    OwnedLayer coverage(zelCloneLayer(mask, 1, nullptr));
    const RECT bounds = BoundsOf(coverage);
    const SIZE cell = BlockSizeOf(coverage);
    for (int32_t y = 0; y < bounds.bottom; y += cell.cy)
        for (int32_t x = 0; x < bounds.right; x += cell.cx)
            if (!HasBlockAt(coverage, x, y))
                FillLayer(coverage, RectAt({x, y}, cell), HasBlockAt(layer, x, y) ? 255 : 0);
    return coverage;
}

// ---- Pixels

void ReadPixels(ZelLayer* layer, const Pixels& target) {
    const RECT& rect = target.rect;
    Expect(zelGetLayerBits(target.data, layer, rect.left, rect.top, rect.right, rect.bottom,
                           static_cast<int32_t>(target.stride)) == 0);
}

void WritePixels(ZelLayer* layer, const Pixels& source) {
    const RECT& rect = source.rect;
    Expect(zelSetLayerBits(source.data, layer, rect.left, rect.top, rect.right, rect.bottom,
                           static_cast<int32_t>(source.stride), 0) == 0);
}

void FillLayer(ZelLayer* layer, const RECT& rect, uint32_t value) {
    Expect(zelSetLayerBits(nullptr, layer, rect.left, rect.top, rect.right, rect.bottom, 0,
                           static_cast<int32_t>(value)) == 0);
}

// A lock would tell, but it is for writing and so copies pixels that are shared. Reading leaves a buffer
// alone where there is no block, and no pixel can be mistaken for both of these.
bool HasBlockAt(ZelLayer* layer, int32_t x, int32_t y) {
    for (uint8_t untouched : {0x55, 0xAA}) {
        uint8_t pixel[PixelSizeOf(kPixel48)] = {untouched};
        ReadPixels(layer, {pixel, RectAt({x, y}, {1, 1}), sizeof(pixel), sizeof(pixel)});
        if (pixel[0] != untouched)
            return true;
    }
    return false;
}

FreeBlock::FreeBlock(const RECT& rect, int32_t bitsPerPixel, bool padsRows) {
    const int32_t pixelSize = PixelSizeOf(bitsPerPixel);
    const int32_t stride = padsRows ? RowStride(WidthOf(rect), 8 * pixelSize) : WidthOf(rect) * pixelSize;
    constexpr int32_t kSpare = 10; // filters of callers read a little beyond the last pixel
    block_.reset(zelCreateBlock(int64_t{stride} * HeightOf(rect) + kSpare, kBlockTopDown, nullptr));
    Expect(block_ && block_->data);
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
    zelDestroyBlock(zelInsertBlock(block_.get(), layer, &error));
    Expect(error == 0);
    zelUnlockBlock(block_.release(), 1);
}

} // namespace ops
