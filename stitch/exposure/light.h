// Private: what counts as light.
//
// Light is level / (1 - level), with levels from 0 to 1. So one gain suits all levels, gains can be chained,
// and black stays black and white white. All gains are logarithms.
#pragma once

#include <cmath>

constexpr int kBurntOut = 250; // levels from here on tell nothing

inline double Lit(double level, double gain) {
    const double light = level * std::exp(gain);
    return light / (light + 1 - level);
}

// The gain between two levels of 0 .. 255 is the difference of these.
inline double LogarithmOfLight(int level) {
    return std::log((level + 1.0) / (256.0 - level));
}
