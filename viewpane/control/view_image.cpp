/*
 * Lets the skin draw the cache of a view as if it were an ordinary picture. GiveViewImages puts a
 * colour image and an alpha image into an element's look, and BindViewImages ties them to the
 * cache, its mask and the control. When drawing, the images answer how far a run or a group of
 * rows reaches and lock the cache block that holds a point. The locked block travels in the
 * caller's SpanExtra until kImageUnlock, so each successful lock needs its unlock.
 */
#include "viewpane/control/view_image.h"

#include "platform/rects.h"
#include "skin/engine/element_calls.h"
#include "viewpane/picture_edits.h"

namespace viewpane {
namespace {

constexpr int32_t kBlockSide = 256; // of the cache
constexpr uint32_t kOpaque = 255;

// From a place within the area to the end of its block, or of the area.
int32_t LengthInBlock(int32_t at, int32_t end) {
    // `at` must not be negative. With an end of 900, place 300 gives 212, up to the block border
    // at 512, and place 800 gives 100, up to the end.
    return std::min(kBlockSide - at % kBlockSide, end - at);
}

PixelSpan SpanIn(const BlockRecord& block, POINT point) {
    const bool isBottomUp = block.kind == kBlockBottomUp;
    // Bottom-up blocks store their last row first. In a block with rows 256 to 511, y = 300 is row
    // 211 there and row 44 in a top-down one; the negative stride then still leads down the
    // picture.
    const ptrdiff_t row = isBottomUp ? block.rect.bottom - 1 - point.y : point.y - block.rect.top;
    uint8_t* first = block.data + row * block.stride + (point.x - block.rect.left) * (block.bitsPerPixel / 8);
    return {first, isBottomUp ? -block.stride : block.stride, 0, {block.rect.right, block.rect.bottom}};
}

} // namespace

ViewImage::ViewImage(const ViewImage& other) : ZelClass(other), layer_(other.layer_) {
    control_ = static_cast<ZelObject>(other.control_);
}

Word ViewImage::Handle(const Call& call) {
    switch (call.message) {
    case kViewImageBind:
        layer_ = call.A(kViewImageBind);
        control_ = call.B(kViewImageBind);
        break;
    case kImageLock: {
        const PixelAccess* access = call.B(kImageLock);
        return access && Lock(*access);
    }
    case kImageUnlock:
        // `part` is emptied along the way, so the same block is not unlocked twice.
        if (SpanExtra* extra = call.B(kImageUnlock))
            zelUnlockBlock(static_cast<BlockRecord*>(std::exchange(extra->part, nullptr)), 0);
        return 0;
    case kImageRun:
        if (const POINT* from = call.A(kImageRun); from && call.B(kImageRun))
            return Run(*from, call.B(kImageRun));
        return 0;
    case kImageRows:
        if (const RunQuery* query = call.B(kImageRows); query && control_) {
            query->out->rows = RowsFrom(query->point->y);
            return 1;
        }
        return 0;
    }
    return call.Base();
}

RECT ViewImage::Area() const {
    RECT area = RectOf(layer_);
    // Where the layer yields no area, as for a mask that has no layer, the control's view
    // rectangle is used.
    if (IsEmpty(area))
        Send(control_, kImageControlGetViewRect, 0, &area);
    return area;
}

bool ViewImage::Lock(const PixelAccess& access) const {
    // Cleared first, so that after a failed lock, or one without a block, there is nothing left to
    // unlock.
    access.extra->part = nullptr;
    // Without a mask layer all is opaque: there are no pixels to point to, just the constant value
    // 255.
    if (!layer_ && IsMask()) {
        *access.span = {nullptr, 0, kOpaque, {}};
        return true;
    }
    // The cache ends with its control.
    BlockRecord* block = control_ ? zelLockBlock(layer_, access.point->x, access.point->y, nullptr) : nullptr;
    // A block may come without data; it is given back here, as the caller gets no hold of it.
    if (!block || !block->data) {
        zelUnlockBlock(block, 0);
        return false;
    }
    *access.span = SpanIn(*block, *access.point);
    access.extra->part = block;
    return true;
}

RunKind ViewImage::Run(POINT from, int32_t* length) const {
    const RECT area = control_ && (layer_ || IsMask()) ? Area() : RECT{};
    // Only right and bottom are tested, as the area starts at 0, 0. Without a control or a colour
    // layer it is empty, and the run is transparent without end.
    if (from.y < 0 || from.y >= area.bottom || from.x >= area.right) {
        *length = kEndlessRun;
        return RunKind::kTransparent;
    }
    *length = from.x < 0 ? -from.x : LengthInBlock(from.x, area.right);
    return from.x < 0 ? RunKind::kTransparent : RunKind::kPixels;
}

int32_t ViewImage::RowsFrom(int32_t y) const {
    const int32_t bottom = Area().bottom;
    // From y = -40 it is 40 rows to the area, and from y = 300 with bottom 620 it is 212 to the
    // next block. Below the area nothing changes any more.
    return y < 0 ? -y : y < bottom ? LengthInBlock(y, bottom) : kEndlessRun;
}

// ---- The look. Sets and elements keep copies of what they are given, so the images are always looked up.

void GiveViewImages(ZelObject element) {
    const ObjectRef canvas = ObjectRef::New(kClassCanvas);
    for (int plane : {kPlaneColor, kPlaneAlpha}) {
        const ObjectRef image = ObjectRef::New(kClassViewImage);
        Send(image, kImageSetColor, plane == kPlaneColor);
        Send(canvas, kCanvasSetPicture, plane, image);
    }
    const ObjectRef look = ObjectRef::New(kClassImageSet);
    Send(look, kLookAddCanvas, canvas, kLastChild);
    // The look is complete by now; the element keeps a copy, which later changes to `look` would
    // not reach.
    Send(element, kElementSetPart, 0, look);
    // The layout that would size it may be over.
    const SIZE size = SizeOf(element);
    Send(Send(element, kElementGetPart, 1, 0), kSetSize, 0, &size);
}

void BindViewImages(ZelObject element, ZelLayer* cache, ZelObject control) {
    const ZelObject canvas = Send(Send(element, kElementGetPart, 1, 0), kLookGetCanvas, 0);
    Send(Send(canvas, kCanvasGetPicture, kPlaneColor), kViewImageBind, cache, control);
    Send(Send(canvas, kCanvasGetPicture, kPlaneAlpha), kViewImageBind, MaskOf(cache), control);
}

} // namespace viewpane
