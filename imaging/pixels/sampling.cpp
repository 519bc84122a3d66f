/*
 * Resamples a source through a matrix. The inverse matrix takes the centre of a result pixel back
 * to a place in the source, which is split into the index of a pixel and weights of 256 for its
 * right and lower neighbours. Locate writes these for one row into Samples, and Mix reads them to
 * blend four pixels. Both count from the corner of the source, as Needed does, and the pixels held
 * must cover what the samples name, because PixelOf checks no index.
 */
#include "imaging/pixels/sampling.h"

#include "platform/vector_code.h"

#include <algorithm>
#include <cmath>
#include <cstring>

#ifdef __x86_64__
#include <immintrin.h>
#endif

namespace {

// Half of 256: both neighbours count the same.
constexpr uint16_t kHalf = 128;

// One that has no inverse stays as it is.
TransformMatrix Inverse(const TransformMatrix& matrix) {
    const double* m = matrix.m;
    const double determinant = m[0] * (m[4] * m[8] - m[5] * m[7]) - m[1] * (m[3] * m[8] - m[5] * m[6]) +
                               m[2] * (m[3] * m[7] - m[4] * m[6]);
    if (determinant == 0)
        return matrix;
    // The adjugate, which becomes the inverse once divided by the determinant. For a matrix that
    // doubles x and adds 6, entry 0 becomes 0.5 and entry 6 becomes -3, so x = 6 goes back to 0.
    TransformMatrix inverse{{m[4] * m[8] - m[5] * m[7], m[2] * m[7] - m[1] * m[8], m[1] * m[5] - m[2] * m[4],
                             m[5] * m[6] - m[3] * m[8], m[0] * m[8] - m[2] * m[6], m[2] * m[3] - m[0] * m[5],
                             m[3] * m[7] - m[4] * m[6], m[1] * m[6] - m[0] * m[7],
                             m[0] * m[4] - m[1] * m[3]}};
    for (double& entry : inverse.m)
        entry /= determinant;
    return inverse;
}

// One coordinate of the places of a row: factor * (x + 0.5) + row + offset - corner.
struct PlacesOfRow {
    double factor, row, offset, corner;
    int32_t size; // of the source
};

// Places outside get the nearest pixel alone. Several short loops, each of which becomes vectors.
VECTOR_CODE void Split(const PlacesOfRow& places, int32_t left, int32_t count, int32_t* indexes,
                       uint16_t* weights) {
    constexpr int32_t kAtOnce = 64;
    const PlacesOfRow p = places;
    const double last = p.size - 1;
    double place[kAtOnce];
    int32_t index[kAtOnce], weight[kAtOnce];
    for (; count > 0; count -= kAtOnce, left += kAtOnce, indexes += kAtOnce, weights += kAtOnce) {
        for (int32_t i = 0; i < kAtOnce; ++i) {
            const double exact = p.factor * (left + i + 0.5) + p.row + p.offset - p.corner;
            // Limits the place before it is cast, so the cast stays in range; NaN fails the
            // comparison and becomes 0. With size 10, a place of 3.75 gives index 3 and weight
            // 192, -2 gives 0 and 0, and 12 gives 9 and 0.
            const double inside = exact > 0 ? exact : 0;
            place[i] = inside < last ? inside : last;
        }
        for (int32_t i = 0; i < kAtOnce; ++i)
            index[i] = static_cast<int32_t>(place[i]);
        for (int32_t i = 0; i < kAtOnce; ++i)
            weight[i] = static_cast<int32_t>((place[i] - index[i]) * 256);
        // The loops above always work on a full block to keep their length fixed. Just the entries
        // asked for are copied, so the caller's arrays need no spare room.
        const int32_t done = std::min(count, kAtOnce);
        std::copy_n(index, done, indexes);
        for (int32_t i = 0; i < done; ++i)
            weights[i] = static_cast<uint16_t>(weight[i]);
    }
}

} // namespace

// ---- Geometry

Sampler::Sampler(const RECT& source, const TransformMatrix& matrix)
    : source_(source), width_(WidthOf(source)), height_(HeightOf(source)), inverse_(Inverse(matrix)) {
    const double* m = matrix.m;
    const auto map = [&](double x, double y) {
        return Point{m[0] * x + m[3] * y + m[6], m[1] * x + m[4] * y + m[7]};
    };
    corners_ = {map(source.left, source.top), map(source.right, source.top), map(source.right, source.bottom),
                map(source.left, source.bottom)};
}

RECT Sampler::Bounds() const {
    double left = corners_[0].x, right = left, top = corners_[0].y, bottom = top;
    for (const Point& corner : corners_) {
        left = std::min(left, corner.x);
        right = std::max(right, corner.x);
        top = std::min(top, corner.y);
        bottom = std::max(bottom, corner.y);
    }
    // A quarter of the range on either side keeps width and height within int32_t as well. The
    // test is negated so that NaN fails it too.
    constexpr double kFar = INT32_MAX / 4;
    if (!(left > -kFar && top > -kFar && right < kFar && bottom < kFar))
        return {};
    return {static_cast<int32_t>(std::floor(left)), static_cast<int32_t>(std::floor(top)),
            static_cast<int32_t>(std::ceil(right)), static_cast<int32_t>(std::ceil(bottom))};
}

// Takes the centre of the pixel and keeps the half in the result: with the identity and a source
// at 0, pixel 3 has place 3.5, which is column 3 with weight 128.
Sampler::Point Sampler::PlaceOf(int32_t x, int32_t y) const {
    const double* m = inverse_.m;
    return {m[0] * (x + 0.5) + m[3] * (y + 0.5) + m[6] - source_.left,
            m[1] * (x + 0.5) + m[4] * (y + 0.5) + m[7] - source_.top};
}

RECT Sampler::Needed(const RECT& part) const {
    RECT needed{INT32_MAX, INT32_MAX, INT32_MIN, INT32_MIN};
    // Without perspective the extremes of the places lie at the corners, so four pixels are
    // enough. Right and bottom are exclusive, hence the - 1.
    for (int corner = 0; corner < 4; ++corner) {
        const Point place =
            PlaceOf(corner & 1 ? part.right - 1 : part.left, corner & 2 ? part.bottom - 1 : part.top);
        const auto x = static_cast<int32_t>(std::clamp(place.x, 0.0, width_ - 1.0));
        const auto y = static_cast<int32_t>(std::clamp(place.y, 0.0, height_ - 1.0));
        // The end is exclusive and the next column is read too: a place of 3.5 needs columns 3 and
        // 4, so the end is 5. Where the source has no next column the intersection cuts it off,
        // and RepeatEdges supplies it.
        needed = {std::min(needed.left, x), std::min(needed.top, y), std::max(needed.right, x + 2),
                  std::max(needed.bottom, y + 2)};
    }
    return Intersect(needed, {0, 0, width_, height_});
}

// The columns that the source's rectangle touches in a row.
std::pair<int32_t, int32_t> SlantedSampler::Span(int32_t y) const {
    double left = INT32_MAX, right = INT32_MIN;
    const auto reach = [&](double x) {
        left = std::min(left, x);
        right = std::max(right, x);
    };
    for (int i = 0; i < 4; ++i) {
        Point a = corners_[i], b = corners_[(i + 1) % 4];
        if (a.y > b.y)
            std::swap(a, b);
        // Cuts the side down to the part within the row. A side from (0, 0) to (4, 2) covers y
        // from 1 to 2 in row 1 and reaches x = 2 and x = 4.
        const double top = std::max(a.y, double(y)), bottom = std::min(b.y, y + 1.0);
        if (top > bottom)
            continue;
        // A level side has no slope to divide by; both its ends count.
        if (a.y == b.y) {
            reach(a.x);
            reach(b.x);
        } else {
            const double slope = (b.x - a.x) / (b.y - a.y);
            reach(a.x + (top - a.y) * slope);
            reach(a.x + (bottom - a.y) * slope);
        }
    }
    // No side meets the row. The limits of Locate then become at least 0 on the left and at most 0
    // on the right, which it takes as empty.
    if (left > right)
        return {0, 0};
    return {static_cast<int32_t>(std::floor(left)), static_cast<int32_t>(std::ceil(right))};
}

void SlantedSampler::Locate(int32_t y, int32_t& left, int32_t& right, Samples& samples) const {
    const auto [from, to] = Span(y);
    // The caller's limits are narrowed, and sample 0 belongs to the new left. If nothing is left,
    // the samples keep their old content.
    left = std::max(left, from);
    right = std::min(right, to);
    if (left >= right)
        return;
    // Within a row y is fixed, so its share of the place is worked out once, and x alone varies in
    // Split.
    const double* m = inverse_.m;
    Split({m[0], m[3] * (y + 0.5), m[6], double(source_.left), width_}, left, right - left,
          samples.columns.data(), samples.right.data());
    Split({m[1], m[4] * (y + 0.5), m[7], double(source_.top), height_}, left, right - left,
          samples.rows.data(), samples.below.data());
}

void UprightSampler::Locate(int32_t y, int32_t& left, int32_t& right, Samples& samples) const {
    const int32_t count = right - left;
    const double* m = inverse_.m;
    Split({m[0], 0, m[6], double(source_.left), width_}, left, count, samples.columns.data(),
          samples.right.data());
    // Without shear one place in y serves the whole row.
    const double place = PlaceOf(left, y).y;
    const auto row = static_cast<int32_t>(std::clamp(place, 0.0, height_ - 1.0));
    std::fill_n(samples.rows.data(), count, row);
    // Above the source, or at its last row, the row gets equal weights throughout.
    if (place < 0 || row >= height_ - 1) {
        std::fill_n(samples.right.data(), count, kHalf);
        std::fill_n(samples.below.data(), count, kHalf);
        return;
    }
    // The fraction of the row as a weight: a place of 3.25 gives 64.
    std::fill_n(samples.below.data(), count, static_cast<uint16_t>((place - row) * 256));
    const auto setEdge = [&](int32_t i) { samples.right[i] = samples.below[i] = kHalf; };
    // Works inwards from both ends and stops at the first pixel that is not at an edge. The second
    // loop can go by the column, since Split has already put places beyond the source on the last
    // one.
    for (int32_t i = 0; i < count && PlaceOf(left + i, y).x < 0; ++i)
        setEdge(i);
    for (int32_t i = count - 1; i >= 0 && samples.columns[i] >= width_ - 1; --i)
        setEdge(i);
}

// ---- Pixels

SampledPixels::SampledPixels(const RECT& part, int32_t pixelSize)
    : part_(part), size_(pixelSize), step_(ptrdiff_t{WidthOf(part) + 1} * pixelSize),
      bytes_(step_ * (HeightOf(part) + 1) + 8) {} // eight bytes are read for a pixel

// Columns go first, so that copying the last row also fills the corner. The mixers can then read a
// right and a lower neighbour for the last pixel without a test.
void SampledPixels::RepeatEdges() {
    for (int32_t y = 0; y < HeightOf(part_); ++y) {
        uint8_t* end = bytes_.data() + step_ * (y + 1) - size_;
        std::copy_n(end - size_, size_, end);
    }
    uint8_t* beyond = bytes_.data() + step_ * HeightOf(part_);
    std::copy_n(beyond - step_, step_, beyond);
    const size_t size = beyond + step_ - bytes_.data();
    // Comparing the bytes with themselves one place further on succeeds if each equals its
    // neighbour, so if all are the same. The repeated edges are included, the spare bytes at the
    // end are not.
    isEven_ = size_ == 1 && std::memcmp(bytes_.data(), bytes_.data() + 1, size - 1) == 0;
}

template <int size>
void SampledPixels::MixEach(uint8_t* target, const Samples& samples, int32_t first, int32_t count) const {
    for (int32_t i = first; i < count; ++i) {
        const uint8_t* upper = PixelOf(samples, i);
        const uint8_t* lower = upper + step_;
        // Either pair of weights adds up to 256, so the products are 65536 times too large and the
        // shift by 16 takes that out. Even 255 * 65536 fits in 32 bits. With 100 and 200 side by
        // side, right = 64 and below = 0, the result is 125.
        const uint32_t right = samples.right[i], left = 256 - right, below = samples.below[i],
                       above = 256 - below;
        for (int b = 0; b < size; ++b)
            target[i * size + b] =
                static_cast<uint8_t>(((upper[b] * left + upper[b + size] * right) * above +
                                      (lower[b] * left + lower[b + size] * right) * below) >>
                                     16);
    }
}

#ifdef __x86_64__
// The same for three bytes, which are mixed at once. Gives back how many pixels are done; the last one is
// left, since a fourth byte is written with each.
__attribute__((target("avx2"))) int32_t SampledPixels::MixColors(uint8_t* target, const Samples& samples,
                                                                 int32_t count) const {
    const __m128i pairs = _mm_setr_epi8(0, 1, 6, 7, 2, 3, 8, 9, 4, 5, 10, 11, -1, -1, -1, -1);
    const __m128i lowBytes = _mm_setr_epi8(2, 6, 10, -1, -1, -1, -1, -1, -1, -1, -1, -1, -1, -1, -1, -1);
    const __m128i sign = _mm_set1_epi16(INT16_MIN), whole = _mm_set1_epi16(256),
                  back = _mm_set1_epi32(1 << 23);
    for (int32_t i = 0; i < count - 1; ++i) {
        const uint8_t* pixel = PixelOf(samples, i);
        // Eight bytes are loaded and six of them used: this pixel and the one to its right.
        const __m128i upper = _mm_cvtepu8_epi16(_mm_loadl_epi64(reinterpret_cast<const __m128i*>(pixel)));
        const __m128i lower =
            _mm_cvtepu8_epi16(_mm_loadl_epi64(reinterpret_cast<const __m128i*>(pixel + step_)));
        const __m128i below = _mm_set1_epi16(static_cast<int16_t>(samples.below[i]));
        // Mixes the rows first. The sum is at most 255 * 256 = 65280, which fits in 16 bits
        // without a sign.
        const __m128i column =
            _mm_add_epi16(_mm_mullo_epi16(upper, _mm_sub_epi16(whole, below)), _mm_mullo_epi16(lower, below));
        // Products of signed numbers only: 32768 less in each, and added again at the end.
        const __m128i next = _mm_shuffle_epi8(_mm_xor_si128(column, sign), pairs);
        const int32_t right = samples.right[i];
        // Multiplies neighbouring pairs and adds them: the low half weights this pixel, the high
        // half the next. The weights add up to 256, so the 32768 taken off each value lowers the
        // sum by exactly 1 << 23, whatever `right` is.
        const __m128i sum = _mm_madd_epi16(next, _mm_set1_epi32(right << 16 | (256 - right)));
        const int32_t color = _mm_cvtsi128_si32(_mm_shuffle_epi8(_mm_add_epi32(sum, back), lowBytes));
        std::memcpy(target + 3 * i, &color, 4);
    }
    // Where MixEach goes on for the one pixel left, so the count has to be at least 1.
    return count - 1;
}

// Asked once, as the program starts. MixColors contains AVX2 instructions and may run just where
// this is true.
static const bool canMixColors = HasAvx2();
#else
int32_t SampledPixels::MixColors(uint8_t*, const Samples&, int32_t) const {
    // No pixel is done, so MixEach would start from the first.
    return 0;
}
static constexpr bool canMixColors = false;
#endif

void SampledPixels::Mix(uint8_t* target, const Samples& samples, int32_t count) const {
    switch (size_) {
    case 1:
        // With equal bytes the weights make no difference: v * 65536 shifted by 16 is v again.
        if (isEven_) // most of a mask
            std::fill_n(target, count, bytes_[0]);
        else
            MixEach<1>(target, samples, 0, count);
        return;
    case 2:
        return MixEach<2>(target, samples, 0, count);
    case 3:
        // MixEach finishes the row from where the vector code stopped, or does the whole of it. A
        // pixel size that is not listed here writes nothing.
        return MixEach<3>(target, samples, canMixColors ? MixColors(target, samples, count) : 0, count);
    case 4:
        return MixEach<4>(target, samples, 0, count);
    case 6:
        return MixEach<6>(target, samples, 0, count);
    }
}
