/*
 * Copies and fills rectangles of pixels through a view's stride, and allocates the zeroed memory
 * behind a PixelBuffer.
 */
#include "ops/frame/pixels.h"

#include <new>

namespace ops {

void Pixels::CopyFrom(const Pixels& source) const {
    const RECT shared = Intersect(rect, source.rect);
    for (int32_t y = shared.top; y < shared.bottom; ++y)
        std::memcpy(At(shared.left, y), source.At(shared.left, y), size_t(WidthOf(shared)) * pixelSize);
}

void Pixels::FillBytes(uint8_t value) const {
    for (int32_t y = rect.top; y < rect.bottom; ++y)
        std::memset(Row(y), value, RowSize());
}

void Pixels::Fill(const uint8_t* pixel) const {
    if (IsEmpty(rect))
        return;
    const size_t size = RowSize();
    std::memcpy(data, pixel, pixelSize);
    // The filled part doubles with each pass, so a row of 3-byte pixels grows by 3, 6, 12 bytes
    // and so on, the last copy being cut to what is left.
    for (size_t done = pixelSize; done < size; done *= 2)
        std::memcpy(data + done, data, std::min(done, size - done));
    for (int32_t y = rect.top + 1; y < rect.bottom; ++y)
        std::memcpy(Row(y), data, size);
}

PixelBuffer::PixelBuffer(const RECT& rect, int32_t pixelSize)
    : Pixels{nullptr, rect, pixelSize, ptrdiff_t{WidthOf(rect)} * pixelSize},
      memory_(std::max<size_t>(RowSize() * Height(), 1)) {
    // Even an empty rectangle asks for one byte, so null here means that memory ran out.
    data = memory_.As<uint8_t>();
    if (!data)
        throw std::bad_alloc();
}

} // namespace ops
