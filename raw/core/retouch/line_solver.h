// Private to raw/. Moves the values along columns or rows of a spot towards what is wanted of them. Nearly
// all the time of healing is spent here.
#pragma once

#include <cstddef>
#include <span>
#include <vector>

namespace raw {

// A column or row of cells, from its first masked one to its last.
struct Line {
    size_t first, step, count;

    size_t Cell(size_t index) const { return first + index * step; }
};

// A number for each channel, and a spare one that fills the vector. The channels never mix.
struct alignas(32) Color {
    typedef double Lanes __attribute__((vector_size(32)));
    Lanes lanes = {};
};
using Colors = std::vector<Color>;

// What a line's values should meet: the patch's second differences, and the known pixels near its marked
// cells. The matrix has -1 on both sides of its diagonal.
struct LineSystem {
    Line line;
    std::vector<double> diagonal;
    Colors wanted;
};

// So many lines fill the widest vectors.
constexpr size_t kLinesAtOnce = 8;

// Conjugate gradients on each line and channel, from the values that are in the cells. Lines of one cell are
// left alone.
void DescendLines(std::span<const LineSystem> systems, size_t steps, double damping, Color* cells);

} // namespace raw
