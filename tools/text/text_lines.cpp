/*
 * Turns a text record into what the renderer needs: UTF-32 letters, a font file, and lines. TextOf
 * reads the letters first, because ChooseFont looks at them to decide on the fallback font.
 * Wrapped then adds a CR at each break it finds, and LinesOf cuts at those and at the text's own
 * CRs alike.
 */
#include "tools/text/text_lines.h"

#include "outside/zelsys/zelsys.h"

#include <algorithm>

namespace tools {
namespace {

constexpr char16_t kPlainFile[] = u"arial.ttf";

// Up to its zero, or all of it.
std::u16string_view TextIn(const char16_t* units, size_t size) {
    return {units, std::find(units, units + size, 0)};
}

// Searches by either column and stops at the first null in that column. The comparison is exact,
// including case.
const FontTableEntry* FindFontEntry(const TextFonts& fonts, const char16_t* FontTableEntry::*column,
                                    std::u16string_view name) {
    for (const FontTableEntry& entry : fonts.table)
        if (!(entry.*column) || entry.*column == name)
            return entry.*column ? &entry : nullptr;
    return nullptr;
}

bool IsWestern(BYTE characterSet) {
    constexpr BYTE kAnsi = 0, kTurkish = 162, kBaltic = 186;
    constexpr BYTE kWestern[] = {kAnsi, DEFAULT_CHARSET, SYMBOL_CHARSET, kTurkish, kBaltic};
    return std::ranges::count(kWestern, characterSet) != 0;
}

} // namespace

std::u32string TextOf(const TextLayerRecord& record) {
    const HeapLock block(nullptr, record.text);
    // Signed before the subtraction, so that an empty block gives -1 and not a huge length. The
    // last unit is left for the closing zero: a block of 10 bytes yields at most 4 units.
    const int64_t room = static_cast<int64_t>(zelHeapSize(nullptr, record.text) / sizeof(char16_t)) - 1;
    const int64_t length = std::min<int64_t>(record.textLength, room);
    if (!block || length <= 0)
        return {};
    constexpr char16_t kLeading = 0xD800, kTrailing = 0xDC00, kPayload = 0x3FF;
    std::u32string text;
    // Joins surrogate pairs: D83D DE00 becomes 0x10000 + (0x3D << 10) + 0x200 = U+1F600. A half
    // without its partner stays as it is.
    for (char16_t unit : TextIn(block.As<char16_t>(), length))
        if ((unit & ~kPayload) == kTrailing && !text.empty() && (text.back() & ~kPayload) == kLeading)
            text.back() = 0x10000 + ((text.back() & kPayload) << 10) + (unit & kPayload);
        else
            text += unit;
    return text;
}

bool IsLatin(std::u32string_view text) {
    return std::ranges::all_of(text, [](char32_t letter) { return letter <= 0xFF; });
}

FontChoice ChooseFont(const TextFonts& fonts, const LOGFONTW& font, std::u32string_view text) {
    const std::u16string_view face = TextIn(font.lfFaceName, std::size(font.lfFaceName));
    if (face == u"DTYPE_PREVIEW" && text == U"   ABC")
        return {kPlainFile, false, false};

    const bool isNamed = face != u"Untitled" && face != u"@Untitled";
    const FontTableEntry* entry = isNamed ? FindFontEntry(fonts, &FontTableEntry::faceName, face) : nullptr;
    const auto hasFile = [&] { return entry && entry->fileName && *entry->fileName; };
    const std::u16string_view fallback = TextIn(fonts.fallbackFile, std::size(fonts.fallbackFile));
    // A non-Latin text keeps its own font only if that has a file and the character set is not a
    // western one. The fallback replaces the entry even when the table lacks it; hasFile then sees
    // null and the plain file is used.
    if (!IsLatin(text) && !fallback.empty() && (!hasFile() || IsWestern(font.lfCharSet)))
        entry = FindFontEntry(fonts, &FontTableEntry::fileName, fallback);
    return {hasFile() ? entry->fileName : kPlainFile, font.lfWeight > FW_NORMAL, font.lfItalic != 0};
}

// With letters 10 wide and a width of 50, "ab cde" reaches 50 at "d". The break goes after the
// space, and "c" is measured again on the new line.
std::u32string Wrapped(std::u32string_view text, double width,
                       const std::function<LetterWidth(char32_t letter)>& widthOf) {
    std::u32string wrapped;
    size_t copied = 0;     // letters of the text that are in `wrapped`
    size_t afterSpace = 0; // 0 while the line has none
    double used = 0;
    const auto breakBefore = [&](size_t next) {
        wrapped += text.substr(copied, next - copied);
        if (next < text.size() && text[next] != U'\r') // else the line ends there anyway
            wrapped += U'\r';
        copied = next, afterSpace = 0, used = 0;
        return next;
    };
    for (size_t i = 0; i < text.size();) {
        const char32_t letter = text[i++];
        if (letter == U'\r')
            afterSpace = 0, used = 0;
        if (letter == U'\r' || letter == U'\n')
            continue;
        if (letter == U' ')
            afterSpace = i;
        // A first letter that is too wide stays alone on its line and the break follows it;
        // breaking before it would never get any further.
        const bool isFirst = used == 0;
        const auto [advance, ink] = widthOf(letter);
        const bool reachesWidth = used + ink >= width;
        used += advance;
        if (reachesWidth)
            i = breakBefore(isFirst ? i : afterSpace ? afterSpace : i - 1);
    }
    return wrapped += text.substr(copied);
}

// An empty text still gives one line, which holds just the space.
std::vector<std::u32string> LinesOf(std::u32string_view text) {
    std::vector<std::u32string> lines = {U" "};
    for (char32_t letter : text)
        if (letter == U'\r')
            lines.push_back(U" ");
        else if (letter != U'\n')
            lines.back() += letter;
    return lines;
}

} // namespace tools
