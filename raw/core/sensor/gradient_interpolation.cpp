// The missing colours of a four-colour mosaic: first the weighted mean of the neighbours, then the colour
// differences along those of eight directions in which the picture changes least.
#include "raw/core/sensor/four_colors.h"

#include <vector>

namespace raw {
namespace {

// The pattern repeats after this many rows and columns, so 16 prepared cells serve the whole
// image.
constexpr int32_t kPatternRows = 8, kPatternColumns = 2;
constexpr int32_t kDirectionCount = 8;
constexpr int32_t kReach = 2; // of a gradient, in pixels
// One, in the fixed-point means of InterpolateLinearly.
constexpr int32_t kMeanOne = 256;

// The row comes first here, while Pixels::At takes x first.
struct Step {
    int32_t y, x;
};

// Clockwise from the upper left. Bit n of Term::directions means entry n, so the order is tied to
// the masks in kTerms: 0x01 is up and left, 0x88 is right and left.
constexpr Step kDirections[kDirectionCount] = {{-1, -1}, {-1, 0}, {-1, 1}, {0, 1},
                                               {1, 1},   {1, 0},  {1, -1}, {0, -1}};

// The difference of two places, doubled `doublings` times, adds to the gradients whose bits are set.
struct Term {
    Step from, to;
    int32_t doublings;
    uint8_t directions;
};

// The places lie within two pixels of the centre, which is why kReach is 2. For example {{-1, 0},
// {1, 0}, 1, 0x22} compares the pixel above with the one below, doubles the difference and adds it
// to the gradients up and down.
constexpr Term kTerms[] = {
    {{-2, -2}, {0, -1}, 0, 0x01}, {{-2, -2}, {0, 0}, 1, 0x01},  {{-2, -1}, {-1, 0}, 0, 0x01},
    {{-2, -1}, {0, -1}, 0, 0x02}, {{-2, -1}, {0, 0}, 0, 0x03},  {{-2, -1}, {0, 1}, 1, 0x01},
    {{-2, 0}, {0, -1}, 0, 0x06},  {{-2, 0}, {0, 0}, 1, 0x02},   {{-2, 0}, {0, 1}, 0, 0x03},
    {{-2, 1}, {-1, 0}, 0, 0x04},  {{-2, 1}, {0, -1}, 1, 0x04},  {{-2, 1}, {0, 0}, 0, 0x06},
    {{-2, 1}, {0, 1}, 0, 0x02},   {{-2, 2}, {0, 0}, 1, 0x04},   {{-2, 2}, {0, 1}, 0, 0x04},
    {{-1, -2}, {-1, 0}, 0, 0x80}, {{-1, -2}, {0, -1}, 0, 0x01}, {{-1, -2}, {1, -1}, 0, 0x01},
    {{-1, -2}, {1, 0}, 1, 0x01},  {{-1, -1}, {-1, 1}, 0, 0x88}, {{-1, -1}, {1, -2}, 0, 0x40},
    {{-1, -1}, {1, -1}, 0, 0x22}, {{-1, -1}, {1, 0}, 0, 0x33},  {{-1, -1}, {1, 1}, 1, 0x11},
    {{-1, 0}, {-1, 2}, 0, 0x08},  {{-1, 0}, {0, -1}, 0, 0x44},  {{-1, 0}, {0, 1}, 0, 0x11},
    {{-1, 0}, {1, -2}, 1, 0x40},  {{-1, 0}, {1, -1}, 0, 0x66},  {{-1, 0}, {1, 0}, 1, 0x22},
    {{-1, 0}, {1, 1}, 0, 0x33},   {{-1, 0}, {1, 2}, 1, 0x10},   {{-1, 1}, {1, -1}, 1, 0x44},
    {{-1, 1}, {1, 0}, 0, 0x66},   {{-1, 1}, {1, 1}, 0, 0x22},   {{-1, 1}, {1, 2}, 0, 0x10},
    {{-1, 2}, {0, 1}, 0, 0x04},   {{-1, 2}, {1, 0}, 1, 0x04},   {{-1, 2}, {1, 1}, 0, 0x04},
    {{0, -2}, {0, 0}, 1, 0x80},   {{0, -1}, {0, 1}, 1, 0x88},   {{0, -1}, {1, -2}, 0, 0x40},
    {{0, -1}, {1, 0}, 0, 0x11},   {{0, -1}, {2, -2}, 0, 0x40},  {{0, -1}, {2, -1}, 0, 0x20},
    {{0, -1}, {2, 0}, 0, 0x30},   {{0, -1}, {2, 1}, 1, 0x10},   {{0, 0}, {0, 2}, 1, 0x08},
    {{0, 0}, {2, -2}, 1, 0x40},   {{0, 0}, {2, -1}, 0, 0x60},   {{0, 0}, {2, 0}, 1, 0x20},
    {{0, 0}, {2, 1}, 0, 0x30},    {{0, 0}, {2, 2}, 1, 0x10},    {{0, 1}, {1, 0}, 0, 0x44},
    {{0, 1}, {1, 2}, 0, 0x10},    {{0, 1}, {2, -1}, 1, 0x40},   {{0, 1}, {2, 0}, 0, 0x60},
    {{0, 1}, {2, 1}, 0, 0x20},    {{0, 1}, {2, 2}, 0, 0x10},    {{1, -2}, {1, 0}, 0, 0x80},
    {{1, -1}, {1, 1}, 0, 0x88},   {{1, 0}, {1, 2}, 0, 0x08},    {{1, 0}, {2, -1}, 0, 0x40},
    {{1, 0}, {2, 1}, 0, 0x10}};

// What the pattern makes of the terms and directions at one of its places. Offsets count samples.
struct Cell {
    // Both offsets include the colour and so lead straight to a sample. Neighbor::pixel leads to
    // the first of a neighbour's four samples, and the colour is added when it is used.
    struct Difference {
        ptrdiff_t from, to;
        int32_t doublings;
        uint8_t directions;
    };
    struct Neighbor {
        ptrdiff_t pixel;
        ptrdiff_t ownBeyond; // the cell's own colour two steps away, if the neighbour lacks it; else 0
    };

    int32_t own = 0;
    std::vector<Difference> differences;
    std::array<Neighbor, kDirectionCount> neighbors{};
};

// Resolves the pattern once for each place, so that the loop over pixels needs no colour lookups.
// The offsets depend on the width: a cell fits only images as wide as the one given here.
Cell MakeCell(Pixels image, uint32_t pattern, int32_t row, int32_t column) {
    const auto colorAt = [&](Step step) { return FilterColor(pattern, row + step.y, column + step.x); };
    const auto offset = [&](Step step) { return (ptrdiff_t{step.y} * image.width + step.x) * kFourColors; };
    Cell cell;
    cell.own = colorAt({0, 0});
    for (const Term& term : kTerms) {
        const int32_t color = colorAt(term.from);
        // A pair exactly this far apart both ways is dropped. Where the term's colour lies both to
        // the right and below, as green does around a red pixel of a Bayer mosaic, {-2, -1} to {0,
        // 1} goes and {-1, 0} to {0, -1} stays.
        const int32_t diagonal = colorAt({0, 1}) == color && colorAt({1, 0}) == color ? 2 : 1;
        const bool isDiagonal =
            std::abs(term.from.y - term.to.y) == diagonal && std::abs(term.from.x - term.to.x) == diagonal;
        // Both ends must be measured in the same colour; otherwise a difference between colours
        // would pass for an edge.
        if (colorAt(term.to) == color && !isDiagonal)
            cell.differences.push_back(
                {offset(term.from) + color, offset(term.to) + color, term.doublings, term.directions});
    }
    for (int32_t direction = 0; direction < kDirectionCount; ++direction) {
        const Step near = kDirections[direction], far = {2 * near.y, 2 * near.x};
        const bool beyond = colorAt(near) != cell.own && colorAt(far) == cell.own;
        // 0 can mean none, because the far place is never the pixel itself.
        cell.neighbors[direction] = {offset(near), beyond ? offset(far) + cell.own : 0};
    }
    return cell;
}

// Neighbours beside, above and below weigh twice as much as those at the corners.
void InterpolateLinearly(Pixels image, uint32_t pattern, int32_t x, int32_t y) {
    // Reads the measured sample of each neighbour and writes only colours that the pixel lacks. No
    // result feeds another, so the order of the pixels does not matter.
    std::array<int32_t, kFourColors> sums{}, weights{};
    for (const Step step : kDirections) {
        const int32_t color = FilterColor(pattern, y + step.y, x + step.x);
        const int32_t weight = step.x == 0 || step.y == 0 ? 2 : 1;
        sums[color] += image.At(x + step.x, y + step.y)[color] * weight;
        weights[color] += weight;
    }
    for (int32_t color = 0; color < kFourColors; ++color)
        if (color != FilterColor(pattern, y, x) && weights[color] > 0)
            image.At(x, y)[color] =
                static_cast<uint16_t>(sums[color] * (kMeanOne / weights[color]) / kMeanOne);
}

// Adds to the pixel's own sample the mean difference between each colour and its own, taken over
// the smooth directions. `pixel` must lie in the untouched linear copy, `result` in the image.
void InterpolateByGradients(const Cell& cell, const uint16_t* pixel, uint16_t* result) {
    std::array<int32_t, kDirectionCount> gradients{};
    for (const Cell::Difference& term : cell.differences) {
        const int32_t difference = std::abs(pixel[term.from] - pixel[term.to]) << term.doublings;
        for (int32_t direction = 0; direction < kDirectionCount; ++direction)
            gradients[direction] += (term.directions >> direction & 1) * difference;
    }
    const int32_t smallest = std::ranges::min(gradients), largest = std::ranges::max(gradients);
    // The surroundings are flat in each compared colour, so the linear values already in `result`
    // stay.
    if (largest == 0)
        return;

    const int32_t own = pixel[cell.own];
    std::array<int32_t, kFourColors> sums{};
    int32_t count = 0;
    for (int32_t direction = 0; direction < kDirectionCount; ++direction) {
        // With gradients from 200 to 8000, directions up to 4200 take part. The smallest always
        // passes, so count is at least 1 at the division below.
        if (gradients[direction] > smallest + largest / 2)
            continue;
        ++count;
        const Cell::Neighbor& neighbor = cell.neighbors[direction];
        for (int32_t color = 0; color < kFourColors; ++color)
            sums[color] += color == cell.own && neighbor.ownBeyond ? (own + pixel[neighbor.ownBeyond]) / 2
                                                                   : pixel[neighbor.pixel + color];
    }
    // The own colour gets a difference of 0 and keeps its measured value. For another, with own
    // 1000, two directions and sums of 2600 against 2200, the result is 1000 + 400 / 2 = 1200.
    // Sharp edges can overshoot, hence the clamp before narrowing.
    for (int32_t color = 0; color < kFourColors; ++color)
        result[color] =
            static_cast<uint16_t>(std::clamp(own + (sums[color] - sums[cell.own]) / count, 0, UINT16_MAX));
}

// Runs kernel(x, y) for the pixels that are at least `rim` from the edge.
template <typename Kernel>
void RunInside(Pixels image, int32_t rim, Kernel kernel) {
    // An image with no pixel that far inside is left alone, as its extent would be zero or
    // negative.
    if (std::min(image.width, image.height) > 2 * rim)
        RunKernel({image.width - 2 * rim, image.height - 2 * rim},
                  [&](int32_t x, int32_t y) { kernel(x + rim, y + rim); });
}

} // namespace

void BorderInterpolate(Pixels image, uint32_t pattern, int32_t border) {
    // The order is left, right, top, bottom. In a small image the inside is empty and each pixel
    // counts as border.
    const Rect inside = {border, image.width - border, border, image.height - border};
    RunKernel(image.Extent(), [&](int32_t x, int32_t y) {
        if (x >= inside.left && x < inside.right && y >= inside.top && y < inside.bottom)
            return;
        std::array<int32_t, kFourColors> sums{}, counts{};
        // The 3 x 3 window is cut at the edges, so a corner has four pixels to draw on. A colour
        // that none of them has keeps its old value.
        for (int32_t row = std::max(y - 1, 0); row <= std::min(y + 1, image.height - 1); ++row)
            for (int32_t column = std::max(x - 1, 0); column <= std::min(x + 1, image.width - 1); ++column) {
                const int32_t color = FilterColor(pattern, row, column);
                sums[color] += image.At(column, row)[color];
                ++counts[color];
            }
        for (int32_t color = 0; color < image.step; ++color)
            if (color != FilterColor(pattern, y, x) && counts[color] > 0)
                image.At(x, y)[color] = static_cast<uint16_t>(sums[color] / counts[color]);
    });
}

// The linear pass needs a full ring of neighbours, so the outermost pixels are filled separately.
// The second ring from the edge keeps its linear values, because the gradients reach two pixels.
void FourColorInterpolate(Pixels image, uint32_t pattern) {
    BorderInterpolate(image, pattern, 1);
    RunInside(image, 1, [&](int32_t x, int32_t y) { InterpolateLinearly(image, pattern, x, y); });

    std::vector<Cell> cells;
    for (int32_t place = 0; place < kPatternRows * kPatternColumns; ++place)
        cells.push_back(MakeCell(image, pattern, place / kPatternColumns, place % kPatternColumns));
    // The gradient pass reads this copy while it writes the image; otherwise a pixel would build
    // on neighbours that are already refined.
    std::vector<uint16_t> samples(image.data, image.data + image.Count() * kFourColors);
    const Pixels linear = {samples.data(), image.width, image.height, kFourColors};
    RunInside(image, kReach, [&](int32_t x, int32_t y) {
        // Matches the order in which the cells were pushed: x = 5, y = 10 is row 2, column 1 of
        // the pattern, cell 5.
        const Cell& cell = cells[y % kPatternRows * kPatternColumns + x % kPatternColumns];
        InterpolateByGradients(cell, linear.At(x, y), image.At(x, y));
    });
}

} // namespace raw
