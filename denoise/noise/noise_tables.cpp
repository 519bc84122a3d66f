// Many places of a photograph are smooth, so at each luminance a frequent low energy is that of the noise.
// Where no place is smooth, that energy is the texture's. Noise can still be told from it: it is finer than
// texture, and has as much colour as luminance.
#include "denoise/noise/noise_tables.h"

#include "denoise/settings.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdlib>
#include <numeric>
#include <utility>

namespace denoise {

namespace {

constexpr uint8_t kNoValue = 255;
constexpr int kDarkest = 32, kBrightest = 223; // beyond them, clipping hides the noise

// How far noise may rise above what it is in the smoothest places.
constexpr double kTolerance = 1.25;

struct Curve {
    std::array<uint8_t, kLuminanceValues> energies;
    std::array<uint32_t, kLuminanceValues> places; // that had this energy
};

// Ratios between small numbers, of which the fraction was dropped.
double Quotient(int a, int b) {
    return (a + 0.5) / (b + 0.5);
}
double Multiple(int energy, double ratio) {
    return std::max((energy + 0.5) * ratio - 0.5, 0.0);
}

// The most frequent energy; kNoValue when there are too few places. Texture can be as frequent as smooth
// places, but has the more energy: quiet places count for more. Those without any energy are clipped, unless
// they are the most.
uint8_t NoiseEnergy(const uint32_t* counts) {
    constexpr uint32_t kFewest = 2;
    constexpr double kQuiet = 2;
    const uint64_t all = std::accumulate(counts, counts + kEnergies, uint64_t(0));
    int found = 0;
    double largest = 0;
    for (int energy = 1; energy < kEnergies && 2 * uint64_t(counts[0]) < all; ++energy) {
        const double square = (energy + kQuiet) * (energy + kQuiet);
        const double weight = counts[energy] / (square * square);
        if (counts[energy] >= kFewest && weight > largest) {
            largest = weight;
            found = energy;
        }
    }
    return counts[found] >= kFewest ? static_cast<uint8_t>(found) : kNoValue;
}

Curve Measure(const Histogram& histogram) {
    Curve curve;
    for (int value = 0; value < kLuminanceValues; ++value) {
        const uint8_t energy = NoiseEnergy(histogram.Of(value));
        curve.energies[value] = energy;
        curve.places[value] = energy == kNoValue ? 0 : histogram.Of(value)[energy];
    }
    return curve;
}

// Every energy becomes the median of those nearby.
void Smooth(uint8_t* energies) {
    constexpr int kReach = 3;
    std::array<uint8_t, kLuminanceValues> before;
    std::copy_n(energies, kLuminanceValues, before.begin());
    for (int value = 0; value < kLuminanceValues; ++value) {
        std::array<uint8_t, 2 * kReach + 1> near = {};
        const auto end = std::copy_if(before.begin() + std::max(value - kReach, 0),
                                      before.begin() + std::min(value + kReach + 1, kLuminanceValues),
                                      near.begin(), [](uint8_t energy) { return energy != kNoValue; });
        if (before[value] == kNoValue)
            continue;
        const auto middle = near.begin() + (end - near.begin()) / 2;
        std::nth_element(near.begin(), middle, end);
        energies[value] = *middle;
    }
}

// Energies that jump too far from their neighbours, seen from `start`, lose their value. Large ones may jump
// farther.
void RejectOutliers(uint8_t* energies, int start) {
    for (const int direction : {-1, 1}) {
        int reference = energies[start], tolerance = 0;
        for (int i = start + direction; i >= 0 && i < kLuminanceValues; i += direction) {
            tolerance += std::max(reference / 8, 1);
            if (energies[i] != kNoValue && std::abs(energies[i] - reference) <= tolerance) {
                reference = energies[i];
                tolerance = 0;
            } else {
                energies[i] = kNoValue;
            }
        }
    }
}

// Draws straight lines over what has no value. The ends have one.
void FillGaps(uint8_t* energies) {
    for (int i = 0, j = 1; j < kLuminanceValues; ++j) {
        if (energies[j] == kNoValue)
            continue;
        for (int k = i + 1; k < j; ++k)
            energies[k] = static_cast<uint8_t>((energies[i] * (j - k) + energies[j] * (k - i)) / (j - i));
        i = j;
    }
}

// Turns what was measured at some luminances into a curve over all of them.
void Complete(Curve& curve) {
    uint64_t largest = 0;
    int anchor = 0;
    for (int value = kDarkest; value < kLuminanceValues; ++value) {
        // Snow and paper may have nothing but bright places.
        const uint64_t places = curve.places[value] * uint64_t(value <= kBrightest ? 1024 : 1);
        if (places > largest) {
            largest = places;
            anchor = value;
        }
    }
    uint8_t* energies = curve.energies.data();
    if (largest == 0) {
        curve.energies.fill(1);
        return;
    }
    Smooth(energies);
    RejectOutliers(energies, anchor);
    curve.energies.front() = curve.energies.back() = 1;
    FillGaps(energies);
}

void Limit(Curve& curve, const Curve& other, double ratio) {
    for (int value = 0; value < kLuminanceValues; ++value) {
        uint8_t& energy = curve.energies[value];
        if (energy != kNoValue)
            energy = static_cast<uint8_t>(
                std::lround(std::min<double>(energy, Multiple(other.energies[value], ratio))));
    }
}

// Two curves of noise have about the same ratio at every luminance. Texture raises one of them more than the
// other, so the ratio that counts is a low one.
class Picture {
public:
    explicit Picture(const Histogram& luminance) {
        for (int value = kDarkest; value <= kBrightest; ++value) {
            const uint32_t* counts = luminance.Of(value);
            places_[value] = std::accumulate(counts, counts + kEnergies, uint64_t(0));
        }
    }

    double Ratio(const Curve& curve, const Curve& other) const {
        std::array<std::pair<double, uint64_t>, kLuminanceValues> ratios;
        uint64_t all = 0;
        for (int value = 0; value < kLuminanceValues; ++value) {
            const uint8_t a = curve.energies[value], b = other.energies[value];
            ratios[value] = {Quotient(a, b), a == kNoValue || b == kNoValue ? 0 : places_[value]};
            all += ratios[value].second;
        }
        std::sort(ratios.begin(), ratios.end());
        uint64_t before = 0;
        for (const auto& [ratio, places] : ratios) {
            before += places;
            if (before > all / 10)
                return ratio;
        }
        return 1;
    }

    double Mean(const Curve& curve) const {
        uint64_t sum = 0, all = 0;
        for (int value = 0; value < kLuminanceValues; ++value) {
            sum += curve.energies[value] * places_[value];
            all += places_[value];
        }
        return all == 0 ? 0 : double(sum) / double(all);
    }

private:
    std::array<uint64_t, kLuminanceValues> places_ = {}; // how frequent each luminance is
};

Curve MeanOf(const Curve& a, const Curve& b) {
    Curve mean = a;
    for (int value = 0; value < kLuminanceValues; ++value)
        mean.energies[value] = static_cast<uint8_t>((a.energies[value] + b.energies[value] + 1) / 2);
    return mean;
}

// Takes the texture out of the finest luminance, where `share` is what the next level has of the noise.
// Answers the energies that were the noise's alone.
Curve SubtractTexture(Curve& finest, const Curve& next, double share) {
    constexpr double kTextureShare = 2, kLeast = 0.25;
    Curve noiseAlone = finest;
    for (int value = 0; value < kLuminanceValues; ++value) {
        uint8_t& energy = finest.energies[value];
        if (energy == kNoValue)
            continue;
        const bool isKnown = next.energies[value] != kNoValue;
        if (!isKnown || Quotient(next.energies[value], energy) > 1.5 * share)
            noiseAlone.energies[value] = kNoValue;
        if (!isKnown || energy == 0)
            continue;
        const double noise = (energy - next.energies[value] / kTextureShare) / (1 - share / kTextureShare);
        energy = static_cast<uint8_t>(
            std::lround(std::clamp<double>(noise, std::max(kLeast * energy, 1.0), energy)));
    }
    return noiseAlone;
}

// From steps to single energies, as far as the tables hold them.
uint8_t AmplitudeOf(uint8_t energy, int stepLog2) {
    const int middle = (2 * energy + 1) << stepLog2 >> 1;
    return static_cast<uint8_t>(energy == 0 ? 0 : std::min(middle, 255));
}

} // namespace

bool IsBeyondScale(const Histogram& finestLuminance) {
    uint64_t counted = 0, beyond = 0;
    for (int value = kDarkest; value <= kBrightest; ++value) {
        const uint32_t* counts = finestLuminance.Of(value);
        counted += std::accumulate(counts, counts + kEnergies, uint64_t(0));
        beyond += counts[kEnergies];
    }
    return beyond > counted;
}

void ExtractTables(const Histogram* histograms, LevelCounts levels, int stepLog2, NoiseConfig& config) {
    const Picture picture(histograms[0]);
    Curve curves[3][kScales];
    for (int c = 0; c < 3; ++c) {
        for (int level = 0; level < levels.Of(c); ++level)
            curves[c][level] = Measure(*histograms++);
    }
    for (int level : {0, 1}) {
        Complete(curves[1][level]);
        Complete(curves[2][level]);
    }

    // Colour that was stored at half the resolution has its noise at the second level.
    const Curve colour[] = {MeanOf(curves[1][0], curves[2][0]), MeanOf(curves[1][1], curves[2][1])};
    const Curve& strongest = colour[picture.Mean(colour[1]) > picture.Mean(colour[0])];
    const bool hasColour = picture.Mean(strongest) > 1;

    // The share of the finest level's noise that the second has is about that of the colour's. More is
    // texture, even in the smoothest places.
    Curve& finest = curves[0][0];
    const double most = hasColour ? std::min(1.5 * picture.Ratio(colour[1], colour[0]), 1.1) : 0.7;
    double share = picture.Ratio(curves[0][1], finest);
    if (share > most)
        share = most / 2;
    const Curve noiseAlone = SubtractTexture(finest, curves[0][1], share);
    if (hasColour)
        Limit(finest, strongest, kTolerance * picture.Ratio(noiseAlone, strongest));
    Complete(finest);
    for (int c = 1; c < 3; ++c)
        Limit(curves[c][0], finest, kTolerance * picture.Ratio(curves[c][0], finest));

    for (int c = 0; c < 3; ++c) {
        for (int level = 0; level < levels.Of(c); ++level) {
            Curve& curve = curves[c][level];
            if (level > 0) {
                const Curve& finer = curves[c][level - 1];
                double ratio = kTolerance * picture.Ratio(curve, finer);
                if (level > 1)
                    ratio = std::min(ratio, 1.0);
                else if (c == 0)
                    ratio = std::min(ratio, kTolerance * share);
                Limit(curve, finer, ratio);
                Complete(curve);
            }
            config.SetShift(c, level, level);
            std::transform(curve.energies.begin(), curve.energies.end(), config.Amplitudes(c, level),
                           [&](uint8_t energy) { return AmplitudeOf(energy, stepLog2); });
        }
    }
}

} // namespace denoise
