/*
 * Holds a sliding window of untouched pixels along the picture's longer side while the picture
 * itself is overwritten. The constructor settles how many lines of pixels fit; Prepare then moves
 * the window forward, first shifting what is still needed within the buffer, then reading new
 * lines from the picture. Tiles must therefore be asked for in rising order, as pixels before the
 * window are gone.
 */
#include "denoise/image/original_pixels.h"

#include "denoise/pools/worker_pool.h"

#include <cstring>

namespace denoise {

namespace {

constexpr size_t kWantedBytes = 12 << 20;

// The layout of a buffer for `length` lines of pixels, and its size.
ImageView Place(const ImageView& image, const TileGrid& grid, int length, uint8_t* buffer, size_t* size) {
    ImageView view = image;
    const Format& format = *image.format;
    const Size kept = grid.LinesAreColumns() ? Size{length, image.height} : Size{image.width, length};
    *size = 0;
    for (int i = 0; i < format.PlaneCount(); ++i) {
        view.stride[i] =
            RoundUp16(intptr_t(format.SamplesPerRow(i, kept.width)) * BytesPerSample(format.type));
        // Without a buffer this only measures, so the constructor can learn the size before it
        // allocates.
        view.plane[i] = buffer ? buffer + *size : nullptr;
        *size += size_t(view.stride[i]) * format.Rows(i, kept.height);
    }
    return view;
}

} // namespace

OriginalPixels::OriginalPixels(DenoisePool* pool, const ImageView& image, const TileGrid& grid)
    : image_(image), grid_(grid), kept_(image) {
    // The least that works is one line of tiles with context on both sides, such as 256 + 2 * 32 =
    // 320. That may exceed the wanted bytes, which are a target and not a limit.
    const int whole = (grid.Length() + 15) & ~15;
    const int least = std::min(whole, grid.LineLength() + 2 * grid.context);
    size_t perSixteen, size;
    Place(image, grid, 16, nullptr, &perSixteen);
    const auto wanted = static_cast<int>(std::min<size_t>(kWantedBytes / perSixteen * 16, whole));
    // A small pool may have no more room than for one line.
    for (const int length : {std::max(wanted, least), least}) {
        capacity_ = length;
        Place(image, grid, length, nullptr, &size);
        try {
            buffer_ = PoolArray<uint8_t>(pool, size);
            break;
        } catch (const CodedError&) {
            if (length == least)
                throw;
        }
    }
    kept_ = Place(image, grid, capacity_, buffer_.get(), &size);
}

int OriginalPixels::Prepare(int tile) {
    const int line = tile / grid_.TilesInLine(), length = grid_.LineLength();
    const int needed = std::min((line + 1) * length + grid_.context, grid_.Length());
    if (needed > end_) {
        MoveOrigin(std::max(0, line * length - grid_.context));
        // Read after MoveOrigin, which may have raised end_. Lines before it come from the buffer,
        // since the picture may already be changed there.
        const int start = end_;
        end_ = std::min(grid_.Length(), start_ + capacity_);
        Copy(image_, start, end_);
    }
    // A line counts only if the context after it is held too: with end_ 2096, context 32 and
    // length 256, 2064 / 256 gives 8 lines. At the picture's end no context follows, so the
    // remaining lines count.
    const int lines = end_ == grid_.Length() ? grid_.Lines() : (end_ - grid_.context) / length;
    return lines * grid_.TilesInLine() - tile;
}

// Copies the pixels from start to end, along the longer side, to their place.
void OriginalPixels::Copy(const ImageView& from, int start, int end) {
    const Format& format = *image_.format;
    const Rect area =
        grid_.LinesAreColumns() ? Rect{start, 0, end, image_.height} : Rect{0, start, image_.width, end};
    // Rows that move within the buffer take the place of others, which must have moved before.
    const bool inOrder = from.plane[0] == kept_.plane[0] && !grid_.LinesAreColumns();
    WorkerPool& workers = WorkerPool::Shared();
    const int parts = inOrder ? 1 : workers.Runners();
    workers.Run(parts, [&](int part) {
        for (int i = 0; i < format.PlaneCount(); ++i) {
            const size_t bytes =
                size_t(format.SamplesPerRow(i, area.right) - format.SamplesPerRow(i, area.left)) *
                BytesPerSample(format.type);
            const int step = i == 0 ? 1 : format.RowsPerChroma();
            const int64_t rows = (area.bottom - area.top) / step;
            // Parts meet without gaps: 10 rows in 3 parts give 0 to 3, 3 to 6 and 6 to 10.
            for (int64_t row = rows * part / parts; row < rows * (part + 1) / parts; ++row) {
                const int y = area.top + static_cast<int>(row) * step;
                memmove(kept_.At(i, area.left, y), from.At(i, area.left, y), bytes);
            }
        }
    });
}

void OriginalPixels::MoveOrigin(int start) {
    // The old view keeps the old origin, so that the same picture position can be read at its
    // former place and written at its new one.
    const ImageView before = kept_;
    start_ = start;
    (grid_.LinesAreColumns() ? kept_.originX : kept_.originY) = start;
    if (start < end_)
        Copy(before, start, end_);
    else
        end_ = start;
}

} // namespace denoise
