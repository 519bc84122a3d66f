/*
 * Turns the sizes of the layout file into actual sizes once loading is done, then freezes the
 * container. At a layout message the children lay themselves out first, and the base class handles
 * both messages afterwards.
 */
#include "skin/controls/plus/window_parts/fit_container.h"

#include "skin/engine/element_calls.h"

Word FitContainer::Handle(const Call& call) {
    if (call.message == kElementLayOut)
        ForEachChild(self, [](ZelObject child, int) { Send(child, kElementLayOut); });
    else if (call.message == kLoaded)
        Freeze();
    return call.Base();
}

void FitContainer::Freeze() {
    const SIZE own = SpecOf(self);
    Send(self, kElementSetActualSize, 0, &own);
    ForEachChild(self, [](ZelObject child, int) {
        const SIZE size = SpecOf(child);
        Send(child, kElementSetActualSize, 0, &size);
        Send(child, kElementSetRequestedSize, 0, &size);
    });
    Send(self, kContainerSetFrozen, 1);
}
