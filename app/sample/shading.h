// Colours as amounts of light, and the noise that everything in the landscape is made of.
#pragma once

#include <algorithm>
#include <cmath>
#include <cstdint>

struct Light {
    float red, green, blue;

    Light operator+(Light other) const { return {red + other.red, green + other.green, blue + other.blue}; }
    Light operator*(Light other) const { return {red * other.red, green * other.green, blue * other.blue}; }
    Light operator*(float factor) const { return {red * factor, green * factor, blue * factor}; }
};

inline Light Mix(Light from, Light to, float share) {
    return from * (1 - share) + to * share;
}

// 0 before `from`, 1 after `to`, and a smooth slope between them.
inline float Ease(float from, float to, float value) {
    const float t = std::clamp((value - from) / (to - from), 0.f, 1.f);
    return t * t * (3 - 2 * t);
}

// From 0 to 1, always the same for the same numbers.
inline float Chance(int a, int b) {
    uint32_t bits = uint32_t(a) * 0x8DA6B343u + uint32_t(b) * 0xD8163841u + 0x9E3779B9u;
    bits = (bits ^ bits >> 15) * 0x2C1B3C6Du;
    bits = (bits ^ bits >> 12) * 0x297A2D39u;
    return float(bits >> 8) / (1 << 24);
}

// From 0 to 1, with bumps one unit apart.
inline float Noise(float x, float y) {
    const int column = int(x) - (x < 0), row = int(y) - (y < 0);
    const float u = Ease(0, 1, x - column), v = Ease(0, 1, y - row);
    const float a = Chance(column, row), b = Chance(column + 1, row);
    const float c = Chance(column, row + 1), d = Chance(column + 1, row + 1);
    return a + (b - a) * u + (c - a) * v + (a - b - c + d) * u * v;
}

// Doubles the scale and turns it, so that the grids of two octaves don't line up.
inline void NextOctave(float& x, float& y) {
    const float turned = 1.6f * x - 1.2f * y + 5.3f;
    y = 1.2f * x + 1.6f * y + 1.7f;
    x = turned;
}

// From 0 to 1, with finer bumps on the bumps.
inline float Billows(float x, float y, int octaves) {
    float sum = 0, weight = 0.5f;
    for (int i = 0; i < octaves; i++, weight /= 2, NextOctave(x, y))
        sum += weight * Noise(x, y);
    return sum + weight;
}

// From 0 to about 1, with sharp crests and smooth valleys.
inline float Ridges(float x, float y, int octaves) {
    float sum = 0, weight = 0.55f, last = 1;
    for (int i = 0; i < octaves; i++, weight *= 0.52f, NextOctave(x, y)) {
        const float crest = 1 - std::abs(2 * Noise(x, y) - 1);
        sum += weight * crest * crest * last;
        last = 0.45f + 0.55f * crest;
    }
    return sum;
}
