// Private: the integer colour arithmetic in whose units all thresholds are stated.
#pragma once

#include <algorithm>
#include <array>
#include <cstdint>
#include <cstdlib>
#include <optional>

namespace redeye {

struct Rgb {
    int red, green, blue;
};

// Chroma is signed.
struct Ycc {
    int y, cb, cr;
};

constexpr int kNeutral = 128; // a byte of no chroma, or of no redness

constexpr int ToByte(int value) {
    return std::clamp(value, 0, 255);
}

// Chroma from -127 to 128.
constexpr Ycc ExactYccOf(Rgb c) {
    return {(306 * c.red + 601 * c.green + 117 * c.blue + 512) >> 10,
            (2048 * c.blue - 1357 * c.green - 691 * c.red + 2048) >> 12,
            (2048 * c.red - 1715 * c.green - 333 * c.blue + 2048) >> 12};
}

// Chroma that fits a byte.
constexpr Ycc YccOf(Rgb color) {
    const Ycc c = ExactYccOf(color);
    return {c.y, std::min(c.cb, 127), std::min(c.cr, 127)};
}

constexpr int RednessByte(Rgb color) {
    const Ycc c = YccOf(color);
    return ToByte(c.cr * 128 / (c.y + 1) + kNeutral);
}

inline constexpr auto kReciprocalTable = [] {
    std::array<uint16_t, 256> table{};
    for (int i = 0; i < 256; ++i)
        table[i] = static_cast<uint16_t>(32768 / (i + 1));
    return table;
}();

// About 256 Cr / Y, below 0 for what is the opposite of red.
constexpr int SignedRednessLevel(Ycc c) {
    return std::min(c.cr * kReciprocalTable[c.y] >> 7, 255);
}

constexpr int RednessLevel(Ycc c) {
    return std::max(SignedRednessLevel(c), 0);
}

// Whether Cr outweighs Cb, of either sign, by more than cbWeight : crWeight.
constexpr bool LeansToRed(Ycc c, int cbWeight, int crWeight) {
    return cbWeight * (c.cb < 0 ? -c.cb : c.cb) < crWeight * c.cr;
}

// Within so much luma, and nearly of the same chroma.
inline bool IsAlike(Ycc a, Ycc b, int luma) {
    constexpr int kChroma = 5;
    return std::abs(a.y - b.y) <= luma && std::abs(a.cb - b.cb) <= kChroma &&
           std::abs(a.cr - b.cr) <= kChroma;
}
constexpr int kNearLuma = 7, kFarLuma = 15;

// Of a colour whose strongest channel is red.
struct RedTone {
    int hue;        // degrees; pure red is 180
    int saturation; // percent

    // Nothing for other colours, and for very dark ones.
    static std::optional<RedTone> Of(Rgb c) {
        constexpr int kLeastRed = 40;
        if (c.green >= c.red || c.blue >= c.red || c.red <= kLeastRed)
            return std::nullopt;
        const int spread = c.red - std::min(c.green, c.blue);
        return RedTone{(c.green - c.blue) * 60 / spread + 180, spread * 100 / c.red};
    }

    bool IsOfPupil() const { return hue > 135 && hue < 198 && saturation > 20; }
    // Towards orange it takes more redness.
    bool IsRedEnough(int level) const { return hue <= 190 || level >= 32; }
    // The darker, the purer.
    bool IsPureEnough(int y) const {
        return (y >= 80 || saturation > 34) && (y >= 64 || saturation >= 40) &&
               (y >= 48 || saturation > 44) && (y >= 32 || saturation >= 50);
    }
};

// Green, blue or strongly yellow: no face has it near an eye.
constexpr bool IsColorful(Ycc c) {
    const bool isGreen = c.cr < 0 && (c.cb + 6 * c.cr < -10 || 100 * c.cr < -15 * c.y || 10 * c.cb < -c.y);
    const bool isBlue = c.cb > 5 && -15 * c.cr < 10 * c.cb && 15 * c.cr < 10 * c.cb && 20 * c.y < 100 * c.cb;
    const bool isYellow = 100 * c.cb < -30 * c.y && 10 * c.cb < -15 * c.cr;
    return c.y > 32 && c.y < 200 && (isGreen || isBlue || isYellow);
}

constexpr bool IsDarkNeutral(Ycc c) {
    return c.y < 48 && c.cr > -5 && c.cr < 5 && c.cb > -5 && c.cb < 5;
}

// Red of any kind, and redder than the threshold.
inline bool IsRedAbove(Ycc c, int threshold) {
    return c.cr > std::abs(c.cb) && c.y > 24 && RednessLevel(c) > threshold;
}

} // namespace redeye
