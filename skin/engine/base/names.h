// Private: names of elements, which compare without regard to the case of ASCII letters.
#pragma once

#include <cstddef>
#include <cstdint>
#include <string_view>

bool SameName(std::string_view a, std::string_view b);
// Below 0, 0 or above 0.
int CompareNames(std::string_view a, std::string_view b);

// Copies a text out as the messages with a size and a buffer do: a size of 0 means that all of it fits. What
// is cut is cut before a whole character. Answers the length of the whole text.
int CopyName(std::string_view text, intptr_t size, char* buffer);

// At most `most` bytes of a text, cut before a whole character.
std::string_view CutName(std::string_view text, size_t most);

// Elements, layouts and animations keep at most this many bytes of a name.
constexpr size_t kLongestName = 31;
