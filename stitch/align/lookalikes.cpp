// Compares every keypoint of one picture with every one of the other that has about the same orientation. The
// squared distance of two descriptors is the sum of their squares less twice their product.
#include "stitch/align/lookalikes.h"

#include "platform/parallel.h"
#include "platform/vector_code.h"

#include <algorithm>

namespace {

constexpr float kMostTurn = 0.2f; // radians between the orientations of two that look alike
constexpr int kValues = 128;
constexpr int kFarthest = kValues * 255 * 255;
constexpr int kFarthestMatch = 80000;
constexpr int kRowsPerPiece = 128; // for a core

// The keypoints of a picture by their orientation.
struct Sorted {
    std::vector<const SiftKeypoint*> points;
    std::vector<int> squares;
    std::vector<int16_t> values;

    explicit Sorted(const std::vector<SiftKeypoint>& all) {
        for (const SiftKeypoint& point : all)
            points.push_back(&point);
        std::ranges::stable_sort(points, {}, &SiftKeypoint::angle);
        for (const SiftKeypoint* point : points) {
            int square = 0;
            for (const int value : point->descriptor)
                square += value * value;
            squares.push_back(square);
            values.insert(values.end(), point->descriptor.begin(), point->descriptor.end());
        }
    }
};

// The two smallest distances of a keypoint, and where the first of them was found.
struct Nearest {
    int best = kFarthest, second = kFarthest, index = 0;

    void Add(int distance, int next, int at) {
        second = std::min({second, next, std::max(best, distance)});
        if (distance < best) {
            best = distance;
            index = at;
        }
    }
    // A ratio of distances below 0.6.
    bool IsClear() const { return best <= kFarthestMatch && 100 * int64_t(best) < 36 * int64_t(second); }
};

// The products of one descriptor with so many others.
VECTOR_CODE
void Multiply(const int16_t* __restrict one, const int16_t* __restrict others, int count,
              int* __restrict products) {
    for (int i = 0; i < count; ++i, others += kValues) {
        int sum = 0;
        for (int v = 0; v < kValues; ++v)
            sum += one[v] * others[v];
        products[i] = sum;
    }
}

// Some keypoints of B, from `first` to before `last`, against all of A.
void Compare(const Sorted& a, const Sorted& b, int first, int last, Nearest* ofA, Nearest* ofB) {
    std::vector<int> products(a.points.size());
    for (int row = first; row < last; ++row) {
        const float angle = b.points[row]->angle;
        const auto isBefore = [&](const SiftKeypoint* point) { return angle - point->angle > kMostTurn; };
        const auto isInReach = [&](const SiftKeypoint* point) { return point->angle - angle <= kMostTurn; };
        const int begin = int(std::ranges::partition_point(a.points, isBefore) - a.points.begin());
        const int end = int(std::ranges::partition_point(a.points, isInReach) - a.points.begin());
        Multiply(b.values.data() + size_t(row) * kValues, a.values.data() + size_t(begin) * kValues,
                 end - begin, products.data());
        Nearest nearest;
        for (int at = begin; at < end; ++at) {
            const int distance = a.squares[at] + b.squares[row] - 2 * products[at - begin];
            if (distance < nearest.second)
                nearest.Add(distance, kFarthest, at);
            if (distance < ofA[at].second)
                ofA[at].Add(distance, kFarthest, row);
        }
        ofB[row] = nearest;
    }
}

std::vector<Lookalike> ClearOnes(const std::vector<Nearest>& nearest, const Sorted& of, const Sorted& in) {
    std::vector<Lookalike> clear;
    for (size_t i = 0; i < of.points.size(); ++i)
        if (nearest[i].IsClear())
            clear.push_back({in.points[nearest[i].index], of.points[i]});
    std::ranges::sort(clear, {}, &Lookalike::b); // in the picture's own order
    return clear;
}

} // namespace

Lookalikes FindLookalikes(const SiftContext& a, const SiftContext& b) {
    const Sorted sortedA(a.Keypoints()), sortedB(b.Keypoints());
    const int rows = int(b.Keypoints().size()), pieces = (rows + kRowsPerPiece - 1) / kRowsPerPiece;
    std::vector<Nearest> ofA(a.Keypoints().size()), ofB(rows);
    std::vector<std::vector<Nearest>> ofAInPieces(pieces, ofA);
    ParallelFor(pieces, [&](int piece) {
        const int first = piece * kRowsPerPiece;
        Compare(sortedA, sortedB, first, std::min(first + kRowsPerPiece, rows), ofAInPieces[piece].data(),
                ofB.data());
    });
    for (const std::vector<Nearest>& part : ofAInPieces)
        for (size_t i = 0; i < part.size(); ++i)
            ofA[i].Add(part[i].best, part[i].second, part[i].index);
    return {ClearOnes(ofB, sortedB, sortedA), ClearOnes(ofA, sortedA, sortedB)};
}
