// Strict conversion between UTF-8 and UTF-16: text that is not valid gives no result instead of a guess.
#include "port/port.h"

#include <cstdlib>
#include <cstring>
#include <string_view>

namespace {

// Shrinks a finished text to its size; the larger buffer serves when that fails.
template <class Unit>
Unit* Shrink(Unit* text, size_t length) {
    auto* smaller = static_cast<Unit*>(std::realloc(text, (length + 1) * sizeof(Unit)));
    return smaller ? smaller : text;
}

template <class Unit>
Unit* Allocate(size_t length) {
    return static_cast<Unit*>(std::calloc(length + 1, sizeof(Unit)));
}

// The length of the sequence that starts here and its value; 0 when it is not legal.
size_t DecodeSequence(const uint8_t* bytes, size_t left, uint32_t& value) {
    const uint8_t lead = bytes[0];
    if (lead < 0x80) {
        value = lead;
        return 1;
    }
    if (lead < 0xC2 || lead > 0xF4)
        return 0;
    const size_t length = lead < 0xE0 ? 2 : lead < 0xF0 ? 3 : 4;
    if (length > left)
        return 0;
    value = lead & (0x7F >> length);
    for (size_t i = 1; i < length; ++i) {
        if ((bytes[i] & 0xC0) != 0x80)
            return 0;
        value = value << 6 | (bytes[i] & 0x3F);
    }
    // Longer than needed, half of a surrogate pair, or beyond the last character.
    constexpr uint32_t kSmallest[] = {0, 0, 0x80, 0x800, 0x10000};
    if (value < kSmallest[length] || (value >= 0xD800 && value < 0xE000) || value > 0x10FFFF)
        return 0;
    return length;
}

size_t EncodeSequence(uint32_t value, char* out) {
    if (value < 0x80) {
        out[0] = char(value);
        return 1;
    }
    const size_t length = value < 0x800 ? 2 : value < 0x10000 ? 3 : 4;
    for (size_t i = length - 1; i > 0; --i, value >>= 6)
        out[i] = char(0x80 | (value & 0x3F));
    constexpr uint8_t kLeadMarks[] = {0, 0, 0xC0, 0xE0, 0xF0};
    out[0] = char(kLeadMarks[length] | value);
    return length;
}

} // namespace

char16_t* Zel0UTF16FromUTF8(const char* text) {
    if (!text)
        return nullptr;
    const size_t length = std::strlen(text);
    auto* result = Allocate<char16_t>(length);
    if (!result)
        return nullptr;
    const auto* bytes = reinterpret_cast<const uint8_t*>(text);
    size_t count = 0;
    for (size_t at = 0; at < length;) {
        uint32_t value = 0;
        const size_t used = DecodeSequence(bytes + at, length - at, value);
        if (used == 0) {
            std::free(result);
            return nullptr;
        }
        at += used;
        if (value < 0x10000) {
            result[count++] = char16_t(value);
        } else {
            result[count++] = char16_t(0xD800 + ((value - 0x10000) >> 10));
            result[count++] = char16_t(0xDC00 + ((value - 0x10000) & 0x3FF));
        }
    }
    return Shrink(result, count);
}

char* Zel0UTF8FromUTF16(const char16_t* text) {
    if (!text)
        return nullptr;
    const std::u16string_view units = text;
    auto* result = Allocate<char>(3 * units.size());
    if (!result)
        return nullptr;
    size_t count = 0;
    for (size_t at = 0; at < units.size(); ++at) {
        uint32_t value = units[at];
        if (value >= 0xD800 && value < 0xE000) {
            const char16_t low = at + 1 < units.size() ? units[at + 1] : u'\0';
            if (value >= 0xDC00 || low < 0xDC00 || low >= 0xE000) {
                std::free(result);
                return nullptr;
            }
            value = 0x10000 + ((value - 0xD800) << 10) + (low - 0xDC00);
            ++at;
        }
        count += EncodeSequence(value, result + count);
    }
    return Shrink(result, count);
}

void Zel0UTFRelease(void* text) {
    std::free(text);
}
