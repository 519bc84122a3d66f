/*
 * Paints on the current layer, or on its float, in tiles of at most 256 by 256 pixels, so that
 * undo keeps only the tiles that changed. Prepare must come first, as it settles which layer is
 * painted and gives it a fitting size and mask; then come the tiles, and Record closes the step.
 * Each tile is copied, painted and exchanged with the layer's pixels, and the old ones stay with
 * the undo entry.
 */
#include "tools/paint/tile_painting.h"

#include "platform/errors.h"

namespace tools {
namespace {

constexpr SIZE kTile = {256, 256};

// Looked up at each use, because an edit may replace the layer or its float.
ZelLayer* TargetIn(ZelPicture* picture, int32_t index) {
    ZelLayer* layer = zelGetLayer(picture, index, nullptr);
    ZelLayer* floating = zelLayerGetFloat(layer, nullptr);
    return floating ? floating : layer;
}

// A block that writing makes cannot be taken away again, and a mask of outlines ignores what is written.
bool CanRewrite(ZelLayer* layer, const RECT& tile) {
    if (PropertyOf(layer, kLayerContentKind) != kContentRaster)
        return false;
    const SIZE block = BlockSizeOf(layer);
    // Each part is no larger than a block but may straddle up to four of them, and its four
    // corners touch each one. Right and bottom are exclusive, hence the - 1.
    return std::ranges::all_of(TilesOf(tile, block), [&](const RECT& part) {
        return HasBlockUnder(layer, {part.left, part.top}) &&
               HasBlockUnder(layer, {part.right - 1, part.top}) &&
               HasBlockUnder(layer, {part.left, part.bottom - 1}) &&
               HasBlockUnder(layer, {part.right - 1, part.bottom - 1});
    });
}

LooseLayer CopyOfTile(ZelLayer* layer, const RECT& tile) {
    LooseLayer copy = NewFilledLayer(tile, DepthOf(layer), 0);
    // Starts opaque, which stands for a layer without a mask.
    ZelLayer* mask = AttachNewMask(copy, kOpaque);
    if (!mask)
        return nullptr;
    SetPixelsOf(copy, tile, PixelsOf(layer, tile));
    if (MaskOf(layer))
        SetPixelsOf(mask, tile, PixelsOf(MaskOf(layer), tile));
    return copy;
}

// `place` is in the layer's coordinates, which stay the same when the layer is moved.
void ExchangePixels(ZelLayer* layer, const RECT& place, ZelLayer* tile) {
    // A layer without a mask has nothing to exchange there.
    if (!layer)
        return;
    const RECT rect = RectOf(layer), inPicture = Moved(place, rect.left, rect.top);
    // Read before it is overwritten. The tile ends up with the old pixels, so the same call once
    // more undoes the exchange, and a third time redoes it.
    const std::vector<uint8_t> leaving = PixelsOf(layer, inPicture);
    SetPixelsOf(layer, inPicture, PixelsOf(tile, RectOf(tile)));
    SetPixelsOf(tile, RectOf(tile), leaving);
}

bool ExchangeTile(ZelLayer* layer, const RECT& place, ZelLayer* tile) {
    return AnswerOr(false, [&] {
        ExchangePixels(layer, place, tile);
        ExchangePixels(MaskOf(layer), place, MaskOf(tile));
        return true;
    });
}

} // namespace

ZelLayer* TilePainting::Target() const {
    return TargetIn(site_.picture, index_);
}

std::vector<RECT> TilePainting::Tiles() const {
    return TilesOf(RectOf(Target()), kTile);
}

bool TilePainting::ReplaceTarget(LooseLayer layer) {
    TurnTextIntoPixels(layer);
    return Target() == site_.Layer(index_) ? edit_.ReplaceLayer(index_, std::move(layer))
                                           : edit_.ReplaceFloat(index_, std::move(layer));
}

bool TilePainting::Prepare(bool liftsSelection) {
    // Only the float of another layer is merged; the current layer's own float stays and becomes
    // the target.
    if (!Target() || (zelFindLayerWithFloat(site_.picture) != index_ && !edit_.MergeFloat()))
        return false;
    ZelLayer* layer = site_.Layer(index_);
    // A float is painted as it is, neither grown nor lifted again.
    if (Target() != layer)
        return true;
    if (liftsSelection && site_.Selection())
        return edit_.LiftSelection(index_);
    if (!PropertyOf(layer, kLayerCoverageLock) && !CoversPicture(layer, site_.picture))
        return ReplaceTarget(ExtendLayerToPicture(layer, site_.picture));
    return !HasOutlineMask(layer) || ReplaceTarget(CloneWithPixelMask(layer));
}

bool TilePainting::PaintTile(const RECT& tile, const std::function<LooseLayer(LooseLayer)>& paint) {
    const bool isReady =
        CanRewrite(Target(), tile) && (!MaskOf(Target()) || CanRewrite(MaskOf(Target()), tile));
    // A copy of the same size replaces a target whose blocks are missing or that is not made of
    // pixels, so that exchanging can be reversed.
    if (!isReady && !ReplaceTarget(CopyLayerToRect(Target(), RectOf(Target()))))
        return false;
    LooseLayer copy = CopyOfTile(Target(), tile);
    SetPropertyOf(copy, kLayerCoverageLock, PropertyOf(Target(), kLayerCoverageLock));
    LooseLayer painted = copy ? paint(std::move(copy)) : nullptr;
    // Worked out only now, since the target may have just been replaced.
    const RECT place = InLayer(Target(), tile);
    const bool hasMask = MaskOf(painted) || AttachNewMask(painted, kOpaque);
    if (!hasMask || !ExchangeTile(Target(), place, painted))
        return false;
    // Holds the index and not the layer, which may be another object by the time of an undo.
    edit_.Add([index = index_, place, held = std::move(painted)](ZelPicture* picture) {
        ExchangeTile(TargetIn(picture, index), place, held);
    });
    hasPainted_ = true;
    return true;
}

void TilePainting::Record(uint32_t creatorClass) {
    // Without a painted tile no step is recorded.
    if (hasPainted_)
        edit_.Record(creatorClass);
}

} // namespace tools
