// Private: a large JPEG picture is compressed in strips, on all cores. Each strip is a small JPEG file of its
// own whose blocks are restarted in every row; their compressed rows, joined, are those of the whole picture.
#pragma once

#include "codec/io/jpeg_library.h"

#include <functional>
#include <vector>

class JpegStrips {
public:
    // Sets an encoder up for so many rows, with blocks 8 rows high, and starts it; the first one also gets
    // what the file says of itself. It is called on any thread and may raise.
    using Start = std::function<void(JpegEncoder& encoder, int rows, bool isFirst)>;

    JpegStrips(ZelIOStream* stream, int height, size_t rowBytes, Start start);

    // The file is complete with the last row. Raises kErrorWrite.
    void Add(const uint8_t* row);
    int RowsLeft() const { return height_ - written_ - waiting_; }

private:
    std::vector<uint8_t> Compress(int strip);
    void WriteWaiting();

    ZelIOStream* stream_;
    const int height_;
    const size_t rowBytes_;
    const Start start_;
    std::vector<uint8_t> rows_;
    int written_ = 0, waiting_ = 0; // rows
};
