// A picture file as the stitching engine takes it. No picture element is involved, so that this also serves
// where there are no windows. Any thread may call.
#pragma once

#include "imaging/imaging.h"

#include <string_view>

// A block of the default heap: a BITMAPINFOHEADER, the palette if there is one, then rows padded to 4 bytes,
// the bottom row first. Whoever owns it frees it with zelHeapFree, or keeps it in a HeapBlock.
using HeapDib = HANDLE;

// A packed 24-bit bitmap whose rows are black; empty when there is no memory.
HeapBlock NewDib(SIZE size);

// What a picture says of its colours, beside its profile.
constexpr int32_t kItemColorSpace = kItemTagsExif + 28, kItemInteropIndex = kItemTagsInterop + 1;
constexpr uint16_t kStandardColors = 1; // sRGB

// From the colours of a picture to those of the screen.
class ProfileConversion {
public:
    explicit ProfileConversion(ZelPicture* document);
    ProfileConversion(const ProfileConversion&) = delete;
    ProfileConversion& operator=(const ProfileConversion&) = delete;
    ~ProfileConversion();

    // False when the picture doesn't name its colours, or they are the screen's.
    explicit operator bool() const { return transform_ != nullptr; }
    // 24-bit pixels, in place.
    void Convert(uint8_t* rows, SIZE size, ptrdiff_t stride) const;

private:
    ZelColorTransform transform_ = nullptr;
};

// Upright and in the colours of the screen; what is transparent becomes white. Empty on failure, and `error`
// gets an ImagingError.
HeapBlock LoadUprightDib(std::u16string_view path, int32_t* error);
