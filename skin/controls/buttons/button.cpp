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
    const KeyRecord* key = call.B(kElementKey);
    const intptr_t pass = call.A(kElementKey);
    if (!key || pass > 1)
        return call.Base();
    if (pass == 0) {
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
        switch (call.A(kElementInput)) {
        case Input::kMove:
            return Drag();
        case Input::kLeftDown: {
            if (const auto* record = call.B(kElementInput).As<const PointerRecord*>()) {
                const POINT own = SurfacePositionOf(self);
                pressPoint = lastPoint = {record->x + own.x, record->y + own.y};
            }
            isHeld = true;
            const Word answer = call.Base();
            Notify(self, kNotifyDragStart);
            return answer;
        }
        case Input::kLeftUp:
        case Input::kDeactivated: {
            isHeld = false;
            const Word answer = call.Base();
            Notify(self, kNotifyDragEnd);
            return answer;
        }
        case Input::kCaptureLost: {
            const Word answer = call.Base();
            if (std::exchange(isHeld, false))
                GiveUpDrag();
            return answer;
        }
        default:
            return call.Base();
        }
    case kLoadProperty:
        switch (call.A(kLoadProperty)) {
        case Tag("hext"):
            return Send(call.B(kLoadProperty), kFileReadInteger, 0, &horizontalSnap);
        case Tag("vext"):
            return Send(call.B(kLoadProperty), kFileReadInteger, 0, &verticalSnap);
        case Tag("drct"):
            return Send(call.B(kLoadProperty), kFileReadInteger, 0, &direction);
        }
        break;
    case kScrollGetSnapDistance:
        return call.A(kScrollGetSnapDistance) ? horizontalSnap : verticalSnap;
    case kScrollSetSnapDistance:
        (call.A(kScrollSetSnapDistance) ? horizontalSnap : verticalSnap) = call.B(kScrollSetSnapDistance);
        return 1;
    }
    return call.Base();
}

void Thumb::GiveUpDrag() {
    POINT notMoved = {};
    Notify(self, kNotifyDrag, &notMoved);
    Notify(self, kNotifyPressEnded);
    Notify(self, kNotifyDragEnd);
}

Word Thumb::Drag() {
    POINT point = {};
    if (!Send(SurfaceOf(self), kSurfaceGetCursorPoint, 0, &point) ||
        (point.x == lastPoint.x && point.y == lastPoint.y))
        return 0;
    lastPoint = point;
    if (Zel0GetGValue(kSlotCapture) != self || !(StateOf(self) & kStatePressed))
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
