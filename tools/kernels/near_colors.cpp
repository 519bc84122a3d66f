// Recolouring by the distance from a key colour in the solid of hue, saturation and value.
#include "tools/kernels/recoloring.h"

#include <array>
#include <cmath>

namespace tools {
namespace {

constexpr int32_t kFullTurn = 360;
constexpr int kSaturationBits = 12, kIndexBits = 14, kWeightBits = 16;

// 255 / level.
constexpr auto kHsvRecipTable = [] {
    // Entry 0 stays 0, so black gets no saturation and a grey no hue offset, without a division by
    // zero. The others are rounded: level 100 gives 1044530 / 100 = 10445, or 2.55 with 12 bits.
    std::array<int32_t, 256> table = {};
    for (int32_t level = 1; level < 256; level++)
        table[level] = ((255 << kSaturationBits) + level / 2) / level;
    return table;
}();

struct Hsv {
    int32_t hue;               // 0 to 360
    int32_t saturation, value; // 0 to 255
};

// The smallest channel picks a third of the circle, and the difference of the other two moves the
// hue up to 60 degrees either way from its middle. A grey takes the first case and gets hue 180
// with saturation 0.
Hsv RgbToHsvInt(KernelPixel pixel) {
    const int32_t red = pixel.red, green = pixel.green, blue = pixel.blue;
    const int32_t most = std::max({red, green, blue}), least = std::min({red, green, blue});
    const auto degrees = [&](int32_t difference) {
        // The shift rounds down, so a difference of 255 gives 59 and one of -255 gives -60. Pure
        // red therefore has hue 300 + 60 = 360, not 0.
        return difference * kHsvRecipTable[most - least] * 15 >> 18; // 60 degrees for the whole range
    };
    const int32_t hue = least == red     ? 180 - degrees(green - blue)
                        : least == green ? 300 - degrees(blue - red)
                                         : 60 - degrees(red - green);
    return {hue, kHsvRecipTable[most] * (most - least) >> kSaturationBits, most};
}

KernelPixel HsvToRgbFloat(float hue, float saturation, float value) {
    constexpr float kPerLevel = 0.003921569f, kSextantsPerDegree = 0.016666668f;
    // Brings back a hue that is at most one turn off, which covers 0 to 360 with a shift of up to
    // 180 either way.
    hue += hue < 0 ? kFullTurn : hue >= kFullTurn ? -kFullTurn : 0;
    value = std::clamp(value, 0.0f, 255.0f);
    const float chroma = std::clamp(saturation * kPerLevel, 0.0f, 1.0f) * value;
    const float sextants = hue * kSextantsPerDegree;
    const auto sextant = static_cast<int32_t>(sextants);
    const float within = (sextants - static_cast<float>(sextant)) * chroma;
    const auto most = static_cast<uint8_t>(value), least = static_cast<uint8_t>(value - chroma);
    // Between two corners of the hue circle one channel climbs or falls. Hue 30 with saturation
    // 255 and value 200 is half a sextant in: red 200, green 100, blue 0.
    const auto rising = static_cast<uint8_t>(value - chroma + within);
    const auto falling = static_cast<uint8_t>(value - within);
    const KernelPixel colors[] = {{least, rising, most},  {least, most, falling}, {rising, most, least},
                                  {most, falling, least}, {most, least, rising},  {falling, least, most}};
    // A hue still outside the circle after the one turn gives a grey of the least channel.
    return sextant >= 0 && sextant < std::ssize(colors) ? colors[sextant] : KernelPixel{least, least, least};
}

// How far colours are from the key, as an index from 0 to `count`, which stands for all beyond reach.
class ColorDistance {
public:
    // `count` must be above 0, as the reciprocal divides by it; the callers pass their limit plus
    // one.
    ColorDistance(KernelPixel key, int32_t count)
        : count(count), reciprocal((1 << kIndexBits) / count), key_(RgbToHsvInt(key)) {
        constexpr double kDarkFalloff = -0.005;
        constexpr float kRadiansPerDegree = 0.017453292f;
        for (int32_t level = 0; level < std::ssize(darkWeights_); level++) {
            // The weight falls from 256 at black to 155 at level 10 and to 0 from level 34 on, so
            // brighter colours keep their saturation as radius.
            const double power = static_cast<float>(level * level * kDarkFalloff);
            darkWeights_[level] = static_cast<int32_t>(256 * std::exp(power));
        }
        // Includes 360, because two hues can be a full turn apart.
        for (int32_t degrees = 0; degrees <= kFullTurn; degrees++) {
            const double angle = static_cast<float>(degrees) * kRadiansPerDegree;
            cosines_[degrees] = static_cast<int32_t>((2 << kIndexBits) * std::cos(angle));
        }
        // Comes after the weights, which RadiusOf reads.
        keyRadius_ = RadiusOf(key_);
    }

    // Squared distance by the law of cosines: height and two radii, with the angle between the
    // hues. A quarter of it is compared with count * count, so the limit applies to half the
    // distance.
    int32_t IndexOf(const Hsv& color) const {
        const int32_t radius = RadiusOf(color), height = color.value - key_.value;
        // The largest product, 32768 * 255 * 255 = 2130739200, just fits into 32 bits. Another bit
        // in the cosines would overflow.
        const int32_t across = cosines_[std::abs(color.hue - key_.hue)] * radius * keyRadius_ >> kIndexBits;
        const uint32_t square =
            static_cast<uint32_t>(height * height + radius * radius + keyRadius_ * keyRadius_ - across) >> 2;
        // The index is about square / count and so grows with the square of the distance. For a
        // count of 41, a square of 1680 gives 1680 * 399 >> 14 = 40, the last index within reach.
        return square < static_cast<uint32_t>(count * count) ? square * reciprocal >> kIndexBits : count;
    }

    const int32_t count;
    const int32_t reciprocal;

private:
    // Dark colours are drawn to the grey axis, so that the solid is a cone near black.
    int32_t RadiusOf(const Hsv& color) const {
        // The result lies between saturation and value. A value of 5 with saturation 255 has
        // weight 225 and gets 255 - 220 = 35.
        return color.saturation + (darkWeights_[color.value] * (color.value - color.saturation) >> 8);
    }

    const Hsv key_;
    int32_t keyRadius_;
    std::array<int32_t, 256> darkWeights_;
    std::array<int32_t, kFullTurn + 1> cosines_; // twice, with kIndexBits
};

// Weights that fall smoothly from all to nothing over `count` entries.
std::array<int32_t, 256> NearColorFalloff(int32_t count) {
    // Scale and offset stretch exp(-x * x * x) so that it runs from 1 at x = 0 to 0 at x = 1; half
    // way it is still about 0.81.
    const double atEnd = std::exp(-1.0), exactScale = 1 / (1 - atEnd);
    const auto scale = static_cast<float>(exactScale), offset = static_cast<float>(-atEnd * exactScale);
    const float step = 1.0f / static_cast<float>(count);
    std::array<int32_t, 256> weights = {};
    float x = 0;
    for (int32_t i = 0; i < std::min<int32_t>(count, weights.size()); i++, x += step) {
        const double power = static_cast<float>(-double{x} * x * x);
        weights[i] = static_cast<int32_t>((1 << kWeightBits) * (std::exp(power) * scale + offset));
    }
    return weights;
}

// With a weight from 0 to 1 << bits a channel stays between its old and new level, so the cast
// loses nothing. The shift rounds down, also for negative steps.
KernelPixel MovedTowards(KernelPixel pixel, KernelPixel goal, int32_t weight, int bits) {
    const auto moved = [&](int32_t from, int32_t to) {
        return static_cast<uint8_t>(from + ((to - from) * weight >> bits));
    };
    return {moved(pixel.blue, goal.blue), moved(pixel.green, goal.green), moved(pixel.red, goal.red)};
}

} // namespace

void ShiftNearColor(const KernelImage& source, const KernelImage& destination,
                    const ColorSimilarityParams& params) {
    constexpr double kLevelsPerPercent = 2.55f;
    // The extra one lets a tolerance of 0 still reach the key colour itself.
    const ColorDistance distance({params.blue, params.green, params.red}, params.tolerance + 1);
    const auto weights = NearColorFalloff(distance.count);
    // Cut off towards zero: 100 percent become 254 levels and 10 percent 25.
    const auto moreSaturation = static_cast<int32_t>(params.saturation * kLevelsPerPercent);
    const auto moreValue = static_cast<int32_t>(params.value * kLevelsPerPercent);
    RecolorPixels(source, destination, [&](KernelPixel pixel) {
        const Hsv color = RgbToHsvInt(pixel);
        const int32_t index = distance.IndexOf(color);
        // Returns before the table is read, as index `count` has no weight of its own.
        if (index >= distance.count)
            return pixel;
        const int32_t weight = weights[index];
        // The hue turns by the full shift, while saturation and value are weighted here and again
        // in the blend below. Grey keeps saturation 0, since its hue means nothing.
        const KernelPixel shifted =
            HsvToRgbFloat(color.hue + params.hueShift,
                          color.saturation ? color.saturation + (weight * moreSaturation >> kWeightBits) : 0,
                          color.value + (weight * moreValue >> kWeightBits));
        // For a key of grey 96 and a value of 10 percent, weight 65535 makes the goal 96 + 24 =
        // 120 and the pixel 96 + 23 = 119.
        return MovedTowards(pixel, shifted, weight, kWeightBits);
    });
}

void KeepNearColor(const KernelImage& source, const KernelImage& destination,
                   const ColorSimilarityLumaParams& params) {
    const ColorDistance distance({params.blue, params.green, params.red}, params.radius + 1);
    RecolorPixels(source, destination, [&](KernelPixel pixel) {
        // The shares add up to 255, not 256, so white becomes 254.
        const auto luma = static_cast<uint8_t>((76 * pixel.red + 151 * pixel.green + 28 * pixel.blue) >> 8);
        const KernelPixel grey = {luma, luma, luma};
        const int32_t index = distance.IndexOf(RgbToHsvInt(pixel));
        // The weight grows evenly with the index, from none at the key. For a radius of 100, index
        // 50 gives 50 * 162 = 8100 of 16384, about half way to grey.
        return index < distance.count ? MovedTowards(pixel, grey, index * distance.reciprocal, kIndexBits)
                                      : grey;
    });
}

} // namespace tools
