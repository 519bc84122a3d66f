// The scale space of a picture region: octaves of Gaussian levels, each blurred once more from the last.
#include "stitch/align/keypoints.h"

#include "platform/system/memory.h"
#include "platform/vector_code.h"
#include "stitch/session/rows.h"

#include <algorithm>
#include <bit>
#include <cmath>

namespace {

constexpr int kRadius = 5; // whatever the sigma

// The weight of the centre, of its neighbours, and so on.
using Kernel = std::array<float, kRadius + 1>;

Kernel GaussianKernel(float sigma) {
    Kernel kernel;
    float sum = 0;
    for (int i = 0; i <= kRadius; ++i) {
        kernel[i] = std::exp(-0.5f * float(i * i) / (sigma * sigma));
        sum += i == 0 ? kernel[i] : 2 * kernel[i];
    }
    for (float& weight : kernel)
        weight /= sum;
    return kernel;
}

// Weighs eleven rows, or one row against itself at eleven offsets; the middle one is in[kRadius].
VECTOR_CODE
void WeighRows(const Kernel& k, const float* const in[2 * kRadius + 1], float* __restrict out, int count) {
    const float *a = in[0], *b = in[1], *c = in[2], *d = in[3], *e = in[4], *f = in[5];
    const float *g = in[6], *h = in[7], *i = in[8], *j = in[9], *l = in[10];
    for (int x = 0; x < count; ++x) {
        out[x] = k[0] * f[x] + k[1] * (e[x] + g[x]) + k[2] * (d[x] + h[x]) + k[3] * (c[x] + i[x]) +
                 k[4] * (b[x] + j[x]) + k[5] * (a[x] + l[x]);
    }
}

// Samples beyond an edge have the value of the edge.
void GaussianSmooth(float* __restrict target, const float* source, int width, int height, float sigma) {
    constexpr int kRows = 2 * kRadius + 1;
    constexpr int kRowsAtOnce = 4 * kRowsPerPiece; // each piece begins with ten rows more
    const Kernel kernel = GaussianKernel(sigma);
    ForPieces(0, height, kRowsAtOnce, nullptr, [&](int first, int last) {
        // The last rows that are smoothed in themselves take turns, while they are at hand.
        std::vector<float> wide(width + 2 * kRadius), smoothed(size_t(kRows) * width);
        const float* in[kRows];
        const auto rowOf = [&](int y) { return &smoothed[size_t(y % kRows) * width]; };
        const auto smooth = [&](int y) {
            const float* row = source + size_t(y) * width;
            std::fill_n(wide.begin(), kRadius, row[0]);
            std::copy_n(row, width, wide.begin() + kRadius);
            std::fill_n(wide.end() - kRadius, kRadius, row[width - 1]);
            for (int i = 0; i < kRows; ++i)
                in[i] = wide.data() + i;
            WeighRows(kernel, in, rowOf(y), width);
        };
        for (int y = std::max(first - kRadius, 0); y < std::min(first + kRadius, height); ++y)
            smooth(y);
        for (int y = first; y < last; ++y) {
            if (y + kRadius < height)
                smooth(y + kRadius);
            for (int i = 0; i < kRows; ++i)
                in[i] = rowOf(std::clamp(y + i - kRadius, 0, height - 1));
            WeighRows(kernel, in, target + size_t(y) * width, width);
        }
    });
}

// Twice the size by linear interpolation; the last sample stands twice.
void DoubleRow(const float* in, float* out, int count) {
    for (int x = 0; x + 1 < count; ++x) {
        out[2 * x] = in[x];
        out[2 * x + 1] = 0.5f * (in[x] + in[x + 1]);
    }
    out[2 * count - 2] = out[2 * count - 1] = in[count - 1];
}

void DoubleSize(const float* in, float* out, int width, int height) {
    const size_t stride = 2 * size_t(width);
    ForPieces(0, height, kRowsPerPiece, nullptr, [&](int first, int last) {
        std::vector<float> next(stride);
        for (int y = first; y < last; ++y) {
            float* even = out + 2 * y * stride;
            DoubleRow(in + size_t(y) * width, even, width);
            DoubleRow(in + size_t(std::min(y + 1, height - 1)) * width, next.data(), width);
            for (size_t x = 0; x < stride; ++x)
                even[stride + x] = 0.5f * (even[x] + next[x]);
        }
    });
}

// Every second sample in both directions.
void HalveSize(const float* in, int inWidth, float* out, int width, int height) {
    for (int y = 0; y < height; ++y) {
        const float* row = in + 2 * size_t(y) * inWidth;
        for (int x = 0; x < width; ++x)
            out[size_t(y) * width + x] = row[2 * x];
    }
}

} // namespace

SiftContext::SiftContext(const SiftImageDesc& picture)
    : width_(std::max(picture.width, 0)), height_(std::max(picture.height, 0)) {
    const int shorter = std::min(width_, height_);
    octaveCount_ = std::clamp(int(std::bit_width(unsigned(shorter))) - 1 - 3, 1, 3);
    if (shorter == 0)
        return;
    grey_.resize(size_t(width_) * height_);
    for (int y = 0; y < height_; ++y) {
        const uint8_t* row = picture.pixels + ptrdiff_t(y) * picture.stride;
        float* grey = grey_.data() + size_t(y) * width_;
        for (int x = 0; x < width_; ++x)
            grey[x] = (0.30f * row[3 * x + 2] + 0.59f * row[3 * x + 1] + 0.11f * row[3 * x]) / 255;
    }
}

float SiftContext::LevelSigma(int octave, int level) {
    const float octaves = float(level - kFirstLevel) / kLevelsPerOctave + float(octave - kFirstOctave);
    return kBaseSigma * std::exp2(octaves);
}

void SiftContext::BuildScaleSpace(int from, int to, const KeypointProgress& progress) {
    const float range = float(to - from);
    progress(from);
    if (grey_.empty())
        return;

    // The base blur is applied whole: what the camera has blurred already is not taken into account.
    const float baseSigma = kBaseSigma / std::exp2(1.0f / kLevelsPerOctave);
    for (int o = 0; o < octaveCount_; ++o) {
        const int width = 2 * width_ >> o, height = 2 * height_ >> o;
        const size_t samples = size_t(kLevels) * width * height;
        octaves_.push_back({width, height, std::make_unique_for_overwrite<float[]>(samples)});
        PreferLargePages(octaves_.back().gaussian.get(), samples * sizeof(float));
    }
    progress(int(from + 0.08f * range));
    const Octave& first = octaves_[0];
    float* doubled = first.Gaussian(kLastLevel); // which is made last
    DoubleSize(grey_.data(), doubled, width_, height_);
    GaussianSmooth(first.Gaussian(kFirstLevel), doubled, first.width, first.height, baseSigma);
    const int start = int(from + 0.08f * range + 0.12f * range);
    progress(start);

    const float step = float(to - start) / octaveCount_;
    for (int o = 0; o < octaveCount_; ++o) {
        const int low = int(start + step * o), high = int(start + step * (o + 1));
        progress(low);
        Octave& octave = octaves_[o];
        const size_t samples = size_t(octave.width) * octave.height;
        if (o > 0) {
            const Octave& finer = octaves_[o - 1];
            HalveSize(finer.Gaussian(kFirstLevel + kLevelsPerOctave), finer.width, octave.gaussian.get(),
                      octave.width, octave.height);
        }
        // Each level is the previous one blurred by the full sigma of its step, not by the difference.
        for (int n = 1; n < kLevels; ++n) {
            progress(low + (n - 1) * (high - low) / (kLevels - 1));
            GaussianSmooth(octave.gaussian.get() + n * samples, octave.gaussian.get() + (n - 1) * samples,
                           octave.width, octave.height, baseSigma * std::exp2(float(n) / kLevelsPerOctave));
        }
    }
    grey_ = std::vector<float>();
    progress(to);
}
