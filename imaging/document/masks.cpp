/*
 * Keeps the two kinds of masks: layers of 8-bit coverage, and outlines, which are a rectangle with
 * a matrix that a CRunMask turns into runs when they are needed. RunsOf is the way to those runs
 * for moving, reading and rasterising alike, and zelLayerRaster replaces an outline by pixels for
 * good. The attaching functions refuse a mask that already contains the layer, which keeps the
 * tree of masks free of rings.
 */
#include "imaging/document/masks.h"

#include "imaging/pixels/run_mask.h"
#include "imaging/render/zoom_levels.h"

// ---- Outlines

void SetOutline(CLayer& layer, const TransformMatrix& matrix, const RECT& outlined) {
    // Made first, because this may throw and the layer must then keep its old outline.
    auto runs = MakeObject<CRunMask>(outlined);
    layer.outline = matrix;
    DropZoomLevels(layer);
    // The layer gets its new handle before the old object goes, so it never points to a destroyed
    // one.
    DestroyObject(std::exchange(layer.runMask, runs.release()->Handle()));
}

RECT OutlinedRect(const CLayer& layer) {
    auto runs = Find<CRunMask>(layer.runMask);
    return runs ? runs->Source() : layer.rect;
}

const CRunMask* RunsOf(CLayer& outlined) {
    auto runs = Find<CRunMask>(outlined.runMask);
    // Null also when rasterising fails, so callers have one check for all cases.
    return runs && outlined.outline && runs->Rasterise(*outlined.outline) ? runs : nullptr;
}

void MoveOutline(CLayer& layer, int32_t dx, int32_t dy) {
    // This makes the runs with the old matrix if need be. With the matrix changed first, fresh
    // runs would already include dx, and Move would add it a second time.
    if (!RunsOf(layer))
        return;
    Find<CRunMask>(layer.runMask)->Move(dx, dy);
    layer.outline->m[6] += dx; // for copies of the layer
    layer.outline->m[7] += dy;
}

void ReadCoverageRows(CLayer& outlined, uint8_t* buffer, const RECT& part, ptrdiff_t step) {
    // With bounds that start at (40, 30), the part {0, 0, 10, 1} reads {40, 30, 50, 31} of the
    // picture. Without runs the buffer stays as it was.
    if (const CRunMask* runs = RunsOf(outlined))
        runs->Read(Moved(part, runs->Bounds().left, runs->Bounds().top), buffer, step);
}

namespace {

// Coverage of a rectangle of the picture in place of the outline.
void FillFromRuns(CLayer& layer, const CRunMask& runs) {
    // The grid is made from the layer's rectangle and depth, so both must be set before this call.
    CDataLayer& data = layer.EnsureData();
    for (int32_t cell = 0; cell < data.CellCount(); ++cell) {
        auto block = CBlock::MakeFor(data.CellRect(cell), kPixel8);
        // Block rectangles are relative to the layer and runs are not. The reading comes before
        // AddBlock, which takes the block away.
        runs.Read(layer.ToPicture(block->rect), block->data, block->stride);
        layer.AddBlock(std::move(block));
    }
}

// Turns the outline of a layer into pixels over a rectangle, or over the outline's bounds.
bool RasteriseOutline(CLayer& layer, const RECT* area) {
    const CRunMask* runs = RunsOf(layer);
    if (!runs)
        return false;
    const RECT oldRect = layer.rect;
    const int32_t oldBits = layer.bitsPerPixel;
    // The old grid fits neither the new rectangle nor the new depth.
    layer.UseData(nullptr);
    DropZoomLevels(layer);
    layer.rect = area ? *area : runs->Bounds();
    layer.contentKind = kContentRaster;
    layer.bitsPerPixel = kPixel8;
    try {
        // The run mask must live until this is done, as the runs belong to it. Matrix and run mask
        // are given up only after success, so running out of memory leaves an outline that can
        // still be used.
        FillFromRuns(layer, *runs);
    } catch (const std::bad_alloc&) {
        layer.UseData(nullptr);
        layer.rect = oldRect;
        layer.contentKind = kContentOutline;
        layer.bitsPerPixel = oldBits;
        return false;
    }
    layer.outline.reset();
    DestroyObject(std::exchange(layer.runMask, nullptr));
    return true;
}

} // namespace

int32_t zelLayerRaster(ZelLayer* layer) {
    return AnswerOr(0, [&]() -> int32_t {
        auto found = Find<CLayer>(layer);
        if (!found || !found->IsVectorMasked())
            return kImagingArgument;
        // A mask is rasterised over its layer's rectangle, so that its bytes lie over the layer's
        // pixels one to one. A layer without a mask is itself the outline and takes its bounds.
        if (CLayer* mask = found->Mask()) {
            found->EnsureBlocks(found->rect, -1);
            return mask->contentKind != kContentOutline || RasteriseOutline(*mask, &found->rect)
                       ? 0
                       : kImagingRefused;
        }
        return RasteriseOutline(*found, nullptr) ? 0 : kImagingRefused;
    });
}

// ---- Masks of a layer

bool IsPartOf(const CLayer& whole, const CLayer& layer) {
    // The recursion would not end on a ring of masks, which is why the functions that attach one
    // ask here first.
    if (&whole == &layer)
        return true;
    for (const CLayer* part : {whole.Mask(), whole.ExtraMask(), whole.Floating()})
        if (part && IsPartOf(*part, layer))
            return true;
    // Hosts get the handles of reduced copies.
    return std::find(whole.levels.begin(), whole.levels.end(), layer.Handle()) != whole.levels.end();
}

void AttachMask(CLayer& layer, CLayer* mask) {
    ZelLayer* const handle = mask ? mask->Handle() : nullptr;
    if (layer.mask == handle)
        return;
    layer.mask = handle;
    if (mask)
        mask->SetPicture(layer.picture);
    layer.Notify(kNoticePixels, &layer.rect);
}

ZelLayer* SetExtraMask(CLayer& layer, ZelLayer* mask, ObjectTag tag) {
    // The shown area can shrink or grow with the mask, so the notice covers it as it was and as it
    // is now.
    RECT changed = layer.ShownArea();
    ZelLayer* old = std::exchange(layer.extraMask, mask);
    layer.tag = tag;
    changed = Unite(changed, layer.ShownArea());
    layer.Notify(kNoticeStack, &changed);
    return old;
}

int32_t zelLayerAttachMask(ZelLayer* layer, ZelLayer* mask) {
    return Answer([&] {
        auto found = Find<CLayer>(layer);
        auto attached = Find<CLayer>(mask);
        // A null mask detaches. A handle that is no layer, or a mask that contains this layer,
        // changes nothing and gives 0 as well.
        if (found && (attached || !mask) && !(attached && IsPartOf(*attached, *found)))
            AttachMask(*found, attached);
        return 0;
    });
}

ZelLayer* zelLayerGetMask(ZelLayer* layer, int32_t*) {
    auto found = Find<CLayer>(layer);
    CLayer* mask = found ? MasksOf(*found).mask : nullptr;
    return mask ? mask->Handle() : nullptr;
}

int32_t zelIsExternLayer(ZelLayer* layer) {
    auto found = Find<CLayer>(layer);
    // The tag sits on the layer that received the extra mask, not on the mask.
    return found && found->tag == kObjectExternLayer;
}

ZelLayer* zelInsertMaskEx(ZelLayer* layer, ZelLayer* mask) {
    return AnswerOr<ZelLayer*>(nullptr, [&]() -> ZelLayer* {
        auto found = Find<CLayer>(layer);
        auto extra = Find<CLayer>(mask);
        if (!found || (mask && !extra) || (extra && IsPartOf(*extra, *found)))
            return nullptr;
        return SetExtraMask(*found, mask, kObjectExternLayer);
    });
}

ZelLayer* zelRemoveMaskEx(ZelLayer* layer) {
    return AnswerOr<ZelLayer*>(nullptr, [&]() -> ZelLayer* {
        auto found = Find<CLayer>(layer);
        return found ? SetExtraMask(*found, nullptr, kObjectLayer) : nullptr;
    });
}

int32_t zelMergeMasks(ZelLayer*, ZelLayer*) {
    return 0;
}

// ---- Selection

int32_t zelIsPtInSelection(ZelLayer* mask, const POINT* point) {
    return AnswerOr(0, [&]() -> int32_t {
        auto found = Find<CLayer>(mask);
        if (!found || !point || !zelRectIsPtIn(&found->rect, point->x, point->y) || !found->Data())
            return 0;
        // The point is in picture coordinates, cells and pixels are relative to the layer: with
        // left at 40, x 45 becomes 5.
        const int32_t x = point->x - found->rect.left, y = point->y - found->rect.top;
        LockedBlock block = found->Data()->Lock(found->Data()->CellAt(x, y), false);
        if (!block || block->bitsPerPixel != kPixel8)
            return 0;
        // A block of one value has no rows and answers from its fill value. Only full coverage
        // counts; 254 is outside.
        return (block->data ? *block->Pixel(x, y) : block->FillValue() & 255) == 255;
    });
}
