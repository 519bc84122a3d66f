/*
 * Reads a picture at points between its pixels by blending the four around each point. The
 * constructor packs the picture into one 32-bit word per pixel, through tables if given, and
 * ReadRow then works on that copy alone. It goes in stretches: FindPlaces turns coordinates into
 * pixel places and fractions, and ReadPlaces blends, shifts by the offset and sets a bit for each
 * point that could be read. Other points leave their pixel and bit as they were, so the caller
 * must prepare both.
 */
#include "stitch/sampling.h"

#include "platform/vector_code.h"
#include "stitch/parallel.h"

#include <algorithm>
#include <cstring>

namespace {

// Four channels side by side, the last one unused.
typedef uint8_t Bytes4 __attribute__((vector_size(4)));
typedef int32_t Words4 __attribute__((vector_size(16)));

constexpr int kStretch = 256; // pixels whose places are worked out together

// The pixel below and left of a point, and how far the point lies from it in 256ths.
struct Places {
    // An x of -1 marks a point that can't be read; its other values must not be used.
    int32_t x[kStretch], y[kStretch], fx[kStretch], fy[kStretch];
};

// Rounds to the nearest whole number, halves to even, for values far below 2^51.
inline double Rounded(double value) {
    // This is 1.5 * 2^52, where doubles lie 1 apart, so the addition itself rounds: 2.5 gives 2.
    // Reordering the arithmetic would undo it.
    constexpr double kShift = 6755399441055744.0;
    return (value + kShift) - kShift;
}

VECTOR_CODE void FindPlaces(const double* x, const double* y, int count, int width, int height,
                            Places& places) {
    // The blend also reads the next column and row, so the last usable place is one before the
    // end.
    const double lastX = width - 2, lastY = height - 2;
    for (int i = 0; i < count; i++) {
        // A point beside the picture gets a place beside it that any integer can hold; so does what is no
        // number.
        const double px = x[i] >= 0 && x[i] <= width ? x[i] : -1;
        const double py = y[i] >= 0 && y[i] <= height ? y[i] : -1;
        // Whole coordinates lie on pixels. 10.3 gives place 10 and fraction 76; 11 gives place 10
        // and fraction 256, which puts all the weight on pixel 11.
        const double x0 = Rounded(px - 0.5), y0 = Rounded(py - 0.5);
        const bool inside = px >= 0 && py >= 0 && x0 >= 0 && y0 >= 0 && x0 <= lastX && y0 <= lastY;
        places.x[i] = inside ? static_cast<int32_t>(x0) : -1;
        places.y[i] = static_cast<int32_t>(y0);
        places.fx[i] = static_cast<int32_t>(Rounded((px - x0) * 256 - 0.5));
        places.fy[i] = static_cast<int32_t>(Rounded((py - y0) * 256 - 0.5));
    }
}

inline Words4 Channels(uint32_t pixel) {
    Bytes4 bytes;
    std::memcpy(&bytes, &pixel, sizeof bytes);
    return __builtin_convertvector(bytes, Words4);
}

VECTOR_CODE void ReadPlaces(const uint32_t* picture, int width, const Places& places, int count, int offset,
                            uint8_t* pixels, uint8_t* bits, int first) {
    for (int i = 0; i < count; i++) {
        if (places.x[i] < 0)
            continue;
        const uint32_t* near = picture + static_cast<size_t>(places.y[i]) * width + places.x[i];
        const uint32_t* far = near + width;
        const int fx = places.fx[i], fy = places.fy[i];
        // The four weights add up to 65536, hence the shift by 16, and 255 * 65536 still fits 32
        // bits. With fx 64 and fy 0, values 100 and 200 give 125.
        Words4 sum = Channels(near[0]) * ((256 - fx) * (256 - fy)) + Channels(near[1]) * (fx * (256 - fy)) +
                     Channels(far[0]) * ((256 - fx) * fy) + Channels(far[1]) * (fx * fy);
        sum >>= 16;
        // A blend alone stays within 0 to 255; only an offset can leave that range, and narrowing
        // to bytes would wrap 260 to 4.
        if (offset) {
            sum += offset;
            sum = sum < 0 ? Words4{} : sum;
            sum = sum > 255 ? Words4{255, 255, 255, 255} : sum;
        }
        const Bytes4 result = __builtin_convertvector(sum, Bytes4);
        // Three bytes only, as a fourth would spill into the next pixel or past the end of the
        // row.
        std::memcpy(pixels + 3 * i, &result, 3);
        // Point 259 sets bit 3 of byte 32. Calls whose bits share a byte must not run at the same
        // time.
        bits[(first + i) >> 3] |= static_cast<uint8_t>(1 << ((first + i) & 7));
    }
}

} // namespace

Sampler::Sampler(const CImage& source, const uint8_t (*tables)[256], int offset)
    : width_(source.Width()), height_(source.Height()), offset_(offset),
      pixels_(std::make_unique_for_overwrite<uint32_t[]>(size_t(width_) * height_)) {
    ParallelFor(height_, [&](int y) {
        const uint8_t* from = source.Row(y);
        uint32_t* to = pixels_.get() + size_t(y) * width_;
        for (int x = 0; x < width_; x++, from += 3)
            to[x] = tables ? tables[0][from[0]] | tables[1][from[1]] << 8 | tables[2][from[2]] << 16
                           : from[0] | from[1] << 8 | from[2] << 16;
    });
}

void Sampler::ReadRow(const double* x, const double* y, int count, uint8_t* pixels, uint8_t* bits,
                      int first) const {
    Places places;
    for (int done = 0; done < count; done += kStretch) {
        const int length = std::min(kStretch, count - done);
        FindPlaces(x + done, y + done, length, width_, height_, places);
        // The pixels move on with each stretch, but the bits are addressed through first, which
        // need not be a multiple of 8.
        ReadPlaces(pixels_.get(), width_, places, length, offset_, pixels + 3 * done, bits, first + done);
    }
}
