// A Gaussian blur against a black surround. Three box blurs stand in for the bell of a large radius. Every
// pass filters rows and writes them as columns, so two passes do both directions.
#include "ops/frame/operation.h"
#include "ops/frame/tile_walk.h"
#include "ops/selection/selection.h"
#include "platform/numbers.h"

#include <cmath>
#include <numeric>

using namespace ops;

namespace {

constexpr int32_t kFractionBits = 15, kOne = 1 << kFractionBits;
constexpr int32_t kLargestBell = 10;        // radius
constexpr int32_t kReachInRadii = 3;        // of the bell, and of the three boxes together
constexpr int64_t kBoxPerRadius = 61602;    // 1.88, in units of kOne
constexpr int32_t kLargestRadius = 1 << 24; // turns any layer black
constexpr int32_t kRowsAtOnce = 64;

using Line = std::vector<int32_t>;

// filter(samples, results) gets one channel of a row, with the margins' zeros around it.
template <class Filter>
void PassTransposed(const Pixels& from, const Pixels& to, Margins margins, const Filter& filter) {
    const int32_t width = from.Width(), height = from.Height(), channels = from.pixelSize;
    Spread(DivideUp(height, kRowsAtOnce), [&](int band) {
        // The margins are zeroed once and stay so, since each row overwrites only the middle. A
        // band has its own two lines and fills its own columns of the target, so no two bands
        // write to the same place.
        Line samples(margins.before + width + margins.after), results(width);
        for (int32_t y = band * kRowsAtOnce; y < std::min(height, (band + 1) * kRowsAtOnce); ++y)
            for (int32_t channel = 0; channel < channels; ++channel) {
                const uint8_t* row = from.Row(from.rect.top + y) + channel;
                for (int32_t x = 0; x < width; ++x)
                    samples[margins.before + x] = row[x * channels];
                // The results still hold the previous row here. A filter must therefore set each
                // of them, and to 0..255, because they are narrowed to bytes below.
                filter(samples, results);
                uint8_t* column = to.At(to.rect.left + y, to.rect.top) + channel;
                for (int32_t x = 0; x < width; ++x)
                    column[x * to.stride] = static_cast<uint8_t>(results[x]);
            }
    });
}

template <class Filter>
void Blur2D(const Pixels& plane, Margins margins, const Filter& filter) {
    // Width and height are swapped, and the second pass swaps them back while it overwrites the
    // plane.
    const PixelBuffer transposed({0, 0, plane.Height(), plane.Width()}, plane.pixelSize);
    PassTransposed(plane, transposed, margins, filter);
    PassTransposed(transposed, plane, margins, filter);
}

// Gives 6 * radius + 1 weights. The radius divides, so it must be at least 1.
Line BellWeights(int32_t radius) {
    Line weights;
    for (int32_t x = -kReachInRadii * radius; x <= kReachInRadii * radius; ++x) {
        const double deviations = double(x) / radius;
        weights.push_back(ToInt(std::exp(-0.5 * (deviations * deviations)) * kOne));
    }
    // The division rounds down, so the new weights add up to kOne at most and a flat 255 cannot
    // exceed 255. The middle weight starts as kOne, and its product, 1 << 30, still fits 32 bits.
    const int32_t sum = std::accumulate(weights.begin(), weights.end(), 0);
    for (int32_t& weight : weights)
        weight = weight * kOne / sum;
    return weights;
}

void FeatherGaussBlur(const Pixels& tile, int32_t radius) {
    const Line weights = BellWeights(radius);
    Blur2D(tile, {kReachInRadii * radius, kReachInRadii * radius}, [&](const Line& samples, Line& results) {
        // Clears the previous row and makes the final shift round to the nearest value.
        std::ranges::fill(results, kOne / 2);
        for (size_t tap = 0; tap < weights.size(); ++tap) {
            const int32_t weight = weights[tap], *sample = &samples[tap];
            for (int32_t& result : results)
                result += weight * *sample++;
        }
        for (int32_t& result : results)
            result >>= kFractionBits;
    });
}

void BoxBlur2D(const Pixels& plane, Margins box) {
    const int32_t side = box.before + 1 + box.after;
    Blur2D(plane, box, [&](const Line& samples, Line& results) {
        // Starts with all but the last sample of the first box; the loop then adds one, divides
        // and drops one. With a side of 3, the samples 0, 30, 60, 90, 0 give 30, 60 and 50.
        const int32_t *leaving = samples.data(), *entering = leaving + side - 1;
        int32_t sum = std::accumulate(leaving, entering, 0);
        for (int32_t& result : results) {
            sum += *entering++;
            result = sum / side;
            sum -= *leaving++;
        }
    });
}

void FeatherBoxBlur(const Pixels& tile, int32_t radius) {
    // Rounded to whole pixels: radius 11 gives 21, radius 13 gives 24. The largest radius needs
    // the 64 bits.
    const int64_t side = (radius * kBoxPerRadius + kOne / 2) >> kFractionBits;
    if (side * side > int64_t{kMaxSample<uint8_t>} * tile.Width() * tile.Height()) {
        tile.FillBytes(0); // no mean would reach 1
        return;
    }
    // An even side has no middle pixel, so the first two boxes lean opposite ways and the third is
    // one wider. A side of 24 gives 11 + 1 + 12, 12 + 1 + 11 and 12 + 1 + 12.
    const int32_t half = static_cast<int32_t>(side / 2), shorter = side % 2 ? half : half - 1;
    // The first box carries values at most half beyond the tile, and the third reads no farther
    // out than that. This border therefore keeps all that can come back into the tile.
    const PixelBuffer plane(Inflated(tile.rect, half, half), tile.pixelSize);
    plane.CopyFrom(tile);
    for (const Margins box : {Margins{shorter, half}, Margins{half, shorter}, Margins{half, half}})
        BoxBlur2D(plane, box);
    tile.CopyFrom(plane);
}

} // namespace

ZelLayer* zopFeather(ZelLayer* layer, const int32_t* radius, FilterProgress* progress, int32_t* error) {
    return Operation(error, [&] {
        if (!layer)
            throw Refusal(kFilterFormat);
        CheckLayer(layer, kGrey8 | kColor24);
        Expect(radius);
        // Even the largest radius leaves a margin of 3 << 24, which fits 32 bits.
        const int32_t limited = std::clamp(*radius, 1, kLargestRadius), margin = kReachInRadii * limited;
        const auto blur = limited <= kLargestBell ? FeatherGaussBlur : FeatherBoxBlur;
        // The margin covers the reach of either blur, so that neighbouring tiles agree where they
        // meet. Both blurs work in place, which is why the source is also the answer.
        return FilterTiles(layer, progress, {margin, margin}, MaskingByLock(layer), [&](const Tile& tile) {
            tile.progress.CheckCancel();
            blur(tile.source, limited);
            tile.progress.Report(1, 1);
            return tile.source;
        });
    });
}
