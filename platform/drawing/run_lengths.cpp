/*
 * Expands run-length codes into rows of one byte a pixel. A cursor x, y moves over zeroed rows
 * while the code is read in pairs: a count above 0 repeats its value, a count of 0 brings an
 * escape or a stretch.
 */
#include "platform/drawing/run_lengths.h"

#include "platform/bytes.h"
#include "platform/numbers.h"

namespace {

// What follows a count of 0. Higher values are the length of a stretch.
enum Escape { kNextRow, kEnd, kStep };

} // namespace

std::vector<uint8_t> UnpackRunLengths(std::span<const uint8_t> code, SIZE size, bool halves) {
    const BoundedBytes<ERROR_INVALID_PARAMETER> bytes(code);
    const size_t width = size.cx, height = size.cy, stride = RowStride<size_t>(width, 8);
    std::vector<uint8_t> rows(stride * height);
    size_t x = 0, y = 0;
    const auto put = [&](uint8_t byte, size_t index) {
        // x goes on past the width, so surplus pixels are dropped and do not wrap into the next
        // row.
        if (x < width)
            rows[y * stride + x] = !halves ? byte : index % 2 ? byte & 15 : byte >> 4;
        ++x;
    };
    for (size_t at = 0; bytes.Has(at, 2) && y < height;) {
        const uint8_t count = bytes.U8(at), value = bytes.U8(at + 1);
        at += 2;
        if (count > 0) {
            for (size_t i = 0; i < count; ++i)
                put(value, i);
        } else if (value == kNextRow) {
            x = 0;
            ++y;
        } else if (value == kEnd) {
            break;
        } else if (value == kStep) {
            x += bytes.U8(at);
            y += bytes.U8(at + 1);
            at += 2;
        } else {
            for (size_t i = 0; i < value; ++i)
                put(bytes.U8(at + (halves ? i / 2 : i)), i);
            // Stretches fill whole pairs of bytes: 5 pixels of four bits take 3 bytes, and 1 is
            // skipped.
            const size_t length = halves ? (value + 1) / 2 : value;
            at += length + length % 2;
        }
    }
    return rows;
}
