// The element's life.
#include "skin/engine/elements/element.h"

#include "skin/engine/base/element_links.h"
#include "skin/engine/base/element_registry.h"
#include "skin/engine/base/slots.h"
#include "skin/engine/base/timers.h"

// A copy looks like its source and is in nobody's hands: no handler, no listeners, no state of the mouse.
Element::Element(const Element& other)
    : ZelClass(other), source(other.source),
      state(other.state & (kStateVisible | kStateEnabled | kStateOwnLayout)), widthMode(other.widthMode),
      heightMode(other.heightMode), spec(other.spec), minimum(other.minimum), maximum(other.maximum),
      alignment(other.alignment), priority(other.priority), position(other.position),
      layoutPosition(other.layoutPosition), size(other.size), requested(other.requested),
      tooltip(other.tooltip), tooltipTiming(other.tooltipTiming), tooltipIsLinked(other.tooltipIsLinked),
      cutsText(other.cutsText), lineBreak(other.lineBreak), key(other.key), keyModifiers(other.keyModifiers),
      focusGroup(other.focusGroup), takesFocus(other.takesFocus), cursorId(other.cursorId),
      cursorName(other.cursorName), region(other.region), fadeName(other.fadeName),
      startedAnimations(other.startedAnimations), stoppedAnimations(other.stoppedAnimations) {}

// The bit in state goes along with the registry entry: it is set after entering and cleared after
// leaving, so the two must be changed together.
void Element::OnCreate() {
    EnterRegistry(self);
    state |= kStateRegistered;
}

// The copy constructor leaves the registered bit out, so a copy has to enter the registry under
// its own object, just like a new element.
void Element::OnCopy(ZelObject) {
    OnCreate();
}

// Undoes OnCreate last: the slots, the tooltip client and the timers are dealt with while the
// element is still registered. Timers are stopped only if hasTimer says that there may be some.
void Element::OnDestroy() {
    ForgetInSlots(self);
    ForgetDestroyed(self);
    tooltipClient.Reset();
    if (hasTimer)
        StopAllTimers(self);
    LeaveRegistry(self);
    state &= ~kStateRegistered;
}
