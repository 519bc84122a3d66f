/*
 * Paints a gradient from one point towards another into a layer, row by row. `Begin` rejects
 * styles and distances the shapes can't work with, and picks the class for the shape. Each class
 * prepares its ramps once, and its `ShadeAt` maps an offset from the start to an entry of them.
 * `Render` asks for that shade pixel by pixel and blends it with what is there, along with the
 * coverage if the row has a mask.
 */
#include "tools/gradients/gradient_fill.h"

#include "platform/numbers.h"
#include "tools/base/blend_tables.h"

#include <cmath>

namespace tools {
namespace {

constexpr int32_t kRepeats = 100;

int32_t RoundsOf(const GradientStyle& style) {
    return style.repeats ? kRepeats : 1;
}

class LinearGradientFill : public GradientFill {
public:
    LinearGradientFill(const GradientStyle& style, POINT start, SIZE way)
        : GradientFill(start), way_(way), length_(std::lround(std::hypot(way.cx, way.cy))),
          rounds_(RoundsOf(style)), ramp_(style, static_cast<int32_t>(length_)) {}

private:
    // The product is the distance along the way times its length, and half a length added before
    // dividing rounds it. For a way of (30, 40) the length is 50, and the pixel at (15, 20) gives
    // 1250 and so step 25. Pixels behind the start, or level with it, get the shade before the
    // first round.
    const Shade& ShadeAt(int64_t x, int64_t y) const override {
        const int64_t product = x * way_.cx + y * way_.cy;
        if (product < 1)
            return ramp_.After(0);
        const int64_t along = (length_ / 2 + product) / length_;
        return along < rounds_ * length_ ? ramp_.At(static_cast<int32_t>(along)) : ramp_.After(rounds_);
    }

    const SIZE way_;
    const int64_t length_;
    const int32_t rounds_;
    const GradientRamp ramp_;
};

class RadialGradientFill : public GradientFill {
public:
    // `height_` is widened against the `width_` already set, and the rounds and the ramp use both,
    // so the order of the members matters.
    RadialGradientFill(const GradientStyle& style, POINT start, SIZE radii)
        : GradientFill(start), width_(Widened(radii.cx, radii.cy)), height_(Widened(radii.cy, width_)),
          rounds_(Capped(RoundsOf(style), std::max(width_, height_))),
          ramp_(style, static_cast<int32_t>(std::max(width_, height_))) {
        const double ratio = static_cast<double>(std::min(width_, height_)) / std::max(width_, height_);
        flatness_ = static_cast<int64_t>(kFlatnessOne * (ratio * ratio));
    }

private:
    static constexpr int64_t kMostRatio = 10;
    static constexpr int64_t kMostReach = 40000; // pixels of all rounds together
    static constexpr int32_t kFarthest = 15000;  // pixels from the middle that are inside
    static constexpr int64_t kFlatnessOne = 1024;

    // A radius is kept near a tenth of the other at least.
    static int64_t Widened(int64_t radius, int64_t other) {
        const int64_t most = kMostRatio * radius;
        return other > most ? radius * ((most / 2 + other) / most) : radius;
    }
    // 100 rounds of radius 1000 would reach 100000 pixels, so they are cut to 40. One round is
    // always left.
    static int32_t Capped(int32_t rounds, int64_t radius) {
        if (rounds * radius <= kMostReach)
            return rounds;
        return std::max(static_cast<int32_t>((radius / 2 + kMostReach) / radius), 1);
    }

    bool IsOutside(int64_t x, int64_t y) const {
        // Settles far pixels cheaply before anything is squared.
        if (x > rounds_ * width_ || y > rounds_ * height_)
            return true;
        const int64_t limit = rounds_ * width_ * rounds_ * width_;
        if (width_ == height_)
            return x * x + y * y >= limit;
        // Scales y to the width. With radii 100 and 50, y = 30 counts as 60, so in a single round
        // x is outside from 80 on; the rim itself is outside.
        const double stretched = static_cast<double>(y * y) * (width_ * width_) / (height_ * height_);
        return x * x >= static_cast<int64_t>(limit - (stretched + 0.5));
    }

    const Shade& ShadeAt(int64_t x, int64_t y) const override {
        if (IsOutside(std::abs(x), std::abs(y)))
            return ramp_.After(rounds_);
        // Distances are measured in pixels of the longer radius, for which the ramp was made. With
        // radii 100 and 50 the flatness is 256, and 50 along the shorter axis gives 2500 x 1024 /
        // 256 = 10000, a distance of 100.
        const auto [longer, shorter] = width_ < height_ ? std::pair{y, x} : std::pair{x, y};
        const int64_t square =
            longer * longer + (shorter * shorter * kFlatnessOne + flatness_ / 2) / flatness_;
        const int32_t distance = ToInt(std::sqrt(square + 0.5));
        return distance < kFarthest ? ramp_.At(distance) : ramp_.After(rounds_);
    }

    const int64_t width_, height_; // radii
    const int32_t rounds_;
    const GradientRamp ramp_;
    int64_t flatness_; // the square of the shorter radius over that of the longer
};

class RectGradientFill : public GradientFill {
public:
    RectGradientFill(const GradientStyle& style, POINT start, SIZE half)
        : GradientFill(start), half_(half), rounds_(RoundsOf(style)), across_(style, half.cx),
          down_(style, half.cy) {}

private:
    const Shade& ShadeAt(int64_t dx, int64_t dy) const override {
        const auto x = static_cast<int32_t>(std::abs(dx)), y = static_cast<int32_t>(std::abs(dy));
        // The diagonals of the rectangle part the two ramps. With halves of 40 and 20, (30, 5)
        // compares 600 with 200 and takes entry 30 across, while (10, 15) compares 200 with 600
        // and takes entry 15 down.
        const bool isAcross = int64_t{x} * half_.cy > int64_t{y} * half_.cx;
        const auto [round, entry] = isAcross ? std::div(x, half_.cx) : std::div(y, half_.cy);
        return round < rounds_ ? (isAcross ? across_ : down_).At(round, entry) : across_.After(rounds_);
    }

    const SIZE half_;
    const int32_t rounds_;
    const GradientRamp across_, down_;
};

} // namespace

std::unique_ptr<GradientFill> GradientFill::Begin(const GradientStyle& style, POINT start, POINT end) {
    const SIZE way = {end.x - start.x, end.y - start.y}, extent = {std::abs(way.cx), std::abs(way.cy)};
    // These conditions keep lengths and radii that are divided by above 0. A circle or square
    // takes the extent as it is, so unequal sides give an ellipse or a rectangle.
    const bool isLong = std::max(extent.cx, extent.cy) > 1, hasArea = extent.cx > 0 && extent.cy > 0;
    if (!style.IsValid())
        return nullptr;
    switch (style.type) {
    case GradientType::kLinear:
        return isLong ? std::make_unique<LinearGradientFill>(style, start, way) : nullptr;
    case GradientType::kCircle:
    case GradientType::kEllipse:
        return isLong && hasArea ? std::make_unique<RadialGradientFill>(style, start, extent) : nullptr;
    case GradientType::kSquare:
    case GradientType::kRectangle:
        return hasArea ? std::make_unique<RectGradientFill>(style, start, extent) : nullptr;
    }
    return nullptr;
}

bool GradientFill::Render(ZelLayer* layer, ZelLayer* selection, bool keepsCoverage) const {
    return PaintRows(layer, RectOf(layer), selection,
                     [&](const PaintedRow& row) { RenderRow(row, keepsCoverage); });
}

void GradientFill::RenderRow(const PaintedRow& row, bool keepsCoverage) const {
    uint8_t* sample = row.pixels;
    for (int32_t i = 0; i < row.length; i++) {
        const Shade& shade = ShadeAt(int64_t{row.start.x} + i - start_.x, int64_t{row.start.y} - start_.y);
        const uint8_t* color = row.pixelSize == 1 ? &shade.grey : shade.color.data();
        // The shade's part in the united coverage is its weight. Over an empty mask it is 256 and
        // replaces the old colour outright; with mask and alpha both 128 the union is about 192
        // and the weight about two thirds. Where both are 0, nothing is divided.
        const int32_t coverage = row.mask ? UnionTable(row.mask[i], shade.alpha) : kFullLevel;
        const int32_t weight = coverage ? shade.alpha * 256 / coverage : 0;
        for (int32_t channel = 0; channel < row.pixelSize; channel++, sample++)
            *sample += (color[channel] - *sample) * weight >> 8;
        // A pixel outside the stencil loses its coverage even with `keepsCoverage`.
        if (row.mask && row.stencil && !row.stencil[i])
            row.mask[i] = 0;
        else if (row.mask && !keepsCoverage)
            row.mask[i] = static_cast<uint8_t>(coverage);
    }
}

} // namespace tools
