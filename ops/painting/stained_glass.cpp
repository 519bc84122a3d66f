// A leaded window: panes of one colour each, a glow in the middle, and smooth leads between the panes.
#include "ops/frame/effects.h"
#include "ops/painting/glass_window.h"
#include "ops/painting/painting.h"
#include "platform/drawing/drawing_objects.h"

#include <array>
#include <cmath>
#include <ctime>

using namespace ops;

namespace {

using Color = std::array<uint8_t, kChannels>;

// ---- Panes

void FillTriangle(const Pixels& block, const Triangle& triangle, const Color& color) {
    // Sorted by height, the triangle has one long side from top to bottom and two short ones that
    // meet at the middle corner. A row is filled from the long side to the short side at its
    // height, both ends included, so panes with a common edge overlap there instead of leaving a
    // gap.
    std::array corners{triangle.a, triangle.b, triangle.c};
    std::ranges::sort(corners, {}, &POINT::y);
    const POINT top = corners[0], middle = corners[1], bottom = corners[2];
    for (int32_t y = std::max(top.y, block.rect.top); y <= bottom.y && y < block.rect.bottom; ++y) {
        // Where a side crosses row y. A level side has no single crossing, and its first corner is
        // taken, which also avoids a division by zero.
        const auto crossing = [&](POINT upper, POINT lower) {
            return upper.y == lower.y
                       ? upper.x
                       : static_cast<LONG>(upper.x +
                                           double(y - upper.y) * (lower.x - upper.x) / (lower.y - upper.y));
        };
        const auto [left, right] = std::minmax(
            {crossing(top, bottom), y < middle.y ? crossing(top, middle) : crossing(middle, bottom)});
        for (int32_t x = std::max(left, block.rect.left); x <= right && x < block.rect.right; ++x)
            CopyPixel(color.data(), block.At(x, y), kChannels);
    }
}

void FillPanes(const Pixels& block, const LayerReader& source, const GlassWindow& window) {
    const PixelBuffer around =
        source.Fetch(Intersect(Inflated(block.rect, window.Reach(), window.Reach()), source.Bounds()));
    block.CopyFrom(around); // shows where the triangles leave a pixel between them

    // The slots start black and carry over from pane to pane. A pane must not have more than
    // kMostPaneSamples samples.
    Color slots[kMostPaneSamples] = {}; // a place outside the layer repeats what its slot held
    const auto meets = [&](const Triangle& t) {
        return !IsEmpty(Intersect(Unite(RectSpanning(t.a, t.b), RectSpanning(t.b, t.c)), block.rect));
    };
    window.ForPanes(block.rect, [&](auto samples, auto shape) {
        // Spares the sampling of panes whose triangles all miss the block. The test goes by
        // bounding boxes, so it may let a near miss through, which FillTriangle then clips.
        if (window.Reach() && std::ranges::none_of(shape, meets))
            return;
        int32_t sums[kChannels] = {};
        Color* slot = slots;
        for (POINT place : samples) {
            // Most of the cost is saved by the pixels fetched in advance. A sample beyond them but
            // still in the layer is fetched singly.
            if (Contains(around.rect, place))
                CopyPixel(around.At(place.x, place.y), slot->data(), kChannels);
            else if (Contains(source.Bounds(), place))
                CopyPixel(source.Fetch(RectAt(place, {1, 1})).data, slot->data(), kChannels);
            for (int32_t i = 0; i < kChannels; ++i)
                sums[i] += (*slot)[i];
            ++slot;
        }
        Color mean;
        for (int32_t i = 0; i < kChannels; ++i)
            mean[i] = static_cast<uint8_t>(sums[i] / samples.size());
        for (const Triangle& triangle : shape)
            FillTriangle(block, triangle, mean);
    });
}

// ---- Light. It falls off with the distance as a regular octagon measures it.

void AddLight(const Pixels& block, const RECT& bounds, int32_t light) {
    const double steep = std::sqrt(1.171572875251246), flat = std::sqrt(6.828427124745731);
    // The glow at the centre: light 10 gives 255, light 3 gives 76.
    const int32_t reach = std::min(bounds.right, bounds.bottom) / 2, full = light * 255 / 10;
    const POINT centre{bounds.right / 2, bounds.bottom / 2};
    const double radius = reach / steep;
    // The rows and columns exactly reach away are left out, as the glow has fallen to 0 there.
    const RECT lit = Intersect(
        block.rect, {centre.x - reach + 1, centre.y - reach + 1, centre.x + reach, centre.y + reach});
    for (int32_t y = lit.top; y < lit.bottom; ++y)
        for (int32_t x = lit.left; x < lit.right; ++x) {
            const int32_t t = std::abs(x - centre.x), u = std::abs(y - centre.y);
            // Both cases are one formula with t and u exchanged, so they agree where t equals u
            // and no seam shows. Straight up or sideways, distance / radius is simply the offset
            // over reach.
            const double distance = t < u ? (0.41421356237 * t + u) / steep : (2.414213562373 * t + u) / flat;
            if (distance > radius)
                continue;
            const auto glow = static_cast<int32_t>((1 - distance / radius) * full);
            for (uint8_t& sample : std::span(block.At(x, y), kChannels))
                sample = Clamped(sample + glow);
        }
}

// ---- Leads

// How much of a pixel a line covers, seen through a cone, by tenths of a pixel.
using LeadProfile = std::array<double, 20>;

LeadProfile ProfileOf(int32_t width) {
    constexpr int32_t kTenths = 10;
    // The first entry is set by hand because the formula would divide by zero at x = 0. The last
    // stays 0.
    double cut[kTenths + 1] = {0.5}, slice[kTenths];
    for (int32_t i = 1; i < kTenths; ++i) {
        const double x = i / 10.0, s = std::sqrt(1 - x * x);
        cut[i] = 0.5 * s + 0.5 * x * x * std::log((1 + s) / (x * x));
    }
    // The area of a strip a tenth wide, taken as a trapezoid between two cuts.
    for (int32_t i = 0; i < kTenths; ++i)
        slice[i] = 0.05 * (cut[i] + cut[i + 1]);

    LeadProfile profile{};
    double sum = 0;
    // For width 1 an entry adds the strips within five tenths of its distance, and std::abs
    // mirrors those past the centre. For wider leads the entries are a running sum across the cone
    // from rim to rim, which the division below brings to an end value of 1.
    for (int32_t i = 0; i < std::ssize(profile); ++i)
        if (width == 1)
            for (int32_t j = i - 5; j <= i + 5 && j < kTenths; ++j)
                profile[i] += slice[std::abs(j)];
        else
            profile[i] = sum += slice[i < kTenths ? kTenths - 1 - i : i - kTenths];
    for (double& entry : profile)
        entry = std::min(width == 1 ? entry : entry / sum, 1.0);
    return profile;
}

class Leads {
public:
    Leads(const StainedGlassParams& params, const RECT& bounds, const GlassWindow& window)
        : color_{GetBValue(params.leadColor), GetGValue(params.leadColor), GetRValue(params.leadColor)} {
        constexpr int32_t kSmallLayer = 200;
        const int32_t least = std::min(bounds.right, bounds.bottom) < kSmallLayer ? 2 : 1;
        // The width is limited to 1 to 20 and then reduced by one, so 7 gives 6. The lower bound
        // is 2 on layers with a side under 200, and 1 elsewhere.
        const int32_t width = std::max(std::min(std::max(params.leadWidth, 1), 20) - 1, least);
        profile_ = ProfileOf(width);
        width_ = std::max(width, window.ThinnestLead());
        half_ = (width_ + 1) / 2;
    }

    void Draw(const Pixels& block, POINT from, POINT to) const {
        if (from.x != to.x && from.y != to.y)
            return DrawSlanted(block, from, to);
        const bool isUpright = from.x == to.x;
        // Widened across the lead but not along it, so the ends are cut off square.
        const RECT area = Intersect(
            Inflated(RectSpanning(from, to), isUpright ? half_ : 0, isUpright ? 0 : half_), block.rect);
        for (int32_t y = area.top; y < area.bottom; ++y)
            for (int32_t x = area.left; x < area.right; ++x)
                Plot(block, {x, y}, isUpright ? x - from.x : y - from.y);
    }

private:
    // Walks along the longer direction, a, in such coordinates that the other, b, grows too.
    void DrawSlanted(const Pixels& block, POINT from, POINT to) const {
        const bool isSteep = std::abs(to.y - from.y) > std::abs(to.x - from.x);
        // Negative if one coordinate falls while the other grows. Multiplying by it mirrors the
        // line, and Plot is given the place mirrored back.
        const int32_t sign = (to.y > from.y) == (to.x > from.x) ? 1 : -1;
        const auto turned = [&](POINT p) {
            return isSteep ? POINT{p.y, sign * p.x} : POINT{p.x, sign * p.y};
        };
        from = turned(from);
        to = turned(to);
        if (from.x > to.x)
            std::swap(from, to);
        const int32_t first = isSteep ? block.rect.top : block.rect.left;
        // Bounds the walk along a. Places outside the block in the other direction are dropped by
        // Plot.
        const int32_t end = std::min(to.x, isSteep ? block.rect.bottom : block.rect.right);

        const int64_t da = to.x - from.x, db = to.y - from.y;
        const double unit = 1 / (2 * std::sqrt(double(da * da + db * db))), across = -2.0 * da * unit;
        // Whole numbers keep the walk exact: offset is 2 * da times the height of b above the true
        // line. From 0, 0 to 4, 3 the first decision is 4 - 6 = -2, so b climbs to 1, and offset
        // is -2 + 4 = 2, which is 8 * (1 - 0.75).
        int64_t decision = da - 2 * db, offset = 0;
        // The walk starts at the end of the lead even when that lies before the block. Starting at
        // the block would lose the decision, and the lead would not join up across blocks.
        for (int32_t a = from.x, b = from.y; a < end; ++a) {
            if (a >= first)
                for (int32_t j = -half_; j <= half_; ++j)
                    Plot(block, isSteep ? POINT{sign * (b + j), a} : POINT{a, sign * (b + j)},
                         j * across - offset * unit);
            const bool climbs = decision < 0;
            b += climbs;
            offset = decision + (climbs ? da : -da);
            decision += 2 * ((climbs ? da : 0) - db);
        }
    }

    double Coverage(double distance) const {
        const auto entry = [&](double x) {
            return profile_[std::min(static_cast<size_t>(10 * x), profile_.size() - 1)];
        };
        if (width_ == 1)
            return distance < 2 ? entry(distance) : 0;
        const double edge = width_ / 2.0;
        // A lead of width 6 covers fully up to distance 2, fades from there to 4, and is about
        // half strong at its edge, 3.
        return distance <= edge - 1 ? 1 : distance <= edge + 1 ? entry(edge + 1 - distance) : 0;
    }

    void Plot(const Pixels& block, POINT place, double distance) const {
        if (!Contains(block.rect, place))
            return;
        const double coverage = Coverage(std::abs(distance));
        uint8_t* pixel = block.At(place.x, place.y);
        // Mixes with what is already there, so soft edges add up where two leads overlap.
        for (int32_t i = 0; i < kChannels; ++i)
            pixel[i] = static_cast<uint8_t>((1 - coverage) * pixel[i] + coverage * color_[i]);
    }

    const Color color_;
    LeadProfile profile_;
    int32_t width_, half_;
};

} // namespace

ZelLayer* zopStainedGlass(ZelLayer* layer, const StainedGlassParams* params, FilterProgress* progress,
                          int32_t* error) {
    return Operation(error, Stores::kRefusals, [&] {
        Require(layer && params);
        Progress(progress).CheckCancel();
        CheckLayer(layer, kColor24);

        const RECT bounds = BoundsOf(layer);
        // Must come before DesignWindow, whose panes depend on chance. The window is then designed
        // once for all blocks, so that panes and leads meet at their borders.
        SeedRandom(static_cast<uint32_t>(std::time(nullptr)));
        const auto window = DesignWindow({bounds.right, bounds.bottom}, std::clamp(params->cellSize, 2, 50));
        const Leads leads(*params, bounds, *window);
        const int32_t light = std::clamp(params->light, 0, 10);
        return DrawBlocks(layer, {progress}, [&](const Pixels& block, const LayerReader& source) {
            // The panes overwrite the block, so they go first. The leads go last, or the light
            // would brighten them too.
            FillPanes(block, source, *window);
            if (light)
                AddLight(block, bounds, light);
            window->ForLeads(block.rect, [&](POINT from, POINT to) { leads.Draw(block, from, to); });
        });
    });
}
