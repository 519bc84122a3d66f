#include "stitch/blend/pyramid_blend.h"

#include "platform/vector_code.h"

#include <algorithm>

// Both filters weigh with [1 5 8 5 1] / 20 in each direction. The sums over a column come first and stay
// whole; one division by 400 ends each cell, rounding towards zero.

namespace {

constexpr int kScale = 400;
constexpr int kMargin = 2;

// Samples beyond an end are mirrored about it, as often as it takes.
int Mirrored(int index, int count) {
    if (count <= 1) // none: a narrow band has no coarsest level
        return 0;
    while (index < 0 || index >= count)
        index = index < 0 ? -index : 2 * (count - 1) - index;
    return index;
}

template <typename T>
VECTOR_CODE void SumFive(const T* a, const T* b, const T* c, const T* d, const T* e, int width,
                         int32_t* sums) {
    for (int x = 0; x < width; x++)
        sums[x] = 8 * c[x] + 5 * (b[x] + d[x]) + a[x] + e[x];
}

template <typename T>
VECTOR_CODE void SumFour(const T* a, const T* b, const T* c, const T* d, int width, int32_t* sums) {
    for (int x = 0; x < width; x++)
        sums[x] = 8 * (b[x] + c[x]) + 2 * (a[x] + d[x]);
}

// Sums of one row with a mirrored margin on both sides.
class SumRow {
public:
    explicit SumRow(int width) : width_(width), sums_(width + 2 * kMargin) {}

    int32_t* Cells() { return sums_.data() + kMargin; }
    void FillMargins() {
        int32_t* cells = Cells();
        for (int i = 1; i <= kMargin; i++) {
            cells[-i] = cells[Mirrored(-i, width_)];
            cells[width_ - 1 + i] = cells[Mirrored(width_ - 1 + i, width_)];
        }
    }

private:
    int width_;
    std::vector<int32_t> sums_;
};

template <typename T>
VECTOR_CODE void ReduceRow(const int32_t* sums, int width, T* out) {
    for (int x = 0; x < width; x++)
        out[x] = static_cast<T>(
            (8 * sums[2 * x] + 5 * (sums[2 * x - 1] + sums[2 * x + 1]) + sums[2 * x - 2] + sums[2 * x + 2]) /
            kScale);
}

template <typename T>
VECTOR_CODE void ExpandRow(const int32_t* sums, int width, int sign, T* out) {
    for (int x = 0; x < width; x++) {
        const int32_t even =
            (8 * sums[x] + 5 * (sums[x - 1] + sums[x + 1]) + sums[x - 2] + sums[x + 2]) / kScale;
        const int32_t odd = (8 * (sums[x] + sums[x + 1]) + 2 * (sums[x - 1] + sums[x + 2])) / kScale;
        out[2 * x] = static_cast<T>(out[2 * x] + sign * even);
        out[2 * x + 1] = static_cast<T>(out[2 * x + 1] + sign * odd);
    }
}

// Half the width and height, rounded down.
template <typename T>
Plane<T> Reduce(const Plane<T>& fine) {
    Plane<T> coarse(fine.width / 2, fine.height / 2);
    SumRow sums(fine.width);
    auto row = [&](int y) { return fine.Row(Mirrored(y, fine.height)); };
    for (int y = 0; y < coarse.height; y++) {
        SumFive(row(2 * y - 2), row(2 * y - 1), row(2 * y), row(2 * y + 1), row(2 * y + 2), fine.width,
                sums.Cells());
        sums.FillMargins();
        ReduceRow(sums.Cells(), coarse.width, coarse.Row(y));
    }
    return coarse;
}

// Adds the enlarged coarse level to the fine one, or takes it away. An odd last row or column of the fine
// level is left as it is.
template <typename T>
void Expand(const Plane<T>& coarse, int sign, Plane<T>& fine) {
    SumRow sums(coarse.width);
    auto row = [&](int y) { return coarse.Row(Mirrored(y, coarse.height)); };
    for (int y = 0; y < coarse.height; y++) {
        SumFive(row(y - 2), row(y - 1), row(y), row(y + 1), row(y + 2), coarse.width, sums.Cells());
        sums.FillMargins();
        ExpandRow(sums.Cells(), coarse.width, sign, fine.Row(2 * y));
        SumFour(row(y - 1), row(y), row(y + 1), row(y + 2), coarse.width, sums.Cells());
        sums.FillMargins();
        ExpandRow(sums.Cells(), coarse.width, sign, fine.Row(2 * y + 1));
    }
}

template <typename T>
std::array<Plane<T>, kBlendLevels> MakePyramid(Plane<T> picture) {
    std::array<Plane<T>, kBlendLevels> levels{std::move(picture)};
    for (int l = 1; l < kBlendLevels; l++)
        levels[l] = Reduce(levels[l - 1]);
    return levels;
}

// Each level keeps what the next coarser one can't show; the coarsest keeps its picture.
std::array<Plane<int16_t>, kBlendLevels> MakeDetailPyramid(Plane<int16_t> picture) {
    auto levels = MakePyramid(std::move(picture));
    for (int l = 0; l + 1 < kBlendLevels; l++)
        Expand(levels[l + 1], -1, levels[l]);
    return levels;
}

constexpr int kFiner = 8; // than whole levels: what one lacks is often little more than its fractions

VECTOR_CODE void Subtract(const int16_t* from, const int16_t* cells, size_t count, int16_t* difference) {
    for (size_t i = 0; i < count; i++)
        difference[i] = static_cast<int16_t>((from[i] - cells[i]) * kFiner);
}

VECTOR_CODE void Multiply(const int16_t* cells, const int32_t* weights, size_t count, int32_t* weighted) {
    for (size_t i = 0; i < count; i++)
        weighted[i] = weights[i] * cells[i] / kFiner;
}

VECTOR_CODE void Add(const int16_t* cells, const int32_t* weighted, size_t count, uint8_t* bytes) {
    for (size_t i = 0; i < count; i++) {
        const int32_t level = (cells[i] * kFullWeight + weighted[i] + kFullWeight / 2) / kFullWeight;
        bytes[i] = static_cast<uint8_t>(level < 0 ? 0 : level > 255 ? 255 : level);
    }
}

} // namespace

WeightPyramid MakeWeightPyramid(Plane<int32_t> weights) {
    return MakePyramid(std::move(weights));
}

// What the second picture lacks is added to it, so that only this needs levels.
Plane<uint8_t> BlendPyramids(Plane<int16_t> first, const Plane<int16_t>& second,
                             const WeightPyramid& weights) {
    Subtract(first.cells.data(), second.cells.data(), first.cells.size(), first.cells.data());
    const auto difference = MakeDetailPyramid(std::move(first));
    std::array<Plane<int32_t>, kBlendLevels> added;
    for (int l = kBlendLevels - 1; l >= 0; l--) {
        added[l] = Plane<int32_t>(difference[l].width, difference[l].height);
        Multiply(difference[l].cells.data(), weights[l].cells.data(), added[l].cells.size(),
                 added[l].cells.data());
        if (l + 1 < kBlendLevels)
            Expand(added[l + 1], 1, added[l]);
    }
    Plane<uint8_t> picture(second.width, second.height);
    Add(second.cells.data(), added[0].cells.data(), picture.cells.size(), picture.cells.data());
    return picture;
}
