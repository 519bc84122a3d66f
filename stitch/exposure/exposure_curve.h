// Private: the tone curve that makes one picture's levels agree with another's, found from the histograms of
// what both show.
#pragma once

#include <array>
#include <cstdint>

using Histogram = std::array<int32_t, 256>;
using ToneTable = std::array<uint8_t, 256>;
using ToneCurve = std::array<float, 256>; // levels from 0 to 255, not rounded

ToneCurve IdentityCurve();
ToneTable IdentityTable();

// The curve from levels of the source picture to levels of the target picture: smooth and rising, with a
// gain. Without anything to go by it changes nothing.
ToneCurve FitToneCurve(const Histogram& target, const Histogram& source);
ToneTable FitToneTable(const Histogram& target, const Histogram& source);

// What several pictures went through, to be taken back as far as one curve for all can do it.
class ToneChanges {
public:
    void Add(const Histogram& levels, const ToneCurve& change);
    // What brings the brightest level of all back to where it was, at least 1.
    float Stretch() const;
    // Stretches all levels up to the brightest so far, and bends what lies between it and black, so that
    // nothing burns out or goes black.
    ToneCurve FitReturn(float stretch) const;

private:
    std::array<double, 256> before_{}, after_{}; // how often each level occurs
    std::array<double, 256> wanted_{};           // sums of what the levels after the change were before
};
