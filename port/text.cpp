// Strict conversion between UTF-8 and UTF-16: text that is not valid gives no result instead of a guess.
#include "port/port.h"

#include "platform/system/text.h"

#include <cstdlib>

namespace {

// Asks for the size, then converts into a block of its own.
template <class Unit, class Convert>
Unit* Converted(Convert convert) {
    const int size = convert(nullptr, 0);
    auto* result = size > 0 ? static_cast<Unit*>(std::malloc(size * sizeof(Unit))) : nullptr;
    if (result)
        convert(result, size);
    return result;
}

} // namespace

char16_t* Zel0UTF16FromUTF8(const char* text) {
    if (!text)
        return nullptr;
    return Converted<char16_t>([&](char16_t* target, int size) {
        return MultiByteToWideChar(CP_UTF8, MB_ERR_INVALID_CHARS, text, -1, target, size);
    });
}

char* Zel0UTF8FromUTF16(const char16_t* text) {
    if (!text)
        return nullptr;
    return Converted<char>([&](char* target, int size) {
        return WideCharToMultiByte(CP_UTF8, WC_ERR_INVALID_CHARS, text, -1, target, size, nullptr, nullptr);
    });
}

void Zel0UTFRelease(void* text) {
    std::free(text);
}
