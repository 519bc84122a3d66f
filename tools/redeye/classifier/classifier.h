// Private: whether a square window shows an eye. A cascade of four stages sums scores of box differences in
// luma and red chroma, given for a window of 24 samples a side and scaled to the one at hand.
#pragma once

#include "tools/redeye/base/measures.h"

namespace redeye {

constexpr int kBaseSide = 24, kBins = 32, kFeatureCount = 161;

enum Channel : uint8_t { kLuma = 0, kRedChroma = 2 };
enum FeatureType : uint8_t { kLeftMinusRight = 0, kUpperMinusLower = 1, kDiagonal = 4 };

struct FeatureShape {
    uint8_t channel, type, x, y, width, height;
};

struct Feature {
    FeatureShape shape;
    int offset, binWidth;
    int scores[kBins];

    int BinOf(int value) const { return std::clamp((value - offset) / binWidth, 0, kBins - 1); }
};

struct Stage {
    int features;
    int leastTotal, leastRunningSum;
};
constexpr Stage kStages[] = {{3, -410, -392}, {15, -366, -556}, {83, 66, -146}, {60, 54, 795}};

// In the order of the stages. The trainer writes it.
extern const Feature kEyeClassifierData[kFeatureCount];

// How a window's deviation is taken, and how it is weighed, in 64ths.
struct Deviations {
    uint32_t (*root)(uint64_t);
    int factor;
    int leniency; // added to each feature's score: whoever clicks has seen an eye there
};
constexpr int kLeniencyToClicks = 10;
constexpr Deviations kScanDeviations{ExactSqrt64, 82, kLeniencyToClicks},
    kRegionDeviations{ExactSqrt64, 85, kLeniencyToClicks}, kAutomaticDeviations{IntSqrt64, 82, -1},
    kFacelessDeviations{IntSqrt64, 82, -9};

// A window that is worth asking about. It never begins in the first column or row.
struct Window {
    int x, y, side;
    int lumaDeviation, chromaDeviation;
};

// Square planes of luma and red chroma, as integral images in the caller's memory.
class EyePlanes {
public:
    static constexpr int WordsFor(int side) { return 4 * side * side + (2 * side * side + 3) / 4; }
    EyePlanes(int32_t* memory, int side);

    // `colorAt(column, row)` gives each sample.
    template <class ColorAt>
    void Fill(ColorAt colorAt) {
        ForBox(luma_.Bounds(), [&](int x, int y) {
            const Ycc color = colorAt(x, y);
            luma_.At(x, y) = static_cast<uint8_t>(color.y);
            chroma_.At(x, y) = static_cast<uint8_t>(color.cr + kNeutral);
        });
        IntegralPair(luma_, sums_[0], squares_[0]);
        IntegralPair(chroma_, sums_[1], squares_[1]);
    }

    // Nothing for a window that is too dark, too light, too plain or too red to hold an eye.
    std::optional<Window> WindowGate(int x, int y, int side, Deviations deviations) const;
    // In deviations of the window.
    int ValueOf(const FeatureShape& shape, const Window& window) const;
    bool ShowsEye(int x, int y, int side, Deviations deviations) const;

private:
    Integral sums_[2], squares_[2];
    Plane luma_, chroma_;
};

// Whether any window around a candidate shows an eye: of 4 to 10 radii a side, upright or turned by 45 or 90
// degrees. The radius is raised to 3.
bool VerifyEyeRegion(const RgbPicture& picture, Eye& candidate, Deviations deviations = kRegionDeviations);
bool VerifyEyeRegion(void* workArea, const YccPicture& picture, Eye& candidate);

} // namespace redeye
