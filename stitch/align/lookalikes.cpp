// Compares every keypoint of one picture with every one of the other that has about the same orientation. The
// squared distance of two descriptors is the sum of their squares less twice their product, and the products
// of many keypoints are summed up side by side.
#include "stitch/align/lookalikes.h"

#include "platform/parallel.h"
#include "platform/vector_code.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <cstring>

#ifdef __x86_64__
#include <immintrin.h>
#endif

namespace {

constexpr float kMostTurn = 0.2f; // radians between the orientations of two that look alike
constexpr int kValues = 128;
constexpr int kFarthest = kValues * 255 * 255;
constexpr int kFarthestMatch = 80000;

constexpr int kLanes = 16;         // keypoints of A that are compared at once
constexpr int kRows = 4;           // with so many of B
constexpr int kRowsPerPiece = 128; // for a core

// The keypoints of a picture by their orientation. The descriptors of kLanes of them are woven together, two
// values of each at a time.
struct Weave {
    std::vector<const SiftKeypoint*> points;
    std::vector<float> angles;
    std::vector<int> squares;
    std::vector<int16_t> values;

    explicit Weave(const std::vector<SiftKeypoint>& all) {
        for (const SiftKeypoint& point : all)
            points.push_back(&point);
        std::ranges::stable_sort(points, {}, &SiftKeypoint::angle);
        const size_t padded = (all.size() + kLanes - 1) / kLanes * kLanes;
        angles.assign(padded, INFINITY); // those that fill up the last lanes are like none
        squares.resize(padded);
        values.resize(padded * kValues);
        for (size_t i = 0; i < all.size(); ++i) {
            angles[i] = points[i]->angle;
            int16_t* two = &values[PlaceOf(int(i))];
            for (int v = 0; v < kValues; v += 2, two += 2 * kLanes)
                for (const int k : {0, 1}) {
                    two[k] = points[i]->descriptor[v + k];
                    squares[i] += two[k] * two[k];
                }
        }
    }
    // Of a keypoint's first two values.
    static size_t PlaceOf(int i) { return size_t(i / kLanes) * kLanes * kValues + i % kLanes * 2; }
};

// The two smallest distances of each keypoint, and where the first of them was found.
struct Nearest {
    std::vector<int> best, second, index;

    explicit Nearest(size_t count) : best(count, kFarthest), second(count, kFarthest), index(count) {}

    void Add(size_t i, int distance, int next, int at) {
        second[i] = std::min({second[i], next, std::max(best[i], distance)});
        if (distance < best[i]) {
            best[i] = distance;
            index[i] = at;
        }
    }
    // A ratio of distances below 0.6.
    bool IsClear(size_t i) const {
        return best[i] <= kFarthestMatch && 100 * int64_t(best[i]) < 36 * int64_t(second[i]);
    }
};

#ifdef __x86_64__
__attribute__((target("avx2"), optimize("O3"))) void MultiplyWide(const int16_t* a, const int16_t* b,
                                                                  int (*products)[kLanes]) {
    __m256i sums[kRows][2] = {};
    for (int v = 0; v < kValues; v += 2, a += 2 * kLanes, b += 2 * kLanes) {
        const __m256i low = _mm256_loadu_si256(reinterpret_cast<const __m256i*>(a));
        const __m256i high = _mm256_loadu_si256(reinterpret_cast<const __m256i*>(a + kLanes));
        for (int row = 0; row < kRows; ++row) {
            int two;
            std::memcpy(&two, b + 2 * row, sizeof two);
            const __m256i everywhere = _mm256_set1_epi32(two);
            sums[row][0] = _mm256_add_epi32(sums[row][0], _mm256_madd_epi16(low, everywhere));
            sums[row][1] = _mm256_add_epi32(sums[row][1], _mm256_madd_epi16(high, everywhere));
        }
    }
    std::memcpy(products, sums, sizeof sums);
}
const bool isWide = HasAvx2();
#else
void MultiplyWide(const int16_t*, const int16_t*, int (*)[kLanes]) {}
constexpr bool isWide = false;
#endif

// The products of kLanes descriptors with kRows others.
void Multiply(const int16_t* a, const int16_t* b, int (*products)[kLanes]) {
    if (isWide)
        return MultiplyWide(a, b, products);
    std::fill_n(products[0], kRows * kLanes, 0);
    for (int v = 0; v < kValues; v += 2, a += 2 * kLanes, b += 2 * kLanes)
        for (int row = 0; row < kRows; ++row)
            for (int lane = 0; lane < kLanes; ++lane)
                products[row][lane] += a[2 * lane] * b[2 * row] + a[2 * lane + 1] * b[2 * row + 1];
}

struct Lanes {
    int* __restrict best, * __restrict second, * __restrict index;
};

// Enters the distances of one keypoint of B, from kLanes of A, for both sides.
VECTOR_CODE
void Enter(const int* __restrict products, const float* __restrict angles, const int* __restrict squares,
           int at, float angle, int square, int row, Lanes ofA, Lanes ofB) {
    int distances[kLanes];
    for (int i = 0; i < kLanes; ++i) {
        const int distance = squares[i] + square - 2 * products[i];
        distances[i] = std::abs(angles[i] - angle) > kMostTurn ? kFarthest : distance;
    }
    const auto enter = [&](const Lanes& lanes, int start, int step) {
        for (int i = 0; i < kLanes; ++i) {
            const int best = lanes.best[i], second = lanes.second[i], index = lanes.index[i];
            lanes.second[i] = std::min(second, std::max(best, distances[i]));
            lanes.index[i] = distances[i] < best ? start + step * i : index;
            lanes.best[i] = std::min(best, distances[i]);
        }
    };
    enter(ofA, row, 0);
    enter(ofB, at, 1);
}

// Some keypoints of B, from `first` to before `last`, against all of A.
void Compare(const Weave& a, const Weave& b, int first, int last, Nearest& ofA, Nearest& ofB) {
    constexpr float kRoom = 1.01f * kMostTurn; // the exact test comes later
    for (int row = first; row < last; row += kRows) {
        const int rows = std::min(kRows, last - row);
        const auto begin = std::ranges::lower_bound(a.angles, b.angles[row] - kRoom);
        const auto end = std::ranges::upper_bound(a.angles, b.angles[row + rows - 1] + kRoom);
        int best[kRows][kLanes], second[kRows][kLanes], index[kRows][kLanes] = {};
        std::fill_n(best[0], kRows * kLanes, kFarthest);
        std::fill_n(second[0], kRows * kLanes, kFarthest);
        for (int at = int(begin - a.angles.begin()) / kLanes * kLanes; at < end - a.angles.begin();
             at += kLanes) {
            int products[kRows][kLanes];
            Multiply(&a.values[Weave::PlaceOf(at)], &b.values[Weave::PlaceOf(row)], products);
            for (int i = 0; i < rows; ++i)
                Enter(products[i], &a.angles[at], &a.squares[at], at, b.angles[row + i], b.squares[row + i],
                      row + i, {&ofA.best[at], &ofA.second[at], &ofA.index[at]},
                      {best[i], second[i], index[i]});
        }
        for (int i = 0; i < rows; ++i)
            for (int lane = 0; lane < kLanes; ++lane)
                ofB.Add(row + i, best[i][lane], second[i][lane], index[i][lane]);
    }
}

std::vector<Lookalike> ClearOnes(const Nearest& nearest, const Weave& of, const Weave& in) {
    std::vector<Lookalike> clear;
    for (size_t i = 0; i < of.points.size(); ++i)
        if (nearest.IsClear(i))
            clear.push_back({in.points[nearest.index[i]], of.points[i]});
    std::ranges::sort(clear, {}, &Lookalike::b); // in the picture's own order
    return clear;
}

} // namespace

Lookalikes FindLookalikes(const SiftContext& a, const SiftContext& b) {
    const Weave weaveA(a.Keypoints()), weaveB(b.Keypoints());
    const int rows = int(b.Keypoints().size()), pieces = (rows + kRowsPerPiece - 1) / kRowsPerPiece;
    Nearest ofA(weaveA.angles.size()), ofB(weaveB.angles.size());
    std::vector<Nearest> ofAInPieces(pieces, ofA);
    ParallelFor(pieces, [&](int piece) {
        const int first = piece * kRowsPerPiece;
        Compare(weaveA, weaveB, first, std::min(first + kRowsPerPiece, rows), ofAInPieces[piece], ofB);
    });
    for (const Nearest& part : ofAInPieces)
        for (size_t i = 0; i < part.best.size(); ++i)
            ofA.Add(i, part.best[i], part.second[i], part.index[i]);
    return {ClearOnes(ofB, weaveB, weaveA), ClearOnes(ofA, weaveA, weaveB)};
}
