// Private to raw/jpeg/. Decodes rectangles of a baseline stream, in full size or shrunk, in any order. It
// remembers where each MCU that it has passed begins, so that it never reads its way there twice.
#pragma once

#include "raw/core/context/basics.h"
#include "raw/jpeg/scan_reader.h"
#include "raw/jpeg/transforms.h"

#include <vector>

namespace raw::jpeg {

constexpr int kMaxShrink = 8;

// Where decoded pixels go: blue, green, red, or one byte for grey.
struct DecodedRows {
    uint8_t* top;
    Size size;
    ptrdiff_t stride; // negative if the bottom row is first in memory
};

class JpegDecoder {
public:
    // The bytes must stay while it decodes. False for damaged headers and for kinds that it does not read.
    [[nodiscard]] bool Open(Bytes stream);
    const Headers& Frame() const { return headers_; }
    // 1, 2, 4 or 8; 1 at first. Rectangles count pixels of the shrunk picture.
    [[nodiscard]] bool SetDecodeScale(int shrink);

    // In full size, samples are then rounded instead of cut. That takes more time.
    void DecodeExactly();

    // What is decoded for a rectangle: it is widened to whole MCUs and cut to the picture.
    Rect OutputRect(Rect wanted) const;
    // False if the rows are too small for OutputRect(wanted). May throw bad_alloc.
    [[nodiscard]] bool DecodeJpegRegion(Rect wanted, const DecodedRows& rows);
    // The data ended in or before the last MCU decoded. What is missing comes out mid-grey.
    bool RanOut() const { return scan_.RanOut(); }

private:
    static constexpr int kMaxMcuSide = 2 * kBlockSide;

    void DecodeMcuAt(size_t number);
    void ReadMcu(size_t number, bool keepSamples);
    void StoreMcu(uint8_t* corner, ptrdiff_t stride, Size size) const;

    Headers headers_;
    ScanReader scan_;
    std::vector<ScanReader::Position> mcuIndex_;
    int shrink_ = 1;
    BlockValues multipliers_[kComponents];
    bool isExact_ = false;
    ExactValues exactMultipliers_[kComponents];
    uint8_t samples_[kComponents][kMaxMcuSide * kMaxMcuSide];
};

} // namespace raw::jpeg
