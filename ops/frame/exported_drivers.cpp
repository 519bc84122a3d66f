// The drivers for callers' own filters. Nothing is known of a callback, so it runs on the caller's thread.
#include "ops/frame/operation.h"
#include "ops/frame/tile_walk.h"

using namespace ops;

namespace {

// Answers the new block of a cell, or none. The source is the layer or its coverage.
using BlockMaker = std::function<FreeBlock(const RECT& cell, ZelLayer* source)>;

// Calls `make` for the layer and, when the mask is filtered, right afterwards for the same cell of
// the coverage, so a caller's callback sees the two alternate. An empty block from `make` inserts
// nothing and leaves that cell of the result without one. The shared rectangle requires the mask
// to have the same cells as the layer.
OwnedLayer MakeBlocks(ZelLayer* layer, const Walk& walk, bool filtersMask, const BlockMaker& make) {
    const OwnedLayer coverage = filtersMask ? CoverageOf(layer) : OwnedLayer();
    OwnedLayer result = EmptyResult(layer, filtersMask ? Masking::kFilter : Masking::kCopy);
    WalkCells(layer, walk, [&](std::span<const RECT> cells) {
        make(cells.front(), layer).InsertInto(result);
        if (coverage)
            make(cells.front(), coverage).InsertInto(MaskOf(result));
    });
    return result;
}

// Counts on in the caller's context.
Walk WalkOf(FilterProcContext& context) {
    const Progress progress(context.progress);
    // This function returns before the walk runs, so the lambda holds a copy of the progress but a
    // reference to the context, which must outlive the walk. With `done` 4 and `total` 20, the
    // next block reports 5 of 20. Without a progress function `done` stays as it is.
    return {.progress = progress, .order = Order::kInTurn, .afterBlock = [&context, progress](auto, auto) {
                if (progress.Record().progress)
                    progress.Report(++context.done, context.total);
            }};
}

// Gives a locked source block back on every way out, also when Expect throws because the callback
// answered 0.
struct Unlock {
    void operator()(BlockRecord* block) const { zelUnlockBlock(block, 0); }
};

} // namespace

ZelLayer* ZopProc_PixelUnCorrelation_Layer(ZelLayer* layer, BlockFilterCallback callback,
                                           FilterProcContext* context, int32_t filtersMask) {
    return Operation([&] {
        // WalkOf dereferences the context, so this check has to come before it.
        Require(callback && context);
        CheckLayer(layer);
        return MakeBlocks(layer, WalkOf(*context), filtersMask, [&](const RECT& cell, ZelLayer* source) {
            // The test is on `source`, so a cell can be skipped for the layer and still be
            // filtered for the mask.
            if (!HasBlockAt(source, {cell.left, cell.top}))
                return FreeBlock();
            const std::unique_ptr<BlockRecord, Unlock> own(
                zelLockBlock(source, cell.left, cell.top, nullptr));
            Expect(own && own->data);
            FreeBlock block(cell, DepthOf(source));
            Expect(callback(block.Record(), own.get(), DepthOf(source), context->user));
            return block;
        });
    });
}

ZelLayer* ZopProc_VelyPixelUnCorrelation_Layer(ZelLayer* layer, BlockFilterCallback callback,
                                               FilterProcContext* context, int32_t filtersMask) {
    // On this path source and destination have the same rectangle, and no margin is read from the
    // user record.
    if (filtersMask && MaskOf(layer))
        return ZopProc_PixelUnCorrelation_Layer(layer, callback, context, filtersMask);
    return Operation([&] {
        Require(callback && context && context->user);
        const int32_t bits = CheckLayer(layer), margin = *static_cast<const int32_t*>(context->user);
        return MakeBlocks(layer, WalkOf(*context), false, [&](const RECT& cell, ZelLayer* source) {
            // The source is cut off at the layer's edge, so a callback must take its rectangle
            // from the record: with margin 3, a cell from 0 to 64 in a wider layer gets a source
            // from 0 to 67. The block starts as zeros, which is what the callback sees where the
            // layer has no block.
            const FreeBlock grown(Margins{margin, margin}.Around(cell, BoundsOf(source)), bits);
            ReadPixels(source, grown.View());
            FreeBlock block(cell, bits);
            Expect(callback(block.Record(), grown.Record(), bits, context->user));
            return block;
        });
    });
}

ZelLayer* ZopProc_PixelProcess_Layer(ZelLayer* layer, LayerBlockCallback callback, FilterProcContext* context,
                                     int32_t filtersMask) {
    return Operation([&] {
        Require(callback && context);
        CheckLayer(layer);
        return MakeBlocks(layer, WalkOf(*context), filtersMask, [&](const RECT& cell, ZelLayer* source) {
            FreeBlock block(cell, DepthOf(source), false);
            Expect(callback(block.Record(), source, DepthOf(source), context->user));
            return block;
        });
    });
}

ZelLayer* ZopProc_BlockProcess_Layer(ZelLayer* layer, LayerBlockCallback callback, FilterProcContext* context,
                                     int32_t filtersMask) {
    return ZopProc_PixelProcess_Layer(layer, callback, context, filtersMask);
}

ZelLayer* ZopProc_PixelCorrelation_Layer(ZelLayer* layer, const NeighbourhoodParams* params) {
    return Operation([&] {
        Require(params && params->callback);
        CheckLayer(layer);
        const Margins margins{params->marginBefore, params->marginAfter};
        // There is no context here, so the walk takes the progress record directly and nothing is
        // counted on between calls.
        const Walk walk{params->progress, Order::kInTurn, 1};
        // Declared outside the maker so that a callback's choice lasts for the following tiles.
        // Layer and mask go through the same maker, so the choice also carries over from one to
        // the other.
        int32_t resultInSource = 1;
        return MakeBlocks(layer, walk, !params->keepMask, [&](const RECT& cell, ZelLayer* source) {
            const int32_t bits = DepthOf(source);
            const RECT fetched = margins.Around(cell, BoundsOf(layer));
            const PixelBuffer pixels(fetched, PixelSizeOf(bits)), spare(fetched, PixelSizeOf(bits));
            ReadPixels(source, pixels);
            Expect(params->callback(pixels.data, spare.data, &fetched, &cell, bits, &resultInSource,
                                    params->user));
            FreeBlock block(cell, bits);
            // The chosen buffer also holds the margins; only the tile itself goes into the block.
            block.View().CopyFrom(resultInSource ? pixels : spare);
            return block;
        });
    });
}
