/*
 * Shortens texts to a given width with dots, either keeping the end or a stretch around the
 * middle. Widths come from the caller's function, and whole candidate strings are measured instead
 * of adding up letters. Cuts never separate the halves of a surrogate pair.
 */
#include "skin/surface/ellipsis.h"

namespace {

constexpr std::u16string_view kDots = u"...";

bool IsSecondHalf(char16_t unit) {
    return unit >= 0xDC00 && unit < 0xE000;
}

} // namespace

std::u16string CutStart(std::u16string_view text, int room, const TextWidth& width) {
    if (width(text) <= room)
        return std::u16string(text);
    // May be negative in a very narrow room. Then nothing is kept and the dots come back alone,
    // even if they are too wide. With every unit 1 wide, "abcdefgh" in a room of 6 leaves 3 and
    // gives "...fgh".
    const int left = room - width(kDots);
    size_t kept = 0;
    while (kept < text.size() && width(text.substr(text.size() - kept - 1)) <= left)
        kept++;
    std::u16string_view end = text.substr(text.size() - kept);
    // The first half of this pair didn't fit, so the second goes too.
    if (!end.empty() && IsSecondHalf(end[0]))
        end.remove_prefix(1);
    return std::u16string(kDots) + std::u16string(end);
}

std::u16string CutAroundMiddle(std::u16string_view text, int room, const TextWidth& width) {
    if (text.empty() || width(text) <= room)
        return std::u16string(text);
    size_t start = text.size() / 2;
    if (start && IsSecondHalf(text[start]))
        start--;
    size_t end = start + 1;
    while (end < text.size() && IsSecondHalf(text[end]))
        end++;

    const std::u16string letter(text.substr(start, end - start));
    const int letterWidth = width(letter);
    const int dotsWidth = width(kDots);
    // The middle letter is the least that is returned, even when it is wider than the room.
    if (letterWidth >= room)
        return letter;
    // No room for three dots on both sides, so fewer are tried. With dots 6 wide together and a
    // letter of 5, a room of 15 takes two per side (8 + 5 = 13), a room of 12 only one (4 + 5 =
    // 9).
    if (2 * dotsWidth + letterWidth >= room) {
        int dots = 2;
        while (dots > 0 && 2 * dots * dotsWidth / 3 + letterWidth > room)
            dots--;
        const std::u16string side(dots, u'.');
        return side + letter + side;
    }

    // One letter more on the right, one on the left, and so on.
    const int left = room - 2 * dotsWidth;
    // A side that has reached its end passes its turn to the other. With every unit 1 wide,
    // "abcdefghijkl" in a room of 10 leaves 4: from "g" it grows to "gh", "fgh" and "fghi", and
    // "efghi" is too wide, so the result is "...fghi...".
    for (bool toRight = true; start > 0 || end < text.size(); toRight = !toRight) {
        size_t newStart = start, newEnd = end;
        if (toRight ? end == text.size() : start == 0)
            continue;
        if (toRight)
            do
                newEnd++;
            while (newEnd < text.size() && IsSecondHalf(text[newEnd]));
        else
            do
                newStart--;
            while (newStart > 0 && IsSecondHalf(text[newStart]));
        if (width(text.substr(newStart, newEnd - newStart)) > left)
            break;
        start = newStart;
        end = newEnd;
    }
    return std::u16string(kDots) + std::u16string(text.substr(start, end - start)) + std::u16string(kDots);
}
