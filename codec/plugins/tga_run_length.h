// Private: the packets of run-length coded TGA pictures. Pixels have 1 to 4 bytes.
#pragma once

#include "codec/bytes.h"

class TgaRunLengthReader {
public:
    TgaRunLengthReader(ZelIOStream* stream, int64_t position, size_t pixelBytes)
        : reader_(stream, position), pixelBytes_(pixelBytes) {}

    // A packet may go on in the next row. What a cut file lacks is 0.
    void ReadRow(std::span<uint8_t> row);

private:
    StreamReader reader_;
    size_t pixelBytes_;
    size_t bytesLeft_ = 0; // of the packet at work
    bool repeats_ = false;
    uint8_t pixel_[4] = {};
};

// Appends one row as packets of its own.
void AppendTgaPackets(std::vector<uint8_t>& out, std::span<const uint8_t> row, size_t pixelBytes);
