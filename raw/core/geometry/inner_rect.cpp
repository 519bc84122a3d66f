/*
 * Narrows one rectangle correction by correction, in the order of the lens: negative distortion,
 * perspective, rotation. The angle is first split into a quarter turn and a small rest; the rest
 * shrinks the rectangle, while the quarter turn only moves it on the canvas. In all these
 * rectangles left and top are inside, right and bottom just outside.
 */
#include "raw/core/geometry/inner_rect.h"

#include "raw/core/context/switches.h"

namespace raw {
namespace {

constexpr int32_t kQuarter = 90, kHalf = 180;

// The sides come in as far as their middles do; then the longer direction is trimmed to the picture's shape.
Rect InsideDistortion(const GeometryParam& geometry) {
    const int64_t width = geometry.width, height = geometry.height;
    const double corner = std::sqrt(double(width * width + height * height)) * 0.5;
    const RadialModel model(geometry.distortion);
    // Radii are in units of half the diagonal. In a picture of 4000 by 3000 the middle of the
    // right side lies at 2000 / 2500 = 0.8, and its corrected radius gives the new half width.
    const double x = model.CorrectedRadius(width * 0.5 / corner, 1) * corner;
    const double y = model.CorrectedRadius(height * 0.5 / corner, 1) * corner;
    // Truncation alone drops a partly covered column or row at the right and bottom; at the left
    // and top it would keep one, hence the + 1.
    const Rect rect = {WholePixel(width * 0.5 - x) + 1, WholePixel(width * 0.5 + x),
                       WholePixel(height * 0.5 - y) + 1, WholePixel(height * 0.5 + y)};

    // Compares the shapes without dividing. If 3700 by 2700 remain of 4000 by 3000, 10,800,000 is
    // less than 11,100,000; the height allows a width of 3600, so 50 columns go on either side.
    const int64_t byHeight = width * rect.Height(), byWidth = height * rect.Width();
    if (byHeight < byWidth) {
        const auto trim = static_cast<int32_t>((rect.Width() - byHeight / height) / 2);
        return {rect.left + trim, rect.right - trim, rect.top, rect.bottom};
    }
    const auto trim = static_cast<int32_t>((rect.Height() - byWidth / width) / 2);
    return {rect.left, rect.right, rect.top + trim, rect.bottom - trim};
}

// The rectangle is centred.
Rect InsidePerspective(const GeometryParam& geometry, Rect rect) {
    const double x = 1 - 2.0 * rect.left / geometry.width, y = 1 - 2.0 * rect.top / geometry.height;
    const Place tilt = TiltOf(geometry);
    Place low = {-HUGE_VAL, -HUGE_VAL}, high = {HUGE_VAL, HUGE_VAL};
    for (int32_t along : {-1, 0, 1}) {
        // The innermost of a side's two ends and its middle decides, because a tilted side is no
        // longer upright.
        low = {std::max(low.x, Tilted({-x, along * y}, tilt).x),
               std::max(low.y, Tilted({along * x, -y}, tilt).y)};
        high = {std::min(high.x, Tilted({x, along * y}, tilt).x),
                std::min(high.y, Tilted({along * x, y}, tilt).y)};
    }
    const auto pixel = [](double place, int32_t count) { return WholePixel((place + 1) * 0.5 * count); };
    return {std::max(pixel(low.x, geometry.width), 0) + 1,
            std::min(pixel(high.x, geometry.width), geometry.width),
            std::max(pixel(low.y, geometry.height), 0) + 1,
            std::min(pixel(high.y, geometry.height), geometry.height)};
}

// Halves its way to the largest rectangle of the picture's shape around the middle of the turned one.
Rect InsideRotation(Size picture, Rect rect, double degrees) {
    const Place middle = {picture.width * 0.5, picture.height * 0.5};
    const Point corners[] = {
        {rect.left, rect.top}, {rect.right, rect.top}, {rect.right, rect.bottom}, {rect.left, rect.bottom}};
    double xs[4], ys[4];
    for (int32_t i = 0; i < 4; ++i) {
        const Place turned =
            TurnedBack({corners[i].x - middle.x, corners[i].y - middle.y}, -RadiansOf(degrees));
        xs[i] = turned.x;
        ys[i] = turned.y;
    }
    const double x = (xs[0] + xs[1] + xs[2] + xs[3]) / 4, y = (ys[0] + ys[1] + ys[2] + ys[3]) / 4;

    double fits = 0, sticksOut = 1;
    Place reach;
    // The two shares enclose the answer, and each round halves their distance until it is at most
    // one pixel of the longer half side. With a half side of 2000 that takes 11 rounds.
    while ((sticksOut - fits) * std::max(middle.x, middle.y) > 1) {
        const double share = (fits + sticksOut) * 0.5;
        reach = {middle.x * share, middle.y * share};
        (RectInsideQuad(xs, ys, x - reach.x, x + reach.x, y - reach.y, y + reach.y) ? fits : sticksOut) =
            share;
    }
    return {WholePixel(x - reach.x + middle.x) + 1, WholePixel(x + reach.x + middle.x),
            WholePixel(y - reach.y + middle.y) + 1, WholePixel(y + reach.y + middle.y)};
}

struct SplitAngle {
    int32_t quarterTurn;
    double rest; // -45..45
};

// Picks the nearest quarter turn: 100 gives 90 and a rest of 10, 200 becomes -160 and gives 180
// and a rest of 20. A full turn is taken off at most once, so the angle should lie between -180
// and 360.
SplitAngle Split(double degrees) {
    constexpr double kEighth = 45;
    if (degrees > kHalf)
        degrees -= 2 * kHalf;
    const double sign = degrees < 0 ? -1 : 1;
    if (std::abs(degrees) > kQuarter + kEighth)
        return {kHalf, degrees - sign * kHalf};
    if (std::abs(degrees) > kEighth)
        return {degrees < 0 ? -kQuarter : kQuarter, degrees - sign * kQuarter};
    return {0, degrees};
}

} // namespace

Rect InnerRect(const GeometryParam& geometry) {
    const Size picture = {geometry.width, geometry.height};
    Rect rect = geometry.distortion < 0 ? InsideDistortion(geometry) : picture.Whole();
    if (HasPerspective(geometry))
        rect = InsidePerspective(geometry, rect);
    const SplitAngle angle = Split(geometry.rotation);
    if (IsSet(angle.rest))
        rect = InsideRotation(picture, rect, angle.rest);
    // On the canvas this is called for a turn of 0 as well, because it also adds the margins.
    return switches.rotationExt ? QuarterTurned(picture, rect, angle.quarterTurn) : rect;
}

Rect QuarterTurned(Size picture, Rect rect, int32_t degrees) {
    const GeometryParam turn = {picture.width, picture.height, 0, 0, 0, static_cast<float>(degrees)};
    // Two opposite pixels are turned, not the edges, so the exclusive right and bottom go down by
    // one here and up again at the end. The swaps choose the pixels that will be top left and
    // bottom right: for 90 degrees the lower left one comes first.
    Point first = {rect.left, rect.top}, last = {rect.right - 1, rect.bottom - 1};
    if (degrees == -kQuarter || degrees == kHalf)
        std::swap(first.x, last.x);
    if (degrees == kQuarter || degrees == kHalf)
        std::swap(first.y, last.y);
    first = PointAfter(turn, first);
    last = PointAfter(turn, last);
    return {first.x, last.x + 1, first.y, last.y + 1};
}

} // namespace raw
