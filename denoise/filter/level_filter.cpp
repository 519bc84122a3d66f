// A level is walked in blocks. Where there is noise, a flat block is smoothed as a whole and any other
// becomes the mean of similar blocks nearby.
#include "denoise/filter/level_filter.h"

#include "denoise/filter/block_kernels.h"
#include "denoise/filter/block_matching.h"
#include "platform/vector_code.h"

#include <cstring>

namespace denoise {

namespace {

// Samples kept around the inner region. A block may hang over its edge by half its size, 4 samples
// for blocks of 8, which leaves 4 more for a search window of radius 3 at most. The plane itself
// must have as many readable samples on every side, since Snapshot copies them from there.
constexpr int kMargin = 8;

struct BlockFilter {
    MatchSettings match;
    int flatFactor; // 0 skips the test for flat blocks
};

// The low bits of the mode are options, bit 1 picks the block size and the upper four bits pick
// one of two families. Whatever isn't family 1 is treated as family 2, so FilterLevel checks the
// mode first. 0x13 gives blocks of 8, radius 3, no steps and a test for flat blocks.
BlockFilter Derive(const LevelFilter& filter, int noiseShift) {
    const bool optionA = filter.mode & 1, optionB = filter.mode & 4;
    BlockFilter result = {};
    result.match.blockSize = filter.mode & 2 ? 8 : 4;
    result.match.keep = filter.keep;
    if (filter.mode >> 4 == 1) {
        // Indexed by isLuminance, then by level, which must be 0..3. The factor falls with the
        // level, so at coarser levels fewer blocks pass as flat.
        constexpr int kFlat[2][4] = {{12, 6, 4, 1}, {8, 4, 4, 1}};
        result.match.radius = optionB ? 1 : 3;
        result.match.steps = optionB ? 3 : 0;
        result.flatFactor = optionA ? kFlat[filter.isLuminance][filter.level] : 0;
        result.match.scale = filter.isLuminance && filter.level == 0 ? 2 << noiseShift : 4 << noiseShift;
    } else {
        constexpr int kFlat[2][4] = {{12, 8, 4, 1}, {16, 8, 4, 1}};
        result.match.radius = optionB ? 0 : 1;
        // With optionB, radius and steps are both 0: FilterBlocks then changes flat blocks and
        // leaves the others alone.
        result.match.steps = optionA || optionB ? 0 : 2;
        result.flatFactor = kFlat[filter.isLuminance][filter.level];
        // optionA takes a quarter off: with a noiseShift of 2 the scale is 16 - 4 = 12.
        result.match.scale = (4 << noiseShift) - (optionA ? 1 << noiseShift : 0);
    }
    return result;
}

// Signed samples are moved up into 0..255.
template <int kShift, int kBias, class Sample>
__attribute__((always_inline)) inline void ToSearch(const Sample* __restrict samples,
                                                    uint8_t* __restrict bytes, int count) {
    // The shift keeps the sign, so the bias maps the lowest sample to 0 and the highest to 255: an
    // int16_t of -300 becomes -2, then 126.
    for (int i = 0; i < count; ++i)
        bytes[i] = static_cast<uint8_t>((samples[i] >> kShift) + kBias);
}
VECTOR_CODE void SearchBytes(const int8_t* samples, uint8_t* bytes, int count) {
    ToSearch<0, 128>(samples, bytes, count);
}
VECTOR_CODE void SearchBytes(const uint16_t* samples, uint8_t* bytes, int count) {
    ToSearch<8, 0>(samples, bytes, count);
}
VECTOR_CODE void SearchBytes(const int16_t* samples, uint8_t* bytes, int count) {
    ToSearch<8, 128>(samples, bytes, count);
}

// The samples before filtering, with a margin, and the bytes that blocks are compared by.
template <class Sample>
class Snapshot {
public:
    // Filtering is in place, so the samples are copied first; otherwise later blocks would be
    // compared with neighbours that are already filtered.
    Snapshot(DenoisePool* pool, const Plane& plane)
        : stride_(static_cast<int>(RoundUp16(plane.InnerWidth() + 2 * kMargin))) {
        const int width = plane.InnerWidth() + 2 * kMargin, height = plane.InnerHeight() + 2 * kMargin;
        samples_ = PoolArray<Sample>(pool, size_t(stride_) * height);
        // Samples of uint8_t can be compared as they are, so Source() hands out the same array
        // twice.
        if constexpr (!std::is_same_v<Sample, uint8_t>)
            search_ = PoolArray<uint8_t>(pool, size_t(stride_) * height);
        for (int y = 0; y < height; ++y) {
            Sample* row = samples_.get() + intptr_t(y) * stride_;
            memcpy(row, plane.Inner<Sample>(-kMargin, y - kMargin), width * sizeof(Sample));
            if constexpr (!std::is_same_v<Sample, uint8_t>)
                SearchBytes(row, search_.get() + intptr_t(y) * stride_, width);
        }
    }

    MatchSource<Sample> Source() const {
        if constexpr (std::is_same_v<Sample, uint8_t>)
            return {samples_.get(), samples_.get(), stride_};
        else
            return {samples_.get(), search_.get(), stride_};
    }
    // x and y count from the inner region and may go down to -kMargin. An inner width of 30 gives
    // a stride of 48, and (0, 0) lies at 8 * 48 + 8 = 392.
    intptr_t Offset(int x, int y) const { return intptr_t(y + kMargin) * stride_ + x + kMargin; }

private:
    int stride_;
    PoolArray<Sample> samples_;
    PoolArray<uint8_t> search_;
};

// Answers false when the block isn't flat.
template <class Sample>
bool SmoothFlatBlock(const MatchSource<Sample>& source, intptr_t offset, int threshold, const Plane* coarser,
                     int x, int y, const MatchSettings& match, Sample* out, int outStride) {
    // Statistics needs 8 x 8 samples, so a block of 4 is judged together with 2 samples on each
    // side.
    const int size = match.blockSize, around = (8 - size) / 2;
    const BlockStatistics statistics =
        Statistics(source.samples + offset - around * (source.stride + 1), source.stride);
    // The energy is 4096 times the variance, so the threshold is a variance. Half the samples at
    // 10 and half at 14 give 16384, a variance of 4: flat for a threshold of 4, not for 3.
    if (statistics.energy > threshold * 4096)
        return false;
    if (!coarser) {
        // The sum covers 64 samples whatever the block size; adding 32 rounds their mean. `out`
        // still holds unfiltered samples here, as blocks don't overlap.
        BlendTowardValue(out, outStride, (statistics.sum + 32) >> 6, match.keep, size);
    } else if constexpr (std::is_unsigned_v<Sample>) {
        // Block positions are even, negative ones too, so halving them is exact.
        BlendTowardCoarse(coarser->Inner<Sample>(x / 2, y / 2), coarser->stride, out, outStride, match.keep,
                          size);
    }
    return true;
}

// Blocks are centred on the inner region when less than half of one would be left at its end.
int FirstBlock(int length, int blockSize) {
    // A length of 18 leaves 2 after blocks of 8, so they start at -4, 4 and 12 and end at 20. A
    // length of 20 leaves 4, and they start at 0.
    return blockSize / 2 > length % blockSize ? -blockSize / 2 : 0;
}

template <class Sample>
void FilterBlocks(DenoisePool* pool, const Plane& plane, const NoiseMap& noise, const BlockFilter& filter,
                  const Plane* coarser) {
    const Snapshot<Sample> snapshot(pool, plane);
    const MatchSource<Sample> source = snapshot.Source();
    const int size = filter.match.blockSize;
    const int width = plane.InnerWidth(), height = plane.InnerHeight();
    // Half a cell of the noise map, to round a block's centre to the nearest entry. The test
    // avoids a shift by -1.
    const int halfX = noise.shiftX > 0 ? 1 << (noise.shiftX - 1) : 0;
    const int halfY = noise.shiftY > 0 ? 1 << (noise.shiftY - 1) : 0;
    const bool matches = filter.match.radius + filter.match.steps > 0;
    for (int y = FirstBlock(height, size); y < height; y += size) {
        const uint8_t* amplitudes =
            noise.Row(kMapMargin + ((y + size / 2 + halfY) >> noise.shiftY)) + kMapMargin;
        for (int x = FirstBlock(width, size); x < width; x += size) {
            // With a shiftX of 3, blocks of 8 at -4, 4 and 12 read the entries 0, 1 and 2.
            const int amplitude = amplitudes[(x + size / 2 + halfX) >> noise.shiftX];
            // No noise: the block stays as it is. AverageMatches also relies on this, as it takes
            // amplitudes from 1.
            if (amplitude == 0)
                continue;
            const intptr_t offset = snapshot.Offset(x, y);
            Sample* out = plane.Inner<Sample>(x, y);
            if (filter.flatFactor > 0 &&
                SmoothFlatBlock(source, offset, (filter.flatFactor * amplitude) >> noise.shift, coarser, x, y,
                                filter.match, out, plane.stride))
                continue;
            if (matches)
                AverageMatches(source, offset, filter.match, amplitude, out, plane.stride);
        }
    }
}

} // namespace

void FilterLevel(DenoisePool* pool, const Plane& plane, const NoiseMap& noise, const LevelFilter& filter) {
    if (filter.mode >> 4 != 1 && filter.mode >> 4 != 2)
        throw CodedError(kDenoiseBadFilter);
    const BlockFilter blocks = Derive(filter, noise.shift);
    // `sample` serves for its type alone, which picks the instance of FilterBlocks.
    WithSampleOf(plane.type, [&](auto sample) {
        FilterBlocks<decltype(sample)>(pool, plane, noise, blocks, filter.coarser);
    });
}

} // namespace denoise
