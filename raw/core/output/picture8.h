// Private to raw/. Finished 8-bit pictures, and the two places where they are kept for the host: a record's
// output and the info's thumbnail.
#pragma once

#include "raw/core/context/context.h"
#include "raw/core/scaling/resample.h"

namespace raw {

// Someone else's picture: blue, green, red, bottom row first, rows padded to 4 bytes.
struct Picture8 {
    uint8_t* bytes = nullptr;
    Size size;

    size_t Stride() const { return PaddedRowBytes(size.width); }
    uint8_t* StoredRow(int32_t index) const { return bytes + index * Stride(); }
    uint8_t* Row(int32_t y) const { return StoredRow(size.height - 1 - y); }
};

struct OwnedPicture8 {
    Buffer<uint8_t> buffer;
    Size size;

    // Black. A failure keeps the old picture.
    [[nodiscard]] bool Allocate(Size wanted);
    Picture8 View() { return {buffer.data(), size}; }
};

// The mode is an IspFlip.
void FlipImage8(Picture8 picture, int32_t mode);
// Clockwise by 0, 90, 180 or 270 degrees. A failure keeps the old picture.
void RotateImage8(OwnedPicture8& picture, int32_t degrees);

// The largest size of the same shape inside a box.
Size FittedInto(Size size, Size box);
// A small picture of any picture, which may be the result's own. A failure keeps the old result.
void ResampleThumbnail(Picture8 picture, Size size, OwnedPicture8& result);

void KeepThumbnail(RawImageInfo& info, OwnedPicture8 picture);
OwnedPicture8 TakeThumbnail(RawImageInfo& info);

// A record's result is the info's thumbnail in preview mode and while convertActive, else its own output.
Picture8 ResultOf(const RawImageInfo& info, ParamRecord& record);
// x and y are where it lies in the frame, at full size.
void KeepResult(RawImageInfo& info, ParamRecord& record, OwnedPicture8 picture, int32_t x, int32_t y);
// Room for a result that is yet to be written. An output that is large enough is used again.
void ReserveResult(RawImageInfo& info, ParamRecord& record, Size size, int32_t x, int32_t y);

} // namespace raw
