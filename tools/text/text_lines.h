// Private: the font file that a text is set in, and its lines.
#pragma once

#include "tools/text/text.h"

#include <functional>
#include <string>
#include <vector>

namespace tools {

// As much of it as its block holds.
std::u32string TextOf(const TextLayerRecord& record);

bool IsLatin(std::u32string_view text);

struct FontChoice {
    std::u16string fileName;
    bool isBold, isItalic;
};

FontChoice ChooseFont(const TextFonts& fonts, const LOGFONTW& font, std::u32string_view text);

struct LetterWidth {
    double advance, ink; // both from the pen
};

// With a CR wherever the ink of a line reaches the width: after its last space, or else before the letter
// that does.
std::u32string Wrapped(std::u32string_view text, double width,
                       const std::function<LetterWidth(char32_t letter)>& widthOf);

// Cut at each CR, without LF. Each begins with one more space, as room for what reaches out to the left.
std::vector<std::u32string> LinesOf(std::u32string_view text);

} // namespace tools
