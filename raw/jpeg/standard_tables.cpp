/*
 * Builds the quantisation steps and Huffman tables for luma and chroma at a given quality. Both
 * start from a constant set with a shortened AC symbol list; a copy gets its steps scaled and the
 * missing symbols appended. The steps are in row order, as the transforms index them.
 */
#include "raw/jpeg/standard_tables.h"

#include <algorithm>
#include <numeric>

namespace raw::jpeg {
namespace {

// clang-format off
constexpr StandardTables kLuma = {
    {16, 11, 10, 16,  24,  40,  51,  61,
     12, 12, 14, 19,  26,  58,  60,  55,
     14, 13, 16, 24,  40,  57,  69,  56,
     14, 17, 22, 29,  51,  87,  80,  62,
     18, 22, 37, 56,  68, 109, 103,  77,
     24, 35, 55, 64,  81, 104, 113,  92,
     49, 64, 78, 87, 103, 121, 120, 101,
     72, 92, 95, 98, 112, 100, 103,  99},
    {{0, 1, 5, 1, 1, 1, 1, 1, 1}, {0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11}},
    {{0, 2, 1, 3, 3, 2, 4, 3, 5, 5, 4, 4, 0, 0, 1, 125},
     {0x01, 0x02, 0x03, 0x00, 0x04, 0x11, 0x05, 0x12, 0x21, 0x31, 0x41, 0x06, 0x13, 0x51, 0x61, 0x07,
      0x22, 0x71, 0x14, 0x32, 0x81, 0x91, 0xA1, 0x08, 0x23, 0x42, 0xB1, 0xC1, 0x15, 0x52, 0xD1, 0xF0,
      0x24, 0x33, 0x62, 0x72, 0x82}}};

// The AC counts before the last add up to the 43 symbols listed; the other 119 are filled in
// later.
constexpr StandardTables kChroma = {
    {17, 18, 24, 47, 99, 99, 99, 99,
     18, 21, 26, 66, 99, 99, 99, 99,
     24, 26, 56, 99, 99, 99, 99, 99,
     47, 66, 99, 99, 99, 99, 99, 99,
     99, 99, 99, 99, 99, 99, 99, 99,
     99, 99, 99, 99, 99, 99, 99, 99,
     99, 99, 99, 99, 99, 99, 99, 99,
     99, 99, 99, 99, 99, 99, 99, 99},
    {{0, 3, 1, 1, 1, 1, 1, 1, 1, 1, 1}, {0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11}},
    {{0, 2, 1, 2, 4, 4, 3, 4, 7, 5, 4, 4, 0, 1, 2, 119},
     {0x00, 0x01, 0x02, 0x03, 0x11, 0x04, 0x05, 0x21, 0x31, 0x06, 0x12, 0x41, 0x51, 0x07, 0x61, 0x71,
      0x13, 0x22, 0x32, 0x81, 0x08, 0x14, 0x42, 0x91, 0xA1, 0xB1, 0xC1, 0x09, 0x23, 0x33, 0x52, 0xF0,
      0x15, 0x62, 0x72, 0xD1, 0x0A, 0x16, 0x24, 0x34, 0xE1, 0x25, 0xF1}}};
// clang-format on

// The longest codes are not listed above: they go to all remaining symbols in rising order.
void AddLongestCodes(HuffmanTable& table) {
    constexpr int kMaxAcBits = 10;
    const auto first = table.symbols.begin();
    // Leaving out the last count makes this point behind the listed symbols, 37 for luma; the loop
    // then adds the 125 which that count promises.
    auto end = first + std::accumulate(table.counts.begin(), table.counts.end() - 1, 0);
    for (int symbol = 0; symbol <= UINT8_MAX; ++symbol) {
        const int size = symbol & 15;
        // Size 0 is skipped: 0x00 and 0xF0, the two such symbols with a code, are already listed.
        if (size >= 1 && size <= kMaxAcBits && std::find(first, end, symbol) == end)
            *end++ = static_cast<uint8_t>(symbol);
    }
}

// The result is a percentage: 25 gives 200, 50 gives 100, 75 gives 50 and 100 gives 0.
int JpegQualityScale(int quality) {
    quality = std::clamp(quality, 1, 100);
    return quality < 50 ? 5000 / quality : 200 - 2 * quality;
}

StandardTables Completed(StandardTables tables, int quality) {
    const int percent = JpegQualityScale(quality);
    // Rounds to nearest: 16 at 50 percent is 850 / 100 = 8. The lower bound keeps quality 100 from
    // yielding 0, by which ForwardTransform would divide.
    for (uint16_t& step : tables.quantization)
        step = static_cast<uint16_t>(std::clamp((step * percent + 50) / 100, 1, UINT8_MAX));
    AddLongestCodes(tables.ac);
    return tables;
}

} // namespace

StandardTables LumaTables(int quality) {
    return Completed(kLuma, quality);
}

StandardTables ChromaTables(int quality) {
    return Completed(kChroma, quality);
}

} // namespace raw::jpeg
