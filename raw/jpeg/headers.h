// Private to raw/jpeg/. Reads and checks all that stands before the scan of a baseline stream, YCbCr or grey.
#pragma once

#include "raw/jpeg/format.h"

#include <optional>
#include <span>

namespace raw::jpeg {

using Bytes = std::span<const uint8_t>;

struct Component {
    int id = 0;
    int columns = 0, rows = 0; // blocks in an MCU: 1 or 2 of luma, 1 of chroma
    int quantization = 0, dcTable = 0, acTable = 0;
};

struct Headers {
    int width = 0, height = 0;
    int componentCount = 0;                        // 1 or 3
    std::array<Component, kComponents> components; // Y, Cb, Cr; those that are absent have no blocks
    std::array<int, kComponents> scanOrder = {0, 1, 2};
    std::array<QuantizationTable, 3> quantization{};
    std::array<HuffmanTable, 2> dcTables, acTables;
    int restartInterval = 0; // in MCUs; 0 for none
    Bytes scan;              // up to the end of the stream

    int McuWidth() const { return components[0].columns * kBlockSide; }
    int McuHeight() const { return components[0].rows * kBlockSide; }
    int McuColumns() const { return (width + McuWidth() - 1) / McuWidth(); }
    int McuRows() const { return (height + McuHeight() - 1) / McuHeight(); }
};

std::optional<Headers> ReadJpegHeaders(Bytes stream);

// Moves behind the next marker and returns it. The end of the bytes counts as the end of the image.
int TakeMarker(Bytes& bytes);

} // namespace raw::jpeg
