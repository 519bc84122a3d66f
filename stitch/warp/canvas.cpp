#include "stitch/warp/canvas.h"

#include "platform/parallel.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace {

int Nearest(double value) {
    return static_cast<int>(std::clamp(std::nearbyint(value), -1e9, 1e9));
}

// The border of a picture on the canvas, point by point.
struct Border {
    std::vector<POINT> points;
    std::vector<double> angles; // a point each, in a ring
};

class CanvasBuilder {
public:
    CanvasBuilder(StitchSession& session, CanvasLayout& layout)
        : session_(session), grid_(session.grid), layout_(layout), scale_(1 << layout.level),
          column_(grid_.mode == kLayoutColumn), mapper_(column_, session.projection) {
        const double focal = session.camera.focalLength;
        layout.circumference =
            static_cast<int>(std::clamp(focal * 2 * std::numbers::pi / scale_ + 0.5, 1.0, 1e9));
        layout.radius = layout.circumference * 0.5 / std::numbers::pi;
    }

    void Flat() {
        std::vector<Border> borders = session_.IsPlanar() ? PlanarBorders() : CurvedBorders();
        Finish(borders);
    }

    void Ring() {
        // The pictures as the chain places them, then the same rectangles with the closure spread over the
        // turn.
        std::vector<Border> borders = CurvedBorders();
        Finish(borders);
        borders = CorrectedBorders();
        Finish(borders);
    }

private:
    ImageEntry* Entry(int cell) { return grid_.GetItem(cell % grid_.columns, cell / grid_.columns); }
    int Cells() const { return grid_.columns * grid_.rows; }

    LONG& Along(POINT& point) const { return column_ ? point.y : point.x; }
    LONG& Across(POINT& point) const { return column_ ? point.x : point.y; }

    POINT OnCanvas(const PlanePoint& place) const {
        POINT point{Nearest(place.x), Nearest(place.y)};
        Along(point) %= layout_.circumference;
        const int limit = static_cast<int>(5 * layout_.radius);
        Across(point) = std::clamp(Across(point), -limit, limit);
        return point;
    }

    Span Extent(Border& border) const {
        Span extent;
        for (POINT& point : border.points)
            extent.Include(Along(point));
        return extent;
    }

    void Shift(Border& border, int by) const {
        for (POINT& point : border.points)
            Along(point) += by;
    }

    // A picture across the start of the turn stays in one piece: its first part moves to the end.
    Span Straightened(Border& border) const {
        const Span extent = Extent(border);
        const int half = layout_.circumference / 2;
        if (border.points.empty() || extent.last - extent.first <= half)
            return extent;
        for (POINT& point : border.points)
            if (Along(point) < half)
                Along(point) += layout_.circumference;
        return Extent(border);
    }

    std::vector<Border> CurvedBorders() {
        std::vector<Border> borders(Cells());
        std::vector<Span> extents(Cells());
        const double focal = session_.camera.focalLength / scale_;
        ParallelFor(Cells(), [&](int cell) {
            const ImageEntry* entry = Entry(cell);
            if (!entry)
                return;
            const int w = entry->width / scale_, h = entry->height / scale_;
            const double cx = (entry->width - 1) / (2.0 * scale_), cy = (entry->height - 1) / (2.0 * scale_);
            Border& border = borders[cell];
            border.points.reserve(2 * size_t(w + h));
            auto add = [&](double x, double y) {
                border.points.push_back(OnCanvas(
                    mapper_.ImageToPlane({x - cx, y - cy}, focal, entry->placement, layout_.radius)));
            };
            for (int x = 0; x < w; x++)
                add(x, 0);
            for (int y = 0; y < h; y++)
                add(w - 1, y);
            for (int x = w - 1; x >= 0; x--)
                add(x, h - 1);
            for (int y = h - 1; y >= 0; y--)
                add(0, y);
            extents[cell] = Straightened(border);
        });
        UnwrapChain(borders, extents);
        return borders;
    }

    // Rows and columns run on without a jump where they cross the start of the turn.
    void UnwrapChain(std::vector<Border>& borders, std::vector<Span>& extents) const {
        const int turn = layout_.circumference;
        const int count = column_ ? grid_.rows : grid_.mode == kLayoutRow ? grid_.columns : 0;
        if (column_)
            for (int i = 0; i < count - 1 && extents[i].last > extents[count - 1].last; i++)
                Shift(borders[i], -turn);
        for (int i = 1; i < count; i++)
            if (extents[i - 1].last < extents[i].first) {
                Shift(borders[i], -turn);
                extents[i] = Extent(borders[i]);
            }
    }

    std::vector<Border> PlanarBorders() {
        std::vector<Border> borders(Cells());
        for (int cell = 0; cell < Cells(); cell++) {
            const ImageEntry* entry = Entry(cell);
            if (!entry)
                continue;
            const Matrix3d& m = entry->placement;
            const int w = entry->width / scale_, h = entry->height / scale_;
            auto edge = [&](int x, int y, int dx, int dy, int count) {
                double px = m.m02 + x * m.m00 + y * m.m01, py = m.m12 + x * m.m10 + y * m.m11;
                for (int i = 0; i < count; i++) {
                    borders[cell].points.push_back({Nearest(px - 0.5), Nearest(py)});
                    px += dx * m.m00 + dy * m.m01;
                    py += dx * m.m10 + dy * m.m11;
                }
            };
            edge(0, 0, 1, 0, w);
            edge(w - 1, 0, 0, 1, h);
            edge(w - 1, h - 1, -1, 0, w);
            edge(0, h - 1, 0, -1, h);
        }
        return borders;
    }

    std::vector<Border> CorrectedBorders() {
        std::vector<Border> borders(Cells());
        ParallelFor(Cells(), [&](int cell) {
            const RECT r = layout_.outlines[cell].placed;
            if (IsEmpty(r))
                return;
            Border& border = borders[cell];
            auto add = [&](int x, int y) {
                const double angle = x * layout_.loop.angle / layout_.circumference;
                const Vector3d world = Matrix3d::FromAxisAngle(layout_.loop.axis, angle) *
                                       mapper_.PlaneToWorld({double(x), double(y)}, layout_.radius);
                border.points.push_back(OnCanvas(mapper_.WorldToPlane(world, layout_.radius)));
                border.angles.push_back(angle);
            };
            for (int x = r.left; x < r.right; x++)
                add(x, r.top);
            for (int y = r.top; y < r.bottom; y++)
                add(r.right, y);
            for (int x = r.right - 1; x >= r.left; x--)
                add(x, r.bottom);
            for (int y = r.bottom - 1; y >= r.top; y--)
                add(r.left, y);
            Straightened(border);
        });
        return borders;
    }

    // Rectangles, canvas and spans from the borders.
    void Finish(std::vector<Border>& borders) {
        layout_.outlines.assign(Cells(), {});
        layout_.canvas = {};
        for (int cell = 0; cell < Cells(); cell++) {
            if (borders[cell].points.empty())
                continue;
            Span xs, ys;
            for (const POINT& point : borders[cell].points) {
                xs.Include(point.x);
                ys.Include(point.y);
            }
            const RECT placed{xs.first, ys.first, xs.last + 1, ys.last + 1};
            layout_.outlines[cell].placed = placed;
            layout_.canvas = Unite(layout_.canvas, placed);
            if (ImageEntry* entry = Entry(cell))
                entry->composed.placed = placed;
        }
        if (grid_.mode == kLayoutRing && WidthOf(layout_.canvas) > layout_.circumference) {
            layout_.canvas.left = 0;
            layout_.canvas.right = layout_.circumference;
        }
        ParallelFor(Cells(), [&](int cell) { TraceSpans(borders[cell], layout_.outlines[cell]); });
    }

    static void TraceSpans(const Border& border, PictureOutline& outline) {
        const RECT& placed = outline.placed;
        outline.rows.assign(HeightOf(placed), {});
        outline.columns.assign(WidthOf(placed), {});
        const bool turned = !border.angles.empty();
        if (turned)
            outline.angles.assign(WidthOf(placed), {});
        auto includeInColumn = [&](int x, int y, int lowY, double angle, double lowAngle) {
            Span& span = outline.columns[x - placed.left];
            if (y < span.first) {
                span.first = y;
                if (turned)
                    outline.angles[x - placed.left].first = angle;
            }
            if (lowY > span.last) {
                span.last = lowY;
                if (turned)
                    outline.angles[x - placed.left].last = lowAngle;
            }
        };
        const size_t count = border.points.size();
        for (size_t j = 0; j < count; j++) {
            const size_t next = j + 1 < count ? j + 1 : 0;
            const POINT p = border.points[j], q = border.points[next];
            const double pAngle = turned ? border.angles[j] : 0, qAngle = turned ? border.angles[next] : 0;
            outline.rows[p.y - placed.top].Include(p.x);
            includeInColumn(p.x, p.y, p.y, pAngle, pAngle);
            if (std::abs(p.x - q.x) <= 1 && std::abs(p.y - q.y) <= 1)
                continue;
            // The columns and rows between the two points are bridged on the safe side: no wider than both.
            const auto [xLow, xHigh] = std::minmax(p.x, q.x);
            const auto [yLow, yHigh] = std::minmax(p.y, q.y);
            const double highAngle = p.y >= q.y ? pAngle : qAngle, lowAngle = p.y >= q.y ? qAngle : pAngle;
            for (int x = xLow + 1; x < xHigh; x++)
                includeInColumn(x, yHigh, yLow, highAngle, lowAngle);
            for (int y = yLow + 1; y < yHigh; y++) {
                Span& span = outline.rows[y - placed.top];
                span.first = std::min<int>(span.first, xHigh);
                span.last = std::max<int>(span.last, xLow);
            }
        }
    }

    StitchSession& session_;
    ImageGrid& grid_;
    CanvasLayout& layout_;
    const int scale_;
    const bool column_;
    const ProjectionMapper mapper_;
};

} // namespace

CanvasLayout LayOutCanvas(StitchSession& session, int level, const LoopClosure& loop) {
    CanvasLayout layout;
    layout.level = level;
    layout.loop = loop;
    CanvasBuilder builder(session, layout);
    if (session.grid.mode == kLayoutRing)
        builder.Ring();
    else
        builder.Flat();
    return layout;
}
