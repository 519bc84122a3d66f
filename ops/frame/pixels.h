// Private. Plain pixels in memory, addressed by the coordinates of their layer.
#pragma once

#include "imaging/imaging.h"
#include "platform/rects.h"

#include <cstring>

namespace ops {

// The order of samples in a colour pixel.
constexpr int32_t kBlue = 0, kGreen = 1, kRed = 2, kChannels = 3;

constexpr int32_t PixelSizeOf(int32_t bitsPerPixel) {
    return (bitsPerPixel + 7) / 8;
}

template <class Sample>
constexpr int32_t kMaxSample = (1 << 8 * sizeof(Sample)) - 1;

template <class Sample = uint8_t>
constexpr Sample Clamped(int32_t value) {
    return static_cast<Sample>(std::clamp(value, 0, kMaxSample<Sample>));
}

// The grey that stands for a colour which is painted on a grey layer.
constexpr int32_t GreyOf(int32_t red, int32_t green, int32_t blue) {
    return (77 * red + 151 * green + 28 * blue) >> 8;
}

// A view: it owns nothing, and a const one still lets its pixels be written.
struct Pixels {
    uint8_t* data = nullptr; // the top left pixel
    RECT rect{};
    int32_t pixelSize = 0; // bytes
    ptrdiff_t stride = 0;

    int32_t Width() const { return WidthOf(rect); }
    int32_t Height() const { return HeightOf(rect); }
    size_t RowSize() const { return static_cast<size_t>(Width()) * pixelSize; }

    template <class Sample = uint8_t>
    Sample* At(int32_t x, int32_t y) const {
        return reinterpret_cast<Sample*>(data + stride * (y - rect.top) +
                                         ptrdiff_t{pixelSize} * (x - rect.left));
    }
    template <class Sample = uint8_t>
    Sample* Row(int32_t y) const {
        return At<Sample>(rect.left, y);
    }

    // The rectangle lies inside.
    Pixels Part(const RECT& part) const { return {At(part.left, part.top), part, pixelSize, stride}; }

    // The same memory under other coordinates.
    Pixels MovedBy(int32_t dx, int32_t dy) const { return {data, Moved(rect, dx, dy), pixelSize, stride}; }

    // Takes the pixels that the two have in common.
    void CopyFrom(const Pixels& source) const;
    void FillBytes(uint8_t value) const;
    void Fill(const uint8_t* pixel) const;

    // visit(Sample* pixel), row by row.
    template <class Sample = uint8_t, class Visit>
    void ForEachPixel(Visit visit) const {
        const size_t step = pixelSize / sizeof(Sample), size = RowSize() / sizeof(Sample);
        for (int32_t y = rect.top; y < rect.bottom; ++y)
            for (Sample *pixel = Row<Sample>(y), *end = pixel + size; pixel < end; pixel += step)
                visit(pixel);
    }
};

// Pixels of its own: all 0 at first, in rows without padding.
class PixelBuffer : public Pixels {
public:
    PixelBuffer(const RECT& rect, int32_t pixelSize);

private:
    HeapBlock memory_;
};

// Calls work.operator()<bytes of a pixel>(), so that a loop that moves pixels is compiled for each size.
template <class Work>
void WithPixelSize(int32_t pixelSize, Work work) {
    [&]<int32_t... kSizes>(std::integer_sequence<int32_t, kSizes...>) {
        ((pixelSize == kSizes ? work.template operator()<kSizes>() : void()), ...);
    }
    (std::integer_sequence<int32_t, 1, 2, 3, 4, 5, 6>());
}

} // namespace ops
