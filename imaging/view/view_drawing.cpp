// Views on device contexts: from their tiles, straight from a bitmap, or composed once at full size.
#include "imaging/render/stack_drawing.h"
#include "imaging/view/display_gamma.h"
#include "imaging/view/view_cache.h"
#include "platform/drawing/device_contexts.h"

namespace {

constexpr uint32_t kCopyPixels = 0xCC0020;

// Shows a part of a block, in the block's coordinates, with the view's brightness curve.
void ShowBlock(CView& view, HDC device, const RECT& destination, CBlock& block, const RECT& part) {
    const GammaTables* gamma = block.bitsPerPixel == kPixel24 ? GammaFor(view) : nullptr;
    Owned<CBlock> corrected;
    if (gamma) {
        // The block may belong to the cache and be shown again, so the curve goes into a clone.
        // Corrected in place, the same pixels would take the curve once more at each draw.
        corrected = block.Clone();
        CorrectGamma(*corrected, part, *gamma);
    }
    const CBlock& shown = corrected ? *corrected : block;
    const bool isBottomUp = block.kind == kBlockBottomUp;
    RECT rows = part; // as they lie in memory
    // A bottom-up block keeps its last row first, so the rows are mirrored within the block. In a
    // block from 0 to 100, rows 10 to 30 lie in memory at 70 to 90.
    if (isBottomUp) {
        rows.top = block.rect.top + block.rect.bottom - part.bottom;
        rows.bottom = block.rect.top + block.rect.bottom - part.top;
    }
    // Only these rows: the device looks at all that it is given.
    const RECT given{block.rect.left, rows.top, block.rect.right, rows.bottom};
    // The pointer has to start at the top row of the given rectangle, as the rows before it are
    // left out. The product is taken in ptrdiff_t, so a large block does not overflow 32 bits.
    const uint8_t* first = shown.data + ptrdiff_t{shown.stride} * (rows.top - block.rect.top);
    zelDisplayBitmap(device, &destination, first, &given, &rows, block.bitsPerPixel, nullptr,
                     isBottomUp ? 0 : 1);
}

RECT InWindow(const CView& view, const RECT& area) {
    return Moved(area, view.rect.left, view.rect.top);
}

void DrawFromCache(CView& view, HDC device, const RECT& area) {
    CViewCache& cache = view.EnsureCache();
    // Update comes before the tiles are read, so that the cells locked below hold current pixels
    // for this area.
    cache.Update(area);
    const CLayer* tiles = cache.Tiles();
    if (!tiles || !tiles->Data())
        return;
    // A return inside the callback skips one cell, not the rest. The lock ends with the callback,
    // so the cells are held one after another.
    tiles->Data()->ForCellsOf(area, [&](int32_t cell) {
        LockedBlock block = tiles->Data()->Lock(cell);
        if (!block || !block->data)
            return;
        const RECT part = Intersect(block->rect, area);
        ShowBlock(view, device, InWindow(view, part), *block, part);
    });
}

void DrawWithoutCache(CView& view, CPicture& picture, HDC device, const RECT& area) {
    auto whole = CLayer::Make({0, 0, picture.width, picture.height});
    if (!whole || IsEmpty(whole->rect))
        return;
    whole->FillPixels(whole->rect, 0xFFFFFF);
    // Composes the whole picture at 1:1, however small the area is, so the cost follows the
    // picture's size. Scaling is left to ShowBlock.
    Compose(picture, *whole, whole->rect, {1, 1}, nullptr, 1, 0);
    const RECT wanted = view.ToPicture(area);
    const CDataLayer& data = whole->EnsureData();
    data.ForCellsOf(wanted, [&](int32_t cell) {
        LockedBlock block = data.Lock(cell);
        if (!block || !block->data)
            return;
        const RECT part = Intersect(block->rect, wanted);
        // At zoom 2:1 without scroll, a view area from 0 to 100 wants picture pixels 0 to 50, and
        // ToView turns them back into 0 to 100.
        ShowBlock(view, device, InWindow(view, view.ToView(part)), *block, part);
    });
}

// The only block of a bitmap picture needs no composing. False when the picture is none.
bool DrawBitmap(CView& view, CPicture& picture, HDC device, const RECT& area) {
    int32_t layout = 0;
    picture.GetProperty(kPictureBitmapLayout, &layout, sizeof(layout));
    // A 32-bit picture passes at any quality; others need the bitmap layout and quality 2. A
    // 24-bit bitmap at quality 1 therefore gives false and is drawn from tiles or composed.
    if (picture.bitsPerPixel != kPixel32 && (layout != kLayoutBitmap || view.quality != 2))
        return false;
    CLayer* layer = picture.Layer(1);
    LockedBlock block =
        layer && layer->isBitmap && layer->Data() ? layer->Data()->Lock(0, false) : LockedBlock();
    if (!block || !block->data)
        return false;
    const RECT shown = Intersect(view.ToView(layer->Bounds()), Intersect(area, view.Bounds()));
    // Rounding on the way back from view coordinates may reach past the layer's edge, so the
    // source is clipped again to pixels that exist.
    const RECT source = Intersect(view.ToPicture(shown), layer->Bounds());
    // True, because the bitmap has nothing to show in this area; false would send the caller on to
    // compose the picture.
    if (IsEmpty(shown) || IsEmpty(source))
        return true;
    const RECT destination = InWindow(view, shown);
    if (view.zoom.numerator == view.zoom.denominator)
        zelDisplayBitmapEx2(device, &destination, block->data, &block->rect, &source, block->bitsPerPixel,
                            nullptr, kCopyPixels, 1, 2);
    else
        zelDisplayBitmap(device, &destination, block->data, &block->rect, &source, block->bitsPerPixel,
                         nullptr, 1);
    return true;
}

// Colours are managed by the device while it lives, if the device can.
class ManagedDevice {
public:
    explicit ManagedDevice(HDC device) : device_(device) {
        const ZelColorSystem* colors = zelGetDefaultColorSystem();
        SetICMMode(device, colors && colors->isDeviceManaged(device) ? 2 : 1);
    }
    ~ManagedDevice() { SetICMMode(device_, 1); }

private:
    HDC device_;
};

} // namespace

// ---- Exports

int32_t zelDrawView(ZelView* view, HDC device, const RECT* update, int32_t useCache) {
    return Answer([&]() -> int32_t {
        // Null asks for the whole view, while an empty rectangle is refused. One that merely
        // misses the view is no error: it leaves an empty area and gives 0.
        if (update && IsEmpty(*update))
            return kImagingArgument;
        auto found = Find<CView>(view);
        CPicture* picture = found ? found->Picture() : nullptr;
        if (!picture)
            return 0;
        const RECT area = Intersect(update ? *update : found->Bounds(), found->Bounds());
        // Has to outlive the drawing below, since its destructor switches colour management off
        // again.
        const ManagedDevice managed(device);
        if (IsEmpty(area) || DrawBitmap(*found, *picture, device, area))
            return 0;
        if (useCache)
            DrawFromCache(*found, device, area);
        else
            DrawWithoutCache(*found, *picture, device, area);
        return 0;
    });
}

ZelLayer* zelGetViewCache(ZelView* view, int32_t level) {
    return AnswerOr<ZelLayer*>(nullptr, [&]() -> ZelLayer* {
        auto found = Find<CView>(view);
        if (!found || level < 1 || level > 3)
            return nullptr;
        CViewCache& cache = found->EnsureCache();
        cache.Update(found->Bounds());
        return cache.LayerHandle(1);
    });
}

int32_t zelViewGetDirty(ZelView* view, RECT* dirty) {
    return Answer([&]() -> int32_t {
        if (!dirty)
            return kImagingArgument;
        *dirty = {};
        if (!view)
            return kImagingArgument;
        auto found = Find<CView>(view);
        if (!found)
            return kImagingLock;
        // Looks for a cache without creating one. With none, the whole view counts as dirty and
        // the answer is 0; a cache without tiles still stores its dirty area but answers
        // kImagingLock.
        const CViewCache* cache = found->Cache();
        *dirty = cache ? cache->Dirty() : found->Bounds();
        return cache && !cache->Tiles() ? kImagingLock : 0;
    });
}

int32_t zelViewSetShowQualityGrade(ZelView* view, int32_t grade) {
    return Answer([&]() -> int32_t {
        if (!view || grade < 0 || grade > 2)
            return kImagingArgument;
        auto found = Find<CView>(view);
        if (!found)
            return kImagingLock;
        // Stored before the notice goes out, so a receiver that reads the grade finds the new one.
        found->quality = grade;
        found->Notify(kNoticeQuality, nullptr);
        return 0;
    });
}
