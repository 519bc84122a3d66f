// One decoder and one encoder serve all conversions; they differ only in what happens to bytes and units that
// are not valid.
#include "platform/system/text.h"

#include "platform/errors.h"

#include <algorithm>
#include <climits>
#include <cstring>
#include <optional>

namespace {

constexpr char32_t kReplacement = 0xFFFD;

// Takes one character from the front; nothing, and one byte taken, when the bytes there are not valid UTF-8.
std::optional<char32_t> TakeCharacter(std::string_view& text) {
    // Without the cast, bytes from 0x80 up could come out negative. The text must not be empty.
    const auto byte = [&](size_t i) { return static_cast<unsigned char>(text[i]); };
    const unsigned lead = byte(0);
    // 0xC0 and 0xC1 could only begin overlong forms, and 0xF5 and above would pass 0x10FFFF. They
    // get length 0, as do bytes that can only continue a character.
    const size_t length = lead < 0x80                   ? 1
                          : lead >= 0xC2 && lead < 0xE0 ? 2
                          : (lead & 0xF0) == 0xE0       ? 3
                          : lead >= 0xF0 && lead < 0xF5 ? 4
                                                        : 0;
    // Keeps the lead's own bits: 0x1F for two bytes, 0x0F for three, 0x07 for four. E2 82 AC
    // starts as 2, becomes 0x82, then 0x20AC.
    char32_t value = length == 1 ? lead : lead & (0x7F >> length);
    // Checked before the loop, so a character cut off at the end is never read past it.
    bool valid = length > 0 && length <= text.size();
    for (size_t i = 1; valid && i < length; i++) {
        valid = (byte(i) & 0xC0) == 0x80;
        value = value << 6 | (byte(i) & 0x3F);
    }
    // The smallest value that needs each length. E0 80 80 decodes to 0, below 0x800, and is
    // refused as overlong.
    constexpr char32_t kSmallest[] = {0, 0, 0x80, 0x800, 0x10000};
    valid = valid && value >= kSmallest[length] && value <= 0x10FFFF && (value < 0xD800 || value > 0xDFFF);
    // After a fault only one byte goes, so what follows gets its own chance: E2 41 gives one bad
    // byte, then an A.
    text.remove_prefix(valid ? length : 1);
    return valid ? std::optional(value) : std::nullopt;
}

// The same for UTF-16; only a lone half of a surrogate pair is not valid.
std::optional<char32_t> TakeCharacter(std::u16string_view& text) {
    const char32_t first = text[0];
    // A missing second unit counts as 0, which makes a first half at the very end a lone one.
    const char32_t second = text.size() > 1 ? text[1] : 0;
    const bool pair = first >= 0xD800 && first < 0xDC00 && second >= 0xDC00 && second < 0xE000;
    text.remove_prefix(pair ? 2 : 1);
    // D83D DE00 gives 0x10000 + 0xF400 + 0x200 = 0x1F600.
    if (pair)
        return 0x10000 + ((first - 0xD800) << 10) + (second - 0xDC00);
    return first < 0xD800 || first > 0xDFFF ? std::optional(first) : std::nullopt;
}

void Append(std::string& text, char32_t value) {
    if (value < 0x80) {
        text += static_cast<char>(value);
        return;
    }
    // The number of bytes after the lead.
    const int more = value < 0x800 ? 1 : value < 0x10000 ? 2 : 3;
    // The shift builds the lead's marker: 0xC0, 0xE0 or 0xF0 for one, two or three more bytes.
    // 0x20AC gives E2, and the loop adds 82 and AC.
    text += static_cast<char>((0xF00 >> (more + 1) & 0xFF) | value >> 6 * more);
    for (int i = more - 1; i >= 0; i--)
        text += static_cast<char>(0x80 | (value >> 6 * i & 0x3F));
}

void Append(std::u16string& text, char32_t value) {
    if (value < 0x10000) {
        text += static_cast<char16_t>(value);
        return;
    }
    // The inverse of the decoder: 0x1F600 gives D83D and DE00. The low ten bits need no
    // subtraction, as 0x10000 has none of them set.
    text += static_cast<char16_t>(0xD800 + ((value - 0x10000) >> 10));
    text += static_cast<char16_t>(0xDC00 + (value & 0x3FF));
}

// `standIn` gets the byte or unit that is not valid and appends what takes its place.
template <class To, class From, class StandIn>
To Convert(From text, StandIn standIn) {
    To result;
    // A first guess only: one UTF-16 unit can become three bytes, and the string then grows.
    result.reserve(text.size());
    while (!text.empty()) {
        const auto first = text[0];
        if (const std::optional<char32_t> character = TakeCharacter(text))
            Append(result, *character);
        else
            standIn(result, first);
    }
    return result;
}

// The part that both conversions of the interface share: lengths, the size query and the failures.
template <class To, class From, class Unit>
int ConvertInto(const Unit* text, int length, typename To::value_type* target, int size, bool strict) {
    // A length of -1 means up to the terminator. A null target is allowed only with size 0, the
    // question for the length.
    if (!text || length < -1 || length == 0 || size < 0 || (size > 0 && !target)) {
        SetLastError(ERROR_INVALID_PARAMETER);
        return 0;
    }
    // With -1 the terminator is converted and counted too: "abc" answers 4. With a given length no
    // terminator is added.
    const From source(text, length < 0 ? std::char_traits<Unit>::length(text) + 1 : size_t(length));
    bool valid = true;
    const To result = Convert<To>(source, [&](To& out, Unit) {
        valid = false;
        Append(out, kReplacement);
    });
    // A result longer than an int can tell fails in the same way, strict or not.
    if ((strict && !valid) || result.size() > INT_MAX) {
        SetLastError(ERROR_NO_UNICODE_TRANSLATION);
        return 0;
    }
    if (size == 0)
        return static_cast<int>(result.size());
    // Too little room fails as a whole: nothing is cut and the target stays untouched.
    if (result.size() > size_t(size)) {
        SetLastError(ERROR_INSUFFICIENT_BUFFER);
        return 0;
    }
    std::copy(result.begin(), result.end(), target);
    return static_cast<int>(result.size());
}

std::u16string_view View(const WCHAR* text) {
    return text ? std::u16string_view(text) : std::u16string_view();
}

} // namespace

// The code page is ignored; the bytes are taken as UTF-8.
int MultiByteToWideChar(UINT, DWORD flags, const char* text, int length, WCHAR* target, int size) {
    return ConvertInto<std::u16string, std::string_view>(text, length, target, size,
                                                         flags & MB_ERR_INVALID_CHARS);
}

int WideCharToMultiByte(UINT, DWORD flags, const WCHAR* text, int length, char* target, int size, const char*,
                        BOOL* standInUsed) {
    if (standInUsed)
        *standInUsed = FALSE;
    return ConvertInto<std::string, std::u16string_view>(text, length, target, size,
                                                         flags & WC_ERR_INVALID_CHARS);
}

int lstrlenW(const WCHAR* text) {
    return static_cast<int>(View(text).size());
}

// Orders by the value of the units, not by the rules of a language.
int lstrcmpW(const WCHAR* a, const WCHAR* b) {
    return View(a).compare(View(b));
}

int lstrcmpiW(const WCHAR* a, const WCHAR* b) {
    return CompareIgnoringCase(View(a), View(b));
}

// The caller must provide room for the text and its terminator. The two may overlap.
WCHAR* lstrcpyW(WCHAR* target, const WCHAR* text) {
    const std::u16string_view source = View(text);
    std::memmove(target, source.data(), source.size() * sizeof(WCHAR));
    target[source.size()] = 0;
    return target;
}

WCHAR* lstrcatW(WCHAR* target, const WCHAR* text) {
    // The text is measured before its terminator can be overwritten, so a text can be appended to
    // itself.
    lstrcpyW(target + View(target).size(), text);
    return target;
}

WCHAR* lstrcpynW(WCHAR* target, const WCHAR* text, int size) {
    // The size includes the terminator. With 0 or less nothing is written, not even an end.
    if (size > 0)
        CopyText(target, size_t(size), View(text));
    return target;
}

std::string ToUtf8(std::u16string_view text) {
    return Convert<std::string>(text, [](std::string& out, char16_t) { Append(out, kReplacement); });
}

std::u16string ToUtf16(std::string_view text) {
    return Convert<std::u16string>(text, [](std::u16string& out, char) { Append(out, kReplacement); });
}

// Decides byte by byte, not for the whole text: valid UTF-8 is decoded, and a lone E9 beside it
// becomes é.
std::u16string ToUtf16OrLatin1(std::string_view text) {
    return Convert<std::u16string>(
        text, [](std::u16string& out, char byte) { Append(out, static_cast<unsigned char>(byte)); });
}

// Undoes FromHostPath: unit 0xDCE9 becomes byte E9 again. Other lone halves stand for no byte and
// are replaced.
std::filesystem::path ToHostPath(std::u16string_view path) {
    return Convert<std::string>(path, [](std::string& out, char16_t unit) {
        if (unit >= 0xDC80 && unit <= 0xDCFF)
            out += static_cast<char>(unit & 0xFF);
        else
            Append(out, kReplacement);
    });
}

// Bytes that are not valid UTF-8 are always 0x80 or above, so they become lone halves from 0xDC80
// to 0xDCFF. Valid text never yields those, so each file name survives the way there and back.
std::u16string FromHostPath(const std::filesystem::path& path) {
    return Convert<std::u16string>(std::string_view(path.native()), [](std::u16string& out, char byte) {
        out += static_cast<char16_t>(0xDC00 | static_cast<unsigned char>(byte));
    });
}

std::u16string OnOneLine(std::u16string_view name) {
    constexpr char16_t kLineSeparator = 0x2028;
    // The detour replaces lone halves, including those that FromHostPath made. The result is for
    // showing and no longer leads to the file.
    std::u16string shown = ToUtf16(ToUtf8(name));
    for (char16_t& unit : shown)
        if (unit == u'\n' || unit == u'\r' || unit == kLineSeparator)
            unit = u'↵';
        else if (unit < 0x20 || (unit >= 0x7F && unit < 0xA0)) // control characters
            unit = u'�';
    return shown;
}

int CompareIgnoringCase(std::u16string_view a, std::u16string_view b) {
    const size_t common = std::min(a.size(), b.size());
    for (size_t i = 0; i < common; i++)
        if (const int difference = LowerCase(a[i]) - LowerCase(b[i]))
            return difference;
    // With an equal common part the shorter text comes first: "ab" before "ABC".
    return a.size() < b.size() ? -1 : a.size() > b.size();
}

bool CopyText(char16_t* target, size_t size, std::u16string_view text) {
    if (size == 0)
        return false;
    size_t length = std::min(text.size(), size - 1);
    const bool fits = length == text.size();
    // A cut between the halves of a pair would leave a lone one, so the first half goes too: "a"
    // and a pair in 3 units keep just the "a".
    if (!fits && length > 0 && text[length - 1] >= 0xD800 && text[length - 1] < 0xDC00)
        length--;
    // An empty view may have a null pointer, which must not reach the copy.
    if (length > 0)
        std::char_traits<char16_t>::move(target, text.data(), length);
    target[length] = 0;
    return fits;
}

size_t CopyText(char* target, size_t size, std::string_view text) {
    if (!size)
        return 0;
    size_t count = std::min(text.size(), size - 1);
    // Looks at the first byte left out; if it continues a character, the cut moves back to that
    // character's lead. The four bytes of "a€" with size 4 go from 3 to 1, leaving "a".
    while (count && count < text.size() && (text[count] & 0xC0) == 0x80)
        count--;
    std::copy_n(text.data(), count, target);
    target[count] = 0;
    return count;
}
