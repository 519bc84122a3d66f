// Private: a text of the skin.
#pragma once

#include "skin/engine/messages.h"
#include "skin/surface/images/text/shared_text.h"

struct StringObject : ZelClass<StringObject, kClassString> {
    SharedText text; // null: none

    Word Handle(const Call& call);

private:
    void Set(std::u16string_view newText) { text = ShareText(newText.substr(0, newText.find(u'\0'))); }
    size_t GetAnsi(intptr_t size, char* buffer) const;
    size_t Get(intptr_t size, char16_t* buffer) const;
    void SetEncoded(const EncodedText& source);
    intptr_t GetEncoded(const EncodedText& target) const;
    intptr_t Find(intptr_t start, ZelObject other) const;
    bool Replace(intptr_t position, intptr_t count, ZelObject other);
};

// The text of a string, or of what answers for one; null when there is none.
inline const char16_t* TextOf(ZelObject object) {
    return Send(object, kTextPeek);
}

ObjectRef NewString(std::u16string_view text);
