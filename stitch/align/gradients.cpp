/*
 * Turns rows of samples into gradients and gathers these into histograms around a keypoint.
 * `FindGradients` fills a row's magnitudes and angles; a `Descriptor` is made for one keypoint,
 * gets the rows through `Add`, and gives the sums with `Histograms`. `Add` narrows a row to what
 * can reach the cells and passes it on in pieces to `AddSome`, which works out the shares of all
 * samples first and adds them afterwards. The sums build up in `cells_` over all rows and are not
 * normalised here.
 */
#include "stitch/align/gradients.h"

#include "platform/vector_code.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <numbers>

namespace {

constexpr float kPi = std::numbers::pi_v<float>;
// Also the size of the arrays in `Shares`, so no piece may be longer.
constexpr int kSamplesAtOnce = 64;

// Eight numbers, one for each direction, so a vector holds a whole cell.
typedef float Directions __attribute__((vector_size(32)));

typedef int DirectionIndices __attribute__((vector_size(32)));
constexpr DirectionIndices kEach = {0, 1, 2, 3, 4, 5, 6, 7};

// How samples count: for the cell before them in both directions, the next one, and the two below.
struct Shares {
    int cells[kSamplesAtOnce];      // -1 for a sample that is too far away
    int directions[kSamplesAtOnce]; // each sample lies between this one and the next
    float rests[kSamplesAtOnce];    // how far
    float ofCells[4][kSamplesAtOnce];
};

} // namespace

// The polynomial is the arc tangent's to within a rounding error; the library's function takes one number at
// a time.
VECTOR_CODE void FindGradients(const float* row, int width, float* __restrict magnitudes,
                               float* __restrict angles) {
    for (int x = 1; x < width - 1; ++x) {
        // The rows above and below must lie directly before and after this one in memory, `width`
        // samples away.
        const float gx = 0.5f * (row[x + 1] - row[x - 1]), gy = 0.5f * (row[x + width] - row[x - width]);
        magnitudes[x] = std::sqrt(gx * gx + gy * gy);
        const float across = std::abs(gx), up = std::abs(gy);
        // The smaller over the larger keeps the slope within 0 .. 1, where the polynomial holds.
        // The tiny addend makes it 0 on flat ground instead of 0 / 0.
        const float slope = std::min(across, up) / (std::max(across, up) + 1e-30f), s = slope * slope;
        float angle = -0.00170117007f;
        for (const float factor : {0.0104876493f, -0.0303518648f, 0.057089556f, -0.0834972497f, 0.109323415f,
                                   -0.142600161f, 0.199980753f, -0.333332763f, 1.0f})
            angle = angle * s + factor;
        angle *= slope;
        // Unfolds the angle step by step, so the order matters. For gx -1 and gy 2 the slope 0.5
        // gives 0.464; as `up` is larger this becomes 1.107, and as gx is negative 2.034.
        angle = up > across ? kPi / 2 - angle : angle;
        angle = gx < 0 ? kPi - angle : angle;
        angles[x] = gy < 0 ? 2 * kPi - angle : angle;
    }
}

// Dividing by the cell's side here makes all later offsets come out in cells. The side must not be
// 0.
Descriptor::Descriptor(float x, float angle, float cellSide)
    : x_(x), angle_(angle), cosine_(std::cos(angle) / cellSide), sine_(std::sin(angle) / cellSide) {}

VECTOR_CODE void Descriptor::Add(const GradientRow& row, float dy) {
    // Half of the row passes by the cells. What lies near their edges is looked at sample by sample.
    float left = 0, right = float(row.count);
    const auto cut = [&](float slope, float start) { // slope * dx + start lies in -1 .. 4
        // Along this direction the row hardly moves, and the division would be useless. The row
        // stays as it is, and `AddSome` drops what is outside.
        if (std::abs(slope) < 1e-3f)
            return;
        // Where the line reaches -1 and, 5 cells on, 4. With slope 0.25, start 1.5, the keypoint
        // at 100 and the row's first sample at 80, these are 10 and 30, and samples 9 to 31 stay.
        // A falling slope swaps the two, hence min and max.
        const float a = (-1 - start) / slope + x_ - float(row.first), b = a + 5 / slope;
        left = std::max(left, std::min(a, b) - 1);
        right = std::min(right, std::max(a, b) + 2);
    };
    // The keypoint itself lies at 1.5, midway between the centres 1 and 2.
    cut(cosine_, sine_ * dy + 1.5f);
    cut(-sine_, cosine_ * dy + 1.5f);
    const int end = int(right);
    for (int begin = int(left); begin < end; begin += kSamplesAtOnce)
        AddSome(row, begin, std::min(end - begin, kSamplesAtOnce), dy);
}

[[gnu::always_inline]] inline void Descriptor::AddSome(const GradientRow& row, int begin, int count,
                                                       float dy) {
    Shares shares;
    for (int i = 0; i < count; ++i) {
        const float dx = float(row.first + begin + i) - x_;
        // 0 .. 3 are the centres of the cells.
        const float x = cosine_ * dx + sine_ * dy + 1.5f, y = -sine_ * dx + cosine_ * dy + 1.5f;
        // The conversion cuts towards 0, so 1 is added first: -0.3 must give -1, not 0.
        const int column = int(x + 1) - 1, line = int(y + 1) - 1;
        const int isOutside = (x <= -1) | (x >= 4) | (y <= -1) | (y >= 4);
        shares.cells[i] = ((line + 1) * kAcross + column + 1) | -isOutside;
        const float magnitude = row.share * row.shares[begin + i] * row.magnitudes[begin + i];
        // With rests of 0.25 and 0.5 the four cells get 0.375, 0.125, 0.375 and 0.125 of the
        // magnitude.
        const float restX = x - float(column), restY = y - float(line);
        shares.ofCells[0][i] = magnitude * (1 - restX) * (1 - restY);
        shares.ofCells[1][i] = magnitude * restX * (1 - restY);
        shares.ofCells[2][i] = magnitude * (1 - restX) * restY;
        shares.ofCells[3][i] = magnitude * restX * restY;
        // The direction relative to the keypoint's. One full turn added is enough as long as both
        // angles lie in 0 .. 2 pi.
        float turn = angle_ - row.angles[begin + i];
        turn = turn < 0 ? turn + 2 * kPi : turn;
        const float direction = kDirections * turn / (2 * kPi);
        shares.directions[i] = int(direction);
        shares.rests[i] = direction - float(int(direction));
    }

    // Neighbouring samples mostly share their cells, whose sums stay in registers meanwhile.
    Directions a, b, c, d;
    int at = 0;
    const auto take = [&] {
        std::memcpy(&a, cells_[at], sizeof a);
        std::memcpy(&b, cells_[at + 1], sizeof b);
        std::memcpy(&c, cells_[at + kAcross], sizeof c);
        std::memcpy(&d, cells_[at + kAcross + 1], sizeof d);
    };
    const auto giveBack = [&] {
        std::memcpy(cells_[at], &a, sizeof a);
        std::memcpy(cells_[at + 1], &b, sizeof b);
        std::memcpy(cells_[at + kAcross], &c, sizeof c);
        std::memcpy(cells_[at + kAcross + 1], &d, sizeof d);
    };
    take();
    for (int i = 0; i < count; ++i) {
        if (shares.cells[i] < 0)
            continue;
        // The old sums must be written back before the new ones are read, as the two groups of
        // four often have cells in common.
        if (shares.cells[i] != at) {
            giveBack();
            at = shares.cells[i];
            take();
        }
        // Gives 0 for the sample's direction, 1 for the next one and more for the rest. The mask
        // closes the circle: after direction 7 comes 0, and a full turn, 8, counts as 0.
        const DirectionIndices on = (kEach - shares.directions[i]) & (kDirections - 1);
        const Directions weights = on == 0 ? 1 - shares.rests[i] : on == 1 ? shares.rests[i] : 0.0f;
        a += weights * shares.ofCells[0][i];
        b += weights * shares.ofCells[1][i];
        c += weights * shares.ofCells[2][i];
        d += weights * shares.ofCells[3][i];
    }
    // The last group is still only in the registers.
    giveBack();
}

std::array<float, 128> Descriptor::Histograms() const {
    std::array<float, 128> histograms;
    // Copies the inner four by four cells and leaves out the border; together they fill all 128
    // numbers.
    for (int row = 0; row < 4; ++row)
        for (int column = 0; column < 4; ++column)
            std::copy_n(cells_[(row + 1) * kAcross + column + 1], kDirections,
                        &histograms[(row * 4 + column) * kDirections]);
    return histograms;
}
