// Zooming a view about a point, and dragging its picture with the mouse.
#include "ops/frame/operation.h"
#include "ops/geometry/geometry.h"
#include "platform/numbers.h"
#include "platform/windows/messages.h"
#include "platform/windows/window_painting.h"

using namespace ops;

namespace {

// There is one mouse, and one thread that hears of it.
struct {
    // Set only by a move with the button down, so that a plain click does not pan on release.
    bool isOn = false, hasMoved = false;
    POINT last{};
} drag;

// Along one axis. A step beyond the start is not made at all; one beyond the end stops there.
int32_t Scrolled(int32_t origin, int32_t step, int32_t pictureSize, ZoomFactor zoom, int32_t viewSize) {
    // The product is taken in 64 bits, since size times numerator can exceed 32. A side of 1000 at
    // 2:1 in a view of 600 can scroll to 1400.
    const int64_t most = int64_t{pictureSize} * zoom.numerator / zoom.denominator - viewSize;
    const int64_t wanted = int64_t{origin} + step;
    return most < 0 || wanted < 0 ? origin : ToInt(std::min(wanted, most));
}

void PanTo(ZelView* view, POINT mouse) {
    // The position is taken over even if the view cannot pan, so the next step starts from here.
    const POINT last = std::exchange(drag.last, mouse);
    const auto zoom = PropertyOf(view, kViewZoom);
    if (zoom.denominator == 0)
        return;
    const auto origin = PropertyOf(view, kViewScroll);
    const auto rect = PropertyOf(view, kViewRect);
    const auto picture = PropertyOf(view, kViewPicture);
    SetPropertyOf(
        view, kViewScroll,
        POINT{
            Scrolled(origin.x, last.x - mouse.x, PropertyOf(picture, kPictureWidth), zoom, WidthOf(rect)),
            Scrolled(origin.y, last.y - mouse.y, PropertyOf(picture, kPictureHeight), zoom, HeightOf(rect))});
    if (HWND window = PropertyOf(view, kViewWindow))
        InvalidateRect(window, nullptr, 1);
}

} // namespace

int32_t zopZoomView(ZelView* view, const ZoomFactor* zoom, const POINT* anchor) {
    const auto old = PropertyOf(view, kViewZoom);
    // Both zooms are divided either way round below, so no part may be zero. Such calls change
    // nothing, yet still return 1.
    if (!zoom || !zoom->numerator || !zoom->denominator || !old.numerator || !old.denominator ||
        (zoom->numerator == old.numerator && zoom->denominator == old.denominator))
        return 1;
    const auto origin = PropertyOf(view, kViewScroll);
    SetPropertyOf(view, kViewZoom, *zoom);
    if (anchor) {
        // Pixels of the picture for one of the view.
        const double before = double(old.denominator) / old.numerator;
        const double after = double(zoom->denominator) / zoom->numerator;
        // Keeps the picture point under the anchor: before * (at + scrolled) = after * (at +
        // result). From 1:1 to 2:1 with the anchor at 100 and a scroll of 50, the result is 200,
        // and both sides are 150.
        const auto kept = [&](int32_t at, int32_t scrolled) {
            return ToInt(((before - after) * at + before * scrolled) / after);
        };
        SetPropertyOf(view, kViewScroll, POINT{kept(anchor->x, origin.x), kept(anchor->y, origin.y)});
    }
    return 1;
}

int32_t zopPanProc(ZelView* view, uint32_t message, uintptr_t, intptr_t position) {
    const POINT mouse{static_cast<uint16_t>(position), static_cast<uint16_t>(position >> 16)};
    bool pans = false;
    switch (message) {
    case WM_LBUTTONDOWN:
        drag.isOn = true;
        drag.last = mouse;
        break;
    case WM_MOUSEMOVE:
        pans = drag.hasMoved = drag.isOn;
        break;
    case WM_LBUTTONUP:
        // Must be read before the next line clears both flags.
        pans = drag.isOn && drag.hasMoved;
        drag.isOn = drag.hasMoved = false;
        break;
    }
    if (pans)
        PanTo(view, mouse);
    return pans;
}
