// Texts in the 8-bit encodings of other systems.
#pragma once

#include <optional>
#include <string>
#include <string_view>

class TextDecoder {
public:
    // By a name such as "CP1251". One that the host doesn't know decodes nothing.
    explicit TextDecoder(const char* encoding);
    TextDecoder(const TextDecoder&) = delete;
    ~TextDecoder();

    // None when the bytes are not in the encoding, or end within a letter.
    std::optional<std::string> ToUtf8(std::string_view bytes) const;

private:
    void* converter_;
};
