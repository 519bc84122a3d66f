/*
 * Gives a span's pixels one row at a time, pointing into the span where it can and building a
 * repeated row otherwise.
 */
#include "skin/surface/images/composing/span_rows.h"

#include <algorithm>
#include <cstring>

// Only a reference to the span is kept, so it has to outlive this object. A span without pixels is
// one value, lowest byte first, built once for all rows.
SpanRows::SpanRows(const LayerSpan& span, int bytesPerPixel, int width)
    : span_(span), bytesPerPixel_(bytesPerPixel), rowBytes_(width * bytesPerPixel) {
    if (!span.pixels) {
        const uint8_t value[3] = {static_cast<uint8_t>(span.value), static_cast<uint8_t>(span.value >> 8),
                                  static_cast<uint8_t>(span.value >> 16)};
        Repeat(value, bytesPerPixel, 0);
    } else {
        repeatsAcross_ = span.tileSize.cx && span.tileSize.cx - span.tileOffset.x < width;
    }
}

const uint8_t* SpanRows::Row(int y) {
    if (!span_.pixels)
        return built_.data();
    int row = y;
    if (span_.tileSize.cy)
        row = (span_.tileOffset.y + y) % span_.tileSize.cy - span_.tileOffset.y;
    const uint8_t* pixels = span_.pixels + row * span_.stride;
    if (!repeatsAcross_)
        return pixels;
    if (const int periodRow = row + span_.tileOffset.y; periodRow != builtRow_) {
        builtRow_ = periodRow;
        const int offset = span_.tileOffset.x * bytesPerPixel_;
        Repeat(pixels - offset, span_.tileSize.cx * bytesPerPixel_, offset);
    }
    return built_.data();
}

void SpanRows::Repeat(const uint8_t* period, int periodBytes, int start) {
    built_.resize(rowBytes_);
    // The row starts inside the period. For 8 bytes, start 5 and a row of 30, it grows from 3 to
    // 8, 16 and 30.
    int done = std::min(rowBytes_, periodBytes - start);
    std::memcpy(built_.data(), period + start, done);
    const int rest = std::min(start, rowBytes_ - done);
    std::memcpy(built_.data() + done, period, rest);
    done += rest;
    // One period stands there; each copy doubles what does.
    while (done < rowBytes_) {
        const int copied = std::min(done, rowBytes_ - done);
        std::memcpy(built_.data() + done, built_.data(), copied);
        done += copied;
    }
}
