/*
 * Each edit restarts a timer on the edit field, and when it runs out Flush() passes the text to
 * the callback, unless the waiting flag says that no edit is left to report.
 */
#include "app/result/frame/typing.h"

#include "app/shell/windows/elements.h"
#include "platform/windows/focus.h"

TypingField::TypingField(CSkinEventTarget& owner, ControlNameOf<kClassEditField> name,
                         std::function<void(const std::u16string&)> typed)
    : field_(owner.FindControl(name)), typed_(std::move(typed)) {
    constexpr int kRest = 5; // sixtieths of a second
    owner.BindAction(name, kNotifyEditChanged, [this] {
        Send(field_, kTimerStop);
        Send(field_, kTimerStart, kRest);
        isWaiting_ = true;
    });
    owner.BindAction(name, kNotifyTimer, [this] { Flush(); });
}

TypingField::~TypingField() {
    StopWaiting();
    Send(field_, kElementSetHandler);
}

HWND TypingField::Box() const {
    return Send(field_, kEditGetWindow);
}

void TypingField::SetText(const std::u16string& text) {
    SetElementText(field_, text);
    // Comes last, to cancel a wait that setting the text may have started.
    StopWaiting();
}

void TypingField::Flush() {
    if (!isWaiting_)
        return;
    // Before the callback, so that a Flush() from within it finds nothing waiting.
    StopWaiting();
    typed_(GetElementText(field_));
}

void TypingField::Focus() {
    Zel0SetGValue(kSlotFocus, field_);
    SetFocus(Box());
}

void TypingField::StopWaiting() {
    Send(field_, kTimerStop);
    isWaiting_ = false;
}
