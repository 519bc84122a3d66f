// Private: the colours of a gradient, one for each pixel of its way.
#pragma once

#include "tools/gradients/gradients.h"

#include <array>
#include <vector>

namespace tools {

// GradientParams with stops of their own.
struct GradientStyle {
    GradientStyle() = default;
    explicit GradientStyle(const GradientParams& params);

    // It has a stop and a known colour mode.
    bool IsValid() const;

    GradientType type = GradientType::kLinear;
    bool repeats = false;
    int32_t opacity = 0;
    GradientColorMode colorMode = GradientColorMode::kRgb;
    std::vector<GradientStop> stops;
    std::vector<AlphaStop> alphaStops;
};

struct Shade {
    std::array<uint8_t, 3> color; // blue, green, red
    uint8_t grey;                 // its brightness
    uint8_t alpha;                // with the opacity in it
};

class GradientRamp {
public:
    // The style is valid and the length above 0.
    GradientRamp(const GradientStyle& style, int32_t length);

    // Every other round runs backwards.
    const Shade& At(int32_t round, int32_t entry) const {
        return shades_[round % 2 ? shades_.size() - entry - 1 : entry];
    }
    const Shade& At(int32_t distance) const {
        const auto length = static_cast<int32_t>(shades_.size());
        return At(distance / length, distance % length);
    }
    // Where so many whole rounds end.
    const Shade& After(int32_t rounds) const { return rounds % 2 ? last_ : first_; }

private:
    Shade first_, last_;
    std::vector<Shade> shades_;
};

} // namespace tools
