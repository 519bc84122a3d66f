/*
 * Compares names byte by byte and copies them into the buffers of callers, cutting UTF-8 text only
 * between characters.
 */
#include "skin/engine/base/names.h"

#include <algorithm>
#include <cstring>

namespace {

unsigned char Lower(char letter) {
    // Unsigned, so that bytes above 0x7F sort after ASCII instead of before it.
    return static_cast<unsigned char>(letter >= 'A' && letter <= 'Z' ? letter + 32 : letter);
}

} // namespace

int CompareNames(std::string_view a, std::string_view b) {
    for (size_t i = 0; i < std::min(a.size(), b.size()); i++)
        if (int difference = Lower(a[i]) - Lower(b[i]))
            return difference;
    // When one name begins the other, the shorter comes first: "ab" against "abc" gives -1.
    return static_cast<int>(a.size()) - static_cast<int>(b.size());
}

bool SameName(std::string_view a, std::string_view b) {
    return a.size() == b.size() && CompareNames(a, b) == 0;
}

std::string_view CutName(std::string_view text, size_t most) {
    if (text.size() <= most)
        return text;
    // A byte of the form 10xxxxxx continues a character. The cut moves back until the first byte
    // left out starts one.
    while (most && (text[most] & 0xC0) == 0x80)
        most--;
    return text.substr(0, most);
}

int CopyName(std::string_view text, intptr_t size, char* buffer) {
    if (buffer && size >= 0) {
        // One byte is set aside for the closing zero: a size of 4 copies "but" from "button". With
        // a size of 0 the buffer must hold the whole text and the zero.
        std::string_view copied = size ? CutName(text, static_cast<size_t>(size) - 1) : text;
        std::memcpy(buffer, copied.data(), copied.size());
        buffer[copied.size()] = 0;
    }
    return static_cast<int>(text.size());
}
