#include "skin/surface/images/text/string_object.h"

#include "platform/system/text.h"

#include <algorithm>
#include <bit>
#include <cstdlib>
#include <cstring>

namespace {

// Text that is not valid gives none.
bool FromUtf8(const char* text, std::u16string* result) {
    const int units = MultiByteToWideChar(CP_UTF8, MB_ERR_INVALID_CHARS, text, -1, nullptr, 0);
    result->resize(units);
    return MultiByteToWideChar(CP_UTF8, MB_ERR_INVALID_CHARS, text, -1, result->data(), units) > 0;
}

bool ToStrictUtf8(const std::u16string& text, std::string* result) {
    if (text.empty())
        return true;
    const int units = static_cast<int>(text.size());
    const int bytes =
        WideCharToMultiByte(CP_UTF8, WC_ERR_INVALID_CHARS, text.data(), units, nullptr, 0, nullptr, nullptr);
    result->resize(bytes);
    return WideCharToMultiByte(CP_UTF8, WC_ERR_INVALID_CHARS, text.data(), units, result->data(), bytes,
                               nullptr, nullptr) > 0;
}

size_t CopyBytes(std::string_view text, char* buffer, intptr_t size) {
    return size > 0 ? CopyText(buffer, size, text) : 0;
}

char16_t InOrder(char16_t unit, int32_t encoding) {
    const bool isBig = encoding == kTextUtf16BigEndian;
    return isBig == (std::endian::native == std::endian::big) ? unit
                                                              : static_cast<char16_t>(unit << 8 | unit >> 8);
}

} // namespace

ObjectRef NewString(std::u16string_view text) {
    ObjectRef string = ObjectRef::New(kClassString);
    Send(string, kTextSet, 0, std::u16string(text).c_str());
    return string;
}

Word StringObject::Handle(const Call& call) {
    const intptr_t length = text ? static_cast<intptr_t>(text->size()) : 0;
    switch (call.message) {
    case kTextGetA:
        return GetAnsi(call.A(kTextGetA), call.B(kTextGetA));
    case kTextSetA: {
        const char* wanted = call.B(kTextSetA);
        Set(ToUtf16(wanted ? wanted : ""));
        return 1;
    }
    case kTextGetLength:
        return text ? length : -1;
    case kTextSetEncoded:
        if (const EncodedText* source = call.B(kTextSetEncoded))
            SetEncoded(*source);
        return 0;
    case kTextGetEncoded:
        if (const EncodedText* target = call.B(kTextGetEncoded))
            return GetEncoded(*target);
        return 0;
    case kTextCompare: {
        const char16_t* other = TextOf(call.B(kTextCompare));
        if (!text || !other)
            return -3;
        const int order = text->compare(other);
        return (order > 0) - (order < 0);
    }
    case kTextFind:
        return Find(call.A(kTextFind), call.B(kTextFind));
    case kTextPart: {
        const intptr_t start = call.A(kTextPart), count = call.B(kTextPart);
        if (start < 0 || count < 0 || start >= length || count > length - start)
            return 0;
        return NewString(std::u16string_view(*text).substr(start, count ? count : text->npos)).Release();
    }
    case kTextInsert:
        return Replace(call.A(kTextInsert), 0, call.B(kTextInsert));
    case kTextAppend:
        return text && Replace(length, 0, call.B(kTextAppend));
    case kTextReplace:
        if (const POINT* range = call.A(kTextReplace))
            return Replace(range->x, range->y, call.B(kTextReplace));
        return 0;
    case kTextJoin: {
        const char16_t* other = TextOf(call.B(kTextJoin));
        return text && other ? NewString(*text + other).Release() : nullptr;
    }
    case kTextGetLengthA:
        return text ? ToUtf8(*text).size() : 0;
    case kTextGet:
        return Get(call.A(kTextGet), call.B(kTextGet));
    case kTextSet:
        if (const char16_t* wanted = call.B(kTextSet))
            Set(wanted);
        return call.B(kTextSet) != nullptr;
    case kTextCopyA:
        return call.Answer(kTextCopyA, text ? strdup(ToUtf8(*text).c_str()) : nullptr);
    case kTextPeek:
        return call.Answer(kTextPeek, text ? text->c_str() : nullptr);
    }
    return 0;
}

size_t StringObject::GetAnsi(intptr_t size, char* buffer) const {
    const std::string bytes = text ? ToUtf8(*text) : std::string();
    return buffer ? CopyBytes(bytes, buffer, size) : bytes.size();
}

size_t StringObject::Get(intptr_t size, char16_t* buffer) const {
    const size_t length = text ? text->size() : 0;
    if (!buffer)
        return length;
    if (size < 1)
        return 0;
    const size_t count = std::min(length, static_cast<size_t>(size - 1));
    if (count)
        std::memcpy(buffer, text->data(), count * sizeof(char16_t));
    buffer[count] = 0;
    return count;
}

void StringObject::SetEncoded(const EncodedText& source) {
    if (!source.bytes || source.size <= 0)
        return;
    if (source.encoding == kTextAnsi) {
        Set(ToUtf16(static_cast<const char*>(source.bytes)));
    } else if (source.encoding == kTextUtf8) {
        if (std::u16string converted; FromUtf8(static_cast<const char*>(source.bytes), &converted))
            Set(converted);
    } else if (source.encoding == kTextUtf16BigEndian || source.encoding == kTextUtf16LittleEndian) {
        // The bytes may lie anywhere in a file.
        std::u16string units(source.size / 2, u'\0');
        std::memcpy(units.data(), source.bytes, units.size() * sizeof(char16_t));
        for (char16_t& unit : units)
            unit = InOrder(unit, source.encoding);
        Set(units);
    }
}

intptr_t StringObject::GetEncoded(const EncodedText& target) const {
    auto* bytes = static_cast<char*>(target.bytes);
    const bool hasRoom = bytes && target.size > 0;
    switch (target.encoding) {
    case kTextAnsi:
        return GetAnsi(target.size, hasRoom ? bytes : nullptr);
    case kTextUtf8: {
        std::string converted;
        if (!text || !ToStrictUtf8(*text, &converted))
            return 0;
        return hasRoom ? CopyBytes(converted, bytes, target.size) : converted.size();
    }
    case kTextUtf16BigEndian:
    case kTextUtf16LittleEndian: {
        if (!hasRoom)
            return text ? static_cast<intptr_t>(text->size()) : -1;
        std::u16string units(target.size / 2, u'\0');
        const size_t count = Get(static_cast<intptr_t>(units.size()), units.data());
        for (char16_t& unit : units)
            unit = InOrder(unit, target.encoding);
        if (!units.empty())
            std::memcpy(bytes, units.data(), (count + 1) * sizeof(char16_t));
        return count;
    }
    }
    return 0;
}

intptr_t StringObject::Find(intptr_t start, ZelObject other) const {
    const char16_t* wanted = TextOf(other);
    if (!text || !wanted || start < 0 || start >= static_cast<intptr_t>(text->size()))
        return -1;
    const size_t found = text->find(wanted, start);
    return found == text->npos ? -1 : static_cast<intptr_t>(found);
}

bool StringObject::Replace(intptr_t position, intptr_t count, ZelObject other) {
    const char16_t* replacement = TextOf(other);
    const intptr_t length = text ? static_cast<intptr_t>(text->size()) : 0;
    if (!replacement || position < 0 || count < 0 || position > length || count > length - position)
        return false;
    std::u16string changed = text ? *text : std::u16string();
    Set(changed.replace(position, count, replacement));
    return true;
}
