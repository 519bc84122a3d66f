// The elements that have the mouse, the keys or a drag, one for the whole process.
#include "skin/engine/base/slots.h"

#include "platform/windows/focus.h"
#include "platform/windows/input.h"
#include "skin/engine/element_calls.h"

#include <atomic>

namespace {

constexpr int kSlots = 7;

// The elements are held as plain pointers, so a slot keeps nothing alive. They are atomic because
// ForgetInSlots may run on another thread.
std::atomic<ZelObject> slots[kSlots];
GValueCallback changeCallback = nullptr;

constexpr Input kGained[] = {Input::kEnter, Input::kCaptureGained, Input::kFocusGained};
constexpr Input kLost[] = {Input::kLeave, Input::kCaptureLost, Input::kFocusLost};

bool IsSlot(int slot) {
    return slot >= 0 && slot < kSlots;
}

// Slots above kSlotFocus take any element. Up to kSlotFocus an element must be visible and
// enabled, unless it is a menu cell.
bool MayTake(int slot, ZelObject element) {
    return slot > kSlotFocus || IsA(element, kClassMenuCell) ||
           (Send(element, kElementIsVisible) && Send(element, kElementIsEnabled));
}

void TellLoser(int slot) {
    // The reference keeps the loser alive through the callback and the input message. The slot
    // still names it meanwhile; the callers overwrite the slot afterwards.
    ObjectRef old = ObjectRef::Keep(slots[slot]);
    if (!old)
        return;
    if (changeCallback)
        changeCallback(slot, old, 2);
    if (slot <= kSlotFocus)
        Send(old, kElementInput, kLost[slot]);
}

} // namespace

void Zel0SetGValue(int slot, ZelObject element) {
    if (!IsSlot(slot) || slots[slot] == element || (element && !MayTake(slot, element)))
        return;
    ObjectRef kept = ObjectRef::Keep(element);
    TellLoser(slot);
    slots[slot] = element;
    if (!element) {
        // The slot is already empty here, because Windows sends messages from within
        // ReleaseCapture and SetFocus, and their handlers may look at the slots.
        if (slot == kSlotCapture)
            ReleaseCapture();
        else if (slot == kSlotFocus)
            SetFocus(nullptr);
        return;
    }
    if (changeCallback)
        changeCallback(slot, element, 0);
    if (slot == kSlotCapture) {
        ZelObject root = Send(element, kElementGetRoot);
        if (ZelObject surface = Send(root, kRootGetSurface))
            SetCapture(Send(surface, kSurfaceGetWindow));
        if (root)
            Send(element, kElementInput, kGained[slot]);
    } else if (slot == kSlotFocus) {
        Send(element, kElementInput, kGained[slot]);
    }
}

void ClearSlot(int slot) {
    if (!IsSlot(slot) || !slots[slot])
        return;
    TellLoser(slot);
    slots[slot] = nullptr;
}

void ForgetInSlots(ZelObject element) {
    for (std::atomic<ZelObject>& slot : slots) {
        // Set anew for each slot: a failed exchange writes the slot's value into it. The exchange
        // leaves alone a slot that another thread has filled with a different element.
        ZelObject expected = element;
        slot.compare_exchange_strong(expected, nullptr);
    }
}

ZelObject Zel0GetGValue(int slot) {
    return IsSlot(slot) ? slots[slot].load() : nullptr;
}

// The code 1 asks the callback, where 0 tells of a gain and 2 of a loss. An answer of 0 means
// free, and so does having no callback. Whether the slot holds an element plays no part.
int Zel0IsGValueFree(int slot) {
    return !IsSlot(slot) || !changeCallback || changeCallback(slot, nullptr, 1) == 0;
}

GValueCallback Zel0SetCallBack(GValueCallback callback) {
    return changeCallback = callback;
}

GValueCallback Zel0GetCallBack() {
    return changeCallback;
}
