/*
 * Resizes 8-bit samples in two passes, across and then down. PlacesOf turns target columns and
 * rows into pairs of source neighbours with a weight. ScaleSamples filters source rows to the new
 * width as the target rows ask for them, keeps two of them in 16 bits and blends them into the
 * output. Equal sizes are copied instead.
 */
#include "skin/engine/reading/scaler.h"

#include <algorithm>
#include <cstring>
#include <vector>

namespace {

// The two neighbours that a target column or row lies between. The weight is that of the first.
struct Between {
    int32_t first, second;
    int32_t weight;
};

std::vector<Between> PlacesOf(int32_t source, int32_t target) {
    std::vector<Between> places(static_cast<size_t>(target));
    const double step = static_cast<double>(source) / target;
    // Centres of pixels are matched, not edges. From 2 to 4 the step is 0.5 and the positions are
    // -0.25, 0.25, 0.75 and 1.25. The first is raised to 0, 0.25 gives the weight 192, and the
    // last has index 1 for both neighbours.
    double at = step * 0.5 - 0.5;
    for (Between& place : places) {
        const double inside = std::max(at, 0.0);
        const int32_t index = static_cast<int32_t>(inside);
        place.first = std::min(index, source - 1);
        place.second = std::min(index + 1, source - 1);
        place.weight = static_cast<int32_t>((index + 1 - inside) * 256 + 0.5);
        at += step;
    }
    return places;
}

} // namespace

// Each way keeps 16 bits until both are done, so their order makes a difference only in what is computed.
bool ScaleSamples(const SampleRows& source, const SampleRows& target, bool isColor) {
    if (!source.samples || !target.samples || std::min(source.width, source.height) < 1 ||
        std::min(target.width, target.height) < 1)
        return false;
    const int32_t samples = isColor ? 3 : 1;
    if (source.width == target.width && source.height == target.height) {
        // The strides may differ, so rows are copied singly and padding stays untouched.
        for (int32_t y = 0; y < source.height; y++)
            std::memcpy(target.samples + y * target.stride, source.samples + y * source.stride,
                        static_cast<size_t>(source.width) * samples);
        return true;
    }
    const std::vector<Between> columns = PlacesOf(source.width, target.width);
    const std::vector<Between> rows = PlacesOf(source.height, target.height);
    const size_t rowSamples = static_cast<size_t>(target.width) * samples;

    // Source rows in the new width, kept while the next target rows lie between the same ones.
    struct Filtered {
        // Matches no source row, so the first target row fills both buffers.
        int32_t row = -1;
        std::vector<uint16_t> samples;
    } upper, lower;
    auto filter = [&](Filtered& filtered, int32_t row) {
        filtered.row = row;
        filtered.samples.resize(rowSamples);
        const uint8_t* in = source.samples + row * source.stride;
        uint16_t* out = filtered.samples.data();
        // The sum is at most 256 * 255 = 65280, which fits in 16 bits.
        for (const Between& column : columns)
            for (int32_t i = 0; i < samples; i++)
                *out++ = static_cast<uint16_t>(column.weight * in[column.first * samples + i] +
                                               (256 - column.weight) * in[column.second * samples + i]);
    };
    for (int32_t y = 0; y < target.height; y++) {
        const Between& row = rows[static_cast<size_t>(y)];
        // One source row further down, the old lower row is the new upper one; swapping saves
        // filtering it again.
        if (lower.row == row.first)
            std::swap(upper, lower);
        if (upper.row != row.first)
            filter(upper, row.first);
        if (lower.row != row.second)
            filter(lower, row.second);
        const uint32_t weight = row.first == row.second ? 256 : static_cast<uint32_t>(row.weight);
        uint8_t* out = target.samples + y * target.stride;
        // The weights of both passes multiply to 65536, so the shift turns a full 255 back into
        // 255. Fractions are dropped.
        for (size_t i = 0; i < rowSamples; i++)
            out[i] =
                static_cast<uint8_t>((weight * upper.samples[i] + (256 - weight) * lower.samples[i]) >> 16);
    }
    return true;
}
