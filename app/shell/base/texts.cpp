/*
 * Searches, splits and builds short UTF-16 texts without any shared state. ReplaceAllNoCase rests
 * on FindNoCase, and numbers become text through NumberText, also for DecimalText and the values
 * of WFormat.
 */
#include "app/shell/base/texts.h"

#include "platform/system/language.h"
#include "platform/system/text.h"

#include <algorithm>
#include <climits>
#include <cmath>

std::u16string AsciiToLower(std::u16string text) {
    std::ranges::transform(text, text.begin(), LowerCase);
    return text;
}

std::u16string TrimTrailingSpaces(std::u16string text) {
    // In a text of spaces alone nothing is found, and npos + 1 is 0, so all of it goes.
    text.erase(text.find_last_not_of(u' ') + 1);
    return text;
}

size_t FindNoCase(std::u16string_view text, std::u16string_view pattern, size_t start) {
    for (size_t at = start; !pattern.empty() && at + pattern.size() <= text.size(); at++)
        if (SameIgnoringCase(text.substr(at, pattern.size()), pattern))
            return at;
    return text.npos;
}

std::u16string ReplaceAllNoCase(std::u16string_view text, std::u16string_view pattern,
                                std::u16string_view replacement) {
    std::u16string result;
    // Each round cuts the text off behind the match, so a replacement is never searched itself:
    // "a" to "aa" in "aba" ends with "aabaa".
    for (size_t at; (at = FindNoCase(text, pattern)) != text.npos; text.remove_prefix(at + pattern.size()))
        result.append(text.substr(0, at)).append(replacement);
    return result.append(text);
}

std::vector<std::u16string> SplitList(std::u16string_view list) {
    // Two characters, a backslash and the digit 0, not a zero character.
    constexpr std::u16string_view kEnd = u"\\0";
    std::vector<std::u16string> items;
    while (!list.empty()) {
        const size_t length = std::min(list.find(kEnd), list.size());
        items.emplace_back(list.substr(0, length));
        // The last item may lack its end mark; the limit keeps the cut inside the text.
        list.remove_prefix(std::min(length + kEnd.size(), list.size()));
    }
    return items;
}

std::u16string NumberText(int64_t number) {
    return ToUtf16(std::to_string(number));
}

std::u16string DecimalText(double number, int places) {
    // The cast drops the fraction, so adding 0.5 first rounds to the nearest.
    const std::u16string digits = NumberText(static_cast<int64_t>(number * std::pow(10, places) + 0.5));
    // Zeros make room for a digit before the sign: 0.05 with 2 places gives "5", then "005", then
    // "0.05" where the sign is a point.
    std::u16string text = std::u16string(std::max(places + 1 - int(digits.size()), 0), u'0') + digits;
    return text.insert(text.size() - places, 1, DecimalSign());
}

int WStrToInt(std::u16string_view text) {
    const long long number = std::strtoll(ToUtf8(text).c_str(), nullptr, 10);
    // Without the limits a number too large for an int would wrap round in the cast.
    return static_cast<int>(std::clamp<long long>(number, INT_MIN, INT_MAX));
}

std::u16string WFormat(std::u16string_view format, std::initializer_list<FormatValue> values) {
    std::u16string result;
    const FormatValue* next = values.begin();
    for (size_t at = 0; at < format.size(); at++) {
        const std::u16string_view mark = format.substr(at, 2);
        // Either mark takes the next value, whatever its kind. Once the values run out, the mark
        // is copied like other text.
        const bool takesValue = (mark == u"%d" || mark == u"%s") && next != values.end();
        if (takesValue)
            result += next++->text;
        else
            result += format[at];
        // Skips the second character of a mark. In "%d%%" with 50 this leaves "50%".
        if (takesValue || mark == u"%%")
            at++;
    }
    return result;
}
