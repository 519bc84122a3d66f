/*
 * Builds the tables in one pass from top to bottom: a running total along the row is added to the
 * entry above, so the cost doesn't depend on the rectangles asked for later. Both overloads share
 * one template and differ only in the sign of the samples.
 */
#include "denoise/image/integral_images.h"

#include <cstring>

namespace denoise {

namespace {

template <class Sample>
void Build(const Sample* samples, int stride, uint16_t* sums, uint32_t* squares, int tableStride, int width,
           int height) {
    // Only the first row needs clearing, because a later row is written before the next one reads
    // it.
    memset(sums, 0, tableStride * sizeof(*sums));
    if (squares)
        memset(squares, 0, tableStride * sizeof(*squares));
    for (int y = 0; y < height; ++y) {
        const Sample* row = samples + intptr_t(y) * stride;
        const uint16_t* sumsAbove = sums + intptr_t(y) * tableStride;
        uint16_t* sumsHere = sums + intptr_t(y + 1) * tableStride;
        uint16_t sum = 0;
        sumsHere[0] = 0;
        for (int x = 0; x < width; ++x) {
            // Wrapping is harmless while a rectangle's own sum fits 16 bits, since the differences
            // wrap back: up to 257 samples of 255 make 65535. Negative samples work alike, with
            // the result read as signed.
            sum = static_cast<uint16_t>(sum + row[x]);
            sumsHere[x + 1] = static_cast<uint16_t>(sumsAbove[x + 1] + sum);
        }
        if (!squares)
            continue;
        const uint32_t* squaresAbove = squares + intptr_t(y) * tableStride;
        uint32_t* squaresHere = squares + intptr_t(y + 1) * tableStride;
        uint32_t square = 0;
        squaresHere[0] = 0;
        for (int x = 0; x < width; ++x) {
            square += row[x] * row[x];
            squaresHere[x + 1] = squaresAbove[x + 1] + square;
        }
    }
}

} // namespace

void IntegralImages(const uint8_t* samples, int stride, uint16_t* sums, uint32_t* squares, int tableStride,
                    int width, int height) {
    Build(samples, stride, sums, squares, tableStride, width, height);
}

void IntegralImages(const int8_t* samples, int stride, uint16_t* sums, uint32_t* squares, int tableStride,
                    int width, int height) {
    Build(samples, stride, sums, squares, tableStride, width, height);
}

} // namespace denoise
