// Plain loops over bytes that the compiler turns into vectors. The alpha of each pixel is spread over its
// three bytes first, a few pixels at a time.
#include "skin/surface/images/composing/row_mixing.h"

#include "platform/vector_code.h"

#include <algorithm>
#include <cstring>

namespace {

constexpr int kPixelsAtOnce = 64;

inline uint8_t Mixed(uint8_t target, uint8_t color, uint8_t alpha) {
    // The distance is taken without a sign, so the share rounds towards the target in both
    // directions. From 7 to 200 with alpha 128 it is 193 * 128 / 255 = 96, which gives 103; from
    // 200 to 7 it gives 104.
    const uint8_t distance = std::max(target, color) - std::min(target, color);
    const uint8_t share = DividedBy255(static_cast<uint16_t>(distance * alpha));
    return color > target ? target + share : target - share;
}

inline uint8_t Covered(uint8_t target, uint8_t color, uint8_t alpha) {
    // Stays within a byte as long as the colour is no larger than its alpha; otherwise the sum
    // wraps. Target 200 under colour 100 with alpha 128 gives 99 + 100 = 199.
    return DividedBy255(static_cast<uint16_t>((255 - alpha) * target)) + color;
}

inline void Spread(const uint8_t* alpha, uint8_t* bytes, int pixels) {
    for (int i = 0; i < pixels; i++) {
        bytes[3 * i] = alpha[i];
        bytes[3 * i + 1] = alpha[i];
        bytes[3 * i + 2] = alpha[i];
    }
}

// Texts and rounded corners leave most of their pixels alone.
inline bool IsTransparent(const uint8_t* alpha, int pixels) {
    // If the first byte is 0 and each byte equals the next, all are 0. Needs at least one pixel,
    // as the length would wrap below zero.
    return alpha[0] == 0 && std::memcmp(alpha, alpha + 1, pixels - 1) == 0;
}

} // namespace

VECTOR_CODE void MixRow(uint8_t* target, const uint8_t* color, const uint8_t* alpha, int pixels) {
    uint8_t spread[3 * kPixelsAtOnce];
    for (int at = 0; at < pixels; at += kPixelsAtOnce) {
        const int count = std::min(kPixelsAtOnce, pixels - at);
        // An alpha of 0 moves nothing, so the piece can be left out. CoverRow cannot do this: it
        // adds the colour even where alpha is 0.
        if (IsTransparent(alpha + at, count))
            continue;
        Spread(alpha + at, spread, count);
        uint8_t* to = target + 3 * at;
        const uint8_t* from = color + 3 * at;
        for (int i = 0; i < 3 * count; i++)
            to[i] = Mixed(to[i], from[i], spread[i]);
    }
}

VECTOR_CODE void MixRowEvenly(uint8_t* target, const uint8_t* color, uint8_t alpha, int pixels) {
    for (int i = 0; i < 3 * pixels; i++)
        target[i] = Mixed(target[i], color[i], alpha);
}

VECTOR_CODE void CoverRow(uint8_t* target, const uint8_t* color, const uint8_t* alpha, int pixels) {
    uint8_t spread[3 * kPixelsAtOnce];
    for (int at = 0; at < pixels; at += kPixelsAtOnce) {
        const int count = std::min(kPixelsAtOnce, pixels - at);
        Spread(alpha + at, spread, count);
        uint8_t* to = target + 3 * at;
        const uint8_t* from = color + 3 * at;
        for (int i = 0; i < 3 * count; i++)
            to[i] = Covered(to[i], from[i], spread[i]);
    }
}

VECTOR_CODE void JoinAlphaRow(uint8_t* target, const uint8_t* alpha, int pixels) {
    // Multiplies what both layers let through. Two alphas of 128 leave 127 * 127 / 255 = 63, so
    // together they hide 192.
    for (int i = 0; i < pixels; i++)
        target[i] = 255 - DividedBy255(static_cast<uint16_t>((255 - alpha[i]) * (255 - target[i])));
}

VECTOR_CODE void SetShareOfRow(uint8_t* target, const uint8_t* source, uint8_t alpha, int bytes) {
    for (int i = 0; i < bytes; i++)
        target[i] = DividedBy255(static_cast<uint16_t>(source[i] * alpha));
}

VECTOR_CODE void AddShareOfRow(uint8_t* target, const uint8_t* source, uint8_t alpha, int bytes) {
    // The sum wraps past 255. Two shares whose alphas add up to 255 stay within it.
    for (int i = 0; i < bytes; i++)
        target[i] += DividedBy255(static_cast<uint16_t>(source[i] * alpha));
}
