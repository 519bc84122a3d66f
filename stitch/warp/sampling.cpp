#include "stitch/warp/sampling.h"

#include "platform/vector_code.h"
#include "stitch/session/layer.h"
#include "stitch/session/rows.h"

#include <algorithm>
#include <cstring>
#include <vector>

namespace {

typedef uint8_t Bytes16 __attribute__((vector_size(16)));
typedef uint16_t Halves8 __attribute__((vector_size(16)));
typedef uint64_t Longs2 __attribute__((vector_size(16)));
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

// Two loops, and no && in them: else the compiler branches, and takes one point at a time.
VECTOR_CODE void FindPlaces(const double* x, const double* y, int count, int width, int height,
                            Places& places) {
    // A point beside the picture gets a place beside it that any integer can hold; so does what is no number.
    double px[kStretch], py[kStretch];
    const double endX = width, endY = height;
    for (int i = 0; i < count; i++) {
        px[i] = (x[i] >= 0) & (x[i] <= endX) ? x[i] : -1;
        py[i] = (y[i] >= 0) & (y[i] <= endY) ? y[i] : -1;
    }
    for (int i = 0; i < count; i++) {
        const double x0 = Rounded(px[i] - 0.5), y0 = Rounded(py[i] - 0.5);
        const int32_t column = static_cast<int32_t>(x0), row = static_cast<int32_t>(y0);
        const bool inside = (column >= 0) & (row >= 0) & (column < width - 1) & (row < height - 1);
        places.x[i] = inside ? column : -1;
        places.y[i] = row;
        places.fx[i] = static_cast<int32_t>(Rounded((px[i] - x0) * 256 - 0.5));
        places.fy[i] = static_cast<int32_t>(Rounded((py[i] - y0) * 256 - 0.5));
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
    uint64_t pair;
    std::memcpy(&pair, pixels, sizeof pair);
    return (Halves8)__builtin_shufflevector((Bytes16)Longs2{pair, 0}, Bytes16{}, 0, 16, 1, 17, 2, 18, 3, 19,
                                            4, 20, 5, 21, 6, 22, 7, 23);
}

// From place i on, as long as they lie in the picture; gives the first one that was not read.
VECTOR_CODE int ReadPlaces(const uint32_t* picture, int width, const Places& places, int i, int count,
                           uint8_t* pixels) {
    for (; i < count && places.x[i] >= 0; i++) {
        const uint32_t* near = picture + static_cast<size_t>(places.y[i]) * width + places.x[i];
        const Halves8 nearRow = PixelPair(near) * shares.of[places.fx[i]];
        const Halves8 farRow = PixelPair(near + width) * shares.of[places.fx[i]];
        // Each row's two pixels come together, then the two rows; the sums need 24 bits.
        const Halves8 rows = __builtin_shufflevector(nearRow, farRow, 0, 1, 2, 3, 8, 9, 10, 11) +
                             __builtin_shufflevector(nearRow, farRow, 4, 5, 6, 7, 12, 13, 14, 15);
        const Words4 nearSum = (Words4)__builtin_shufflevector(rows, Halves8{}, 0, 8, 1, 8, 2, 8, 3, 8);
        const Words4 farSum = (Words4)__builtin_shufflevector(rows, Halves8{}, 4, 8, 5, 8, 6, 8, 7, 8);
        const Words4 sum = (nearSum * (256 - places.fy[i]) + farSum * places.fy[i]) >> 16;
        const Bytes16 bytes = (Bytes16)sum;
        for (int c = 0; c < 3; c++)
            pixels[3 * i + c] = bytes[4 * c];
    }
    return i;
}

void WidenRow(const uint8_t* from, int width, const uint8_t (&tables)[3][256], uint32_t* to) {
    for (int x = 0; x < width; x++, from += 3)
        to[x] = tables[0][from[0]] | tables[1][from[1]] << 8 | tables[2][from[2]] << 16;
}

} // namespace

Sampler::Sampler(const CImage& source, const uint8_t (&tables)[3][256]) {
    picture_.Create(source.Width(), source.Height(), 32);
    ForRows(0, source.Height(), [&](int y) {
        WidenRow(source.Row(y), source.Width(), tables, reinterpret_cast<uint32_t*>(picture_.Row(y)));
    });
}

void Sampler::ReadRow(const double* x, const double* y, int count, uint8_t* pixels, uint8_t* bits) const {
    const int width = picture_.Width();
    const auto* pixels32 = reinterpret_cast<const uint32_t*>(picture_.Pixels());
    Places places;
    for (int done = 0; done < count; done += kStretch) {
        const int length = std::min(kStretch, count - done);
        FindPlaces(x + done, y + done, length, width, picture_.Height(), places);
        for (int i = 0; i < length; i++) {
            if (places.x[i] < 0)
                continue;
            const int end = ReadPlaces(pixels32, width, places, i, length, pixels + 3 * done);
            SetRun(bits, done + i, done + end);
            i = end;
        }
    }
}
