// Private: texts that don't fit on their line, cut at the start or in the middle.
#pragma once

#include <functional>
#include <string>
#include <string_view>

using TextWidth = std::function<int(std::u16string_view)>;

// "...end of the text". What fits stays as it is.
std::u16string CutStart(std::u16string_view text, int room, const TextWidth& width);
// "...middle..."
std::u16string CutAroundMiddle(std::u16string_view text, int room, const TextWidth& width);
