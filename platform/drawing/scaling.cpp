/*
 * Scales rows of pixels smoothly, first across and then down. ScaledAxis maps a stretch of source
 * pixels to a stretch of the target, and TapsOf turns one target pixel into a first source pixel
 * and weights that add up to 1 << kWeightBits. The constructor of SmoothRows prepares the taps
 * across; Read then blends the rows that Filtered delivers, which keeps two of them for later
 * calls.
 */
#include "platform/drawing/scaling.h"
#include "platform/drawing/painting.h"

#include <algorithm>
#include <cmath>

static constexpr int kWeightBits = 14;

ScaledAxis::ScaledAxis(double first, double last, int64_t source, int64_t sourceLength) {
    const int a = PixelAt(QPointF(first, 0)).x(), b = PixelAt(QPointF(last, 0)).x();
    target = std::min(a, b);
    length = std::abs(b - a);
    // A negative length becomes a start further left: 10 with -4 turns into 6 with 4. Reversing
    // both source and target cancels out, so mirrored needs just one of them.
    from = sourceLength < 0 ? source + sourceLength : source;
    fromLength = std::abs(sourceLength);
    mirrored = (b < a) != (sourceLength < 0);
}

SmoothRows::Taps SmoothRows::TapsOf(const ScaledAxis& axis, int pixel) {
    const double scale = static_cast<double>(axis.fromLength) / axis.length;
    const auto place = static_cast<double>(axis.Place(pixel));
    std::vector<double> weights;
    int64_t first;
    if (scale > 1) { // the area that the pixel covers
        // From 5 pixels to 2 the scale is 2.5; place 1 covers 2.5 to 5 and weighs pixels 2, 3, 4
        // with 0.5, 1, 1.
        const double start = place * scale,
                     end = std::min(start + scale, static_cast<double>(axis.fromLength));
        first = static_cast<int64_t>(start);
        for (int64_t i = first; static_cast<double>(i) < end; ++i) {
            weights.push_back(std::min<double>(end, static_cast<double>(i + 1)) -
                              std::max<double>(start, static_cast<double>(i)));
        }
    } else { // between two centres
        // From 2 pixels to 4, place 1 has its centre at 0.25 and weights 0.75 and 0.25. The clamp
        // keeps the ends within the source; at a scale of 1 one pixel gets the full weight.
        const double centre =
            std::clamp((place + 0.5) * scale - 0.5, 0.0, static_cast<double>(axis.fromLength - 1));
        first = static_cast<int64_t>(centre);
        const double beyond = centre - static_cast<double>(first);
        weights.push_back(1 - beyond);
        if (beyond > 0) {
            weights.push_back(beyond);
        }
    }
    double sum = 0;
    for (const double weight : weights) {
        sum += weight;
    }
    Taps taps{static_cast<int>(axis.from + first), {}};
    int left = 1 << kWeightBits;
    for (const double weight : weights) {
        taps.weights.push_back(
            static_cast<uint16_t>(std::min<long>(std::lround(weight / sum * (1 << kWeightBits)), left)));
        left -= taps.weights.back();
    }
    // Rounding can leave the sum short: three equal weights give 5461 each, and the missing 1 goes
    // to the middle. With a full sum a plain area keeps its colour.
    taps.weights[taps.weights.size() / 2] =
        static_cast<uint16_t>(taps.weights[taps.weights.size() / 2] + left);
    return taps;
}

SmoothRows::SmoothRows(const PixelRows& source, const ScaledAxis& across, const ScaledAxis& down,
                       int firstPixel, int count)
    : source_(source), down_(down) {
    int right = 0;
    // Finds the span of source columns that the taps touch; only that span is read.
    left_ = source.Width();
    for (int i = 0; i < count; ++i) {
        across_.push_back(TapsOf(across, firstPixel + i));
        left_ = std::min(left_, across_.back().first);
        right = std::max(right, across_.back().first + static_cast<int>(across_.back().weights.size()));
    }
    width_ = right - left_;
    line_.resize(static_cast<size_t>(width_));
    sums_.resize(static_cast<size_t>(count) * 3);
}

const SmoothRows::FilteredRow& SmoothRows::Filtered(int row) {
    // Neighbouring rows differ in their lowest bit, so the pair blended when enlarging fits both
    // slots and is reused.
    FilteredRow& filtered = filtered_[row & 1];
    if (filtered.row == row) {
        return filtered;
    }
    filtered.row = row;
    filtered.channels.resize(sums_.size());
    source_.Read(left_, row, width_, line_.data());
    uint16_t* to = filtered.channels.data();
    for (const Taps& taps : across_) {
        const uint32_t* from = line_.data() + (taps.first - left_);
        uint32_t blue = 0, green = 0, red = 0;
        for (const uint32_t weight : taps.weights) {
            const uint32_t pixel = *from++;
            blue += (pixel & 255) * weight;
            green += (pixel >> 8 & 255) * weight;
            red += (pixel >> 16 & 255) * weight;
        }
        // Keeps 8 bits of fraction: 255 becomes 65280, which still fits 16 bits.
        constexpr int kDown = kWeightBits - 8;
        *to++ = static_cast<uint16_t>(blue >> kDown);
        *to++ = static_cast<uint16_t>(green >> kDown);
        *to++ = static_cast<uint16_t>(red >> kDown);
    }
    return filtered;
}

void SmoothRows::Read(int row, uint32_t* pixels) {
    const Taps taps = TapsOf(down_, row);
    std::fill(sums_.begin(), sums_.end(), 0);
    for (size_t i = 0; i < taps.weights.size(); ++i) {
        const uint32_t weight = taps.weights[i];
        const uint16_t* from = Filtered(taps.first + static_cast<int>(i)).channels.data();
        for (size_t k = 0; k < sums_.size(); ++k) {
            sums_[k] += from[k] * weight;
        }
    }
    // The sums stay below 1 << 30, so 32 bits hold them; adding a half makes the shift round to
    // the nearest value.
    constexpr uint32_t kHalf = 1u << (kWeightBits + 7);
    const uint32_t* from = sums_.data();
    for (size_t i = 0; i < across_.size(); ++i, from += 3) {
        const auto channel = [](uint32_t sum) { return (sum + kHalf) >> (kWeightBits + 8); };
        pixels[i] = 0xFF000000 | channel(from[2]) << 16 | channel(from[1]) << 8 | channel(from[0]);
    }
}
