// A key goes to the element that has the focus, to the accelerators of the whole tree, and to the focus
// groups that move the focus; in which order, the modifiers decide.
#include "skin/surface/event_pump.h"

#include "platform/windows/input.h"
#include "skin/surface/surface_object.h"

namespace {

constexpr uint32_t kAccelerators = 0;
constexpr uint32_t kFocusElement = 1;
constexpr uint32_t kFocusGroups = 2;

struct Way {
    uint16_t modifiers;
    uint32_t pass;
};

constexpr Way kWays[] = {
    {kModifierCtrl | kModifierAlt | kModifierShift, kAccelerators},
    {kModifierCtrl | kModifierShift, kAccelerators},
    {kModifierCtrl | kModifierAlt, kAccelerators},
    {kModifierCtrl, kAccelerators},
    {kModifierAlt | kModifierShift, kAccelerators},
    {kModifierAlt, kAccelerators},
    {0, kFocusElement},
    {kModifierShift, kFocusElement},
    {kModifierCtrl, kFocusElement},
    {kModifierCtrl | kModifierShift, kFocusElement},
    {kModifierShift, kAccelerators},
    {0, kAccelerators},
    {kModifierShift, kFocusGroups},
    {0, kFocusGroups},
};

KeyRecord RecordOf(const MSG& message) {
    constexpr LPARAM kWasDown = 1 << 30;
    constexpr LPARAM kWithAlt = 1 << 29;
    KeyRecord record = {};
    record.key = static_cast<uint16_t>(message.wParam);
    const bool isDown = message.message == WM_KEYDOWN || message.message == WM_SYSKEYDOWN;
    if (!isDown)
        record.event = Input::kKeyUp;
    else if (message.message == WM_KEYDOWN && (message.lParam & kWasDown))
        record.event = Input::kKeyRepeated;
    else
        record.event = Input::kKeyDown;
    if (message.lParam & kWithAlt)
        record.modifiers |= kModifierAlt;
    if (message.message != WM_SYSKEYUP) {
        if (GetKeyState(VK_CONTROL) < 0)
            record.modifiers |= kModifierCtrl;
        if (GetKeyState(VK_SHIFT) < 0)
            record.modifiers |= kModifierShift;
    }
    record.backward = record.modifiers != 0;
    return record;
}

bool Try(uint32_t pass, KeyRecord& record) {
    record.pass = pass;
    if (pass == kAccelerators) {
        OfferToAccelerators(record.root, record);
        return false; // the way goes on to the groups even when an accelerator took the key
    }
    ObjectRef element = ObjectRef::Keep(Zel0GetGValue(kSlotFocus));
    if (pass == kFocusGroups)
        if (ZelObject parent = Send(element, kElementGetFocusParent))
            element = ObjectRef::Keep(parent);
    return Send(element, kElementKey, pass, &record);
}

} // namespace

void FoldBackwardKey(KeyRecord& record) {
    constexpr uint16_t kPairs[][2] = {
        {VK_PRIOR, VK_NEXT}, {VK_HOME, VK_END}, {VK_LEFT, VK_RIGHT}, {VK_UP, VK_DOWN}};
    for (const auto& [backward, forward] : kPairs)
        if (record.key == backward) {
            record.key = forward;
            record.backward = 1;
            return;
        }
}

bool OfferToAccelerators(ZelObject element, KeyRecord key) {
    while (const ZelObject parent = Send(element, kElementGetParent))
        element = parent;
    const ObjectRef root = ObjectRef::Keep(element);
    key.root = root;
    key.result = 0;
    NodeWalk walk = {[](ZelObject each, void* user) {
                         auto& record = *static_cast<KeyRecord*>(user);
                         record.result = Send(each, kElementKey, kAccelerators, &record);
                         return record.result == 0 ? 1 : 0;
                     },
                     &key};
    Send(root, kContainerWalk, kWalkParentsFirst, &walk);
    return key.result != 0;
}

bool RouteKey(const MSG& message, ZelObject target) {
    // Something was done with this Alt, so no menu bar may take its release for a call.
    if (message.message == WM_KEYUP && message.wParam == VK_MENU)
        return false;
    const ObjectRef surface = ObjectRef::Keep(target);
    const ObjectRef surfaceRoot = ObjectRef::Keep(Send(surface, kSurfaceGetRoot));
    const ObjectRef root = ObjectRef::Keep(Send(surfaceRoot, kRootGetElement));
    KeyRecord record = RecordOf(message);
    record.root = root;
    const uint16_t modifiers = record.modifiers;
    for (const Way& way : kWays) {
        if (way.modifiers != modifiers)
            continue;
        if (way.pass == kFocusGroups)
            FoldBackwardKey(record);
        if (Try(way.pass, record))
            return true;
    }
    return false;
}
