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
    x = std::clamp(x, 0.0f, 1.0f);
    return x + 2 / kPi * std::atan(a * std::sin(kPi * x) / (1 - a * std::cos(kPi * x)));
}

// Brightening fades out towards white, so that highlights don't clip.
float GainAt(int level, float gain) {
    return gain > 1 && level >= 10 ? gain + static_cast<float>(level - 10) * (1 - gain) / 245 : gain;
}

Levels BentLevels(float a) {
    Levels bent;
    for (int i = 0; i < 256; i++)
        bent[i] = Bend(a, static_cast<float>(i) / 255);
    return bent;
}

float Transfer(const Levels& bent, float a, float gain, int level) {
    return Bend(-a, GainAt(level, gain) * bent[level]);
}

// Matches the two distributions from the darkest level up: the darkest source pixels are the darkest target
// pixels.
std::vector<LevelMatch> MatchLevels(const Histogram& target, const Histogram& source) {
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
    constexpr float kLowest = 0.2f, kHighest = 4.0f, kInner = 0.382f, kOuter = 0.618f, kNarrow = 0.01f;
    const Levels bent = BentLevels(a);
    auto cost = [&](float gain) { return Cost(matches, bent, a, gain); };
    float low = kLowest, high = kHighest;
    float lower = low + kInner * (high - low), upper = low + kOuter * (high - low);
    float lowerCost = cost(lower), upperCost = cost(upper);
    while (true) {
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

ToneTable IdentityTable() {
    ToneTable table;
    std::iota(table.begin(), table.end(), uint8_t{0});
    return table;
}

ToneTable FitToneTable(const Histogram& target, const Histogram& source) {
    const std::vector<LevelMatch> matches = MatchLevels(target, source);
    if (matches.empty())
        return IdentityTable();
    std::array<Fit, 11> fits;
    ParallelFor(static_cast<int>(fits.size()),
                [&](int k) { fits[k] = FitGain(matches, -0.8f + 0.08f * static_cast<float>(k)); });
    Fit best;
    for (const Fit& fit : fits)
        if (fit.cost < best.cost)
            best = fit;
    const Levels bent = BentLevels(best.curve);
    ToneTable table;
    for (int i = 0; i < 256; i++)
        table[i] =
            static_cast<uint8_t>(std::clamp(255 * Transfer(bent, best.curve, best.gain, i), 0.0f, 255.0f));
    return table;
}
