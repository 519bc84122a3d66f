// Private: mixes two pictures in three bands of detail: coarse shapes over the whole width of a band, fine
// detail over a few pixels.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <vector>

// One number a cell, row by row.
template <typename T>
struct Plane {
    int width = 0, height = 0;
    std::vector<T> cells;

    Plane() = default;
    Plane(int width, int height) : width(width), height(height), cells(static_cast<size_t>(width) * height) {}
    T* Row(int row) { return cells.data() + static_cast<size_t>(row) * width; }
    const T* Row(int row) const { return cells.data() + static_cast<size_t>(row) * width; }
};

constexpr int kBlendLevels = 3;
constexpr int kFullWeight = 4096;

using WeightPyramid = std::array<Plane<int32_t>, kBlendLevels>;

// The share of the first picture, cell by cell, 0 .. kFullWeight.
WeightPyramid MakeWeightPyramid(Plane<int32_t> weights);

// Rows farther away than this don't matter to a row of the mixture, so a band may be mixed in pieces that
// start at multiples of 4, where the cells of all levels line up.
constexpr int kBlendReach = 24;

// Mixes one colour channel of both pictures.
Plane<uint8_t> BlendPyramids(Plane<int16_t> first, const Plane<int16_t>& second,
                             const WeightPyramid& weights);
