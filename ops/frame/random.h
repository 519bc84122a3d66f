// Private. The random numbers of the effects. Their pictures depend on this very sequence, so it is not the C
// library's. Each thread has one of its own: draw on the caller's thread (Order::kInTurn), and one number a
// statement, since the order within an expression is not fixed.
#pragma once

#include <cstdint>

namespace ops {

constexpr int32_t kRandomMax = 32767;

inline thread_local uint32_t randomState = 1;

inline void SeedRandom(uint32_t seed) {
    randomState = seed;
}

inline int32_t NextRandom() {
    randomState = randomState * 214013 + 2531011;
    return randomState >> 16 & kRandomMax;
}

} // namespace ops
