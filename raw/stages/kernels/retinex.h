// Private to raw/. The kernels behind the fill light's gain plane, on the processor and on the device alike.
// Those that fill a table are run over one row.
#pragma once

#include "raw/stages/pixels.h"

#include <cmath>

namespace raw::retinex {

using Plane = PixelView<int16_t>;

constexpr int32_t kLogOne = 1024; // a factor of e in the planes
constexpr int32_t kBlendOne = 256;
constexpr int32_t kRootCount = INT16_MAX + 1;
constexpr int32_t kContrastCount = 6000; // more than the largest root
constexpr size_t kSummedRun = 4096;

inline int16_t Limited(int64_t value) {
    return static_cast<int16_t>(std::clamp<int64_t>(value, INT16_MIN, INT16_MAX));
}

inline void FillLogarithms(int32_t level, int32_t, int32_t* table) {
    table[level] = level > 0 ? static_cast<int32_t>(kLogOne * std::log(level) + 0.5) : 0;
}

inline void FillRoots(int32_t square, int32_t, int32_t* table) {
    table[square] = static_cast<int32_t>(std::sqrt(double(kLogOne) * square));
}

// How much of a pixel's detail counts as texture, with kFixedOne: half where the contrast is edgeLevel.
inline void FillTextureShares(int32_t contrast, int32_t, int32_t* table, int32_t edgeLevel) {
    table[contrast] = kFixedOne * edgeLevel / (edgeLevel + contrast);
}

inline void TakeLogarithm(int32_t x, int32_t y, const Pixels& image, const Plane& logs,
                          const int32_t* table) {
    *logs.At(x, y) = static_cast<int16_t>(table[ClampSample(PixelLuminance(image.At(x, y)))]);
}

inline void MoveLevel(int32_t x, int32_t y, const Plane& logs, int32_t distance) {
    *logs.At(x, y) = Limited(*logs.At(x, y) + distance);
}

inline void SquareDetail(int32_t x, int32_t y, const Plane& logs, const Plane& surroundings,
                         const Plane& squares) {
    const int64_t detail = *logs.At(x, y) - *surroundings.At(x, y);
    *squares.At(x, y) = Limited(detail * detail / kLogOne);
}

inline void TakeRoot(int32_t x, int32_t y, const Plane& squares, const int32_t* table) {
    *squares.At(x, y) = static_cast<int16_t>(table[std::max<int32_t>(*squares.At(x, y), 0)]);
}

// A pixel whose logarithm is the pivot, in plain surroundings, gets 0.
inline void WriteGain(int32_t x, int32_t y, const Plane& gains, const Plane& logs, const Plane& surroundings,
                      const Plane& contrast, const int32_t* shares, int32_t pivot) {
    const int32_t level = *logs.At(x, y);
    const int32_t texture = (level - *surroundings.At(x, y)) * shares[*contrast.At(x, y)] / kFixedOne;
    *gains.At(x, y) = Limited((pivot - level + texture) >> 1);
}

inline void SumRun(int32_t run, int32_t, const Plane& plane, int32_t* sums) {
    int32_t sum = 0;
    for (size_t i = run * kSummedRun; i < std::min(plane.Count(), (run + 1) * kSummedRun); ++i)
        sum += plane.data[i];
    sums[run] = sum;
}

// An odd last row or column counts twice.
inline void Halve(int32_t x, int32_t y, const Plane& fine, const Plane& coarse) {
    *coarse.At(x, y) =
        static_cast<int16_t>((*fine.Nearest(2 * x, 2 * y) + *fine.Nearest(2 * x + 1, 2 * y) +
                              *fine.Nearest(2 * x, 2 * y + 1) + *fine.Nearest(2 * x + 1, 2 * y + 1) + 2) >>
                             2);
}

template <int32_t kDx, int32_t kDy>
void Blur(int32_t x, int32_t y, const Plane& from, const Plane& to) {
    *to.At(x, y) = static_cast<int16_t>(
        (*from.Nearest(x - kDx, y - kDy) + 2 * *from.At(x, y) + *from.Nearest(x + kDx, y + kDy) + 2) >> 2);
}

// The coarse neighbour that counts a quarter at a fine place.
constexpr int32_t FartherOf(int32_t place) {
    return place / 2 + (place & 1 ? 1 : -1);
}

inline void DoubleWidth(int32_t x, int32_t y, const Plane& coarse, const Plane& wide) {
    *wide.At(x, y) =
        static_cast<int16_t>((3 * *coarse.At(x / 2, y) + *coarse.Nearest(FartherOf(x), y) + 2) >> 2);
}

// The weights are with kBlendOne. The result may be the fine plane.
inline void DoubleHeightAndBlend(int32_t x, int32_t y, const Plane& wide, const Plane& fine,
                                 const Plane& result, int32_t coarseWeight, int32_t fineWeight) {
    const int64_t quarters = 3 * *wide.At(x, y / 2) + *wide.Nearest(x, FartherOf(y));
    *result.At(x, y) =
        Limited((quarters * coarseWeight + int64_t{4} * *fine.At(x, y) * fineWeight + 2 * kBlendOne) /
                (4 * kBlendOne));
}

} // namespace raw::retinex
