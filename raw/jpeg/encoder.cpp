#include "raw/jpeg/encoder.h"

#include "raw/jpeg/standard_tables.h"
#include "raw/jpeg/transforms.h"

#include <algorithm>
#include <bit>
#include <cstdlib>
#include <numeric>
#include <vector>

namespace raw::jpeg {
namespace {

// In 16-bit fixed point; each gives a sample around 0.
struct ColorWeights {
    int blue, green, red, offset;

    int Apply(int b, int g, int r) const { return (blue * b + green * g + red * r + offset) >> 16; }
};
constexpr ColorWeights kToLuma = {7471, 38470, 19595, 32768 - (kMidGrey << 16)};
constexpr ColorWeights kToBlueChroma = {32768, -21709, -11059, 32767};
constexpr ColorWeights kToRedChroma = {-5329, -27439, 32768, 32767};

struct Code {
    int bits = 0, length = 0;
};
using Codes = std::array<Code, 256>; // by symbol

Codes CodesOf(const HuffmanTable& table) {
    Codes codes;
    table.ForEachCode([&](int index, int code, int length) { codes[table.symbols[index]] = {code, length}; });
    return codes;
}

struct Coding {
    StandardTables tables;
    BlockValues divisors = DivisorsFor(tables.quantization);
    Codes dc = CodesOf(tables.dc), ac = CodesOf(tables.ac);
};

class JpegEncoder {
public:
    JpegEncoder(const Picture& picture, Chroma chroma, int quality)
        : picture_(picture),
          lumaColumns_(chroma == Chroma::kFull ? 1 : 2), codings_{{LumaTables(quality)},
                                                                  {ChromaTables(quality)}} {}

    bool Encode(std::span<const uint8_t> exif, const Sink& sink) {
        WriteJpegHeaders(exif);
        for (int top = 0; top < picture_.height; top += kBlockSide) {
            for (int left = 0; left < picture_.width; left += lumaColumns_ * kBlockSide)
                EncodeMcu(left, top);
            if (!sink(bytes_))
                return false;
            bytes_.clear();
        }
        PutBits({0x7F, 7}); // completes the last byte
        Put({kMarkerPrefix, kEndOfImage});
        return sink(bytes_);
    }

private:
    void Put(std::initializer_list<int> values) {
        for (const int value : values)
            bytes_.push_back(static_cast<uint8_t>(value));
    }
    void PutAll(std::span<const uint8_t> values) {
        for (const uint8_t value : values)
            bytes_.push_back(value);
    }
    void StartSegment(Marker marker, size_t bodySize) {
        const int length = static_cast<int>(bodySize) + 2;
        Put({kMarkerPrefix, marker, length >> 8, length});
    }
    void PutSegment(Marker marker, std::initializer_list<int> body) {
        StartSegment(marker, body.size());
        Put(body);
    }

    void PutHuffmanTable(int name, const HuffmanTable& table) {
        const size_t symbols = std::accumulate(table.counts.begin(), table.counts.end(), 0);
        StartSegment(kHuffmanTables, 1 + table.counts.size() + symbols);
        Put({name});
        PutAll(table.counts);
        PutAll({table.symbols.data(), symbols});
    }

    void WriteJpegHeaders(std::span<const uint8_t> exif) {
        Put({kMarkerPrefix, kStartOfImage});
        if (exif.empty()) {
            // Version 1.01, square pixels, no thumbnail.
            PutSegment(kJfifSegment, {'J', 'F', 'I', 'F', 0, 1, 1, 0, 0, 1, 0, 1, 0, 0});
        } else {
            StartSegment(kExifSegment, exif.size());
            PutAll(exif);
        }
        for (const int number : {0, 1}) {
            StartSegment(kQuantizationTables, 1 + kBlockSize);
            Put({number});
            for (const int position : kZigZag)
                Put({codings_[number].tables.quantization[position]});
        }
        // For each component: its id, its blocks across and down, its quantisation table.
        PutSegment(kBaselineFrame,
                   {kSampleBits, picture_.height >> 8, picture_.height, picture_.width >> 8, picture_.width,
                    kComponents, 1, lumaColumns_ << 4 | 1, 0, 2, 0x11, 1, 3, 0x11, 1});
        for (const int number : {0, 1}) {
            PutHuffmanTable(number, codings_[number].tables.dc);
            PutHuffmanTable(number | kAcTableFlag, codings_[number].tables.ac);
        }
        // For each component: its id and its Huffman tables. Then the band of coefficients: all.
        PutSegment(kStartOfScan, {kComponents, 1, 0x00, 2, 0x11, 3, 0x11, 0, kBlockSize - 1, 0});
    }

    // A sample covers `span` pixels of a row, 1 or 2. Beyond the picture the last sample is repeated.
    BlockValues Samples(const ColorWeights& weights, int left, int top, int span) const {
        const int lastX = picture_.width - 1, lastStart = lastX / span * span;
        BlockValues samples;
        for (int y = 0; y < kBlockSide; ++y) {
            const size_t rowIndex = std::max(picture_.height - 1 - top - y, 0);
            const uint8_t* row = picture_.pixels + rowIndex * picture_.stride;
            for (int x = 0; x < kBlockSide; ++x) {
                const int start = std::min(left + x * span, lastStart);
                const uint8_t* a = row + start * kComponents;
                const uint8_t* b = row + std::min(start + span - 1, lastX) * kComponents;
                samples[y * kBlockSide + x] =
                    weights.Apply((a[0] + b[0]) >> 1, (a[1] + b[1]) >> 1, (a[2] + b[2]) >> 1);
            }
        }
        return samples;
    }

    void EncodeMcu(int left, int top) {
        for (int i = 0; i < lumaColumns_; ++i)
            EncodeBlock(Samples(kToLuma, left + i * kBlockSide, top, 1), codings_[0], predictors_[0]);
        EncodeBlock(Samples(kToBlueChroma, left, top, lumaColumns_), codings_[1], predictors_[1]);
        EncodeBlock(Samples(kToRedChroma, left, top, lumaColumns_), codings_[1], predictors_[2]);
    }

    void EncodeBlock(const BlockValues& samples, const Coding& coding, int& predictor) {
        const Coefficients block = ForwardTransform(samples, coding.divisors);
        PutValue(coding.dc, 0, block[0] - predictor);
        predictor = block[0];
        int zeros = 0;
        for (int k = 1; k < kBlockSize; ++k) {
            const int value = block[kZigZag[k]];
            if (value == 0) {
                ++zeros;
                continue;
            }
            for (; zeros >= 16; zeros -= 16)
                PutBits(coding.ac[kSixteenZeros]);
            PutValue(coding.ac, zeros, value);
            zeros = 0;
        }
        if (zeros > 0)
            PutBits(coding.ac[kEndOfBlock]);
    }

    void PutValue(const Codes& codes, int zerosBefore, int value) {
        const int size = static_cast<int>(std::bit_width(static_cast<unsigned>(std::abs(value))));
        PutBits(codes[zerosBefore << 4 | size]);
        PutBits({value < 0 ? value + (1 << size) - 1 : value, size});
    }

    void PutBits(Code code) {
        bits_ = bits_ << code.length | static_cast<uint32_t>(code.bits);
        for (bitCount_ += code.length; bitCount_ >= 8; bitCount_ -= 8) {
            bytes_.push_back(static_cast<uint8_t>(bits_ >> (bitCount_ - 8)));
            if (bytes_.back() == kMarkerPrefix)
                bytes_.push_back(0);
        }
    }

    const Picture picture_;
    const int lumaColumns_;   // blocks in an MCU
    const Coding codings_[2]; // luma, chroma
    int predictors_[kComponents] = {};
    std::vector<uint8_t> bytes_;
    uint32_t bits_ = 0;
    int bitCount_ = 0;
};

} // namespace

bool Picture::IsEncodable() const {
    return pixels && std::min(width, height) >= 1 && std::max(width, height) <= kMaxSide &&
           stride >= width * kComponents;
}

bool EncodeJpeg(const Picture& picture, Chroma chroma, int quality, std::span<const uint8_t> exif,
                const Sink& sink) {
    return picture.IsEncodable() && JpegEncoder(picture, chroma, quality).Encode(exif, sink);
}

} // namespace raw::jpeg
