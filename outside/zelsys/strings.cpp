// Texts of 16-bit units. The host's wide-character calls work on 32-bit characters and serve for none of
// this.
#include "outside/zelsys/zelsys.h"

#include "platform/system/text.h"

#include <algorithm>
#include <cstring>
#include <limits>
#include <string>

using Traits = std::char_traits<char16_t>;

// Uses move, so the two texts may overlap; the added 1 takes the closing zero along.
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

// Both units are widened to int before the subtraction, so 0xFFFD sorts after 'a'. If one text
// begins the other, the zero of the shorter decides.
int zelStrCmp(const char16_t* a, const char16_t* b) {
    while (*a && *a == *b)
        a++, b++;
    return *a - *b;
}

char16_t* zelStrChar(const char16_t* text, char16_t character) {
    // The character is compared before the end is checked, so a search for zero finds the end of
    // the text instead of giving null.
    for (;; text++) {
        if (*text == character)
            return const_cast<char16_t*>(text);
        if (!*text)
            return nullptr;
    }
}

char16_t* zelStrRChar(const char16_t* text, char16_t character) {
    // Starts at the closing zero and checks for the beginning after comparing, so the first unit
    // is examined and the pointer never moves in front of the text.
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

// The converted string lives until the whole expression is done, so its pointer holds during the
// copy.
char16_t* zelStrFromCStr(char16_t* destination, const char* source) {
    return zelStrCopy(destination, ToUtf16OrLatin1(source).c_str());
}

char* zelStrToCStr(char* destination, const char16_t* source) {
    return std::strcpy(destination, ToUtf8(source).c_str());
}

// The last parameter is ignored. Digits and minus sign are ASCII, so each char widens to one unit;
// the longest result, "-2147483648", needs 12 units with its zero.
char16_t* zelStrFromNum(char16_t* destination, int32_t value, int) {
    std::string digits = std::to_string(value);
    std::copy(digits.c_str(), digits.c_str() + digits.size() + 1, destination);
    return destination;
}

int32_t zelStrToNum(const char16_t* text) {
    // Skips spaces and the control characters from tab to carriage return.
    while (*text == u' ' || (*text >= 9 && *text <= 13))
        text++;
    bool negative = *text == u'-';
    if (*text == u'-' || *text == u'+')
        text++;
    int64_t value = 0;
    // Stops as soon as the value passes the 32-bit maximum, which keeps it far inside 64 bits.
    // Further digits could not change the clamped result: "-99999999999" stops at 9999999999 and
    // becomes -2147483648.
    for (; *text >= u'0' && *text <= u'9' && value <= std::numeric_limits<int32_t>::max(); text++)
        value = value * 10 + (*text - u'0');
    value = negative ? -value : value;
    // Clamping follows the sign, so that 2147483648 with a minus fits exactly and without one
    // becomes 2147483647.
    return static_cast<int32_t>(
        std::clamp<int64_t>(value, std::numeric_limits<int32_t>::min(), std::numeric_limits<int32_t>::max()));
}
