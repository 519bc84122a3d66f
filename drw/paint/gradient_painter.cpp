/*
 * Paints linear and radial gradients by looking colours up in a table of 256 entries. Prepare must
 * succeed first: it fills the table and sets up space_, which turns a pixel into a place whose x,
 * or distance, is the table position. ColorAt answers for a single pixel, while PaintSpan walks
 * along a row, adding a constant step instead of mapping each pixel anew. Padded linear gradients
 * and rows of one colour take a shorter way through PaintPadded and PaintConstant.
 */
#include "drw/paint/gradient_painter.h"

#include <algorithm>
#include <cmath>

namespace {

// Positions 0 and 255 of a linear gradient lie at -819.2 and 819.2.
constexpr double kLinearScale = 0.15563965;
// This is 819.2 * kLinearScale, so that x = -819.2 lands on position 0. The centre, rounded, falls
// on entry 128.
constexpr double kLinearMiddle = 127.50000128;
constexpr double kRadialScale = 0.3127793;

// Each number from 0 to 15 stands here once, so a channel whose low four bits are v is raised at v
// of every 16 pixels.
constexpr int32_t kDitherThresholds[4][4] = {{0, 8, 2, 10}, {12, 4, 14, 6}, {3, 11, 1, 9}, {15, 7, 13, 5}};

// Raises a channel by 16 where its low four bits exceed the threshold. At threshold 2 the value
// 100 (low bits 4) becomes 116; at threshold 8 it stays. From 239 on the sum would reach or pass
// 255, so it is capped.
int32_t DitherChannel(int32_t threshold, int32_t value) {
    if ((value & 15) <= threshold)
        return value;
    return value >= 239 ? 255 : value + 16;
}

// The color `step` / `steps` of the way from one stop to the next.
uint32_t Between(uint32_t from, uint32_t to, int32_t step, int32_t steps) {
    uint32_t color = 0;
    for (int i = 0; i < 4; i++) {
        // Signed, because a channel may fall from one stop to the next and the difference is then
        // negative.
        const int32_t start = Channel(from, i);
        color |= static_cast<uint32_t>(start + step * (Channel(to, i) - start) / steps) << (8 * i);
    }
    return color;
}

int64_t Square(int64_t value) {
    return value * value;
}

} // namespace

bool GradientPainter::Prepare(const DrawGradientBrush& brush, const DrawMatrix& toPixels) {
    linear_ = brush.type == kDrawLinearGradient;
    spread_ = brush.spread;
    // Reads linear_ and spread_, so both must be set before it.
    BuildTable(brush);
    if (!space_.Set(toPixels))
        return false;
    space_.Scale(linear_ ? kLinearScale : kRadialScale);
    if (linear_) {
        space_.Move(kLinearMiddle, 0);
    } else if (spread_ == kDrawSpreadPad) {
        // The focal point goes through space_ as scaled so far, which makes its distance
        // comparable with the radius of 256.
        PlaceFocus(brush.focalX - origin_.x, brush.focalY - origin_.y);
    }
    // The table holds a reflected gradient in its first half and the mirrored one in its second.
    if (spread_ == kDrawSpreadReflect)
        space_.Scale(0.5);
    return true;
}

void GradientPainter::BuildTable(const DrawGradientBrush& brush) {
    const bool reflect = spread_ == kDrawSpreadReflect;
    const int32_t last = reflect ? 127 : 255;
    const auto position = [&](uint32_t stop) {
        // Positions beyond 255 are capped, which keeps the writes below inside the table.
        return int32_t(std::min(brush.Stops()[stop].position, 255u));
    };
    const auto color = [&](uint32_t stop) {
        const uint32_t plain = brush.Stops()[stop].color;
        return brush.colorTransform ? Apply(*brush.colorTransform, plain) : plain;
    };

    // Entries up to the first stop keep its colour. The brush needs at least one stop, since stop
    // 0 is read unconditionally.
    colors_.fill(color(0));
    translucent_ = color(0) >> 24 < 255;
    for (uint32_t stop = 1; stop < brush.stopCount; stop++) {
        const uint32_t from = color(stop - 1);
        const uint32_t to = color(stop);
        if (to >> 24 < 255)
            translucent_ = true;
        const int32_t start = position(stop - 1);
        const int32_t end = position(stop);
        const int32_t first = reflect ? (start + 1) >> 1 : start + 1;
        // Stops that share a position, or run backwards, give no entries, so Between is not called
        // with zero steps. A reflected gradient has half as many entries, sampled at odd steps:
        // from 0 to 255 there are 128, at 1, 3, up to 255.
        const int32_t entries = (reflect ? ((end + 1) >> 1) - 1 : end) - first + 1;
        for (int32_t i = 0; i < entries; i++)
            colors_[first + i] = Between(from, to, reflect ? 2 * i + 1 : i + 1, end - start);
    }
    const int32_t end = position(brush.stopCount - 1);
    const int32_t rest = reflect ? end >> 1 : end;
    std::fill(colors_.begin() + rest, colors_.begin() + last + 1, color(brush.stopCount - 1));
    if (reflect)
        std::reverse_copy(colors_.begin(), colors_.begin() + 128, colors_.begin() + 128);
    // Converted last, so that the stops are mixed in the brush's own channels and painting needs
    // just a lookup.
    for (uint32_t& entry : colors_)
        entry = ForCanvas(entry);
}

void GradientPainter::PlaceFocus(double focalX, double focalY) {
    const DrawPoint focus = space_.At(focalX, focalY);
    // A focal point that rounds to the centre is treated as a plain radial gradient. This also
    // rules out a zero distance in the divisions below.
    if (FloorToInt(focus.x + 0.5) == 0 && FloorToInt(focus.y + 0.5) == 0)
        return;
    const double distance = std::hypot(focus.x, focus.y);
    if (!std::isfinite(distance))
        return;
    focal_ = true;
    // Held inside the circle of radius 256, so that 65536 - focus_ squared stays positive under
    // the root in RadialPosition.
    focus_ = std::max(FloorToInt(-distance), -255);
    const double x = focus.x / distance;
    const double y = focus.y / distance;
    // Turns the plane so that the focal point falls on the negative x axis, where RadialPosition
    // expects it.
    space_.Transform({-x, -y, 0, y, -x, 0});
}

int32_t GradientPainter::Index(int32_t position) const {
    // The mask also wraps negative positions: -1 becomes 255.
    return spread_ == kDrawSpreadPad ? std::clamp(position, 0, 255) : position & 255;
}

int32_t GradientPainter::RadialPosition(DrawPoint place) const {
    // Far enough out for every table, and small enough for its square.
    constexpr int32_t kFar = 1 << 30;
    const int64_t x = std::clamp(FloorToInt(place.x), -kFar, kFar);
    const int64_t y = std::clamp(FloorToInt(place.y), -kFar, kFar);
    if (!focal_)
        return static_cast<int32_t>(std::sqrt(static_cast<double>(Square(x) + Square(y))));

    // How far the pixel lies on the way from the focal point to the circle of radius 256.
    if (Square(x) + Square(y) >= Square(255))
        return 255;
    const int64_t fromFocus = x - focus_;
    const auto distance = static_cast<int32_t>(std::sqrt(static_cast<double>(Square(y) + Square(fromFocus))));
    if (distance <= 0)
        return 0;
    // Solves for the distance from the focal point through the pixel to the circle. With focus_ =
    // -126 and x = -191, y = 0, the pixel is 65 away; -126 + 256 makes 130 to the circle, and 65 *
    // 256 / 130 gives 128.
    auto toCircle = static_cast<int32_t>(-double(focus_) * fromFocus / distance);
    toCircle +=
        static_cast<int32_t>(std::sqrt(static_cast<double>(65536 - Square(focus_) + Square(toCircle))));
    return toCircle > 0 ? std::min(distance * 256 / toCircle, 255) : 255;
}

uint32_t GradientPainter::Dithered(uint32_t color, int32_t column, int32_t row) const {
    const int32_t threshold = kDitherThresholds[row & 3][column & 3];
    uint32_t dithered = color & 0xFF000000;
    for (int i = 0; i < 3; i++)
        dithered |= static_cast<uint32_t>(DitherChannel(threshold, Channel(color, i))) << (8 * i);
    return dithered;
}

uint32_t GradientPainter::ColorAt(int32_t column, int32_t row, bool dither) const {
    const DrawPoint place = space_.At(column, row);
    const int32_t position = linear_ ? FloorToInt(place.x + 0.5) : RadialPosition(place);
    const uint32_t color = colors_[Index(position)];
    return dither && type_ == CanvasType::Paint ? Dithered(color, column, row) : color;
}

void GradientPainter::PaintSpan(const DrawCanvasDesc& canvas, int32_t row, int32_t first, int32_t end) const {
    const DrawPoint step = space_.Step();
    if (linear_ && (spread_ == kDrawSpreadPad || step.x == 0))
        return PaintPadded(canvas, row, first, end);

    // Linear gradients that get here are repeated or reflected and are not dithered in spans,
    // though ColorAt would dither them on request.
    const bool dither = !linear_ && canvas.dither && type_ == CanvasType::Paint;
    uint32_t colors[kPixelChunk];
    DrawPoint place = space_.At(first, row);
    for (; first < end; first += kPixelChunk) {
        const int32_t count = std::min(end - first, kPixelChunk);
        for (int32_t i = 0; i < count; i++) {
            colors[i] = colors_[Index(linear_ ? FloorToInt(place.x + 0.5) : RadialPosition(place))];
            if (dither)
                colors[i] = Dithered(colors[i], first + i, row);
            place.x += step.x;
            place.y += step.y;
        }
        PaintColors(canvas, type_, row, first, count, colors, 1, MaskRule::Product);
    }
}

// One colour before the ramp, one after it, and the ramp between them.
void GradientPainter::PaintPadded(const DrawCanvasDesc& canvas, int32_t row, int32_t first,
                                  int32_t end) const {
    const double step = space_.Step().x;
    // The added half turns the later truncation into rounding, as in ColorAt.
    double position = space_.At(first, row).x + 0.5;
    if (step == 0)
        return PaintConstant(canvas, row, first, end, colors_[Index(FloorToInt(position))]);

    const uint32_t before = step > 0 ? colors_[0] : colors_[255];
    const uint32_t after = step > 0 ? colors_[255] : colors_[0];
    const double rampStart = step > 0 ? 0 : 255;
    const double rampEnd = 255 - rampStart;
    // The column after the one at which the position reaches `target`.
    const auto reach = [&](double target) {
        // Comparing with end before adding 1 keeps the result within the span and avoids overflow.
        // From position -2 at column 10 with step 0.5, 0 is reached at column 14, so the ramp
        // starts at 15.
        const int32_t column = ToInt((target - position) / step + first);
        return column < end ? column + 1 : end;
    };

    if (step > 0 ? position < rampStart : position > rampStart) {
        const int32_t stop = reach(rampStart);
        PaintConstant(canvas, row, first, stop, before);
        position += step * (stop - first);
        first = stop;
    }
    if (first < end && (step > 0 ? position < rampEnd : position > rampEnd)) {
        const int32_t stop = reach(rampEnd);
        const bool dither = canvas.dither && type_ == CanvasType::Paint;
        uint32_t colors[kPixelChunk];
        while (first < stop) {
            const int32_t count = std::min(stop - first, kPixelChunk);
            for (int32_t i = 0; i < count; i++) {
                // The clamp catches the drift of repeated additions at the ends of the ramp.
                colors[i] = colors_[std::clamp(ToInt(position), 0, 255)];
                if (dither)
                    colors[i] = Dithered(colors[i], first + i, row);
                position += step;
            }
            PaintColors(canvas, type_, row, first, count, colors, 1,
                        translucent_ ? MaskRule::Exact : MaskRule::Opaque);
            first += count;
        }
    }
    // A position that is not a number fails both comparisons above, so the whole span ends up
    // here.
    if (first < end)
        PaintConstant(canvas, row, first, end, after);
}

void GradientPainter::PaintConstant(const DrawCanvasDesc& canvas, int32_t row, int32_t first, int32_t end,
                                    uint32_t color) const {
    const int32_t alpha = Channel(color, 3);
    if (alpha == 0)
        return;
    const MaskRule rule = alpha == 255 ? MaskRule::Opaque : MaskRule::Exact;
    const bool pixels = type_ == CanvasType::Paint;
    // Without dithering or a mask the pixels are alike, so one call can cover the whole span.
    if (pixels && !canvas.dither && !canvas.paintingMask) {
        if (alpha == 255)
            return canvas.operations->write(canvas.At(first, row), end - first, color);
        return canvas.operations->blend(canvas.At(first, row), end - first, color, alpha);
    }
    // The dither pattern repeats every four columns, and a chunk is a multiple of that.
    uint32_t colors[kPixelChunk];
    for (int32_t i = 0; i < std::min(end - first, kPixelChunk); i++)
        colors[i] = pixels && canvas.dither ? Dithered(color, first + i, row) : color;
    for (; first < end; first += kPixelChunk)
        PaintColors(canvas, type_, row, first, std::min(end - first, kPixelChunk), colors, 1, rule);
}
