/*
 * Finds normals without a square root: tables built at compile time hold the sine and cosine of
 * 256 slopes, and Normal looks them up by the ratio of the direction's shorter side to its longer
 * one, then sets the signs.
 */
#include "drw/geometry/normals.h"

#include <array>
#include <cmath>

namespace {

// The greatest n with n / 32768 <= part / sqrt(256^2 + i^2).
constexpr uint32_t Share(uint64_t part, uint64_t i) {
    // The condition holds for low and fails for high throughout; starting at 32769 leaves 32768, a
    // share of 1, within reach.
    uint64_t low = 0, high = 32769;
    while (high - low > 1) {
        const uint64_t middle = (low + high) / 2;
        (middle * middle * (65536 + i * i) <= (part * part << 30) ? low : high) = middle;
    }
    return static_cast<uint32_t>(low);
}

// Sine and cosine of the slopes i / 256, to 15 bits.
struct Slopes {
    std::array<double, 256> sine;
    std::array<double, 256> cosine;
};
constexpr Slopes kSlopes = [] {
    Slopes slopes = {};
    for (uint64_t i = 0; i < 256; i++) {
        slopes.sine[i] = Share(i, i) / 32768.0;
        slopes.cosine[i] = Share(256, i) / 32768.0;
    }
    return slopes;
}();

constexpr double kDiagonal = 0.7071068;

} // namespace

DrawPoint Normal(DrawPoint direction, double length) {
    const double across = std::abs(direction.x), down = std::abs(direction.y);
    // Equal sides would give slope 256, one past the tables, so they keep the diagonal.
    double x = kDiagonal, y = kDiagonal;
    if (across < down) {
        // The ratio is below 1, so the slope is at most 255: (3, 4) gives 192 and about (-0.8,
        // 0.6) times the length.
        const auto slope = static_cast<uint8_t>(256 * (across / down));
        x = kSlopes.cosine[slope];
        y = kSlopes.sine[slope];
    } else if (across > down) {
        const auto slope = static_cast<uint8_t>(256 * (down / across));
        x = kSlopes.sine[slope];
        y = kSlopes.cosine[slope];
    }
    return {length * (direction.y > 0 ? -x : x), length * (direction.x > 0 ? y : -y)};
}
