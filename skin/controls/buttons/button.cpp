#include "skin/controls/buttons/button.h"

int Button::ChooseFace(uint32_t state) const {
    if (!Send(self, kElementIsEnabled))
        return kDisabled;
    const bool isFocused = state & kStateFocus;
    if ((state & kStatePressed) && !(state & kStateHovered))
        return isFocused ? kFocusedPressedOutside : kPressedOutside;
    return isFocused ? ByPointer(state, kFocused, kFocusedHovered, kFocusedPressed)
                     : ByPointer(state, kNormal, kHovered, kPressed);
}

Word Button::Handle(const Call& call) {
    switch (call.message) {
    case kElementInput:
        return TakePress(call);
    case kElementKey:
        return TakeKey(call);
    }
    return AnswerOrBase(call);
}

// Enter clicks at once, Space when it is released.
Word Button::TakeKey(const Call& call) {
    const ObjectRef kept = ObjectRef::Keep(self);
    const KeyRecord* key = call.b;
    if (!key || call.a > 1)
        return call.Base();
    if (call.a == 0) {
        const Word isMine = key->event == Input::kKeyDown ? call.Base() : Word(0);
        if (isMine)
            Notify(self, kNotifyClick);
        return isMine;
    }
    if (!HasFocus(self))
        return 0;
    if (key->key == ' ') {
        // A key that went down elsewhere clicks nothing here.
        const bool wasHeld = IsHeldByKey(self);
        const Word answer = PressByKey(call, *key);
        return wasHeld && !IsHeldByKey(self) ? Notify(self, kNotifyClick) : answer;
    }
    if (key->key == '\r')
        return key->event == Input::kKeyDown ? Notify(self, kNotifyClick) : Word(1);
    return call.Base();
}

// ---- Thumb

namespace {

// There is one drag at a time. Both points lie in the surface.
POINT pressPoint;
POINT lastPoint;

} // namespace

Word Thumb::Handle(const Call& call) {
    const ObjectRef kept = ObjectRef::Keep(self);
    switch (call.message) {
    case kElementInput:
        switch (static_cast<Input>(static_cast<intptr_t>(call.a))) {
        case Input::kMove:
            return Drag();
        case Input::kLeftDown: {
            if (const PointerRecord* record = call.b) {
                const POINT own = SurfacePositionOf(self);
                pressPoint = lastPoint = {record->x + own.x, record->y + own.y};
            }
            const Word answer = call.Base();
            Notify(self, kNotifyDragStart);
            return answer;
        }
        case Input::kLeftUp:
        case Input::kDeactivated: {
            const Word answer = call.Base();
            Notify(self, kNotifyDragEnd);
            return answer;
        }
        default:
            return call.Base();
        }
    case kLoadProperty:
        switch (call.a) {
        case Tag("hext"):
            return Send(call.b, kFileReadInteger, 0, &horizontalSnap);
        case Tag("vext"):
            return Send(call.b, kFileReadInteger, 0, &verticalSnap);
        case Tag("drct"):
            return Send(call.b, kFileReadInteger, 0, &direction);
        }
        break;
    case kScrollGetSnapDistance:
        return call.a ? horizontalSnap : verticalSnap;
    case kScrollSetSnapDistance:
        (call.a ? horizontalSnap : verticalSnap) = static_cast<int32_t>(call.b);
        return 1;
    }
    return call.Base();
}

Word Thumb::Drag() {
    POINT point = {};
    if (!Send(SurfaceOf(self), kSurfaceGetCursorPoint, 0, &point) ||
        (point.x == lastPoint.x && point.y == lastPoint.y))
        return 0;
    lastPoint = point;
    if (Zel0GetGValue(kSlotCapture) != self ||
        !(static_cast<uint32_t>(Send(self, kElementGetState)) & kStatePressed))
        return 0;
    const ZelObject bar = Send(self, kElementGetParent);
    const POINT at = SurfacePositionOf(bar);
    const SIZE size = SizeOf(bar);
    const bool isNear = point.x >= at.x - horizontalSnap && point.x <= at.x + size.cx + horizontalSnap &&
                        point.y >= at.y - verticalSnap && point.y <= at.y + size.cy + verticalSnap;
    POINT moved = {};
    if (isNear)
        moved = {point.x - pressPoint.x, point.y - pressPoint.y};
    return Notify(self, kNotifyDrag, &moved);
}
