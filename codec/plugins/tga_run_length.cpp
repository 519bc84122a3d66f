/*
 * Codes and decodes the packets of run-length coded TGA rows. The reader keeps its packet between
 * calls, so one object must read the rows in file order, while the writer keeps nothing and ends
 * its packets with the row.
 */
#include "codec/plugins/tga_run_length.h"

void TgaRunLengthReader::ReadRow(std::span<uint8_t> row) {
    for (size_t at = 0; at < row.size();) {
        if (bytesLeft_ == 0) {
            const int head = reader_.Next();
            if (head < 0) {
                std::fill(row.begin() + at, row.end(), uint8_t{0});
                return;
            }
            repeats_ = head & 0x80;
            // The low seven bits hold the pixel count less one: with 3-byte pixels, 0x83 repeats
            // one pixel over (3 + 1) * 3 = 12 bytes.
            bytesLeft_ = ((head & 0x7F) + 1) * pixelBytes_;
            if (repeats_)
                reader_.ReadOrZero(pixel_, pixelBytes_);
        }
        // Rows hold whole pixels, so a packet is always cut between two.
        const size_t part = std::min(bytesLeft_, row.size() - at);
        uint8_t* to = row.data() + at;
        if (!repeats_) {
            reader_.ReadOrZero(to, part);
        } else if (pixelBytes_ == 1) {
            std::memset(to, pixel_[0], part);
        } else {
            for (size_t i = 0; i < part; i += pixelBytes_)
                std::memcpy(to + i, pixel_, pixelBytes_);
        }
        at += part;
        bytesLeft_ -= part;
    }
}

// Two or more equal pixels become a run; the others wait until a run or the end of the row writes
// them. With one-byte pixels, A B B B C gives 00 A, 82 B, 00 C.
void AppendTgaPackets(std::vector<uint8_t>& out, std::span<const uint8_t> row, size_t pixelBytes) {
    constexpr size_t kLongestPacket = 128;
    const size_t pixels = row.size() / pixelBytes;
    const auto isEqual = [&](size_t a, size_t b) {
        return std::memcmp(&row[a * pixelBytes], &row[b * pixelBytes], pixelBytes) == 0;
    };
    const auto append = [&](size_t from, size_t count) {
        out.insert(out.end(), row.begin() + from * pixelBytes, row.begin() + (from + count) * pixelBytes);
    };
    size_t raw = 0; // where the pixels since the last run begin
    const auto appendRaw = [&](size_t end) {
        while (raw < end) {
            const size_t count = std::min(end - raw, kLongestPacket);
            out.push_back(static_cast<uint8_t>(count - 1));
            append(raw, count);
            raw += count;
        }
    };
    for (size_t at = 0; at < pixels;) {
        size_t end = at + 1;
        while (end < pixels && end - at < kLongestPacket && isEqual(at, end))
            end++;
        if (end - at > 1) {
            appendRaw(at);
            out.push_back(static_cast<uint8_t>(0x80 | (end - at - 1)));
            append(at, 1);
            // appendRaw has stopped where the run begins, and the pixels of the run must not be
            // written a second time.
            raw = end;
        }
        at = end;
    }
    appendRaw(pixels);
}
