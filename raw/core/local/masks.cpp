/*
 * Turns painted strokes and graduated lines into 8-bit coverage. A stroke's points are clamped
 * into the picture, thinned and cut into pieces where the path doubles back. A piece is drawn
 * hard-edged into a box of its own, blurred there and then merged into the stroke's mask, in that
 * order. A graduated line needs no stored mask: its shares come row by row from the two places
 * where the borders of its ramp cross the row.
 */
#include "raw/core/local/masks.h"

#include "raw/core/geometry/point_maps.h"
#include "raw/core/parameters/setting.h"
#include "raw/stages/pixels.h"

#include <numeric>

namespace raw {
namespace {

constexpr int32_t kFullMask = 255;
constexpr int32_t kBlurBits = 24;

using Points = std::span<const Point>;

StrokeMask EmptyMask(Rect bounds) {
    return {bounds, LargeVector<uint8_t>(size_t(bounds.Width()) * bounds.Height())};
}

// Needs at least one point. Right and bottom are exclusive, so (3, 5) and (10, 5) give columns 3
// to 11 and rows 5 to 6 before the box grows.
Rect BoxAround(Points points, int32_t reach) {
    Rect box = {points[0].x, points[0].x + 1, points[0].y, points[0].y + 1};
    for (Point point : points)
        box = box.With({point.x, point.x + 1, point.y, point.y + 1});
    return box.Grown(reach);
}

int64_t SquaredDistance(Point a, Point b) {
    return int64_t{a.x - b.x} * (a.x - b.x) + int64_t{a.y - b.y} * (a.y - b.y);
}

// Draws hard-edged into a mask.
struct Pen {
    StrokeMask& mask;
    int32_t radius;
    uint8_t value;

    void Fill(Rect rect) const {
        // Discs and bodies may reach past the mask; clipping here is what keeps the writes inside
        // it.
        rect = rect.Within(mask.bounds);
        for (int32_t y = rect.top; y < rect.bottom && rect.left < rect.right; ++y)
            std::fill_n(&mask.At(rect.left, y), rect.Width(), value);
    }

    void DrawDisc(Point middle) const {
        for (int32_t y = -radius; y <= radius; ++y) {
            // Radius 5 at y = 3 gives half = 4, a row of 9 pixels. Radius 0 still draws one pixel.
            const auto half = static_cast<int32_t>(std::sqrt(double(radius) * radius - double(y) * y));
            Fill({middle.x - half, middle.x + half + 1, middle.y + y, middle.y + y + 1});
        }
    }

    // The band between the discs of two points: a strip on each side, in slices across its longer direction.
    void DrawBody(Point from, Point to) const {
        // Steep lines swap x and y, so that the loop below steps along the longer direction;
        // `draw` swaps them back. The points must differ, or `run` is 0 and divides.
        const bool steep = std::abs(to.x - from.x) <= std::abs(to.y - from.y);
        if (steep) {
            from = {from.y, from.x};
            to = {to.y, to.x};
        }
        if (from.x > to.x)
            std::swap(from, to);
        const double run = to.x - from.x, rise = to.y - from.y, length = std::sqrt(run * run + rise * rise);
        // `slice` is half the band's height in an upright cut, `upright` the height of the radius
        // that stands square to the line. With radius 10, run 40 and rise 30, the length is 50,
        // `slice` 12.5 and `upright` 8.
        const double slice = radius * length / run, upright = run * radius / length;
        // `near` is how far the line itself climbs over `lead` columns: 12.5 - 8 = 4.5 above,
        // which is 6 * 30 / 40. So one strip runs from an edge of the band to its middle line, and
        // the other from there to the opposite edge.
        const int32_t near = WholePixel(slice - upright + 0.9),
                      depth = WholePixel(2 * slice - upright - near + 0.5);
        const int32_t lead = WholePixel(std::abs(rise) * radius / length + 0.5) * (rise < 0 ? -1 : 1);
        const auto draw = [&](int32_t x, int32_t first, int32_t last) {
            Fill(steep ? Rect{first, last + 1, x, x + 1} : Rect{x, x + 1, first, last + 1});
        };
        // The strips overlap by a pixel.
        for (int32_t step = 0; step <= run; ++step) {
            const int32_t x = from.x + step, y = from.y + WholePixel(rise / run * (step + 1) + 0.5);
            draw(x + lead, y + near - depth, y + near + steep);
            draw(x - lead, y - near - !steep, y + depth - near);
        }
    }

    void DrawLine(Points points) const {
        for (size_t i = 0; i < points.size(); ++i) {
            DrawDisc(points[i]);
            // Equal neighbours do occur: with radius 0, thinning keeps duplicates.
            if (i > 0 && points[i] != points[i - 1])
                DrawBody(points[i - 1], points[i]);
        }
    }
};

// The rows from `top` to `bottom` of the blurred mask. Outside the source there is 0. The sums are
// zeros, for a row and `radius` + 1 places before it and `radius` behind.
VECTOR_CODE void BoxBlurRows(const StrokeMask& source, int32_t radius, int32_t top, int32_t bottom,
                             uint32_t* __restrict paddedSums, uint8_t* blurred) {
    const int32_t width = source.bounds.Width(), height = source.bounds.Height();
    // Fixed-point reciprocal of the window's area, rounded down. For radius 1 the area is 9 and
    // factor * area is 16777215, one short of 1 << 24; without `makeUp` a full window would come
    // out as 254.
    const uint64_t area = uint64_t(2 * radius + 1) * (2 * radius + 1), factor = (1 << kBlurBits) / area;
    // It makes a full window full. In a very large one it would also tint the empty ones: those divide.
    const uint64_t makeUp = kFullMask * ((1 << kBlurBits) - factor * area);
    // True from radius 128 on, where the area is 257 * 257. Below that `makeUp` stays under 1 <<
    // 24 and an empty window remains 0.
    const bool divides = area * kFullMask > 1 << kBlurBits;

    // The padding lets the window run over both ends of a row without tests: x - radius - 1 and x
    // + radius then land on zeros.
    uint32_t* columnSums = paddedSums + radius + 1;
    const auto addRow = [&](int32_t y, int32_t sign) {
        if (y < 0 || y >= height)
            return;
        const uint8_t* row = &source.data[size_t(y) * width];
        // A negative product wraps in unsigned arithmetic, and the sum still comes out right.
        for (int32_t x = 0; x < width; ++x)
            columnSums[x] += sign * row[x];
    };
    // Loads the window of the row before `top`, less nothing: the loop below adds the row entering
    // and takes off the one leaving, which makes 2 * radius + 1 rows.
    for (int32_t y = top - radius - 1; y < top + radius; ++y)
        addRow(y, 1);
    for (int32_t y = top; y < bottom; ++y) {
        addRow(y + radius, 1);
        addRow(y - radius - 1, -1);
        uint64_t sum = std::accumulate(columnSums, columnSums + radius, uint64_t{0});
        for (int32_t x = 0; x < width; ++x) {
            sum += uint64_t{columnSums[x + radius]} - columnSums[x - radius - 1];
            blurred[size_t(y) * width + x] =
                static_cast<uint8_t>(divides ? sum / area : (sum * factor + makeUp) >> kBlurBits);
        }
    }
}

void BoxBlurMask(StrokeMask& mask, int32_t radius) {
    constexpr int32_t kLeastBandRows = 64;
    // A band must first sum up about two radii of rows, so it is made at least a radius high to be
    // worth that. A height of 200 with radius 10 gives four bands, the last of 8 rows.
    const int32_t height = mask.bounds.Height(), rows = std::max(radius, kLeastBandRows);
    // The bands read source rows beyond their own, so the result can't be written in place.
    StrokeMask blurred = EmptyMask(mask.bounds);
    ParallelFor((height + rows - 1) / rows, [&](int band) {
        std::vector<uint32_t> sums(mask.bounds.Width() + 2 * radius + 1);
        BoxBlurRows(mask, radius, band * rows, std::min((band + 1) * rows, height), sums.data(),
                    blurred.data.data());
    });
    mask = std::move(blurred);
}

// Distance is taken from the last point kept, not from the previous one: with radius 10, places 0,
// 6, 12 and 15 on a line leave 0 and 12.
std::vector<Point> Thinned(Points points, int64_t radius) {
    std::vector<Point> kept = {points[0]};
    for (Point point : points.subspan(1))
        if (SquaredDistance(point, kept.back()) >= radius * radius)
            kept.push_back(point);
    return kept;
}

// By the law of cosines, true when the angle at `at` is under 90 degrees. A right angle, a
// straight run or a repeated point gives false.
bool IsAcuteTurn(Point before, Point at, Point after) {
    return SquaredDistance(after, before) < SquaredDistance(after, at) + SquaredDistance(before, at);
}

// Where a stroke turns back, a new piece starts.
std::vector<Points> PiecesOf(Points points) {
    std::vector<Points> pieces;
    size_t start = 0;
    for (size_t i = 1; i + 1 < points.size(); ++i)
        if (IsAcuteTurn(points[i - 1], points[i], points[i + 1])) {
            // The turning point ends one piece and starts the next, so no gap opens. A turn at
            // index 2 of five points gives 0 to 2 and 2 to 4. The pieces are views into the
            // caller's points, which must outlive them.
            pieces.push_back(points.subspan(start, i + 1 - start));
            start = i;
        }
    pieces.push_back(points.subspan(start));
    return pieces;
}

template <typename Combine>
void Merge(StrokeMask& target, const StrokeMask& piece, Combine combine) {
    // A piece's box may lie partly outside the picture; that part is dropped here.
    const Rect both = piece.bounds.Within(target.bounds);
    RunKernel({both.Width(), both.Height()}, [&](int32_t column, int32_t row) {
        const int32_t x = both.left + column, y = both.top + row;
        target.At(x, y) = static_cast<uint8_t>(combine(target.At(x, y), piece.At(x, y)));
    });
}

// 0 on the far side of `none`, full from `full` on.
uint8_t Ramp(int64_t place, int64_t none, int64_t full, bool rises) {
    // With `none` equal to `full`, one of the two early returns is taken, so the division never
    // meets 0. Between 100 and 200, place 150 gives 50 * 255 / 100 = 127.
    if (place < (rises ? none : full))
        return rises ? 0 : kFullMask;
    if (place >= (rises ? full : none))
        return rises ? kFullMask : 0;
    return static_cast<uint8_t>((place - none) * kFullMask / (full - none));
}

} // namespace

int64_t OuterRadius(const LocalStroke& stroke) {
    constexpr int32_t kFeatherPerRadius = 125;
    // Radius 40 with feather 50 reaches 40 + 40 * 50 / 125 = 56. A negative feather counts as 0.
    return stroke.radius + int64_t{stroke.radius} * std::max(stroke.feather, 0) / kFeatherPerRadius;
}

StrokeMask BuildStrokeMask(Size picture, StoredStroke& stroke) {
    const LocalStroke& values = stroke.values;
    if (stroke.xs.empty() || values.radius < 0 || picture.Whole().IsEmpty())
        return {};
    const auto outer = static_cast<int32_t>(OuterRadius(values));
    // For radius 40 and outer 56, the pen gets 44 and the blur 12. The two add up to `outer`, so
    // the blurred edge stays inside a box grown by that much.
    const int32_t inner = values.radius + (outer - values.radius) / 4, blur = outer - inner;
    const auto value = static_cast<uint8_t>(kPercent.Limit(values.density) * 2.55 + 0.5);

    std::vector<Point> points;
    for (size_t i = 0; i < stroke.xs.size(); ++i) {
        stroke.xs[i] = std::clamp(stroke.xs[i], 0, picture.width - 1);
        stroke.ys[i] = std::clamp(stroke.ys[i], 0, picture.height - 1);
        points.push_back({stroke.xs[i], stroke.ys[i]});
    }
    StrokeMask mask = EmptyMask(BoxAround(points, outer).Within(picture.Whole()));
    points = Thinned(points, values.radius);
    for (Points line : PiecesOf(points)) {
        // Not clipped to the picture: the blur takes everything outside its source as 0, and would
        // fade the stroke along the picture's border.
        StrokeMask piece = EmptyMask(BoxAround(line, outer));
        Pen{piece, inner, value}.DrawLine(line);
        if (blur > 0)
            BoxBlurMask(piece, blur);
        // Soft pieces after the first are screened, since their faded edges overlap at the turn:
        // 128 over 128 gives 192. The cap at `value` keeps overlaps from exceeding the stroke's
        // density.
        const bool screens = blur > 0 && line.data() != points.data();
        Merge(mask, piece, [&](int32_t old, int32_t added) {
            return screens ? std::min<int32_t>(old + (added * (256 - old) >> 8), value)
                           : std::max(old, added);
        });
    }
    return mask;
}

void BuildGraduatedMaskRow(const GraduatedLine& line, int32_t x, int32_t y, int32_t shift,
                           std::span<uint8_t> shares) {
    // The second point mirrored about the first. The ramp runs from there to the second point, so
    // the first lies halfway.
    const int64_t noneX = 2 * int64_t{line.x0} - line.x1, noneY = 2 * int64_t{line.y0} - line.y1;
    const int32_t row = y << shift;
    if (line.x0 == line.x1) {
        std::ranges::fill(shares, Ramp(row, noneY, line.y1, line.y1 > line.y0));
        return;
    }
    // Both borders of the ramp are square to the line through the points; each row crosses them somewhere.
    const double slope = (double(line.y1) - line.y0) / (double(line.x1) - line.x0);
    const auto crossing = [&](int64_t throughX, int64_t throughY) {
        // A nearly upright line crosses a row very far away. The limit keeps the cast defined and
        // leaves room for the multiplication by 255 in `Ramp`.
        constexpr double kFarOut = int64_t{1} << 50;
        return static_cast<int64_t>(std::clamp(throughY * slope + throughX - row * slope, -kFarOut, kFarOut));
    };
    const int64_t none = crossing(noneX, noneY), full = crossing(line.x1, line.y1);
    const bool rises = line.x1 > line.x0;
    for (uint8_t& share : shares)
        share = Ramp(x++ << shift, none, full, rises);
}

} // namespace raw
