// Controls whose class is known, and the messages that only such controls take.
#pragma once

#include "skin/engine/element_calls.h"

// Keeps a control of a class (kClassCheckBox, ...). FindControl and FindIn find it by its name, of which the
// layouts say the class.
template <uint32_t kind>
class ControlOf : public ObjectRef {
public:
    ControlOf() = default;
    // For an element that came with a message: null when it is of another class.
    explicit ControlOf(ZelObject element) : ObjectRef(Keep(IsA(element, kind) ? element : nullptr)) {}
};

template <uint32_t kind, class Signature, class Typed = MessageOf<Signature>>
typename Typed::Answer Send(const ControlOf<kind>& control, MessageTo<kind, Signature> message,
                            Passed<typename Typed::A> a = {}, Passed<typename Typed::B> b = {}) {
    return Send<Typed>(control, message, a, b);
}

// It may be of any class. Find it as a control of this one: FindControl<kClassCheckBox>("chck_bold").
template <uint32_t kind, class Signature, class Typed = MessageOf<Signature>>
typename Typed::Answer Send(ZelObject element, MessageTo<kind, Signature> message,
                            Passed<typename Typed::A> a = {}, Passed<typename Typed::B> b = {}) = delete;
