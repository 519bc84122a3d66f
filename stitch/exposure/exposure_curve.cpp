/*
 * Finds tone curves with two parameters, a bend of the middle tones and a gain. FitToneCurve pairs
 * the levels of two histograms by rank, tries eleven bends, searches the best gain for each and
 * keeps the cheapest fit; FitToneTable rounds that curve. ToneChanges works the other way: once
 * Add has gathered what the pictures went through, Stretch and FitReturn look for one curve back.
 */
#include "stitch/exposure/exposure_curve.h"

#include "platform/parallel.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <numeric>
#include <vector>

namespace {

constexpr float kPi = 3.14159265f;

// How many pixels of a source level became pixels of a target level.
struct LevelMatch {
    int source, target;
    float count;
};

struct Fit {
    float curve = 0, gain = 1, cost = std::numeric_limits<float>::max();
};

using Levels = std::array<float, 256>;

// Bends 0..1 without moving its ends; below 0 the parameter darkens the middle tones. The opposite parameter
// undoes the bend.
float Bend(float a, float x) {
    // A gain can push the value past 1, where the sine would turn negative. The parameter must lie
    // between -1 and 1, which keeps the divisor positive; -0.8 takes 0.5 down to about 0.07.
    x = std::clamp(x, 0.0f, 1.0f);
    return x + 2 / kPi * std::atan(a * std::sin(kPi * x) / (1 - a * std::cos(kPi * x)));
}

// Brightening fades out towards white, so that highlights don't clip.
float GainAt(int level, float gain) {
    // A gain of 2 is whole up to level 10, about 1.5 at 132 and 1 at 255.
    return gain > 1 && level >= 10 ? gain + static_cast<float>(level - 10) * (1 - gain) / 245 : gain;
}

// Differences count as the eye sees them: in dark parts more.
float Seen(float level) {
    // The 8 keeps black finite; 0 to 8 counts as much as 120 to 248, both being a doubling.
    return std::log(level + 8);
}

// But for a few sparks.
float BrightestOf(const std::array<double, 256>& levels) {
    // Of 100000 pixels the brightest 20 may be passed over. The result is never below 1, even for
    // empty counts, so it can serve as a divisor.
    constexpr double kSparks = 0.0002;
    double left = kSparks * std::accumulate(levels.begin(), levels.end(), 0.0);
    int level = 255;
    while (level > 1 && (left -= levels[level]) >= 0)
        level--;
    return static_cast<float>(level);
}

Levels BentLevels(float a) {
    Levels bent;
    for (int i = 0; i < 256; i++)
        bent[i] = Bend(a, static_cast<float>(i) / 255);
    return bent;
}

// The bent levels must come from the same parameter, or the second bend doesn't undo the first.
float Transfer(const Levels& bent, float a, float gain, int level) {
    return Bend(-a, GainAt(level, gain) * bent[level]);
}

// Matches the two distributions from the darkest level up: the darkest source pixels are the darkest target
// pixels.
std::vector<LevelMatch> MatchLevels(const Histogram& target, const Histogram& source) {
    // With 5 pixels wanted at level 10, and source levels 20 and 30 holding 3 and 4, the matches
    // are 20 to 10 with 3 pixels and 30 to 10 with 2. What is left when either side runs out has
    // no match.
    std::vector<LevelMatch> matches;
    int j = 0;
    int32_t left = source[0];
    for (int i = 0; i < 256; i++) {
        for (int32_t wanted = target[i]; wanted > 0;) {
            while (left <= 0 && j < 255)
                left = source[++j];
            if (left <= 0)
                return matches;
            const int32_t count = std::min(wanted, left);
            matches.push_back({j, i, static_cast<float>(count)});
            wanted -= count;
            left -= count;
        }
    }
    return matches;
}

float Cost(const std::vector<LevelMatch>& matches, const Levels& bent, float a, float gain) {
    float cost = 0, transfer = 0;
    int level = -1;
    for (const LevelMatch& match : matches) {
        if (match.source != level) {
            level = match.source;
            transfer = 255 * Transfer(bent, a, gain, level);
        }
        const float off = transfer - static_cast<float>(match.target);
        cost += match.count * off * off;
    }
    return cost;
}

// Golden-section search for the gain that suits one curve.
Fit FitGain(const std::vector<LevelMatch>& matches, float a) {
    // As the two shares add up to 1, the probe that survives a cut already lies where the next
    // round wants one, and only one new cost is needed. After a tie both ends have moved, so both
    // probes are new.
    constexpr float kLowest = 0.2f, kHighest = 4.0f, kInner = 0.382f, kOuter = 0.618f, kNarrow = 0.01f;
    const Levels bent = BentLevels(a);
    auto cost = [&](float gain) { return Cost(matches, bent, a, gain); };
    float low = kLowest, high = kHighest;
    float lower = low + kInner * (high - low), upper = low + kOuter * (high - low);
    float lowerCost = cost(lower), upperCost = cost(upper);
    while (true) {
        // Gain and cost are taken midway between the probes, before the cut below moves the ends.
        const Fit here{a, (lower + upper) / 2, (lowerCost + upperCost) / 2};
        if (upperCost > lowerCost)
            high = upper;
        else if (lowerCost > upperCost)
            low = lower;
        else
            low = lower, high = upper;
        if (high - low < kNarrow)
            return here;
        if (upperCost > lowerCost) {
            upper = lower;
            upperCost = lowerCost;
            lower = low + kInner * (high - low);
            lowerCost = cost(lower);
        } else if (lowerCost > upperCost) {
            lower = upper;
            lowerCost = upperCost;
            upper = low + kOuter * (high - low);
            upperCost = cost(upper);
        } else {
            lower = low + kInner * (high - low);
            upper = low + kOuter * (high - low);
            lowerCost = cost(lower);
            upperCost = cost(upper);
        }
    }
}

} // namespace

ToneCurve IdentityCurve() {
    ToneCurve curve;
    std::iota(curve.begin(), curve.end(), 0.0f);
    return curve;
}

ToneTable IdentityTable() {
    ToneTable table;
    std::iota(table.begin(), table.end(), uint8_t{0});
    return table;
}

ToneCurve FitToneCurve(const Histogram& target, const Histogram& source) {
    const std::vector<LevelMatch> matches = MatchLevels(target, source);
    if (matches.empty())
        return IdentityCurve();
    // The bends run from -0.8 to about 0 in steps of 0.08: middle tones are darkened before the
    // gain and brightened again after it.
    std::array<Fit, 11> fits;
    ParallelFor(static_cast<int>(fits.size()),
                [&](int k) { fits[k] = FitGain(matches, -0.8f + 0.08f * static_cast<float>(k)); });
    Fit best;
    for (const Fit& fit : fits)
        if (fit.cost < best.cost)
            best = fit;
    const Levels bent = BentLevels(best.curve);
    ToneCurve curve;
    for (int i = 0; i < 256; i++)
        curve[i] = std::clamp(255 * Transfer(bent, best.curve, best.gain, i), 0.0f, 255.0f);
    return curve;
}

ToneTable FitToneTable(const Histogram& target, const Histogram& source) {
    ToneTable table;
    std::ranges::transform(FitToneCurve(target, source), table.begin(),
                           [](float level) { return static_cast<uint8_t>(std::lround(level)); });
    return table;
}

void ToneChanges::Add(const Histogram& levels, const ToneCurve& change) {
    for (int i = 0; i < 256; i++) {
        // The rounded level is an index, so the change must stay within 0 to 255. A hundred pixels
        // going from 50 to 80 add 100 to before_[50] and after_[80], and 100 * log(58) to
        // wanted_[80].
        const long after = std::lround(change[i]);
        before_[i] += levels[i];
        after_[after] += levels[i];
        wanted_[after] += levels[i] * Seen(static_cast<float>(i));
    }
}

float ToneChanges::Stretch() const {
    return std::max(BrightestOf(before_) / BrightestOf(after_), 1.0f);
}

ToneCurve ToneChanges::FitReturn(float stretch) const {
    const float top = BrightestOf(after_), wantedTop = stretch * top;
    const auto bendLevel = [&](float bend, int level) {
        // With a top of 200 and a stretch of 1.2, 200 becomes 240; the sparks above it go on one
        // for one, 210 to 250, until 255 stops them.
        return std::min(wantedTop * Bend(bend, static_cast<float>(level) / top) +
                            std::max(static_cast<float>(level) - top, 0.0f),
                        255.0f);
    };
    const auto cost = [&](float bend) {
        double cost = 0;
        for (int i = 0; i < 256; i++) {
            const double seen = Seen(bendLevel(bend, i));
            // The squared error against what the pixels were, multiplied out, without the part
            // that doesn't depend on the bend; the cost may thus be negative.
            cost += seen * (seen * after_[i] - 2 * wanted_[i]);
        }
        return cost;
    };
    float low = -0.9f, high = 0.9f;
    // Each round drops a third, which relies on the cost having a single valley; 1.8 shrinks below
    // 0.002 in 17 rounds.
    while (high - low > 0.002f) {
        const float third = (high - low) / 3;
        if (cost(low + third) < cost(high - third))
            high -= third;
        else
            low += third;
    }
    ToneCurve curve;
    for (int i = 0; i < 256; i++)
        curve[i] = bendLevel((low + high) / 2, i);
    return curve;
}
