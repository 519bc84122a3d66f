/*
 * Copies pixels from computed source places, fetching only the rectangle that those places span.
 * RemapRadially finds the places from a table of factors: it adds a column's and a row's share of
 * the squared distance, uses the sum as index, and applies the entry to the offset from the
 * centre. The places of a block then go to CopyPart, which splits the block as long as the fetch
 * would be too large.
 */
#include "ops/distort/remapping.h"

#include <bit>

namespace ops {
namespace {

// A whirl draws a block out into a long arc. A part is halved until what it comes from is not much larger.
constexpr int64_t kMostFetchedPerPixel = 16, kAlwaysFetched = 4096;

void CopyPart(const Pixels& block, const RECT& part, const LayerReader& source,
              std::span<const POINT> places) {
    const auto forPlaces = [&](auto visit) {
        for (int32_t y = part.top; y < part.bottom; ++y) {
            // The places are laid out for the whole block, so a part has to skip the rows above it
            // and the columns to its left.
            const POINT* place =
                &places[size_t(y - block.rect.top) * block.Width() + (part.left - block.rect.left)];
            for (int32_t x = part.left; x < part.right; ++x, ++place)
                if (Contains(source.Bounds(), *place))
                    visit(x, y, *place);
        }
    };
    // This start value is empty and gives way to the first place found. It stays empty when no
    // place lies inside the layer, and then nothing is fetched.
    RECT from{INT32_MAX, INT32_MAX, 0, 0};
    forPlaces([&](int32_t, int32_t, POINT at) {
        from = {std::min(from.left, at.x), std::min(from.top, at.y), std::max(from.right, at.x + 1),
                std::max(from.bottom, at.y + 1)};
    });
    if (IsEmpty(from))
        return;
    // A part of 64 by 64 may fetch up to 4096 + 16 * 4096 = 69632 pixels. A single pixel needs
    // only one, so the halving always ends.
    if (int64_t{WidthOf(from)} * HeightOf(from) >
        kAlwaysFetched + kMostFetchedPerPixel * WidthOf(part) * HeightOf(part)) {
        RECT first = part, second = part;
        if (WidthOf(part) > HeightOf(part))
            first.right = second.left = part.left + WidthOf(part) / 2;
        else
            first.bottom = second.top = part.top + HeightOf(part) / 2;
        CopyPart(block, first, source, places);
        CopyPart(block, second, source, places);
        return;
    }
    const PixelBuffer fetched = source.Fetch(from);
    WithPixelSize(block.pixelSize, [&]<int32_t kSize>() {
        forPlaces([&](int32_t x, int32_t y, POINT at) {
            std::memcpy(block.At(x, y), fetched.At(at.x, at.y), kSize);
        });
    });
}

// For each column or row, its share of the table's index. Large layers get a coarser one.
std::vector<int32_t> SquaredSteps(int64_t side, int64_t otherSide) {
    // For sides of 101 each, squared is 10000 and shift 9. Column 75 is 50 half pixels from the
    // centre, so its step is 2500 * 512 / 10000 = 128, a quarter of the table.
    const int64_t squared = (side - 1) * (side - 1);
    const int32_t bits =
        std::min<int32_t>(std::bit_width(uint64_t(squared + (otherSide - 1) * (otherSide - 1))), 31);
    const int32_t shift = std::min(31 - bits, kRadialStepBits);
    // A side of one pixel has squared 0; the lower limit avoids dividing by it.
    const int64_t divisor = std::max<int64_t>(squared >> (kRadialStepBits - shift), 1);
    std::vector<int32_t> steps(side);
    for (int64_t i = 0; i < side; ++i)
        steps[i] = static_cast<int32_t>(((2 * i + 1 - side) * (2 * i + 1 - side) << shift) / divisor);
    return steps;
}

} // namespace

void CopyFromPlaces(const Pixels& block, const LayerReader& source, std::span<const POINT> places) {
    CopyPart(block, block.rect, source, places);
}

OwnedLayer RemapRadially(ZelLayer* layer, const RadialTable& table, Upwards upwards,
                         const Progress& progress) {
    const RECT bounds = BoundsOf(layer);
    const int64_t width = bounds.right, height = bounds.bottom;
    const std::vector<int32_t> across = SquaredSteps(width, height), down = SquaredSteps(height, width);
    // Its own inverse, so the same function turns a row into its count and the result back into a
    // row.
    const auto counted = [&](int64_t row) { return upwards == Upwards::kYes ? height - 1 - row : row; };
    return RemapLayer(layer, {progress}, Masking::kCopy, [&](int32_t x, int32_t y) -> POINT {
        const int32_t step = across[x] + down[y];
        if (step >= kRadialSteps)
            return {x, y};
        // In half pixels from the centre.
        const int64_t u = 2 * x + 1 - width, v = 2 * counted(y) + 1 - height;
        const auto [cosine, sine] = table[std::max(step, 1)];
        // The factor's 14 bits and the half pixels make up the shift of 15. The subtracted quarter
        // pixel makes rounding down exact for an unchanged place: x = 10 comes out as 10.25 and
        // becomes 10.
        return Limited((cosine * u - sine * v + width * kRadialOne - kRadialOne / 2) >> 15,
                       counted((sine * u + cosine * v + height * kRadialOne - kRadialOne / 2) >> 15), bounds);
    });
}

} // namespace ops
