/*
 * Does the arithmetic of composing, a row at a time, in plain loops over bytes or 16-bit samples.
 * Coverage is first spread, scaled or masked. Mixing then weighs by 255ths; for a target with
 * coverage of its own, JoinCoverage updates that coverage and turns the source's coverage into the
 * share that blending weighs by 256ths.
 */
#include "imaging/pixels/blend_rows.h"

#include "platform/vector_code.h"

#include <algorithm>
#include <cstring>

namespace {

// (product + 127) / 255 for a product of two bytes, in 16 bits.
inline uint16_t Rounded(uint16_t product) {
    // Divides without a division: 382 gives 510 + 1 = 511 and so 1, 383 gives 511 + 1 = 512 and so
    // 2.
    const uint16_t sum = product + 128;
    return static_cast<uint16_t>(sum + (static_cast<uint16_t>(sum - 1) >> 8)) >> 8;
}

inline uint8_t Mixed(uint8_t target, uint8_t source, uint8_t coverage) {
    // Inverting the bits of a byte gives 255 - coverage.
    const uint16_t rest = static_cast<uint8_t>(~coverage) * target, added = coverage * source;
    return static_cast<uint8_t>(Rounded(rest) + Rounded(added));
}

// A share of 255 stands for the whole; 255/256 never occurs.
inline uint8_t Blended(uint8_t target, uint8_t source, uint8_t share) {
    const uint16_t part = share + (share == 255);
    // The weights add up to 256, so the sum stays within 65280 and fits 16 bits.
    return static_cast<uint16_t>(target * (256 - part) + source * part) >> 8;
}

inline uint16_t Doubled(uint8_t high) {
    // Repeats the byte in both halves, so 255 becomes 65535 and 0 stays 0.
    return static_cast<uint16_t>(high * 257);
}

} // namespace

VECTOR_CODE void SpreadCoverage(uint8_t* spread, const uint8_t* coverage, int pixels, int channels) {
    // Any count other than 3 is treated as one byte a pixel.
    if (channels != 3) {
        std::memcpy(spread, coverage, pixels);
        return;
    }
    for (int i = 0; i < pixels; ++i) {
        spread[3 * i] = coverage[i];
        spread[3 * i + 1] = coverage[i];
        spread[3 * i + 2] = coverage[i];
    }
}

VECTOR_CODE void ScaleCoverage(uint8_t* coverage, uint8_t opacity, int pixels) {
    for (int i = 0; i < pixels; ++i)
        coverage[i] = static_cast<uint8_t>(Rounded(static_cast<uint16_t>(coverage[i] * opacity)));
}

VECTOR_CODE void MaskCoverage(uint8_t* coverage, const uint8_t* mask, int pixels) {
    for (int i = 0; i < pixels; ++i)
        coverage[i] = static_cast<uint8_t>(Rounded(static_cast<uint16_t>(coverage[i] * mask[i])));
}

VECTOR_CODE void MixRow(uint8_t* target, const uint8_t* source, const uint8_t* coverage, int bytes) {
    for (int i = 0; i < bytes; ++i)
        target[i] = Mixed(target[i], source[i], coverage[i]);
}

// On entry share holds the source's coverage, on return its part in the joined pixel. Both arrays
// are rewritten, so a caller that still needs the source's coverage must keep a copy.
VECTOR_CODE void JoinCoverage(uint8_t* targetCoverage, uint8_t* share, int pixels) {
    constexpr int kAtOnce = 64;
    for (int done = 0; done < pixels; done += kAtOnce, targetCoverage += kAtOnce, share += kAtOnce) {
        const int count = std::min(kAtOnce, pixels - done);
        uint8_t any = 0, every = 255;
        for (int i = 0; i < count; ++i) {
            any |= targetCoverage[i];
            every &= targetCoverage[i];
        }
        // Over full coverage the long way would give the same: the coverage stays 255 and the
        // share stays as it is.
        if (every == 255) // mostly everything or nothing is there
            continue;
        if (any == 0) {
            std::memcpy(targetCoverage, share, count);
            // With nothing beneath, the source makes up the whole pixel wherever it covers at all.
            for (int i = 0; i < count; ++i)
                share[i] = share[i] ? 255 : 0;
            continue;
        }
        for (int i = 0; i < count; ++i) {
            const uint8_t under = targetCoverage[i], over = share[i];
            // Under 128 and over 128 join to 256 - 64 = 192, and the share is 256 * 128 / 192, cut
            // to 170. Where both are 0, the divisor of 1 keeps the share at 0.
            const int joined = under + over - Rounded(static_cast<uint16_t>(under * over));
            // Exact: quotients of such small numbers that are not whole are far from it.
            const int part = static_cast<int>(256.0f * over / static_cast<float>(std::max(joined, 1)));
            targetCoverage[i] = static_cast<uint8_t>(joined);
            share[i] = static_cast<uint8_t>(std::min(part, 255));
        }
    }
}

VECTOR_CODE void BlendRow(uint8_t* target, const uint8_t* source, const uint8_t* share, int bytes) {
    for (int i = 0; i < bytes; ++i)
        target[i] = Blended(target[i], source[i], share[i]);
}

VECTOR_CODE void MixSamples(Sample* target, const Sample* source, const uint8_t* coverage, int samples) {
    for (int i = 0; i < samples; ++i) {
        // Works on the high bytes alone, so the low ones are lost: at coverage 0 a sample of
        // 0x1234 would become 0x1212. The next line therefore takes the untouched sample at 0 and
        // 255.
        const uint16_t mixed = Doubled(Mixed(target[i] >> 8, source[i] >> 8, coverage[i]));
        target[i] = coverage[i] == 0 ? target[i] : coverage[i] == 255 ? source[i] : mixed;
    }
}

VECTOR_CODE void BlendSamples(Sample* target, const Sample* source, const uint8_t* coverage,
                              const uint8_t* share, int samples) {
    for (int i = 0; i < samples; ++i) {
        const uint16_t blended = Doubled(Blended(target[i] >> 8, source[i] >> 8, share[i]));
        // Coverage picks the samples to keep or copy in full precision; the share weighs those
        // between.
        target[i] = coverage[i] == 0 ? target[i] : coverage[i] == 255 ? source[i] : blended;
    }
}
