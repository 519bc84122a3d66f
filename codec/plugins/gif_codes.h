// Private: the variable-length codes of GIF pictures.
#pragma once

#include "codec/bytes.h"

constexpr int kMostGifCodes = 4096;

class GifDecoder {
public:
    // The reader stands at the code size byte.
    explicit GifDecoder(StreamReader reader);

    // The next pixels, as many as asked; data that ends or breaks off before raises kErrorDecode.
    void Read(uint8_t* to, size_t count);

private:
    int NextCode();
    int NextByte();
    // Writes the pixels of a code so that the last one lies before end.
    void Unfold(int code, uint8_t* end) const;
    void Clear();

    StreamReader reader_;
    int codeSize_;
    int width_, next_, previous_;
    uint32_t bits_ = 0;
    int bitCount_ = 0;
    int blockLeft_ = 0;
    uint16_t prefix_[kMostGifCodes];
    uint16_t length_[kMostGifCodes];
    uint8_t last_[kMostGifCodes], first_[kMostGifCodes];
    // Pixels of a code that went past what was asked.
    uint8_t pending_[kMostGifCodes];
    size_t pendingAt_ = 0, pendingEnd_ = 0;
};

// Appends data blocks to a record that the caller writes and empties from time to time.
class GifEncoder {
public:
    GifEncoder(int codeSize, std::vector<uint8_t>& out);

    void Write(const uint8_t* pixels, size_t count);
    void Finish();

private:
    static constexpr int kSlots = 5003;
    static constexpr int kNone = 4097;

    void Put(int code);
    void PutByte(uint8_t byte);
    void Clear();

    std::vector<uint8_t>& out_;
    int codeSize_;
    int width_, next_, limit_;
    int pendingCode_ = kNone;
    uint32_t bits_ = 0;
    int bitCount_ = 0;
    uint8_t block_[255];
    int blockBytes_ = 0;
    int16_t code_[kSlots];
    uint16_t prefix_[kSlots];
    uint8_t pixel_[kSlots];
};
