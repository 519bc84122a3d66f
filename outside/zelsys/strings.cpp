// Texts of 16-bit units. The host's wide-character calls work on 32-bit characters and serve for none of
// this.
#include "outside/zelsys/zelsys.h"

#include <algorithm>
#include <limits>
#include <string>

using Traits = std::char_traits<char16_t>;

char16_t* zelStrCopy(char16_t* destination, const char16_t* source) {
    return Traits::move(destination, source, Traits::length(source) + 1);
}

char16_t* zelStrCat(char16_t* destination, const char16_t* source) {
    zelStrCopy(destination + Traits::length(destination), source);
    return destination;
}

size_t zelStrLen(const char16_t* text) {
    return Traits::length(text);
}

size_t zelStrSize(const char16_t* text) {
    return (Traits::length(text) + 1) * sizeof(char16_t);
}

int zelStrCmp(const char16_t* a, const char16_t* b) {
    while (*a && *a == *b)
        a++, b++;
    return *a - *b;
}

char16_t* zelStrChar(const char16_t* text, char16_t character) {
    for (;; text++) {
        if (*text == character)
            return const_cast<char16_t*>(text);
        if (!*text)
            return nullptr;
    }
}

char16_t* zelStrRChar(const char16_t* text, char16_t character) {
    for (const char16_t* at = text + Traits::length(text);; at--) {
        if (*at == character)
            return const_cast<char16_t*>(at);
        if (at == text)
            return nullptr;
    }
}

// The letters of the languages that write file endings, commands and camera names: ASCII.
char16_t* zelStrUppercase(char16_t* text) {
    for (char16_t* at = text; *at; at++)
        if (*at >= u'a' && *at <= u'z')
            *at -= u'a' - u'A';
    return text;
}

namespace {

// Reads one UTF-8 character; 0 when the bytes are none.
char32_t ReadCharacter(const unsigned char* bytes, int& length) {
    static constexpr char32_t kLeast[] = {0, 0, 0x80, 0x800, 0x10000};
    length = bytes[0] < 0x80 ? 1 : bytes[0] < 0xC0 ? 0 : bytes[0] < 0xE0 ? 2 : bytes[0] < 0xF0 ? 3 : 4;
    if (length == 1)
        return bytes[0];
    char32_t character = length ? bytes[0] & (0x7F >> length) : 0;
    for (int i = 1; i < length; i++) {
        if ((bytes[i] & 0xC0) != 0x80)
            return 0;
        character = character << 6 | (bytes[i] & 0x3F);
    }
    bool valid = length && character >= kLeast[length] && character <= 0x10FFFF &&
                 (character < 0xD800 || character > 0xDFFF) && bytes[0] < 0xF8;
    return valid ? character : 0;
}

} // namespace

char16_t* zelStrFromCStr(char16_t* destination, const char* source) {
    char16_t* to = destination;
    for (auto* from = reinterpret_cast<const unsigned char*>(source); *from;) {
        int length;
        char32_t character = ReadCharacter(from, length);
        if (!character) {
            *to++ = *from++;
            continue;
        }
        from += length;
        if (character >= 0x10000) {
            *to++ = static_cast<char16_t>(0xD7C0 + (character >> 10));
            *to++ = static_cast<char16_t>(0xDC00 | (character & 0x3FF));
        } else {
            *to++ = static_cast<char16_t>(character);
        }
    }
    *to = 0;
    return destination;
}

char* zelStrToCStr(char* destination, const char16_t* source) {
    char* to = destination;
    while (char32_t character = *source++) {
        if ((character & 0xFC00) == 0xD800 && (*source & 0xFC00) == 0xDC00)
            character = 0x10000 + ((character & 0x3FF) << 10) + (*source++ & 0x3FF);
        else if ((character & 0xF800) == 0xD800)
            character = 0xFFFD;
        if (character < 0x80) {
            *to++ = static_cast<char>(character);
            continue;
        }
        int more = character < 0x800 ? 1 : character < 0x10000 ? 2 : 3;
        *to++ = static_cast<char>((0xFF00 >> (more + 1) & 0xFF) | character >> 6 * more);
        while (more--)
            *to++ = static_cast<char>(0x80 | (character >> 6 * more & 0x3F));
    }
    *to = 0;
    return destination;
}

char16_t* zelStrFromNum(char16_t* destination, int32_t value, int) {
    std::string digits = std::to_string(value);
    std::copy(digits.c_str(), digits.c_str() + digits.size() + 1, destination);
    return destination;
}

int32_t zelStrToNum(const char16_t* text) {
    while (*text == u' ' || (*text >= 9 && *text <= 13))
        text++;
    bool negative = *text == u'-';
    if (*text == u'-' || *text == u'+')
        text++;
    int64_t value = 0;
    for (; *text >= u'0' && *text <= u'9' && value <= std::numeric_limits<int32_t>::max(); text++)
        value = value * 10 + (*text - u'0');
    value = negative ? -value : value;
    return static_cast<int32_t>(
        std::clamp<int64_t>(value, std::numeric_limits<int32_t>::min(), std::numeric_limits<int32_t>::max()));
}
