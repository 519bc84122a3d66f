// Private to raw/. What the passes over a developed image share.
#pragma once

#include "raw/core/context/record.h"
#include "raw/stages/pixels.h"

namespace raw {

// Where an image lies in the picture that is halved `shift` times.
struct ViewPlacement {
    Rect rect;
    int32_t shift = 0;
};

// Of the image that a record's light, colour and retouching work on.
inline ViewPlacement PlacementOf(const RecordValues& record, PixelBlock image) {
    if (record.previewMode)
        return {image.size.Whole(), record.previewImageShift};
    const Rect source = record.planeRects.back().Halved(record.viewShift);
    return {image.size.Whole().Moved(source.left, source.top), record.viewShift};
}

// Shares `count` pixels among the cores: work(first, end) gets a run of them.
template <typename Work>
void ForEachRun(size_t count, Work work) {
    constexpr size_t kRun = 32768;
    ParallelFor(static_cast<int>((count + kRun - 1) / kRun),
                [&](int run) { work(run * kRun, std::min(count, (run + 1) * kRun)); });
}

// Gives `work` the first sample of every pixel, on all cores.
template <typename Work>
void ForEachPixel(PixelBlock image, Work work) {
    ForEachRun(image.Count(), [&](size_t first, size_t end) {
        uint16_t* run = image.samples + first * kSamplesPerPixel;
        RunKernelOnRow(0, static_cast<int32_t>(end - first),
                       [&work, run](ptrdiff_t x, int32_t) { work(run + x * kSamplesPerPixel); });
    });
}

// Of the same size. An image is not copied to itself.
inline void CopyPixels(PixelBlock from, PixelBlock to) {
    if (from.samples != to.samples)
        CopyOnAllCores(from.samples, to.Count() * kSamplesPerPixel, to.samples);
}

// Towards zero, and safe for any value: what is not a number gives 0.
inline int32_t Truncated(double value, int32_t low, int32_t high) {
    return value == value ? static_cast<int32_t>(std::clamp<double>(value, low, high)) : 0;
}

inline uint16_t RoundedSample(double value) {
    return static_cast<uint16_t>(Truncated(value + 0.5, 0, kMaxSample));
}

// A white-balance multiplier that one may divide by.
inline double UsableMultiplier(float multiplier) {
    return multiplier > 0 ? multiplier : 1.0;
}

// Three weights with kFixedOne.
inline int64_t WeightedSum(const int32_t* weights, int64_t blue, int64_t green, int64_t red) {
    return (weights[0] * blue + weights[1] * green + weights[2] * red) >> 10;
}

// 64 times the value at a sample of a curve that has a point every 64 samples.
template <typename Points>
int32_t BetweenPoints(const Points& points, int32_t sample) {
    const int32_t index = sample >> 6, fraction = sample & 63;
    return points[index] * (64 - fraction) + points[index + 1] * fraction;
}

} // namespace raw
