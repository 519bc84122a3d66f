// An edit field whose text goes into the picture while it is typed: not with every letter, but at each short
// rest.
#pragma once

#include "app/shell/windows/event_target.h"
#include "skin/controls/plus/fields.h"

#include <string>

class TypingField {
public:
    // `typed` may also hear of a text that it knows.
    TypingField(CSkinEventTarget& owner, ControlNameOf<kClassEditField> name,
                std::function<void(const std::u16string&)> typed);
    TypingField(const TypingField&) = delete;
    TypingField& operator=(const TypingField&) = delete;
    ~TypingField();

    const ControlOf<kClassEditField>& Element() const { return field_; }
    HWND Box() const;
    // Nobody hears of this one.
    void SetText(const std::u16string& text);
    // Hands on the last letters now, if they are still waiting.
    void Flush();
    void Focus();

private:
    void StopWaiting();

    ControlOf<kClassEditField> field_;
    std::function<void(const std::u16string&)> typed_;
    bool isWaiting_ = false;
};
