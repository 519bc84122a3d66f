// Private to raw/jpeg/. Turns the Huffman-coded bits of a scan into blocks of coefficients. Damage never
// stops it: an unknown code is symbol 0, and after the data has run out every MCU is empty.
#pragma once

#include "raw/jpeg/headers.h"

namespace raw::jpeg {

class ScanReader {
public:
    // All that changes while the scan is read.
    struct Position {
        Bytes rest;
        uint64_t bits = 0; // from the top; zeros behind the last
        int bitCount = 0;
        std::array<int16_t, kComponents> predictors{};
        uint16_t mcusSinceRestart = 0;
        uint8_t pendingMarker = 0;
        bool outOfData = false;
    };

    // False if a Huffman table of the scan is unusable.
    [[nodiscard]] bool Open(const Headers& headers);
    // False if the data ran out before this MCU: its blocks are not to be read.
    bool StartMcu();
    Coefficients ReadBlock(int component);
    bool RanOut() const { return at_.outOfData; }

    const Position& Tell() const { return at_; }
    void Seek(const Position& position) { at_ = position; }

private:
    static constexpr int kLookAheadBits = 8;

    struct Codes {
        struct Short {
            uint8_t length, symbol; // length 0: the code is longer
        };
        std::array<Short, 1 << kLookAheadBits> lookAhead{};
        std::array<int, kMaxCodeLength + 1> end{};    // by length: the first code that is too large
        std::array<int, kMaxCodeLength + 1> offset{}; // by length: from a code to the index of its symbol
        std::array<uint8_t, 256> symbols{};

        bool Derive(const HuffmanTable& table);
    };

    void Refill();
    int Peek(int count) const { return static_cast<int>(at_.bits >> (64 - count)); }
    void Drop(int count);
    int ReadSymbol(const Codes& codes);
    int ReadValue(int size);
    void Restart();

    std::array<Codes, kComponents> dcCodes_, acCodes_;
    Position at_;
    int restartInterval_ = 0;
};

} // namespace raw::jpeg
