// Private: names and numbers on their way from and to the caller's buffers.
#pragma once

#include "platform/system/text.h"
#include "print/print.h"

namespace printdesk {

// Null counts as empty.
inline std::u16string_view NameOf(const WCHAR* text) {
    return text ? text : u"";
}

// Into a buffer of kPrintNameSize units, which it answers. The buffer may be null, or the name itself.
inline WCHAR* CopyName(WCHAR* buffer, std::u16string_view name) {
    if (buffer)
        CopyText(buffer, kPrintNameSize, name);
    return buffer;
}

// What a field of so many units holds of a name.
inline std::u16string Fitted(std::u16string_view name, size_t fieldSize = kPrintNameSize) {
    std::u16string field(fieldSize, 0);
    CopyText(field.data(), fieldSize, name);
    return field.c_str();
}

// The text in a field that may lack its final zero.
inline std::u16string_view TextInField(const WCHAR* field, size_t fieldSize) {
    const std::u16string_view text(field, fieldSize - 1);
    return text.substr(0, text.find(u'\0'));
}

// False, and nothing is written, unless both are there.
inline bool GiveBoth(SIZE pair, int32_t* first, int32_t* second) {
    if (!first || !second)
        return false;
    *first = pair.cx;
    *second = pair.cy;
    return true;
}

template <class List>
bool IsIndexOf(const List& list, int64_t index) {
    return index >= 0 && index < std::ssize(list);
}

} // namespace printdesk
