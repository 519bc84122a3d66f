/*
 * Decodes the entropy-coded data of a scan block by block. Open derives the code lookups and must
 * succeed first; StartMcu then comes before the blocks of each MCU, handles restarts and refuses
 * once a read has overrun. ReadBlock takes symbols and values from the top of a 64-bit reservoir,
 * which Refill tops up from the remaining bytes. What changes meanwhile lies in at_, so a copy of
 * it is enough to resume there with the same tables.
 */
#include "raw/jpeg/scan_reader.h"

#include <algorithm>

namespace raw::jpeg {

constexpr int kMaxValueBits = 15;

bool ScanReader::Codes::Derive(const HuffmanTable& table) {
    symbols = table.symbols;
    return table.ForEachCode([this](int index, int code, int length) {
        // Later codes of the same length overwrite this; a length without codes keeps 0, and no
        // peeked value is below that.
        end[length] = code + 1;
        offset[length] = index - code;
        // A short code owns all bytes that begin with it: 101 fills the 32 entries from 160.
        if (const int spare = kLookAheadBits - length; spare >= 0)
            std::fill_n(&lookAhead[code << spare], 1 << spare,
                        Short{static_cast<uint8_t>(length), symbols[index]});
    });
}

bool ScanReader::Open(const Headers& headers) {
    at_.rest = headers.scan;
    restartInterval_ = headers.restartInterval;
    for (int i = 0; i < headers.componentCount; ++i) {
        const HuffmanTable& dcTable = headers.dcTables[headers.components[i].dcTable];
        // A DC symbol is used whole as a value size, so it is bounded here; an AC symbol is masked
        // to 4 bits when read.
        if (std::ranges::max(dcTable.symbols) > kMaxValueBits || !dcCodes_[i].Derive(dcTable) ||
            !acCodes_[i].Derive(headers.acTables[headers.components[i].acTable]))
            return false;
    }
    return true;
}

void ScanReader::Refill() {
    while (at_.bitCount <= 64 - 8 && !at_.pendingMarker) {
        size_t prefixes = 0;
        while (prefixes < at_.rest.size() && at_.rest[prefixes] == kMarkerPrefix)
            ++prefixes;
        if (prefixes == at_.rest.size() || (prefixes > 0 && at_.rest[prefixes] != 0)) {
            at_.pendingMarker = TakeMarker(at_.rest);
            return;
        }
        // After stuffing, FF 00 yields one FF and both bytes are passed.
        at_.bits |= uint64_t{at_.rest[0]} << (64 - 8 - at_.bitCount);
        at_.bitCount += 8;
        at_.rest = at_.rest.subspan(prefixes + 1);
    }
}

void ScanReader::Drop(int count) {
    at_.outOfData |= count > at_.bitCount;
    at_.bits <<= count;
    at_.bitCount = std::max(at_.bitCount - count, 0);
}

// Also fetches the bits of the value that follows the symbol.
int ScanReader::ReadSymbol(const Codes& codes) {
    if (at_.bitCount < kMaxCodeLength + kMaxValueBits)
        Refill();
    if (const Codes::Short found = codes.lookAhead[Peek(kLookAheadBits)]; found.length) {
        Drop(found.length);
        return found.symbol;
    }
    for (int length = kLookAheadBits + 1; length <= kMaxCodeLength; ++length) {
        if (const int code = Peek(length); code < codes.end[length]) {
            Drop(length);
            return codes.symbols[code + codes.offset[length]];
        }
    }
    Drop(kMaxCodeLength + 1);
    return 0;
}

int ScanReader::ReadValue(int size) {
    // Peek(0) would shift by 64, which is undefined.
    if (size == 0)
        return 0;
    const int value = Peek(size);
    Drop(size);
    // For size 3, 2 is below 4 and becomes 2 - 8 + 1 = -5, while 6 stays 6.
    return value < 1 << (size - 1) ? value - (1 << size) + 1 : value;
}

// Any restart marker will do, whatever its number.
void ScanReader::Restart() {
    at_.bits = 0;
    at_.bitCount = at_.mcusSinceRestart = 0;
    at_.predictors = {};
    while (at_.pendingMarker < kBaselineFrame)
        at_.pendingMarker = TakeMarker(at_.rest);
    // Another marker stays pending, which keeps Refill from reading past it.
    if (at_.pendingMarker >= kFirstRestart && at_.pendingMarker <= kLastRestart)
        at_.pendingMarker = 0;
}

bool ScanReader::StartMcu() {
    if (at_.outOfData)
        return false;
    if (restartInterval_ != 0 && at_.mcusSinceRestart == restartInterval_)
        Restart();
    ++at_.mcusSinceRestart;
    return true;
}

Coefficients ScanReader::ReadBlock(int component) {
    Coefficients block{};
    int16_t& predictor = at_.predictors[component];
    block[0] = predictor = static_cast<int16_t>(predictor + ReadValue(ReadSymbol(dcCodes_[component])));
    for (int k = 1; k < kBlockSize; ++k) {
        const int symbol = ReadSymbol(acCodes_[component]), size = symbol & 15;
        if (size == 0 && symbol != kSixteenZeros)
            break;
        // The loop adds one more, so sixteen zeros advance by 15 + 1. A run beyond the block ends
        // up at its last coefficient.
        k += symbol >> 4;
        if (size > 0)
            block[kZigZag[std::min(k, kBlockSize - 1)]] = static_cast<int16_t>(ReadValue(size));
    }
    return block;
}

} // namespace raw::jpeg
