// Small work on UTF-16 texts. Only the letters of ASCII have a case here.
#pragma once

#include <cstdint>
#include <initializer_list>
#include <string>
#include <string_view>
#include <vector>

constexpr bool IsSpaceChar(char16_t unit) {
    return (unit >= u'\t' && unit <= u'\r') || unit == u' ';
}

constexpr bool IsDigitChar(char16_t unit) {
    return unit >= u'0' && unit <= u'9';
}

constexpr bool IsLetterChar(char16_t unit) {
    return (unit >= u'A' && unit <= u'Z') || (unit >= u'a' && unit <= u'z');
}

// Also when it is empty.
constexpr bool IsBlank(std::u16string_view text) {
    return text.find_first_not_of(u' ') == text.npos;
}

std::u16string AsciiToLower(std::u16string text);
std::u16string TrimTrailingSpaces(std::u16string text);

// The position of the first match from `start` on, or npos; an empty pattern is found nowhere.
size_t FindNoCase(std::u16string_view text, std::u16string_view pattern, size_t start = 0);
std::u16string ReplaceAllNoCase(std::u16string_view text, std::u16string_view pattern,
                                std::u16string_view replacement);

// The items of a list from the string table, where a backslash and a 0 end each of them.
std::vector<std::u16string> SplitList(std::u16string_view list);

std::u16string NumberText(int64_t number);
// Not below 0, and with the decimal sign of the program's language.
std::u16string DecimalText(double number, int places);
// The number that the text begins with, after blanks and a sign; 0 when there is none.
int WStrToInt(std::u16string_view text);

// What WFormat fills in: a number or a text.
struct FormatValue {
    FormatValue(int64_t number) : text(NumberText(number)) {}
    FormatValue(int number) : text(NumberText(number)) {}
    FormatValue(size_t number) : text(NumberText(static_cast<int64_t>(number))) {}
    FormatValue(std::u16string value) : text(std::move(value)) {}
    FormatValue(const char16_t* value) : text(value) {}
    std::u16string text;
};

// Puts the values in the place of "%d" and "%s", in their order; "%%" is "%". A format from a translation can
// do no harm: what has no value stays as it is.
std::u16string WFormat(std::u16string_view format, std::initializer_list<FormatValue> values);
