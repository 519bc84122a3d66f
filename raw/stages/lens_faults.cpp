/*
 * Corrects darkened or brightened corners, colour fringes and coloured rims around blown
 * highlights, each in place. The arithmetic that is costly or the same for many pixels is done
 * first, into a table or a few factors, and a kernel then runs over the pixels. Where a kernel
 * reads neighbours or shifted places, it reads from a copy, so that it does not meet pixels
 * already changed.
 */
#include "raw/stages/lens_faults.h"

#include <bit>
#include <vector>

namespace raw {
namespace {

constexpr double kVignettingOnset = 0.36; // of the squared distance to a corner
constexpr int32_t kVignettingTableBits = 12;
constexpr double kBloomSigma = 0.9;

} // namespace

void CorrectVignetting(const Window& window, Size picture, double amount, double midpoint, Machine machine) {
    // Zero when neither side is longer than a pixel; the distances below are divided by it.
    const int64_t middleX = picture.width / 2, middleY = picture.height / 2;
    const int64_t corner = middleX * middleX + middleY * middleY;
    if (corner == 0)
        return;
    // The gain is 4^(slope * (way^power - base)), where way is the squared distance over the
    // corner's. The slope makes this exactly 4^amount at way 1, and start is where way^power
    // equals base, so the gain sets in from 1 without a step. For 0.5 and 0.5 in 40 x 30, corner
    // is 625, power 8.75 and start 216.
    const double power = 31 * midpoint * midpoint + 1, onset = midpoint * std::exp2(1 - amount);
    const double base = onset * std::pow(kVignettingOnset, power), slope = amount / (1 - base);
    const auto start = static_cast<int64_t>(kVignettingOnset * std::pow(onset, 1 / power) * corner);
    // Keeps the table to 4096 entries at most: a range of 24 bits is shifted by 12, and one of 12
    // bits or fewer not at all.
    const int32_t shift = std::max<int32_t>(std::bit_width(uint64_t(corner - start)), kVignettingTableBits) -
                          kVignettingTableBits;
    std::vector<uint16_t> gains(((corner - start) >> shift) + 1);
    for (size_t i = 0; i < gains.size(); ++i) {
        const double way = double((i << shift) + start) / corner;
        gains[i] =
            static_cast<uint16_t>(kFixedOne * std::pow(4, slope * (std::pow(way, power) - base)) + 0.5);
    }

    const Buffer<uint16_t> table = machine.TableFrom(gains);
    machine.Run<BrightenCorners>(window.pixels.Extent(), window,
                                 Vignetting{middleX, middleY, start, corner, shift, table.data()});
}

void CorrectAberration(const Window& window, Size picture, float red, float blue, Machine machine) {
    Aberration aberration{picture.width / 2, picture.height / 2, {}};
    // At least 1, so that a tiny picture does not divide by zero.
    const auto radius = static_cast<float>(std::max(std::hypot(aberration.middleX, aberration.middleY), 1.0));
    const auto growth = [&](float amount) {
        return IsSet(amount)
                   ? static_cast<float>(kAberrationOne * (double{kAberrationReach} / radius * amount))
                   : 0;
    };
    // The shift per pixel of distance from the middle. In 80 x 60 the radius is 50, so an amount
    // of 1 gives 0.12, or 3 pixels at a distance of 25. Blue is negated: equal amounts move the
    // two channels opposite ways.
    aberration.growth[kRedChannel] = growth(red);
    aberration.growth[kBlueChannel] = growth(-blue);
    Buffer<uint16_t> copy = machine.CopyOf(window.pixels);
    Window source = window;
    source.pixels.data = copy.data();
    machine.Run<ScaleChannels>(window.pixels.Extent(), source, window.pixels, aberration);
}

void RemoveBlooming(Pixels image, Machine machine) {
    std::vector<int32_t> weights;
    // Row by row, as a square around the pixel. The middle weighs kFixedOne and a direct neighbour
    // about 0.54 of that; the sum is not scaled to kFixedOne.
    for (int32_t j = -kBloomBlurReach; j <= kBloomBlurReach; ++j)
        for (int32_t i = -kBloomBlurReach; i <= kBloomBlurReach; ++i)
            weights.push_back(static_cast<int32_t>(
                std::exp(-(i * i + j * j) / (2 * kBloomSigma * kBloomSigma)) * kFixedOne + 0.5));
    const Buffer<int32_t> table = machine.TableFrom(weights);
    Buffer<uint8_t> masks = machine.Allocate<uint8_t>(2 * image.Count());
    const Mask mask{masks.data(), image.width, image.height, 1};
    const Mask beside{masks.data() + image.Count(), image.width, image.height, 1};
    Buffer<uint16_t> copy = machine.CopyOf(image);
    Pixels source = image;
    source.data = copy.data();

    // The mask spreads along one axis into the second plane and along the other back into the
    // first, so the marks end up in mask, which the last pass reads.
    machine.Run<MarkBlown>(image.Extent(), image, mask);
    machine.Run<SpreadMask>(image.Extent(), mask, beside, 1, 0);
    machine.Run<SpreadMask>(image.Extent(), beside, mask, 0, 1);
    machine.Run<SoftenColor>(image.Extent(), source, image, mask, table.data());
}

} // namespace raw
