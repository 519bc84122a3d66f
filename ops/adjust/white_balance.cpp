// White balance for a light that is given, preset or estimated: a matrix on 8 bits of linear light.
#include "ops/adjust/adjust.h"
#include "ops/adjust/illuminants.h"
#include "ops/adjust/linear_light.h"
#include "ops/frame/color_models.h"
#include "ops/frame/operation.h"
#include "ops/frame/tables.h"
#include "platform/numbers.h"

using namespace ops;

namespace {

// From kWhiteBalanceDaylight on.
constexpr Illuminant kPresets[] = {{5500, 10}, {6500, 10}, {7500, 10}, {2850, 0}, {3800, 21}, {5500, 0}};

constexpr int32_t kPatchSide = 128;
constexpr double kLeastGreenRatio = 0.8,
                 kMostGreenRatio = 1.5; // to red and blue, in a patch that may be grey
constexpr int32_t kMatrixBits = 10;

// Samples a curve over 0 to 1 at the 256 byte values, rounded: decoding sRGB 128 gives light 55.
ByteTable ByteCurve(double (*curve)(double)) {
    return TableOf([&](int32_t value) { return 255 * curve(value / 255.0) + 0.5; });
}

// ---- The light

bool MayBeGrey(Rgb sums) {
    // A sum of zero is refused before it can divide, which also drops black patches. With green at
    // 100, red at 70 passes with 1.43 and red at 60 fails with 1.67.
    const auto isNear = [&](double other) {
        return other > 0 && sums.green / other > kLeastGreenRatio && sums.green / other < kMostGreenRatio;
    };
    return isNear(sums.red) && isNear(sums.blue);
}

// Makes the mean of the whole patches that may be grey grey.
Vector3 EstimateGreyGains(ZelLayer* layer, const ByteTable& decode) {
    const LayerReader source(layer);
    // The division drops the remainder, so only whole patches count: a width of 1000 is measured
    // up to 896, which is 7 patches. The strip beyond has no say in the estimate.
    const RECT area{0, 0, source.Bounds().right / kPatchSide * kPatchSide,
                    source.Bounds().bottom / kPatchSide * kPatchSide};
    const std::vector<RECT> patches = CellsOf(area, {kPatchSide, kPatchSide});
    std::vector<Rgb> sums(patches.size());
    // Each patch writes only its own slot of sums, so the order in which patches are done does not
    // matter. A sum reaches at most 128 * 128 * 255, about 4.2 million, and fits 32 bits.
    Spread(patches.size(), [&](int i) {
        Rgb sum{};
        source.Fetch(patches[i]).ForEachPixel([&](const uint8_t* pixel) {
            sum = {sum.red + decode[pixel[kRed]], sum.green + decode[pixel[kGreen]],
                   sum.blue + decode[pixel[kBlue]]};
        });
        sums[i] = sum;
    });
    // Has to wait until all sums are in, since it moves the slots. When no patch is left, the
    // gains are all 1.
    std::erase_if(sums, std::not_fn(MayBeGrey));
    if (sums.empty())
        return {1, 1, 1};
    Vector3 total{};
    for (const Rgb& sum : sums)
        total = {total[0] + sum.red, total[1] + sum.green, total[2] + sum.blue};
    // The strongest channel keeps a gain of 1 and the others are raised to it: totals of 200, 160
    // and 100 give 1, 1.25 and 2. No total is zero here, because MayBeGrey lets only positive sums
    // through.
    const double largest = std::ranges::max(total);
    return {largest / total[0], largest / total[1], largest / total[2]};
}

// Settles which light to correct for. Only the estimate looks at the pixels; an estimated tint
// below 0 is raised to 0, and a custom light is brought within its limits.
Illuminant LightOf(ZelLayer* layer, const WhiteBalanceParams& params, const ByteTable& decode) {
    switch (params.mode) {
    case kWhiteBalanceNeutral:
        return kNeutralLight;
    case kWhiteBalanceEstimated: {
        const Illuminant light = IlluminantOfGains(EstimateGreyGains(layer, decode));
        return {light.temperature, std::max(light.tint, 0)};
    }
    case kWhiteBalanceCustom:
        return Illuminant{params.temperature, params.tint}.Limited();
    }
    // The remaining modes index the presets directly, which relies on zopWhiteBalence having
    // checked the range of the mode.
    return kPresets[params.mode - kWhiteBalanceDaylight];
}

// ---- The pixels

// What each stored sample of red, green and blue adds to the three channels of the result.
using Contributions = std::array<std::array<Rgb, 256>, kChannels>;

// A sample counts only up to its clip level, but red and blue count whole for themselves.
Contributions ContributionsOf(const WhiteCorrection& correction, const ByteTable& decode) {
    Contributions contributions;
    for (int32_t column = 0; column < kChannels; ++column) {
        // A negative clip level counts as 0, so that channel then adds nothing to the others.
        const int32_t clipLevel = ToInt(255 * std::max(correction.clipLevels[column], 0.0));
        for (int32_t value = 0; value < 256; ++value) {
            const int32_t light = decode[value], clipped = std::min(light, clipLevel);
            const auto term = [&](int32_t row) {
                return ToInt(correction.matrix[row * kChannels + column] * (1 << kMatrixBits)) *
                       (row == column && row != kGreen ? light : clipped);
            };
            contributions[column][value] = {term(0), term(1), term(2)};
        }
    }
    return contributions;
}

void Correct(const Pixels& block, const Contributions& contributions, const ByteTable& encode) {
    // The shift takes the binary places off again, 153600 back to 150. The sum of three terms can
    // leave the range of a byte, so it is clamped before it serves as an index.
    const auto encoded = [&](int32_t sum) { return encode[Clamped(sum >> kMatrixBits)]; };
    block.ForEachPixel([&](uint8_t* pixel) {
        const Rgb a = contributions[0][pixel[kRed]], b = contributions[1][pixel[kGreen]],
                  c = contributions[2][pixel[kBlue]];
        Store(pixel, {encoded(a.red + b.red + c.red), encoded(a.green + b.green + c.green),
                      encoded(a.blue + b.blue + c.blue)});
    });
}

} // namespace

ZelLayer* zopWhiteBalence(ZelLayer* layer, const WhiteBalanceParams* params, FilterProgress*,
                          int32_t* error) {
    return Operation(error, [&] {
        Require(params && params->mode >= kWhiteBalanceNeutral && params->mode <= kWhiteBalanceCustom);
        CheckLayer(layer, kColor24);

        const ByteTable decode = ByteCurve(SrgbToLinear), encode = ByteCurve(LinearToSrgb);
        // The light is measured on the source before any pixel is changed, with the same decoding
        // as the correction uses.
        const Illuminant light = LightOf(layer, *params, decode);
        const Contributions contributions = ContributionsOf(CorrectionFor(light), decode);
        OwnedLayer result = MapPixels(
            layer, {}, [&](const Pixels& block) { Correct(block, contributions, encode); },
            EmptyCells::kCountAsBlack);
        // Optional, with room for two numbers. It tells the caller the light that was really used,
        // after estimating or limiting.
        if (params->result) {
            params->result[0] = light.temperature;
            params->result[1] = light.tint;
        }
        return result;
    });
}
