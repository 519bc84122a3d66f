// Sizes, places and visibility of an element, how its changes ask for a new layout, and its part in
// repainting.
#include "skin/engine/elements/element.h"

#include "skin/engine/base/configuration.h"
#include "skin/engine/base/node.h"
#include "skin/engine/element_calls.h"

#include <algorithm>

namespace {

// Shadows and glows lie outside the element: their insets are negative.
RECT WithOverhang(const RECT& r, const RECT& insets) {
    // A left inset of -5 moves an edge at 10 to 5, and a right inset of -5 moves an edge at 100 to
    // 105. Positive insets count as 0 and never shrink the rectangle.
    return {r.left + std::min(insets.left, 0), r.top + std::min(insets.top, 0),
            r.right - std::min(insets.right, 0), r.bottom - std::min(insets.bottom, 0)};
}

} // namespace

SIZE Element::Limited(SIZE wanted) const {
    // Each axis is limited on its own: a maximum of 100 by 0 turns 150 by 80 into 100 by 80.
    return {maximum.cx > 0 ? std::min(wanted.cx, maximum.cx) : wanted.cx,
            maximum.cy > 0 ? std::min(wanted.cy, maximum.cy) : wanted.cy};
}

void Element::SetRequested(SIZE wanted) {
    requested = Limited(wanted);
}

void Element::SetSize(SIZE wanted) {
    size = Limited(wanted);
    // The parts get the limited size, not the wanted one, so they always match the element.
    for (int i = 0, count = PartCount(); i < count; i++)
        Send(Part(i), kSetSize, 0, &size);
}

// The result is cached, with -1 as the mark for not measured yet; `again` forces a new
// measurement. Without a root nothing is measured, and the caller gets the old value, which may
// still be -1.
void Element::GetPreferred(bool again, SIZE* out) {
    if ((again || preferred.cx == -1) && Send(self, kElementGetRoot)) {
        SIZE content = {};
        LONG height = Send(self, kMeasure, 0, &content);
        // The measurement returns the height as its answer and leaves the width in content.cy,
        // hence the odd pairing.
        preferred = {std::max(minimum.cx, content.cy), std::max(minimum.cy, height)};
    }
    if (out)
        *out = preferred;
}

// Measures at the requested width, puts width and height into their usual order, and lets
// kElementFinishSize decide the final size.
Word Element::LayOut() {
    SIZE content = {};
    LONG height = Send(self, kMeasure, requested.cx, &content);
    content = {content.cy, height};
    return Send(self, kElementFinishSize, 0, &content);
}

Word Element::FinishSize(bool leaveParts, const SIZE* content) {
    if (!content)
        return 0;
    // Content decides the width whenever the mode is fit, but the height only if none was
    // requested. With a minimum height of 20, content of 15 and a request of 0, the height becomes
    // 20.
    SIZE wanted = {widthMode == kSizeFit ? std::max(minimum.cx, content->cx) : requested.cx, requested.cy};
    if (!wanted.cy && heightMode == kSizeFit)
        wanted.cy = std::max(minimum.cy, content->cy);
    wanted = Limited(wanted);
    // An element that needs a layout counts as changed even at the same size, so its parts are
    // told again.
    bool changed = wanted.cx != size.cx || wanted.cy != size.cy || NeedsLayout();
    size = wanted;
    if (changed && !leaveParts)
        for (int i = 0, count = PartCount(); i < count; i++)
            Send(Part(i), kSetSize, 0, &size);
    return changed;
}

void Element::GetSurfacePosition(POINT* out) {
    *out = {};
    for (const Element* at = this; at; at = at->Parent()) {
        out->x += at->position.x;
        out->y += at->position.y;
    }
}

Word Element::GetBounds(RECT* out) {
    if (!out)
        return 0;
    POINT at = {};
    GetSurfacePosition(&at);
    *out = {at.x, at.y, at.x + size.cx, at.y + size.cy};
    return 1;
}

bool Element::IsInside(int kind, const POINT* point) const {
    // Every kind other than kHitVisible also needs the element to be enabled. The point is
    // relative to the element, and a region, where there is one, replaces the rectangle test.
    uint32_t needed = kind == kHitVisible ? kStateVisible : kStateVisible | kStateEnabled;
    if (!point || (state & needed) != needed || point->x < 0 || point->y < 0)
        return false;
    if (region)
        return PtInRegion(region.Get(), point->x, point->y);
    return point->x < size.cx && point->y < size.cy;
}

// Takes the smallest inset of all parts on each side: left insets of -3 and 2 give -3. The first
// answer overwrites whatever `out` held; if no part answers, `out` is left alone and the result is
// 0.
Word Element::GetEffectiveInsets(RECT* out) {
    bool any = false;
    for (int i = 0, count = PartCount(); out && i < count; i++) {
        RECT insets = {};
        if (!Send(Part(i), kGetEffectiveInsets, 0, &insets))
            continue;
        if (!any)
            *out = insets;
        *out = {std::min(out->left, insets.left), std::min(out->top, insets.top),
                std::min(out->right, insets.right), std::min(out->bottom, insets.bottom)};
        any = true;
    }
    return any;
}

// ---- Visible and enabled

Element* Element::Parent() const {
    return Of(Node::Of(self)->parent);
}

bool Element::HasWithAncestors(uint32_t bit) {
    for (const Element* at = this; at; at = at->Parent())
        if (!(at->state & bit))
            return false;
    return true;
}

void Element::ChangeState(uint32_t mask, bool on) {
    uint32_t before = state;
    state = on ? state | mask : state & ~mask;
    // The message carries the old state and is sent after the change, so a receiver can compare
    // the two.
    Send(self, kElementStateChanged, before);
}

namespace {

// What is hidden or disabled lets go of the mouse and the keys, with everything in it. Whoever hears of that
// may take elements away: the caller holds this one, and the walk its children.
void LetGo(ZelObject element) {
    // A slot is emptied only if it holds this very element; the recursion below deals with those
    // that hold a descendant.
    for (int slot : {kSlotCapture, kSlotHover, kSlotFocus, kSlotDrag})
        if (Zel0GetGValue(slot) == element)
            Zel0SetGValue(slot, nullptr);
    if (Element* part = Element::Of(element))
        part->state &= ~kStatePressed;
    NodeList::Walk walk(Node::Of(element)->children);
    while (ZelObject child = walk.Next())
        if (Element::Of(child))
            LetGo(child);
}

} // namespace

// Compares `on` with what the element reports, not with its own bit, so a change that has no
// effect asks for no layout. The bit is stored in either case, and the answer is the reported
// state afterwards, which may differ from `on`.
Word Element::SetShown(uint32_t bit, bool on) {
    ObjectRef kept = ObjectRef::Keep(self);
    // Taken before LetGo clears the pressed bit, so the last notice below carries the state from
    // before the call.
    uint32_t before = state;
    Message isShown = bit == kStateVisible ? kElementIsVisible : kElementIsEnabled;
    bool changes = on != Send(self, isShown);
    if (changes) {
        if (!on)
            LetGo(self);
        ZelObject parent = Send(self, kElementGetParent);
        // The parent is asked because its other children may have to move; an element without a
        // parent lays itself out.
        Send(parent ? parent : self, kElementRelayout);
    }
    ChangeState(bit, on);
    if (changes)
        Send(self, kElementStateChanged, before);
    return Send(self, isShown);
}

// ---- Asking for a layout

namespace {

// True if the content can alter the element's own size, which then concerns its parent. A layout
// boundary above 0 stops this even in fit mode.
bool ChangesSize(ZelObject element) {
    return Send(element, kContainerGetLayoutBoundary) <= 0 &&
           (Send(element, kElementGetWidthMode) == kSizeFit ||
            Send(element, kElementGetHeightMode) == kSizeFit);
}

bool IsInPanel(ZelObject element) {
    return IsA(Send(element, kElementGetParent), kClassCallbackPanel);
}

// Tells the ancestors that something below them changed, up to the one that settles it.
void MarkAncestors(ZelObject element) {
    // The ancestor that settles the change is marked too, before the walk stops, and it alone is
    // queued for repainting. If every ancestor passes the change on, nothing is queued here.
    for (ZelObject at = Send(element, kElementGetParent); at; at = Send(at, kElementGetParent)) {
        if (Element* ancestor = Element::Of(at))
            ancestor->state |= kStateChildLayout;
        bool passesOn = Send(at, kElementGetLayoutKind) == kLayoutOverlayCell || IsInPanel(at) ||
                        ChangesSize(at) ||
                        (!ConfiguredValue(kConfigLocalLayout) && Send(at, kContainerGetLayoutBoundary) <= 0);
        if (!passesOn) {
            Send(Send(at, kElementGetRoot), kRootQueueRepaint, at);
            return;
        }
    }
}

} // namespace

// The own bit counts for this element alone, while the tree bit of any ancestor counts for
// everything below it.
bool Element::NeedsLayout() {
    if (state & kStateOwnLayout)
        return true;
    for (const Element* at = this; at; at = at->Parent())
        if (at->state & kStateTreeLayout)
            return true;
    return false;
}

void Element::LayoutChanged() {
    state |= kStateOwnLayout;
    ZelObject root = Send(self, kElementGetRoot);
    // The change stays local only if local layout is configured and the element neither fits its
    // content, lies in a callback panel, nor is an overlay cell.
    bool goesUp = !ConfiguredValue(kConfigLocalLayout) || ChangesSize(self) || IsInPanel(self) ||
                  Send(self, kElementGetLayoutKind) == kLayoutOverlayCell;
    if (goesUp)
        MarkAncestors(self);
    else if (Send(self, kElementGetParent))
        Send(root, kRootQueueRepaint, self);
    Send(root, kRootRequest, kRequestPaint);
}

void Element::Relayout() {
    // Unlike LayoutChanged, this also sets the tree bit, so all descendants need a layout, and it
    // goes to the ancestors in every case.
    state |= kStateOwnLayout | kStateTreeLayout;
    MarkAncestors(self);
    Send(Send(self, kElementGetRoot), kRootRequest, kRequestPaint | kRequestParts);
}

// ---- Repainting

void Element::Redraw() {
    // A handler that asks for a redraw during the layout or the repaint below returns here instead
    // of recursing without end.
    if (state & kStateRedrawing)
        return;
    ObjectRef kept = ObjectRef::Keep(self);
    state |= kStateRedrawing;
    // The layout has to precede the repaint, which uses the new size and clears the layout bits at
    // its end.
    Send(self, kElementLayOut);
    Send(self, kElementRepaint);
    state &= ~kStateRedrawing;
}

// A clip comes from the parent's repaint and is already cut to the ancestors; without one, the
// ancestors are walked here. The reference keeps the element alive while handlers run, since its
// fields are used to the end.
void Element::Repaint(const RECT* clip) {
    ObjectRef kept = ObjectRef::Keep(self);
    RECT bounds;
    GetBounds(&bounds);
    RECT shown = bounds;
    bool isClipped = clip != nullptr;
    if (clip)
        shown = *clip;
    for (ZelObject at = clip ? nullptr : Send(self, kElementGetParent); at;
         at = Send(at, kElementGetParent)) {
        RECT ancestor;
        if (!Send(at, kElementGetBounds, 0, &ancestor))
            continue;
        // The first ancestor replaces the element's own bounds instead of being intersected with
        // them, so that shadows outside the element are not cut off.
        shown = isClipped ? Intersect(shown, ancestor) : ancestor;
        isClipped = true;
    }
    auto cut = [&](const RECT& r) { return isClipped ? Intersect(r, shown) : r; };

    // Handlers get the area relative to the element: bounds from 100 to 200 across, cut at 150,
    // are reported as 0 to 50.
    RECT changed = Moved(cut(bounds), -bounds.left, -bounds.top);
    ::Notify(self, kNotifyRepaint, &changed);

    RECT insets = {};
    Send(self, kGetEffectiveInsets, 0, &insets);
    bool isVisible = Send(self, kElementIsVisible);
    // A hidden element has an empty rectangle now, which differs from what it last painted, so its
    // old area is invalidated.
    RECT now = isVisible ? cut(WithOverhang(bounds, insets)) : RECT{};
    if (NeedsLayout() || !AreEqual(now, painted)) {
        ZelObject surface = SurfaceOf(self);
        if (!IsEmpty(painted))
            Send(surface, kSurfaceInvalidate, 0, &painted);
        // If the rectangle is the same as before, the call above has covered it already.
        if (!AreEqual(now, painted) && !IsEmpty(now))
            Send(surface, kSurfaceInvalidate, 0, &now);
        painted = now;
    }

    RECT partsBounds;
    if (int count = PartCount(); count && Send(self, kElementGetVisibleBounds, 0, &partsBounds)) {
        POINT origin = {};
        Send(self, kElementGetPartsOrigin, 0, &origin);
        // The parts count from their own origin, so the cut rectangle is moved from surface
        // coordinates to theirs.
        RECT visible = Moved(cut(WithOverhang(partsBounds, insets)), -origin.x, -origin.y);
        for (int i = 0; i < count; i++)
            Send(Part(i), kLookShow, 0, &visible);
    }

    RECT childClip = shown;
    RECT own;
    // An element that reports no bounds hands on the clip it has, so its children are cut by the
    // ancestors only.
    if (Send(self, kElementGetBounds, 0, &own))
        childClip = cut(own);
    for (int i = 0; const ObjectRef child = ObjectRef::Keep(Send(self, kNodeGetChild, i)); i++)
        Send(child, kElementRepaint, 0, &childClip);
    // Cleared after the children, because their NeedsLayout looks up to this element's tree bit.
    state &= ~kStateAnyLayout;
}
