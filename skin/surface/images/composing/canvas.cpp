#include "skin/surface/images/composing/canvas.h"

#include "outside/zelsys/zelsys.h"
#include "skin/surface/images/composing/compositor.h"
#include "skin/surface/images/image_set.h"
#include "skin/surface/images/kinds/pixel_image.h"

namespace {

int32_t Aligned(int32_t alignment, int32_t start, int32_t end, int32_t length) {
    return alignment == kPlacedAtStart ? start
           : alignment == kPlacedAtEnd ? end - length
                                       : (start + end - length) / 2;
}

bool IsPlane(Word plane) {
    return plane == kPlaneColor || plane == kPlaneAlpha;
}

} // namespace

Word Canvas::Handle(const Call& call) {
    switch (call.message) {
    case kMeasure:
        if (SIZE* out = call.b)
            return Measure(out);
        return 0;
    case kSetSize:
        if (const SIZE* room = call.b)
            SetSize(*room);
        return 1;
    case kPrepareDrawing:
        for (const OwnObject& picture : pictures) {
            Send(picture, kImageFit, 0, &content);
            Send(picture, kImageSetVisible, 0, &visible);
        }
        return 1;

    case kCanvasGetPicture:
        return IsPlane(call.a) ? pictures[call.a].Get() : nullptr;
    case kCanvasSetPicture:
        if (!IsPlane(call.a))
            return 0;
        pictures[call.a] = ObjectRef::Keep(call.b);
        return 1;
    case kCanvasIsActive:
        return isActive;
    case kCanvasSetActive:
        isActive = call.a != 0;
        return 0;
    case kCanvasGetVisible:
        Send(pictures[kPlaneAlpha], kImageGetVisible, 0, call.b);
        return 0;
    case kCanvasSetVisible:
        if (const RECT* clip = call.b)
            ShowWithin(*clip);
        return 0;
    case kCanvasGetAlpha: {
        int32_t* out = call.b;
        if (out && *out == 1) {
            *out = 0;
            Send(pictures[kPlaneAlpha], kImageGetValue, 0, out);
            return *out;
        }
        return 0;
    }
    case kCanvasSet:
        if (const CanvasSetting* setting = call.b)
            return Set(call.a != 0, *setting);
        return 0;
    case kCanvasSetOwner:
        owner = call.b;
        return 0;
    case kCanvasCrossFade:
        return CrossFade(static_cast<uint8_t>(call.a), call.b).Release();

    case kGetInsets:
        if (RECT* out = call.b)
            *out = insets;
        return call.b != 0;
    case kSetInsets:
        if (const RECT* wanted = call.b; wanted && !zelRectIsEqual(wanted, &insets)) {
            insets = *wanted;
            Send(ElementOf(owner), kElementLayoutChanged);
        }
        return 0;
    case kGetAlignment:
        return call.a != 0 ? horizontal : vertical;
    case kSetAlignment:
        if (int32_t& alignment = call.a != 0 ? horizontal : vertical; alignment != call.b) {
            alignment = static_cast<int32_t>(call.b);
            Send(ElementOf(owner), kElementLayoutChanged);
        }
        return 0;
    }
    return 0;
}

// ---- Size and place

void Canvas::SetSize(SIZE room) {
    const ZelObject deciding = pictures[kPlaneAlpha] ? pictures[kPlaneAlpha] : pictures[kPlaneColor];
    if (!deciding)
        return;
    if (Send(deciding, kImageTakesCanvasSize))
        content = {room.cx - insets.left - insets.right, room.cy - insets.top - insets.bottom};
    else
        content = SizeOfImage(deciding);
}

// Only a picture with a size of its own wants one.
Word Canvas::Measure(SIZE* out) const {
    for (int plane : {kPlaneAlpha, kPlaneColor}) {
        if (!pictures[plane] || Send(pictures[plane], kImageTakesCanvasSize))
            continue;
        const SIZE size = SizeOfImage(pictures[plane]);
        *out = {0, insets.left + insets.right + size.cx};
        return insets.top + insets.bottom + size.cy;
    }
    return 0;
}

POINT Canvas::PlaceIn(const ImageSet& set) const {
    return {Aligned(horizontal, set.insets.left + insets.left, set.size.cx - set.insets.right - insets.right,
                    content.cx),
            Aligned(vertical, set.insets.top + insets.top, set.size.cy - set.insets.bottom - insets.bottom,
                    content.cy)};
}

void Canvas::ShowWithin(const RECT& clip) {
    const ImageSet* set = ImageSet::Of(owner);
    if (!set)
        return;
    const POINT at = PlaceIn(*set);
    const RECT own = {at.x, at.y, at.x + content.cx, at.y + content.cy};
    const RECT allowed = {insets.left + set->insets.left, insets.top + set->insets.top,
                          set->size.cx - set->insets.right - insets.right,
                          set->size.cy - set->insets.bottom - insets.bottom};
    visible = {};
    if (zelRectIntersect(&visible, &own, &allowed) && zelRectIntersect(&visible, &visible, &clip))
        zelRectOffset(&visible, -at.x, -at.y);
}

// ---- Pictures

Word Canvas::Set(bool isQuiet, const CanvasSetting& setting) {
    switch (setting.operation) {
    case kCanvasPicture:
        if (const PictureRecord* record = setting.value)
            return SetPicture(isQuiet, *record);
        return 0;
    case kCanvasAlpha:
        Send(pictures[kPlaneAlpha], kImageSetValue, setting.value);
        return 1;
    case kCanvasData: {
        bool changes = false;
        for (const OwnObject& picture : pictures)
            changes |= Send(picture, kImageTakeData, 0, setting.value) != 0;
        if (changes && !isQuiet)
            Send(ElementOf(owner), kElementLayoutChanged);
        return 1;
    }
    case kCanvasNineGrid:
        if (const NineGridRecord* record = setting.value)
            SetNineGrid(*record);
        return 1;
    case kCanvasDrawAlpha:
        if (const AlphaDrawRecord* record = setting.value)
            DrawAlpha(*record);
        return 0;
    }
    return 0;
}

Word Canvas::SetPicture(bool isQuiet, const PictureRecord& record) {
    if (record.size != sizeof(record) || !IsPlane(record.plane) ||
        !Zel0IsTypeOf(record.imageClass, kClassImage))
        return 0;
    ObjectRef picture = ObjectRef::New(record.imageClass);
    const SIZE size = {record.width, record.height};
    Send(picture, kImageSetColor, record.plane == kPlaneColor);
    Send(picture, kImageSetSize, 0, &size);
    pictures[record.plane] = picture;
    if (Send(picture, kImageSetContent, record.stride, record.data) && !isQuiet)
        Send(ElementOf(owner), kElementLayoutChanged);
    return 1;
}

void Canvas::SetNineGrid(const NineGridRecord& record) {
    const SIZE size = {record.width, record.height};
    for (int plane : {kPlaneColor, kPlaneAlpha}) {
        ZelObject pieces[9];
        for (int i = 0; i < 9; i++)
            pieces[i] = Send(record.canvases[i], kCanvasGetPicture, plane);
        ObjectRef grid = ObjectRef::New(kClassNineGridImage);
        Send(grid, kImageSetColor, plane == kPlaneColor);
        Send(grid, kImageSetSize, 0, &size);
        Send(grid, kImageBuildNineGrid, &record.centre, pieces);
        pictures[plane] = grid;
    }
}

void Canvas::DrawAlpha(const AlphaDrawRecord& record) {
    if (!record.area)
        return;
    const SIZE size = {record.area->right - record.area->left, record.area->bottom - record.area->top};
    pictures[kPlaneAlpha] = NewPixelImage(size, false);
    const LayerEntry layer = {pictures[kPlaneAlpha], 0, 0, kWritePixels};
    CompositeLayers({&layer, 1}, *record.area, record.callback, record.user);
}
