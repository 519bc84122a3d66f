// Private: the kernels that blend a band of two pictures with a Laplacian pyramid on a graphics card.
//
// A kernel is a record of its arguments with two steps. Every thread of a block first takes part in Stage,
// which copies what the block reads into the memory that its threads share; when all have done so, Compute
// writes the results. Nothing here is bound to a device: a processor runs the same code thread by thread.
//
// Pictures are floats, one or three interleaved channels to a cell, rows without gaps.
#pragma once

#ifdef __CUDACC__
#define KERNEL_CODE __host__ __device__ inline
#else
#define KERNEL_CODE inline
#endif

struct KernelPlace {
    int blockX, blockY, threadX, threadY;
};

// Both filters are [1 5 8 5 1] / 20 around a sample; between two samples EXPAND uses [2 8 8 2] / 20.
KERNEL_CODE float WeighAround(float a, float b, float c, float d, float e) {
    return 0.4f * c + 0.25f * (b + d) + 0.05f * (a + e);
}

KERNEL_CODE float WeighBetween(float a, float b, float c, float d) {
    return 0.4f * (b + c) + 0.1f * (a + d);
}

// A sample outside 0 .. count - 1 is mirrored about the nearest end, which is not repeated.
KERNEL_CODE int MirrorIndex(int index, int count) {
    if (count == 1)
        return 0;
    while (index < 0 || index >= count)
        index = index < 0 ? -index : 2 * count - 2 - index;
    return index;
}

// Row kernels: a block works on 128 samples of one row, with two more staged on each side.
struct RowGeometry {
    static constexpr int kThreadsX = 146, kThreadsY = 1;
    static constexpr int kCellsX = 128, kCellsY = 1;
    static constexpr int kMargin = 2;
    static constexpr int kStaged = kCellsX + 2 * kMargin;
};

// Column kernels: 16 columns and 48 rows, with two more rows staged above and below.
struct ColumnGeometry {
    static constexpr int kThreadsX = 16, kThreadsY = 8;
    static constexpr int kCellsX = 16, kCellsY = 48;
    static constexpr int kMargin = 2;
    static constexpr int kStaged = kCellsY + 2 * kMargin;
};

template <int kChannels>
struct RowStage : RowGeometry {
    static constexpr int kSharedFloats = kStaged * kChannels;

    const float* source;
    int width, height;

    KERNEL_CODE void Stage(const KernelPlace& place, float* shared) const {
        if (place.threadX >= kStaged)
            return;
        const int x = place.blockX * kCellsX + place.threadX - kMargin;
        if (x > width + 1)
            return;
        const float* cell = source + ((long long)place.blockY * width + MirrorIndex(x, width)) * kChannels;
        for (int c = 0; c < kChannels; ++c) {
            // Weights have one channel: left of the band everything comes from picture A.
            shared[place.threadX * kChannels + c] = kChannels == 1 && x < 0 ? 1.0f : cell[c];
        }
    }
};

template <int kChannels>
struct ColumnStage : ColumnGeometry {
    static constexpr int kSharedFloats = kStaged * kCellsX * kChannels;
    static constexpr int kRow = kCellsX * kChannels;

    const float* source;
    int width, height;

    KERNEL_CODE void Stage(const KernelPlace& place, float* shared) const {
        const int x = place.blockX * kCellsX + place.threadX;
        if (x >= width)
            return;
        for (int row = place.threadY; row < kStaged; row += kThreadsY) {
            const int y = place.blockY * kCellsY + row - kMargin;
            if (y > height + 1)
                return;
            const float* cell = source + ((long long)MirrorIndex(y, height) * width + x) * kChannels;
            for (int c = 0; c < kChannels; ++c)
                shared[row * kRow + place.threadX * kChannels + c] = cell[c];
        }
    }
};

// Half the width: one result for every even sample.
template <int kChannels>
struct ReduceRows : RowStage<kChannels> {
    float* target;

    KERNEL_CODE void Compute(const KernelPlace& place, const float* shared) const {
        const int x = place.blockX * this->kCellsX / 2 + place.threadX, targetWidth = this->width / 2;
        if (place.threadX >= this->kCellsX / 2 || x >= targetWidth)
            return;
        const float* s = shared + 2 * place.threadX * kChannels;
        float* out = target + ((long long)place.blockY * targetWidth + x) * kChannels;
        for (int c = 0; c < kChannels; ++c, ++s)
            out[c] = WeighAround(s[0], s[kChannels], s[2 * kChannels], s[3 * kChannels], s[4 * kChannels]);
    }
};

template <int kChannels>
struct ReduceColumns : ColumnStage<kChannels> {
    float* target;

    KERNEL_CODE void Compute(const KernelPlace& place, const float* shared) const {
        const int x = place.blockX * this->kCellsX + place.threadX;
        constexpr int kRow = ColumnStage<kChannels>::kRow;
        for (int row = place.threadY; row < this->kCellsY / 2; row += this->kThreadsY) {
            const int y = place.blockY * this->kCellsY / 2 + row;
            if (x >= this->width || y >= this->height / 2)
                return;
            const float* s = shared + 2 * row * kRow + place.threadX * kChannels;
            float* out = target + ((long long)y * this->width + x) * kChannels;
            for (int c = 0; c < kChannels; ++c, ++s)
                out[c] = WeighAround(s[0], s[kRow], s[2 * kRow], s[3 * kRow], s[4 * kRow]);
        }
    }
};

using ReduceRowsGPU = ReduceRows<1>;
using ReduceColumnsGPU = ReduceColumns<1>;
using ReduceRowsBGRGPU = ReduceRows<3>;
using ReduceColumnsBGRGPU = ReduceColumns<3>;

// Twice the width.
struct ExpandRowsBGRGPU : RowStage<3> {
    float* target;

    KERNEL_CODE void Compute(const KernelPlace& place, const float* shared) const {
        const int x = place.blockX * kCellsX + place.threadX;
        if (place.threadX >= kCellsX || x >= width)
            return;
        const float* s = shared + 3 * place.threadX;
        float* out = target + ((long long)place.blockY * width + x) * 6;
        for (int c = 0; c < 3; ++c, ++s) {
            out[c] = WeighAround(s[0], s[3], s[6], s[9], s[12]);
            out[3 + c] = WeighBetween(s[3], s[6], s[9], s[12]);
        }
    }
};

// Twice the height, added to the finer level or subtracted from it. An odd last column or row of the finer
// level stays as it is.
struct ExpandColumnsBGRGPU : ColumnStage<3> {
    int targetWidth, targetHeight;
    float* target;
    bool reconstruct;

    KERNEL_CODE void Compute(const KernelPlace& place, const float* shared) const {
        const int x = place.blockX * kCellsX + place.threadX;
        const float sign = reconstruct ? 1.0f : -1.0f;
        for (int row = place.threadY; row < kCellsY; row += kThreadsY) {
            const int y = place.blockY * kCellsY + row;
            if (x >= width || y >= height)
                return;
            const float* s = shared + row * kRow + place.threadX * 3;
            float* even = target + (2LL * y * targetWidth + x) * 3;
            float* odd = even + 3LL * targetWidth;
            for (int c = 0; c < 3; ++c, ++s) {
                even[c] += sign * WeighAround(s[0], s[kRow], s[2 * kRow], s[3 * kRow], s[4 * kRow]);
                odd[c] += sign * WeighBetween(s[kRow], s[2 * kRow], s[3 * kRow], s[4 * kRow]);
            }
        }
    }
};

// Picture 1 becomes the mean of both, weighted for each cell.
struct WeightedLaplacePyramidGPU : RowGeometry {
    static constexpr int kSharedFloats = 0;

    float* image1;
    const float* image2;
    const float* weights;
    int width, height;

    KERNEL_CODE void Stage(const KernelPlace&, float*) const {}

    KERNEL_CODE void Compute(const KernelPlace& place, const float*) const {
        const int x = place.blockX * kCellsX + place.threadX;
        if (place.threadX >= kCellsX || x >= width)
            return;
        const long long cell = (long long)place.blockY * width + x;
        const float w = weights[cell];
        for (int c = 0; c < 3; ++c)
            image1[3 * cell + c] = w * image1[3 * cell + c] + (1 - w) * image2[3 * cell + c];
    }
};
