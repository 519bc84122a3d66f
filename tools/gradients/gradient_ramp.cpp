/*
 * Turns colour and alpha stops into one shade for each pixel of a gradient's way. The style copies
 * the stops out of the parameters and has to pass its own check before a ramp is built, because
 * the ramp reads the first and last colour stop unasked. The ramp starts out filled with the last
 * shade, then walks colour stops and alpha stops in two separate passes.
 */
#include "tools/gradients/gradient_ramp.h"

#include "ops/frame/colors.h"
#include "platform/drawing/drawing_objects.h"
#include "tools/base/blend_tables.h"

#include <cstdlib>

namespace tools {
namespace {

constexpr int32_t kWholeWay = 100, kFullTurn = 360;

// Clamps before it narrows, so a stop of 999 becomes kFullLevel and one of -9 becomes 0.
int32_t Level(int64_t value) {
    return static_cast<int32_t>(std::clamp<int64_t>(value, 0, kFullLevel));
}

ops::Rgb ColorOf(const GradientStop& stop) {
    return {Level(stop.red), Level(stop.green), Level(stop.blue)};
}

// An entry's place between two stops.
struct Step {
    int64_t index, count;

    // Rounds the same way up and down.
    int32_t Between(int32_t from, int32_t to) const {
        // The half is added to an unsigned distance. From 0 to 255 over 100 entries, entry 50
        // gives (12750 + 50) / 100 = 128 and entry 99 gives 252; the index never reaches the
        // count, so the second stop's own level is not reached here.
        const int64_t gone = (index * std::abs(to - from) + count / 2) / count;
        return Level(to >= from ? from + gone : from - gone);
    }
    int32_t PartOf(int32_t change) const {
        return static_cast<int32_t>((count / 2 + index * change) / count);
    }
};

ops::Rgb MixedByChannels(ops::Rgb from, ops::Rgb to, Step step) {
    return {step.Between(from.red, to.red), step.Between(from.green, to.green),
            step.Between(from.blue, to.blue)};
}

ops::Rgb MixedByHue(ops::Rgb fromColor, ops::Rgb toColor, Step step) {
    const ops::Hsv from = ops::RgbToHsv(fromColor), to = ops::RgbToHsv(toColor);
    // Blue to red is 0 - 240 + 360 = 120, so half way lies at 300, magenta. The sum below can pass
    // 360 and is handed on like that.
    const int32_t turn = to.hue - from.hue + (to.hue < from.hue ? kFullTurn : 0);
    return ops::HsvToRgb({from.hue + step.PartOf(turn),
                          Level(from.saturation + step.PartOf(to.saturation - from.saturation)),
                          Level(from.value + step.PartOf(to.value - from.value))});
}

// Calls set(shade, stop before, stop after, step) for as many shades as the stops span.
template <class Stop, class Set>
void ForSegments(std::vector<Shade>& shades, const std::vector<Stop>& stops, Set set) {
    auto shade = shades.begin();
    for (size_t k = 0; k + 1 < stops.size(); k++) {
        // In 64 bits, since two positions can lie further apart than 32 bits hold.
        const int64_t span = std::abs(int64_t{stops[k + 1].position} - stops[k].position);
        const int64_t count = (std::ssize(shades) * span + kWholeWay / 2) / kWholeWay;
        // Rounded counts can add up to more than the way: stops at 0, 50 and 100 ask for 3 and 3
        // of 5 shades, and the second pair gets 2. A count of 0 makes no Step, so none divides by
        // it.
        for (int64_t index = 0; index < count && shade != shades.end(); index++)
            set(*shade++, stops[k], stops[k + 1], Step{index, count});
    }
}

} // namespace

GradientStyle::GradientStyle(const GradientParams& params)
    : type(params.type), repeats(params.repeats), opacity(params.opacity), colorMode(params.colorMode) {
    if (params.stops && params.stopCount > 0)
        stops.assign(params.stops, params.stops + params.stopCount);
    if (params.hasAlpha && params.alphaStops && params.alphaStopCount > 0)
        alphaStops.assign(params.alphaStops, params.alphaStops + params.alphaStopCount);
}

bool GradientStyle::IsValid() const {
    return !stops.empty() && (colorMode == GradientColorMode::kRgb || colorMode == GradientColorMode::kHsv);
}

GradientRamp::GradientRamp(const GradientStyle& style, int32_t length) {
    const auto setAlpha = [&](Shade& shade, int32_t alpha) {
        shade.alpha = static_cast<uint8_t>(ProductTable(LevelOfPercent(style.opacity), Level(alpha)));
    };
    const auto setColor = [](Shade& shade, ops::Rgb color) {
        ops::Store(shade.color.data(), color);
        shade.grey = static_cast<uint8_t>(LumaOfColor(RGB(color.red, color.green, color.blue)));
    };
    setColor(first_, ColorOf(style.stops.front()));
    setColor(last_, ColorOf(style.stops.back()));
    setAlpha(first_, style.alphaStops.empty() ? kFullLevel : style.alphaStops.front().alpha);
    setAlpha(last_, style.alphaStops.empty() ? kFullLevel : style.alphaStops.back().alpha);

    // Shades that no segment reaches keep this value. With a single stop, or without alpha stops,
    // that is the colour or the alpha of them all.
    shades_.assign(length, last_);
    const auto mixed = style.colorMode == GradientColorMode::kHsv ? MixedByHue : MixedByChannels;
    ForSegments(shades_, style.stops, [&](Shade& shade, const auto& from, const auto& to, Step step) {
        setColor(shade, mixed(ColorOf(from), ColorOf(to), step));
    });
    ForSegments(shades_, style.alphaStops, [&](Shade& shade, const auto& from, const auto& to, Step step) {
        setAlpha(shade, step.Between(Level(from.alpha), Level(to.alpha)));
    });
}

} // namespace tools
