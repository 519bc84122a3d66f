// What a host asks in order to draw crop frames and markers on the corrected picture.
#include "raw/core/context/switches.h"
#include "raw/core/geometry/inner_rect.h"
#include "raw/core/parameters/regions.h"
#include "raw/core/parameters/setting.h"
#include "raw/raw.h"

using namespace raw;

namespace {

constexpr int32_t kSameCorner = 3; // crossings that lie closer are one corner, met on both its sides

int32_t Tell(Point point, int32_t* x, int32_t* y) {
    if (!x || !y)
        return kIspBadArgument;
    *x = point.x;
    *y = point.y;
    return kIspOk;
}

int32_t Tell(Rect rect, int32_t* left, int32_t* right, int32_t* top, int32_t* bottom) {
    // All four are checked before the first is written, so a refusal leaves the caller's numbers
    // alone.
    if (!left || !right || !top || !bottom)
        return kIspBadArgument;
    Tell({rect.left, rect.top}, left, top);
    return Tell({rect.right, rect.bottom}, right, bottom);
}

Rect OffCanvas(Size picture, Rect rect) {
    const RotationCanvas canvas = GetRotationCanvasSize(picture);
    // Subtracts in double because a host's edges can be any 32-bit numbers; WholePixel then brings
    // the result into range.
    const auto less = [](int32_t place, int32_t margin) { return WholePixel(double(place) - margin); };
    return {less(rect.left, canvas.marginX), less(rect.right, canvas.marginX), less(rect.top, canvas.marginY),
            less(rect.bottom, canvas.marginY)};
}

// The picture as the lens corrections leave it, and the rotation that follows them.
struct UnturnedPicture {
    // The order of the members matters. Setting up `turn` takes the rotation out of the parameter
    // and leaves 0 there, so `inner` is then found for the picture before its turn. InnerRect adds
    // the canvas margins, if any, and OffCanvas removes them, since `turn` brings them in again.
    explicit UnturnedPicture(GeometryParam geometry)
        : turn{geometry.width, geometry.height, 0, 0, 0, std::exchange(geometry.rotation, 0)},
          inner(OffCanvas({geometry.width, geometry.height}, InnerRect(geometry))) {}

    GeometryParam turn;
    Rect inner;
};

// Where the line through two points meets the left, right, top and bottom side; gives how many there are.
int32_t FindCrossings(Rect rect, Point a, Point b, std::array<Point, 4>& found) {
    // Places reach 2^29 either way, so a difference can reach 2^30 and a product about 2^60, which
    // needs 64 bits.
    const int64_t dx = int64_t{b.x} - a.x, dy = int64_t{b.y} - a.y;
    const auto atColumn = [&](int32_t x) { return Point{x, WholePixel(a.y + (int64_t{x} - a.x) * dy / dx)}; };
    const auto atRow = [&](int32_t y) { return Point{WholePixel(a.x + (int64_t{y} - a.y) * dx / dy), y}; };
    int32_t count = 0;
    const auto take = [&](Point point) {
        // A corner belongs to a column and a row and can be taken twice, so a line may yield three
        // or four entries.
        if (point.x >= rect.left && point.x < rect.right && point.y >= rect.top && point.y < rect.bottom)
            found[count++] = point;
    };
    // An upright line meets no column in a single point, and a level one no row. Two equal points
    // skip both blocks and give 0.
    if (dx != 0) {
        take(atColumn(rect.left));
        take(atColumn(rect.right - 1));
    }
    if (dy != 0) {
        take(atRow(rect.top));
        take(atRow(rect.bottom - 1));
    }
    return count;
}

} // namespace

int32_t ispGetRealImageSize(RawImageInfo* info, int32_t* width, int32_t* height) {
    return WithRecord(info, [&](ParamRecord& record) {
        const Size size = record.viewImage;
        // The half rounds to the nearest pixel. A picture of 4000 by 3000 gives 5000 on both
        // sides, in whichever direction it lies.
        const int32_t diagonal = WholePixel(std::hypot(size.width, size.height) + 0.5);
        return Tell(switches.rotationExt ? Point{diagonal, diagonal} : Point{size.width, size.height}, width,
                    height);
    });
}

int32_t ispGetCorrdinateBefore(const GeometryParam* geometry, int32_t* beforeX, int32_t* beforeY, int32_t x,
                               int32_t y) {
    return IsUsable(geometry) ? Tell(PointBefore(*geometry, {x, y}), beforeX, beforeY) : kIspBadArgument;
}

int32_t ispGetCorrdinateAfter(const GeometryParam* geometry, int32_t x, int32_t y, int32_t* afterX,
                              int32_t* afterY) {
    return IsUsable(geometry) ? Tell(PointAfter(*geometry, {x, y}), afterX, afterY) : kIspBadArgument;
}

int32_t ispRotationRect(int32_t width, int32_t height, int32_t left, int32_t right, int32_t top,
                        int32_t bottom, int32_t* turnedLeft, int32_t* turnedRight, int32_t* turnedTop,
                        int32_t* turnedBottom, int32_t degrees) {
    const GeometryParam geometry = {width, height, 0, 0, 0, 0};
    if (!IsUsable(&geometry))
        return kIspBadArgument;
    // 270 and -90 are the same turn, and so are -180 and 180. A turn of 0 hands the rectangle back
    // as it came, while other angles give kIspOk and leave the results unwritten.
    const int32_t turn = degrees == 270 ? -90 : degrees == -180 ? 180 : degrees;
    Rect rect = {left, right, top, bottom};
    if (turn == 90 || turn == -90 || turn == 180)
        rect = QuarterTurned({width, height}, OffCanvas({width, height}, rect), turn);
    else if (turn != 0)
        return kIspOk;
    return Tell(rect, turnedLeft, turnedRight, turnedTop, turnedBottom);
}

int32_t ispGetInnerRectByParam(const GeometryParam* geometry, int32_t* left, int32_t* right, int32_t* top,
                               int32_t* bottom) {
    return IsUsable(geometry) ? Tell(InnerRect(*geometry), left, right, top, bottom) : kIspBadArgument;
}

int32_t ispGetInnerRect(RawImageInfo* info, int32_t* left, int32_t* right, int32_t* top, int32_t* bottom) {
    return WithRecord(info, [&](ParamRecord& record) {
        const GeometryParam geometry = GeometryOf(*info->context, record);
        const Rect whole = {0, geometry.width, 0, geometry.height};
        // Corrections that are scaled to fill the frame leave no empty border, whereas InnerRect
        // reckons without that scaling and would give too small a rectangle.
        return Tell(switches.isScale ? whole : InnerRect(geometry), left, right, top, bottom);
    });
}

int32_t ispGetLargeAndInnerSize(const GeometryParam* geometry, int32_t* canvasWidth, int32_t* canvasHeight,
                                int32_t* innerLeft, int32_t* innerTop, int32_t* innerWidth,
                                int32_t* innerHeight) {
    // Checked together at the start, so that none of the Tell calls below can refuse after others
    // have written.
    if (!IsUsable(geometry) || !canvasWidth || !canvasHeight || !innerLeft || !innerTop || !innerWidth ||
        !innerHeight)
        return kIspBadArgument;
    const Rect inner = InnerRect(*geometry);
    const Size canvas = GetRotationCanvasSize({geometry->width, geometry->height}).size;
    Tell({canvas.width, canvas.height}, canvasWidth, canvasHeight);
    Tell({inner.left, inner.top}, innerLeft, innerTop);
    return Tell({inner.Width(), inner.Height()}, innerWidth, innerHeight);
}

int32_t ispIsInImage(const GeometryParam* geometry, int32_t x, int32_t y, int32_t* inside) {
    if (!IsUsable(geometry) || !inside)
        return kIspBadArgument;
    const UnturnedPicture picture(*geometry);
    // Turning the point back allows a comparison with an upright rectangle, where the turned
    // picture would need a test against four slanted sides.
    const Point point = PointBefore(picture.turn, {x, y});
    *inside = point.x >= picture.inner.left && point.x < picture.inner.right &&
              point.y >= picture.inner.top && point.y < picture.inner.bottom;
    return kIspOk;
}

int32_t ispIntersectImage(const GeometryParam* geometry, int32_t x0, int32_t y0, int32_t x1, int32_t y1,
                          int32_t* firstX, int32_t* firstY, int32_t* secondX, int32_t* secondY) {
    if (!IsUsable(geometry) || !firstX || !firstY || !secondX || !secondY)
        return kIspBadArgument;
    const UnturnedPicture picture(*geometry);
    const auto before = [&](int32_t x, int32_t y) {
        // Limits the host's numbers before any arithmetic; the products in FindCrossings rely on
        // that.
        return PointBefore(picture.turn, {WholePixel(x), WholePixel(y)});
    };
    std::array<Point, 4> found;
    const int32_t count = FindCrossings(picture.inner, before(x0, y0), before(x1, y1), found);
    // The line misses the picture, or the two given points fall on one pixel once they are turned
    // back.
    if (count < 2)
        return kIspBadArgument;
    // The entries come in the order left, right, top, bottom. Of three, two are one corner; if
    // these are the first two, the third is the other end, as in 0, 0 then 0, 0 then 299, 299.
    // Otherwise the first two differ already. Of four, the first two are the left and right ends.
    if (count == 3 && std::abs(found[0].x - found[1].x) < kSameCorner &&
        std::abs(found[0].y - found[1].y) < kSameCorner)
        found[1] = found[2];

    const Point first = PointAfter(picture.turn, found[0]), second = PointAfter(picture.turn, found[1]);
    // Both ends can fall on one pixel after the turn, and a single point describes no line.
    if (first == second)
        return kIspBadArgument;
    Tell(first, firstX, firstY);
    return Tell(second, secondX, secondY);
}

int32_t ispGetFourPointsCorrdinate(const GeometryParam* geometry, int32_t* xs, int32_t* ys) {
    if (!IsUsable(geometry) || !xs || !ys)
        return kIspBadArgument;
    const UnturnedPicture picture(*geometry);
    // Both arrays need room for four numbers: top left, top right, bottom left, bottom right. The
    // right and bottom edges are exclusive, so these corners lie one past the last pixel before
    // they are turned.
    for (int32_t y : {picture.inner.top, picture.inner.bottom})
        for (int32_t x : {picture.inner.left, picture.inner.right})
            Tell(PointAfter(picture.turn, {x, y}), xs++, ys++);
    return kIspOk;
}
