// The energy of the detail around every place is counted against the luminance there. Many places of a
// photograph are smooth, so for each luminance a frequent low energy is that of the noise.
#include "denoise/noise_estimate.h"

#include "denoise/integral_images.h"
#include "denoise/pyramid.h"
#include "denoise/tile_transfer.h"
#include "denoise/worker_pool.h"

#include <atomic>
#include <cmath>
#include <cstdlib>
#include <cstring>
#include <numeric>

namespace denoise {

namespace {

constexpr int kEnergies = 256;
constexpr int kDetailMargin = 4; // half the window that the energy is taken over
constexpr uint8_t kNoValue = 255;
constexpr size_t kMemory = 3 << 20, kReserve = 8192;

// The counts of one channel and level, by luminance and energy.
struct Histogram {
    uint32_t* counts;

    uint32_t* Of(int luminance) const { return counts + luminance * kEnergies; }
};

size_t PlaneMemory(Size tile, const Format& format, LevelCounts levels) {
    const int margins = 4 << levels.Most();
    const auto planeSize = [&](int level) {
        const int margin = std::max(2 * (margins >> level), 8);
        return size_t(RoundUp16((tile.width >> level) + margin)) * ((tile.height >> level) + margin);
    };
    size_t size = 0;
    for (int i = 0; i <= levels.luminance; ++i)
        size += planeSize(i);
    for (int i = 0; i <= levels.chrominance; ++i)
        size += 2 * planeSize(i) / (format.ColumnsPerChroma() * format.RowsPerChroma());
    return size;
}

size_t TableMemory(Size tile) {
    return size_t(6 * tile.height + 96) * RoundUp16(tile.width + 16);
}

// What the planes and tables of one tile take, with the headers and alignment of every allocation.
size_t TileMemory(Size tile, const Format& format, LevelCounts levels) {
    return PlaneMemory(tile, format, levels) + TableMemory(tile) + 16384;
}

Size ChooseTileSize(const ImageView& image, LevelCounts levels, int processors) {
    const int grain = 1 << levels.Most();
    Size tile = {(image.width + grain - 1) / grain * grain, (image.height + grain - 1) / grain * grain};
    const auto memory = [&] {
        return size_t(levels.luminance + 2 * levels.chrominance) * 131072 +
               PlaneMemory(tile, *image.format, levels) + TableMemory(tile) * processors;
    };
    while (memory() + kReserve > kMemory && (tile.width > grain || tile.height > grain))
        (tile.width <= tile.height ? tile.height : tile.width) -= grain;
    return tile;
}

void CountEnergies(DenoisePool* pool, const Plane& detail, const Plane& luminance, int shiftX, int shiftY,
                   int level, const Histogram& histogram) {
    constexpr int kWindow = 2 * kDetailMargin;
    const int columns = detail.InnerWidth(), rows = detail.InnerHeight();
    if (columns < 1 || rows < 1)
        return;
    const int stride = (columns + 24) & ~15;
    const PoolArray<uint16_t> sums(pool, size_t(stride) * (rows + kWindow + 1));
    const PoolArray<uint32_t> squares(pool, size_t(stride) * (rows + kWindow + 1));
    IntegralImages(detail.Inner<int8_t>(-kDetailMargin, -kDetailMargin), detail.stride, sums.get(),
                   squares.get(), stride, columns + kWindow, rows + kWindow);
    for (int y = 0; y < rows; ++y) {
        const uint16_t* sumTop = sums.get() + intptr_t(y) * stride;
        const uint16_t* sumBottom = sumTop + kWindow * stride;
        const uint32_t* squareTop = squares.get() + intptr_t(y) * stride;
        const uint32_t* squareBottom = squareTop + kWindow * stride;
        const uint8_t* values = luminance.Inner<uint8_t>(
            -(kDetailMargin >> shiftX), ((y + kDetailMargin) >> shiftY) - (kDetailMargin >> shiftY));
        for (int x = 0; x < columns; ++x) {
            const auto sum =
                static_cast<int16_t>(sumBottom[x + kWindow] - sumTop[x + kWindow] - sumBottom[x] + sumTop[x]);
            const uint32_t square =
                squareBottom[x + kWindow] - squareTop[x + kWindow] - squareBottom[x] + squareTop[x];
            const uint32_t energy = (64 * square - sum * sum) >> (12 - level);
            if (energy < kEnergies)
                ++histogram.Of(values[(x + kDetailMargin) >> shiftX])[energy];
        }
    }
}

// Energies that jump too far from their neighbours, seen from `start`, lose their value.
void RejectOutliers(uint8_t* table, int start) {
    for (const int direction : {-1, 1}) {
        int reference = table[start], tolerance = 1;
        for (int i = start + direction; i >= 0 && i < kLuminanceValues; i += direction) {
            if (table[i] != kNoValue && std::abs(table[i] - reference) <= tolerance) {
                reference = table[i];
                tolerance = 1;
            } else {
                table[i] = kNoValue;
                ++tolerance;
            }
        }
    }
}

// Draws straight lines over what has no value. The ends have one.
void FillGaps(uint8_t* table) {
    for (int i = 0, j = 1; j < kLuminanceValues; ++j) {
        if (table[j] == kNoValue)
            continue;
        for (int k = i + 1; k < j; ++k)
            table[k] = static_cast<uint8_t>((table[i] * (j - k) + table[j] * (k - i)) / (j - i));
        i = j;
    }
}

// The energy of the noise, from the places of one luminance; kNoValue when there are too few. Texture can be
// as frequent as smooth places, but has more energy than the noise in it: quiet places count for more. Those
// without any energy are clipped, unless they are the most.
uint8_t NoiseEnergy(const uint32_t* counts) {
    constexpr uint32_t kFewest = 2;
    constexpr double kQuiet = 8;
    const uint64_t all = std::accumulate(counts, counts + kEnergies, uint64_t(0));
    int found = 0;
    double largest = 0;
    for (int energy = 1; energy < kEnergies && 2 * uint64_t(counts[0]) < all; ++energy) {
        const double weight = counts[energy] / ((energy + kQuiet) * (energy + kQuiet));
        if (counts[energy] >= kFewest && weight > largest) {
            largest = weight;
            found = energy;
        }
    }
    return counts[found] >= kFewest ? static_cast<uint8_t>(found) : kNoValue;
}

// Answers the luminance at which the noise is known best.
int ExtractTable(const Histogram& histogram, uint8_t* table) {
    constexpr int kDarkest = 32, kBrightest = 223; // beyond them, clipping hides the noise
    uint64_t largest = 0;
    int anchor = 0;
    for (int value = 0; value < kLuminanceValues; ++value) {
        table[value] = NoiseEnergy(histogram.Of(value));
        uint64_t count = table[value] == kNoValue ? 0 : histogram.Of(value)[table[value]];
        // Snow and paper may have nothing but bright places.
        if (value <= kBrightest)
            count *= 1024;
        if (value >= kDarkest && count > largest) {
            largest = count;
            anchor = value;
        }
    }
    if (largest == 0) {
        std::fill_n(table, kLuminanceValues, uint8_t(1));
        return anchor;
    }
    // Noise changes less with the luminance than from a smooth place to a textured one.
    const int most = 2 * (table[anchor] + 1);
    std::replace_if(
        table, table + kLuminanceValues, [&](uint8_t energy) { return energy > most; }, kNoValue);
    RejectOutliers(table, anchor);
    table[0] = table[kLuminanceValues - 1] = 1;
    FillGaps(table);
    return anchor;
}

// At every luminance, noise has about the same share of the finer level's: what exceeds the share at `anchor`
// is texture.
void LimitToFiner(const uint8_t* finer, uint8_t* table, int anchor, double largestShare) {
    const double share = std::min(1.25 * (table[anchor] + 0.5) / (finer[anchor] + 0.5), largestShare);
    for (int value = 0; value < kLuminanceValues; ++value) {
        const long most = std::lround(finer[value] * share + 0.5);
        table[value] = static_cast<uint8_t>(std::min<long>(table[value], most));
    }
}

// Counts some of the tiles; the counts of all are added up.
class Counter {
public:
    Counter(DenoisePool* pool, LevelCounts levels, size_t tileMemory)
        : levels_(levels), size_(size_t(levels.luminance + 2 * levels.chrominance) * kHistogramSize),
          counts_(pool, size_), tileMemory_(tileMemory), memory_(pool, tileMemory) {
        memset(counts_.get(), 0, size_ * sizeof(uint32_t));
    }

    Histogram Of(int channel, int level) const {
        const int before = channel == 0 ? 0 : levels_.luminance + (channel - 1) * levels_.chrominance;
        return {counts_.get() + (before + level) * kHistogramSize};
    }

    void Add(const Counter& other) {
        for (size_t i = 0; i < size_; ++i)
            counts_[i] += other.counts_[i];
    }

    void Count(const ImageView& image, const Rect& tile) {
        DenoisePool* pool = PoolInit(memory_.get(), tileMemory_);
        // One level more than is measured tells the luminance of a place.
        PyramidSet set(pool, image, SampleType::kU8, tile, 4 << levels_.Most(), kDetailMargin,
                       {levels_.luminance + 1, levels_.chrominance + 1});
        ImportTile(image, set);
        for (ChannelPyramid& channel : set.channels)
            Decompose(channel);
        const Plane& luminance = set.channels[0].lowPass[levels_.luminance];
        for (int c = 0; c < 3; ++c) {
            const int halvedX = c > 0 && image.format->ColumnsPerChroma() > 1;
            const int halvedY = c > 0 && image.format->RowsPerChroma() > 1;
            for (int level = 0; level < levels_.Of(c); ++level) {
                const int shift = levels_.luminance - level;
                CountEnergies(pool, set.channels[c].detail[level], luminance, shift - halvedX,
                              shift - halvedY, level, Of(c, level));
            }
        }
    }

private:
    static constexpr size_t kHistogramSize = kLuminanceValues * kEnergies;

    LevelCounts levels_;
    size_t size_;
    PoolArray<uint32_t> counts_;
    size_t tileMemory_;
    PoolArray<uint8_t> memory_;
};

// As many as can work at once, and as there is memory for, but at least one.
std::vector<Counter> MakeCounters(DenoisePool* pool, LevelCounts levels, size_t tileMemory, int wanted) {
    constexpr int kMost = 8; // each takes 3 megabytes
    std::vector<Counter> counters;
    try {
        for (int i = 0; i < std::min(wanted, kMost); ++i)
            counters.emplace_back(pool, levels, tileMemory);
    } catch (const Failure&) {
        if (counters.empty())
            throw;
    }
    return counters;
}

} // namespace

void EstimateNoise(DenoisePool* pool, const ImageView& image, LevelCounts levels, NoiseConfig& config) {
    config.Lay(levels);
    WorkerPool& workers = WorkerPool::Shared();
    const Size step = ChooseTileSize(image, levels, workers.Runners());
    const int columns = (image.width + step.width - 1) / step.width;
    const int tiles = columns * ((image.height + step.height - 1) / step.height);
    std::vector<Counter> counters = MakeCounters(pool, levels, TileMemory(step, *image.format, levels),
                                                 std::min(tiles, workers.Runners()));

    std::atomic<int> next = 0;
    std::atomic<int32_t> failure = 0;
    workers.Run(static_cast<int>(counters.size()), [&](int index, int) {
        for (int tile = next++; tile < tiles && failure == 0; tile = next++) {
            const int left = tile % columns * step.width, top = tile / columns * step.height;
            try {
                counters[index].Count(image, {left, top, std::min(left + step.width, image.width),
                                              std::min(top + step.height, image.height)});
            } catch (const Failure& reason) {
                failure = reason.code;
            }
        }
    });
    if (failure != 0)
        throw Failure{failure};

    for (size_t i = 1; i < counters.size(); ++i)
        counters[0].Add(counters[i]);
    for (int c = 0; c < 3; ++c) {
        for (int level = 0; level < levels.Of(c); ++level) {
            config.SetShift(c, level, level);
            uint8_t* table = config.Amplitudes(c, level);
            const int anchor = ExtractTable(counters[0].Of(c, level), table);
            if (level == 0)
                continue;
            // The same variance has twice the amplitude a level on, and that of luminance noise doesn't grow.
            // Colour may have been stored at half the resolution, with next to no noise at the finest level.
            LimitToFiner(config.Amplitudes(c, level - 1), table, anchor, c == 0 ? 2 : kEnergies);
        }
    }
}

} // namespace denoise
