// Private to raw/. Lossless JPEG: each sample is a prediction from its neighbours and a coded difference.
#pragma once

#include "raw/decode/jpeg_header.h"

namespace raw::dng {

// The bits of a scan. Behind a marker or the end it gives zeros, so that only whole rows need a check.
class ScanBits {
public:
    explicit ScanBits(std::span<const uint8_t> scan) : at_(scan.data()), end_(at_ + scan.size()) {}

    // Makes 32 bits ready: a code and its difference.
    void Fill();
    uint32_t Peek(int32_t count) const { return static_cast<uint32_t>(cache_ >> 32 >> (32 - count)); }
    void Skip(int32_t count) {
        cache_ <<= count;
        ready_ -= count;
    }
    bool RanOut() const { return padding_ > ready_; }
    void PassRestart(int32_t number);

private:
    const uint8_t *at_, *end_;
    uint64_t cache_ = 0; // the next bit is the highest
    int32_t ready_ = 0, padding_ = 0;
};

class DifferenceCode {
public:
    explicit DifferenceCode(std::span<const uint8_t> table);
    int32_t Read(ScanBits& bits) const;

private:
    static constexpr int32_t kLookupBits = 10;
    struct Code {
        uint8_t length, category; // the category is the number of bits that follow
    };
    Code LongCode(uint32_t next16) const;

    std::array<Code, 1 << kLookupBits> lookup_{};
    // By length: the first code that is too large, and what leads from a code to its category.
    std::array<int32_t, kLongestCode + 1> limits_{}, offsets_{};
    std::span<const uint8_t> categories_;
};

class LosslessJpeg {
public:
    explicit LosslessJpeg(const FileBytes& segment);

    // The next samples of the stream, wherever its own rows end.
    void Read(std::span<uint16_t> samples);

private:
    void DecodeRow();
    template <int32_t kPredictor>
    void DecodeRowWith(bool first);

    JpegHeader header_;
    ScanBits bits_;
    std::vector<DifferenceCode> codes_; // one a component
    int32_t predictor_ = 0, pointTransform_ = 0, restartRows_ = 0;
    std::vector<uint16_t> row_, above_;
    int32_t rowsDone_ = 0;
    size_t handedOut_ = 0; // of row_
};

} // namespace raw::dng
