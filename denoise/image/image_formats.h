// Private: how the library sees a picture, whatever its format.
#pragma once

#include "denoise/denoise.h"

#include <algorithm>

namespace denoise {

struct Size {
    int width, height;
};

// Right and bottom are exclusive.
struct Rect {
    int left, top, right, bottom;
};

enum class SampleType : uint16_t {
    kU8 = 0x010,
    kU16 = 0x020,
    kS8 = 0x110,
    kS16 = 0x120,
};

constexpr int BytesPerSample(SampleType type) {
    return static_cast<int>(type) >> 4 & 15;
}

enum class Subsampling { kNone, kHorizontal, kBoth };

enum class Layout {
    kInterleaved,  // three samples a pixel
    kPairs,        // Y0, Cb, Y1, Cr
    kPairsCbFirst, // Cb, Y0, Cr, Y1
    kGroups,       // 8 x Y, 4 x Cb, 4 x Cr
    kSemiPlanar,   // a plane of Y, a plane of Cb, Cr pairs
    kPlanar,
};

// Where the samples of one channel lie in a row of their plane: in runs of 2^runShift neighbours, `pitch`
// samples from run to run.
struct ChannelLayout {
    int plane, first, runShift, pitch;

    intptr_t Index(int column) const {
        return first + intptr_t(column >> runShift) * pitch + (column & ((1 << runShift) - 1));
    }
};

struct Format {
    int32_t code;
    SampleType type;
    Layout layout;
    Subsampling subsampling;
    bool isBGR;

    int ColumnsPerChroma() const { return subsampling == Subsampling::kNone ? 1 : 2; }
    int RowsPerChroma() const { return subsampling == Subsampling::kBoth ? 2 : 1; }
    int PlaneCount() const { return layout == Layout::kPlanar ? 3 : layout == Layout::kSemiPlanar ? 2 : 1; }
    // Of an image plane, which for interleaved and packed layouts is the whole picture.
    int SamplesPerRow(int plane, int width) const;
    int Rows(int plane, int height) const { return plane == 0 ? height : height / RowsPerChroma(); }
    ChannelLayout Channel(int channel) const;
};

// Null for a code that doesn't exist.
const Format* FindFormat(int32_t code);

// A picture with its planes found. The pixels may be a part of the picture that starts at `origin`.
struct ImageView {
    const Format* format;
    int width, height;
    intptr_t stride[3]; // bytes
    uint8_t* plane[3];
    int originX = 0, originY = 0;

    // The first sample of a row of a plane; x and y count pixels of the whole picture.
    uint8_t* At(int plane, int x, int y) const;
};

// Checks the record and finds its planes. Throws kDenoiseBadFormat or kDenoiseBadRecord.
ImageView ViewOf(const DenoiseImage& image);

// Throws kDenoiseOddSize when a subsampled picture doesn't consist of whole blocks.
void CheckWholeBlocks(const ImageView& image);

// Both have the same format; the source's size counts. Copies one of several parts of equal height.
void CopyPixels(const ImageView& source, const ImageView& destination, int part = 0, int parts = 1);

constexpr intptr_t RoundUp16(intptr_t value) {
    return (value + 15) & ~intptr_t(15);
}

} // namespace denoise
