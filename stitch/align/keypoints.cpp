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

VECTOR_CODE void DoubleRow(const float* above, const float* below, int width, float* __restrict out) {
    for (int x = 0; x < width - 1; ++x) {
        out[2 * x] = 0.5f * (above[x] + below[x]);
        out[2 * x + 1] = 0.5f * (0.5f * (above[x] + above[x + 1]) + 0.5f * (below[x] + below[x + 1]));
    }
    out[2 * width - 2] = out[2 * width - 1] = 0.5f * (above[width - 1] + below[width - 1]);
}

// Twice the size by linear interpolation; the last samples stand twice.
void DoubleSize(const float* in, float* out, int width, int height) {
    ForRows(0, 2 * height, [&](int y) {
        const float* above = in + size_t(y / 2) * width;
        const float* below = in + size_t(std::min((y + 1) / 2, height - 1)) * width;
        DoubleRow(above, below, width, out + size_t(y) * 2 * width);
    });
}

} // namespace

SiftContext::SiftContext(const CImage& picture, const RECT& region, int rowStep)
    : width_(picture.Width()), height_(picture.Height()), rowStep_(rowStep),
      region_(Intersect(region, {0, 0, width_, height_})) {
    grey_.reserve(size_t(WidthOf(region_)) * HeightOf(region_));
    for (int y = region_.top; y < region_.bottom; ++y)
        for (int x = region_.left; x < region_.right; ++x) {
            const uint8_t* pixel = picture.Row(y) + 3 * x;
            grey_.push_back((0.30f * pixel[2] + 0.59f * pixel[1] + 0.11f * pixel[0]) / 255);
        }
}

void SiftContext::BuildScaleSpace(const KeypointProgress& progress) {
    progress(0);
    if (grey_.empty())
        return;

    const int width = WidthOf(region_), height = HeightOf(region_);
    const int octaves = std::clamp(int(std::bit_width(unsigned(std::min(width, height)))) - 1 - 3, 1, 3);
    for (int o = 0; o < octaves; ++o) {
        const size_t samples = size_t(kLevels) * (2 * width >> o) * (2 * height >> o);
        octaves_.push_back({2 * width >> o, 2 * height >> o, std::ldexp(0.5f, o),
                            std::make_unique_for_overwrite<float[]>(samples)});
        PreferLargePages(octaves_.back().gaussian.get(), samples * sizeof(float));
    }
    // The base blur is applied whole: what the camera has blurred already is not taken into account.
    const float baseSigma = kBaseSigma / std::exp2(1.0f / kLevelsPerOctave);
    const Octave& first = octaves_[0];
    float* doubled = first.Gaussian(kLastLevel); // which is made last
    DoubleSize(grey_.data(), doubled, width, height);
    GaussianSmooth(first.Gaussian(kFirstLevel), doubled, first.width, first.height, baseSigma);

    for (int o = 0; o < octaves; ++o) {
        const Octave& octave = octaves_[o];
        if (o > 0) { // every second sample in both directions
            const Octave& finer = octaves_[o - 1];
            const float* in = finer.Gaussian(kFirstLevel + kLevelsPerOctave);
            float* out = octave.Gaussian(kFirstLevel);
            for (int y = 0; y < octave.height; ++y, in += 2 * finer.width)
                for (int x = 0; x < octave.width; ++x)
                    *out++ = in[2 * x];
        }
        // Each level is the previous one blurred by the full sigma of its step, not by the difference.
        for (int n = 1; n < kLevels; ++n) {
            progress(kPercentOfScaleSpace * (o * kLevels + n) / (octaves * kLevels));
            GaussianSmooth(octave.Gaussian(kFirstLevel + n), octave.Gaussian(kFirstLevel + n - 1),
                           octave.width, octave.height, baseSigma * std::exp2(float(n) / kLevelsPerOctave));
        }
    }
    grey_ = std::vector<float>();
}
