/*
 * Decides whether the graphics card may blend, and passes bands on to it. The first Select that
 * finds a card has it blend a made-up band, and compares the result with the processor's pyramid
 * blending. The outcome stays in state_, which Select and Blend share: a failed test or a failed
 * blend rules the card out for good. Blend doesn't look at the state itself, so Select has to come
 * first.
 */
#include "stitch/gpu/blend_device.h"

#include "stitch/blend/pyramid_blend.h"
#include "stitch/gpu/cuda_blend.h"

#include <algorithm>
#include <cmath>
#include <limits>

BlendDevice blendDevice(SelectCudaDevice, CudaBlend);

bool BlendDevice::Select() {
    // A card that can't be selected leaves the state as it is, so a later call tries again. A
    // sound one is selected anew each time, but tested only once.
    if (state_ == kFailed || !select_())
        return false;
    // A driver may compute wrongly and report success. Sound rounding gives a quarter of a step here.
    if (state_ == kUntried)
        state_ = DistanceFromProcessor(blend_, 62, 101) < 0.5 ? kSound : kFailed;
    return state_ == kSound;
}

bool BlendDevice::Blend(float* a, const float* b, const float* weights, int width, int height) {
    const bool done = blend_(a, b, weights, width, height);
    if (!done)
        state_ = kFailed;
    return done;
}

double DistanceFromProcessor(const BandBlending& blend, int width, int height) {
    constexpr float kFarOff = 4;
    const size_t cells = size_t(width) * height;
    std::vector<float> a(3 * cells), b(3 * cells), weights(cells);
    Plane<int32_t> shares(width, height);
    std::array<Plane<int16_t>, 3> first, second;
    first.fill(Plane<int16_t>(width, height));
    second = first;
    for (int y = 0; y < height; ++y) {
        for (int x = 0; x < width; ++x) {
            const size_t cell = size_t(y) * width + x;
            // A ramp of its own width and place in each row.
            const float ramp = 0.5f - float(x - width / 2) / float(2 + y * 7 % (width - 2));
            // A weight of 1 takes the first picture, on the left. Row 0 falls to 0 within 2 pixels
            // and row 1 within 9, so hard and soft seams are both tried. The width must be more
            // than 2, or the remainder has no divisor.
            weights[cell] = std::clamp(ramp, 0.0f, 1.0f);
            shares.cells[cell] = int32_t(weights[cell] * kFullWeight);
            for (int c = 0; c < 3; ++c) {
                const float wave = std::sin(float(x) * 0.11f * float(c + 1)) * std::cos(float(y) * 0.07f);
                // Whole numbers from 20 to 233 lose nothing as int16_t, so both ways start from
                // the same pictures. They are copied before the blending, which overwrites a.
                a[3 * cell + c] = std::floor(120 + 100 * wave);
                b[3 * cell + c] = std::floor(135 + 90 * wave + float((x * 31 + y * 17) % 9));
                first[c].cells[cell] = int16_t(a[3 * cell + c]);
                second[c].cells[cell] = int16_t(b[3 * cell + c]);
            }
        }
    }
    if (!blend(a.data(), b.data(), weights.data(), width, height))
        return std::numeric_limits<double>::infinity();
    const WeightPyramid pyramid = MakeWeightPyramid(shares);
    double sum = 0;
    for (int c = 0; c < 3; ++c) {
        const Plane<uint8_t> expected = BlendPyramids(first[c], second[c], pyramid);
        for (size_t cell = 0; cell < cells; ++cell) {
            // This keeps its fraction while the expected value is a whole step, so even a perfect
            // result differs a little.
            const float blended = std::clamp(a[3 * cell + c], 0.0f, 255.0f);
            const float difference = std::abs(blended - float(expected.cells[cell]));
            // The average would hide a single bad place: 255 steps among the 18786 values of a
            // band of 62 x 101 add less than 0.014.
            if (!(difference < kFarOff)) // nor is it a number
                return std::numeric_limits<double>::infinity();
            sum += difference;
        }
    }
    return sum / double(3 * cells);
}
