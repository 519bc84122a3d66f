/*
 * Denoises a picture tile by tile on several processors and turns exceptions into an answer code.
 * DenoiseTiles builds a TileRun, which picks the tile size and obtains working memory and, when
 * input and output share pixels, a store of the originals. The tiles then run all at once or in
 * batches with progress between them. Workers draw tile numbers from a shared counter, each with
 * its own piece of memory. An exception in a tile becomes a failure code that keeps new tiles from
 * starting and is thrown again once the workers are back.
 */
#include "denoise/tile_driver.h"

#include "denoise/image/original_pixels.h"
#include "denoise/pools/worker_pool.h"
#include "denoise/tile_pipeline.h"

#include <atomic>
#include <optional>

namespace denoise {

namespace {

// What the tiles of one batch may take together.
constexpr size_t kBatchMemory = 3 << 20, kBatchReserve = 8192;

LevelCounts Levels(const Settings& settings) {
    return {settings.luminance.scales, settings.chrominance.scales};
}

size_t FilteredLevels(const GroupSettings& group) {
    return std::count_if(group.mode, group.mode + group.scales, [](uint8_t mode) { return mode != 0; });
}

// Adds up the planes of all levels with their margins, one noise map per filtered level and
// channel plus one for edges, and a copy of the finest filtered luminance level. With 4 levels the
// margins of both sides together are 128, 64, 32 and 16.
size_t EstimateMemory(Size tile, const Format& format, const Settings& settings) {
    const LevelCounts levels = Levels(settings);
    const int top = levels.Most() - 1, margins = 2 * ContextOf(levels);
    const size_t bytes = BytesPerSample(format.type);
    const auto planeSize = [&](int level) {
        const int margin = std::max(margins >> level, 16);
        return size_t(RoundUp16((tile.width >> level) + margin)) * ((tile.height >> level) + margin);
    };
    size_t samples = 0;
    for (int i = 0; i < levels.luminance; ++i)
        samples += planeSize(i);
    for (int i = 0; i < levels.chrominance; ++i)
        samples += 2 * planeSize(i) / (format.ColumnsPerChroma() * format.RowsPerChroma());

    const size_t map = size_t(((tile.width >> top) + 23) & ~15) * ((tile.height >> top) + 8);
    const size_t maps = FilteredLevels(settings.luminance) + 2 * FilteredLevels(settings.chrominance) + 1;
    size_t snapshot = 0;
    for (int i = 0; i < levels.luminance && snapshot == 0; ++i) {
        if (settings.luminance.mode[i] != 0)
            snapshot = bytes * (((tile.width >> i) + 31) & ~15) * ((tile.height >> i) + 16);
    }
    return bytes * samples + maps * map + 16384 + snapshot;
}

// A piece of memory for each line of tiles that are denoised one after the other: it stays in the caches.
class QueuePools {
public:
    QueuePools(DenoisePool* pool, int count, size_t size)
        : count_(count), size_((size + 15) & ~size_t(15)), memory_(pool, count * size_) {}

    int Count() const { return count_; }

    // Makes the piece empty.
    DenoisePool* Of(int queue) const { return PoolInit(memory_.get() + queue * size_, size_); }

private:
    int count_;
    size_t size_;
    PoolArray<uint8_t> memory_;
};

class TileRun {
public:
    TileRun(DenoisePool* pool, const ImageView& in, const ImageView& out, const NoiseConfig& config,
            const Settings& settings, const DenoiseArea* area)
        : in_(in), out_(out), config_(config), settings_(settings),
          area_(area), grid_{{in.width, in.height},
                             area ? Size{area->tileSide, area->tileSide}
                                  : ChooseTileSize({in.width, in.height}, workers_.Runners(), *in.format,
                                                   settings),
                             ContextOf(Levels(settings))} {
        // One shared plane address is enough to count as in place; the pictures are separate only
        // if all planes differ.
        const bool isInPlace =
            !std::equal(in.plane, in.plane + in.format->PlaneCount(), out.plane, std::not_equal_to());
        Allocate(pool, isInPlace);
        // The copy fills the output where no tile will be denoised, such as outside the area. It
        // comes after Allocate, so a lack of memory leaves the output untouched.
        if (!isInPlace)
            workers_.Run(workers_.Runners(),
                         [&](int part) { CopyPixels(in, out, part, workers_.Runners()); });
    }

    int Count() const { return grid_.Count(); }

    // Denoises the tiles from first to end on all processors. After a failure no further tile is begun.
    void Run(int first, int end) {
        while (first < end && failure_ == 0) {
            // Prepare says how many tiles from `first` on can run before it must be called again;
            // with separate output there is no such limit.
            const int count = original_ ? std::min(original_->Prepare(first), end - first) : end - first;
            std::atomic<int> next = first;
            // Never more queues than pieces of memory, as two tiles in one piece would overwrite
            // each other.
            workers_.Run(std::min(count, pools_->Count()), [&](int queue) {
                for (int tile = next++; tile < first + count; tile = next++)
                    Denoise(tile, queue);
            });
            first += count;
        }
        if (failure_ != 0)
            throw CodedError(failure_);
    }

private:
    // A caller's pool may have no room for all processors of a large machine. Then fewer work at once.
    void Allocate(DenoisePool* pool, bool isInPlace) {
        const size_t size = TileMemory(grid_.tile, *in_.format, settings_);
        // Eight queues shrink to 6, 4, 3, 2 and 1 until the pools and the kept originals both fit;
        // a failure with one queue is passed on.
        for (int queues = workers_.Runners();; queues = queues * 3 / 4) {
            try {
                pools_.emplace(pool, queues, size);
                if (isInPlace)
                    original_.emplace(pool, in_, grid_);
                return;
            } catch (const CodedError&) {
                pools_.reset();
                if (queues == 1)
                    throw;
            }
        }
    }

    bool IsWanted(const Rect& tile) const {
        // Edges are exclusive: a tile that merely touches the area is left out, while one that
        // overlaps it is denoised whole.
        return !area_ || (tile.left < area_->right && tile.right > area_->left && tile.top < area_->bottom &&
                          tile.bottom > area_->top);
    }

    void Denoise(int index, int queue) {
        if (failure_ != 0 || !IsWanted(grid_.Tile(index)))
            return;
        // No exception may escape into the worker pool, so it becomes a code for Run to throw.
        try {
            DenoiseTile(pools_->Of(queue), original_ ? original_->Pixels() : in_, out_, grid_.Tile(index),
                        config_, settings_);
        } catch (...) {
            failure_ = CodeOfException(kFailureCodes);
        }
    }

    // The initializer of grid_ asks workers_ for its runners, so workers_ must be declared first.
    WorkerPool& workers_ = WorkerPool::Shared();
    const ImageView& in_;
    const ImageView& out_;
    const NoiseConfig& config_;
    const Settings& settings_;
    const DenoiseArea* const area_;
    const TileGrid grid_;
    std::optional<QueuePools> pools_;
    std::optional<OriginalPixels> original_; // when they are overwritten
    std::atomic<int32_t> failure_ = 0;
};

// Between batches the caller hears of the progress: after every round of the processors, or less often when
// there are more than a hundred of them. It ends the run by any answer but 0.
void RunInBatches(TileRun& run, DenoiseProgress progress, void* user) {
    const int tiles = run.Count(), runners = WorkerPool::Shared().Runners();
    // With 8 runners and 40 tiles a batch is 8 and a step 20 percent. With 1000 tiles there are
    // 125 rounds, so a batch takes two of them, 16 tiles.
    const int batch = runners * std::max(1, (tiles / runners + 99) / 100);
    const int step = tiles == 1 ? 50 : 100 / std::max(1, tiles / batch);
    int first = 0;
    for (int percent = step; first + batch <= tiles; percent = std::min(percent + step, 100)) {
        run.Run(first, first + batch);
        if (const int32_t stopped = progress(percent, 0, user))
            throw CodedError(stopped);
        first += batch;
    }
    run.Run(first, tiles);
}

} // namespace

Size ChooseTileSize(Size image, int processors, const Format& format, const Settings& settings) {
    // Sides are multiples of this, 64 for 4 levels, so they can be halved down to the coarsest
    // level without a remainder.
    const int grain = 4 << Levels(settings).Most();
    Size tile = image;
    int& longer = image.width <= image.height ? tile.height : tile.width;
    longer /= processors;
    while (true) {
        tile.width = std::max(grain, (tile.width + grain - 1) / grain * grain);
        tile.height = std::max(grain, (tile.height + grain - 1) / grain * grain);
        if (EstimateMemory(tile, format, settings) * processors + kBatchReserve <= kBatchMemory ||
            (tile.width == grain && tile.height == grain))
            return tile;
        int& larger = tile.width <= tile.height ? tile.height : tile.width;
        // Dividing by one processor would never end the loop, so the side shrinks by a grain
        // instead. It is above a grain here, so it stays positive.
        larger = processors == 1 ? larger - grain : larger / processors;
    }
}

size_t TileMemory(Size tile, const Format& format, const Settings& settings) {
    // Beyond the estimate: what blocks are compared by, and the headers and alignment of every allocation.
    return EstimateMemory(tile, format, settings) + size_t(tile.width + 32) * (tile.height + 16) + 16384;
}

int32_t DenoiseTiles(DenoisePool* pool, const ImageView& in, const ImageView& out, const NoiseConfig& config,
                     const Settings& settings, const DenoiseArea* area, DenoiseProgress progress,
                     void* user) {
    const int32_t result = Answer(kFailureCodes, [&] {
        TileRun run(pool, in, out, config, settings, area);
        if (progress)
            RunInBatches(run, progress, user);
        else
            run.Run(0, run.Count());
        return 0;
    });
    // Comes after success, failure and stop alike, when the run is already destroyed; this answer
    // is ignored.
    if (progress)
        progress(100, 0, user);
    return result;
}

} // namespace denoise
