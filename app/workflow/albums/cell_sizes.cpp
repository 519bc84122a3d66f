/*
 * Works out cell sizes for a narrow strip and for a large view. Both layouts pick a breadth across
 * the line of cells and a limit along it. FitPicture then derives the length from the aspect, adds
 * the margin and tells how far the line is inset.
 */
#include "app/workflow/albums/cell_sizes.h"

#include "app/shell/base/display_scale.h"
#include "app/shell/pictures/fitting.h"
#include "app/workflow/thumbnails/thumb_item.h"
#include "platform/numbers.h"

#include <algorithm>

namespace {

constexpr float kUsualAspect = 0.75f;
constexpr int32_t kStripBreadth = 64, kLongestInStrip = 192;
constexpr int32_t kLongestLarge = 960;
constexpr int32_t kMostPercentOfArea = 40;
// Label, scroll bar and margins.
constexpr int32_t kBesideLargeInColumn = 84, kBesideLargeInRow = 76;

// A picture that takes the whole breadth, unless that makes it too long.
CellLayout FitPicture(float aspect, bool isColumn, int32_t breadth, int32_t longest, SIZE margin) {
    // Until the swap below, cx runs across the line and cy along it, in rows too. With a breadth
    // of 64 and an aspect of 0.75, a column's picture is 48 long and a row's about 85.
    breadth = std::max(breadth, 1);
    const auto wide = static_cast<float>(breadth);
    SIZE picture = {breadth, std::max(ToInt(isColumn ? wide * aspect : wide / aspect), 1)};
    if (picture.cy > longest)
        FitSizeInto(picture, {breadth, longest});
    const int32_t inset = (breadth - picture.cx) / 2;
    if (!isColumn)
        std::swap(picture.cx, picture.cy);
    return {{picture.cx + margin.cx, picture.cy + margin.cy}, inset};
}

SIZE MarginOf(bool isColumn) {
    return CellMargin(isColumn ? kLabelRight : kLabelBottom);
}

} // namespace

float CellAspect(std::span<const float> aspects, bool isColumn) {
    // In a row the length is breadth divided by aspect, so there the smallest aspect belongs to
    // the longest picture.
    return aspects.empty() ? kUsualAspect : isColumn ? std::ranges::max(aspects) : std::ranges::min(aspects);
}

CellLayout StripLayout(float aspect, bool isColumn) {
    return FitPicture(aspect, isColumn, Scaled(kStripBreadth), Scaled(kLongestInStrip), MarginOf(isColumn));
}

// Here the frame is taken off the picture.
CellLayout LargeLayout(float aspect, bool isColumn, SIZE area) {
    const int32_t breadth =
        isColumn ? area.cx - Scaled(kBesideLargeInColumn) : area.cy - Scaled(kBesideLargeInRow);
    // An area 1000 long allows 400, unless the scaled cap is less.
    const int32_t longest =
        std::min((isColumn ? area.cy : area.cx) * kMostPercentOfArea / 100, Scaled(kLongestLarge));
    const SIZE margin = MarginOf(isColumn), frame = CellMargin(kLabelNone);
    return FitPicture(aspect, isColumn, breadth, longest, {margin.cx - frame.cx, margin.cy - frame.cy});
}
