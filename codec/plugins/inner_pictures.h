// Private: the pictures inside a layered file: each is a whole JPEG or BMP file behind a block head, read and
// written through the image interface. Failures raise a CodedError.
#pragma once

#include "codec/plugins/sub_stream.h"

#include <memory>

// The quality at which pictures are stored as BMP.
constexpr int kLossless = 100;

struct UnloadPlugs {
    void operator()(PlugTable* table) const { zelIOUnloadPlugs(table); }
};

class InnerReader {
public:
    // The offset is that of the picture's block.
    InnerReader(PlugTable* plugs, ZelIOStream* stream, uint32_t offset);
    InnerReader(const InnerReader&) = delete;
    InnerReader& operator=(const InnerReader&) = delete;

    void ReadRows(int count, uint8_t* to, int32_t step);

    ImageInfo info{};
    RowFormat rows{};

private:
    SubStream stream_;
    FileImage image_;
};

class InnerWriter {
public:
    // The file begins at the position. bits is 8 for grey, 24 for blue, green, red.
    InnerWriter(ZelIOStream* stream, int64_t position, int32_t width, int32_t height, int bits, int quality);
    InnerWriter(const InnerWriter&) = delete;
    InnerWriter& operator=(const InnerWriter&) = delete;

    void WriteRows(int count, uint8_t* from, int32_t step);

private:
    SubStream stream_;
    FileImage image_;
};
