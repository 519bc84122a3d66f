// Lays a bitmap with premultiplied alpha over a background. Colours meet by position: the lowest byte of the
// source goes into the lowest field of the background's pixels.
#include "drw/drw.h"

#include <algorithm>
#include <cstring>

namespace {

// Right and bottom are exclusive. 64 bits hold the sum of a position and a size without overflow.
struct Box {
    int64_t left, top, right, bottom;
};

// Fields of a 16-bit word, lowest first. The background keeps (all levels - alpha) / levels of itself.
template <int levelBits, int lowBits, int middleBits, int highBits>
struct WordFields {
    static constexpr int32_t kBytes = 2;

    static void Combine(const uint8_t* source, const uint8_t* background, uint8_t* output) {
        uint16_t under;
        std::memcpy(&under, background, 2);
        // At 5 level bits alpha 128 gives 31 - 16 = 15, so a full 5-bit field keeps 31 * 15 >> 5 =
        // 14. At alpha 0 it keeps 30 of 31, because the shift divides by 32.
        const int32_t kept = (1 << levelBits) - 1 - (source[3] >> (8 - levelBits));
        const auto field = [&](int index, int shift, int bits) {
            const int32_t mask = (1 << bits) - 1;
            // A premultiplied channel is at most alpha, which keeps the sum within the field. A
            // larger one can pass the top, and the mask then stops the carry from reaching the
            // next field.
            const int32_t sum =
                (source[index] >> (8 - bits)) + (((under >> shift & mask) * kept) >> levelBits);
            return (sum & mask) << shift;
        };
        const auto word = static_cast<uint16_t>(field(0, 0, lowBits) | field(1, lowBits, middleBits) |
                                                field(2, lowBits + middleBits, highBits));
        std::memcpy(output, &word, 2);
    }
};

template <int32_t bytes, int channels>
struct ByteFields {
    static constexpr int32_t kBytes = bytes;

    static void Combine(const uint8_t* source, const uint8_t* background, uint8_t* output) {
        // At alpha 0 the background keeps 255 / 256 of itself, so 200 becomes 199.
        const int32_t kept = 255 - source[3];
        for (int i = 0; i < channels; i++)
            output[i] = static_cast<uint8_t>(source[i] + ((background[i] * kept) >> 8));
        // True only for the format with a spare fourth byte. With four channels alpha is combined
        // like a colour.
        if (bytes > channels)
            output[channels] = 255;
    }
};

// Background and output may be the same bitmap, as Combine reads what it needs before writing over
// it. The box has to lie within all three bitmaps, since no bounds are checked here.
template <class Fields>
void CombineRows(const DrawBitmap& source, const DrawBitmap& background, const DrawBitmap& output,
                 const Box& box) {
    // A bitmap's x and y are the place of its first pixel, so the same row and column lie at a
    // different offset in each bitmap.
    const auto pixel = [&](const DrawBitmap& bitmap, int64_t row, int32_t bytes) {
        return static_cast<uint8_t*>(bitmap.bits) + (row - bitmap.y) * bitmap.stride +
               (box.left - bitmap.x) * bytes;
    };
    for (int64_t row = box.top; row < box.bottom; row++) {
        const uint8_t* over = pixel(source, row, 4);
        const uint8_t* under = pixel(background, row, Fields::kBytes);
        uint8_t* result = pixel(output, row, Fields::kBytes);
        for (int64_t column = box.left; column < box.right; column++) {
            Fields::Combine(over, under, result);
            over += 4;
            under += Fields::kBytes;
            result += Fields::kBytes;
        }
    }
}

} // namespace

// Returns 1 when pixels were combined. With 0 the output is untouched: a bitmap or its bits are
// missing, the formats don't fit, or there is no common area.
int32_t drwCombineOffScr(const DrawBitmap* source, const DrawBitmap* background, const DrawBitmap* output) {
    if (!source || !background || !output || !source->bits || !background->bits || !output->bits)
        return 0;
    if (source->bitsPerPixel != kDrawRgba32 || background->bitsPerPixel != output->bitsPerPixel)
        return 0;

    // Starts without bounds and shrinks to the common area. A source 4 wide at x 10 and a canvas
    // 12 wide at 0 leave columns 10 and 11.
    Box box = {INT64_MIN, INT64_MIN, INT64_MAX, INT64_MAX};
    for (const DrawBitmap* bitmap : {source, background, output}) {
        box.left = std::max<int64_t>(box.left, bitmap->x);
        box.top = std::max<int64_t>(box.top, bitmap->y);
        box.right = std::min(box.right, int64_t(bitmap->x) + bitmap->width);
        box.bottom = std::min(box.bottom, int64_t(bitmap->y) + bitmap->height);
    }
    if (box.left >= box.right || box.top >= box.bottom)
        return 0;

    // Each case passes its own instance of CombineRows, so the format is chosen once and not for
    // every pixel.
    const auto combine = [&](auto rows) {
        rows(*source, *background, *output, box);
        return 1;
    };
    switch (background->bitsPerPixel) {
    case kDrawRgb12:
        return combine(CombineRows<WordFields<4, 4, 4, 4>>);
    case kDrawRgb15:
        return combine(CombineRows<WordFields<5, 5, 5, 5>>);
    case kDrawRgb16:
        return combine(CombineRows<WordFields<5, 5, 6, 5>>);
    case kDrawRgb24:
        return combine(CombineRows<ByteFields<3, 3>>);
    case kDrawRgb32:
        return combine(CombineRows<ByteFields<4, 3>>);
    case kDrawRgba32:
        return combine(CombineRows<ByteFields<4, 4>>);
    default:
        return 0;
    }
}
