// The few colours that stand for all of a picture.
#include "imaging/color/color_reduction.h"

#include <algorithm>

namespace {

// A channel keeps its upper five bits, so values 0 to 255 fall into cells 0 to 31 and the cube has
// 32768 cells.
constexpr int32_t kCells = 32; // of a channel
constexpr int32_t kRed = 0, kGreen = 1, kBlue = 2;

using Histogram = std::vector<uint32_t>;

// Red takes the highest five bits, then green, then blue; FindNearest takes the index apart in the
// same order. Cell (1, 2, 3) is 1024 + 64 + 3 = 1091.
int32_t CellIndex(int32_t red, int32_t green, int32_t blue) {
    return (red * kCells + green) * kCells + blue;
}

// A part of the colour cube.
struct ColorBox {
    int32_t low[3], high[3]; // red, green, blue; high is outside
    uint32_t count;          // pixels inside
    bool isDone = false;     // has its palette entry

    int32_t Length(int32_t axis) const { return high[axis] - low[axis]; }
    // The 3 makes a box of a single cell score 0, which tells TakeColorsOf that there is nothing
    // left to split in it. The product has 64 bits, as up to 93 times a pixel count may not fit in
    // 32.
    int64_t Score() const { return int64_t{Length(kRed) + Length(kGreen) + Length(kBlue) - 3} * count; }
    // Equal lengths go to red before green before blue. When the score is above 0, this axis is at
    // least two cells long, which Split needs.
    int32_t LongestAxis() const {
        if (Length(kRed) >= Length(kGreen) && Length(kRed) >= Length(kBlue))
            return kRed;
        return Length(kGreen) >= Length(kBlue) ? kGreen : kBlue;
    }
};

uint32_t CountIn(const Histogram& histogram, const int32_t (&low)[3], const int32_t (&high)[3]) {
    uint32_t count = 0;
    for (int32_t red = low[kRed]; red < high[kRed]; ++red)
        for (int32_t green = low[kGreen]; green < high[kGreen]; ++green)
            for (int32_t blue = low[kBlue]; blue < high[kBlue]; ++blue)
                count += histogram[CellIndex(red, green, blue)];
    return count;
}

uint32_t CountInSlice(const Histogram& histogram, const ColorBox& box, int32_t axis, int32_t position) {
    ColorBox slice = box;
    slice.low[axis] = position;
    slice.high[axis] = position + 1;
    return CountIn(histogram, slice.low, slice.high);
}

Histogram CountColors(CPicture& picture) {
    Histogram histogram(kCells * kCells * kCells);
    SeenRows rows(picture);
    for (int32_t top = 0; top < picture.height; top += kBandHeight) {
        const int32_t bottom = std::min(top + kBandHeight, picture.height);
        // Pixels are three bytes with blue first, so red is at 3 * x + 2 below.
        const uint8_t* row = rows.Read({0, top, picture.width, bottom});
        for (int32_t y = top; y < bottom; ++y, row += rows.Step())
            for (int32_t x = 0; x < picture.width; ++x)
                ++histogram[CellIndex(row[3 * x + 2] >> 3, row[3 * x + 1] >> 3, row[3 * x] >> 3)];
    }
    return histogram;
}

std::vector<ColorBox> FirstBoxes(const Histogram& histogram, int32_t colorCount) {
    // One box for fewer than 16 colours, up to 8 for 16 to 31, and up to 64 from there on. With 32
    // to 63 colours there can be more boxes than colours, and TakeColorsOf then leaves out the
    // least used.
    const int32_t side = colorCount < 16 ? kCells : colorCount < 32 ? 16 : 8;
    std::vector<ColorBox> boxes;
    for (int32_t red = 0; red < kCells; red += side)
        for (int32_t green = 0; green < kCells; green += side)
            for (int32_t blue = 0; blue < kCells; blue += side) {
                ColorBox box{{red, green, blue}, {red + side, green + side, blue + side}, 0};
                box.count = CountIn(histogram, box.low, box.high);
                if (box.count > 0)
                    boxes.push_back(box);
            }
    return boxes;
}

// Cuts the box where half of its pixels are on either side. A part without pixels is dropped, and the box is
// only smaller then.
void Split(const Histogram& histogram, std::vector<ColorBox>& boxes, size_t index) {
    ColorBox& box = boxes[index];
    const int32_t axis = box.LongestAxis();
    int32_t cut = box.low[axis];
    uint32_t below = 0;
    // Adds slices until they hold half of the pixels, rounded up. With slices of 3, 4 and 3 pixels
    // the half is 5, so the cut comes after the second and the parts hold 7 and 3. The cut stays
    // below the high end, so both sides keep a cell and the box gets smaller with each call.
    do
        below += CountInSlice(histogram, box, axis, cut++);
    while (below < box.count / 2 + box.count % 2 && cut < box.high[axis] - 1);
    // Only the last slice has pixels then, and the box shrinks to it without a second one being
    // made.
    if (below == 0) {
        box.low[axis] = cut;
        return;
    }
    ColorBox upper = box;
    box.high[axis] = cut;
    if (below == box.count)
        return;
    box.count = below;
    upper.low[axis] = cut;
    upper.count -= below;
    // This may move the boxes in memory, so the reference to the box must not be used after it.
    boxes.push_back(upper);
}

// The colour in the middle of the box's pixels, for each channel by itself.
uint8_t MiddleOf(const Histogram& histogram, const ColorBox& box, int32_t axis) {
    int32_t value = box.low[axis];
    for (uint32_t below = 0; below < box.count / 2 && value < box.high[axis] - 2; ++value)
        below += CountInSlice(histogram, box, axis, value);
    // Spreads 0 to 31 over the full byte: 31 becomes 248 + 7 = 255, and 16 becomes 128 + 4 = 132.
    return static_cast<uint8_t>(value * 8 + value / 4);
}

void TakeColorsOf(CPicture& picture, LayerPalette& palette, int32_t colorCount) {
    const Histogram histogram = CountColors(picture);
    std::vector<ColorBox> boxes = FirstBoxes(histogram, colorCount);
    const auto isLess = [](const ColorBox& a, const ColorBox& b) { return a.Score() < b.Score(); };
    // A split may shrink a box without adding one, so the loop goes by the number of boxes. It
    // ends early when each box is a single cell, that is, when the picture has fewer distinct
    // cells than colours were asked for.
    while (!boxes.empty() && boxes.size() < static_cast<size_t>(colorCount)) {
        auto largest = std::max_element(boxes.begin(), boxes.end(), isLess);
        if (largest->Score() <= 0)
            break;
        Split(histogram, boxes, largest - boxes.begin());
    }
    // The most used colours come first, and are kept when there are more boxes than colours.
    std::stable_sort(boxes.begin(), boxes.end(),
                     [](const ColorBox& a, const ColorBox& b) { return a.count > b.count; });
    palette.count = colorCount;
    for (int32_t i = 0; i < std::min(colorCount, static_cast<int32_t>(boxes.size())); ++i)
        palette.colors[i] = {MiddleOf(histogram, boxes[i], kBlue), MiddleOf(histogram, boxes[i], kGreen),
                             MiddleOf(histogram, boxes[i], kRed), 0};
}

// In the order blue, green, red and a zero, as TakeColorsOf writes them too.
constexpr PaletteColor k16Colors[] = {
    {0, 0, 0, 0},       {0, 0, 128, 0},   {0, 128, 0, 0},   {0, 128, 128, 0},
    {128, 0, 0, 0},     {128, 0, 128, 0}, {128, 128, 0, 0}, {128, 128, 128, 0},
    {192, 192, 192, 0}, {0, 0, 255, 0},   {0, 255, 0, 0},   {0, 255, 255, 0},
    {255, 0, 0, 0},     {255, 0, 255, 0}, {255, 255, 0, 0}, {255, 255, 255, 0},
};

// Evenly spread levels; red changes fastest.
void SpreadColors(LayerPalette& palette, int32_t greenLevels) {
    palette.count = 256;
    // With 7 levels the step is 42 and six steps reach only 252, so the top level is set to 255
    // below. The loop writes 216 entries for 6 levels and 252 for 7.
    const int32_t greenStep = 255 / (greenLevels - 1);
    for (int32_t i = 0; i < 6 * greenLevels * 6; ++i) {
        const int32_t green = i / 6 % greenLevels;
        palette.colors[i] = {static_cast<uint8_t>(i / (6 * greenLevels) * 51),
                             static_cast<uint8_t>(green == greenLevels - 1 ? 255 : green * greenStep),
                             static_cast<uint8_t>(i % 6 * 51), 0};
    }
}

} // namespace

void ReducedPalette::FindNearest() {
    nearest.resize(kCells * kCells * kCells);
    for (int32_t cell = 0; cell < kCells * kCells * kCells; ++cell) {
        // A cell stands for its darkest colour, so each channel is a multiple of 8 from 0 to 248.
        const int32_t red = cell >> 10 << 3, green = (cell >> 5 & 31) << 3, blue = (cell & 31) << 3;
        int32_t least = INT32_MAX;
        for (int32_t i = 0; i < colors.count && least > 0; ++i) {
            const PaletteColor& color = colors.colors[i];
            const int32_t r = red - color.red, g = green - color.green, b = blue - color.blue;
            const int32_t distance = r * r + g * g + b * b;
            // Of entries equally far away the first one stays. A distance of 0 ends the search.
            if (distance >= least)
                continue;
            least = distance;
            nearest[cell] = static_cast<uint8_t>(i);
        }
    }
}

ReducedPalette BuildPalette(CPicture& picture, int32_t method, int32_t colorCount) {
    ReducedPalette palette;
    switch (method) {
    case kPaletteOfPicture:
        // At most 256, because the nearest table holds an index in one byte.
        TakeColorsOf(picture, palette.colors, std::clamp(colorCount, 1, 256));
        break;
    case kPalette16:
        palette.colors.count = 16;
        std::copy(std::begin(k16Colors), std::end(k16Colors), palette.colors.colors);
        break;
    case kPalette6x6x6:
        SpreadColors(palette.colors, 6);
        break;
    case kPalette6x7x6:
        SpreadColors(palette.colors, 7);
        break;
    case kPaletteBlackAndWhite:
        palette.colors.count = 2;
        palette.colors.colors[0] = {255, 255, 255, 0};
        // Leaves before FindNearest, so this palette has no nearest table.
        return palette;
    }
    palette.FindNearest();
    return palette;
}
