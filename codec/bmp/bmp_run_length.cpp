/*
 * Decodes and encodes run-length rows of 8-bit and 4-bit bitmaps. The reader keeps state between
 * rows, because a jump can skip rows and an end code leaves the rest blank, so rows must be
 * requested in file order. It gives one byte a pixel, whereas the encoder takes rows that are
 * already packed.
 */
#include "codec/bmp/bmp_run_length.h"

#include <utility>

void BmpRunLengthReader::ReadRow(uint8_t* row) {
    // Pixels that no code touches keep index 0, as do all rows after the end.
    std::memset(row, 0, width_);
    if (ended_)
        return;
    if (emptyRows_ > 0) {
        emptyRows_--;
        return;
    }
    // Pixels that reach past the end of the row are dropped.
    size_t position = std::exchange(firstColumn_, 0);
    for (;;) {
        const int count = reader_.Next();
        const int value = reader_.Next();
        if (value < 0) {
            ended_ = true;
            return;
        }
        // A jump or a long run can put position beyond the width, where the unsigned difference
        // would wrap.
        const size_t room = position < width_ ? width_ - position : 0;
        if (count > 0) {
            const size_t run = std::min<size_t>(count, room);
            if (bits_ == 8) {
                std::memset(row + position, value, run);
            } else {
                // The two halves alternate from the start of the run, whatever the column: 5
                // pixels of 0x12 give 1, 2, 1, 2, 1.
                for (size_t i = 0; i < run; i++)
                    row[position + i] = i % 2 ? value & 15 : value >> 4;
            }
            position += count;
        } else if (value == 0) {
            return;
        } else if (value == 1) {
            ended_ = true;
            return;
        } else if (value == 2) {
            const int right = reader_.Next();
            const int down = reader_.Next();
            if (down < 0) {
                ended_ = true;
                return;
            }
            position += right;
            if (down > 0) {
                // This row counts as the first step down, so a jump of 2 leaves one empty row and
                // resumes in the row after it.
                emptyRows_ = down - 1;
                firstColumn_ = position;
                return;
            }
        } else {
            Literal(row, position, value);
            position += value;
        }
    }
}

void BmpRunLengthReader::Literal(uint8_t* row, size_t position, size_t count) {
    uint8_t bytes[256];
    const size_t length = bits_ == 8 ? count : (count + 1) / 2;
    // Literals fill an even number of bytes, at most 256 for a count of 255. They are read in full
    // even if not shown, or the next code would start at the wrong byte.
    reader_.ReadOrZero(bytes, length + length % 2);
    const size_t shown = std::min(count, position < width_ ? width_ - position : 0);
    if (bits_ == 8) {
        std::memcpy(row + position, bytes, shown);
    } else {
        for (size_t i = 0; i < shown; i++)
            row[position + i] = i % 2 ? bytes[i / 2] & 15 : bytes[i / 2] >> 4;
    }
}

void AppendBmpRunLengthRow(std::vector<uint8_t>& out, std::span<const uint8_t> row, int bits, size_t width) {
    // Counts are in pixels, and a packed byte holds two.
    const size_t pixels = bits == 8 ? 1 : 2;
    const size_t longestRun = bits == 8 ? 255 : 127;
    // An even number of bytes lets a full block do without padding.
    const size_t longestLiteral = bits == 8 ? 254 : 126;
    // After a zero byte, 0, 1 and 2 are commands, so a literal block needs at least 3 pixels.
    const size_t shortestLiteral = bits == 8 ? 3 : 2;

    // The last byte of an odd width holds only one.
    const auto appendCount = [&](size_t count) {
        // Two bytes of a row 3 pixels wide count as 3, not 4. Since width shrinks here, codes must
        // be appended in row order.
        const size_t counted = std::min(count * pixels, width);
        width -= counted;
        out.push_back(static_cast<uint8_t>(counted));
    };
    const auto appendRun = [&](size_t count, uint8_t value) {
        appendCount(count);
        out.push_back(value);
    };
    const auto appendLiterals = [&](size_t from, size_t to) {
        while (from < to) {
            const size_t count = std::min(to - from, longestLiteral);
            if (count < shortestLiteral) {
                for (size_t i = 0; i < count; i++)
                    appendRun(1, row[from + i]);
            } else {
                out.push_back(0);
                appendCount(count);
                out.insert(out.end(), row.begin() + from, row.begin() + from + count);
                if (count % 2)
                    out.push_back(0);
            }
            from += count;
        }
    };

    size_t literals = 0; // where the pixels since the last run begin
    for (size_t at = 0; at < row.size();) {
        size_t end = at + 1;
        while (end < row.size() && row[end] == row[at] && end - at < longestRun)
            end++;
        // Literals collected so far have to go out before the run that follows them.
        if (end - at > 1) {
            appendLiterals(literals, at);
            appendRun(end - at, row[at]);
            literals = end;
        }
        at = end;
    }
    appendLiterals(literals, row.size());
    out.push_back(0);
    out.push_back(0);
}
