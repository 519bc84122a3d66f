/*
 * Writes a baseline JPEG from a picture whose bottom row is first in memory. EncodeJpeg checks the
 * picture, then the encoder writes the headers and goes through the MCUs from the top left.
 * Samples are transformed and quantised block by block, turned into Huffman codes and collected as
 * bytes, which go to the sink after each row of MCUs. The predictors and the unfinished bits carry
 * over from block to block, so the blocks must be coded in stream order and an encoder serves for
 * one picture.
 */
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
    // The luma weights add up to 65536, so white gives 255 - 128 = 127. The chroma weights add up
    // to 0, so greys give 0. Their offset is one less than a half: pure blue comes to 8388607,
    // which is cut to 127, where a full half would give 128.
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

// Turns the table round, from codes in order to codes by symbol. Symbols that the table lacks keep
// length 0.
Codes CodesOf(const HuffmanTable& table) {
    Codes codes;
    table.ForEachCode([&](int index, int code, int length) { codes[table.symbols[index]] = {code, length}; });
    return codes;
}

// The members are initialised in this order, and the later ones are computed from tables, so it
// must stay first.
struct Coding {
    StandardTables tables;
    BlockValues divisors = DivisorsFor(tables.quantization);
    Codes dc = CodesOf(tables.dc), ac = CodesOf(tables.ac);
};

class JpegEncoder {
public:
    // Grey ignores the chroma setting, and its MCU is a single block.
    JpegEncoder(const Picture& picture, Chroma chroma, int quality)
        : picture_(picture), componentCount_(picture.isGray ? 1 : kComponents),
          lumaColumns_(!picture.isGray && (chroma == Chroma::kHalfWidth || chroma == Chroma::kHalfBoth) ? 2
                                                                                                        : 1),
          lumaRows_(!picture.isGray && (chroma == Chroma::kHalfHeight || chroma == Chroma::kHalfBoth) ? 2
                                                                                                      : 1),
          codings_{{LumaTables(quality)}, {ChromaTables(quality)}} {}

    bool Encode(std::span<const uint8_t> exif, const Sink& sink) {
        WriteJpegHeaders(exif);
        for (int top = 0; top < picture_.height; top += lumaRows_ * kBlockSide) {
            for (int left = 0; left < picture_.width; left += lumaColumns_ * kBlockSide)
                EncodeMcu(left, top);
            // The first call also carries the headers. If the sink returns false, encoding stops
            // at once.
            if (!sink(bytes_))
                return false;
            // Only whole bytes are handed over; up to 7 bits wait in bits_ for the next row.
            bytes_.clear();
        }
        // Three waiting bits and these seven make ten: one byte goes out and two bits are dropped.
        // If none are waiting, nothing is written.
        PutBits({0x7F, 7}); // completes the last byte
        Put({kMarkerPrefix, kEndOfImage});
        return sink(bytes_);
    }

private:
    // Each value is cut to its low byte, which lets callers write a 16-bit number as value >> 8,
    // value.
    void Put(std::initializer_list<int> values) {
        for (const int value : values)
            bytes_.push_back(static_cast<uint8_t>(value));
    }
    void PutAll(std::span<const uint8_t> values) {
        for (const uint8_t value : values)
            bytes_.push_back(value);
    }
    void StartSegment(Marker marker, size_t bodySize) {
        // The length counts its own two bytes but not the marker. It has 16 bits, so a body may
        // have at most 65533 bytes, Exif data included.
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
        const int tableCount = picture_.isGray ? 1 : 2;
        for (int number = 0; number < tableCount; ++number) {
            StartSegment(kQuantizationTables, 1 + kBlockSize);
            Put({number});
            // The file wants the divisors in zigzag order, while the table holds them row by row.
            for (const int position : kZigZag)
                Put({codings_[number].tables.quantization[position]});
        }
        WriteFrameHeader();
        for (int number = 0; number < tableCount; ++number) {
            PutHuffmanTable(number, codings_[number].tables.dc);
            PutHuffmanTable(number | kAcTableFlag, codings_[number].tables.ac);
        }
        WriteScanHeader();
    }

    // For each component: its id, its blocks across and down, its quantisation table.
    void WriteFrameHeader() {
        StartSegment(kBaselineFrame, 6 + 3 * componentCount_);
        Put({kSampleBits, picture_.height >> 8, picture_.height, picture_.width >> 8, picture_.width,
             componentCount_});
        // Blocks across go into the high four bits and blocks down into the low: 2 across and 1
        // down give 0x21. Both chroma components have one block and table 1.
        Put({1, lumaColumns_ << 4 | lumaRows_, 0});
        for (int id = 2; id <= componentCount_; ++id)
            Put({id, 0x11, 1});
    }

    // For each component: its id and its Huffman tables. Then the band of coefficients: all.
    void WriteScanHeader() {
        StartSegment(kStartOfScan, 4 + 2 * componentCount_);
        Put({componentCount_, 1, 0x00});
        for (int id = 2; id <= componentCount_; ++id)
            Put({id, 0x11});
        Put({0, kBlockSize - 1, 0});
    }

    // Counts y from the top. Rows below the picture give its last one: at height 10, row 12
    // becomes memory row 0.
    const uint8_t* Row(int y) const {
        return picture_.pixels + size_t(std::max(picture_.height - 1 - y, 0)) * picture_.stride;
    }

    // Beyond the picture the last sample is repeated, here and in the chroma.
    BlockValues LumaSamples(int left, int top) const {
        BlockValues samples;
        for (int y = 0; y < kBlockSide; ++y) {
            const uint8_t* row = Row(top + y);
            for (int x = 0; x < kBlockSide; ++x) {
                const uint8_t* pixel = row + std::min(left + x, picture_.width - 1) * componentCount_;
                samples[y * kBlockSide + x] =
                    picture_.isGray ? *pixel - kMidGrey : kToLuma.Apply(pixel[0], pixel[1], pixel[2]);
            }
        }
        return samples;
    }

    // A sample is that of the mean colour of the pixels it covers. A last row without a partner gives only
    // the left pixel of each pair.
    void ChromaSamples(int left, int top, BlockValues& blue, BlockValues& red) const {
        const int lastX = picture_.width - 1, lastY = picture_.height - 1;
        for (int y = 0; y < kBlockSide; ++y) {
            // Rows past the end repeat the last group. At height 5 with two luma rows, groups
            // begin at 0, 2 and 4, and a request for 6 takes 4.
            const int firstY = std::min(top + y * lumaRows_, lastY / lumaRows_ * lumaRows_);
            const uint8_t *upper = Row(firstY), *lower = Row(firstY + lumaRows_ - 1);
            const int reach = firstY + lumaRows_ - 1 > lastY ? 0 : lumaColumns_ - 1;
            for (int x = 0; x < kBlockSide; ++x) {
                // The mask rounds the last column down to the start of its pair. At width 7 that
                // is column 6, whose partner is cut back to 6 as well.
                const int firstX = std::min(left + x * lumaColumns_, lastX & -lumaColumns_);
                const int a = firstX * kComponents, b = std::min(firstX + reach, lastX) * kComponents;
                int mean[kComponents];
                // Without subsampling all four addresses are the same pixel, so the mean is that
                // pixel itself.
                for (int c = 0; c < kComponents; ++c)
                    mean[c] = (upper[a + c] + upper[b + c] + lower[a + c] + lower[b + c]) / 4;
                blue[y * kBlockSide + x] = kToBlueChroma.Apply(mean[0], mean[1], mean[2]);
                red[y * kBlockSide + x] = kToRedChroma.Apply(mean[0], mean[1], mean[2]);
            }
        }
    }

    // The order is fixed by the format: the luma blocks by rows, then blue, then red. Both chroma
    // components share their tables, but each has its own predictor.
    void EncodeMcu(int left, int top) {
        for (int y = 0; y < lumaRows_; ++y)
            for (int x = 0; x < lumaColumns_; ++x)
                EncodeBlock(LumaSamples(left + x * kBlockSide, top + y * kBlockSide), codings_[0],
                            predictors_[0]);
        if (picture_.isGray)
            return;
        BlockValues blue, red;
        ChromaSamples(left, top, blue, red);
        EncodeBlock(blue, codings_[1], predictors_[1]);
        EncodeBlock(red, codings_[1], predictors_[2]);
    }

    // The first coefficient is coded as the difference from the same component's last block, the
    // others in zigzag order as runs of zeros, each followed by a value.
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
            // Long runs are written only when a value follows: 20 zeros before a 3 give one code
            // for sixteen and then a run of 4.
            for (; zeros >= 16; zeros -= 16)
                PutBits(coding.ac[kSixteenZeros]);
            PutValue(coding.ac, zeros, value);
            zeros = 0;
        }
        // Zeros up to the end need just this one code. If the last coefficient is not zero, the
        // block is already complete and gets none.
        if (zeros > 0)
            PutBits(coding.ac[kEndOfBlock]);
    }

    // The symbol joins the run and the bit count of the value: 4 zeros before a 3 give 0x42. The
    // value's own bits follow, with negative ones moved up by 2^size - 1: 5 is written as 101 and
    // -3 as 00. A difference of 0 has size 0 and no bits of its own.
    void PutValue(const Codes& codes, int zerosBefore, int value) {
        const int size = static_cast<int>(std::bit_width(static_cast<unsigned>(std::abs(value))));
        PutBits(codes[zerosBefore << 4 | size]);
        PutBits({value < 0 ? value + (1 << size) - 1 : value, size});
    }

    void PutBits(Code code) {
        // At most 7 bits are waiting, so a code of 16 still fits into the 32. Bits already written
        // stay above the waiting ones and are cut off by the cast below.
        bits_ = bits_ << code.length | static_cast<uint32_t>(code.bits);
        for (bitCount_ += code.length; bitCount_ >= 8; bitCount_ -= 8) {
            bytes_.push_back(static_cast<uint8_t>(bits_ >> (bitCount_ - 8)));
            // A 0xFF within the data gets a zero byte behind it, or a decoder would take it for a
            // marker.
            if (bytes_.back() == kMarkerPrefix)
                bytes_.push_back(0);
        }
    }

    const Picture picture_;
    const int componentCount_;
    const int lumaColumns_, lumaRows_; // blocks in an MCU
    const Coding codings_[2];          // luma, chroma
    int predictors_[kComponents] = {};
    std::vector<uint8_t> bytes_;
    uint32_t bits_ = 0;
    int bitCount_ = 0;
};

} // namespace

// The encoder relies on this: clamping to the last row and column needs at least one pixel, and a
// row must not reach beyond its stride.
bool Picture::IsEncodable() const {
    return pixels && std::min(width, height) >= 1 && std::max(width, height) <= kMaxSide &&
           stride >= width * (isGray ? 1 : kComponents);
}

bool EncodeJpeg(const Picture& picture, Chroma chroma, int quality, std::span<const uint8_t> exif,
                const Sink& sink) {
    // The check comes first, so for a refused picture the sink is never called.
    return picture.IsEncodable() && JpegEncoder(picture, chroma, quality).Encode(exif, sink);
}

} // namespace raw::jpeg
