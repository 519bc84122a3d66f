/*
 * Replaces a block by a weighted average of similar blocks around it. AverageMatches measures
 * distances over a square window in the search plane, may let a Walk follow the best border block
 * further out, and turns all distances into weights. The weights then apply to the blocks at the
 * same offsets in the sample plane, and WriteBack makes the output from their sums and total
 * weight.
 */
#include "denoise/filter/block_matching.h"

#include "denoise/filter/block_kernels.h"

#include <cmath>

namespace denoise {

namespace {

// Three steps of three visits each. Visit does not check the bound, so settings.steps must not
// exceed 3.
constexpr int kMostWalked = 9;

struct Offset {
    int x, y;
};

// Moves a coordinate one away from zero and leaves zero alone: 3 becomes 4, -3 becomes -4.
int Outward(int coordinate) {
    return coordinate + (coordinate > 0) - (coordinate < 0);
}
int Inward(int coordinate) {
    return coordinate - (coordinate > 0) + (coordinate < 0);
}

// Follows ever better blocks outward from the best one on the window's border. Each step visits three blocks.
class Walk {
public:
    Walk(const uint8_t* block, int stride) : block_(block), stride_(stride) {}

    // Each step works one ring further out than the last, starting just outside the window, so no
    // block is counted twice. The radius must be at least 1, because (0, 0) does not move outward.
    void Run(const uint32_t* window, int radius, int steps) {
        Offset center = BestOnBorder(window, radius);
        for (int i = 0; i < steps; ++i)
            center = Step({Outward(center.x), Outward(center.y)});
    }

    // Only the first count entries of both arrays are set; without a Run there are none.
    int count = 0;
    Offset offsets[kMostWalked];
    uint32_t distances[kMostWalked];

private:
    static Offset BestOnBorder(const uint32_t* window, int radius) {
        const int side = 2 * radius + 1;
        uint32_t smallest = UINT32_MAX;
        Offset best = {};
        for (int y = 0; y < side; ++y) {
            // The top and bottom rows are scanned in full, the others only at their two ends. At
            // radius 3 that is 24 of the 49 entries.
            const int step = y == 0 || y == side - 1 ? 1 : side - 1;
            for (int x = 0; x < side; x += step) {
                if (window[y * kWindowRow + x] < smallest) {
                    smallest = window[y * kWindowRow + x];
                    best = {x - radius, y - radius};
                }
            }
        }
        return best;
    }

    uint32_t Visit(const Offset& offset) {
        const uint32_t distance = BlockDistance(block_, block_ + offset.y * stride_ + offset.x, stride_);
        offsets[count] = offset;
        distances[count++] = distance;
        return distance;
    }

    // Visits the centre and its two neighbours on the same ring. On a side they lie along it, so
    // (4, 1) brings (4, 0) and (4, 2); at a corner one coordinate moves inward, so (4, 4) brings
    // (3, 4) and (4, 3).
    Offset Step(const Offset& center) {
        Offset first = center, second = center;
        if (std::abs(center.y) < std::abs(center.x)) {
            --first.y;
            ++second.y;
        } else if (std::abs(center.y) > std::abs(center.x)) {
            --first.x;
            ++second.x;
        } else {
            first.x = Inward(center.x);
            second.y = Inward(center.y);
        }
        const uint32_t here = Visit(center), there = Visit(first), beyond = Visit(second);
        // Both comparisons are strict, so a tie keeps the centre, and a tie between the neighbours
        // takes the first.
        if (beyond < std::min(here, there))
            return second;
        return there < here ? first : center;
    }

    const uint8_t* block_;
    int stride_;
};

} // namespace

template <class Sample>
void AverageMatches(const MatchSource<Sample>& source, intptr_t offset, const MatchSettings& settings,
                    int noise, Sample* out, int outStride) {
    const int size = settings.blockSize, stride = source.stride;
    const Sample* block = source.samples + offset;
    // Blocks are compared by the 8 x 8 samples around their centre.
    const uint8_t* compared = source.search + offset - (8 - size) / 2 * (stride + 1);

    alignas(32) uint32_t distances[kWindowEntries];
    WindowDistances(compared, stride, settings.radius, distances);
    Walk walk(compared, stride);
    if (settings.steps > 0)
        walk.Run(distances, settings.radius, settings.steps);

    // Divides 256 * scale by noise, rounded, so noise must not be 0. Scale 1 and noise 7 give (3 +
    // 256) / 7 = 37. More noise lowers similarity, and the same distance then counts as a closer
    // match.
    const uint32_t similarity = (noise / 2 + 256u * settings.scale) / noise;
    alignas(16) int16_t weights[kWindowEntries];
    int32_t total = WeighWindow(distances, settings.radius, similarity, weights);
    alignas(32) int32_t sums[64] = {};
    AccumulateWindow(sums, block, stride, weights, settings.radius, size);
    for (int i = 0; i < walk.count; ++i) {
        const int32_t weight = WeightOf(walk.distances[i], similarity);
        if (weight == 0)
            continue;
        // total and sums must grow together, since WriteBack takes total as the weight of all that
        // sums holds.
        total += weight;
        AccumulateBlock(sums, block + walk.offsets[i].y * stride + walk.offsets[i].x, stride, weight, size);
    }
    WriteBack(block, stride, total, settings.keep, size, out, outStride, sums);
}

// The template is defined in this source file, so each sample type that callers use needs its own
// instantiation here.
template void AverageMatches(const MatchSource<uint8_t>&, intptr_t, const MatchSettings&, int, uint8_t*, int);
template void AverageMatches(const MatchSource<int8_t>&, intptr_t, const MatchSettings&, int, int8_t*, int);
template void AverageMatches(const MatchSource<uint16_t>&, intptr_t, const MatchSettings&, int, uint16_t*,
                             int);
template void AverageMatches(const MatchSource<int16_t>&, intptr_t, const MatchSettings&, int, int16_t*, int);

} // namespace denoise
