// Private: the directions in which a picture grows brighter, and what a keypoint's surroundings look like in
// them.
#pragma once

#include <array>

// Of the samples 1 .. width - 2 of a row that has rows around it. Angles run from 0 to 2 pi.
void FindGradients(const float* row, int width, float* magnitudes, float* angles);

// Some gradients of a row. Each counts as much as its column's share of the row's.
struct GradientRow {
    int first, count;
    const float *magnitudes, *angles, *shares;
    float share;
};

// Histograms of eight directions in four by four cells that turn and grow with the keypoint.
class Descriptor {
public:
    // The keypoint's column, its direction, and the side of a cell in samples.
    Descriptor(float x, float angle, float cellSide);
    // The row lies so far below the keypoint.
    void Add(const GradientRow& row, float dy);
    std::array<float, 128> Histograms() const;

private:
    // With a border that takes what falls beside the cells. It is two cells wide at the far side, where
    // rounding can push a sample one cell further.
    static constexpr int kAcross = 7;
    static constexpr int kDirections = 8;

    void AddSome(const GradientRow& row, int begin, int count, float dy);

    float x_, angle_, cosine_, sine_;
    float cells_[kAcross * kAcross][kDirections] = {};
};
