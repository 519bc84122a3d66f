/*
 * Reads records of the form "tag{value}" from a part of a file through a window of 1024 letters.
 * Refill() reads raw bytes, and Cook() drops unescaped quotation marks and unquoted blanks before
 * they enter the window. A reader of a single value looks ahead, checks the value with its brace
 * and only then consumes it. The caller reads a tag, then its value or the records inside, and
 * leaves a record with IsAtEnd() or Skip().
 */
#include "skin/engine/reading/markup_reader.h"

#include <algorithm>
#include <cstring>

namespace {

int HexDigit(char letter) {
    if (letter >= '0' && letter <= '9')
        return letter - '0';
    letter |= 0x20;
    return letter >= 'a' && letter <= 'f' ? letter - 'a' + 10 : -1;
}

// Like the C library's for 32-bit words: too much gives the largest number, and a minus wraps. Answers where
// the number ends.
size_t ReadHex(std::string_view text, uint32_t* value) {
    size_t at = 0;
    while (at < text.size() && (text[at] == ' ' || (text[at] >= '\t' && text[at] <= '\r')))
        at++;
    const bool isNegative = at < text.size() && text[at] == '-';
    if (at < text.size() && (text[at] == '-' || text[at] == '+'))
        at++;
    // The prefix counts only with a digit after it: 0x alone reads as 0 and ends at the x.
    if (at + 2 < text.size() && text[at] == '0' && (text[at + 1] | 0x20) == 'x' &&
        HexDigit(text[at + 2]) >= 0)
        at += 2;
    uint64_t sum = 0;
    size_t digits = 0;
    // Held at 2 to the 32nd, the sum cannot overflow its 64 bits however many digits come, and it
    // stays above UINT32_MAX.
    for (; at < text.size() && HexDigit(text[at]) >= 0; at++, digits++)
        sum = std::min<uint64_t>(sum * 16 + HexDigit(text[at]), uint64_t{1} << 32);
    const bool isTooMuch = sum > UINT32_MAX;
    *value = isTooMuch ? UINT32_MAX : static_cast<uint32_t>(isNegative ? -sum : sum);
    return digits ? at : 0;
}

bool IsOneOf(char letter, std::string_view letters) {
    return letters.find(letter) != std::string_view::npos;
}

} // namespace

MarkupReader::MarkupReader(FileBytes file, uint64_t start, uint64_t length)
    : file_(std::move(file)), start_(start), length_(std::min(length, file_.Room(start))) {
    Refill(0);
}

// ---- The window

void MarkupReader::Refill(size_t from) {
    fill_ = from;
    // Cooking can shorten what was read, so reading goes on until the window is full or nothing
    // more comes. No more raw bytes are read than there is room for, and Cook() never writes more
    // than it gets.
    while (consumed_ < length_ && fill_ < kWindow) {
        uint8_t raw[kWindow];
        const size_t wanted = static_cast<size_t>(std::min<uint64_t>(kWindow - fill_, length_ - consumed_));
        const size_t read = file_.ReadSome(start_ + consumed_, raw, wanted);
        if (!read)
            return;
        consumed_ += read;
        Cook(raw, read);
    }
}

// The two flags are members because a quotation or an escape may start in one read and end in the
// next. Backslashes stay in the window, so that the readers can tell an escaped brace from one
// that ends a value.
void MarkupReader::Cook(const uint8_t* raw, size_t count) {
    for (size_t i = 0; i < count && raw[i]; i++) {
        const char letter = static_cast<char>(raw[i]);
        if (letter == '\\') {
            isEscaped_ = !isEscaped_;
        } else if ((letter == '\'' || letter == '"') && !isEscaped_) {
            isQuoted_ = !isQuoted_;
            continue;
        } else if (!isQuoted_ && IsOneOf(letter, " \t\r\n")) {
            continue;
        } else {
            isEscaped_ = false;
        }
        window_[fill_++] = letter;
    }
}

// The view points into the window and is good until the next LookAhead() or Consume(). For counts
// up to kWindow it is shorter than asked only near the end, as a window that is not full has
// nothing more to come.
std::string_view MarkupReader::LookAhead(size_t count) {
    if (fill_ - position_ < count && fill_ == kWindow) {
        const size_t left = fill_ - position_;
        std::memmove(window_, window_ + position_, left);
        position_ = 0;
        Refill(left);
    }
    return {window_ + position_, std::min(count, fill_ - position_)};
}

bool MarkupReader::Consume(size_t count) {
    if (count > fill_ - position_)
        return false;
    position_ += count;
    // An empty window is refilled at once, so an empty view from LookAhead() means the end.
    if (position_ == fill_) {
        position_ = 0;
        Refill(0);
    }
    return true;
}

// ---- Values

std::optional<std::string> MarkupReader::ReadTag(size_t size) {
    const std::string_view ahead = LookAhead(std::min(size, kWindow));
    bool isEscaped = false;
    for (size_t i = 0; i < ahead.size(); i++) {
        if (ahead[i] == '{' && !isEscaped) {
            // Copied first, as Consume() may overwrite the window.
            std::string tag(ahead.substr(0, i));
            Consume(i + 1);
            return tag;
        }
        isEscaped = ahead[i] == '\\' && !isEscaped;
    }
    return {};
}

std::optional<uint32_t> MarkupReader::ReadShortTag() {
    const std::optional<std::string> text = ReadTag(5);
    if (!text)
        return {};
    uint32_t tag = 0;
    std::memcpy(&tag, text->data(), text->size());
    return tag;
}

std::optional<int32_t> MarkupReader::ReadInteger() {
    // Room for the mark, ten letters and the brace; with more digits the brace is out of sight and
    // the reading fails.
    const std::string_view ahead = LookAhead(12);
    if (!ahead.starts_with('#'))
        return {};
    uint32_t value = 0;
    const size_t end = 1 + ReadHex(ahead.substr(1), &value);
    if (end >= ahead.size() || ahead[end] != '}')
        return {};
    Consume(end + 1);
    return static_cast<int32_t>(value);
}

std::optional<std::string> MarkupReader::ReadText(size_t size) {
    const std::string_view ahead = LookAhead(260);
    std::string text;
    // The brace must come while the text is still shorter than `size`: with 9, eight letters pass
    // and nine fail.
    for (size_t i = 0; i < ahead.size() && text.size() < size; i++) {
        if (ahead[i] == '}') {
            Consume(i + 1);
            return text;
        }
        if (ahead[i] != '\\') {
            text += ahead[i];
        } else if (++i < ahead.size()) {
            // Only these four lose their backslash; before any other letter it is part of the
            // text.
            if (!IsOneOf(ahead[i], "\\'\"}"))
                text += '\\';
            text += ahead[i];
        }
    }
    return {};
}

// The digits are the bytes of the number as they lie in memory, the lowest first.
std::optional<double> MarkupReader::ReadReal() {
    const std::string_view ahead = LookAhead(18);
    const size_t end = ahead.find('}');
    if (!ahead.starts_with('~') || end == std::string_view::npos)
        return {};
    // Zeros left out in front are filled in: "~f03f}" has its brace at 5, gets 12 zeros and ends
    // in the bytes F0 3F, which makes the bits 3FF0000000000000, or 1.0. The brace is at 17 at the
    // latest, so the count cannot fall below 0.
    std::string digits(17 - end, '0');
    digits += ahead.substr(1, end - 1);
    uint64_t bits = 0;
    for (size_t i = 0; i < 16; i++) {
        const int digit = HexDigit(digits[i]);
        if (digit < 0)
            return {};
        bits |= static_cast<uint64_t>(digit) << (i / 2 * 8 + (i % 2 ? 0 : 4));
    }
    Consume(end + 1);
    double value;
    std::memcpy(&value, &bits, sizeof(value));
    return value;
}

bool MarkupReader::IsAtEnd() {
    return LookAhead(1) == "}" && Consume(1);
}

bool MarkupReader::Skip() {
    bool isEscaped = false;
    // Goes one letter at a time, so a record may be longer than the window. An escaped brace does
    // not change the depth.
    for (int64_t depth = 1; depth;) {
        const std::string_view next = LookAhead(1);
        if (next.empty())
            return false;
        const char letter = next[0];
        Consume(1);
        if (isEscaped || letter == '\\')
            isEscaped = !isEscaped;
        else
            depth += letter == '{' ? 1 : letter == '}' ? -1 : 0;
    }
    return true;
}

std::optional<POINT> MarkupReader::ReadPoint(bool skipsOthers) {
    // A field that comes twice keeps its last value. When a later field fails, those before it
    // stay consumed.
    POINT point = {};
    while (!IsAtEnd()) {
        const std::optional<std::string> tag = ReadTag(8);
        if (!tag)
            return {};
        if (*tag != "x" && *tag != "y") {
            if (!skipsOthers || !Skip())
                return {};
            continue;
        }
        const std::optional<int32_t> value = ReadInteger();
        if (!value)
            return {};
        (*tag == "x" ? point.x : point.y) = *value;
    }
    return point;
}

std::optional<RECT> MarkupReader::ReadRectangle() {
    RECT rectangle = {};
    while (!IsAtEnd()) {
        const std::optional<std::string> tag = ReadTag(8);
        const std::optional<int32_t> value = tag ? ReadInteger() : std::nullopt;
        if (!value)
            return {};
        // Four letters decide, so "righ" and "bott" do as well as the full names.
        const std::string_view side = std::string_view(*tag).substr(0, 4);
        if (side == "left")
            rectangle.left = *value;
        else if (side == "top")
            rectangle.top = *value;
        else if (side == "righ")
            rectangle.right = *value;
        else if (side == "bott")
            rectangle.bottom = *value;
        else
            return {};
    }
    return rectangle;
}
