// Pixels of 24 bits as indices of a few colours.
#include "imaging/color/color_reduction.h"

#include <algorithm>
#include <array>
#include <cstdlib>

namespace {

// Read by row and column within the band, modulo 8. The pattern runs on across bands only because
// they begin at multiples of kBandHeight, which must stay a multiple of 8. Each value from 0 to 63
// occurs once.
constexpr uint8_t kOrderedThresholds[8][8] = {
    {0, 32, 8, 40, 2, 34, 10, 42},    {48, 16, 56, 24, 50, 18, 58, 26}, {12, 44, 4, 36, 14, 46, 6, 38},
    {60, 28, 52, 20, 62, 30, 54, 22}, {3, 35, 11, 43, 1, 33, 9, 41},    {51, 19, 59, 27, 49, 17, 57, 25},
    {15, 47, 7, 39, 13, 45, 5, 37},   {63, 31, 55, 23, 61, 29, 53, 21},
};

// The order in which the pixels of a square get their dots.
constexpr uint8_t kDotClasses[8][8] = {
    {34, 48, 40, 32, 29, 15, 23, 31}, {42, 58, 56, 53, 21, 5, 7, 10},   {50, 62, 61, 45, 13, 1, 2, 18},
    {38, 46, 54, 37, 25, 17, 9, 26},  {28, 14, 22, 30, 35, 49, 41, 33}, {20, 4, 6, 11, 43, 59, 57, 52},
    {12, 0, 3, 19, 51, 63, 60, 44},   {24, 16, 8, 27, 39, 47, 55, 36},
};

// Blue, green and red.
using Levels = std::array<int32_t, 3>;

Levels LevelsOf(const uint8_t* pixel) {
    return {pixel[0], pixel[1], pixel[2]};
}

Levels LevelsOf(const PaletteColor& color) {
    return {color.blue, color.green, color.red};
}

// The weights add up to 255 and each term is rounded by itself, so the result stays within 0 to
// 255. An even grey of 127 gives 38 + 75 + 14 = 127.
int32_t GreyLevel(const uint8_t* pixel) {
    return (76 * pixel[2] + 127) / 255 + (150 * pixel[1] + 127) / 255 + (29 * pixel[0] + 127) / 255;
}

// The pixels of a band as they are seen.
struct Band {
    const uint8_t* first;
    int32_t step, width, height;

    const uint8_t* At(int32_t x, int32_t y) const { return first + ptrdiff_t{step} * y + 3 * x; }
};

// Calls indexOf(x, y, pixel) from left to right and from top to bottom.
template <class IndexOf>
void ForPixels(const Band& band, uint8_t* indices, IndexOf indexOf) {
    for (int32_t y = 0; y < band.height; ++y)
        for (int32_t x = 0; x < band.width; ++x)
            *indices++ = static_cast<uint8_t>(indexOf(x, y, band.At(x, y)));
}

uint8_t NearestTo(const ReducedPalette& palette, const Levels& levels) {
    return palette.NearestTo(levels[0], levels[1], levels[2]);
}

// Whether a colour is hardly further from the pixel than the nearest one is.
bool IsNearEnough(const Levels& pixel, const Levels& candidate, const Levels& nearest) {
    // Each channel must pass alone. If the nearest colour is off by 10, a candidate off by 25
    // passes and one off by 26 fails. The nearest colour itself passes.
    for (int32_t i = 0; i < 3; ++i)
        if (std::abs(pixel[i] - candidate[i]) >= std::abs(pixel[i] - nearest[i]) + 16)
            return false;
    return true;
}

// The threshold only raises levels, so the second candidate belongs to a brighter version of the
// pixel. It is dropped for the plain nearest colour when it strays too far in one channel.
uint8_t OrderedIndex(const ReducedPalette& palette, const Levels& pixel, int32_t threshold) {
    const uint8_t nearest = NearestTo(palette, pixel);
    Levels raised = pixel;
    // The cap keeps level >> 3 within the 32 steps of the table.
    for (int32_t& level : raised)
        level = std::min(level + threshold, 255);
    const uint8_t other = NearestTo(palette, raised);
    const bool takesOther =
        IsNearEnough(pixel, LevelsOf(palette.colors.colors[other]), LevelsOf(palette.colors.colors[nearest]));
    return takesOther ? other : nearest;
}

// Spreads what each pixel's colour is off by over its neighbours. The band may begin before the wanted part.
void DiffuseWithPalette(const Band& band, const RECT& wanted, const ReducedPalette& palette,
                        uint8_t* indices) {
    // One spare entry at each end lets the first and last pixels read neighbours without a test
    // for the edge.
    std::vector<Levels> above(band.width + 2), row(band.width + 2); // of pixel x at x + 1
    for (int32_t y = 0; y < band.height; ++y) {
        row[0] = {};
        for (int32_t x = 0; x < band.width; ++x) {
            const Levels pixel = LevelsOf(band.At(x, y));
            Levels adjusted;
            for (int32_t i = 0; i < 3; ++i) {
                // Collects errors from pixels already done, in sixteenths: 3 from above right, 5
                // from above, 7 from the left and 1 from above left. A left error of 32 alone adds
                // 7 * 32 / 16 = 14.
                const int32_t error = 3 * above[x + 2][i] + 5 * above[x + 1][i] + 7 * row[x][i] + above[x][i];
                adjusted[i] = std::clamp(pixel[i] + error / 16, 0, 255);
            }
            // The nearest colour is taken from the untouched pixel, as the measure for the colour
            // that the carried errors suggest.
            const uint8_t nearest = NearestTo(palette, pixel), other = NearestTo(palette, adjusted);
            const Levels otherLevels = LevelsOf(palette.colors.colors[other]);
            const bool takesOther =
                IsNearEnough(pixel, otherLevels, LevelsOf(palette.colors.colors[nearest]));
            for (int32_t i = 0; i < 3; ++i)
                row[x + 1][i] = (takesOther ? adjusted[i] : pixel[i]) - otherLevels[i];
            // Pixels outside the wanted part only pass errors on. They write no index, so the
            // output stays packed.
            if (x >= wanted.left && x < wanted.right && y >= wanted.top && y < wanted.bottom)
                *indices++ = takesOther ? other : nearest;
        }
        // The finished row becomes the one above. The other buffer needs no clearing, as its
        // entries are overwritten before they are read.
        std::swap(above, row);
        above[band.width + 1] = {};
    }
}

// Works on grey levels alone and needs no palette. Errors begin at zero with each call, so none
// pass from one band to the next.
void DiffuseBits(const Band& band, uint8_t* indices) {
    std::vector<int32_t> above(band.width + 2), row(band.width + 2); // of pixel x at x + 1
    int32_t last = 0;
    ForPixels(band, indices, [&](int32_t x, int32_t, const uint8_t* pixel) {
        // The three pixels above and the one before count equally.
        const int32_t errors = above[x] + above[x + 1] + above[x + 2] + last;
        const int32_t value = GreyLevel(pixel) + static_cast<int32_t>(DivideDown(errors, 4));
        const bool isDark = value < 127;
        // The error is the distance to the black or white that was chosen: 100 is dark and leaves
        // 100, while 180 is light and leaves 180 - 255 = -75. A value beyond 0 to 255 leaves
        // nothing, which keeps errors from piling up.
        last = value < 0 || value > 255 ? 0 : isDark ? value : value - 255;
        row[x + 1] = last;
        // ForPixels has no step between rows, so the last pixel of a row swaps the buffers.
        if (x == band.width - 1)
            std::swap(above, row);
        return isDark;
    });
}

// One square of a band, cut off at the band's edges.
void DotSquare(const Band& band, int32_t left, int32_t top, uint8_t* indices) {
    const int32_t width = std::min(8, band.width - left), height = std::min(8, band.height - top);
    std::array<std::pair<int32_t, int32_t>, 64> places;
    for (int32_t y = 0; y < 8; ++y)
        for (int32_t x = 0; x < 8; ++x)
            places[kDotClasses[y][x]] = {x, y};
    int32_t errors[8][8] = {};
    for (const auto& [x, y] : places) {
        if (x >= width || y >= height)
            continue;
        int32_t sum = 0, weights = 0;
        for (int32_t nearY = std::max(y - 1, 0); nearY <= std::min(y + 1, height - 1); ++nearY)
            for (int32_t nearX = std::max(x - 1, 0); nearX <= std::min(x + 1, width - 1); ++nearX) {
                // Only pixels of a lower class have an error by now. The comparison also leaves
                // out the pixel itself.
                if (kDotClasses[nearY][nearX] >= kDotClasses[y][x])
                    continue;
                // Neighbours at a side count twice as much as those at a corner. A side error of
                // 60 and a corner error of -30 give (120 - 30) / 3 = 30.
                const int32_t weight = nearX == x || nearY == y ? 2 : 1;
                sum += weight * errors[nearY][nearX];
                weights += weight;
            }
        const int32_t grey = GreyLevel(band.At(left + x, top + y));
        // The first pixel of a square has no finished neighbour, so the weights can be 0 and must
        // not be divided by.
        const int32_t value = std::clamp(grey + (weights ? sum / weights : 0), 0, 255);
        const bool isDark = value < 128;
        errors[y][x] = isDark ? value : value - 255;
        indices[ptrdiff_t{band.width} * (top + y) + left + x] = isDark;
    }
}

} // namespace

void ApplyPalette(uint8_t* indices, CPicture& picture, const RECT& area, const ReducedPalette& palette,
                  int32_t ditherMethod) {
    // The black and white palette has no table of nearest colours, and the methods below
    // kDitherBitsOrdered would look into it.
    if (palette.nearest.empty() && ditherMethod < kDitherBitsOrdered)
        ditherMethod = kDitherNone;
    SeenRows rows(picture);
    if (ditherMethod == kDitherDiffused) {
        constexpr int32_t kRunUp = 8;
        // Diffusion starts some pixels early so that errors have built up by the time the wanted
        // part begins, which softens the seams between bands. For rows 8 to 16 of a picture 40
        // rows high, rows 0 to 24 are read.
        const RECT wide =
            Intersect({area.left - kRunUp, area.top - kRunUp, area.right + kRunUp, area.bottom + kRunUp},
                      {0, 0, picture.width, picture.height});
        const uint8_t* first = rows.Read(wide);
        // The wanted part is moved into the coordinates of the wider block.
        return DiffuseWithPalette({first, rows.Step(), WidthOf(wide), HeightOf(wide)},
                                  Moved(area, -wide.left, -wide.top), palette, indices);
    }
    const uint8_t* first = rows.Read(area);
    const Band band{first, rows.Step(), WidthOf(area), HeightOf(area)};
    switch (ditherMethod) {
    case kDitherOrdered:
        return ForPixels(band, indices, [&](int32_t x, int32_t y, const uint8_t* pixel) {
            return OrderedIndex(palette, LevelsOf(pixel), kOrderedThresholds[y % 8][x % 8]);
        });
    case kDitherBitsOrdered:
        return ForPixels(band, indices, [](int32_t x, int32_t y, const uint8_t* pixel) {
            // Scales grey to 0 to 65, so black is dark at every threshold and white at none. A
            // grey of 180 gives 46, and the 18 thresholds from 46 to 63 turn dark.
            return kOrderedThresholds[y % 8][x % 8] >= (13 * GreyLevel(pixel) + 25) / 51;
        });
    case kDitherBitsDiffused:
        return DiffuseBits(band, indices);
    case kDitherBitsDots:
        for (int32_t top = 0; top < band.height; top += 8)
            for (int32_t left = 0; left < band.width; left += 8)
                DotSquare(band, left, top, indices);
        return;
    }
    // Reached without dithering. With no table, levels below 128 get index 1.
    ForPixels(band, indices, [&](int32_t, int32_t, const uint8_t* pixel) -> int32_t {
        return palette.nearest.empty() ? GreyLevel(pixel) < 128 : NearestTo(palette, LevelsOf(pixel));
    });
}
