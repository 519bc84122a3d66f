#include "raw/stages/lens_faults.h"

#include <bit>
#include <vector>

namespace raw {
namespace {

constexpr double kVignettingOnset = 0.36; // of the squared distance to a corner
constexpr int32_t kVignettingTableBits = 12;
constexpr int32_t kBlownLuminance = kMaxSample * 95 / 100;
constexpr int32_t kBloomBlurReach = 3; // further out the weights round to 0
constexpr double kBloomSigma = 0.9;

struct PixelsCopy {
    explicit PixelsCopy(Pixels image) : samples(image.data, image.At(0, image.height)), view(image) {
        view.data = samples.data();
    }
    std::vector<uint16_t> samples;
    Pixels view;
};

// 1 within kBloomReach of a blown pixel.
std::vector<uint8_t> BloomMask(Pixels image) {
    std::vector<uint8_t> mask(image.Count()), spread(image.Count());
    const PixelView<uint8_t> blown{mask.data(), image.width, image.height, 1};
    const PixelView<uint8_t> beside{spread.data(), image.width, image.height, 1};
    const auto widen = [&](PixelView<uint8_t> from, PixelView<uint8_t> to, int32_t dx, int32_t dy) {
        RunKernel(image.Extent(), [&](int32_t x, int32_t y) {
            uint8_t any = 0;
            for (int32_t i = -kBloomReach; i <= kBloomReach; ++i)
                any |= *from.Nearest(x + i * dx, y + i * dy);
            *to.At(x, y) = any;
        });
    };
    RunKernel(image.Extent(), [&](int32_t x, int32_t y) {
        *blown.At(x, y) = PixelLuminance(image.At(x, y)) >= kBlownLuminance;
    });
    widen(blown, beside, 1, 0);
    widen(beside, blown, 0, 1);
    return mask;
}

void SoftenColor(Pixels source, int32_t x, int32_t y, const int32_t* weight, uint16_t* pixel) {
    int64_t tints[kSamplesPerPixel] = {}, total = 0;
    for (int32_t j = -kBloomBlurReach; j <= kBloomBlurReach; ++j)
        for (int32_t i = -kBloomBlurReach; i <= kBloomBlurReach; ++i, ++weight) {
            const uint16_t* other = source.Nearest(x + i, y + j);
            for (int32_t channel = 0; channel < kSamplesPerPixel; ++channel)
                tints[channel] += *weight * (other[channel] - PixelLuminance(other));
            total += *weight;
        }
    for (int32_t channel = 0; channel < kSamplesPerPixel; ++channel)
        pixel[channel] = LimitSample(PixelLuminance(source.At(x, y)) + tints[channel] / total);
}

} // namespace

void CorrectVignetting(const Window& window, Size picture, double amount, double midpoint) {
    const int64_t middleX = picture.width / 2, middleY = picture.height / 2;
    const int64_t corner = middleX * middleX + middleY * middleY;
    if (corner == 0)
        return;
    const double power = 31 * midpoint * midpoint + 1, onset = midpoint * std::exp2(1 - amount);
    const double base = onset * std::pow(kVignettingOnset, power), slope = amount / (1 - base);
    const auto start = static_cast<int64_t>(kVignettingOnset * std::pow(onset, 1 / power) * corner);
    const int32_t shift = std::max<int32_t>(std::bit_width(uint64_t(corner - start)), kVignettingTableBits) -
                          kVignettingTableBits;
    std::vector<uint16_t> gains(((corner - start) >> shift) + 1);
    for (size_t i = 0; i < gains.size(); ++i) {
        const double way = double((i << shift) + start) / corner;
        gains[i] =
            static_cast<uint16_t>(kFixedOne * std::pow(4, slope * (std::pow(way, power) - base)) + 0.5);
    }

    RunKernel(window.pixels.Extent(), [&](int32_t x, int32_t y) {
        const int64_t dx = x + window.left - middleX, dy = y + window.top - middleY;
        const int64_t beyond = std::min(dx * dx + dy * dy, corner) - start;
        uint16_t* pixel = window.pixels.At(x, y);
        for (int32_t channel = 0; beyond > 0 && channel < kSamplesPerPixel; ++channel)
            pixel[channel] = LimitSample(pixel[channel] * gains[beyond >> shift] / kFixedOne);
    });
}

void CorrectAberration(const Window& window, Size picture, float red, float blue) {
    const PixelsCopy source(window.pixels);
    const int32_t middleX = picture.width / 2, middleY = picture.height / 2;
    const double perAmount = kAberrationReach / std::max(std::hypot(middleX, middleY), 1.0);
    const auto scaleChannel = [&](Channel channel, double amount) {
        const double scale = 1 + amount * perAmount;
        RunKernel(window.pixels.Extent(), [&](int32_t x, int32_t y) {
            const Place from{middleX + (x + window.left - middleX) * scale,
                             middleY + (y + window.top - middleY) * scale};
            window.pixels.At(x, y)[channel] = static_cast<uint16_t>(
                Tap(from, window.left, window.top).Blend([&](int32_t column, int32_t row) {
                    return source.view.Nearest(column, row)[channel];
                }));
        });
    };
    if (IsSet(red))
        scaleChannel(kRedChannel, red);
    if (IsSet(blue))
        scaleChannel(kBlueChannel, -blue);
}

void RemoveBlooming(Pixels image) {
    std::vector<int32_t> weights;
    for (int32_t j = -kBloomBlurReach; j <= kBloomBlurReach; ++j)
        for (int32_t i = -kBloomBlurReach; i <= kBloomBlurReach; ++i)
            weights.push_back(static_cast<int32_t>(
                std::exp(-(i * i + j * j) / (2 * kBloomSigma * kBloomSigma)) * kFixedOne + 0.5));
    const std::vector<uint8_t> mask = BloomMask(image);
    const PixelsCopy source(image);
    RunKernel(image.Extent(), [&](int32_t x, int32_t y) {
        if (mask[size_t(y) * image.width + x])
            SoftenColor(source.view, x, y, weights.data(), image.At(x, y));
    });
}

} // namespace raw
