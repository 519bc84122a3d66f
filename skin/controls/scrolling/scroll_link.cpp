/*
 * Carries scroll positions both ways between a pane and its two bars. A bar that moves calls
 * HandleBar, which reads both bars and asks the pane to scroll; ranges, positions and visibility
 * come back to the bars through Handle. The pane is held as a plain pointer, so it has to be
 * cleared with kLinkSetPane before the pane goes away.
 */
#include "skin/controls/scrolling/scroll_link.h"

void ScrollLink::OnDestroy() {
    // Cleared first, so that a notification arriving while the bars are let go finds no pane to
    // scroll.
    pane = nullptr;
    SetBar(horizontal, nullptr);
    SetBar(vertical, nullptr);
}

Word ScrollLink::Handle(const Call& call) {
    switch (call.message) {
    case kLinkSetPositions:
        if (const POINT* position = call.B(kLinkSetPositions)) {
            Send(horizontal.bar, kScrollSetPosition, position->x);
            Send(vertical.bar, kScrollSetPosition, position->y);
        }
        return 0;
    case kLinkSetInfo: {
        const ZelObject bar = BarOf(call.A(kLinkSetInfo)).bar;
        const ScrollInfo* wanted = call.B(kLinkSetInfo);
        if (!bar || !wanted)
            return 0;
        Send(bar, kScrollSetInfo, 0, wanted);
        // The wish may fill only some fields, so the range is read back from the bar: a page of
        // 300 in a maximum of 900 enables it, 300 in 300 does not.
        ScrollInfo info;
        Send(bar, kScrollGetInfo, 0, &info);
        Send(bar, kElementSetEnabled, info.page < info.maximum);
        return 1;
    }
    case kLinkSetPane:
        pane = call.B(kLinkSetPane);
        return 0;
    case kLinkGetPane:
        return pane;
    case kLinkShowBar:
        Show(BarOf(call.A(kLinkShowBar)), call.B(kLinkShowBar));
        return 0;
    case kLinkSetHorizontalBar:
        SetBar(horizontal, call.B(kLinkSetHorizontalBar));
        return 0;
    case kLinkSetVerticalBar:
        SetBar(vertical, call.B(kLinkSetVerticalBar));
        return 0;
    case kLinkSetCorner:
        corner = ObjectRef::Keep(call.B(kLinkSetCorner));
        return 0;
    case kLinkSetHorizontalPlace:
        horizontal.place = ObjectRef::Keep(call.B(kLinkSetHorizontalPlace));
        return 0;
    case kLinkSetVerticalPlace:
        vertical.place = ObjectRef::Keep(call.B(kLinkSetVerticalPlace));
        return 0;
    case kLinkIsBarShown: {
        const ZelObject bar = BarOf(call.A(kLinkIsBarShown)).bar;
        if (int32_t* out = call.B(kLinkIsBarShown); out && bar)
            *out = Send(bar, kElementIsVisible);
        return bar != nullptr;
    }
    }
    return call.Base();
}

void ScrollLink::SetBar(Bar& place, ZelObject bar) {
    // The old bar loses its handler before the new one gets it, so setting the same bar again
    // leaves it connected.
    const ObjectRef old = std::exchange(place.bar, ObjectRef::Keep(bar));
    Send(old, kElementSetHandler);
    Send(bar, kElementSetHandler, HandleBar, self);
}

void ScrollLink::Show(Bar& bar, bool on) {
    Send(bar.bar, kElementSetVisible, on);
    Send(bar.place, kElementSetVisible, on);
    Send(corner, kElementSetVisible,
         Send(horizontal.bar, kElementIsVisible) && Send(vertical.bar, kElementIsVisible));
}

intptr_t ScrollLink::HandleBar(ZelObject, uint32_t code, intptr_t, intptr_t user) {
    const ObjectRef kept = ObjectRef::Keep(reinterpret_cast<ZelObject>(user));
    const ScrollLink* link = Of(kept);
    if (link && link->pane &&
        (code == kNotifyScrolled || code == kNotifyScrollEnded || code == kNotifyDrag)) {
        // Both positions go along although one bar moved, since the pane takes a whole point.
        POINT position = {Send(link->horizontal.bar, kScrollGetPosition),
                          Send(link->vertical.bar, kScrollGetPosition)};
        Send(link->pane, kPaneScroll, 0, &position);
    }
    return 0;
}
