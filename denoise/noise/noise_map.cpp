/*
 * Looks up a noise amplitude for every place of a tile and raises it where the detail has edges.
 * Two maps take part: Fill gives one its amplitudes, and MarkEdges turns the other into a mask of
 * 0 and 255. RaiseAtEdges reads that mask while it changes the first map, so both must be ready
 * before it runs.
 */
#include "denoise/noise/noise_map.h"

#include "denoise/image/integral_images.h"

#include <cstdlib>
#include <cstring>

namespace denoise {

namespace {

template <class Sample>
void MarkStructure(const Plane& detail, const NoiseMap& mask, int threshold) {
    // The detail has two samples per place. Rounding up keeps 2 * x inside it: a width of 47 gives
    // 24 columns, the last of which reads sample 46.
    const int columns = std::min(mask.innerWidth + 2 * kMapMargin, (detail.width + 1) / 2);
    const int rows = std::min(mask.innerHeight + 2 * kMapMargin, (detail.height + 1) / 2);
    for (int y = 0; y < rows; ++y) {
        const Sample* row = detail.Row<Sample>(2 * y);
        for (int x = 0; x < columns; ++x)
            mask.Row(y)[x] = std::abs(row[2 * x]) > threshold ? 255 : 0;
    }
}

// Takes back the marks that stand close together: an edge crosses its surroundings in a line, texture fills
// them.
void UnmarkTexture(DenoisePool* pool, const NoiseMap& mask) {
    // A straight line one place wide puts 5 marks into the 5 x 5 window and stays; a sixth mark
    // makes it texture.
    constexpr int kReach = 2, kMostOfAnEdge = 2 * kReach + 1;
    const int width = mask.innerWidth + 2 * kMapMargin, height = mask.innerHeight + 2 * kMapMargin;
    // Counting needs a copy, as marks cleared earlier in the loop would lower the counts of later
    // places.
    const PoolArray<uint8_t> marks(pool, size_t(mask.stride) * height);
    memcpy(marks.get(), mask.data.get(), size_t(mask.stride) * height);
    for (int y = 0; y < height; ++y) {
        for (int x = 0; x < width; ++x) {
            if (mask.Row(y)[x] == 0)
                continue;
            int count = 0;
            for (int j = std::max(y - kReach, 0); j <= std::min(y + kReach, height - 1); ++j) {
                for (int i = std::max(x - kReach, 0); i <= std::min(x + kReach, width - 1); ++i)
                    count += marks[j * mask.stride + i] != 0;
            }
            if (count > kMostOfAnEdge)
                mask.Row(y)[x] = 0;
        }
    }
}

// Every sample becomes the mean of 4 x 4, from two to its left and above to one to its right and below.
void Smooth(DenoisePool* pool, const NoiseMap& map) {
    constexpr int kWindow = 4;
    Plane work;
    work.width = map.width + kWindow;
    work.height = map.height + kWindow;
    work.stride = static_cast<int>(RoundUp16(work.width));
    const PoolArray<uint8_t> samples(pool, size_t(work.stride) * work.height);
    work.data = samples.get();
    for (int y = 0; y < map.height; ++y)
        memcpy(work.Row<uint8_t>(y + kWindow / 2) + kWindow / 2, map.Row(y), map.width);
    // Windows at the border reach into the frame around the copied map, which has no samples until
    // this call.
    MirrorExtend(work, {kWindow / 2, kWindow / 2, kWindow / 2 + map.width, kWindow / 2 + map.height});

    const int tableStride = work.stride + 1;
    const PoolArray<uint16_t> sums(pool, size_t(tableStride) * (work.height + 1));
    IntegralImages(work.data, work.stride, sums.get(), nullptr, tableStride, work.width, work.height);
    for (int y = 0; y < map.height; ++y) {
        const uint16_t* top = sums.get() + intptr_t(y) * tableStride;
        const uint16_t* bottom = top + kWindow * tableStride;
        for (int x = 0; x < map.width; ++x) {
            // The 16-bit table may wrap around, but the difference is still exact, because 16
            // samples add up to at most 4080.
            const auto sum =
                static_cast<uint16_t>(bottom[x + kWindow] - top[x + kWindow] - bottom[x] + top[x]);
            map.Row(y)[x] = static_cast<uint8_t>(sum / (kWindow * kWindow));
        }
    }
}

} // namespace

NoiseMap::NoiseMap(DenoisePool* pool, Size tile)
    : width(tile.width + 2 * kMapMargin), height(tile.height + 2 * kMapMargin),
      stride(static_cast<int>(RoundUp16(width))), innerWidth(tile.width), innerHeight(tile.height), shift(0),
      shiftX(0), shiftY(0) {
    // Allocated here because data is declared before the sizes and would be initialised ahead of
    // them.
    data = PoolArray<uint8_t>(pool, size_t(stride) * height);
    memset(data.get(), 0, size_t(stride) * height);
}

void NoiseMap::Fill(const Plane& luminance, const NoiseTable& table) {
    shift = table.shift;
    innerWidth = luminance.InnerWidth();
    innerHeight = luminance.InnerHeight();
    for (int y = 0; y < innerHeight + 2 * kMapMargin; ++y) {
        WithSampleOf(luminance.type, [&](auto sample) {
            using Sample = decltype(sample);
            if constexpr (std::is_unsigned_v<Sample>) {
                // Place (0, 0) lies 4 samples left of and above the inner region, so the plane
                // needs margins at least that wide.
                const Sample* row = luminance.Inner<Sample>(-kMapMargin, y - kMapMargin);
                for (int x = 0; x < innerWidth + 2 * kMapMargin; ++x)
                    Row(y)[x] = table.amplitudes[row[x] >> (sizeof(Sample) == 2 ? 8 : 0)];
            }
        });
    }
}

void NoiseMap::MarkEdges(DenoisePool* pool, const Plane& detail) {
    if (detail.type == SampleType::kS8)
        MarkStructure<int8_t>(detail, *this, 8);
    else
        MarkStructure<int16_t>(detail, *this, 2048);
    UnmarkTexture(pool, *this);
}

void NoiseMap::RaiseAtEdges(DenoisePool* pool, const NoiseMap& mask) {
    constexpr int kFactor = 8;
    for (int y = 0; y < innerHeight + 2 * kMapMargin; ++y) {
        for (int x = 0; x < innerWidth + 2 * kMapMargin; ++x) {
            // An amplitude of 20 becomes 160, and 40 stops at 255. Smoothing then leaves (3 * 20 +
            // 160) / 4 = 55 on a vertical line one place wide.
            if (mask.Row(y)[x] != 0)
                Row(y)[x] = static_cast<uint8_t>(std::min(kFactor * Row(y)[x], 255));
        }
    }
    Smooth(pool, *this);
}

} // namespace denoise
