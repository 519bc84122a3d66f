// Private: what buttons, check boxes and radio buttons do alike with the mouse. A press takes the mouse until
// the button is released, the window loses the activation, or somebody else takes the mouse.
#pragma once

#include "skin/controls/controls.h"
#include "skin/controls/faces/faces.h"

// Answers kElementInput. `click` runs when the press ends as a click, before anybody hears of it.
Word TakePress(const Call& call, void (*click)(ZelObject control) = nullptr);

template <class Part, uint32_t id>
struct PressControl : FaceControl<Part, id> {
    Word AnswerOrBase(const Call& call) {
        switch (call.message) {
        case kElementTriggerPresentState:
            this->faces.TriggerPresentState(this->self);
            return 0;
        case kTextHasMnemonic:
            return 1;
        }
        return FaceControl<Part, id>::AnswerOrBase(call);
    }
};

// ---- Keys

inline bool HasFocus(ZelObject element) {
    return Zel0GetGValue(kSlotFocus) == element;
}

inline bool IsPressKey(const KeyRecord& key) {
    return key.key == ' ' || key.key == '\r';
}

// Hands a key to the element as its kElementInput. Answers what that does.
inline Word PressByKey(const Call& call, const KeyRecord& key) {
    return call.base(call.self, kElementInput.group, kElementInput.code, static_cast<intptr_t>(key.event),
                     reinterpret_cast<intptr_t>(&key));
}

inline bool IsHeldByKey(ZelObject element) {
    return Send(element, kElementGetState) & kStateKeyPressed;
}
