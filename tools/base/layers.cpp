/*
 * Makes, fills, reads and grows engine layers for the tools. The central path is CopyLayerToRect:
 * it clones a layer, gives the clone its new rectangle, a blank filling and a mask of zeros, and
 * then has CopyTiles walk the source block by block while TileCopier moves pixels and coverage.
 * What the walk skips therefore stays transparent. Rectangles come in two kinds, counted from the
 * picture's corner or from the layer's, and InLayer turns the first into the second.
 */
#include "tools/base/layers.h"

#include "platform/numbers.h"

namespace tools {
namespace {

constexpr int32_t kBitmapTileSide = 256; // a layer of a single block is copied in pieces too
constexpr int32_t kTilesBetweenPolls = 15;

bool FillWhole(ZelLayer* layer, COLORREF value) {
    return layer && FillPixels(layer, BoundsOf(layer), value);
}

// Copies rectangles of the picture, each within one block of the source, to a layer that has a mask.
class TileCopier {
public:
    TileCopier(ZelLayer* source, ZelLayer* target) : source_(source), target_(target) {}

    // Asks only about the tile's top left corner, which is why a tile must not reach into a second
    // block. A tile without a block counts as done and leaves the target blank with coverage 0.
    bool Copy(const RECT& tile) {
        return !HasBlockUnder(source_, {tile.left, tile.top}) ||
               (CopyPart(source_, target_, tile, 0) &&
                CopyPart(MaskOf(source_), MaskOf(target_), tile, kOpaque));
    }

private:
    bool CopyPart(ZelLayer* from, ZelLayer* to, const RECT& tile, uint8_t missing) {
        // A source without a mask is opaque wherever it has pixels, so the target's mask gets 255
        // there.
        if (!from)
            return FillPixels(to, InLayer(to, tile), missing);
        const int32_t stride = RowStride(WidthOf(tile), DepthOf(to));
        // Filled beforehand, so that whatever the read leaves untouched counts as `missing`. The
        // vector is kept between tiles to reuse its memory.
        buffer_.assign(static_cast<size_t>(stride) * HeightOf(tile), missing);
        return ReadPixels(from, InLayer(from, tile), buffer_.data(), stride) &&
               WritePixels(to, InLayer(to, tile), buffer_.data(), stride);
    }

    ZelLayer *const source_, *const target_;
    std::vector<uint8_t> buffer_;
};

SIZE TileSizeOf(ZelLayer* layer) {
    if (PropertyOf(layer, kLayerIsBitmap))
        return {kBitmapTileSide, kBitmapTileSide};
    return BlockSizeOf(layer);
}

bool CopyTiles(ZelLayer* source, ZelLayer* target, const FilterProgress& progress) {
    const RECT from = RectOf(source), to = RectOf(target);
    const SIZE most = TileSizeOf(source);
    // The lower bound of 1 keeps an empty layer from causing a division by zero; it then has no
    // tiles and the loop doesn't run. A layer 430 wide with blocks of 256 gets two columns, one
    // 100 wide gets a single column of 100.
    const SIZE size = {std::clamp(WidthOf(from), 1, most.cx), std::clamp(HeightOf(from), 1, most.cy)};
    const int64_t columns = DivideUp(WidthOf(from), size.cx);
    const int64_t count = columns * DivideUp(HeightOf(from), size.cy);
    TileCopier copier(source, target);
    for (int64_t i = 0; i < count; i++) {
        const auto column = static_cast<int32_t>(i % columns), row = static_cast<int32_t>(i / columns);
        // Asked at the start of each row and at every 15th column after it: with 20 columns, at 0
        // and 15.
        if (column % kTilesBetweenPolls == 0 && progress.cancel && progress.cancel(progress.user))
            return false;
        // Cells start at the source's corner and not the target's, so that they coincide with its
        // blocks. Clipping comes afterwards and can only make a tile smaller.
        const RECT cell = RectAt({from.left + column * size.cx, from.top + row * size.cy}, size);
        const RECT tile = Intersect(cell, Intersect(from, to));
        if (!IsEmpty(tile) && !copier.Copy(tile))
            return false;
        if (progress.progress)
            progress.progress(
                static_cast<int32_t>(progress.start + (progress.end - progress.start) * (i + 1) / count),
                progress.user);
    }
    return true;
}

} // namespace

// `rect` is counted from the layer's corner and may stick out of it. A failed write ends the walk,
// and blocks written before it stay changed.
bool OverwritePixels(ZelLayer* layer, const RECT& rect, const uint8_t* buffer, int32_t stride) {
    const RECT inside = Intersect(rect, BoundsOf(layer));
    const SIZE block = BlockSizeOf(layer);
    // Moves the start back to a block boundary, so that each tile falls into one block: with
    // blocks of 256, a left edge of 300 becomes 256.
    const RECT cells = {inside.left - inside.left % block.cx, inside.top - inside.top % block.cy,
                        inside.right, inside.bottom};
    return std::ranges::all_of(TilesOf(cells, block), [&](const RECT& cell) {
        const RECT part = Intersect(cell, inside);
        // Counted from the unclipped `rect`, which is what the buffer describes. If it starts at
        // -10 in a layer of 24 bits, the first column used is 30 bytes into the row.
        const ptrdiff_t offset =
            ptrdiff_t{part.top - rect.top} * stride + (part.left - rect.left) * (DepthOf(layer) / 8);
        return !HasBlockAt(layer, {part.left, part.top}) || WritePixels(layer, part, buffer + offset, stride);
    });
}

std::vector<uint8_t> PixelsOf(ZelLayer* layer, const RECT& inPicture, uint8_t missing) {
    // At least one byte per pixel, so that a null layer can be read like a mask.
    const int32_t stride = WidthOf(inPicture) * std::max(DepthOf(layer) / 8, 1);
    std::vector<uint8_t> pixels(static_cast<size_t>(stride) * HeightOf(inPicture), missing);
    if (!ReadPixels(layer, InLayer(layer, inPicture), pixels.data(), stride))
        throw std::bad_alloc();
    return pixels;
}

// `pixels` must hold the whole rectangle in the layer's own depth, laid out as PixelsOf returns
// it.
void SetPixelsOf(ZelLayer* layer, const RECT& inPicture, const std::vector<uint8_t>& pixels) {
    const int32_t stride = WidthOf(inPicture) * (DepthOf(layer) / 8);
    if (!WritePixels(layer, InLayer(layer, inPicture), pixels.data(), stride))
        throw std::bad_alloc();
}

// Both sides of `size` must be positive, or the loops would not end. An area 600 wide in steps of
// 256 gives widths of 256, 256 and 88.
std::vector<RECT> TilesOf(const RECT& area, SIZE size) {
    std::vector<RECT> tiles;
    for (int32_t top = area.top; top < area.bottom; top += size.cy)
        for (int32_t left = area.left; left < area.right; left += size.cx)
            tiles.push_back(Intersect(RectAt({left, top}, size), area));
    return tiles;
}

LooseLayer NewFilledLayer(const RECT& rect, int32_t depth, COLORREF value) {
    LooseLayer layer = NewLayer(rect, depth);
    return FillWhole(layer, value) ? std::move(layer) : nullptr;
}

ZelLayer* AttachNewMask(ZelLayer* layer, uint8_t value) {
    OwnedLayer mask = NewMaskFor(layer);
    // Filled before it is attached, so a failure leaves the layer as it was. After attaching, the
    // layer owns the mask and the pointer returned is only borrowed.
    if (!FillWhole(mask, value))
        return nullptr;
    zelLayerAttachMask(layer, mask);
    return mask.release();
}

LooseLayer CreateLayerFromBits(const LayerBitsRecord* bits) {
    if (!bits || !bits->data)
        return nullptr;
    const RECT rect = {0, 0, WidthOf(bits->rect), HeightOf(bits->rect)};
    LooseLayer layer = NewLayer(rect, bits->bitsPerPixel);
    return WritePixels(layer, rect, bits->data, bits->stride) ? std::move(layer) : nullptr;
}

LooseLayer CloneWithPixelMask(ZelLayer* layer) {
    LooseLayer copy = CloneWholeLayer(layer);
    zelLayerRaster(copy);
    // Whether the conversion worked is judged by its outcome: a mask that is still an outline
    // makes the copy useless.
    return HasOutlineMask(copy) ? nullptr : std::move(copy);
}

LooseLayer CopyLayerToRect(ZelLayer* layer, const RECT& rect, FilterProgress* progress, COLORREF blank) {
    // Goes round once at most, since the clone's mask is no longer an outline. The clone lives
    // until the inner call returns.
    if (HasOutlineMask(layer))
        return CopyLayerToRect(CloneWithPixelMask(layer), rect, progress, blank);
    LooseLayer copy(zelCloneLayer(layer, 0, nullptr));
    // The order matters: the filling and the mask take their size from the new rectangle, and the
    // mask has to be zero before tiles raise it. The first failure ends the chain and drops the
    // copy.
    const bool isMade = SetPropertyOf(copy, kLayerRect, rect) && FillWhole(copy, blank) &&
                        AttachNewMask(copy, 0) &&
                        CopyTiles(layer, copy, progress ? *progress : FilterProgress{});
    return isMade ? std::move(copy) : nullptr;
}

bool CoversPicture(ZelLayer* layer, ZelPicture* picture) {
    const RECT rect = RectOf(layer);
    // Uniting changes nothing exactly when the picture already lies inside the layer.
    return AreEqual(Unite(rect, RectAt({}, PictureSize(picture))), rect);
}

LooseLayer ExtendLayerToPicture(ZelLayer* layer, ZelPicture* picture, FilterProgress* progress,
                                COLORREF blank) {
    // A layer from (-30, 20) to (400, 90) over a picture of 500 by 300 grows to (-30, 0) to (500,
    // 300), keeping what sticks out on the left.
    return CopyLayerToRect(layer, Unite(RectOf(layer), RectAt({}, PictureSize(picture))), progress, blank);
}

} // namespace tools
