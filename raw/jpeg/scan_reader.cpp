#include "raw/jpeg/scan_reader.h"

#include <algorithm>

namespace raw::jpeg {

constexpr int kMaxValueBits = 15;

bool ScanReader::Codes::Derive(const HuffmanTable& table) {
    symbols = table.symbols;
    return table.ForEachCode([this](int index, int code, int length) {
        end[length] = code + 1;
        offset[length] = index - code;
        if (const int spare = kLookAheadBits - length; spare >= 0)
            std::fill_n(&lookAhead[code << spare], 1 << spare,
                        Short{static_cast<uint8_t>(length), symbols[index]});
    });
}

bool ScanReader::Open(const Headers& headers) {
    rest_ = headers.scan;
    restartInterval_ = headers.restartInterval;
    for (int i = 0; i < kComponents; ++i) {
        const HuffmanTable& dcTable = headers.dcTables[headers.components[i].dcTable];
        if (std::ranges::max(dcTable.symbols) > kMaxValueBits || !dcCodes_[i].Derive(dcTable) ||
            !acCodes_[i].Derive(headers.acTables[headers.components[i].acTable]))
            return false;
    }
    return true;
}

void ScanReader::Refill() {
    while (bitCount_ <= 64 - 8 && !pendingMarker_) {
        size_t prefixes = 0;
        while (prefixes < rest_.size() && rest_[prefixes] == kMarkerPrefix)
            ++prefixes;
        if (prefixes == rest_.size() || (prefixes > 0 && rest_[prefixes] != 0)) {
            pendingMarker_ = TakeMarker(rest_);
            return;
        }
        bits_ |= uint64_t{rest_[0]} << (64 - 8 - bitCount_);
        bitCount_ += 8;
        rest_ = rest_.subspan(prefixes + 1);
    }
}

void ScanReader::Drop(int count) {
    outOfData_ |= count > bitCount_;
    bits_ <<= count;
    bitCount_ = std::max(bitCount_ - count, 0);
}

// Also fetches the bits of the value that follows the symbol.
int ScanReader::ReadSymbol(const Codes& codes) {
    if (bitCount_ < kMaxCodeLength + kMaxValueBits)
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
    if (size == 0)
        return 0;
    const int value = Peek(size);
    Drop(size);
    return value < 1 << (size - 1) ? value - (1 << size) + 1 : value;
}

// Any restart marker will do, whatever its number.
void ScanReader::Restart() {
    bits_ = 0;
    bitCount_ = mcusSinceRestart_ = 0;
    predictors_ = {};
    while (pendingMarker_ < kBaselineFrame)
        pendingMarker_ = TakeMarker(rest_);
    if (pendingMarker_ >= kFirstRestart && pendingMarker_ <= kLastRestart)
        pendingMarker_ = 0;
}

bool ScanReader::StartMcu() {
    if (outOfData_)
        return false;
    if (restartInterval_ != 0 && mcusSinceRestart_ == restartInterval_)
        Restart();
    ++mcusSinceRestart_;
    return true;
}

Coefficients ScanReader::ReadBlock(int component) {
    Coefficients block{};
    int16_t& predictor = predictors_[component];
    block[0] = predictor = static_cast<int16_t>(predictor + ReadValue(ReadSymbol(dcCodes_[component])));
    for (int k = 1; k < kBlockSize; ++k) {
        const int symbol = ReadSymbol(acCodes_[component]), size = symbol & 15;
        if (size == 0 && symbol != kSixteenZeros)
            break;
        k += symbol >> 4;
        if (size > 0)
            block[kZigZag[std::min(k, kBlockSize - 1)]] = static_cast<int16_t>(ReadValue(size));
    }
    return block;
}

} // namespace raw::jpeg
