/*
 * Answers the messages sent to one canvas. Handle unpacks the arguments and leaves the larger jobs
 * to the private methods. Layout runs in steps: SetSize settles the content size, ShowWithin needs
 * that size to find the visible part, and kPrepareDrawing hands both to the pictures. Changed
 * insets or alignment, and picture content unless the change is quiet, lead to a layout message
 * for the element that ElementOf finds through the owner. The pictures are an array indexed by
 * plane, so a plane that comes in from outside is checked first.
 */
#include "skin/surface/images/composing/canvas.h"

#include "outside/zelsys/zelsys.h"
#include "skin/surface/images/composing/compositor.h"
#include "skin/surface/images/image_set.h"
#include "skin/surface/images/kinds/pixel_image.h"

namespace {

// Between 10 and 50, a length of 20 starts at 10, at 30 or, centred, at 20. A length that exceeds
// the room begins before it unless placed at the start: 20 between 0 and 10 gives -10 at the end
// and -5 centred.
int32_t Aligned(int32_t alignment, int32_t start, int32_t end, int32_t length) {
    return alignment == kPlacedAtStart ? start
           : alignment == kPlacedAtEnd ? end - length
                                       : (start + end - length) / 2;
}

bool IsPlane(intptr_t plane) {
    return plane == kPlaneColor || plane == kPlaneAlpha;
}

} // namespace

Word Canvas::Handle(const Call& call) {
    switch (call.message) {
    case kMeasure:
        if (SIZE* out = call.B(kMeasure))
            return Measure(out);
        return 0;
    case kSetSize:
        if (const SIZE* room = call.B(kSetSize))
            SetSize(*room);
        return 1;
    case kPrepareDrawing:
        // Only stored values are passed on, so the size and the visible part must be settled
        // before this message. Both planes get the same ones, which keeps colour and alpha in
        // step.
        for (const OwnObject& picture : pictures) {
            Send(picture, kImageFit, 0, &content);
            Send(picture, kImageSetVisible, 0, &visible);
        }
        return 1;

    case kCanvasGetPicture:
        if (const intptr_t plane = call.A(kCanvasGetPicture); IsPlane(plane))
            return pictures[plane].Get();
        return 0;
    case kCanvasSetPicture:
        if (const intptr_t plane = call.A(kCanvasSetPicture); IsPlane(plane)) {
            pictures[plane] = ObjectRef::Keep(call.B(kCanvasSetPicture));
            return 1;
        }
        return 0;
    case kCanvasIsActive:
        return isActive;
    case kCanvasSetActive:
        isActive = call.A(kCanvasSetActive);
        return 0;
    case kCanvasGetVisible:
        Send(pictures[kPlaneAlpha], kImageGetVisible, 0, call.B(kCanvasGetVisible));
        return 0;
    case kCanvasSetVisible:
        if (const RECT* clip = call.B(kCanvasSetVisible))
            ShowWithin(*clip);
        return 0;
    case kCanvasGetAlpha:
        // The caller has to put 1 into the number beforehand. With another value it is left alone
        // and the answer is 0.
        if (int32_t* out = call.B(kCanvasGetAlpha); out && *out == 1) {
            uint32_t alpha = 0;
            Send(pictures[kPlaneAlpha], kImageGetValue, 0, &alpha);
            return *out = static_cast<int32_t>(alpha);
        }
        return 0;
    case kCanvasSet:
        if (const CanvasSetting* setting = call.B(kCanvasSet))
            return Set(call.A(kCanvasSet), *setting);
        return 0;
    case kCanvasSetOwner:
        owner = call.B(kCanvasSetOwner);
        return 0;
    case kCanvasCrossFade:
        // The cast keeps the low eight bits, so 256 would act as a share of 0. Release gives the
        // new canvas to the caller, who has to let go of it.
        return CrossFade(static_cast<uint8_t>(call.A(kCanvasCrossFade)), call.B(kCanvasCrossFade)).Release();

    case kGetInsets:
        if (RECT* out = call.B(kGetInsets))
            *out = insets;
        return call.B(kGetInsets) != nullptr;
    case kSetInsets:
        // Equal insets are ignored, so setting the same ones again starts no new layout.
        if (const RECT* wanted = call.B(kSetInsets); wanted && !zelRectIsEqual(wanted, &insets)) {
            insets = *wanted;
            Send(ElementOf(owner), kElementLayoutChanged);
        }
        return 0;
    case kGetAlignment:
        return call.A(kGetAlignment) ? horizontal : vertical;
    case kSetAlignment:
        // The reference selects the field once, for both the comparison and the assignment. A
        // nonzero argument means horizontal.
        if (int32_t& alignment = call.A(kSetAlignment) ? horizontal : vertical;
            alignment != call.B(kSetAlignment)) {
            alignment = call.B(kSetAlignment);
            Send(ElementOf(owner), kElementLayoutChanged);
        }
        return 0;
    }
    return 0;
}

// ---- Size and place

void Canvas::SetSize(SIZE room) {
    // The alpha picture decides when there is one, and without any picture the old content size
    // stays.
    const ZelObject deciding = pictures[kPlaneAlpha] ? pictures[kPlaneAlpha] : pictures[kPlaneColor];
    if (!deciding)
        return;
    // A picture that takes the canvas size gets the room less the insets: 100 wide with insets of
    // 10 and 5 leaves 85. Otherwise the room has no influence.
    if (Send(deciding, kImageTakesCanvasSize))
        content = {room.cx - insets.left - insets.right, room.cy - insets.top - insets.bottom};
    else
        content = SizeOfImage(deciding);
}

// Only a picture with a size of its own wants one.
int32_t Canvas::Measure(SIZE* out) const {
    // The first picture with its own size decides. When the alpha takes the canvas size, the
    // colours are asked next, whereas SetSize goes by the alpha alone. If neither has a size, out
    // stays untouched.
    for (int plane : {kPlaneAlpha, kPlaneColor}) {
        if (!pictures[plane] || Send(pictures[plane], kImageTakesCanvasSize))
            continue;
        const SIZE size = SizeOfImage(pictures[plane]);
        *out = {0, insets.left + insets.right + size.cx};
        return insets.top + insets.bottom + size.cy;
    }
    return 0;
}

// The insets of the set and of the canvas add up on each side. In a set 100 wide with insets of 5,
// canvas insets of 10 leave 15 to 85, and centred content of 20 starts at 40.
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
    // Clearing first leaves an empty rectangle when the canvas lies wholly outside the allowed
    // area. The intersections are in the set's coordinates and the offset comes last: content from
    // 40 to 60 under a clip that ends at 50 becomes 0 to 10.
    visible = {};
    if (zelRectIntersect(&visible, &own, &allowed) && zelRectIntersect(&visible, &visible, &clip))
        zelRectOffset(&visible, -at.x, -at.y);
}

// ---- Pictures

bool Canvas::Set(bool isQuiet, const CanvasSetting& setting) {
    switch (setting.operation) {
    case kCanvasPicture:
        if (const auto* record = setting.value.As<const PictureRecord*>())
            return SetPicture(isQuiet, *record);
        return false;
    case kCanvasAlpha:
        Send(pictures[kPlaneAlpha], kImageSetValue, setting.value.As<uint32_t>());
        return true;
    case kCanvasData: {
        // The |= evaluates its right side every time, so the second picture is offered the data
        // even after the first has taken it. One layout message then serves both.
        bool changes = false;
        for (const OwnObject& picture : pictures)
            changes |= Send(picture, kImageTakeData, 0, setting.value);
        if (changes && !isQuiet)
            Send(ElementOf(owner), kElementLayoutChanged);
        return true;
    }
    case kCanvasNineGrid:
        if (const auto* record = setting.value.As<const NineGridRecord*>())
            SetNineGrid(*record);
        return true;
    case kCanvasDrawAlpha:
        if (const auto* record = setting.value.As<const AlphaDrawRecord*>())
            DrawAlpha(*record);
        return false;
    }
    return false;
}

bool Canvas::SetPicture(bool isQuiet, const PictureRecord& record) {
    // The size field, the plane and the class are checked before anything is created, so a
    // rejected record leaves the present picture in place.
    if (record.size != sizeof(record) || !IsPlane(record.plane) ||
        !Zel0IsTypeOf(record.imageClass, kClassImage))
        return false;
    ObjectRef picture = ObjectRef::New(record.imageClass);
    const SIZE size = {record.width, record.height};
    Send(picture, kImageSetColor, record.plane == kPlaneColor);
    Send(picture, kImageSetSize, 0, &size);
    // The new picture replaces the old one before its content is known to be accepted. If
    // kImageSetContent answers 0, the picture stays and only the layout message is left out.
    pictures[record.plane] = picture;
    if (Send(picture, kImageSetContent, record.stride, record.data) && !isQuiet)
        Send(ElementOf(owner), kElementLayoutChanged);
    return true;
}

void Canvas::SetNineGrid(const NineGridRecord& record) {
    const SIZE size = {record.width, record.height};
    for (int plane : {kPlaneColor, kPlaneAlpha}) {
        // Each plane gets a grid of its own, built from the same plane of the nine canvases, with
        // the same size and centre for both. A canvas without that picture leaves a null piece.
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
    // One layer is an odd number, so it counts as the layer drawn on and has no pairs below it.
    // The callback therefore gets a single span, that of the new alpha picture.
    const LayerEntry layer = {pictures[kPlaneAlpha], 0, 0, kWritePixels};
    CompositeLayers({&layer, 1}, *record.area, record.callback, record.user);
}
