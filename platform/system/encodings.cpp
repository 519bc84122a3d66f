/*
 * Turns whole texts into UTF-8 with one iconv converter that lives as long as the decoder.
 */
#include "platform/system/encodings.h"

#include <iconv.h>

static const iconv_t kNone = reinterpret_cast<iconv_t>(-1);

TextDecoder::TextDecoder(const char* encoding) : converter_(iconv_open("UTF-8", encoding)) {}

TextDecoder::~TextDecoder() {
    if (converter_ != kNone) {
        iconv_close(converter_);
    }
}

std::optional<std::string> TextDecoder::ToUtf8(std::string_view bytes) const {
    // A letter takes at most 4 bytes in UTF-8.
    constexpr size_t kLongestLetter = 4;
    if (converter_ == kNone) {
        return std::nullopt;
    }
    std::string text(bytes.size() * kLongestLetter, 0);
    char *from = const_cast<char*>(bytes.data()), *to = text.data();
    size_t left = bytes.size(), room = text.size();
    // Forgets any state that an earlier text, perhaps a broken one, left in the converter.
    iconv(converter_, nullptr, nullptr, nullptr, nullptr);
    iconv(converter_, &from, &left, &to, &room);
    text.resize(text.size() - room);
    // Bytes are left over when iconv stopped at one that it could not convert.
    return left == 0 ? std::optional(text) : std::nullopt;
}
