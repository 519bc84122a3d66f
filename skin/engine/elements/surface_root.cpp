// The root collects the elements that asked for a redraw and does them in one go, and keeps the list of what
// there is to draw.
#include "skin/engine/elements/surface_root.h"

#include "skin/engine/base/timers.h"
#include "skin/engine/element_calls.h"

#include <algorithm>

namespace {

// Whether notifications without a handler go to the parents; one switch for the process.
intptr_t bubbling = 0;

} // namespace

void SurfaceRoot::OnCreate() {
    // Gives parts a list from the start; CollectParts later replaces it with a new one.
    parts = ObjectRef::New(kClassPaintList);
}

void SurfaceRoot::OnDestroy() {
    parts.Reset();
    changed.clear();
    // The member is emptied before the message goes out, so a call that comes back into this
    // object meanwhile finds no element. The same holds for the surface below.
    if (ObjectRef old = std::move(element))
        Send(old, kContainerSetRoot, 0, nullptr);
    if (ObjectRef old = std::move(surface))
        Send(old, kSurfaceSetRoot, 0, nullptr);
}

Word SurfaceRoot::Handle(const Call& call) {
    // Handlers called from here may drop the last outside reference to the root; this one keeps it
    // alive until the message is done.
    ObjectRef kept = ObjectRef::Keep(self);
    switch (call.message) {
    case kRootPaintAll:
    case kRootPaint:
        // Both messages carry the same arguments, so those of kRootPaintAll are read through
        // kRootPaint as well.
        Paint(call.message == kRootPaint ? kPaintListPaint : kPaintListPaintAll, call.A(kRootPaint),
              call.B(kRootPaint));
        return 1;
    case kRootGetElement:
        return element.Get();
    case kRootSetElement:
        SetElement(call.B(kRootSetElement));
        return 1;
    case kRootGetSurface:
        return surface.Get();
    case kRootSetSurface:
        SetSurface(call.B(kRootSetSurface));
        return 1;
    case kRootHitTest:
        return HitTest(call.A(kRootHitTest), call.B(kRootHitTest));
    case kRootLoad: {
        // The copy is owned here and SetElement keeps a reference of its own. If nothing could be
        // copied, the present tree stays and the answer is false.
        ObjectRef copy = ObjectRef::Take(Zel0CopyObject(Send(call.B(kRootLoad), kFileGetRoot)));
        if (copy)
            SetElement(copy);
        return copy.Get() != nullptr;
    }
    case kRootRepaintChanged:
        RepaintChanged();
        return 1;
    case kRootPointerEvent:
        return RoutePointer(call.A(kRootPointerEvent), call.B(kRootPointerEvent));
    case kRootSetOrigin:
        // An unchanged origin costs no layout. Without an element the point is not stored either,
        // so a later SetElement places its element at the old origin.
        if (const POINT* wanted = call.B(kRootSetOrigin);
            wanted && element && (wanted->x != origin.x || wanted->y != origin.y)) {
            origin = *wanted;
            Send(element, kElementPlace, 0, &origin);
            Send(element, kElementRelayout);
        }
        return 0;
    case kRootSetBubbling:
        bubbling = call.A(kRootSetBubbling);
        return 0;
    case kRootGetBubbling:
        return bubbling;
    case kRootRequest:
        // Requests add up: a call without a flag does not take back an earlier one. RepaintChanged
        // clears wantsPaint and CollectParts clears wantsParts.
        wantsPaint |= (call.A(kRootRequest) & kRequestPaint) != 0;
        wantsParts |= (call.A(kRootRequest) & kRequestParts) != 0;
        WantTicks(kWantPaint, true);
        return 0;
    case kRootQueueRepaint:
        Queue(call.A(kRootQueueRepaint));
        return 0;
    case kRootUnqueueRepaint:
        Unqueue(call.A(kRootUnqueueRepaint));
        return 0;
    case kLoadProperty:
        if (call.A(kLoadProperty) == kClassContainer) {
            // The properties are read into a new container first, so a failed read leaves the
            // present tree in place.
            ObjectRef loaded = ObjectRef::New(kClassContainer);
            bool read = Send(call.B(kLoadProperty), kFileLoadProperties, 0, loaded.Get());
            if (read)
                SetElement(loaded);
            return read;
        }
        break;
    }
    return call.Base();
}

void SurfaceRoot::SetElement(ZelObject newElement) {
    // Setting the same element again does nothing, so it is neither detached nor placed anew.
    if (element == newElement)
        return;
    if (ObjectRef old = std::move(element)) {
        // Whatever waits inside the old tree is dropped from the queue, or the next pass would
        // redraw elements that no longer belong to this root.
        Unqueue(old);
        Send(old, kContainerSetRoot, 0, nullptr);
    }
    if (newElement) {
        element = ObjectRef::Keep(newElement);
        Send(newElement, kElementMove, nullptr);
        // The element learns its root before it is told of the state change and placed, so what it
        // does in answer can already reach this object.
        Send(newElement, kContainerSetRoot, 0, self);
        Send(newElement, kElementStateChanged);
        Send(newElement, kElementPlace, 0, &origin);
    }
    // The surface is told after the switch is complete, and also when the element was just taken
    // away.
    Send(surface, kSurfaceRootChanged);
}

void SurfaceRoot::SetSurface(ZelObject newSurface) {
    // Null detaches the old surface and leaves the root without one. A new surface is joined
    // first, then the tree is laid out again, and then the surface hears of its root.
    if (surface == newSurface)
        return;
    if (ObjectRef old = std::move(surface))
        Send(old, kSurfaceSetRoot, 0, nullptr);
    if (newSurface) {
        surface = ObjectRef::Keep(newSurface);
        Send(newSurface, kSurfaceSetRoot, 0, self);
        Send(element, kElementRelayout);
        Send(newSurface, kSurfaceRootChanged);
    }
}

// ---- What waits for its redraw

void SurfaceRoot::Queue(ZelObject changedElement) {
    // Keeps the rule that no queued element lies inside another. An element under a queued one
    // adds nothing; otherwise it replaces those queued below it. Queueing a, then its parent, then
    // its sibling b leaves just the parent.
    if (!changedElement || std::ranges::any_of(changed, [&](const ObjectRef& queued) {
            return LiesWithin(changedElement, queued);
        }))
        return;
    std::erase_if(changed, [&](const ObjectRef& queued) { return LiesWithin(queued, changedElement); });
    changed.push_back(ObjectRef::Keep(changedElement));
}

void SurfaceRoot::Unqueue(ZelObject changedElement) {
    // Takes out the element and what lies inside it. A queued ancestor stays, since its redraw is
    // still due.
    std::erase_if(changed, [&](const ObjectRef& queued) { return LiesWithin(queued, changedElement); });
}

void SurfaceRoot::RepaintChanged() {
    // If no paint was requested, the queue is left as it is for a later pass. isPainting stops a
    // handler from starting a second pass inside this one.
    if (!wantsPaint || !element || isPainting)
        return;
    isPainting = true;
    wantsPaint = false; // what handlers ask for from here on comes with the next pass
    // The loop below works on its own list, so handlers may queue elements without disturbing it,
    // and the references keep the taken ones alive.
    std::vector<ObjectRef> taken = std::exchange(changed, {});
    ObjectRef whole = element;
    // With a layout pending anywhere in the tree the whole tree is redrawn, which makes the single
    // entries needless.
    if (Send(whole, kElementGetState) & kStateAnyLayout) {
        Send(whole, kElementRedraw);
    } else {
        for (const ObjectRef& each : taken)
            Send(each, kElementRedraw);
    }
    isPainting = false;
    if (wantsPaint) // a message that was sent meanwhile may have switched the ticks off
        WantTicks(kWantPaint, true);
}

// ---- What there is to draw

void SurfaceRoot::CollectParts() {
    if (!wantsParts)
        return;
    // Cleared before the walk, so that a request made during it leads to another collection at the
    // next paint.
    wantsParts = false;
    parts = ObjectRef::New(kClassPaintList);
    Send(element, kContainerMakeBackground);
    // The callback captures nothing, so the list travels as the walk's void pointer. Each part
    // gets the origin of its element before it is added, and parents come first, so a child's
    // parts follow its parent's in the list.
    NodeWalk walk = {[](ZelObject node, void* list) {
                         POINT position = {};
                         Send(node, kElementGetPartsOrigin, 0, &position);
                         for (int i = 0, count = Send(node, kElementDrawnPartCount); i < count; i++) {
                             ZelObject part = Send(node, kElementGetDrawnPart, 0, i);
                             Send(part, kSetPosition, 0, &position);
                             Send(static_cast<ZelObject>(list), kPaintListAdd, 0, part);
                         }
                         return 1;
                     },
                     parts.Get()};
    Send(element, kContainerWalk, kWalkParentsFirst, &walk);
}

void SurfaceRoot::Paint(MessageOf<void(ZelObject surface, PaintRecord* record)> paint, ZelObject target,
                        PaintRecord* record) {
    // An invisible tree returns before CollectParts, so a pending request for parts survives until
    // the tree can be painted.
    if (!record || !Send(element, kElementIsVisible))
        return;
    CollectParts();
    Send(parts, paint, target, record);
}

ZelObject SurfaceRoot::HitTest(int kind, const POINT* point) {
    if (!element || !point)
        return nullptr;
    POINT position = {};
    Send(element, kGetPosition, 0, &position);
    // The element expects a point relative to itself: with the element at x = 5, a point at x = 60
    // is sent as 55.
    POINT local = {point->x - position.x, point->y - position.y};
    const ObjectRef asked = element;
    const ZelObject hit = Send(asked, kElementHitTest, kind, &local);
    // Hit testing may run handlers that replace the tree. A hit from the old tree is then
    // discarded, and asked has kept that tree alive until here.
    return asked == element ? hit : nullptr;
}
