#include "stitch/warp/sampling.h"

#include "platform/parallel.h"
#include "platform/vector_code.h"
#include "stitch/session/host_callbacks.h"

#include <algorithm>
#include <cstring>

namespace {

typedef uint8_t Bytes8 __attribute__((vector_size(8)));
typedef uint8_t Bytes16 __attribute__((vector_size(16)));
typedef uint16_t Halves8 __attribute__((vector_size(16)));
typedef int32_t Words4 __attribute__((vector_size(16)));

constexpr int kStretch = 256; // pixels whose places are worked out together

// The pixel below and left of a point, and how far the point lies from it in 256ths.
struct Places {
    int32_t x[kStretch], y[kStretch], fx[kStretch], fy[kStretch];
};

// Rounds to the nearest whole number, halves to even, for values far below 2^51.
inline double Rounded(double value) {
    constexpr double kShift = 6755399441055744.0;
    return (value + kShift) - kShift;
}

VECTOR_CODE void FindPlaces(const double* x, const double* y, int count, int width, int height,
                            Places& places) {
    const double lastX = width - 2, lastY = height - 2;
    for (int i = 0; i < count; i++) {
        // A point beside the picture gets a place beside it that any integer can hold; so does what is no
        // number.
        const double px = x[i] >= 0 && x[i] <= width ? x[i] : -1;
        const double py = y[i] >= 0 && y[i] <= height ? y[i] : -1;
        const double x0 = Rounded(px - 0.5), y0 = Rounded(py - 0.5);
        const bool inside = px >= 0 && py >= 0 && x0 >= 0 && y0 >= 0 && x0 <= lastX && y0 <= lastY;
        places.x[i] = inside ? static_cast<int32_t>(x0) : -1;
        places.y[i] = static_cast<int32_t>(y0);
        places.fx[i] = static_cast<int32_t>(Rounded((px - x0) * 256 - 0.5));
        places.fy[i] = static_cast<int32_t>(Rounded((py - y0) * 256 - 0.5));
    }
}

// The shares of two neighbouring pixels, four channels each, for every distance in 256ths.
struct Shares {
    Halves8 of[257];
    Shares() {
        for (int i = 0; i <= 256; i++) {
            const uint16_t near = static_cast<uint16_t>(256 - i), far = static_cast<uint16_t>(i);
            of[i] = Halves8{near, near, near, near, far, far, far, far};
        }
    }
};
const Shares shares;

// Two pixels of a row, their eight channels side by side.
inline Halves8 PixelPair(const uint32_t* pixels) {
    Bytes8 bytes;
    std::memcpy(&bytes, pixels, sizeof bytes);
    return __builtin_convertvector(bytes, Halves8);
}

VECTOR_CODE void ReadPlaces(const uint32_t* picture, int width, const Places& places, int count, int offset,
                            uint8_t* pixels, uint8_t* bits, int first) {
    for (int i = 0; i < count; i++) {
        if (places.x[i] < 0)
            continue;
        const uint32_t* near = picture + static_cast<size_t>(places.y[i]) * width + places.x[i];
        const Halves8 nearRow = PixelPair(near) * shares.of[places.fx[i]];
        const Halves8 farRow = PixelPair(near + width) * shares.of[places.fx[i]];
        // Each row's two pixels come together, then the two rows; the sums need 24 bits.
        const Halves8 rows = __builtin_shufflevector(nearRow, farRow, 0, 1, 2, 3, 8, 9, 10, 11) +
                             __builtin_shufflevector(nearRow, farRow, 4, 5, 6, 7, 12, 13, 14, 15);
        const Words4 nearSum = (Words4)__builtin_shufflevector(rows, Halves8{}, 0, 8, 1, 8, 2, 8, 3, 8);
        const Words4 farSum = (Words4)__builtin_shufflevector(rows, Halves8{}, 4, 8, 5, 8, 6, 8, 7, 8);
        Words4 sum = (nearSum * (256 - places.fy[i]) + farSum * places.fy[i]) >> 16;
        if (offset) {
            sum += offset;
            sum = sum < 0 ? Words4{} : sum;
            sum = sum > 255 ? Words4{255, 255, 255, 255} : sum;
        }
        const Bytes16 bytes = (Bytes16)sum;
        for (int c = 0; c < 3; c++)
            pixels[3 * i + c] = bytes[4 * c];
        bits[(first + i) >> 3] |= static_cast<uint8_t>(1 << ((first + i) & 7));
    }
}

} // namespace

Sampler::Sampler(const CImage& source, const uint8_t (*tables)[256], int offset)
    : width_(source.Width()), height_(source.Height()), offset_(offset),
      block_(AllocateBlock(sizeof(uint32_t) * width_ * height_), FreeBlock),
      pixels_(static_cast<uint32_t*>(LockBlock(block_.get()))) {
    if (!pixels_)
        throw std::bad_alloc();
    ParallelFor(height_, [&](int y) {
        const uint8_t* from = source.Row(y);
        uint32_t* to = pixels_ + size_t(y) * width_;
        for (int x = 0; x < width_; x++, from += 3)
            to[x] = tables ? tables[0][from[0]] | tables[1][from[1]] << 8 | tables[2][from[2]] << 16
                           : from[0] | from[1] << 8 | from[2] << 16;
    });
}

Sampler::~Sampler() {
    UnlockBlock(block_.get());
}

void Sampler::ReadRow(const double* x, const double* y, int count, uint8_t* pixels, uint8_t* bits,
                      int first) const {
    Places places;
    for (int done = 0; done < count; done += kStretch) {
        const int length = std::min(kStretch, count - done);
        FindPlaces(x + done, y + done, length, width_, height_, places);
        ReadPlaces(pixels_, width_, places, length, offset_, pixels + 3 * done, bits, first + done);
    }
}
