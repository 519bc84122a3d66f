// Private to raw/. What readers and writer all know of the stream (ITU-T T.81).
#pragma once

#include <array>
#include <cstdint>

namespace raw::jpeg {

enum Marker : uint8_t {
    kBaselineFrame = 0xC0,
    kLosslessFrame = 0xC3,
    kHuffmanTables = 0xC4,
    kLastFrameKind = 0xCF,
    kFirstRestart = 0xD0,
    kLastRestart = 0xD7,
    kStartOfImage = 0xD8,
    kEndOfImage = 0xD9,
    kStartOfScan = 0xDA,
    kQuantizationTables = 0xDB,
    kLineCount = 0xDC,
    kRestartInterval = 0xDD,
    kHierarchy = 0xDE,
    kExpansion = 0xDF,
    kJfifSegment = 0xE0,
    kExifSegment = 0xE1,
    kLastApplicationSegment = 0xEF,
    kFirstExtension = 0xF0,
    kLastExtension = 0xFD,
    kComment = 0xFE,
    kMarkerPrefix = 0xFF,
};

constexpr int kComponents = 3;
constexpr int kSampleBits = 8;
constexpr int kMidGrey = 128;
constexpr int kBlockSide = 8;
constexpr int kBlockSize = kBlockSide * kBlockSide;
constexpr int kMaxSide = 65535;
constexpr int kMaxSegmentLength = 65535; // the length field counts itself
constexpr int kMaxCodeLength = 16;
constexpr int kAcTableFlag = 0x10;
constexpr int kEndOfBlock = 0x00;
constexpr int kSixteenZeros = 0xF0;

// Where the coefficients, in the order of the stream, lie in their block.
inline constexpr std::array<uint8_t, kBlockSize> kZigZag = [] {
    std::array<uint8_t, kBlockSize> order{};
    int next = 0;
    for (int diagonal = 0; diagonal < 2 * kBlockSide - 1; ++diagonal) {
        for (int step = 0; step <= diagonal; ++step) {
            const int row = diagonal % 2 ? step : diagonal - step, column = diagonal - row;
            if (row < kBlockSide && column < kBlockSide)
                order[next++] = static_cast<uint8_t>(row * kBlockSide + column);
        }
    }
    return order;
}();

using Coefficients = std::array<int16_t, kBlockSize>;       // row by row
using QuantizationTable = std::array<uint16_t, kBlockSize>; // row by row

struct HuffmanTable {
    std::array<uint8_t, kMaxCodeLength> counts{}; // of the codes of 1, 2, ... bits
    std::array<uint8_t, 256> symbols{};

    // Calls visit(index of the symbol, code, length) for each code. False if the lengths hold too many.
    template <typename Visit>
    bool ForEachCode(Visit visit) const {
        int code = 0, index = 0;
        for (int length = 1; length <= kMaxCodeLength; ++length, code *= 2) {
            if (code + counts[length - 1] >= 1 << length)
                return false;
            for (int i = 0; i < counts[length - 1]; ++i)
                visit(index++, code++, length);
        }
        return true;
    }
};

} // namespace raw::jpeg
