// The energy of the detail around every place is counted against the luminance there. Many places of a
// photograph are smooth, so for each luminance a frequent low energy is that of the noise.
#include "denoise/noise/noise_estimate.h"

#include "denoise/image/integral_images.h"
#include "denoise/image/pyramid.h"
#include "denoise/image/tile_transfer.h"
#include "denoise/noise/noise_tables.h"
#include "denoise/noise/plain_areas.h"
#include "denoise/pools/worker_pool.h"

#include <atomic>
#include <cstring>

namespace denoise {

namespace {

constexpr int kDetailMargin = 4; // half the window that the energy is taken over
// The first is 3145728 bytes, the limit for the planes, tables and counts that a tile size is
// chosen by. The reserve is held back from it.
constexpr size_t kMemory = 3 << 20, kReserve = 8192;

// Reckons one byte a sample. Margins halve with every level but don't go below 8 for both sides:
// with four levels, a tile 512 wide has 128 + 32 = 160 columns at level 2. Both loops include one
// level more than is measured, because Count builds it.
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
    // A 16-bit sum and a 32-bit square make 6 bytes a place. The 96 stands for 16 more rows, where
    // CountEnergies needs 9.
    return size_t(6 * tile.height + 96) * RoundUp16(tile.width + 16);
}

// What the planes and tables of one tile take, with the headers and alignment of every allocation.
size_t TileMemory(Size tile, const Format& format, LevelCounts levels) {
    // The tables are counted once, at the size of the finest level, since they are local to a call
    // of CountEnergies and the calls follow each other.
    return PlaneMemory(tile, format, levels) + TableMemory(tile) + 16384;
}

Size ChooseTileSize(const ImageView& image, LevelCounts levels, int processors) {
    // Tile sides are multiples of the coarsest step, so that tiles begin on a whole sample at
    // every measured level. With four levels a picture of 1000 by 600 starts as one tile of 1008
    // by 608.
    const int grain = 1 << levels.Most();
    Size tile = {(image.width + grain - 1) / grain * grain, (image.height + grain - 1) / grain * grain};
    const auto memory = [&] {
        return size_t(levels.luminance + 2 * levels.chrominance) * 131072 +
               PlaneMemory(tile, *image.format, levels) + TableMemory(tile) * processors;
    };
    // Takes from the longer side, which keeps tiles close to square and no side below one grain.
    // If even the smallest tile needs too much, it is used all the same.
    while (memory() + kReserve > kMemory && (tile.width > grain || tile.height > grain))
        (tile.width <= tile.height ? tile.height : tile.width) -= grain;
    return tile;
}

// `isLeftOut(x, y)` tells places of the detail that don't count.
template <class IsLeftOut>
void CountEnergies(DenoisePool* pool, const Plane& detail, const Plane& luminance, int shiftX, int shiftY,
                   int energyShift, const Histogram& histogram, IsLeftOut isLeftOut) {
    // The energy of a place is the variance of the 8 by 8 samples around it. Tables of running
    // sums give it from four corners, whatever the size of the window.
    constexpr int kWindow = 2 * kDetailMargin;
    const int columns = detail.InnerWidth(), rows = detail.InnerHeight();
    // Detail without an inner region adds nothing to the counts.
    if (columns < 1 || rows < 1)
        return;
    // A multiple of 16 with room for the window and one column more: 7 columns need 16 and get 16,
    // and 64 need 73 and get 80.
    const int stride = (columns + 24) & ~15;
    const PoolArray<uint16_t> sums(pool, size_t(stride) * (rows + kWindow + 1));
    const PoolArray<uint32_t> squares(pool, size_t(stride) * (rows + kWindow + 1));
    // Starts half a window above and to the left, so the margins of the detail must be filled.
    // Entry (x, y) is then the upper left corner of the window around place (x, y).
    IntegralImages(detail.Inner<int8_t>(-kDetailMargin, -kDetailMargin), detail.stride, sums.get(),
                   squares.get(), stride, columns + kWindow, rows + kWindow);
    for (int y = 0; y < rows; ++y) {
        const uint16_t* sumTop = sums.get() + intptr_t(y) * stride;
        const uint16_t* sumBottom = sumTop + kWindow * stride;
        const uint32_t* squareTop = squares.get() + intptr_t(y) * stride;
        const uint32_t* squareBottom = squareTop + kWindow * stride;
        // Finds the coarser row that belongs to a row of detail. With a shift of 3, row 4 reads
        // row (8 >> 3) - 0 = 1, and with a shift of 1, row 5 reads row (9 >> 1) - 2 = 2. Columns
        // follow the same rule below.
        const uint8_t* values = luminance.Inner<uint8_t>(
            -(kDetailMargin >> shiftX), ((y + kDetailMargin) >> shiftY) - (kDetailMargin >> shiftY));
        for (int x = 0; x < columns; ++x) {
            if (isLeftOut(x, y))
                continue;
            // The 16-bit sums may wrap, but a window's true sum lies between -8192 and 8128, so
            // the difference taken modulo 65536 gives it back.
            const auto sum =
                static_cast<int16_t>(sumBottom[x + kWindow] - sumTop[x + kWindow] - sumBottom[x] + sumTop[x]);
            const uint32_t square =
                squareBottom[x + kWindow] - squareTop[x + kWindow] - squareBottom[x] + squareTop[x];
            // The difference is 4096 times the variance, so a shift of 12 leaves the variance
            // itself. Samples of 3 and -3 in equal number have sum 0 and squares of 576, which
            // gives 36864 >> 12 = 9.
            const uint32_t energy = (64 * square - sum * sum) >> energyShift;
            // Larger energies share the cell at kEnergies, so each luminance needs one cell more
            // than that.
            ++histogram.Of(values[(x + kDetailMargin) >> shiftX])[std::min<uint32_t>(energy, kEnergies)];
        }
    }
}

// Counts some of the tiles; the counts of all are added up.
class Counter {
public:
    // The working memory is taken once and used again for every tile, which keeps the threads from
    // allocating in the shared pool while they count.
    Counter(DenoisePool* pool, LevelCounts levels, size_t tileMemory)
        : levels_(levels), size_(size_t(levels.luminance + 2 * levels.chrominance) * kHistogramSize),
          counts_(pool, size_), tileMemory_(tileMemory), memory_(pool, tileMemory) {}

    // Energies are counted in steps of a power of 2.
    void Begin(int stepLog2) {
        // Has to precede counting, and clears what an earlier round with other steps left behind.
        stepLog2_ = stepLog2;
        memset(counts_.get(), 0, size_ * sizeof(uint32_t));
    }

    Histogram Of(int channel, int level) const {
        // Luminance comes first, then each colour channel: with 4 and 3 levels, level 1 of channel
        // 2 is number 4 + 3 + 1 = 8.
        const int before = channel == 0 ? 0 : levels_.luminance + (channel - 1) * levels_.chrominance;
        return {counts_.get() + (before + level) * kHistogramSize};
    }

    // Both must have been counted with the same levels and the same step.
    void Add(const Counter& other) {
        for (size_t i = 0; i < size_; ++i)
            counts_[i] += other.counts_[i];
    }

    void Count(const ImageView& image, const PlainAreas& plain, const Rect& tile) {
        // Starts the pool afresh in the same memory, so a tile can use all of it. Nothing made
        // from it may outlive this call.
        DenoisePool* pool = PoolInit(memory_.get(), tileMemory_);
        // One level more than is measured tells the luminance of a place.
        PyramidSet set(pool, image, SampleType::kU8, tile, 4 << levels_.Most(), kDetailMargin,
                       {levels_.luminance + 1, levels_.chrominance + 1});
        ImportTile(image, set);
        for (ChannelPyramid& channel : set.channels)
            Decompose(channel);
        const Plane& luminance = set.channels[0].lowPass[levels_.luminance];
        for (int c = 0; c < 3; ++c) {
            // Whether a colour sample covers two pixels each way. Its detail is then already one
            // halving closer to the luminance that it is compared with.
            const int halvedX = c > 0 && image.format->ColumnsPerChroma() > 1;
            const int halvedY = c > 0 && image.format->RowsPerChroma() > 1;
            for (int level = 0; level < levels_.Of(c); ++level) {
                const int shift = levels_.luminance - level;
                const auto count = [&](auto isLeftOut) {
                    // The shift is one less for every level, so the same variance counts double at
                    // each coarser one. A wider step takes off as many bits more.
                    CountEnergies(pool, set.channels[c].detail[level], luminance, shift - halvedX,
                                  shift - halvedY, 12 - level + stepLog2_, Of(c, level), isLeftOut);
                };
                if (plain.IsEmpty()) {
                    // A test that is known to fail when the loop is compiled, so pictures without
                    // plain areas don't pay for it at every place.
                    count([](int, int) { return false; });
                    continue;
                }
                // With the pixels that the filters before took in.
                const int reach = 2 * kDetailMargin << level << std::max(halvedX, halvedY);
                // Goes back to pixels of the picture: at level 2 of a halved channel, column 5 is
                // 40 pixels from the tile's left and the reach is 64.
                count([&](int x, int y) {
                    return plain.IsNear(tile.left + (x << level << halvedX),
                                        tile.top + (y << level << halvedY), reach);
                });
            }
        }
    }

private:
    static constexpr size_t kHistogramSize = kLuminanceValues * Histogram::kStride;

    LevelCounts levels_;
    int stepLog2_ = 0;
    // Stands before counts_, since members are initialised in the order of their declaration and
    // this is its length.
    size_t size_;
    PoolArray<uint32_t> counts_;
    size_t tileMemory_;
    PoolArray<uint8_t> memory_;
};

// As many as can work at once, and as there is memory for, but at least one.
std::vector<Counter> MakeCounters(DenoisePool* pool, LevelCounts levels, size_t tileMemory, int wanted) {
    constexpr int kMost = 8; // each takes 3 megabytes
    std::vector<Counter> counters;
    // Running out of memory after the first counter only means fewer threads. Without a first one
    // nothing can be counted, and the error goes on to the caller.
    try {
        for (int i = 0; i < std::min(wanted, kMost); ++i)
            counters.emplace_back(pool, levels, tileMemory);
    } catch (const CodedError&) {
        if (counters.empty())
            throw;
    }
    return counters;
}

struct Tiles {
    Size tile;
    int columns, count;

    // Both divisions round up, so a remainder gets a tile of its own.
    Tiles(const ImageView& image, Size tile)
        : tile(tile), columns((image.width + tile.width - 1) / tile.width),
          count(columns * ((image.height + tile.height - 1) / tile.height)) {}

    // Tiles are numbered row by row and cut off at the picture: of a width of 1000, tiles of 512
    // leave 512 to 1000 for the second.
    Rect Of(const ImageView& image, int index) const {
        const int left = index % columns * tile.width, top = index / columns * tile.height;
        return {left, top, std::min(left + tile.width, image.width),
                std::min(top + tile.height, image.height)};
    }
};

// The first counter gets the sum of all.
void CountAll(std::vector<Counter>& counters, const ImageView& image, const PlainAreas& plain,
              const Tiles& tiles, int stepLog2) {
    // Shared by the threads: each takes the next number, so no tile is counted twice, and a quick
    // thread takes more of them.
    std::atomic<int> next = 0;
    std::atomic<int32_t> failure = 0;
    WorkerPool::Shared().Run(static_cast<int>(counters.size()), [&](int index) {
        // Also clears a counter that finds no tile left, as the sum at the end takes it in.
        counters[index].Begin(stepLog2);
        for (int tile = next++; tile < tiles.count && failure == 0; tile = next++) {
            try {
                counters[index].Count(image, plain, tiles.Of(image, tile));
            } catch (...) {
                // Exceptions stay within the thread. The code is kept for the caller's thread, and
                // the others stop before their next tile.
                failure = CodeOfException(kFailureCodes);
            }
        }
    });
    if (failure != 0)
        throw CodedError(failure);
    // Runs after the threads are done, so plain additions are enough.
    for (size_t i = 1; i < counters.size(); ++i)
        counters[0].Add(counters[i]);
}

// Whether a part has the colour of the picture's first corner.
bool IsPlain(const ImageView& image, const Rect& part, int columns) {
    const Format& format = *image.format;
    for (int i = 0; i < format.PlaneCount(); ++i) {
        // The bytes of one block of pixels in this plane, compared as a whole with the block in
        // the corner.
        const size_t bytes = size_t(format.SamplesPerRow(i, columns)) * BytesPerSample(format.type);
        // Planes of colour have one row for several of the picture, so the others would repeat the
        // comparison.
        const int step = i == 0 ? 1 : format.RowsPerChroma();
        for (int y = part.top; y < part.bottom; y += step)
            for (int x = part.left; x < part.right; x += columns)
                if (memcmp(image.At(i, x, y), image.At(i, 0, 0), bytes) != 0)
                    return false;
    }
    return true;
}

// How far two opposite sides are plain. A burnt-out sky lies at one side only, and what fills much of the
// picture is no border.
template <class IsPlainAt>
std::pair<int, int> BorderOf(int length, int step, IsPlainAt isPlainAt) {
    // At most a sixth on each side, so at least two thirds of the length remain. For a length of
    // 1080 the limit is 180: bars of 140 on both sides are cut off, while one bar alone is not.
    constexpr int kWidestPart = 6;
    const int widest = length / kWidestPart;
    int first = 0, last = 0;
    // Stops once the limit is passed, so a picture that is plain throughout isn't searched to its
    // end.
    while (first <= widest && isPlainAt(first))
        first += step;
    if (first == 0 || first > widest)
        return {0, 0};
    while (last <= widest && isPlainAt(length - step - last))
        last += step;
    return last == 0 || last > widest ? std::pair(0, 0) : std::pair(first, last);
}

// The picture within a plain border, such as a frame or the bars of a film. Places on its rim would pass for
// quiet ones of the picture.
ImageView WithoutBorder(const ImageView& image) {
    // Whole blocks of samples.
    const int columns = image.format->layout == Layout::kGroups ? 8 : image.format->ColumnsPerChroma();
    const int rows = image.format->RowsPerChroma();
    const auto [top, bottom] = BorderOf(image.height, rows, [&](int y) {
        return IsPlain(image, {0, y, image.width, y + rows}, columns);
    });
    // Tested over the full height. Bars at the top and bottom have the colour of the corner too,
    // so they don't hide a border at the sides.
    const auto [left, right] = BorderOf(image.width, columns, [&](int x) {
        return IsPlain(image, {x, 0, x + columns, image.height}, columns);
    });
    // The same samples seen through a smaller window: only the size and the starting addresses
    // change, and the caller's picture must stay in place.
    ImageView inner = image;
    inner.width -= left + right;
    inner.height -= top + bottom;
    for (int i = 0; i < image.format->PlaneCount(); ++i)
        inner.plane[i] = image.At(i, left, top);
    return inner;
}

} // namespace

void EstimateNoise(DenoisePool* pool, const ImageView& whole, LevelCounts levels, NoiseConfig& config) {
    const ImageView image = WithoutBorder(whole);
    constexpr int kCoarser = 2, kCoarsest = 4;
    // Comes before the tables are extracted, as it fixes where each one lies in the block.
    config.Lay(levels);
    const PlainAreas plain(image);
    // Built from the picture without its border, so its places agree with those of the tiles.
    const int runners = WorkerPool::Shared().Runners();
    const Tiles tiles(image, ChooseTileSize(image, levels, runners));
    // No more counters than tiles, as the others would have nothing to count.
    std::vector<Counter> counters = MakeCounters(pool, levels, TileMemory(tiles.tile, *image.format, levels),
                                                 std::min(tiles.count, runners));
    int stepLog2 = 0;
    CountAll(counters, image, plain, tiles, stepLog2);
    // Counts everything again in steps of 4 and then 16 if needed, at most three rounds. The
    // finest luminance alone decides, but the new step applies to every channel.
    while (stepLog2 < kCoarsest && IsBeyondScale(counters[0].Of(0, 0)))
        CountAll(counters, image, plain, tiles, stepLog2 += kCoarser);

    std::vector<Histogram> histograms;
    for (int c = 0; c < 3; ++c) {
        // Luminance first and each channel from its finest level, the order that the counts have
        // in a counter. The histograms point into the first counter, which must outlive their use.
        for (int level = 0; level < levels.Of(c); ++level)
            histograms.push_back(counters[0].Of(c, level));
    }
    // Gets the step as well, because the cells of a histogram mean energies only together with it.
    ExtractTables(histograms.data(), levels, stepLog2, config);
}

} // namespace denoise
