// Private to raw/. A mosaic as short rows of plain numbers, the form that vector code can work on.
//
// A row of a Bayer mosaic holds green and one other colour, its "own"; the third is the "other".
#pragma once

#include "raw/stages/mosaic.h"

namespace raw {

// A block with its rim, rounded up to whole vectors.
constexpr int32_t kStripWidth = 272;
// With room for reading two places beyond either end.
constexpr int32_t kStripPadding = 16;

template <typename Value>
struct StripRow {
    alignas(32) Value padded[kStripWidth + 2 * kStripPadding] = {};

    Value* data() { return padded + kStripPadding; }
    const Value* data() const { return padded + kStripPadding; }
};

// The last rows of a pass, by their y.
template <typename Row, int32_t kCount>
struct RowRing {
    Row rows[kCount];

    Row& operator[](int32_t y) { return rows[static_cast<uint32_t>(y) % kCount]; }
};

// The columns from `left` on.
class MosaicStrip {
public:
    MosaicStrip(const Mosaic& mosaic, int32_t left, int32_t width)
        : mosaic_(mosaic), left_(left), width_(width) {
        for (int32_t y = 0; y < 2; ++y)
            for (int32_t i = 0; i < kStripWidth; ++i)
                isGreen_[y].data()[i] = mosaic.ColorAt(left + i, y) == kGreenChannel;
    }

    // In whole vectors.
    int32_t PaddedWidth() const { return (width_ + kStripPadding - 1) / kStripPadding * kStripPadding; }
    // 1 or 0 for each place.
    const uint16_t* IsGreen(int32_t y) const { return isGreen_[y & 1].data(); }
    int32_t OwnColor(int32_t y) const {
        return mosaic_.ColorAt(0, y) + mosaic_.ColorAt(1, y) - kGreenChannel;
    }

    // Also beyond the image's edges.
    void Read(int32_t y, uint16_t* samples) const {
        const int32_t first = std::max(-left_, 0), end = std::min(width_, mosaic_.pixels.width - left_);
        int32_t i = 0;
        for (; i < first; ++i)
            samples[i] = static_cast<uint16_t>(mosaic_.SampleAt(left_ + i, y));
        const uint16_t* pixel = mosaic_.pixels.At(left_ + i, MirrorPlace(y, mosaic_.pixels.height));
        const int32_t even = mosaic_.ColorAt(left_ + i, y),
                      odd = kSamplesPerPixel + mosaic_.ColorAt(left_ + i + 1, y);
        // The processor doesn't foresee the jump to a strip's next row.
        constexpr int32_t kRowsAhead = 2, kLineSamples = 32;
        if (y >= 0 && y + kRowsAhead < mosaic_.pixels.height)
            for (int32_t k = 0; k < (end - i) * kSamplesPerPixel; k += kLineSamples)
                __builtin_prefetch(pixel + kRowsAhead * mosaic_.pixels.rowSamples + k);
        for (; i + 1 < end; i += 2, pixel += 2 * kSamplesPerPixel) {
            samples[i] = pixel[even];
            samples[i + 1] = pixel[odd];
        }
        for (; i < width_; ++i)
            samples[i] = static_cast<uint16_t>(mosaic_.SampleAt(left_ + i, y));
    }

    // The two colours that each pixel lacks, but for `rim` places at either end. `near` is the own colour at
    // a green pixel and green at the rest. The samples themselves stay, since other strips may be reading
    // them.
    void Write(int32_t y, int32_t rim, const uint16_t* near, const uint16_t* other) const {
        const int32_t own = OwnColor(y), end = width_ - rim;
        for (int32_t first = rim; first < std::min(rim + 2, end); ++first) {
            uint16_t* pixel = mosaic_.pixels.At(left_ + first, y);
            const int32_t nearColor = IsGreen(y)[first] ? own : kGreenChannel;
            for (int32_t i = first; i < end; i += 2, pixel += 2 * kSamplesPerPixel) {
                pixel[nearColor] = near[i];
                pixel[kRedChannel - own] = other[i];
            }
        }
    }

private:
    Mosaic mosaic_;
    int32_t left_, width_;
    StripRow<uint16_t> isGreen_[2];
};

} // namespace raw
