// Private: the two run-length codes of BMP files, for pixels of one byte and of half a byte.
#pragma once

#include "codec/bytes.h"

class BmpRunLengthReader {
public:
    // bits is 8 or 4; rows have one byte a pixel in both.
    BmpRunLengthReader(ZelIOStream* stream, int64_t position, int bits, int32_t width)
        : reader_(stream, position), bits_(bits), width_(width) {}

    void ReadRow(uint8_t* row);

private:
    void Literal(uint8_t* row, size_t position, size_t count);

    StreamReader reader_;
    int bits_;
    size_t width_;
    bool ended_ = false;
    // Where a jump inside the picture leads.
    size_t emptyRows_ = 0, firstColumn_ = 0;
};

// Appends one coded row of so many pixels. For half bytes the row is packed, high half first.
void AppendBmpRunLengthRow(std::vector<uint8_t>& out, std::span<const uint8_t> row, int bits, size_t width);
