/*
 * Shifts hue, saturation and value of selected colours. Preparation writes each entry's bounds
 * into the entry itself, so it must run before any weight is taken. Each pixel then goes to HSV,
 * through the style map if that is active, through the sum of all entries' weighted shifts, and
 * back. Hue bounds lie on a circle: a lower bound above the upper one means a range through zero.
 */
#include "raw/core/rendering/style_colors.h"

#include "raw/stages/hsv.h"

namespace raw {
namespace {

using Entry = PictureStyleEntry;

// Hues are hundredths of a degree.
constexpr int32_t kDegree = 100, kCircle = 360 * kDegree, kHalfCircle = kCircle / 2;
constexpr int32_t kSameHue = 5 * kDegree, kCloseReach = 10 * kDegree;
constexpr int32_t kCloseAbove = 25 * kDegree, kCloseBelow = 15 * kDegree;
constexpr double kLargestHueShift = 30 * kDegree;
constexpr int32_t kSaturationMargin = 1280, kNarrowSaturation = 320;
constexpr int32_t kDarkValue = 1280, kValueRamp = 2560;
constexpr double kOuterWeight = 0.25;
constexpr double kLevelScale = static_cast<double>(kMaxSample) / kMaxLevel;

int32_t OnCircle(int64_t hue) {
    // The remainder of a negative number is negative, hence the second step: -1000 becomes 35000.
    return static_cast<int32_t>((hue % kCircle + kCircle) % kCircle);
}
// An upper bound may be the full circle.
int32_t UpperBound(int32_t hue) {
    // 36000 stays as it is, since folding it to 0 would put the upper end of a range at its start.
    return hue > kCircle ? hue - kCircle : hue;
}
int32_t Apart(int32_t a, int32_t b) {
    // The shorter way round: 35900 and 200 are 300 apart.
    return std::min(OnCircle(a - b), OnCircle(b - a));
}
int32_t Scaled(double level) {
    return Truncated(level * kLevelScale, -kMaxSample, kMaxSample);
}
int32_t HueOf(const Entry& entry) {
    return OnCircle(int64_t{entry.hue} * kDegree);
}
int32_t SaturationOf(const Entry& entry) {
    return std::max(Scaled(entry.saturation), 0);
}

struct Neighbors {
    Entry *up = nullptr, *down = nullptr, *richer = nullptr, *paler = nullptr;
};

// The nearest entry each way round, at most half a circle off, and among entries within 5 degrees
// the next richer and next paler one. Entries of exactly one hue are not above or below each
// other, and equal saturations count as both richer and paler.
Neighbors NeighborsOf(const Entry& entry, std::span<Entry> entries) {
    Neighbors found;
    // One more than half a circle, so an entry exactly opposite counts in both directions.
    int32_t up = kHalfCircle + 1, down = up, richer = kSampleCount, paler = richer;
    const auto offer = [](Entry& other, int32_t gap, bool wins, int32_t& best, Entry*& holder) {
        if (wins) {
            best = gap;
            holder = &other;
        }
    };
    for (Entry& other : entries) {
        if (&other == &entry)
            continue;
        const int32_t above = OnCircle(HueOf(other) - HueOf(entry)), below = OnCircle(-above);
        offer(other, above, above > 0 && above < up, up, found.up);
        offer(other, below, below > 0 && below < down, down, found.down);
        if (std::min(above, below) > kSameHue)
            continue;
        const int32_t more = SaturationOf(other) - SaturationOf(entry);
        // Among equal gaps the last entry wins here, while for hues the first one does.
        offer(other, more, more >= 0 && more <= richer, richer, found.richer);
        offer(other, -more, more <= 0 && -more <= paler, paler, found.paler);
    }
    return found;
}

void ReachHalfWayRound(Entry& entry, bool up, bool down) {
    if (up)
        entry.upperHue = UpperBound(HueOf(entry) + kHalfCircle);
    if (down)
        entry.lowerHue = OnCircle(HueOf(entry) - kHalfCircle);
}

// Far apart, each reaches to 5 degrees before the other's hue, so the ranges overlap and fade
// across each other: 350 and 60 degrees give an upper bound of 55 and a lower one of 355. Close
// together, each reaches 10 degrees: 100 and 120 meet at 110.
void DivideHues(Entry& lower, Entry& upper, int32_t largestCloseGap) {
    const int32_t low = HueOf(lower), high = HueOf(upper);
    const bool close = OnCircle(high - low) <= largestCloseGap;
    lower.upperHue = close ? UpperBound(low + kCloseReach) : OnCircle(high - kSameHue);
    upper.lowerHue = close ? OnCircle(high - kCloseReach) : UpperBound(low + kSameHue);
}

// The same idea with a margin of 1280. Centres 4000 and 10000 are far apart: the paler reaches up
// to 8720, the richer down to 5280. Centres 4000 and 5000 are close: they reach to 5280 and 3720.
void DivideSaturations(Entry& paler, Entry& richer) {
    const int32_t low = SaturationOf(paler) + kSaturationMargin,
                  high = SaturationOf(richer) - kSaturationMargin;
    const bool close =
        Scaled(static_cast<double>(richer.saturation) - paler.saturation) <= 2 * kSaturationMargin;
    paler.upperSaturation = ClampSample(close ? low : high);
    richer.lowerSaturation = ClampSample(close ? high : low);
}

// For two entries of nearly the same hue.
void ShareHues(Entry& a, Entry& b) {
    const int32_t hue = HueOf(a), above = OnCircle(HueOf(b) - hue);
    if (above == 0) {
        // At one hue both entries take whichever bound lies farther from it, measured the shorter
        // way round.
        const auto farther = [hue](int32_t x, int32_t y) { return Apart(x, hue) >= Apart(y, hue) ? x : y; };
        a.upperHue = b.upperHue = farther(a.upperHue, b.upperHue);
        a.lowerHue = b.lowerHue = farther(a.lowerHue, b.lowerHue);
        return;
    }
    // The order follows the circle, not the numbers: with a at 35800 and b at 200, b is 400 above,
    // so a is the lower. Afterwards both cover the range from the lower's lower bound to the
    // upper's upper bound.
    Entry &lower = above <= kSameHue ? a : b, &upper = above <= kSameHue ? b : a;
    lower.upperHue = upper.upperHue;
    upper.lowerHue = lower.lowerHue;
}

// From 1 at no distance to 0 at the width.
double Fade(int32_t distance, int32_t width) {
    // A width of 0 gives full weight instead of a division by zero.
    return width > 0 ? 1 - static_cast<double>(distance) / width : 1;
}

// On the wider side of a range: steep as far as the narrower side reaches, flat from there.
double TwoSlopes(int32_t distance, int32_t own, int32_t other) {
    // Both branches give 0.25 where they meet. With own 4000 and other 1000, distance 500 weighs
    // 0.625, 1000 weighs 0.25, 2500 weighs 0.125 and 4000 weighs 0.
    return distance <= other ? kOuterWeight + (1 - kOuterWeight) * Fade(distance, other)
                             : kOuterWeight * Fade(distance - other, own - other);
}

double SaturationWeight(int32_t saturation, const Entry& entry) {
    if (saturation < entry.lowerSaturation || saturation > entry.upperSaturation)
        return 0;
    const int32_t center = SaturationOf(entry), distance = std::abs(saturation - center);
    int32_t own = center - entry.lowerSaturation, other = entry.upperSaturation - center;
    // From here on, own is the reach on the side where the saturation lies.
    if (saturation > center)
        std::swap(own, other);
    // A side narrower than 320 is too short for a fade and keeps full weight up to its bound.
    if (own <= other)
        return own >= kNarrowSaturation ? Fade(distance, own) : 1;
    if (other >= kNarrowSaturation)
        return TwoSlopes(distance, own, other);
    // With a narrow other side, the weight stays full as far as that side reaches and fades over
    // the rest.
    return distance <= other ? 1 : Fade(distance - other, own - other);
}

double HueWeight(int32_t hue, const Entry& entry) {
    const int32_t center = HueOf(entry);
    int32_t distance = OnCircle(hue - center);
    int32_t own = OnCircle(entry.upperHue - center), other = OnCircle(center - entry.lowerHue);
    // Beyond the upper reach the hue can only belong to the lower side. For centre 1000 and hue
    // 35500 the distance 34500 becomes 1500.
    if (distance > own) {
        distance = kCircle - distance;
        std::swap(own, other);
    }
    if (distance > own)
        return 0;
    const bool throughZero = center < entry.lowerHue || center > entry.upperHue;
    // A range through zero counts as narrow only when it has no reach at all; elsewhere 5 degrees
    // or less is narrow.
    const int32_t narrow = throughZero ? 0 : kSameHue;
    if (own <= other)
        return own > narrow ? Fade(distance, own) : other > narrow ? Fade(distance, other) : 1;
    if (distance > other || other > narrow)
        return TwoSlopes(distance, own, other);
    return own > narrow ? Fade(distance, own) : 1;
}

void ApplyPictureStyles(uint16_t* hsv, std::span<const Entry> entries) {
    if (hsv[2] <= kDarkValue)
        return;
    // Eases the change in above the dark limit: a value of 2560 gets half of it, 3840 and more get
    // all.
    const double valueWeight = std::min(static_cast<double>(hsv[2] - kDarkValue) / kValueRamp, 1.0);
    double hue = 0, saturation = 0, value = 0;
    for (const Entry& entry : entries) {
        // Weights come from the pixel as it arrived, which is written only after the loop, so one
        // entry's shift does not change another's weight.
        const double weight = HueWeight(hsv[0], entry) * SaturationWeight(hsv[1], entry) * valueWeight;
        hue += weight * entry.hueShift * kDegree;
        saturation += weight * Scaled(entry.saturationShift);
        value += weight * Scaled(entry.valueShift);
    }
    hsv[0] = static_cast<uint16_t>(
        OnCircle(static_cast<int32_t>(hsv[0] + std::clamp(hue, -kLargestHueShift, kLargestHueShift))));
    hsv[1] = static_cast<uint16_t>(Truncated(hsv[1] + saturation, 0, kMaxSample));
    hsv[2] = static_cast<uint16_t>(Truncated(hsv[2] + value, 0, kMaxSample));
}

// A place between two divisions of the map.
struct Between {
    int64_t first, second, fraction; // with kFixedOne

    template <typename At>
    int64_t Mix(At at) const {
        return at(first) * (kFixedOne - fraction) + at(second) * fraction;
    }
};

Between Locate(int64_t share, int64_t divisions) {
    // Needs at least two divisions. The cell stops at the last but one, so the second index exists
    // even for a full share, which then has a fraction of kFixedOne.
    const int64_t place = share * (divisions - 1), cell = std::min(place / kFixedOne, divisions - 2);
    return {cell, cell + 1, place - cell * kFixedOne};
}

void ApplyStyleMap(uint16_t* hsv, const RawContext& context) {
    const int64_t values = context.styleLutSizeA, hues = context.styleLutSizeB,
                  saturations = context.styleLutSizeC;
    const int64_t place = hues >= 2 ? hsv[0] * ((hues << 16) / kCircle) : 0,
                  cell = std::min(place >> 16, hues - 1);
    // Hues close in a circle, so the last division mixes with the first.
    const Between hue{cell, (cell + 1) % hues, (place & 0xffff) >> 6};
    const bool solid = values >= 2;
    const Between saturation = Locate(solid ? hsv[1] >> 4 : hsv[1] * kFixedOne / kMaxSample, saturations);
    int64_t change[3];
    for (int k = 0; k < 3; ++k) {
        // Four bits more are kept until the last step.
        change[k] = saturation.Mix([&](int64_t s) {
            // Values vary slowest in the map, then hues, then saturations, with three numbers to
            // each place.
            const auto atValue = [&](int64_t v) {
                return hue.Mix(
                    [&](int64_t h) { return context.styleLut[((v * hues + h) * saturations + s) * 3 + k]; });
            };
            // The hue mix adds ten bits. A flat map drops six of them; a solid one drops all ten,
            // gains ten from the mix of values and drops six. The four left and ten from the
            // saturation mix make the 14 taken off at the end.
            return (solid ? Locate(hsv[2] >> 4, values).Mix([&](int64_t v) { return atValue(v) >> 10; })
                          : atValue(0)) >>
                   6;
        }) >> 14;
    }
    // The first change is added in hundredths of a degree; the other two are factors in which 1024
    // means unchanged.
    hsv[0] = static_cast<uint16_t>(OnCircle(hsv[0] + change[0]));
    hsv[1] = ClampSample(hsv[1] * change[1] >> 10);
    hsv[2] = ClampSample(hsv[2] * change[2] >> 10);
}

} // namespace

void PreparePictureStyles(std::span<Entry> entries) {
    // Then nothing is divided: the entries reach half way round on both sides and over all
    // saturations.
    const bool alone = entries.size() == 1 ||
                       (entries.size() == 2 && Apart(HueOf(entries[0]), HueOf(entries[1])) <= kSameHue);
    for (Entry& entry : entries) {
        // Each entry gets all four bounds at its own turn, but entries later in the list may
        // overwrite them when they divide with it.
        const Neighbors near = alone ? Neighbors{} : NeighborsOf(entry, entries);
        ReachHalfWayRound(entry, !near.up, !near.down);
        entry.upperSaturation = kMaxSample;
        entry.lowerSaturation = 0;
        if (near.up)
            DivideHues(entry, *near.up, kCloseAbove);
        // Both entries of a pair write the same two bounds, and the later one stands. The limits
        // differ: a gap of 20 degrees is close in the call for the lower entry and wide in the
        // call for the upper.
        if (near.down)
            DivideHues(*near.down, entry, kCloseBelow - 1);
        if (near.richer)
            DivideSaturations(entry, *near.richer);
        if (near.paler)
            DivideSaturations(*near.paler, entry);
    }
    if (alone)
        return;
    // Runs after all divisions, because it joins the bounds that they left between entries of
    // nearly one hue.
    for (Entry& a : entries)
        for (Entry& b : entries)
            if (&a != &b && Apart(HueOf(a), HueOf(b)) <= kSameHue)
                ShareHues(a, b);
}

void PictureStyleStage(const RawContext& context, std::span<Entry> entries, PixelBlock image) {
    PreparePictureStyles(entries);
    ForEachPixel(image, [&](uint16_t* pixel) {
        std::transform(pixel, pixel + kSamplesPerPixel, pixel, ClampSample);
        RgbToHsv16(pixel);
        if (context.pictureStyleActive > 0)
            ApplyStyleMap(pixel, context);
        // The entries weigh the colour that the map has produced, not the one that came in.
        ApplyPictureStyles(pixel, entries);
        HsvToRgb16(pixel);
    });
}

} // namespace raw
