// Private: reads the markup of layouts, "tag{value}", out of a part of a file. It holds one small window of
// it.
//
// Blanks count only in quotation marks, and those never reach a value. Every reader but Skip consumes nothing
// when it fails.
#pragma once

#include "skin/engine/reading/file_bytes.h"

#include <optional>
#include <string>
#include <string_view>

class MarkupReader {
public:
    MarkupReader(FileBytes file, uint64_t start, uint64_t length);

    // The name of the next record, shorter than `size`, and its brace.
    std::optional<std::string> ReadTag(size_t size);
    // A name of up to four letters, as Tag() makes it.
    std::optional<uint32_t> ReadShortTag();
    std::optional<int32_t> ReadInteger();
    // Shorter than `size`.
    std::optional<std::string> ReadText(size_t size);
    std::optional<double> ReadReal();
    // Consumes the brace that ends the record, if it comes next.
    bool IsAtEnd();
    // Goes past the rest of the record.
    bool Skip();

    // What the record holds in any order; the missing ones are 0. Others fail, or are skipped.
    std::optional<POINT> ReadPoint(bool skipsOthers = false);
    std::optional<RECT> ReadRectangle();

private:
    static constexpr size_t kWindow = 1024;

    void Refill(size_t from);
    void Cook(const uint8_t* raw, size_t count);
    std::string_view LookAhead(size_t count);
    bool Consume(size_t count);

    FileBytes file_;
    uint64_t start_, length_;
    uint64_t consumed_ = 0;
    char window_[kWindow];
    size_t fill_ = 0;
    size_t position_ = 0;
    bool isEscaped_ = false;
    bool isQuoted_ = false;
};
