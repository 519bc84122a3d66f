#include "skin/controls/plus/fields/region_element.h"

#include "platform/drawing/device_contexts.h"
#include "platform/drawing/drawing_objects.h"
#include "platform/drawing/regions.h"
#include "platform/drawing/shapes.h"
#include "platform/rects.h"
#include "platform/windows/window_painting.h"
#include "skin/engine/element_calls.h"

static RECT PlaceOf(ZelObject element) {
    return RectAt(SurfacePositionOf(element), SizeOf(element));
}

RegionElement::~RegionElement() {
    if (region_)
        DeleteObject(region_);
}

Word RegionElement::Handle(const Call& call) {
    switch (call.message) {
    case kElementRepaint: {
        const Word answer = call.Base();
        if (const RECT* clip = call.B(kElementRepaint))
            FollowClip(*clip);
        return answer;
    }
    case kElementPainted:
        TellPainted(call.B(kElementPainted));
        return 0;
    case kNativeGetRegion:
        return call.Answer(kNativeGetRegion, region_);
    case kNativeGetContext:
        context_ = GetDC(SurfaceWindowOf(self));
        SelectClipRgn(context_, region_);
        return call.Answer(kNativeGetContext, context_);
    case kNativeReleaseContext:
        ReleaseDC(SurfaceWindowOf(self), std::exchange(context_, nullptr));
        return 0;
    }
    return call.Base();
}

void RegionElement::FollowClip(const RECT& clip) {
    const RECT shown = Intersect(PlaceOf(self), clip);
    if (region_)
        SetRectRgn(region_, shown.left, shown.top, shown.right, shown.bottom);
    else
        region_ = CreateRectRgnIndirect(&shown);
}

void RegionElement::TellPainted(const PaintRecord* painted) {
    if (painted && IsEmpty(Intersect(PlaceOf(self), painted->area)))
        return;
    const ObjectRef kept = ObjectRef::Keep(self);
    int32_t isCovered = 1;
    Notify(self, kNotifyRegionPainted, &isCovered);
    const HWND window = SurfaceWindowOf(self);
    if (isCovered || !window)
        return;
    RECT shown = {};
    GetRgnBox(region_, &shown);
    const HDC context = GetDC(window);
    FillRect(context, &shown, GetStockObject(BLACK_BRUSH));
    ReleaseDC(window, context);
}
