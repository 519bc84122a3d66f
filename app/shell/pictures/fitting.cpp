/*
 * Fits sizes into boxes and carries rectangles over from one picture size to another, in whole
 * pixels. FitSizeInto works with a rounded factor, FitSizeWithin with whole numbers.
 * ScaleRectToSize handles each axis through ScaleStretch, and ClampRectInto moves a rectangle into
 * its bounds before it cuts anything off.
 */
#include "app/shell/pictures/fitting.h"

#include "platform/numbers.h"
#include "platform/rects.h"

namespace {

int32_t Rounded(double value) {
    // Halves go up, also below zero: 2.5 gives 3 and -2.5 gives -2.
    return FloorToInt(value + 0.5);
}

// One axis of a rectangle.
struct Stretch {
    int32_t from, to;
};

Stretch ScaleStretch(Stretch given, int32_t source, int32_t target, double scale, bool bySize, bool isWhole,
                     bool isInside) {
    int32_t from = Rounded(given.from * scale);
    // Scaling the ends and scaling the length can differ by a pixel. At half size, 3 to 6 gives 2
    // to 3 by its ends, but 2 to 4 by its size.
    int32_t length = isWhole  ? target
                     : bySize ? Rounded((given.to - given.from) * scale)
                              : Rounded(given.to * scale) - from;
    length = std::max(length, 1);
    if (given.from >= 0 && given.to <= source)
        length = std::min(length, target);
    // What touched the far edge still does, whatever the rounding did.
    if (given.to == source)
        from = target - length;
    if (isInside)
        from = std::min(std::max(from, 0), target - length);
    return {from, from + length};
}

} // namespace

double FitSizeInto(SIZE& size, SIZE box) {
    // An empty size stays as it is, and the factor 0 tells the caller.
    if (size.cx == 0 || size.cy == 0)
        return 0;
    const double factor = std::min(double(box.cx) / size.cx, double(box.cy) / size.cy);
    size = {Rounded(size.cx * factor), Rounded(size.cy * factor)};
    return factor;
}

SIZE FitSizeWithin(SIZE box, SIZE size) {
    if (box.cx <= 0 || box.cy <= 0 || size.cx <= 0 || size.cy <= 0)
        return {};
    // Compared as products in 64 bits, without rounding or overflow: 4000 by 3000 in a box of 200
    // by 200 gives 200 by 150.
    const int64_t heightTimesBox = int64_t{size.cy} * box.cx, widthTimesBox = int64_t{size.cx} * box.cy;
    if (heightTimesBox < widthTimesBox)
        return {box.cx, std::max(static_cast<int32_t>(heightTimesBox / size.cx), 1)};
    return {std::max(static_cast<int32_t>(widthTimesBox / size.cy), 1), box.cy};
}

RECT ScaleRectToSize(SIZE source, const RECT& rect, SIZE target, bool bySize) {
    if (IsEmpty(rect) || source.cx == 0)
        return {};
    // Taken from the widths and used for both axes.
    const double scale = double(target.cx) / source.cx;
    const RECT all = RectAt({}, source);
    const bool isWhole = AreEqual(rect, all), isInside = AreEqual(Intersect(rect, all), rect);
    const Stretch x =
        ScaleStretch({rect.left, rect.right}, source.cx, target.cx, scale, bySize, isWhole, isInside);
    const Stretch y =
        ScaleStretch({rect.top, rect.bottom}, source.cy, target.cy, scale, bySize, isWhole, isInside);
    return {x.from, y.from, x.to, y.to};
}

void ClampRectInto(RECT& rect, const RECT& bounds) {
    rect = Moved(rect, std::min(bounds.right - rect.right, 0), std::min(bounds.bottom - rect.bottom, 0));
    // Left and top come last and so win when the rectangle is too large; the far side is then cut
    // off.
    rect = Moved(rect, std::max(bounds.left - rect.left, 0), std::max(bounds.top - rect.top, 0));
    rect = Intersect(rect, bounds);
}
