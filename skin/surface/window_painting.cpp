// One paint of a window: the elements draw what is open, without the places of native windows.
#include "platform/windows/window_painting.h"
#include "platform/drawing/shapes.h"
#include "platform/windows/window_placement.h"
#include "skin/surface/event_pump.h"
#include "skin/surface/surface_object.h"

#include <functional>
#include <vector>

namespace {

// Answers in two ways: without `visible` it only tells whether the rectangle touches the clip,
// with it the box round the common part is given too. That box can hold spots outside the clip.
// The scratch region is overwritten on each such call.
int ShowsWithin(PaintRecord* record, const RECT* rectangle, RECT* visible) {
    if (!visible)
        return RectInRegion(record->clip, rectangle);
    SetRectRgn(record->scratch, rectangle->left, rectangle->top, rectangle->right, rectangle->bottom);
    if (CombineRgn(record->scratch, record->scratch, record->clip, RGN_AND) == NULLREGION)
        return 0;
    GetRgnBox(record->scratch, visible);
    return 1;
}

// The walk takes a plain function and a pointer, so the address of `work` travels as the user
// pointer and is cast back inside. Invisible elements are passed over.
void ForEachVisible(ZelObject root, std::function<void(ZelObject)> work) {
    NodeWalk walk = {[](ZelObject element, void* user) {
                         if (Send(element, kElementIsVisible))
                             (*static_cast<std::function<void(ZelObject)>*>(user))(element);
                         return 1;
                     },
                     &work};
    Send(root, kContainerWalk, kWalkParentsFirst, &walk);
}

// Two controls that change far apart are two small areas; only a torn one is drawn as a whole.
std::vector<RECT> PiecesOf(HRGN region) {
    constexpr size_t kMost = 8;
    std::vector<RECT> pieces = RectanglesOf(region);
    if (pieces.size() <= kMost)
        return pieces;
    RECT all = {};
    GetRgnBox(region, &all);
    return {all};
}

// Takes the native windows' regions out of `clip` itself, so the caller's region is changed
// afterwards. This must come before the clip is selected, because the device context keeps a copy.
void PaintElements(ZelObject surface, ZelObject surfaceRoot, ZelObject root, const PAINTSTRUCT& paint,
                   HRGN clip) {
    ForEachVisible(root, [&](ZelObject element) {
        if (const HRGN covered = Send(element, kNativeGetRegion))
            CombineRgn(clip, clip, covered, RGN_DIFF);
    });
    const Region scratch(CreateRectRgn(0, 0, 0, 0));
    PaintRecord record = {0, 0, paint.rcPaint, clip, ShowsWithin, scratch.get()};
    SelectClipRgn(paint.hdc, clip);
    Send(surface, kSurfaceSetContext, 0, paint.hdc);
    for (const RECT& piece : PiecesOf(clip)) {
        record.area = piece;
        Send(surfaceRoot, kRootPaint, surface, &record);
    }
    // The loop left the last piece here; the elements now get the whole painted rectangle.
    record.area = paint.rcPaint;
    ForEachVisible(root, [&](ZelObject element) { Send(element, kElementPainted, 0, &record); });
    SelectClipRgn(paint.hdc, clip);
    // The context is good only until EndPaint, so the surface must not keep it.
    Send(surface, kSurfaceSetContext, 0, nullptr);
}

} // namespace

void PaintSurfaceWindow(ZelObject surface) {
    const ObjectRef surfaceRoot = ObjectRef::Keep(Send(surface, kSurfaceGetRoot));
    const ObjectRef root = ObjectRef::Keep(Send(surfaceRoot, kRootGetElement));
    const HWND window = Send(surface, kSurfaceGetWindow);
    Send(surface, kSurfaceInvertAgain);
    const Region open(CreateRectRgn(0, 0, 0, 0));
    // Has to be asked before BeginPaint, which empties the update region.
    GetUpdateRgn(window, open.get(), FALSE);
    PAINTSTRUCT paint = {};
    if (!BeginPaint(window, &paint))
        return;
    if (root) {
        PaintElements(surface, surfaceRoot, root, paint, open.get());
    } else {
        RECT client = {};
        GetClientRect(window, &client);
        // A system brush, which isn't to be deleted.
        FillRect(paint.hdc, &client, GetSysColorBrush(COLOR_INACTIVEBORDER));
    }
    EndPaint(window, &paint);
    Send(surface, kSurfaceInvertAgain);
}
